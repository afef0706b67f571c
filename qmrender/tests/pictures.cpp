/*
 * Renders tiny scenes of boxes and lights and compares single pixels, with margins where the exact
 * value may vary. Each test starts from the fixture's floor, adds what it needs and renders
 * through picture() or render(). Boxes are numbered in the order of adding, with the floor as 0,
 * and tests reach into the meshes and materials by these numbers. The last two tests pack the
 * scene into a file instead and run the qmrender program on it, to check its exit codes and what
 * it leaves on disk.
 */
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/usersettings.h"
#include "qmrender/tracer/rendering.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace qmrender;

namespace
{
/// A grey floor seen from 4 m above; a pixel is 100 mm of it.
class Tracing : public testing::Test
{
protected:
    Tracing()
    {
        // The upper face lies at z = 0, as the middle is 100 below and the height 200.
        addBox({0, 0, -100}, {20000, 20000, 200}, {.base = {0.6, 0.6, 0.6}, .highlight = 0});
        // Half the angle has a tangent of 0.5, so from 4000 mm the view reaches 2000 mm to each
        // side: 4000 mm over 40 pixels. Pixel x therefore covers the floor from (x - 20) * 100 mm
        // on.
        scene.camera.view = {{0, 0, 4000}, {0, 0, -1}, 2 * glm::degrees(std::atan(0.5)), 0, 4000, {}};
        scene.width = scene.height = 40;
    }
    void addBox(const glm::vec3 &middle, const glm::vec3 &size, const ColorRecord &colour)
    {
        engine::RenderMesh &mesh = scene.meshes.emplace_back();
        // Read before the material is added, so it is the index of the box's own one.
        mesh.material = int(scene.materials.size());
        scene.materials.push_back({.color = colour});
        for (int i = 0; i < 8; ++i) {
            // The bits of i pick the corner: 1 for the far side in x, 2 in y, 4 in z. Corner 5 is
            // high in x and z and low in y.
            const glm::vec3 p = middle + size * (glm::vec3(i & 1, i >> 1 & 1, i >> 2) - 0.5f);
            mesh.vertices.push_back({{p.x, p.y, p.z}, {}, {}});
        }
        // Two triangles for each side, wound counter-clockwise as seen from outside, so their
        // normals point outwards.
        mesh.triangles = {0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4,
                          2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5};
    }
    void addLight(LightKind kind, const Vec3 &place, double ambient = 0)
    {
        LightRecord record;
        record.diffuse = {0.6, 0.6, 0.6};
        record.location = place;
        record.ambientRatio = ambient;
        record.elevation = 60;
        record.kind = kind;
        scene.lights.push_back({{}, record, true, 0, -1});
    }
    QImage picture(const engine::Vision &vision = {}) const { return render(scene, {{40, 40}, vision, 16, 0}); }

    engine::RenderScene scene;
};
// The glowing one has a black base, so it shows its own light alone and needs no lamp.
const ColorRecord Red{.base = {1, 0, 0}}, GlowingRed{.base = {0, 0, 0}, .emission = {0.8, 0, 0}};
} // namespace

TEST_F(Tracing, ALampCastsTheShadowOfATableButNotOfGlass)
{
    // The lamp hangs at twice the height of the boxes, so shadows are twice as large: the table
    // from x = 350 to 650 darkens 700 to 1300. Pixel 30 sees the floor at 1000 to 1100, in that
    // shadow but beside the table itself. Pixel 9 is its counterpart behind the glass, and (20, 9)
    // lies about as far from the lamp with nothing between.
    addLight(LightKind::Point, {0, 0, 2000});
    addBox({500, 0, 1000}, {300, 600, 20}, {});
    addBox({-500, 0, 1000}, {300, 600, 20}, {.opacity = 0.1});
    const QImage image = picture();
    EXPECT_LT(qGray(image.pixel(30, 20)), qGray(image.pixel(9, 20)) / 2);
    EXPECT_NEAR(qGray(image.pixel(9, 20)), qGray(image.pixel(20, 9)), 12);
    scene.meshes[1].shadows.noShadowOnOthers = true;
    EXPECT_NEAR(qGray(picture().pixel(30, 20)), qGray(image.pixel(20, 9)), 12);
    scene.meshes[1].shadows = {};
    scene.lights[0].shadowMode = 1;
    // A lamp with a part counts as inside the house: even without shadows, meshes marked as built
    // hold its light back.
    scene.lights[0].part = 1;
    EXPECT_NEAR(qGray(picture().pixel(30, 20)), qGray(image.pixel(20, 9)), 12);
    scene.meshes[1].built = true;
    EXPECT_LT(qGray(picture().pixel(30, 20)), qGray(image.pixel(9, 20)) / 2) << "no shadows, but walls";
}

TEST_F(Tracing, LightBouncesOffARedWall)
{
    addLight(LightKind::Point, {0, 0, 1500});
    addBox({1500, 0, 600}, {50, 4000, 1200}, Red);
    // The floor at 1200 to 1300 mm, just before the wall at 1475. The floor is grey, so a surplus
    // of red can only come from the wall.
    const QRgb floor = picture().pixel(32, 20);
    EXPECT_GT(qRed(floor), qGreen(floor) + 8);
}

TEST_F(Tracing, AMirrorShowsWhatIsBehindTheEye)
{
    scene.materials[0].color.mirror = 1;
    // The box hangs above the eye at 4000. The centre pixel looks straight down and is mirrored up
    // into it; the ray of pixel (2, 2) passes far beside it and, without lamps, stays black.
    addBox({0, 0, 5000}, {2000, 2000, 10}, GlowingRed);
    EXPECT_GT(qRed(picture().pixel(20, 20)), 180);
    EXPECT_EQ(qRed(picture().pixel(2, 2)), 0);
}

TEST_F(Tracing, ThickGlassMovesWhatLiesBehindIt)
{
    addBox({1550, 0, 0}, {100, 4000, 2}, GlowingRed);
    ASSERT_GT(qRed(picture().pixel(35, 20)), 180);
    // At this slant the slab shifts the view by roughly 150 mm towards the middle. Pixel 35 then
    // sees the floor near 1410, short of the strip from 1500 to 1600, and pixel 37 sees about
    // 1590, still on it.
    addBox({0, 0, 1000}, {9000, 9000, 600}, {.opacity = 0, .refraction = 2.4});
    EXPECT_LT(qRed(picture().pixel(35, 20)), 60);
    EXPECT_GT(qRed(picture().pixel(37, 20)), 120);
}

TEST_F(Tracing, OfFacesInOnePlaneTheSmallerIsSeen)
{
    // Its upper face is at z = 0 too, exactly in the floor's. Pixels 16 to 23 cover -400 to 400
    // mm, well within it, and an emission of 0.8 gives 0.8 * 255 = 204.
    addBox({0, 0, -5}, {1000, 1000, 10}, GlowingRed);
    const QImage image = picture();
    for (int x = 16; x < 24; ++x)
        EXPECT_NEAR(qRed(image.pixel(x, 20)), 204, 3);
}

TEST_F(Tracing, ARoomWithoutWindowsIsAboutAsBrightAsOutside)
{
    addLight(LightKind::Parallel, {}, 0.5);
    scene.lights[0].record.elevation = -60;
    const int outside = qGray(picture().pixel(20, 20));
    // Reaches from z = -1000 to 5000, so the eye and the floor are both inside.
    addBox({0, 0, 2000}, {9000, 9000, 6000}, {});
    EXPECT_NEAR(qGray(picture().pixel(20, 20)), outside, 20);
}

TEST_F(Tracing, ColourVisionAndAnEarlyStop)
{
    addBox({0, 0, 0}, {1000, 1000, 10}, GlowingRed);
    const QRgb seen = picture({.colourType = 2}).pixel(20, 20);
    EXPECT_NEAR(qRed(seen), qGreen(seen), 40);
    // The stop flag is set from the start, and still a usable picture has to come back.
    EXPECT_GT(qRed(render(scene, {{40, 40}, {}, 1000, 0}, true).pixel(20, 20)), 180);
}

TEST_F(Tracing, TheProgramEndsWithAMessageAndACode)
{
    const QTemporaryDir folder;
    const QByteArray bytes = engine::packRenderFile(scene);
    for (const auto &[name, content] : {std::pair(u"good"_s, bytes), std::pair(u"cut"_s, bytes.chopped(9))})
        if (QFile file(folder.filePath(name)); file.open(QFile::WriteOnly))
            file.write(content);
    // Code 2 stands for a bad size, 3 for a scene that can't be read, 4 for a target that can't be
    // written. The calls with -t 3600 must end within the 120 s allowed below, so the target has
    // to be refused before the long render. The failing call on a.png must leave the first call's
    // picture intact.
    const std::pair<QString, int> calls[] = {{u"good -w 8 -h 6 -fx COLORSENSE=1 -o a.png"_s, 0},
                                             {u"good -w 0 -o b.png"_s, 2},
                                             {u"cut -o b.png"_s, 3},
                                             {u"missing -o b.png"_s, 3},
                                             {u"cut -o a.png"_s, 3},
                                             {u"good -t 3600 -o none/b.png"_s, 4},
                                             {u"good -t 3600 -o b.unknown"_s, 4}};
    for (const auto &[arguments, code] : calls) {
        QProcess program;
        program.setWorkingDirectory(folder.path());
        program.start(findProgram(u"qmrender"_s), arguments.split(u' '));
        ASSERT_TRUE(program.waitForFinished(120'000));
        EXPECT_EQ(program.exitCode(), code) << qPrintable(arguments);
        EXPECT_EQ(program.readAllStandardError().isEmpty(), code == 0);
    }
    EXPECT_EQ(QImage(folder.filePath(u"a.png"_s)).size(), QSize(8, 6));
    EXPECT_FALSE(QFile::exists(folder.filePath(u"b.png"_s)));
}

TEST_F(Tracing, AFinishedPictureOutlivesEveryEndOfItsWindow)
{
    const QTemporaryDir folder;
    setSetting("Directories", "ImageDir", folder.path());
    ASSERT_EQ(replaceFile(folder.filePath(u"scene"_s), engine::packRenderFile(scene)), WriteResult::Done);
    const QString kept = folder.filePath(u"高画質イメージ（未保存）.png"_s);
    QProcess program;
    program.start(findProgram(u"qmrender"_s), {folder.filePath(u"scene"_s), u"-w"_s, u"8"_s, u"-h"_s, u"6"_s});
    // A timeout is the one expected reason for waiting in vain; a program that failed to start
    // ends the test here.
    while (!QFile::exists(kept) && !program.waitForFinished(20))
        ASSERT_EQ(program.error(), QProcess::Timedout);
    // Killed without a chance to tidy up, so the file must have been complete as soon as it
    // existed.
    program.kill();
    program.waitForFinished();
    EXPECT_EQ(QImage(kept).size(), QSize(8, 6));
}
