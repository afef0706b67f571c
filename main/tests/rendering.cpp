#include "engine/files.h"
#include "engine/files/renderfile.h"
#include "engine/session.h"
#include "main/commands/modelexport.h"
#include "main/core/camera.h"
#include "main/core/changes.h"
#include "main/render/externaljob.h"
#include "main/render/raytrace.h"
#include "main/render/renderflags.h"
#include "main/tests/designer.h"
#include "main/views/displaymodes.h"
#include "tests/harness/answers.h"

#include "bench/house/house.h"

namespace
{
class Rendering : public Designer
{
protected:
    engine::RenderScene written()
    {
        QFile file(folder.filePath(u"a.rxb"_s));
        EXPECT_TRUE(writeRayTraceScene(file.fileName(), {400, 300}) && file.open(QFile::ReadOnly));
        return engine::readRenderFile(file);
    }
    static float top(const engine::RenderScene &scene)
    {
        float z = 0;
        for (const engine::RenderMesh &mesh : scene.meshes)
            for (const auto &vertex : mesh.vertices)
                z = std::max(z, vertex.position[2]);
        return z;
    }
    QTemporaryDir folder;
};
} // namespace

TEST_F(Rendering, TheOfferedSizeKeepsTheProportions)
{
    EXPECT_EQ(HQOutputForm::limited({1600, 1300}), QSize(738, 600));
    EXPECT_EQ(HQOutputForm::limited({1000, 500}), QSize(800, 400));
    const Answers user{[](QWidget &dialog) {
        auto *width = dialog.findChild<QLineEdit *>(u"WidthText"_s);
        for (const char *text : {"801", "400"}) {
            width->selectAll();
            QTest::keyClicks(width, QLatin1String(text));
            clickButton(dialog, u"OK");
        }
    }};
    const auto choice = HQOutputForm::Execute(window.get(), {1000, 500});
    ASSERT_TRUE(choice);
    EXPECT_EQ(choice->size, QSize(400, 200));
    Qmi_SetDrawOption(ColourVision, 2);
    EXPECT_EQ(rayTracerArguments(u"a b"_s, *choice).join(u'|'),
              u"a b|-w|400|-h|200|-s|%1|-fx|COLORSENSE=2"_s.arg(choice->soundFile));
}

TEST_F(Rendering, AHiddenRoofStaysHiddenAndShapesAreMarked)
{
    makeHouse();
    markDocumentSaved();
    PartsDispModeSelect_CB(HiddenLevelsDrawn);
    const engine::RenderScene whole = written();
    for (const quint32 mark : {quint32(RoofElement), quint32(FittingElement), NoWorkPartMark})
        EXPECT_TRUE(std::ranges::any_of(whole.meshes, [&](auto &mesh) { return (mesh.mark & ~NotShownMark) == mark; }))
            << mark;
    PartsDispModeSelect_CB(HiddenLevelsLeftOut);
    EXPECT_LT(top(written()), top(whole) - 500);
    EXPECT_FALSE(isDocumentModified());
}

TEST_F(Rendering, AKilledProgramBringsTheWindowBack)
{
    std::optional<bool> succeeded;
    const Answers user{press(QMessageBox::Ok, u"正常に終了しませんでした")};
    RunExternalJob(*window, {RayTraceJob, u"レンダー"_s, u"/bin/sh"_s, {u"-c"_s, u"kill -9 $$"_s}},
                   [&](bool result) { succeeded = result; });
    EXPECT_TRUE(window->isHidden() && g_WizardOrWorkMenuActive);
    ASSERT_TRUE(QTest::qWaitFor([&] { return succeeded.has_value(); }, 60'000));
    EXPECT_FALSE(*succeeded || window->isHidden() || g_WizardOrWorkMenuActive);
}

TEST_F(Rendering, OnlyTheCopyForAConverterHasTheNamedViews)
{
    addBox({0, 0, 0});
    markDocumentSaved();
    const View before = currentView();
    ASSERT_TRUE(saveWithNamedViews(folder.filePath(u"a.q3d"_s)));
    EXPECT_EQ(currentView(), before);
    EXPECT_LT(Qmi_Snapshot()->viewpoints.next(0), 0);
    EXPECT_FALSE(isDocumentModified());

    Engine other;
    const EngineScope inOther(other);
    ASSERT_EQ(Qmi_LoadFile(-1, folder.filePath(u"a.q3d"_s)), 0);
    QStringList names;
    for (View view; Qmi_GetView(RegisteredViews, int(names.size()), view) >= 0;)
        names += view.name;
    EXPECT_EQ(names.join(u'|').toStdString(),
              "|現在の視点|真上から|正面から20°|背面から20°|左側から20°|右側から20°|斜め左から45°|斜め右から45°");
}

TEST_F(Rendering, TheNamedLimitIsOneThatTheOtherSideAllows)
{
    const Answers user{[](QWidget &dialog) {
        auto *width = dialog.findChild<QLineEdit *>(u"WidthText"_s);
        EXPECT_TRUE(textsOf(dialog).contains(u"横600ピクセル"));
        width->selectAll();
        QTest::keyClicks(width, u"600"_s);
        clickButton(dialog, u"OK");
    }};
    const auto choice = HQOutputForm::Execute(window.get(), {500, 500});
    ASSERT_TRUE(choice);
    EXPECT_EQ(choice->size, QSize(600, 600));
}
