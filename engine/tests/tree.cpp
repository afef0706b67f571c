/*
 * Checks the part tree of the engine through its `Qmi_` calls: order, copies, boxes, changes of
 * frame, picking, attribute records and outlines. Parts, models and shapes are plain numbers that
 * the calls hand out, and a negative result stands for a refusal or for nothing found. The root is
 * part 0, and a part is placed relative to its parent. Expected coordinates follow from the
 * placements at the start of a test: scale first, then rotation, then position.
 */
#include "engine/tests/inengine.h"
#include "engine/undocommand.h"
#include "engine/views.h"

using namespace engine;

using testing::ElementsAre;

namespace
{
class Tree : public InEngine
{
protected:
    static std::vector<int> allParts()
    {
        std::vector<int> parts;
        for (int part = Qmi_GetTopPartsIndex(); part >= 0; part = Qmi_GetNextPartsIndex(part))
            parts.push_back(part);
        return parts;
    }
    static Box3 boxOf(int part, BoxFrame frame)
    {
        Box3 box;
        Qmi_GetPartsBoundary(part, frame, box);
        return box;
    }
};

TEST_F(Tree, PartsAreWalkedDepthFirstAndMovedToTheEnd)
{
    const int a = addPart(), b = addPart(), inA = addPart(a), deep = addPart(inA);
    EXPECT_THAT(allParts(), ElementsAre(0, a, inA, deep, b));
    // A part cannot go below its own descendant, which would close a ring, and the root can be
    // neither moved nor deleted.
    EXPECT_LT(Qmi_MoveParts(a, deep), 0);
    EXPECT_LT(Qmi_MoveParts(0, a), 0);
    EXPECT_LT(Qmi_DeleteParts(0), 0);
    // A moved part becomes the last child of its new parent: the first move gives 0, b, a, inA,
    // deep, and the second takes `deep` from `inA` to `b`.
    Qmi_MoveParts(a, 0);
    Qmi_MoveParts(deep, b);
    EXPECT_THAT(allParts(), ElementsAre(0, b, deep, a, inA));

    Qmi_SetCurrentParts(deep);
    Qmi_DeleteParts(b);
    EXPECT_EQ(Qmi_SetCurrentParts(0), 1) << "the root is the current part again";
    EXPECT_EQ(Qmi_SetCurrentParts(deep), -2);
    EXPECT_THAT(allParts(), ElementsAre(0, a, inA));
    EXPECT_EQ(Qmi_GetLastPartsIndex(), inA);
}

TEST_F(Tree, ACopySharesNothingAndALinkedOneItsModels)
{
    const int table = addPart(), leg = addPart(table), wood = Qmi_CreateColor();
    addBox(leg, {0, 0, 0}, {50, 50, 700});
    Qmi_SetPartsColor(table, wood);
    Qmi_addActionRoute(table, leg);
    Qmi_SetPartsHandleControlSW(leg, 0, 4, 0);
    Qmi_SetEnvironmentMap(table, Qmi_CreateTexture(pictureFile(u"sky.png"_s, Qt::blue)));

    const int copy = Qmi_CopyParts(table), copiedLeg = Qmi_GetChildPartsIndex(copy, 0);
    EXPECT_NE(modelOf(copiedLeg), modelOf(leg));
    EXPECT_NE(Qmi_GetShapeColor(modelOf(copiedLeg), 0), wood);
    EXPECT_NE(Qmi_GetEnvironmentMap(copy), Qmi_GetEnvironmentMap(table));
    EXPECT_THAT(Qmi_GetActionRoute(copy), ElementsAre(copiedLeg));
    int move, rotate, scale;
    Qmi_GetPartsHandleControlSW(copiedLeg, move, rotate, scale);
    EXPECT_EQ(std::tuple(move, rotate, scale), std::tuple(0, 4, 0));

    // With `true` the pasted part uses the very model of `leg`, which then has two parents until
    // `leg` is deleted along with `table`.
    Qmi_CopyPartsToBuffer(leg, true);
    const int model = modelOf(leg), linked = Qmi_PastePartsFromBuffer(copy);
    EXPECT_EQ(Qmi_GetParentPartsNum(model), 2);
    Qmi_DeleteParts(table);
    EXPECT_EQ(Qmi_GetModelParentPartsIndex(model, 0), linked);
    Qmi_DeleteParts(linked);
    EXPECT_EQ(Qmi_GetShapeNum(model), 0) << "the model went with its last user";
    EXPECT_EQ(Qmi_GetShapeNum(modelOf(Qmi_PastePartsFromBuffer(0))), 1) << "the buffer still holds it";
}

TEST_F(Tree, CopiesOutlastTheirDesignAndLinkNothingOfTheNext)
{
    const int door = addPart(), leaf = addPart(door), frame = addPart(), red = Qmi_CreateColor();
    Qmi_SetColor(red, {.base = {1, 0, 0}}, u"赤"_s);
    addBox(leaf, {0, 0, 0}, {900, 40, 2000});
    Qmi_SetShapeColor(modelOf(leaf), 0, red);
    Qmi_SetShapeTexture(modelOf(leaf), 0, Qmi_CreateTexture(pictureFile(u"oak.png"_s, Qt::yellow)));
    Qmi_addActionRoute(door, leaf);
    // `frame` lies outside `door`, so it is not copied and the pasted route holds the leaf alone.
    Qmi_addActionRoute(door, frame);
    Qmi_CopyPartsToBuffer(door, true);
    Qmi_CopyShapeToBuffer(modelOf(leaf), 0);

    // The second round shows that neither a paste nor a new design empties the buffer.
    for (int design = 0; design < 2; ++design) {
        Qmi_Initialize();
        for (int other = 0; other < 3; ++other) // under the old numbers
            addBox(addPart(), {0, 0, 0}, {1, 1, 1});
        Qmi_SetColor(Qmi_CreateColor(), {.base = {0, 0, 1}}, u"青"_s);
        const int copy = Qmi_PastePartsFromBuffer(0), copiedLeaf = Qmi_GetChildPartsIndex(copy, 0);
        const int model = modelOf(copiedLeaf);
        EXPECT_EQ(Qmi_GetParentPartsNum(model), 1);
        EXPECT_THAT(Qmi_GetActionRoute(copy), ElementsAre(copiedLeaf));
        EXPECT_EQ(Qmi_PasteShapeFromBuffer(model), 1);
        for (const int shape : {0, 1}) {
            ColorRecord color;
            QString name;
            Qmi_GetColor(Qmi_GetShapeColor(model, shape), color, name);
            EXPECT_EQ(name, u"赤"_s);
            EXPECT_EQ(Qmi_GetTextureName(Qmi_GetShapeTexture(model, shape)), u"oak.png"_s);
        }
    }
}

TEST_F(Tree, BoxesFollowEveryChangeAndEveryUndo)
{
    const int room = addPart(0, {{1000, 0, 0}, {0, 0, 90}, {2, 1, 1}}), desk = addPart(room, {{100, 0, 0}});
    EXPECT_EQ(boxOf(room, BoxFrame::Parent), (Box3{{1000, 0, 0}, {1000, 0, 0}}));
    addBox(desk, {0, 0, 0}, {10, 20, 30});
    Qmi_SetPartsDisp(desk, 0);
    // The desk's box ends at (110, 20, 30) in the room. Doubled in x it runs from 200 to 220; the
    // quarter turn makes that y and sends y from 0 to 20 to x from -20 to 0; the room's position
    // then adds 1000 to x.
    const Box3 whole{{980, 200, 0}, {1000, 220, 30}};
    EXPECT_EQ(boxOf(room, BoxFrame::Own), (Box3{{100, 0, 0}, {110, 20, 30}}));
    EXPECT_EQ(boxOf(0, BoxFrame::Parent), whole);

    const std::function<void()> changes[] = {
        [&] { Qmi_SetPartsOffset(desk, {{0, 0, 0}, {0, 0, 45}}); },
        [&] { Qmi_SetShapeOffset(modelOf(desk), 0, {}); },
        [&] { Qmi_DivorceModel(desk); },
        [&] { Qmi_MoveParts(desk, 0); },
    };
    for (const auto &change : changes) {
        // The record can stay open, since `Qmi_Undo` ends it first. The box is asked for before
        // and after the undo, so one kept from an earlier state would show.
        Qmi_BeginRecord(3, {});
        change();
        EXPECT_NE(boxOf(0, BoxFrame::Parent), whole);
        Qmi_Undo(1);
        EXPECT_EQ(boxOf(0, BoxFrame::Parent), whole);
    }
    EXPECT_LT(Qmi_SetPartsOffset(desk, {{NAN, 0, 0}}), 0);

    Vec3 point[] = {{10, 20, 30}}, directions[] = {{5, 0, 0}, {0, 0, 0}};
    // Points take the whole placement, so (10, 20, 30) becomes (110, 20, 30) in the room and (980,
    // 220, 30) at the root. Directions are only turned and brought to length 1, and a zero one
    // stays zero.
    Qmi_TransferPointsAndNormals(point, directions, desk, 0);
    EXPECT_EQ(point[0], Vec3(980, 220, 30));
    EXPECT_THAT(directions, ElementsAre(Vec3(0, 1, 0), Vec3(0)));
}

TEST_F(Tree, TheViewsShowAResizedPartInRealMillimetres)
{
    const int house = addPart(0, {{5000, 0, 0}, {0, 0, 30}, {1, 1, 1}});
    const int shelf = addPart(house, {{100, 0, 0}, {0, 0, 90}, {2, 1, 0.5}}), drawer = addPart(shelf);
    addBox(shelf, {0, 0, 0}, {840, 300, 1000});
    addBox(drawer, {0, 0, 0}, {400, 100, 200});
    // From here rays and hits are in the frame of the shelf, with its position and rotation but in
    // real lengths: the shelf is 840 * 2 = 1680 wide, and the drawer, which inherits the scale,
    // 400 * 2 = 800.
    Qmi_SetCurrentParts(shelf);
    Box3 box;
    Qmi_GetCurrentBoundary(box);
    EXPECT_THAT(box.max, isAt({1680, 300, 500}));
    const Ray fromRight{{5000, 200, 100}, {-1, 0, 0}}, throughDrawer{{5000, 50, 50}, {-1, 0, 0}};
    ASSERT_FALSE(Qmi_Select(0, fromRight).empty());
    EXPECT_THAT(Qmi_Select(0, fromRight)[0].point, isAt({1680, 200, 100}, 1e-3));
    EXPECT_THAT(Qmi_Select(drawer, throughDrawer).at(0).point, isAt({800, 50, 50}, 1e-3));

    Vec3 corner[] = {{840, 300, 1000}};
    Qmi_TransferPoints(corner, shelf, asLevel(shelf));
    EXPECT_THAT(corner[0], isAt({1680, 300, 500}));
    // The quarter turn takes (1680, 300) to (-300, 1680), and the shelf's position adds 100 to x.
    Qmi_TransferPoints(corner, asLevel(shelf), asLevel(house));
    EXPECT_THAT(corner[0], isAt({-200, 1680, 500}));
    Qmi_TransferPoints(corner, asLevel(house), shelf);
    EXPECT_THAT(corner[0], isAt({840, 300, 1000}));
}

TEST_F(Tree, AWholeObjectHangsBelowTheRootALayerOrABuildingElement)
{
    // The answer is 0 for a whole object and 1 for a piece of one. The parent hangs directly below
    // the root and gives 0; its child does so only where the parent counts as a layer or a
    // building element.
    const struct {
        bool layer;
        int id, flags, expected;
    } parents[] = {{false, -1, 0, 1}, {true, -1, 0, 0}, {false, 0x10000003, 0, 0}, {false, 0x10000005, 8, 1}};
    for (const auto &[layer, id, flags, expected] : parents) {
        const int parent = addPart();
        Qmi_SetPartsLayerDispSW(parent, layer);
        Qmi_SetWorkPartsID(parent, id, flags);
        EXPECT_EQ(Qmi_IsTopParts(parent), 0);
        EXPECT_EQ(Qmi_IsTopParts(addPart(parent)), expected);
    }
}

TEST_F(Tree, AnAttributeRecordWithoutContentVanishes)
{
    const int model = modelOf(addPart()), attribute = Qmi_CreateAttribute();
    EXPECT_EQ(Qmi_GetAttributeIndex(model + 1), -2);
    Qmi_AddAttribute(model, attribute);
    Qmi_SetAttribute(attribute, {u"棚"_s, {}, {}, {}}, true);
    EXPECT_LT(Qmi_SetObject(attribute, 1, u"b.pdf"_s), 0);
    Qmi_SetObject(attribute, 0, u"a.pdf"_s);
    // The text goes, but the file entry keeps the record alive until it is deleted too.
    Qmi_DelAttributeInf(attribute);
    EXPECT_EQ(Qmi_GetObject(Qmi_GetAttributeIndex(model), 0), u"a.pdf"_s);
    Qmi_DelObejectInf(attribute);
    EXPECT_EQ(Qmi_GetAttributeIndex(model), -1);
}

TEST_F(Tree, ResizingByAHandleKeepsTheOppositeFace)
{
    // The body reaches from 500 to 1500 in x. With the right face at 1900 the size is 1400 and the
    // centre 1200. With a step of 100 the target 1940 comes out like 1900, and a target beyond the
    // fixed face leaves a size of 0.1. The 7s across the axis must have no effect.
    const struct {
        int number;
        double target, step, position, size;
    } cases[] = {
        {1, 1900, 0, 1200, 1400}, {-1, 0, 0, 750, 1500}, {1, 1940, 100, 1200, 1400}, {1, -9000, 0, 500.05, 0.1}};
    for (const auto &[number, target, step, position, size] : cases) {
        Vec3 newPosition, newSize;
        Qmi_RelocateBySize({1000, 0, 0}, Vec3(1000), {1, 0, 0}, {Vec3(-0.5), Vec3(0.5)}, number, {target, 7, 7}, step,
                           newPosition, newSize);
        EXPECT_THAT(newPosition, isAt({position, 0, 0}));
        EXPECT_THAT(newSize, isAt({size, 1000, 1000}));
    }
}

TEST_F(Tree, TheOutlineUnitesEverythingSeenFromAbove)
{
    const int part = addPart(0, {{500, 0, 0}});
    // From above, the two squares overlap between 50 and 100 in both directions and unite to one
    // contour of 8 corners, whatever their heights. The ring lies apart and gives two contours,
    // its rim and its hole.
    addBox(part, {0, 0, 0}, {100, 100, 10});
    addBox(addPart(part, {{50, 50, 900}}), {0, 0, 0}, {100, 100, 10});
    const int ring = Qmi_CreateShape(modelOf(part), ShapeKind::Ring);
    Qmi_SetShapeOffset(modelOf(part), ring, {{5000, 0, 0}, {0, 0, 7}, Vec3(1000)});
    std::vector<qsizetype> corners;
    for (const QPolygonF &contour : Qmi_GetPartsOutline(part))
        corners.push_back(contour.size());
    EXPECT_THAT(corners, testing::UnorderedElementsAre(8, 24, 24));
}
} // namespace
