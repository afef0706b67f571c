/*
 * Shoots rays into a small scene with Qmi_Select and checks which parts they meet, in which order
 * and where. The fixture creates three parts and then gives them boxes; parts() sends the common
 * downward ray and reduces the hits to part numbers, nearest first. Tests change display switches,
 * layers, placements or shapes between such questions, so the order of calls inside a test
 * matters.
 */
#include "engine/pickoptions.h"
#include "engine/scene.h"
#include "engine/tests/inengine.h"
#include "engine/views.h"

using namespace engine;

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
/// A house with a roof over a floor, and a table on the floor that is a part of its own.
class Picking : public InEngine
{
protected:
    // Members are initialised in this order, so the house exists when the roof is hung on it. The
    // box tops end up at 2600 for the roof, 700 for the table and 0 for the house.
    const int house = addPart(), roof = addPart(house, {.position = {0, 0, 2400}}), table = addPart();
    // Not a unit vector: the table's top is 9300 below the origin, while a distance counted in
    // steps of 25 would be 372.
    const Ray down{{500, 500, 10000}, {0, 0, -25}};

    Picking()
    {
        addBox(house, {0, 0, -100}, {4000, 4000, 0});
        addBox(roof, {0, 0, 0}, {4000, 4000, 200});
        addBox(table, {0, 0, 0}, {1000, 1000, 700});
    }
    std::vector<int> parts(int from = 0, int pane = 3) const
    {
        std::vector<int> found;
        for (const PickHit &hit : Qmi_Select(from, down, pane))
            found.push_back(hit.part);
        return found;
    }
};
} // namespace

TEST_F(Picking, GivesTheNearestFaceOfEachShapeInOrderWithItsExactPlace)
{
    EXPECT_THAT(parts(), ElementsAre(roof, table, house));
    const PickHit hit = Qmi_Select(0, down)[1];
    EXPECT_EQ(hit.model, modelOf(table));
    EXPECT_EQ(hit.shape, 0);
    EXPECT_DOUBLE_EQ(hit.distance, 9300);
    EXPECT_THAT(hit.point, isAt({500, 500, 700}, 1e-9));
    EXPECT_THAT(hit.normal, isAt({0, 0, 1}));
    // A level ray at height 300 enters through a side of the table, so its face must differ from
    // the top.
    EXPECT_NE(Qmi_Select(table, {{500, -5000, 300}, {0, 1, 0}}).at(0).face, hit.face);
}

TEST_F(Picking, TellsThePlaceInTheTexture)
{
    const int texture = Qmi_CreateTexture(pictureFile(u"wood.png"_s, Qt::red));
    Qmi_SetTextureInfo(texture, {.method = 7, .a = 2000, .b = 1000});
    Qmi_SetShapeTexture(modelOf(house), 0, texture);
    Qmi_CalcShapeTexture(modelOf(house), 0);
    // The floor is the farthest hit, hence back(). Its point (500, 500) over the lengths 2000 and
    // 1000 gives 0.25 and 0.5.
    const PickHit hit = Qmi_Select(0, down).back();
    EXPECT_NEAR(hit.texture.x, 0.25, 1e-5);
    EXPECT_NEAR(hit.texture.y, 0.5, 1e-5);
}

TEST_F(Picking, MeetsOnlyWhatThePaneShows)
{
    Qmi_SetPartsDisp(roof, 0);
    EXPECT_THAT(parts(), ElementsAre(table, house));
    Qmi_SetPartsDispMode(1);
    EXPECT_THAT(parts(), ElementsAre(roof, table, house));
    // A display value of 2 keeps the roof out even in mode 1, which lets through a part hidden
    // with 0.
    Qmi_SetPartsDisp(roof, 2);
    EXPECT_THAT(parts(), ElementsAre(table, house));

    Qmi_SetShapeOption(modelOf(table), 0, 0x01000000);
    // The mask lacks the bit just set on the table, which then drops out of pane 3 but is still
    // met in pane 2.
    Qmi_SetDrawOption(20, int(0xFE000000));
    EXPECT_THAT(parts(), ElementsAre(house));
    EXPECT_THAT(parts(0, 2), ElementsAre(table, house));

    Qmi_SetPartsDrawTypeEnabled(true);
    Qmi_SetPartsDrawType(house, -7);
    Qmi_SetPartsDrawType(table, -6);
    EXPECT_THAT(parts(0, 2), ElementsAre(table));
    // Mode 1 is still on, yet hiding part 0 leaves nothing to meet.
    Qmi_SetPartsDisp(0, 0);
    EXPECT_THAT(parts(0, 2), IsEmpty());
}

TEST_F(Picking, KeepsToAPartOrThePlacementLayer)
{
    // The table's top lies between these two, but it does not hang on the house and so is left
    // out.
    EXPECT_THAT(parts(house), ElementsAre(roof, house));
    Qmi_SetAllocateLayer(roof);
    EXPECT_THAT(parts(), ElementsAre(roof));
    EXPECT_THAT(parts(table), ElementsAre(table));

    Qmi_SetAllocateLayer(table); // under a roof that is seen, which line drawings see through
    EXPECT_THAT(parts(), IsEmpty());
    EXPECT_THAT(parts(0, PaneTop), ElementsAre(table));
    Qmi_SetPartsDisp(roof, 0);
    for (const int mode : {HiddenLevelsLeftOut, HiddenLevelsTranslucent}) {
        Qmi_SetPartsDispMode(mode);
        EXPECT_THAT(parts(), ElementsAre(table));
    }
}

TEST_F(Picking, TheQuestionSaysWhatTheRayMayMeet)
{
    Qmi_SetPartsDisp(roof, 0);
    Qmi_SetAllocateLayer(table);
    const auto met = [this](const PickOptions &options) {
        std::vector<int> found;
        for (const PickHit &hit : Qmi_Select(0, down, options))
            found.push_back(hit.part);
        return found;
    };
    EXPECT_THAT(met({.allLayers = true}), ElementsAre(table, house));
    EXPECT_THAT(met({.hiddenLevels = HiddenLevelsTranslucent, .allLayers = true}), ElementsAre(roof, table, house));
    EXPECT_THAT(met({.allLayers = true, .level = roof}), ElementsAre(roof));
    EXPECT_THAT(met({.allLayers = true, .level = 99}), IsEmpty());
    EXPECT_THAT(parts(), ElementsAre(table)) << "the next question begins anew";
}

TEST_F(Picking, WorksInTheCoordinatesOfTheCurrentPartAndSeesEveryChangeAtOnce)
{
    // A start of 0 now means the roof, and the ray is read in its coordinates: the top is at 200,
    // not 2600.
    Qmi_SetCurrentParts(roof);
    EXPECT_THAT(parts(), ElementsAre(roof));
    EXPECT_THAT(Qmi_Select(0, down).at(0).point, isAt({500, 500, 200}));
    Qmi_SetCurrentParts(0);
    Qmi_SetPartsOffset(table, {.position = {2000, 0, 0}});
    EXPECT_THAT(parts(), ElementsAre(roof, house));
    Qmi_DeleteShape(modelOf(roof), 0);
    EXPECT_THAT(parts(), ElementsAre(house));
}

TEST_F(Picking, PrefersTheSmallerOfTwoShapesInOnePlaneAsThePictureDoes)
{
    const int rug = addBox(house, {1500, 1500, -10}, {2500, 2500, 0});
    addBox(house, {-9000, -9000, -500}, {9000, 9000, 0});
    // The ray comes down at (2150, 2300), where three box tops share the plane z = 0. Starting at
    // 1500 keeps it below the roof.
    EXPECT_EQ(Qmi_Select(0, {{2000, 2000, 1500}, {0.1, 0.2, -1}}).at(0).shape, rug);
}

TEST_F(Picking, ARayAlongAFaceMeetsNothingBeforeThat)
{
    // Turned by 45 degrees, the post has a long side along (1, 1, 0), so the rays below graze that
    // face.
    const int post = addPart(0, {.position = {13990, -4790, 0}, .rotation = {0, 0, 45}});
    addBox(post, {0, 0, 0}, {100, 8, 2000});
    // From 500 away in x and y the post's corner is about 707 off; a hit more than 1 nearer than
    // that would lie in empty space.
    for (const double height : {90, 540, 1140})
        for (int away = 500; away < 5000; away += 50)
            for (const PickHit &hit : Qmi_Select(post, {{13990.0 - away, -4790.0 - away, height}, {1, 1, 0}}))
                EXPECT_GT(hit.distance, away * std::sqrt(2) - 1) << height;
}

TEST_F(Picking, MeetsNothingWithARayThatIsNone)
{
    for (const Ray &ray : {Ray{}, Ray{{NAN, 0, 0}, {0, 0, 1}}, Ray{{0, 0, 0}, {INFINITY, 0, 0}}})
        EXPECT_THAT(Qmi_Select(0, ray), IsEmpty());
    EXPECT_THAT(parts(-1), IsEmpty());
    EXPECT_THAT(parts(0, 7), IsEmpty());
}
