/*
 * Draws small scenes and checks what is seen, by reference pictures, by single pixels at projected
 * places, or by comparing two states of one scene. The fixture sends all four panes, 240 by 152
 * pixels each, into one window that keeps the last picture it was given, so a picture has to be
 * taken before another pane is drawn. A test builds parts and lamps, sets a camera and reads
 * colours; thresholds are wide where only lit or dark matters and exact where two ways of drawing
 * must agree.
 */
#include "engine/core/state.h"
#include "engine/render/panepicture.h"
#include "engine/snapshot.h"
#include "engine/tests/inengine.h"
#include "engine/tests/livingroom.h"
#include "engine/walls.h"
#include "tests/harness/lookslike.h"

using namespace engine;

namespace
{
constexpr unsigned Quality = 0x733022, OffScreenQuality = Quality | 0x88;

// Keeps the last picture of whichever pane was drawn. A request to repaint does nothing, so
// pictures come when a test asks for them.
struct Window : DrawTarget {
    double ratio = 1;
    QImage shown;
    double devicePixelRatio() const override { return ratio; }
    void repaint() override {}
    void showPicture(const QImage &picture) override { shown = picture; }
};

class Drawing : public InEngine
{
protected:
    Window window;

    Drawing()
    {
        Qmi_SetDrawOption(33, 2);
        for (int pane = 0; pane < 4; ++pane) {
            Qmi_InitDrawEx(pane, &window, Quality, DirectX9c);
            Qmi_SetScreenSize(pane, 240, 152);
        }
    }
    // Waits for the sharp picture, while shownAtOnce() takes what the pane can show without
    // waiting. Tests that compare colours need the sharp one.
    QImage shown(int pane = 3)
    {
        Qmi_FinishPicture(pane);
        return shownAtOnce(pane);
    }
    QImage shownAtOnce(int pane = 3)
    {
        Qmi_Redraw(pane);
        return window.shown;
    }
    // The point has to lie in the pane and be its foremost surface there, as neither is checked.
    // Window coordinates are used as pixels of the picture, which holds for a pixel ratio of 1.
    QColor colourAt(const Vec3 &point, int pane = 3)
    {
        double x = 0, y = 0;
        Qmi_GetPosInWindow(pane, point, x, y);
        return shown(pane).pixelColor(int(x), int(y));
    }
    // Counts how often the pane's scene itself was drawn. The pane must have been drawn before, or
    // it has no scene to ask.
    static int drawings(int pane) { return state().draw.areas[pane].scene->drawings(); }
    static std::string reference(const std::string &name) { return "engine/tests/pictures/" + name + ".png"; }

    /// Two rooms of 4 by 4 m between x = -4 and 4 m, whose walls, floor and ceiling are one part, as in a drawn house.
    /// Gives that part.
    static int addTwoRooms()
    {
        // The slab over the rooms is a part of its own, from 2400 to 2500, and the chair belongs
        // to that part although it stands in the left room. The partition lies between x = -50 and
        // 50. All lights are switched off at the end, so what a test then sees lit is lit by its
        // own lamps.
        const int house = addPart(), storey = addPart(), chair = addPart(storey);
        addBox(house, {-4100, -100, -100}, {4100, 4100, 0});
        addBox(house, {-4100, -100, 0}, {-4000, 4100, 2400});
        addBox(house, {4000, -100, 0}, {4100, 4100, 2400});
        addBox(house, {-50, 0, 0}, {50, 4000, 2400});
        addBox(house, {-4000, 4000, 0}, {4000, 4100, 2400});
        addBox(house, {-4000, -100, 0}, {4000, 0, 2400});
        addBox(storey, {-4100, -100, 2400}, {4100, 4100, 2500});
        addBox(chair, {-3000, 1000, 0}, {-2500, 1500, 400});
        Qmi_SetPartsVisibleGroup(chair, GroupFurniture);
        Qmi_OffAllLights();
        return house;
    }

    static int addLamp(const Vec3 &place)
    {
        LightRecord record;
        record.kind = LightKind::Point;
        record.diffuse = {0.6, 0.6, 0.6};
        record.ambientRatio = 0.3;
        record.location = place;
        const int light = Qmi_CreateLight();
        Qmi_SetLight(light, record, {});
        // The lamp gets an empty part of its own beside the house, so it stays where it is when
        // the house is moved.
        Qmi_SetLightParts(light, addPart());
        Qmi_SetLightSwitch(light, true);
        return light;
    }

    /// A white cube of 1000 mm on the origin, seen from the right front, without a grid.
    static int cube()
    {
        const int part = addPart();
        addBox(part, {-500, -500, 0}, {500, 500, 1000});
        Qmi_SetView2(0, 0, {20, -30, {0, 0, 500}, 50, 0, 4000, {}});
        Qmi_SetGridMode(0);
        return part;
    }
};

// `choose` is a plain function pointer, so its lambdas can capture nothing and get the parts they
// change from the room. The name is also that of the reference picture.
struct Look {
    const char *name;
    void (*choose)(const LivingRoom &room);
};
// GoogleTest finds this by the type of its argument and prints the name where a case fails,
// instead of the bytes of the pointers.
void PrintTo(const Look &look, std::ostream *out) { *out << look.name; }
void goIn() { LivingRoom::lookFrom({900, 200, 1300}, {3400, 3000, 1000}); }

const Look looks[] = {
    {"outside", [](const LivingRoom &) {}},
    {"day", [](const LivingRoom &) { goIn(); }},
    {"night", [](const LivingRoom &room) { goIn(), room.makeNight(LightKind::Point); }},
    {"spot", [](const LivingRoom &room) { goIn(), room.makeNight(LightKind::Spot); }},
    {"mirror", [](const LivingRoom &) { LivingRoom::lookFrom({3000, 300, 1300}, {0, 2400, 1100}, 60); }},
    {"reflection",
     [](const LivingRoom &room) {
         LivingRoom::lookFrom({3000, 300, 1300}, {0, 2400, 1100}, 60);
         Qmi_SetEnvironmentMap(0, Qmi_GetShapeTexture(Qmi_GetPartsModelIndex(room.floor), 0));
     }},
    {"plain", [](const LivingRoom &) { Qmi_SetShadingMode(0), Qmi_SetTextureMode(false); }},
    {"simple", [](const LivingRoom &) { Qmi_SetDrawOption(33, 0), Qmi_SetDrawOption(0x10000, 0); }},
    {"white", [](const LivingRoom &) { Qmi_SetWhiteModelFlag(true), Qmi_SetOutlineFlag(true); }},
    {"translucent", [](const LivingRoom &) { Qmi_SetPartsDispMode(1), Qmi_SetDrawOption(51, 1); }},
    {"types",
     [](const LivingRoom &room) {
         Qmi_SetPartsDrawTypeEnabled(true);
         for (const auto &[part, type] :
              {std::pair(room.walls, -6), {room.sofa, -5}, {room.table, -4}, {room.floor, -3}, {room.lamp, -7}})
             Qmi_SetPartsDrawType(part, type);
     }},
    {"section",
     [](const LivingRoom &) {
         Qmi_SetPartsDispMode(0);
         // The camera stands at y = -5000 and looks along +y. The near line at 6000 and the far
         // one at 8800 therefore leave what lies between y = 1000 and y = 3800.
         Qmi_SetView2(0, 0, {0, -90, {2500, 0, 1200}, 60, 0, 5000, {}});
         Qmi_SetProjectionMode(0, 0, 1);
         Qmi_SetFixedNearClip(6000);
         Qmi_SetFixedFarClip(8800);
     }},
    {"ptype", [](const LivingRoom &) { Qmi_SetDrawOption(0x30000, 1); }},
    {"cataract", [](const LivingRoom &) { Qmi_SetDrawOption(0x30000, 2), Qmi_SetDrawOption(0x30001, 255); }},
    {"overlay",
     [](const LivingRoom &room) {
         goIn();
         Qmi_SetShapeOption(Qmi_GetPartsModelIndex(room.floor), 3, 0x02000010); // the bush behind the wall
     }},
};
class Looks : public Drawing, public testing::WithParamInterface<Look>
{
};
INSTANTIATE_TEST_SUITE_P(LivingRoom, Looks, testing::ValuesIn(looks));
} // namespace

TEST_P(Looks, LikeItsPicture)
{
    const LivingRoom room;
    shown(); // the pane has to notice the change by itself
    GetParam().choose(room);
    EXPECT_TRUE(looksLike(shown(), reference(GetParam().name)));
}

TEST_F(Drawing, FourPanesShowOneSceneWithItsSymbols)
{
    const LivingRoom room;
    Qmi_SetTheCenter({2500, 1800, 1200});
    Qmi_SetUnitFactor(3500);
    Qmi_SetView2(0, 0, {25, -60, {2500, 3000, 500}, 70, 0, 3400, {}});
    Qmi_SelectParts(room.sofa);
    Qmi_SetHandleControlSW(7, 4, 7);
    Qmi_SetCameraMode(true);
    Qmi_SetExtEnv(18, 2);
    Qmi_SetCurrentLight(room.makeNight(LightKind::Spot));
    QImage all(480, 304, QImage::Format_RGB32);
    // Panes 0 and 1 come into the upper row, 2 and 3 into the lower one. The painter lives for one
    // statement, so it has let go of the picture before the next one begins.
    for (int pane = 0; pane < 4; ++pane)
        QPainter(&all).drawImage(pane % 2 * 240, pane / 2 * 152, shown(pane));
    EXPECT_TRUE(looksLike(all, reference("panes")));
}

TEST_F(Drawing, RedLightFromTheRightLightsTheRightFaceOnly)
{
    cube();
    // The light has no ambient share and comes level from +x, so nothing but the right face gets
    // any. The second camera, turned by 180 degrees to 150, looks at the opposite face, which must
    // be fully black.
    LivingRoom::setLight(0, {1, 0, 0}, 0, 0, 0);
    const QColor right = colourAt({500, 0, 500});
    EXPECT_GT(right.red(), 220);
    EXPECT_EQ(right.green() + right.blue(), 0);
    Qmi_SetView2(0, 0, {20, 150, {0, 0, 500}, 50, 0, 4000, {}});
    EXPECT_EQ(colourAt({-500, 0, 500}), Qt::black);
}

TEST_F(Drawing, WhatGlowsInALampFollowsItsSwitch)
{
    const int lamp = addPart(), shade = cube(), light = Qmi_CreateLight();
    Qmi_MoveParts(shade, lamp);
    // Without other light the emission of the shade is all that can be seen. It glows by itself
    // while no light belongs to its parent part; from then on the light's switch decides, and a
    // new light is off.
    Qmi_OffAllLights();
    Qmi_SetPartsColor(shade, LivingRoom::colour({1, 1, 1}, {.emission = {0.8, 0.8, 0.8}}));
    EXPECT_GT(colourAt({500, 0, 500}).red(), 180) << "no lamp, but a screen or a sign";
    Qmi_SetLightParts(light, lamp);
    EXPECT_EQ(colourAt({500, 0, 500}), Qt::black);
    Qmi_SetLightSwitch(light, true);
    EXPECT_GT(colourAt({500, 0, 500}).red(), 180);
}

TEST_F(Drawing, APictureThatACarReflectsIsAsBrightAsTheDay)
{
    const int car = cube();
    // The surface itself is black, so all of its brightness comes from the reflected picture,
    // which has to vanish with the daylight.
    Qmi_SetPartsColor(car, LivingRoom::colour({0, 0, 0}, {.mirror = 0.8, .mirrorFlag = 1}));
    Qmi_SetEnvironmentMap(car, Qmi_CreateTexture(pictureFile(u"street.png"_s, Qt::white)));
    EXPECT_GT(colourAt({500, 0, 500}).red(), 180);
    Qmi_OffAllLights();
    EXPECT_EQ(colourAt({500, 0, 500}), Qt::black);
}

TEST_F(Drawing, ALampLightsWhatIsInItsRoomAndNothingOutside)
{
    // A short wall within the left room, from the outer wall to x = -1500. The lamp's light has to
    // get round its end without getting through the partition at x = 0.
    addBox(addTwoRooms(), {-4000, 500, 0}, {-1500, 600, 2400});
    const int light = addLamp({-2000, 2000, 2000});
    struct Place {
        const char *what;
        Vec3 eye, point;
        bool lit;
    };
    const Place places[] = {{"chair", {-1000, 1300, 1500}, {-2700, 1300, 400}, true},
                            {"wall", {-1000, 1300, 1500}, {-4000, 1500, 1000}, true},
                            {"end of a short wall", {-500, 600, 1500}, {-1500, 550, 1000}, true},
                            {"under the storey above", {-1000, 1300, 500}, {-1500, 3000, 2400}, true},
                            {"on the storey above", {-1000, 1300, 4500}, {-1500, 3000, 2500}, false},
                            {"next room", {1000, 1300, 1500}, {3000, 3000, 0}, false},
                            {"partition from there", {1000, 1300, 1500}, {50, 3000, 1000}, false},
                            {"outside", {-6000, -3000, 1500}, {-2500, -100, 1000}, false}};
    // Walls bound the light of a lamp even when it casts no shadows: the same places have to be
    // lit or dark in both rounds. Mode 0 casts shadows, mode 1 does not.
    for (const bool shadows : {true, false}) {
        Qmi_SetShadeModeForRayTrace(light, shadows ? 0 : 1);
        for (const auto &[what, eye, point, lit] : places) {
            LivingRoom::lookFrom(eye, point);
            EXPECT_EQ(colourAt(point).red() > 40, lit) << what << ", shadows: " << shadows;
        }
    }
}

TEST_F(Drawing, ALampHardlyChangesTheColoursOfTheDayAndKeepsThemByNight)
{
    const Vec3 place(500, 0, 500);
    Qmi_SetPartsColor(cube(), LivingRoom::colour({0.8, 0.55, 0.3}));
    LivingRoom::setLight(0, {0.6, 0.6, 0.6}, 0.5, 30, -20);
    const QColor day = colourAt(place);
    // The same four lamps count for little by day, less than 12 levels in any channel, and for
    // much at night, above 230 in red. The hue has to stay within 4 degrees, so strong light must
    // not bleach the colour.
    for (const double y : {-900, -300, 300, 900})
        addLamp({2500, y, 800});
    const QColor lit = colourAt(place);
    EXPECT_GT(lit.red(), day.red());
    EXPECT_LT(std::max({lit.red() - day.red(), lit.green() - day.green(), lit.blue() - day.blue()}), 12);
    Qmi_SetLightSwitch(0, false);
    const QColor night = colourAt(place);
    EXPECT_GT(night.red(), 230);
    EXPECT_NEAR(night.hslHue(), day.hslHue(), 4);
    // A second light like the sun, but from azimuth 160 and so behind the face that is looked at.
    // If it counted as daylight, the lamps would be dimmed again and the face would become darker.
    LivingRoom::setLight(Qmi_CreateLight(), {0.8, 0.8, 0.8}, 0, 60, 160);
    EXPECT_GE(colourAt(place).red(), night.red()) << "what the user lets shine from behind is no daylight";
}

TEST_F(Drawing, NothingOfTheSunShinesThroughTheGround)
{
    const Vec3 place(500, 0, 500);
    Qmi_SetPartsColor(cube(), LivingRoom::colour({0.8, 0.8, 0.8}));
    const int own = Qmi_CreateLight();
    // Light 0 is the sun. `behind` is what the face gets from its ambient share alone, with the
    // light on the far side. At 10 degrees below the horizon the sun may give no more than that,
    // while any other light still shines on the face.
    for (const int light : {0, own}) {
        const auto shineFrom = [&](double elevation, double azimuth) {
            LivingRoom::setLight(light, {0.5, 0.5, 0.5}, 0.1, elevation, azimuth);
            return colourAt(place).red();
        };
        Qmi_OffAllLights();
        Qmi_SetLightSwitch(light, true);
        const int behind = shineFrom(10, 180);
        EXPECT_GT(shineFrom(10, 0), behind + 50);
        EXPECT_EQ(shineFrom(-10, 0) > behind, light == own) << "other lights stay as the user sets them";
    }
}

TEST_F(Drawing, ALampInTheGardenLightsNothingBehindAWindow)
{
    const int house = addPart(), window = addPart();
    addBox(house, {-4000, -4000, -100}, {4000, 4000, 0});
    addBox(house, {-4000, 0, 0}, {-600, 100, 2400});
    addBox(house, {600, 0, 0}, {4000, 100, 2400});
    addBox(house, {-4000, 0, 2400}, {4000, 4000, 2500});
    addBox(window, {-600, 40, 0}, {600, 60, 2400});
    Qmi_SetPartsColor(window, LivingRoom::colour({1, 1, 1}, {.opacity = 0.1}));
    // As a fitting the pane of glass closes the opening from x = -600 to 600 and so bounds the
    // room, although it lets 90 percent through to the eye. Without it the same spot on the floor,
    // 1 m behind the wall, is lit from the garden.
    Qmi_SetWorkPartsID(window, -1, FittingFlag);
    Qmi_OffAllLights();
    addLamp({0, -1500, 1800});
    LivingRoom::lookFrom({0, 3500, 2200}, {0, 1000, 0});
    EXPECT_LT(colourAt({0, 1000, 0}).red(), 5);
    Qmi_DeleteParts(window);
    EXPECT_GT(colourAt({0, 1000, 0}).red(), 100);
}

TEST_F(Drawing, TheSideOfAnAlcoveThatLooksAwayFromTheLampIsNotBlack)
{
    const int alcove = addPart(addTwoRooms());
    // The lamp hangs at x = -2005, left of this thin side wall, and the camera looks at the wall's
    // right face at x = -1910. No straight ray reaches that face, so its brightness has to come
    // from the light that the room throws back.
    addBox(alcove, {-1950, 2400, 0}, {-1910, 2900, 2400});
    addBox(alcove, {-1950, 2900, 0}, {-200, 2940, 2400});
    addLamp({-2005, 2000, 1680});
    LivingRoom::lookFrom({-900, 2700, 1300}, {-1910, 2650, 1300});
    const QImage picture = shown();
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            ASSERT_GT(picture.pixelColor(x, y).red(), 100) << x << ", " << y;
}

TEST_F(Drawing, TheFloorUnderAWallThatIsTakenAwayIsAsBrightAsBesideIt)
{
    const int part = addTwoRooms(), model = Qmi_GetPartsModelIndex(part);
    const int wall = Qmi_CreateShape(model, ShapeKind::Wall);
    // The wall belongs to a group that is left out of the perspective, so the floor beneath it is
    // seen: a strip from y = 1900 to 2100, still with a room on either side.
    Qmi_SetShapeOption(model, wall, HiddenWallGroup);
    Qmi_SetDrawOption(GroupsInPerspective, int(AllDrawGroups & ~HiddenWallGroup));
    Qmi_SetShapeOffset(model, wall, {{-2000, 2000, 0}, {0, 0, 0}, {3900, 200, 2400}});
    const auto floorAt = [this](double y) { return colourAt({-2000, y, 0}).red(); };
    LivingRoom::lookFrom({-2000, 3500, 2200}, {-2000, 2000, 0});
    addLamp({-2000, 3000, 2000});
    EXPECT_GT(floorAt(2300), 100);
    EXPECT_LT(floorAt(1700), 40) << "the next room";
    // With a lamp in one room the strip is between the lit and the dark floor, at least 30 levels
    // from both. With a like lamp in the other room it may stand out from neither by more than 20,
    // or a dark or bright band would be left.
    EXPECT_GT(floorAt(2000), floorAt(1700) + 30);
    EXPECT_LT(floorAt(2000), floorAt(2300) - 30);
    addLamp({-2000, 1000, 2000});
    EXPECT_NEAR(floorAt(2000), floorAt(2300), 20);
    EXPECT_NEAR(floorAt(2000), floorAt(1700), 20);
}

TEST_F(Drawing, ALampLightsAnotherRoomWhenTheHouseIsMoved)
{
    const int house = addTwoRooms(), chair = addPart();
    addLamp({-2000, 2000, 2000});
    addBox(chair, {2000, 1000, 0}, {2500, 1500, 400});
    Qmi_SetPartsVisibleGroup(chair, GroupFurniture);
    const Vec3 besideThePartition(500, 3000, 0);
    LivingRoom::lookFrom({1000, 1300, 1500}, besideThePartition);
    const auto isLitAfterMoving = [&](int part, double x) {
        Placement placement;
        Qmi_GetPartsOffset(part, placement);
        placement.position.x += x;
        Qmi_SetPartsOffset(part, placement);
        return colourAt(besideThePartition).red() > 40;
    };
    EXPECT_FALSE(isLitAfterMoving(chair, 300));
    // The lamp stays at x = -2000 while the partition moves from 50 to -2450, so the lamp is now
    // in the right room, as is the place looked at. Moving back must make it dark again, so what
    // was found out about rooms may not be kept after a move. Moving the chair before changes
    // nothing.
    EXPECT_TRUE(isLitAfterMoving(house, -2500));
    EXPECT_FALSE(isLitAfterMoving(house, 2500));
}

TEST_F(Drawing, LampsOfOtherRoomsLeaveNoLinesOnAWall)
{
    addTwoRooms();
    // One lamp is in the room that is seen and three are behind the partition. If their light were
    // cut off pixel by pixel instead of room by room, its limits would show as steps on the wall.
    for (const double x : {-2000, 1000, 2000, 3000})
        addLamp({x, 2000, 2000});
    LivingRoom::lookFrom({-1650, 2000, 1150}, {-1650, 4000, 1150});
    const QImage picture = shown();
    int steepest = 0;
    for (int y = 1; y < picture.height(); ++y)
        for (int x = 1; x < picture.width(); ++x) {
            const int here = picture.pixelColor(x, y).red();
            // Comparing with the pixel to the left and the one above finds both upright and level
            // lines. Smooth light changes by less than 6 levels from one pixel to the next.
            steepest = std::max({steepest, std::abs(here - picture.pixelColor(x - 1, y).red()),
                                 std::abs(here - picture.pixelColor(x, y - 1).red())});
        }
    EXPECT_LT(steepest, 6);
}

TEST_F(Drawing, AThinLineIsNotDotted)
{
    const int floor = addPart(), line = addPart();
    addBox(floor, {-5000, -5000, -100}, {5000, 5000, 0});
    // The line is 8 mm wide, about half a pixel, and crosses the picture aslant. With one sample
    // in each pixel it would be missed in places; here each row needs a pixel at least 25 levels
    // brighter than the floor. The outer 20 rows are left out.
    addBox(line, {-5000, -4, 0}, {5000, 4, 1});
    Qmi_SetPartsColor(floor, LivingRoom::colour({0.1, 0.1, 0.1}));
    Qmi_SetPartsColor(line, LivingRoom::colour({1, 1, 1}));
    Qmi_SetView2(0, 0, {89, -50, {0, 0, 0}, 50, 0, 4000, {}}); // a pixel is 15 mm
    const QImage picture = shown();

    const int floorBeside = picture.pixelColor(2, 2).red();
    for (int y = 20; y < picture.height() - 20; ++y) {
        int brightest = 0;
        for (int x = 0; x < picture.width(); ++x)
            brightest = std::max(brightest, picture.pixelColor(x, y).red());
        EXPECT_GT(brightest, floorBeside + 25) << y;
    }
}

TEST_F(Drawing, AGapBetweenDoorsIsDarkAllAlong)
{
    // The gap is 10 mm wide and 500 mm deep, less than a pixel across. Light from the side at 30
    // degrees gets about 10 * tan 30 = 6 mm deep, so the gap is dark and each row must show it.
    const int doors = addPart();
    addBox(doors, {-5000, -5000, -500}, {-5, 5000, 0});
    addBox(doors, {5, -5000, -500}, {5000, 5000, 0});
    addBox(doors, {-5000, -5000, -600}, {5000, 5000, -500});
    Qmi_SetPartsColor(doors, LivingRoom::colour({0.6, 0.6, 0.6}));
    LivingRoom::setLight(0, {0.6, 0.6, 0.6}, 0.2, 30, 0);      // the sun does not reach into it
    Qmi_SetView2(0, 0, {89, -88, {0, 0, 0}, 50, 0, 4000, {}}); // a pixel is 15 mm
    const QImage picture = shown();

    const int door = picture.pixelColor(2, 2).red();
    for (int y = 20; y < picture.height() - 20; ++y) {
        int darkest = 255;
        for (int x = 0; x < picture.width(); ++x)
            darkest = std::min(darkest, picture.pixelColor(x, y).red());
        EXPECT_LT(darkest, door - 15) << y;
    }
}

TEST_F(Drawing, HiddenLevelsCastShadowsOnlyWhenAskedAndGlassNone)
{
    cube();
    LivingRoom::setLight(0, {0.6, 0.6, 0.6}, 0.2, 90, 0);
    const int sunny = colourAt({0, 0, 1000}).red(), roof = addPart();
    addBox(roof, {-2000, -2000, 4000}, {2000, 2000, 4100});
    // A hidden roof goes on casting its shadow, so that leaving out a level does not change the
    // light below. With the option at 0 it casts none, and the picture must be exactly that
    // without a roof. Later it is shown again, but as glass.
    Qmi_SetPartsDisp(roof, 0);
    EXPECT_LT(colourAt({0, 0, 1000}).red(), sunny - 50);
    Qmi_SetDrawOption(0x10001, 0);
    EXPECT_EQ(colourAt({0, 0, 1000}).red(), sunny);
    Qmi_SetPartsDisp(roof, 1);
    Qmi_SetPartsColor(roof, LivingRoom::colour({1, 1, 1}, {.opacity = 0.1}));
    EXPECT_EQ(colourAt({0, 0, 1000}).red(), sunny);
}

TEST_F(Drawing, AHiddenTreeTakesItsShadowAlong)
{
    cube();
    LivingRoom::setLight(0, {0.6, 0.6, 0.6}, 0.2, 90, 0);
    const int sunny = colourAt({0, 0, 1000}).red(), tree = addPart();
    // The triangle hangs over the origin, so a sun straight above throws its shadow on the cube's
    // top.
    Qmi_SetPolygonMesh(modelOf(tree), Qmi_CreateShape(modelOf(tree), ShapeKind::Polyhedron),
                       {{{-2000, -2000, 4000}, {2000, -2000, 4000}, {0, 3000, 4000}}, {{{0, 1, 2}, {}, 0}}, {}});
    Qmi_SetPartsVisibleGroup(tree, GroupExterior);
    EXPECT_LT(colourAt({0, 0, 1000}).red(), sunny - 50);
    Qmi_SetPartsDisp(tree, 0);
    EXPECT_EQ(colourAt({0, 0, 1000}).red(), sunny);
    // A wall among its shapes makes the part count as a piece of the building, whose shadow stays
    // although the part is hidden.
    Qmi_CreateShape(modelOf(tree), ShapeKind::Wall);
    EXPECT_LT(colourAt({0, 0, 1000}).red(), sunny - 50) << "a storey whose floor was cut keeps its own";
}

TEST_F(Drawing, TheSmallerOfTwoFacesInOnePlaneIsSeenWhole)
{
    // Both tops are at 3.3, but the turns of 17 and 40 degrees make their corners round
    // differently, so their computed depths need not agree. Without a rule the two colours would
    // flicker through each other; the smaller face has to win in each pixel.
    const int rug = addPart(0, {.rotation = {0, 0, 17}}), floor = addPart(0, {.rotation = {0, 0, 40}});
    addBox(rug, {-4000, -4000, -7}, {4000, 4000, 3.3});
    addBox(floor, {-9000, -9000, -300}, {9000, 9000, 3.3});
    Qmi_SetPartsColor(rug, LivingRoom::colour({1, 0, 0}));
    Qmi_SetView2(0, 0, {50, -60, {0, 0, 0}, 20, 0, 9000, {}});
    Qmi_SetShadingMode(0);
    QImage red(240, 152, QImage::Format_RGB32);
    red.fill(Qt::red);
    EXPECT_EQ(shown(), red);
}

TEST_F(Drawing, TheFootOfAWallUpstairsDoesNotShowOnTheCeilingBelow)
{
    const int ceiling = addPart(), upstairs = addPart(), model = Qmi_CreateModel();
    addBox(ceiling, {-4000, -4000, 2400}, {4000, 4000, 2500});
    Qmi_AddModel(upstairs, model);
    // The foot of the wall lies in the plane of the ceiling's underside at 2400, and it is the
    // smaller face. Here the larger one has to win, against the rule for a rug on a floor, because
    // the foot is inside the building.
    Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Wall), {{0, 0, 2400}, {}, {3000, 120, 2400}});
    Qmi_SetPartsColor(ceiling, LivingRoom::colour({1, 0, 0}));
    Qmi_SetShadingMode(0);
    LivingRoom::lookFrom({500, 300, 0}, {0, 0, 2400});
    EXPECT_EQ(colourAt({0, 0, 2400}), Qt::red);
}

TEST_F(Drawing, AKnownLengthHasItsNumberOfPixelsAtAnyPixelRatio)
{
    cube();
    Qmi_SetTheCenter({0, 0, 500});
    // 100 pixels are 1250 mm, so the cube of 1000 mm is 80 pixels wide and begins at 120 - 40 =
    // 80. Row 50 crosses it between its top at 36 and its foot at 116. At a ratio of 2 all of
    // these double, and so does the thickness of the two lines.
    Qmi_SetUnitFactor(1250);
    for (const int ratio : {1, 2}) {
        window.ratio = ratio;
        const QImage front = shown(0);
        std::vector<int> dark;
        for (int x = 0; x < front.width(); ++x)
            if (qGray(front.pixel(x, 50 * ratio)) < 128)
                dark.push_back(x);
        ASSERT_EQ(dark.size(), size_t(2 * ratio));
        EXPECT_EQ(dark[ratio] - dark[0], 80 * ratio);
        EXPECT_NEAR(dark[0], 80 * ratio, 1);
    }
}

TEST_F(Drawing, TheSceneIsDrawnAgainOnlyWhereAChangeConcernsIt)
{
    const int part = cube();
    // The two numbers tell how often the scene itself is drawn in the top view and in the
    // perspective. A selection costs neither of them a drawing, as it lies over the kept picture;
    // a colour concerns the perspective alone, as the plan consists of lines.
    const std::tuple<const char *, std::function<void()>, int, int> changes[] = {
        {"selection", [&] { Qmi_SelectParts(part), Qmi_SetPartsHandleControlSW(part, 0, 0, 0); }, 0, 0},
        {"camera", [] { Qmi_SetView2(0, 0, {30, -40, {0, 0, 500}, 50, 0, 4000, {}}); }, 0, 1},
        {"centre", [] { Qmi_SetTheCenter({100, 0, 0}); }, 1, 0},
        {"colour", [] { Qmi_SetColor(0, {.base = {1, 0, 0}}, {}); }, 0, 1},
        {"display switch", [&] { Qmi_SetPartsDisp(part, 0); }, 1, 1},
    };
    for (const auto &[name, change, top, perspective] : changes) {
        // Taking these pictures first also finishes what is still to be drawn, so that the
        // counters rise by the change alone.
        const QList<QImage> before{shown(2), shown(3)};
        const int tops = drawings(2), perspectives = drawings(3);
        change();
        EXPECT_NE((QList{shown(2), shown(3)}), before) << name;
        EXPECT_EQ(drawings(2) - tops, top) << name;
        EXPECT_EQ(drawings(3) - perspectives, perspective) << name;
    }
}

TEST_F(Drawing, LinesThatFollowEditsAreThoseOfAFreshDrawing)
{
    const LivingRoom room;
    Qmi_SetTheCenter({2500, 2000, 0});
    Qmi_SetUnitFactor(3300);
    // Each edit builds on the one before. The pane may keep its lines from the former drawing and
    // adapt them, and the result has to be that of Qmi_RenderPicture, which has no former drawing
    // to go by.
    const std::function<void()> edits[] = {
        [&] { Qmi_SetPartsOffset(room.sofa, {{300, -1700, 0}, {0, 0, 20}, {1, 1, 1}}); },
        [&] { Qmi_SetPartsLeftOut(2, {room.walls}); },
        [&] { Qmi_MoveParts(room.table, room.walls); },
        [&] { Qmi_DeleteParts(room.lamp); },
    };
    Qmi_InitDrawEx(2, nullptr, 0x88, DirectX);
    for (const auto &edit : edits) {
        Qmi_Draw(2);
        const QImage before = Qmi_GetRenderingImage(2);
        edit();
        Qmi_Draw(2);
        EXPECT_NE(Qmi_GetRenderingImage(2), before);
        EXPECT_TRUE(looksLike(Qmi_GetRenderingImage(2), Qmi_RenderPicture(2, {240, 152}, {.grid = true})));
    }
    // The walls are left out of pane 2, so a ray straight down onto them must not find them there
    // either.
    EXPECT_TRUE(Qmi_Select(room.walls, {{2500, 4050, 9000}, {0, 0, -1}}, 2).empty());
}

TEST_F(Drawing, SnapshotsAreEqualWhileNothingMoves)
{
    const LivingRoom room;
    const auto snapshot = [] { return PictureSnapshot(3, {320, 200}); };
    PictureSnapshot before = snapshot();
    // Symbols are not part of a snapshot, so selecting makes no difference, while moving the eye
    // by 1 mm does.
    Qmi_SelectParts(room.sofa);
    EXPECT_EQ(snapshot(), before);
    View view;
    Qmi_GetView(0, 0, view);
    view.eye.x += 1;
    const std::function<void()> changes[] = {[&] { Qmi_SetPartsOffset(room.sofa, {{300, -1700, 0}}); },
                                             [&] { Qmi_SetView(0, 0, view); }, [] { Qmi_SetLightSwitch(0, false); }};
    for (const auto &change : changes) {
        change();
        EXPECT_FALSE(snapshot() == before);
        before = snapshot();
    }
}

TEST_F(Drawing, APictureOffScreenIsThePanesWithoutItsSymbols)
{
    const LivingRoom room;
    const QImage pane = shown();
    Qmi_SelectParts(room.sofa);
    Qmi_SetDragMode(true);
    EXPECT_TRUE(looksLike(Qmi_RenderPicture(3, pane.size(), {.grid = true}), pane));
    Qmi_InitDrawEx(3, nullptr, OffScreenQuality, DirectX9c);
    const QString file = folder.filePath(u"picture.jpg"_s);
    // There is nothing to write before the first drawing, so this has to fail. Afterwards the
    // bytes are those of a BMP whatever the ending of the name, and the name for the clipboard
    // must not become a file.
    EXPECT_LT(Qmi_OutputRenderingImageToFile(3, file), 0);
    ASSERT_EQ(Qmi_Draw(3), 0);
    ASSERT_EQ(Qmi_OutputRenderingImageToFile(3, file), 0);
    EXPECT_TRUE(looksLike(QImage::fromData(contentOf(file), "BMP"), pane));
    EXPECT_LT(Qmi_OutputRenderingImageToFile(3, folder.filePath(u"nowhere/picture.bmp"_s)), 0);
    EXPECT_EQ(Qmi_OutputRenderingImageToFile(3, u"<clipboard>"_s), 0);
    EXPECT_FALSE(QFile::exists(u"<clipboard>"_s));
    Qmi_TerminateDraw();
    EXPECT_LT(Qmi_Draw(3), 0);
    // Panes are numbered 0 to 3, so 4 is the first that does not exist.
    EXPECT_EQ(Qmi_InitDrawEx(4, nullptr, 0, OpenGL), -1200);
}

TEST_F(Drawing, ALargePictureHasNoSeamsAndAnySizeCanBeDrawn)
{
    cube();
    // The field of 5 degrees shows about 350 mm at 4000, so the front face fills the picture, and
    // without gloss it has one colour. Large pictures may be put together from pieces; the
    // diagonal crosses all level seams and the upright ones in its first 701 columns.
    Qmi_SetView2(0, 0, {0, -90, {0, 0, 500}, 5, 0, 4000, {}});
    Qmi_SetColor(0, {.specular = {}}, {});
    const QImage large = Qmi_RenderPicture(3, {1500, 701});
    for (int y = 0; y < large.height(); ++y)
        ASSERT_EQ(large.pixel(y, y), large.pixel(0, 0)) << y;
    for (const QSize size : {QSize(1, 1), QSize(1, 77), QSize(301, 1)})
        for (const int pane : {0, 3})
            EXPECT_EQ(Qmi_RenderPicture(pane, size, {.grid = true}).size(), size);
}

TEST_F(Drawing, AVeryFineMeshLooksLikeTheCoarseOneOfTheSameForm)
{
    // A roof of the height 2000 - |x|, made of squares * squares faces: 4 for the coarse one,
    // 102400 for the fine one. The number has to be even, or no row of vertices lies on the ridge
    // at x = 0 and the two forms differ.
    const auto pictureWith = [&](int squares) {
        Qmi_Initialize();
        PolygonMesh fold;
        for (int i = 0; i <= squares; ++i)
            for (int j = 0; j <= squares; ++j) {
                const double x = 4000.0 * i / squares - 2000;
                fold.vertices.push_back({x, 4000.0 * j / squares - 2000, 2000 - std::abs(x)});
                // Vertices are numbered along j first; `former` is the same place one row back.
                // With 2 squares, i = 1 and j = 1 give corner 4 and former 1, and the face 0, 3,
                // 4, 1.
                const int corner = i * (squares + 1) + j, former = corner - squares - 1;
                if (i > 0 && j > 0)
                    fold.faces.push_back({{former - 1, corner - 1, corner, former}, {}, 0});
            }
        Qmi_AddPolyhedron(modelOf(addPart()), fold, {}, 0, -1);
        Qmi_ViewInitialize();
        return Qmi_RenderPicture(3, {120, 80});
    };
    EXPECT_TRUE(looksLike(pictureWith(320), pictureWith(2)));
}

TEST_F(Drawing, AQuickPictureIsAsBrightAsTheSharpOneAndNeverGoesIntoAFile)
{
    const LivingRoom room;
    Qmi_SetScreenSize(3, 640, 400);
    const std::function<void()> changes[] = {[] {}, goIn, [&] { room.makeNight(LightKind::Point); }};
    for (const auto &change : changes) {
        change();
        const QImage quick = shownAtOnce();
        EXPECT_FALSE(Qmi_IsPictureSharp(3));
        // Asking for the image waits for the sharp picture even though a quick one has just been
        // shown, so what is saved is never the quick one.
        const QImage sharp = Qmi_GetRenderingImage(3);
        EXPECT_TRUE(Qmi_IsPictureSharp(3));
        EXPECT_NE(quick, sharp);
        // Shrinking to 4 by 3 averages the grain of the quick picture away, and twelve mean
        // brightnesses are left to compare.
        const auto blurred = [](const QImage &picture) {
            return picture.scaled(4, 3, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        };
        const QImage one = blurred(quick), other = blurred(sharp);
        for (int i = 0; i < 12; ++i)
            EXPECT_NEAR(qGray(one.pixel(i % 4, i / 4)), qGray(other.pixel(i % 4, i / 4)), 6) << i;
    }
}

TEST_F(Drawing, LampsCastShadowsWhereTheirSwitchIsOnButTheirOwnShadeDoesNot)
{
    cube();
    Qmi_OffAllLights();
    const int screen = addPart(), shade = addPart();
    addBox(screen, {1500, 0, -200}, {1600, 1600, 1400});
    Qmi_SetPartsVisibleGroup(screen, GroupFurniture);
    addBox(shade, {2800, -200, 300}, {3200, 200, 700});
    Qmi_SetView2(0, 0, {0, -30, {500, 0, 500}, 90, 0, 1000, {}});
    std::vector<int> lights;
    for (const int count : {1, 40}) { // weak lamps among many are tried by some of the pixels only
        // The second round keeps the lamp of the first and adds 39. Each is weaker by the number
        // of them, so their sum, and with it the expected brightness, stays the same.
        while (int(lights.size()) < count)
            Qmi_SetLightSwitch(lights.emplace_back(Qmi_CreateLight()), true);
        LightRecord record;
        record.kind = LightKind::Point;
        record.diffuse = {0.5 / count, 0.5 / count, 0.5 / count};
        // The single lamp hangs inside the box of its own shade. The many hang at 2500 in front of
        // it, because the shade belongs to the first lamp alone and would shadow the others.
        record.location = {count == 1 ? 3000 : 2500, 0, 500};
        for (const int light : lights)
            Qmi_SetLight(light, record, {}), Qmi_SetShadeModeForRayTrace(light, 1);
        Qmi_SetLightParts(lights[0], shade);
        // Taken without shadows, at y = -300. The way from there to the lamp passes beside the
        // screen, which begins at y = 0, while the way from y = 300 meets it. With shadows on, the
        // first place has to stay as it is, in spite of the shade, and the second has to go dark.
        const int lit = colourAt({500, -300, 500}).red();
        EXPECT_GT(colourAt({500, 300, 500}).red(), 100);
        for (const int light : lights)
            Qmi_SetShadeModeForRayTrace(light, 0);
        EXPECT_NEAR(colourAt({500, -300, 500}).red(), lit, 2);
        EXPECT_LT(colourAt({500, 300, 500}).red(), 5);
    }
}

TEST_F(Drawing, CoveredEdgesArePale)
{
    const int front = cube();
    addBox(addPart(), {-250, 2000, 250}, {250, 2500, 750});
    Qmi_SetTheCenter({0, 0, 500});
    Qmi_SetUnitFactor(1000);
    const auto darkest = [](const QImage &picture, int x) {
        return std::min(
            {qGray(picture.pixel(x - 1, 76)), qGray(picture.pixel(x, 76)), qGray(picture.pixel(x + 1, 76))});
    };
    // A pixel is 10 mm and the middle is 120, so the cube's edge at 500 mm is at 170 and the small
    // box's edge at 250 mm is at 145. The box stands behind the cube, so its edge is pale until
    // the view comes from the other side.
    const int outer = 170, inner = 145;
    EXPECT_LT(darkest(shown(0), outer), 60);
    EXPECT_NEAR(darkest(shown(0), inner), 212, 15);
    EXPECT_NEAR(darkest(Qmi_RenderPicture(0, {240, 152}), inner), 212, 15);
    Qmi_SetOtherSideViewFlag(0, true);
    EXPECT_LT(darkest(shown(0), inner), 60);

    // This box is inside the cube, between 100 and 200. Seen from above the cube's top covers it;
    // a plan at height 600 cuts the top off and shows the box dark.
    addBox(front, {-250, -250, 100}, {250, 250, 200});
    EXPECT_GT(darkest(shown(2), inner), 190);
    Qmi_SetPlanHeight(600);
    EXPECT_LT(darkest(shown(2), inner), 60);
}

TEST_F(Drawing, APlanShowsTheDoorsInThickWallsOfEveryStorey)
{
    for (const double floor : {0, 2900}) {
        const int house = addPart(), side = floor > 0 ? 1000 : -1000;
        Qmi_SetShapeOffset(Qmi_GetPartsModelIndex(house),
                           Qmi_CreateShape(Qmi_GetPartsModelIndex(house), ShapeKind::Wall),
                           {{0, side, floor}, Vec3(0), {4000, 200, 2400}});
        // The opening reaches over the wall's length from 0.25 to 0.5, which is x = -1000 to 0,
        // and up to 0.8 of 2400 = 1920. The door put into it fits with its 1900; the second box
        // stands in the full wall and may not show.
        setWallOpenings(wholeWall(house, 0), {{0.25, 0.5, 0, 0.8}});
        addBox(addPart(), {-1000, side - 50, floor}, {0, side + 50, floor + 1900});
        addBox(addPart(), {500, side - 50, floor}, {1500, side + 50, floor + 1400}); // within the wall
    }
    const int roof = addPart();
    addBox(roof, {-3000, -2000, 5500}, {3000, 2000, 5600});
    Qmi_SetPartsDisp(roof, 0);
    Qmi_SetGridMode(0);
    Qmi_ViewWholeOrthogonal(WholeScene);
    // The plan is drawn four times as large because the door's face is just 50 mm behind that of
    // the wall, and at the size of the pane the two lines would run together. The darkest of five
    // pixels across the line is taken, as the line may lie beside the computed place.
    const auto ink = [](const Vec3 &place) {
        constexpr int Larger = 4;
        double x = 0, y = 0;
        Qmi_GetPosInWindow(2, place, x, y);
        const QImage picture = Qmi_RenderPicture(2, QSize(240, 152) * Larger);
        int darkest = 255;
        for (int aside = -2; aside <= 2; ++aside)
            darkest = std::min(darkest, qGray(picture.pixel(int(x * Larger), int(y * Larger) + aside)));
        return darkest;
    };
    for (const int side : {-1000, 1000}) {
        Qmi_SetPartsDispMode(HiddenLevelsLeftOut);
        EXPECT_LT(ink({-500, side + 50, 0}), 60) << side;
        EXPECT_EQ(ink({1000, side + 50, 0}), 255) << side;
        // With hidden levels drawn, the roof covers the doors and their lines are pale. Showing
        // the rooms makes them dark again, as if the roof were not above them.
        Qmi_SetPartsDispMode(HiddenLevelsDrawn);
        Qmi_SetPlanShowsRooms(false);
        EXPECT_GT(ink({-500, side + 50, 0}), 150) << side;
        Qmi_SetPlanShowsRooms(true);
        EXPECT_LT(ink({-500, side + 50, 0}), 60) << side;
    }
}

TEST_F(Drawing, AnElevationShowsNothingBehindAWall)
{
    const int house = addPart(), table = addPart();
    Qmi_SetShapeOffset(Qmi_GetPartsModelIndex(house), Qmi_CreateShape(Qmi_GetPartsModelIndex(house), ShapeKind::Wall),
                       {{0, 0, 0}, Vec3(0), {4000, 120, 2400}});
    addBox(table, {-500, 1000, 0}, {500, 2000, 700});
    const int chair = addPart();
    addBox(chair, {-1500, -2000, 0}, {-1000, -1500, 900});
    addBox(addPart(), {-1900, 0, 0}, {-1700, 3000, 100}); // a floor that ends in the wall
    Qmi_SetGridMode(0);
    Qmi_ViewWholeOrthogonal(WholeScene);
    const auto ink = [this](const Vec3 &place) {
        double x = 0, y = 0;
        Qmi_GetPosInWindow(0, place, x, y);
        const QImage picture = shown(0);
        int darkest = 255;
        for (int aside = -2; aside <= 2; ++aside)
            darkest = std::min(darkest, qGray(picture.pixel(int(x) + aside, int(y))));
        return darkest;
    };
    // Both points are on upright edges: that of the table is behind the wall, that of the chair in
    // front of it. Hiding has to remove the first altogether, not just make it pale, and leave the
    // second dark.
    const Vec3 tableLeg(500, 1000, 350), chairLeg(-1000, -2000, 450);
    EXPECT_NEAR(ink(tableLeg), 212, 15);
    Qmi_SetHousesHide(true);
    EXPECT_EQ(ink(tableLeg), 255);
    EXPECT_EQ(ink({-1700, 0, 50}), 255);
    double x = 0, ground = 0;
    Qmi_GetPosInWindow(0, {-1700, 0, 0}, x, ground);
    constexpr int Larger = 4;
    const QImage sheet = Qmi_RenderPicture(0, QSize(240, 152) * Larger);
    for (int side = -2; side <= 2; ++side) // no dot where the floor's edge ends with the wall
        EXPECT_EQ(qGray(sheet.pixel(int(x * Larger) + side, int(ground * Larger) - 2)), 255) << side;
    EXPECT_LT(ink(chairLeg), 60);
    Qmi_SetOtherSideViewFlag(0, true);
    EXPECT_LT(ink(tableLeg), 60);
}

TEST_F(Drawing, WallsThatMeetShowNoLineBetweenThem)
{
    const int model = Qmi_GetPartsModelIndex(addPart());
    const auto addWall = [&](const Vec3 &middle, const Vec3 &size, double turn) {
        Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Wall), {middle, {0, 0, turn}, size});
    };
    for (const int side : {-1, 1}) { // they overlap in the corners
        addWall({0, side * 1500, 0}, {4100, 100, 2400}, 0);
        addWall({side * 2000, 0, 0}, {3100, 100, 2400}, 90);
    }
    Qmi_SetGridMode(0);
    Qmi_ViewWholeOrthogonal(WholeScene);
    // Counts the lines that a row of the picture crosses. A line counts where it begins, at the
    // step from light to below 200, so its thickness does not matter.
    const auto linesAlong = [](int pane, const Vec3 &place) {
        constexpr int Larger = 8;
        double x = 0, y = 0;
        Qmi_GetPosInWindow(pane, place, x, y);
        const QImage picture = Qmi_RenderPicture(pane, QSize(240, 152) * Larger);
        int lines = 0;
        for (int i = 1; i < picture.width(); ++i)
            lines +=
                qGray(picture.pixel(i, int(y * Larger))) < 200 && qGray(picture.pixel(i - 1, int(y * Larger))) >= 200;
        return lines;
    };
    for (const bool otherSide : {false, true})
        for (const int pane : {0, 1}) {
            Qmi_SetOtherSideViewFlag(pane, otherSide);
            for (const bool hide : {false, true}) {
                Qmi_SetHousesHide(hide);
                // The two outer ends of the house are all that may show: no line where the front
                // wall overlaps the side walls.
                EXPECT_EQ(linesAlong(pane, {0, 0, 1000}), 2) << pane << otherSide << hide;
            }
        }
    EXPECT_EQ(linesAlong(2, {0, 1500, 0}), 2) << "in the wall";
    // Through the room the row crosses two walls with two faces each. Along the wall at y = 1500
    // it meets the outer ends alone.
    EXPECT_EQ(linesAlong(2, {0, 0, 0}), 4) << "through the room";
    addWall({0, 1420, 0}, {3900, 60, 2200}, 0); // a lining
    addBox(addPart(), {-2000, -1500, -100}, {2000, 1500, 0});
    Qmi_SetPlanHeight(1500);
    EXPECT_EQ(linesAlong(2, {0, 1480, 0}), 2) << "in a wall that the plan cuts";
}

TEST_F(Drawing, AFenceThatIsSeenSmallIsPaleWithinItsOutline)
{
    const int fence = addPart();
    // 200 slats of 5 mm with gaps of 5 mm, far below a pixel. If each edge were drawn in full, the
    // fence would become a black area; its middle has to be pale, while the outline at its side
    // stays dark.
    for (int x = -1000; x < 1000; x += 10)
        addBox(fence, {x, 0, 0}, {x + 5, 20, 1500});
    Qmi_SetGridMode(0);
    Qmi_ViewWholeOrthogonal(WholeScene);
    double middle = 0, y = 0, side = 0;
    Qmi_GetPosInWindow(0, {0, 0, 750}, middle, y);
    Qmi_GetPosInWindow(0, {-1000, 0, 750}, side, y);
    const QImage picture = shown(0);
    EXPECT_NEAR(qGray(picture.pixel(int(middle), int(y))), 190, 20);
    EXPECT_LT(qGray(picture.pixel(int(side) + 1, int(y))), 60);
}

TEST_F(Drawing, WhatFillsACrownAmongItsLeavesHasNoOutline)
{
    const int tree = cube();
    Qmi_SetTheCenter({0, 0, 500});
    Qmi_SetUnitFactor(1000);
    const auto ink = [this] {
        double x = 0, y = 0;
        Qmi_GetPosInWindow(0, {500, -500, 500}, x, y);
        const QImage picture = shown(0);
        return std::min(qGray(picture.pixel(int(x) - 1, int(y))), qGray(picture.pixel(int(x), int(y))));
    };
    EXPECT_LT(ink(), 60);
    // 100 leaves lie at each of two opposite corners outside the cube, so they cover no part of
    // the edge that is looked at. Alone the cube shows that edge; in one part with so many loose
    // leaves it counts as their filling, and the edge has to vanish completely.
    PolygonMesh leaves;
    for (int i = 0; i < 200; ++i) {
        const Vec3 place = i % 2 ? Vec3(-600, -600, -100) : Vec3(600, 600, 1100);
        for (const Vec3 &corner : {Vec3(0, 0, 0), Vec3(9, 0, i), Vec3(0, 9, i)})
            leaves.vertices.push_back(place + corner);
        leaves.faces.push_back({{3 * i, 3 * i + 1, 3 * i + 2}, {}, 0});
    }
    Qmi_AddPolyhedron(modelOf(tree), leaves, {}, 0, -1);
    EXPECT_EQ(ink(), 255);
}

TEST_F(Drawing, APlanHasTheSameLinesAtEverySize)
{
    const LivingRoom room;
    Qmi_SetScreenSize(2, 1000, 600);
    Qmi_ViewWholeOrthogonal(WholeScene);
    // Each picture is shrunk to 15 fields, whose mean grey tells how much ink they hold. It stays
    // the same if the lines get thicker along with the picture; lines of a fixed width would make
    // small pictures darker and large ones paler.
    const auto ink = [](double scale) { // in each part of the picture
        return Qmi_RenderPicture(2, QSize(1000, 600) * scale, {.grid = true})
            .scaled({5, 3}, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    const QImage plan = ink(1);
    for (const double scale : {0.7, 1.5, 4.0}) {
        const QImage other = ink(scale);
        for (int i = 0; i < 15; ++i)
            EXPECT_NEAR(qGray(other.pixel(i % 5, i / 5)), qGray(plan.pixel(i % 5, i / 5)), 2) << scale << ' ' << i;
    }
}

TEST_F(Drawing, TheGroundGridLeavesALawnAndABackgroundPictureAlone)
{
    const int lawn = addPart();
    addBox(lawn, {-9000, -9000, -500}, {9000, 9000, -400});
    Qmi_SetView2(0, 0, {60, -60, {0, 0, 0}, 30, 0, 9000, {}});
    // The grid is seen where the picture with it differs from the one without. The lawn hides it
    // although its top is 400 mm lower than the ground at height 0.
    const auto showsGrid = [] {
        return Qmi_RenderPicture(3, {96, 64}, {.grid = true}) != Qmi_RenderPicture(3, {96, 64});
    };
    EXPECT_FALSE(showsGrid());
    Qmi_DeleteParts(lawn);
    EXPECT_TRUE(showsGrid());
    Qmi_SetBackImage(pictureFile(u"sky.png"_s, Qt::green));
    Qmi_SetBackInfo({1, 1, {}});
    EXPECT_FALSE(showsGrid());
}

TEST(Textures, TheLargestOnesGiveWayToKeepWithinTheBudget)
{
    std::vector<QSize> sizes(200, QSize(256, 256));
    // resize() only appends here: first 2 large pictures beside the 200 small ones, then 15. The
    // result is a limit for the longer side, so the small ones with their 256 are not touched by
    // it.
    sizes.resize(202, QSize(6000, 4000));
    EXPECT_EQ(engine::largestTextureSide(sizes), 4096);
    sizes.resize(215, QSize(6000, 4000));
    EXPECT_EQ(engine::largestTextureSide(sizes), 1536);
}

TEST_F(Drawing, NoNumberEndsTheProgram)
{
    const int part = cube();
    addBox(addPart(), {-900, -900, -100}, {900, 900, 0});
    Qmi_SetColor(0, {.mirror = 0.5}, {});
    Qmi_SetGridMode(11);
    Qmi_SetOutlineFlag(true);
    Qmi_SelectParts(part);
    Qmi_SetScreenSize(3, 48, 32);
    // Zero, negative, tiny and huge numbers and one that is no number, among them some whose
    // square or inverse overflows. `which` puts them into the part's placement, the shape's
    // placement, or the camera, scale and picking ray. With 11 numbers, 5 placements and 3 targets
    // that makes 165 rounds, and in each of them a picture has to come out.
    for (const double n : {0.0, -1.0, 1e-30, 1e-11, 1e-4, 1e9, 1e14, 1e17, 1e30, 1e300, double(NAN)}) {
        const Placement placements[] = {{.position = {n, 0, 0}},
                                        {.scale = {n, 1, 1}},
                                        {.scale = {n, n, n}},
                                        {.scale = {n, 1 / n, 1}},
                                        {{n, n, 0}, {n, 30, 0}, {1e-6, 1, 1}}};
        for (const Placement &placement : placements)
            for (const int which : {0, 1, 2}) {
                Qmi_SetPartsOffset(part, which == 0 ? placement : Placement{});
                Qmi_SetShapeOffset(modelOf(part), 0, which == 1 ? placement : Placement{.scale = Vec3(1000)});
                Qmi_SetView2(0, 0, {20, -30, {0, 0, 0}, 50, 0, which == 2 ? n : 4000, {}});
                Qmi_SetUnitFactor(which == 2 ? n : 1000);
                Qmi_Select(0, {{which == 2 ? n : 3000, 1, 1}, {-1, 0, 0}});
                EXPECT_FALSE(shownAtOnce(3).isNull() || shown(3).isNull() || shown(2).isNull());
            }
    }
}

TEST_F(Drawing, TheBackgroundIsAColourAPictureOrNothing)
{
    cube();
    EXPECT_EQ(shown().pixelColor(0, 0), QColor(150, 200, 255));
    ASSERT_EQ(Qmi_SetBackImage(pictureFile(u"sky.png"_s, Qt::green, {200, 100})), 0);
    Qmi_SetBackInfo({1, 0, {}});
    // The picture of 200 pixels is centred at its own size in 240, so it begins at (240 - 200) / 2
    // = 20. A print of twice the size has to enlarge it too, and there it begins at 40.
    EXPECT_EQ(shown().pixelColor(19, 76), QColor(150, 200, 255));
    EXPECT_EQ(shown().pixelColor(20, 76), Qt::green);
    const QImage print = Qmi_RenderPicture(3, 2 * shown().size());
    EXPECT_EQ(print.pixelColor(39, 152), QColor(150, 200, 255));
    EXPECT_EQ(print.pixelColor(40, 152), Qt::green);
    Qmi_SetBackInfo({1, 1, {}});
    EXPECT_EQ(shown().pixelColor(0, 0), Qt::green);
    const QImage alone = Qmi_RenderPicture(3, {64, 64}, {.transparent = true});
    EXPECT_EQ(alone.pixelColor(0, 0).alpha(), 0);
    EXPECT_EQ(alone.pixelColor(32, 32).alpha(), 255);
}

TEST_F(Drawing, BelowASkyThatEndsAtTheHorizonLiesLand)
{
    cube();
    QImage sky(200, 100, QImage::Format_RGB32);
    sky.fill(Qt::blue);
    // The colour of the land travels as a text within the picture file. Without that text, as at
    // the end of this test, the picture is shown down to the bottom and no land is drawn.
    sky.setText(u"Land"_s, u"#808020"_s);
    const QString file = folder.filePath(u"sky.png"_s);
    ASSERT_TRUE(sky.save(file));
    ASSERT_EQ(Qmi_SetBackImage(file), 0);
    Qmi_SetBackInfo({BackInfo::Picture, BackInfo::PictureToPane, file});
    const auto look = [](double up) { Qmi_SetView(0, 0, {.eye = {0, -6000, 1500}, .direction = {0, 1, up}}); };
    // With a level view the horizon is in the middle, at row 76. Row 70 is sky, row 150 is near
    // land in its own colour, and row 78 is so far away that the land has nearly taken on the blue
    // of the sky. Looking steeply up, even row 150 is sky.
    look(0);
    EXPECT_EQ(shown().pixelColor(5, 70), Qt::blue);
    const QColor near = shown().pixelColor(5, 150), far = shown().pixelColor(5, 78);
    EXPECT_GT(near.red(), near.blue() + 30);
    EXPECT_GT(far.blue(), far.red() + 30);
    Qmi_SetView(0, 0, {.eye = {-5000, 0, 1500}, .direction = {1, 0, -0.35}});
    const QColor shaded = colourAt({-900, 1200, 0}), sunny = colourAt({-900, -1200, 0});
    EXPECT_LT(shaded.red() + 15, sunny.red()) << "beside the cube";
    look(0.9);
    EXPECT_EQ(shown().pixelColor(5, 150), Qt::blue);

    sky.setText(u"Land"_s, {});
    ASSERT_TRUE(sky.save(file));
    ASSERT_EQ(Qmi_SetBackImage(file), 0);
    look(0);
    EXPECT_EQ(shown().pixelColor(5, 150), Qt::blue);
}

TEST_F(Drawing, EachEyeOfAStereoPairSeesNearThingsFartherToTheOtherSide)
{
    cube();
    Qmi_SetDrawOption(48, 300);
    Qmi_SetDrawOption(49, 0);
    // Counts the pixels of plain background from `from` up to the cube in the middle row. The
    // bound at 239 ends the search at the picture's border if nothing is met.
    const auto leftEnd = [&](int from) {
        const QImage picture = shown();
        int x = from;
        while (x < 239 && picture.pixelColor(x, 76) == QColor(150, 200, 255))
            ++x;
        return x - from;
    };
    const int middle = leftEnd(0);
    Qmi_SetSubViewOption(3, 0, 34);
    const int left = leftEnd(0);
    Qmi_SetSubViewOption(3, 0, 33);
    const int right = leftEnd(0);
    EXPECT_GT(left, middle + 5);
    EXPECT_LT(right, middle - 5);

    Qmi_SetSubViewVisible(3, 0, false);
    for (const int eye : {1, 2})
        Qmi_SetSubViewVisible(3, eye, true);
    Qmi_SetSubViewOption(3, 1, 1);
    Qmi_SetSubViewOption(3, 2, 2 + 4);
    // Both eyes now share the pane, with 120 columns each. The left half is cut out of the middle
    // of its picture, so 60 columns are missing before the cube; the right half is pressed
    // together, so its distance is halved.
    EXPECT_NEAR(leftEnd(0), left - 60, 1);
    EXPECT_NEAR(leftEnd(120), right / 2, 1);
}

TEST_F(Drawing, TexturesShowTheirOwnBrightnessOrTheColourBeneathAsTheirFlagsSay)
{
    const int model = modelOf(cube());
    Qmi_SetShapeColor(model, 0, LivingRoom::colour({0, 0, 1}));
    const auto with = [&](const QColor &picture, int flags) {
        const int texture = Qmi_CreateTexture(pictureFile(picture.name() + u".png"_s, picture));
        Qmi_SetTextureInfo(texture, {.flags = flags});
        Qmi_SetShapeTexture(model, 0, texture);
        return colourAt({0, -500, 500});
    };
    // With flags 0 the picture's own colour appears unchanged, whatever the light. The black
    // picture then tells the other two apart: with 1 it darkens the blue beneath, with 3 the blue
    // comes through. Forced modulation lets light count even for flags 0, so without lamps all is
    // black.
    EXPECT_EQ(with({200, 240, 30}, 0), QColor(200, 240, 30));
    EXPECT_LT(with(Qt::black, 1).blue(), 80);
    EXPECT_GT(with(Qt::black, 3).blue(), 180);
    Qmi_OffAllLights();
    Qmi_SetForceModulation(true);
    EXPECT_EQ(with({200, 240, 30}, 0), Qt::black);
}

TEST_F(Drawing, ADamagedPictureIsToldOnceAndReplacedByASign)
{
    const int model = modelOf(cube()), texture = Qmi_CreateTexture(pictureFile(u"wood.png"_s, Qt::blue));
    Qmi_SetShapeTexture(model, 0, texture);
    // The bytes are replaced after the picture was taken in properly, so the damage is first met
    // when it is drawn.
    edit(&SceneData::textures, texture,
         [](TextureData &data) { data.picture = std::make_shared<Picture>(u"wood.png"_s, "\x89PNG"); });
    QStringList told;
    Qmi_SetMessageHandler([&](const QString &text) { told << text; });
    EXPECT_TRUE(looksLike(shown(), reference("damaged")));
    // A changed display makes the pane draw the damaged picture again, which may not lead to a
    // second message. Events are processed before counting because the message may be waiting in
    // the queue.
    Qmi_SetOutlineFlag(true);
    shown();
    QCoreApplication::processEvents();
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told[0].contains(u"wood.png"));
}

TEST_F(Drawing, ColourSamplesShowGlossTransparencyMirrorAndGlow)
{
    const Color3 red{0.8, 0.2, 0.2};
    const ColorRecord colours[] = {{red, red},
                                   {red, red, {1, 1, 1}, {}, 1, 1, 0, 0.9},
                                   {red, red, {}, red},
                                   {red, red, {}, {}, 1, 1, 0.7},
                                   {red, red, {}, {}, 0.4}};
    QImage all(5 * 64, 64, QImage::Format_RGB32);
    for (int i = 0; i < 5; ++i) {
        // The mode belongs to the engine and not to the sample, so it is set before each one; only
        // the last is drawn with it.
        Qmi_SetCheckerMode(i == 4);
        QPainter(&all).drawImage(64 * i, 0, Qmi_DrawColorSample(colours[i], {64, 64}, {150, 200, 255}));
    }
    EXPECT_TRUE(looksLike(all, reference("samples")));
}
