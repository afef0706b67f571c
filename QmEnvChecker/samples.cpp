/*
 * Builds a small model through the engine calls and draws one sample picture of it for each
 * display test. writeSamples saves the model first, because each picture is drawn from that file
 * opened again, with the flags of its test. The table in displayTests gives the flags and the
 * picture names, so a new entry there also brings a new sample.
 */
#include "QmEnvChecker/samples.h"

#include "QmEnvChecker/qmif.h"
#include "engine/files.h"
#include "engine/lights.h"
#include "engine/materials.h"
#include "engine/options.h"
#include "engine/shapes.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace
{
bool writeModel(const QString &path)
{
    // The heights belong together: the roof's 900 is the height of the box below it, and sphere
    // and ring have half their own height as z, 425 of 850 and 110 of 220.
    static const struct {
        ShapeKind kind;
        Vec3 place, size;
        Color3 colour;
        double mirror;
    } things[]{{ShapeKind::Box, {0, 0, -100}, {3000, 3000, 100}, {0.88, 0.84, 0.76}, 0.15},
               {ShapeKind::Box, {-600, 600, 0}, {1200, 1000, 900}, {0.97, 0.96, 0.93}, 0},
               {ShapeKind::Roof, {-600, 600, 900}, {1500, 1300, 500}, {0.75, 0.28, 0.22}, 0},
               {ShapeKind::Sphere, {650, -600, 425}, {850, 850, 850}, {0.18, 0.45, 0.80}, 0.25},
               {ShapeKind::Cylinder, {850, 800, 0}, {500, 500, 1300}, {0.30, 0.62, 0.35}, 0},
               {ShapeKind::Ring, {-650, -800, 110}, {850, 850, 220}, {0.95, 0.75, 0.20}, 0}};
    const Engine engine;
    Qmi_Initialize();
    const int model = Qmi_CreateModel();
    Qmi_AddModel(0, model);
    for (const auto &thing : things) {
        const int shape = Qmi_CreateShape(model, thing.kind), colour = Qmi_CreateColor();
        Qmi_SetShapeOffset(model, shape, {thing.place, {}, thing.size});
        // Only the floor with 0.15 and the sphere with 0.25 get the mirrorFlag.
        Qmi_SetColor(
            colour,
            {.dark = thing.colour, .base = thing.colour, .mirror = thing.mirror, .mirrorFlag = thing.mirror > 0}, {});
        Qmi_SetShapeColor(model, shape, colour);
    }
    LightRecord sun;
    // Reads the whole record first, so that the fields not set here go back unchanged.
    Qmi_GetLight(0, sun);
    sun.elevation = 35;
    sun.azimuth = -150;
    Qmi_SetLight(0, sun, {});
    Qmi_SetView2(0, 0, {28, -70, {0, 0, 300}, 35, 0, 7600, {}});
    return Qmi_SaveFile(0, path, {}) >= 0;
}
} // namespace

std::span<const DisplayTest> displayTests()
{
    static const DisplayTest tests[]{
        {u"基本の表示"_s, u"形と色"_s, u"plain.bmp"_s, {.DirectX = true}},
        {u"アンチエイリアス"_s, u"輪郭のなめらかさ"_s, u"smooth.bmp"_s, {.DirectX = true, .AntiAlias = true}},
        {u"影と映り込み"_s,
         u"床に落ちる影と、球のつや"_s,
         u"shadows.bmp"_s,
         {.DirectX = true, .AntiAlias = true, .Shadow = true, .Phong = true}}};
    return tests;
}

bool writeSamples(const QString &path)
{
    const QDir folder(path);
    if (!folder.mkpath(u"."_s) || !writeModel(folder.filePath(TestModelFile)))
        return false;
    // Stops at the first test that fails. Each test gets an engine of its own, so no flags carry
    // over from the one before.
    return std::ranges::all_of(displayTests(), [&folder](const DisplayTest &test) {
        RunLog none;
        CQmIf engine(none);
        engine.SetOptions(test.flags);
        if (!engine.Initialize(nullptr) || !engine.OpenModelFile(folder.filePath(TestModelFile)))
            return false;
        Qmi_FinishPicture(PanePerspective);
        return Qmi_OutputRenderingImageToFile(PanePerspective, folder.filePath(test.sampleFile)) >= 0;
    });
}
