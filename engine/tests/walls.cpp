// A wall is a row of pieces, whatever they wear.
#include "engine/walls.h"

#include "engine/heldshape.h"
#include "engine/shapes/shapeedit.h"
#include "engine/tests/inengine.h"
#include "engine/undocommand.h"

namespace
{
enum Face { Front, Back };

// Each test starts with one wall, 10000 long, 120 thick and 2400 high, centred on x = 0. Openings
// and papers split it into pieces, so `wall()` reads it anew on each call; a result kept from
// before a change describes the old pieces.
class Walls : public InEngine
{
protected:
    const int part = addPart(), model = modelOf(part), shape = Qmi_CreateShape(model, ShapeKind::Wall);

    Walls() { Qmi_SetShapeOffset(model, shape, {.scale = {10000, 120, 2400}}); }
    WholeWall wall() const { return wholeWall(part, shape); }

    int paper(const QColor &color) { return Qmi_CreateTexture(pictureFile(color.name().mid(1) + u".bmp"_s, color)); }
    /// Of the wall's face, at this fraction of its length.
    int paperAt(double place, int face) const
    {
        const WholeWall whole = wall();
        for (const int piece : whole.pieces) {
            Placement placement;
            Qmi_GetShapeOffset(model, piece, placement);
            // The fraction becomes a position along the wall: 0.39 of 10000 lies at -1100. A place
            // exactly on a joint belongs to neither piece, so the tests ask a little beside it.
            const double x = (place - 0.5) * whole.placement.scale.x + whole.placement.position.x;
            if (std::abs(x - placement.position.x) < placement.scale.x / 2)
                return std::max(Qmi_GetPrimitiveTexture(model, piece, face), Qmi_GetShapeTexture(model, piece));
        }
        return -2;
    }
    void hang(double from, double to, int face, int texture) const
    {
        // The pieces have to end at `from` and `to`, or the paper would spread past them. Hanging
        // at 0.4 and 0.7 thus leaves three pieces.
        for (const int piece : piecesWithin(wall(), from, to)) {
            Qmi_SetPrimitiveTexture(model, piece, face, texture);
            Qmi_CalcPrimitiveTexture(model, piece, face);
        }
    }
};

TEST_F(Walls, AJointBetweenTwoPapersOutlastsTheOpeningsThatPassOverIt)
{
    const int red = paper(Qt::red), green = paper(Qt::green);
    hang(0, 0.4, Front, red);
    hang(0.4, 1, Front, green);
    hang(0.7, 1, Back, green);
    const auto expectPapers = [&] {
        EXPECT_EQ(paperAt(0.39, Front), red);
        EXPECT_EQ(paperAt(0.41, Front), green);
        EXPECT_EQ(paperAt(0.69, Back), -1);
        EXPECT_EQ(paperAt(0.71, Back), green);
    };
    const std::vector<WallOpening> cases[] = {
        {{0.1, 0.2, 0, 0.8}},
        {{0.3, 0.5, 0.3, 0.8}},                                             // over one joint
        {{0.3, 0.8, 0, 1}},                                                 // over two, and nothing left between them
        {{0.1, 0.2, 0, 0.8}, {0.3, 0.5, 0.3, 0.8}, {0.5, 0.9, 0.3, 0.8}},   // two that touch
        {{0.05, 0.1, 0, 0.8}, {0.2, 0.3, 0.3, 0.8}, {0.45, 0.5, 0.3, 0.8}}, // two on one side
        {{0.4, 0.7, 0.3, 0.8}},                                             // from joint to joint
        {},
    };
    // The cases run on the same wall, each from what the last one left, and the papers are checked
    // only after the final, empty one. A joint lost on the way would show there.
    for (const std::vector<WallOpening> &openings : cases) {
        SCOPED_TRACE(openings.size());
        ASSERT_TRUE(setWallOpenings(wall(), openings));
        const WholeWall now = wall();
        EXPECT_EQ(now.placement.scale.x, 10000);
        ASSERT_EQ(now.openings.size(), openings.size());
        for (size_t i = 0; i < openings.size(); ++i)
            EXPECT_LT(std::abs(now.openings[i].left - openings[i].left) +
                          std::abs(now.openings[i].right - openings[i].right),
                      1e-9);
        // The samples 0.025, 0.075 and so on lie midway between multiples of 0.05, where the
        // openings have their edges, so rounding cannot decide a case. The ray's height of 1300 is
        // about 0.54 of the wall's, which is within each opening listed.
        for (double x = 0.025; x < 1; x += 0.05) {
            const bool isOpen =
                std::ranges::any_of(openings, [x](const WallOpening &hole) { return hole.left < x && x < hole.right; });
            const Ray ray{{(x - 0.5) * 10000, -5000, 1300}, {0, 1, 0}};
            EXPECT_EQ(Qmi_Select(part, ray, 3).empty(), isOpen) << x;
        }
        // Shrinking to 8000 and back must leave the joints at their fractions. The second call
        // reads the wall again, because `now` still describes it at its first length.
        placeWholeWall(now, {{0, 0, 0}, {0, 0, 0}, {8000, 120, 2400}});
        placeWholeWall(wall(), {{0, 0, 0}, {0, 0, 0}, {10000, 120, 2400}});
    }
    expectPapers();
    EXPECT_EQ(wall().pieces.size(), 3u);
}

TEST_F(Walls, WhatOnePieceGetsToWearGoesToTheFacesThatLookedLikeIt)
{
    const int red = paper(Qt::red), green = paper(Qt::green), blue = paper(Qt::blue);
    hang(0, 0.5, Front, red);
    hang(0.5, 1, Front, green);
    setWallOpenings(wall(), {{0.1, 0.2, 0, 0.8}, {0.3, 0.4, 0, 0.8}});
    // The wall is read before the piece is painted and handed over in that state. The first piece
    // was red in front and bare behind, so red fronts and bare backs turn blue along the whole
    // wall, while the green front stays.
    const WholeWall before = wall();
    ASSERT_EQ(before.pieces.size(), 3u);
    for (const int face : {Front, Back})
        Qmi_SetPrimitiveTexture(model, before.pieces[0], face, blue);
    dressWholeWall(before, before.pieces[0]);
    EXPECT_EQ(paperAt(0.35, Front), blue);
    EXPECT_EQ(paperAt(0.75, Front), green);
    EXPECT_EQ(paperAt(0.75, Back), blue);
}

TEST_F(Walls, AStretchBecomesAWallOfItsOwn)
{
    setWallOpenings(wall(), {{0.1, 0.2, 0, 0.8}, {0.35, 0.45, 0.3, 0.8}});
    // The stretch is 0.3 * 10000 = 3000 long with its centre at 0.55, which is x = 500. The
    // opening from 0.35 to 0.45 is divided at 0.4: the new wall gets 0.05 of its 0.3, and the left
    // remainder keeps the other half beside its first opening.
    const WholeWall cut = cutFromWall(wall(), 0.4, 0.7);
    EXPECT_EQ(wallsWithin(part).size(), 3u);
    EXPECT_NEAR(cut.placement.scale.x, 3000, 1e-6);
    EXPECT_NEAR(cut.placement.position.x, 500, 1e-6);
    ASSERT_EQ(cut.openings.size(), 1u);
    EXPECT_NEAR(cut.openings[0].right, 0.5 / 3, 1e-9);
    ASSERT_TRUE(setWallOpenings(cut, {}));
    for (const WholeWall &rest : wallsWithin(part))
        if (rest.placement.position.x < 0) {
            EXPECT_EQ(rest.openings.size(), 2u);
        }
    EXPECT_EQ(wallsWithin(part).size(), 3u);
}

TEST_F(Walls, AnEndGoesInAndOutAndAllElseStaysWhereItIs)
{
    const int red = paper(Qt::red), green = paper(Qt::green);
    hang(0, 0.4, Front, red);
    hang(0.4, 1, Front, green);
    setWallOpenings(wall(), {{0.1, 0.2, 0, 0.8}, {0.35, 0.45, 0.3, 0.8}});
    const WholeWall before = wall();
    // Each round starts from `before`, so what one round cuts off is back in the next. At -5700
    // the right end stands 4300 from the old left end, inside the second opening, which is
    // shortened but kept; at -9500 it stands at 500, before both. The left end goes out by 1000,
    // so the second opening starts at 3500 + 1000 = 4500.
    for (const double right : {500.0, -5700.0, -9500.0, 0.0}) {
        moveWallEnds(before, 1000, right);
        const WholeWall now = wall();
        EXPECT_NEAR(now.placement.scale.x, 11000 + right, 1e-6);
        EXPECT_NEAR(now.placement.position.x - now.placement.scale.x / 2, -6000, 1e-6);
        EXPECT_EQ(now.openings.size(), right < -9000 ? 0u : 2u);
        if (right > -9000) {
            EXPECT_NEAR(now.openings[1].left * now.placement.scale.x, 4500, 1e-6);
        }
        EXPECT_EQ(paperAt(0.01, Front), red);
    }
    EXPECT_EQ(paperAt(5500.0 / 11000, Front), green);
}

TEST_F(Walls, AShapeThatIsHeldIsFoundWhateverComesAndGoes)
{
    const HeldShape box(model, Qmi_CreateShape(model, ShapeKind::Box)), none(model, 7);
    setWallOpenings(wall(), {{0.1, 0.2, 0, 0.8}, {0.35, 0.45, 0.3, 0.8}});
    const HeldShape left(model, wall().pieces.front()), right(model, wall().pieces.back());
    EXPECT_EQ(box, 1);
    EXPECT_EQ(right, 2);
    EXPECT_FALSE(left == right);
    EXPECT_TRUE(none.isNone());

    // One record holds both the deletion and the closing of the openings, so a single undo brings
    // back the box and the second piece, and the held shapes find their numbers again.
    Qmi_BeginRecord(0, {});
    Qmi_DeleteShape(model, box);
    EXPECT_EQ(box, -1);
    EXPECT_FALSE(box.isNone());
    EXPECT_EQ(right, 1);
    setWallOpenings(wall(), {});
    EXPECT_EQ(right, 0) << "it has become part of the other piece";
    EXPECT_TRUE(left == right);
    Qmi_EndRecord();
    Qmi_Undo(1);
    EXPECT_EQ(box, 1);
    EXPECT_EQ(right, 2);
    EXPECT_FALSE(left == right);
}

TEST_F(Walls, PiecesOfOlderFilesAreOneWall)
{
    setWallOpenings(wall(), {{0.1, 0.2, 0, 0.8}, {0.35, 0.45, 0.3, 0.8}});
    // The pieces are changed one by one behind the wall functions, and must still be read as one
    // wall with two openings that can be closed into a single shape.
    for (const int piece : wall().pieces)
        engine::editShape(model, piece, [](engine::ShapeData &value) { value.blocks[310] = QByteArray(1, 1); });
    EXPECT_EQ(wall().openings.size(), 2u);
    EXPECT_TRUE(setWallOpenings(wall(), {}));
    EXPECT_EQ(Qmi_GetShapeNum(model), 1);
}

} // namespace
