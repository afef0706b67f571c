// What holds for all stairs, whatever their plan and options.

#include "stairs/tests/built.h"

#include <random>
#include <thread>

namespace
{
// Splits each face into triangles that fan out from its first corner and adds up the signed
// tetrahedra between them and the mesh's first vertex. For a closed mesh the choice of that vertex
// cancels out, and the sum is positive when the faces run counter-clockwise seen from outside.
// Faces turned inside out give the same amount with a minus sign, so the tests use the sign to
// check the winding.
double volumeOf(const PolygonMesh &mesh)
{
    double volume = 0;
    const auto point = [&](const PolygonFace &face, size_t i) {
        return mesh.vertices[face.corners[i]] - mesh.vertices[0];
    };
    for (const PolygonFace &face : mesh.faces)
        for (size_t i = 2; i < face.corners.size(); ++i)
            volume += glm::dot(point(face, 0), glm::cross(point(face, i - 1), point(face, i))) / 6;
    return volume;
}

/// Every edge is walked as often in one direction as in the other.
bool isClosed(const PolygonMesh &mesh)
{
    // The key is the edge with its smaller vertex number first, so both directions share one
    // count. An edge walked 3 to 7 by one face adds 1, and the neighbour's 7 to 3 takes it away
    // again. An open border leaves 1 or -1. A mesh without faces counts as closed, so callers
    // check for faces first.
    std::map<std::pair<int, int>, int> balance;
    for (const PolygonFace &face : mesh.faces)
        for (size_t i = 0; i < face.corners.size(); ++i) {
            const int a = face.corners[i], b = face.corners[(i + 1) % face.corners.size()];
            balance[std::minmax(a, b)] += a < b ? 1 : -1;
        }
    return std::ranges::all_of(balance, [](const auto &edge) { return edge.second == 0; });
}

Vec3 normalOf(const PolygonMesh &mesh)
{
    // The cross products of neighbouring corners add up to twice the face's area along its normal,
    // which also works for outlines that aren't convex. For the unit square (0,0), (1,0), (1,1),
    // (0,1) at height 0 they are 0, 1, 1 and 0 in z, so the result is (0,0,1). Just the first face
    // is looked at, and an outline without area has no normal to give.
    Vec3 sum(0);
    const std::vector<int> &corners = mesh.faces[0].corners;
    for (size_t i = 0; i < corners.size(); ++i)
        sum += glm::cross(mesh.vertices[corners[i]], mesh.vertices[corners[(i + 1) % corners.size()]]);
    return glm::normalize(sum);
}

// An underside may be an open sheet instead of a solid. Such a piece has no inside to measure, so
// the first test checks its direction in place of its volume.
bool isFace(const Piece &piece) { return piece.kind == KindUnderside && !isClosed(piece.mesh); }

/// Stairs of one kind with flights of one to six risers, any turns, and any mixture of sides.
Design anyStairs(int type, std::mt19937 &random)
{
    const auto oneOf = [&](std::initializer_list<double> values) { return values.begin()[random() % values.size()]; };
    std::vector<StairsPlanSegment> plan;
    // Flights stand at the even places and turns at the odd ones, so a plan starts and ends with a
    // flight: one segment for straight stairs, three up to UShaped, five beyond. Straight flights
    // start at 2, because a lone flight(1) is refused. Turn codes stay within 0 to 10 for UShaped
    // and 0 to 2 for the others, the ranges whose neighbours the impossible stairs below try.
    for (int i = 0; i < (type == Straight ? 1 : type <= UShaped ? 3 : 5); ++i)
        plan.push_back(i % 2 ? turn(random() % (type == UShaped ? 11 : 3), oneOf({60, 800, 1200}), random() % 2)
                             : flight((type == Straight ? 2 : 1) + random() % 6, oneOf({80, 210, 300})));
    Design design(type, EveryPart, plan);
    design.record.width = oneOf({150, 800, 910});
    design.record.nosing = oneOf({-10, 0, 20, 120});
    design.record.totalHeight = oneOf({300, 2800});
    StairsOptions &o = design.options;
    // Each switch gets its own draw. Adding, removing or moving a draw in this function shifts the
    // numbers behind it, and with them the stairs of the later rounds.
    for (bool *on : {&o.side1AgainstWall, &o.side2AgainstWall, &o.lowWall1, &o.lowWall2, &o.fullTopTread,
                     &o.underWall1On, &o.underWall2On, &o.panel1On, &o.panel2On})
        *on = random() % 2;
    o.skirtingMode = 1 + random() % 2;
    o.undersideMode = 1 + random() % 2;
    o.side1Thickness = oneOf({0, 15, 120});
    o.wallHeight = oneOf({900, 2400});
    return design;
}
} // namespace

TEST(Solids, AreClosedFaceOutwardsAndStayAboveTheFloor)
{
    // The fixed seed repeats the same stairs in each run, so the round number in a failure message
    // leads back to its design. 240 rounds over six kinds give 40 designs of each.
    std::mt19937 random(1);
    for (int round = 0; round < 240; ++round) {
        const Design design = anyStairs(round % 6, random);
        // A mixture that can't be built yields an empty list and passes, since chance may combine
        // measures that don't fit together.
        for (const Piece &piece : design.built().value_or(std::vector<Piece>())) {
            SCOPED_TRACE("round " + std::to_string(round) + ": " + piece.name);
            ASSERT_FALSE(piece.mesh.faces.empty());
            if (isFace(piece)) {
                ASSERT_LE(piece.mesh.faces.size(), 2u); // two where its outline crosses itself
                ASSERT_LT(normalOf(piece.mesh).z, 1e-6);
            } else {
                ASSERT_TRUE(isClosed(piece.mesh));
                ASSERT_GT(volumeOf(piece.mesh), 0);
            }
            // The floor lies at z = 0; the small allowance is for rounding.
            ASSERT_TRUE(std::ranges::all_of(piece.mesh.vertices, [](const Vec3 &v) { return v.z > -1e-3; }));
        }
    }
}

TEST(Solids, OfMirroredStairsAreTheMirrorImage)
{
    std::mt19937 random(2);
    for (int round = 0; round < 24; ++round) {
        Design design = anyStairs(round % 6, random);
        // Gives the random design fixed side options before both builds. Unlike the test above,
        // this one calls value(), so a design that can't be built ends it with an exception.
        design.change("side#Thickness=24 side#AgainstWall lowWall#=0 underWall#On");
        const std::vector<Piece> plain = design.built().value();
        design.record.direction = 0;
        const std::vector<Piece> mirrored = design.built().value();
        ASSERT_EQ(plain.size(), mirrored.size());
        for (size_t i = 0; i < plain.size(); ++i) {
            std::vector<Vec3> vertices = mirrored[i].mesh.vertices;
            for (Vec3 &vertex : vertices)
                vertex.x = -vertex.x;
            // The vertices must agree exactly and in the same order, without a tolerance. Negating
            // x alone would turn a solid inside out, so the next two checks on normals and signed
            // volumes show that the mirrored faces also run the other way round.
            ASSERT_TRUE(vertices == plain[i].mesh.vertices) << round << " " << plain[i].name;
            ASSERT_LT(glm::distance(normalOf(mirrored[i].mesh) * Vec3(-1, 1, 1), normalOf(plain[i].mesh)), 1e-3);
            ASSERT_NEAR(volumeOf(mirrored[i].mesh), volumeOf(plain[i].mesh), 1);
        }
    }
}

TEST(Solids, TreadsOfEveryTurnCoverItWithoutOverlap)
{
    // Dividing a volume by 36 gives the area of a piece that thick. Whatever the turn code, the
    // sum must be 1600 * 1900 = 3040000, where 900 is the depth handed to the turn. Overlapping
    // treads would exceed it and gaps would fall short. A turn that can't be built adds up to 0
    // and fails too.
    for (int code = 0; code <= 10; ++code) {
        const Design design(UShaped, "nosing=0 side#Thickness=0", {flight(3), turn(code, 900, true), flight(5)});
        double area = 0;
        for (const Piece &piece : design.built().value_or(std::vector<Piece>()))
            area += volumeOf(piece.mesh) / 36;
        EXPECT_NEAR(area, 1600 * (1000 + 900), 1) << code;
    }
}

TEST(Solids, ImpossibleStairsAddNothing)
{
    const double nan = std::nan("");
    // Most rows spoil one thing in otherwise plain stairs. Several lie just past a limit: kinds -1
    // and 6 around 0 to 5, turn 3 after 0 to 2, and turns -1 and 11 around 0 to 10. The flight of
    // 2000000000 must be refused before anything of that size is built.
    const Design impossible[] = {
        {-1},
        {6},
        {Straight, "", {flight(1)}},
        {Straight, "", {flight(2000000000)}},
        {Straight, "totalHeight=0"},
        {Straight, "width=30"},
        {Straight, "nosing=nan"},
        {Straight, "side1Thickness=-5"},
        {StraightWithLanding, "", {flight(0), turn(0), flight(9)}},
        {StraightWithLanding, "", {flight(5), turn(0, nan), flight(9)}},
        {LShaped, "", {flight(5), turn(3), flight(9)}},
        {UShaped, "", {flight(7), turn(11), flight(7)}},
        {UShaped, "", {flight(7), turn(-1), flight(7)}},
        {UShaped, "", {flight(7), turn(0, 0), flight(7)}},
        {KOShaped, "", {flight(5), turn(0), flight(0), turn(0), flight(5)}},
        {SShaped, "", {flight(5), turn(0), flight(4), turn(3), flight(5)}},
    };
    // The loop takes references into the array, so the difference of addresses is the index of the
    // failing row.
    for (const Design &design : impossible)
        EXPECT_FALSE(design.built()) << &design - impossible;
}

TEST(Solids, DamagedOptionsLeaveOutOnlyTheirPieces)
{
    for (int type = Straight; type <= SShaped; ++type) {
        const Design design(
            type, EveryPart + "side#AgainstWall lowWall#=0 wallHeight=nan skirtingHeight=1e300 handrail#Height=inf");
        const std::vector<Piece> pieces = design.built().value();
        EXPECT_EQ(std::ranges::count(pieces, KindTread, &Piece::kind), 14);
        // Narrowing to float makes the check stricter: a volume of 1e100 is finite as a double but
        // becomes infinite here, so a piece built from an absurd measure is noticed as well.
        for (const Piece &piece : pieces)
            EXPECT_TRUE(std::isfinite(float(volumeOf(piece.mesh))));
    }
}

TEST(Solids, AreBuiltOnSeveralThreadsAtOnce)
{
    const Design design(KOShaped, EveryPart);
    const size_t count = design.built()->size();
    // The count comes from a build made before any thread starts. The threads are declared after
    // the design and the count they refer to, so their destructors join them while both still
    // exist.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] { EXPECT_EQ(design.built()->size(), count); });
}
