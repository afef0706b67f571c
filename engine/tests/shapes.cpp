/*
 * Creates shapes in one model, changes their parameters or placement and measures what is built.
 * Measurements go three ways: boxOf() for the extent, volume() for size and for the side the faces
 * look to, and Qmi_Select for single points on the surface. Picking works from the current part,
 * so tests that shoot rays first make the model's part current. Shapes stay in the model until
 * they are deleted, and loops that shoot rays past a body remove it before they build the next.
 */
#include "engine/tests/inengine.h"
#include "engine/views.h"

using namespace engine;

namespace
{
class Shapes : public InEngine
{
protected:
    // Made anew for each test, so a test begins with an empty model and its first shape gets
    // number 0.
    const int model = modelOf(addPart());

    Box3 boxOf(int shape) const
    {
        Box3 box;
        Qmi_GetShapeBoundary(model, shape, BoxFrame::Parent, box);
        return box;
    }
    std::string faceNames(int shape) const
    {
        QStringList names;
        for (int face = 0; face < Qmi_GetPrimitiveListNum(model, shape); ++face)
            names += Qmi_GetPrimitiveName(model, shape, face);
        return names.join(u' ').toStdString();
    }
    // Adds up signed tetrahedra between the origin and the triangles that fan out from the first
    // corner of a face; the triple product is six times a tetrahedron's volume, hence the
    // division. The mesh must be closed, and then the place of the origin does not matter. The
    // result is positive when the faces look outwards and negative when they look inwards, so a
    // test of the volume tests the winding too.
    static double volume(const PolygonMesh &mesh)
    {
        double sum = 0;
        for (const PolygonFace &face : mesh.faces)
            for (size_t i = 2; i < face.corners.size(); ++i)
                sum += glm::dot(mesh.vertices[face.corners[0]],
                                glm::cross(mesh.vertices[face.corners[i - 1]], mesh.vertices[face.corners[i]]));
        return sum / 6;
    }
    double volume(int shape) const
    {
        PolygonMesh mesh;
        // With -1 the faces of all groups are read; a part of them would not be a closed body.
        Qmi_GetPrimitivePolygon(model, shape, -1, mesh);
        return volume(mesh);
    }
};

TEST_F(Shapes, EveryKindBeginsWithItsNameBoxAndFaces)
{
    // Values for the bottom of the box. Empty stands for a kind that begins without geometry; as 1
    // it cannot be mistaken for the real bottoms, which are 0 and -500.
    constexpr double Empty = 1, Centred = -500;
    const struct {
        const char *name;
        double bottom;
        const char *faces;
    } kinds[] = {
        {"多面体", Empty, "全面"},
        {"球", Centred, "球面 断面"},
        {"直方体", 0, "上面 底面 正面 背面 左側面 右側面"},
        {"円柱", 0, "側面 上面 底面 断面"},
        {"角柱", 0, "側面 上面 底面"},
        {"輪", Centred, "表面 断面"},
        {"回転体", Centred, "側面 断面"},
        {"押し出し", 0, "側面 始端面 終端面"},
        {"掃引体", Centred, "側面 始端面 終端面"},
        {"壁", 0, "正面 背面 左端面 右端面 上面 底面 開口部"},
        {"屋根", 0, "屋根面 底面 軒先"},
        {"多面体", Empty, "全面"},
    };
    // The rows are matched to ShapeKind by position, so a new kind needs its row at the same
    // place. As the model starts empty, the number of a shape also equals its kind.
    for (int kind = 0; const auto &[name, bottom, faces] : kinds) {
        SCOPED_TRACE(name);
        const int shape = Qmi_CreateShape(model, ShapeKind(kind++));
        EXPECT_EQ(Qmi_GetShapeName(model, shape).toStdString(), name);
        EXPECT_EQ(faceNames(shape), faces);
        EXPECT_THAT(boxOf(shape).min, isAt(bottom == Empty ? Vec3(0) : Vec3(-500, -500, bottom)));
        EXPECT_THAT(boxOf(shape).max, isAt(bottom == Empty ? Vec3(0) : Vec3(500, 500, bottom + 1000)));
    }
    // Works because shape numbers equal kinds here. Type 1 gains gable faces, so the number of a
    // later face group shifts with the type.
    Qmi_SetRoofParameter(model, int(ShapeKind::Roof), {.type = 1});
    EXPECT_EQ(faceNames(int(ShapeKind::Roof)), "屋根面 妻面 底面 軒先");
}

TEST_F(Shapes, ParametersBeyondTheirLimitsComeBackButBuildTheNearestBound)
{
    // Gives shape a the values beyond the limits and shape b the nearest allowed ones. Reading a
    // must return what was set, unchanged, while both must build the same vertices; limits
    // therefore belong to building and not to storing.
    const auto same = [&](ShapeKind kind, auto get, auto set, const auto &beyond, const auto &bound, size_t polygons) {
        SCOPED_TRACE(testing::Message() << "kind " << int(kind) << " with " << polygons);
        const int a = Qmi_CreateShape(model, kind), b = Qmi_CreateShape(model, kind);
        set(model, a, beyond);
        set(model, b, bound);
        // Starts out as the bound, so a getter that writes nothing fails the comparison below.
        auto read = bound;
        get(model, a, read);
        EXPECT_TRUE(read == beyond);
        PolygonMesh first, second;
        Qmi_GetPrimitivePolygon(model, a, -1, first);
        Qmi_GetPrimitivePolygon(model, b, -1, second);
        EXPECT_EQ(first.vertices, second.vertices);
        EXPECT_EQ(first.faces.size(), polygons);
    };
    // Binds a kind to its getter and setter, so that the lines below list just values. The inner
    // lambda copies what it captures, because the parameters of this call are gone when it runs.
    const auto kind = [&](ShapeKind kind, auto get, auto set) {
        return [=](const auto &...values) { same(kind, get, set, values...); };
    };
    const auto sphere = kind(ShapeKind::Sphere, Qmi_GetSphereParameter, Qmi_SetSphereParameter);
    // Divisions stop at 50 and 80, which makes 4000 faces; the angles of -200 and 200 build like
    // the defaults.
    sphere(SphereParameter{99, 99, -200, 200}, SphereParameter{50, 80}, 50 * 80u);
    // At least 2 by 2 divisions. A range from 30 to 30 builds as 90 to -90, and half a turn adds
    // two cut faces to the four on the sphere.
    sphere(SphereParameter{0, 0, 30, 30, 0, 180}, SphereParameter{2, 2, 90, -90, 0, 180}, 4 + 2u);
    const auto cylinder = kind(ShapeKind::Cylinder, Qmi_GetCylinderParameter, Qmi_SetCylinderParameter);
    // Two full turns build as one: 80 sides and two ends, without cut faces.
    cylinder(CylinderParameter{2, 99, 720, 0}, CylinderParameter{1, 80}, 80 + 2u);
    // An end of -90 degrees builds as 270. A top of size 0 has no face, which leaves three sides,
    // the bottom and two cut faces.
    cylinder(CylinderParameter{-1, 0, 0, -90}, CylinderParameter{0, 3, 0, 270}, 3 + 1 + 2u);
    const auto pole = kind(ShapeKind::Pole, Qmi_GetPoleParameter, Qmi_SetPoleParameter);
    pole(PoleParameter{2, 999, false}, PoleParameter{1, 100, false}, 100u);
    // The least pole is a three-sided pyramid: its top has shrunk to a point, so one end face is
    // left.
    pole(PoleParameter{-1, 0}, PoleParameter{0, 3}, 3 + 1u);
    const auto ring = kind(ShapeKind::Ring, Qmi_GetRingParameter, Qmi_SetRingParameter);
    ring(RingParameter{2, 99, 99}, RingParameter{1, 40, 80}, 40 * 80u);
    ring(RingParameter{-1, 0, 0}, RingParameter{0, 3, 3}, 3 * 3u);
    const Section cone{{{1, -1}}, {{0, 1}}};
    const auto revolve = kind(ShapeKind::Revolve, Qmi_GetRevolveParameter, Qmi_SetRevolveParameter);
    // A section of two points makes one band, so the number of faces equals the divisions.
    revolve(RevolveParameter{.divisions = 99, .section = cone}, RevolveParameter{.divisions = 80, .section = cone},
            80u);
    revolve(RevolveParameter{0, 0, 90, true, false, cone}, RevolveParameter{2, 0, 90, true, false, cone}, 2u);
    const auto wall = kind(ShapeKind::Wall, Qmi_GetWallParameter, Qmi_SetWallParameter);
    // The proportions stop where the opening vanishes, which leaves the six faces of a plain box.
    wall(WallParameter{2, 9, 9}, WallParameter{}, 6u);
    wall(WallParameter{1, -1, 0.5, 0, 0, false}, WallParameter{.closed = false}, 2u);
    const auto roof = kind(ShapeKind::Roof, Qmi_GetRoofParameter, Qmi_SetRoofParameter);
    // Four roof faces, four eaves and the underside. In the next line, with the eaves at 0, just
    // two roof faces remain.
    roof(RoofParameter{0, 9, -1}, RoofParameter{0, 1, 0}, 4 + 4 + 1u);
    roof(RoofParameter{1, 0, -1, -1}, RoofParameter{1, 0, 0, 0}, 2u);

    SphereParameter other;
    EXPECT_LT(Qmi_GetSphereParameter(model, Qmi_CreateShape(model, ShapeKind::Box), other), 0);
    // Both points of this section are the same, so there is no outline to pull; such input is
    // refused and not brought to a bound.
    EXPECT_LT(Qmi_SetPullParameter(model, Qmi_CreateShape(model, ShapeKind::Pull), {true, {{{1, 1}}, {{1, 1}}}}), 0);
}

TEST_F(Shapes, ParametersOfAnyKindFitNoOther)
{
    for (int kind = 0; kind <= int(LastShapeKind); ++kind) {
        SCOPED_TRACE(kind);
        const int shape = Qmi_CreateShape(model, ShapeKind(kind));
        // The other shape must be of a different kind, so a box is paired with a wall and the rest
        // with a box.
        const int other = Qmi_CreateShape(model, kind == int(ShapeKind::Box) ? ShapeKind::Wall : ShapeKind::Box);
        ShapeParameters parameters;
        EXPECT_EQ(Qmi_GetShapeParameters(model, shape, parameters), 0);
        EXPECT_EQ(Qmi_SetShapeParameters(model, shape, parameters), 0);
        EXPECT_LT(Qmi_SetShapeParameters(model, other, parameters), 0);
    }
}

TEST_F(Shapes, ASweepsPathLiesInThePartAndGoesWithThePlacement)
{
    const int shape = Qmi_CreateShape(model, ShapeKind::Sweep);
    Qmi_SetShapeOffset(model, shape, {{100, 0, 0}, {0, 0, 0}, {20, 20, 3}});
    SweepPath path{{{100, 0, 0}}, {{1100, 0, 0}}};
    Qmi_SetSweepPoint(model, shape, path);
    // The path is 1000 long, from 100 to 1100, and the section 20 by 20. The third size of 3 plays
    // no part.
    EXPECT_NEAR(volume(shape), 20 * 20 * 1000, 1e-3);
    ShapeParameters before, after;
    Qmi_GetShapeParameters(model, shape, before);
    // The path is kept relative to the placement. Its end was 1000 ahead of the old position in x;
    // turned by 90 degrees about the new one it lies at (0, 1000, 0), while the stored parameters
    // stay the same.
    Qmi_SetShapeOffset(model, shape, {{0, 0, 0}, {0, 0, 90}, {20, 20, 3}});
    Qmi_GetSweepPoint(model, shape, path);
    EXPECT_EQ(path.back().point, Vec3(0, 1000, 0));
    Qmi_GetShapeParameters(model, shape, after);
    EXPECT_TRUE(before == after);
    // A path needs two points at least.
    EXPECT_LT(Qmi_SetSweepPoint(model, shape, {path[0]}), 0);
}

TEST_F(Shapes, ASweepsSectionStandsUprightWhicheverWayThePathRuns)
{
    // A flat handrail, 40 wide and 300 high, with a notch at its lower right end.
    const Section notched{{{-1, -1}}, {{0, -1}}, {{0, 0}}, {{1, 0}}, {{1, 1}}, {{-1, 1}}};
    const struct {
        Vec3 end, size, notch; // the last one lies outside the body, and in its box
    } ways[] = {
        {{1000, 0, 0}, {1000, 40, 300}, {500, -10, -75}}, {{-1000, 0, 0}, {1000, 40, 300}, {-500, 10, -75}},
        {{0, 1000, 0}, {40, 1000, 300}, {10, 500, -75}},  {{0, -1000, 0}, {40, 1000, 300}, {-10, -500, -75}},
        {{0, 0, 1000}, {40, 300, 1000}, {10, -75, 500}},  {{0, 0, -1000}, {40, 300, 1000}, {10, -75, -500}},
    };
    for (const auto &[end, size, notch] : ways)
        for (const Vec3 &drawn : {Vec3(0), Vec3(-90, 0, 0), Vec3(20, 30, 40)}) {
            SCOPED_TRACE(testing::PrintToString(std::tuple(end.x, end.y, end.z, drawn.x)));
            const int rail = Qmi_CreateShape(model, ShapeKind::Sweep);
            Qmi_SetShapeOffset(model, rail, {{0, 0, 0}, drawn, {40, 300, 500}});
            Qmi_SetSweepParameter(model, rail, {.path = {{{0, 0, 0}}, {end}}, .section = notched});
            EXPECT_THAT(boxOf(rail).max - boxOf(rail).min, isAt(size));
            // The notch takes a quarter of the section, so 0.75 of 40 by 300 remains over a length
            // of 1000. A path that runs backwards must not turn the sign.
            EXPECT_NEAR(volume(rail), 0.75 * 40 * 300 * 1000, 1e-2) << "faces look outwards";
            // Makes the model's part current, so that the 0 given to Qmi_Select and the ray's
            // coordinates refer to it.
            Qmi_SetCurrentParts(Qmi_GetModelParentPartsIndex(model, 0));
            const Vec3 across = glm::normalize(end);
            // Sends a ray lengthwise through the notch from 5000 before it. A section that is
            // mirrored or upside down would fill that corner and be hit.
            EXPECT_TRUE(Qmi_Select(0, {notch - across * 5000.0, across}).empty());
            // The next rail has its notch elsewhere; this one would stand in the way of its ray.
            Qmi_DeleteShape(model, rail);
        }
    // Turned afterwards, it turns as a whole.
    const int rail = Qmi_CreateShape(model, ShapeKind::Sweep);
    Qmi_SetShapeOffset(model, rail, {{0, 0, 0}, {0, 0, 0}, {40, 300, 500}});
    Qmi_SetSweepPoint(model, rail, {{{0, 0, 0}}, {{1000, 0, 0}}});
    // The same rotation after the path is set does count: the height of 300 now lies along y and
    // the width of 40 along z.
    Qmi_SetShapeOffset(model, rail, {{0, 0, 0}, {90, 0, 0}, {40, 300, 500}});
    EXPECT_THAT(boxOf(rail).max - boxOf(rail).min, isAt({1000, 300, 40}));
}

TEST_F(Shapes, AFlatHandrailStaysLevelAcrossWhereItsPathTurnsAndClimbs)
{
    const SweepPath paths[] = {
        {{{0, 0, 900}}, {{2000, 0, 900}}, {{2000, 1000, 1400}}},
        {{{0, 0, 0}}, {{2500, 0, 1800}}, {{2500, 2000, 3200}}, {{0, 2000, 5000}}},
        {{{0, 0, 3000}}, {{-1500, 0, 1800}}, {{-1500, 200, 1800}}, {{0, 200, 600}}, {{1200, 900, 0}}},
        {{{0, 0, 0}, true}, {{1500, 0, 700}, true}, {{2200, 900, 1400}, true}, {{1500, 2000, 2100}, true}},
    };
    for (const SweepPath &path : paths)
        for (const bool turned : {false, true}) {
            const int rail = Qmi_CreateShape(model, ShapeKind::Sweep);
            Qmi_SetShapeOffset(model, rail, {{0, 0, 0}, {0, 0, turned ? 30.0 : 0}, {60, 40, 500}});
            Qmi_SetSweepPoint(model, rail, path);
            Qmi_SetCurrentParts(Qmi_GetModelParentPartsIndex(model, 0));
            // Height of the uppermost surface above a place, found with a ray from 9000 down. A
            // miss counts as 0.
            const auto topAt = [](const Vec3 &point) {
                const auto hits = Qmi_Select(0, {{point.x, point.y, 9000}, {0, 0, -1}});
                return hits.empty() ? 0 : hits[0].point.z;
            };
            for (size_t i = 1; i < path.size(); ++i)
                for (const double share : {0.3, 0.5, 0.7}) {
                    // A point on the middle line of this piece: on the straight line between two
                    // corners, or on the curve through smooth points, which also needs their
                    // neighbours. At the ends of the path the end point stands in for the missing
                    // neighbour.
                    const auto at = [&](double share) {
                        const Vec3 &from = path[i - 1].point, &to = path[i].point;
                        return !path[i].smooth ? glm::mix(from, to, share)
                                               : Qmi_Complete(i > 1 ? path[i - 2].point : from, from, to,
                                                              i + 1 < path.size() ? path[i + 1].point : to, share);
                    };
                    const Vec3 way = at(share + 0.01) - at(share), point = at(share);
                    // Level and square to the path's course seen from above, 15 to either side.
                    // The rail is 60 wide, so both places are well within it.
                    const Vec3 across = glm::normalize(Vec3(way.y, -way.x, 0)) * 15.0;
                    // Smooth pieces are built from straight stretches and their direction is taken
                    // from two nearby points, so they get more room.
                    EXPECT_NEAR(topAt(point + across), topAt(point - across), path[i].smooth ? 2 : 0.01)
                        << path.size() << " points, piece " << i << " at " << share;
                    // Two misses would agree at 0, so this check is also what shows that the rays
                    // met the rail.
                    EXPECT_GT(topAt(point + across), point.z) << "its top is above";
                }
            Qmi_DeleteShape(model, rail);
        }
}

TEST_F(Shapes, ABodyIsAsRoundAtASmoothPointAsBesideIt)
{
    // With a second leg as long as the first and then four times as long, the bend is tried with
    // even and uneven neighbours.
    for (const double leg : {1000.0, 4000.0}) {
        const int pipe = Qmi_CreateShape(model, ShapeKind::Sweep);
        Qmi_SetShapeOffset(model, pipe, {{0, 0, 0}, {0, 0, 0}, {50, 50, 500}});
        Qmi_SetSweepPoint(model, pipe, {{{0, 0, 0}}, {{1000, 0, 0}, true}, {{1000, leg, 0}}});
        PolygonMesh mesh;
        Qmi_GetPrimitivePolygon(model, pipe, -1, mesh);
        double sharpest = 0;
        Vec3 last(0);
        for (const PolygonFace &face : mesh.faces)
            if (face.group == 0 && face.corners.size() == 4) {
                const Vec3 way = glm::normalize(mesh.vertices[face.corners[3]] - mesh.vertices[face.corners[0]]);
                // A zero vector means that there is no earlier face to compare with. The min()
                // keeps rounding from pushing the product above 1, where acos gives NaN.
                if (last != Vec3(0))
                    sharpest = std::max(sharpest, glm::degrees(std::acos(std::min(1.0, glm::dot(last, way)))));
                last = way;
            }
        // The lower limit proves that the bend was measured at all, the upper one that no single
        // step in it is a visible corner.
        EXPECT_GT(sharpest, 1);
        EXPECT_LT(sharpest, 10);
    }
}

TEST_F(Shapes, PointsOfAPathInOnePlaceAreOne)
{
    const SweepPath bend{{{0, 0, 900}, true}, {{2000, 0, 900}, true}, {{2000, 1500, 900}, true}};
    const auto volumeOf = [this](const SweepPath &path) {
        const int pipe = Qmi_CreateShape(model, ShapeKind::Sweep);
        Qmi_SetShapeOffset(model, pipe, {{0, 0, 0}, {0, 0, 0}, {60, 60, 500}});
        Qmi_SetSweepPoint(model, pipe, path);
        return volume(pipe);
    };
    const double once = volumeOf(bend);
    // The legs add up to 3500, but the smooth path departs from them, so a tenth is allowed. The
    // repeated points below must then give exactly this volume.
    EXPECT_NEAR(once, 60 * 60 * 3500, 60 * 60 * 350);
    for (size_t twice = 0; twice < bend.size(); ++twice) {
        SweepPath path = bend;
        // Doubles the first, the middle and the last point in turn. A piece of length 0 has no
        // direction from which a section could be turned.
        path.insert(path.begin() + long(twice), bend[twice]);
        EXPECT_EQ(volumeOf(path), once) << twice;
    }
}

TEST_F(Shapes, APipeIsAsThickBehindATightFirstBend)
{
    // These first legs are shorter than the pipe is wide, so its sections crowd at the bend.
    // Halfway along the second leg the top must still be at half of 100.
    for (const double first : {10.0, 40.0, 90.0}) {
        const int pipe = Qmi_CreateShape(model, ShapeKind::Sweep);
        Qmi_SetShapeOffset(model, pipe, {{0, 0, 0}, {0, 0, 0}, {100, 100, 500}});
        Qmi_SetSweepPoint(model, pipe, {{{0, 0, 0}, true}, {{first, 0, 0}, true}, {{first, 2000, 0}, true}});
        Qmi_SetCurrentParts(Qmi_GetModelParentPartsIndex(model, 0));
        const auto through = Qmi_Select(0, {{first, 1000, 5000}, {0, 0, -1}});
        ASSERT_FALSE(through.empty());
        EXPECT_NEAR(through[0].point.z, 50, 0.5) << first;
    }
}

TEST_F(Shapes, ASweepsSizeChangesTheSectionAndOnlyAnUprightPathFollowsTheHeight)
{
    const int moulding = Qmi_CreateShape(model, ShapeKind::Sweep), post = Qmi_CreateShape(model, ShapeKind::Sweep);
    const SweepPath around{{{0, 0, 2400}}, {{3600, 0, 2400}}, {{3600, 2700, 2400}}};
    Qmi_SetShapeOffset(model, moulding, {{0, 0, 2400}, {0, 0, 30}, {100, 60, 100}});
    Qmi_SetSweepPoint(model, moulding, around);
    // Width and height of the section change, and in one case the third size jumps to 2000. The
    // path must come back untouched, and the volume follows from its length of 3600 + 2700 = 6300.
    for (const Vec3 &size : {Vec3(80, 60, 100), Vec3(80, 30, 2000), Vec3(100, 60, 100)}) {
        Qmi_SetShapeOffset(model, moulding, {{0, 0, 2400}, {0, 0, 30}, size});
        SweepPath path;
        Qmi_GetSweepPoint(model, moulding, path);
        EXPECT_EQ(path, around);
        EXPECT_NEAR(volume(moulding), size.x * size.y * 6300, 1e-2);
    }
    // No path has been set here. The one that a new sweep begins with is upright and stretches
    // with the third size to 2400.
    Qmi_SetShapeOffset(model, post, {{0, 0, 0}, {0, 0, 0}, {90, 90, 2400}});
    EXPECT_NEAR(volume(post), 90 * 90 * 2400, 1e-2);
}

TEST_F(Shapes, AMeshIsMadeSoundAndFacesOutwardsHoweverItIsPlaced)
{
    const std::vector<Vec3> outline{{0, 0, 0}, {0, 10, 0}, {10, 10, 0}, {10, 0, 0}};
    // The second hole reaches past the outline, and only its 2 by 2 inside it counts. That leaves
    // 100 - 4 - 4 = 92 in area, times a depth of 2 downwards.
    PolygonMesh mesh = Qmi_ExtrudeOutline(
        outline, {{{2, 2, 0}, {4, 2, 0}, {4, 4, 0}, {2, 4, 0}}, {{8, 8, 0}, {20, 8, 0}, {20, 20, 0}, {8, 20, 0}}},
        {0, 0, 1}, -2);
    EXPECT_NEAR(volume(mesh), 2 * 92, 1e-5);
    const size_t sound = mesh.faces.size();
    mesh.faces[0].group = 2;
    // A corner number that does not exist and, in the next line, a corner used twice. Both faces
    // must be dropped, so their group 7 adds no names: the groups stay at 0 to 2.
    mesh.faces.push_back({{0, 1, 999}, {}, 7});
    mesh.faces.push_back({{0, 1, 1}, {}, 7});
    const int shape = Qmi_CreateShape(model, ShapeKind::Polyhedron);
    Qmi_SetPolygonMesh(model, shape, mesh);
    EXPECT_EQ(faceNames(shape), "面1 面2 面3");

    Qmi_ReversPolygonFace(model, shape);
    EXPECT_NEAR(volume(shape), -2 * 92, 1e-5);
    // Turning the faces twice must bring back the corners and the marks of real edges in their old
    // order.
    Qmi_ReversPolygonFace(model, shape);
    PolygonMesh read;
    Qmi_GetPrimitivePolygon(model, shape, -1, read);
    ASSERT_EQ(read.faces.size(), sound);
    EXPECT_EQ(read.faces[0].corners, mesh.faces[0].corners);
    EXPECT_EQ(read.faces[0].realEdge, mesh.faces[0].realEdge);

    // A negative scale mirrors the mesh, which by itself would turn the faces inwards. The volume
    // must double and stay positive.
    Qmi_SetShapeOffset(model, shape, {.scale = {-2, 1, 1}});
    EXPECT_NEAR(volume(shape), 4 * 92, 1e-5);
    Qmi_GetPrimitivePolygon(model, shape, 2, read);
    // Group 2 holds just the triangle changed above, and a single group comes with its own
    // vertices, not those of the whole mesh.
    EXPECT_EQ(read.vertices.size(), 3u);
    EXPECT_LT(Qmi_SetPolygonMesh(model, Qmi_CreateShape(model, ShapeKind::Box), mesh), 0);
}

TEST_F(Shapes, ShapesMoveDownWhenAnEarlierOneGoes)
{
    const int other = Qmi_CreateModel();
    for (const ShapeKind kind : {ShapeKind::Box, ShapeKind::Ring, ShapeKind::Roof})
        Qmi_CreateShape(model, kind);
    Qmi_SetShapeTexture(model, 0, Qmi_CreateTexture(pictureFile(u"a.png"_s, Qt::red)));
    Qmi_BeginRecord(2, {});
    Qmi_CopyShapeToBuffer(model, 0);
    // The result is the number of shapes left. The ring is now number 0 and the roof number 1.
    EXPECT_EQ(Qmi_DeleteShape(model, 0), 2);
    Qmi_ClearUndo(); // nothing but the buffer knows the texture now
    // Takes the ring, which becomes number 0 in the other model, so the shape pasted below gets
    // number 1.
    EXPECT_EQ(Qmi_MoveShape(model, 0, other), 0);
    EXPECT_EQ(Qmi_GetShapeType(model, 0), int(ShapeKind::Roof));
    EXPECT_EQ(Qmi_PasteShapeFromBuffer(other), 1);
    // The texture must have stayed alive through the buffer alone and come back with the pasted
    // shape.
    EXPECT_EQ(Qmi_GetTextureName(Qmi_GetShapeTexture(other, 1)), u"a.png"_s);
}

TEST(Lines, MeetAheadBehindOrNever)
{
    const Ray down{{1, 2, 10}, {0, 0, -2}};
    Vec3 point;
    EXPECT_EQ(Qmi_LinePlaneIntersect(down, {0, 0, 4}, 2, point), 0);
    EXPECT_EQ(point, Vec3(1, 2, 4));
    // The plane at 40 lies behind a ray that starts at 10 and runs down. The result says so with
    // -1, but the point is filled in all the same.
    EXPECT_EQ(Qmi_LinePlaneIntersectEx(down, {0, 0, 40}, {1, 0, 0}, {1, 1, 0}, point), -1);
    EXPECT_EQ(point, Vec3(1, 2, 40));
    // A plane across x runs along the ray, so there is no meeting point; the ray's origin comes
    // back in its place.
    EXPECT_EQ(Qmi_LinePlaneIntersect(down, {0, 0, 0}, 0, point), -1812);
    EXPECT_EQ(point, down.origin);
    // The two lines pass each other at a distance of 2 in y. The point given is the one on the
    // second line that is nearest to the first.
    EXPECT_EQ(Qmi_LineLineIntersect(down, {{-5, 0, 0}, {3, 0, 0}}, point), 0);
    EXPECT_THAT(point, isAt({1, 0, 0}));
    EXPECT_LT(Qmi_LineLineIntersect(down, {{0, 0, 0}, {0, 0, 1}}, point), 0);
}
} // namespace
