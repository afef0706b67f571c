#include "main/core/wallsection.h"

#include "engine/angles.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"

#include <algorithm>
#include <clipper.hpp>

using glm::dvec2;

namespace
{
constexpr double Touch = 0.5; // so deep in a wall still counts as against it
constexpr double UnitsOfMillimetre = 1000;
constexpr double Air = 400;      // a side with less before it lies inside a wall, between its linings
constexpr double Outside = 150;  // counts as so much farther
constexpr double Skirting = 100; // boards of this height are in nobody's way

double cross(const dvec2 &a, const dvec2 &b) { return a.x * b.y - a.y * b.x; }

dvec2 outOf(const WallSection::Side &side)
{
    const dvec2 way = side.to - side.from;
    return glm::normalize(dvec2(way.y, -way.x));
}

dvec2 nearestOn(const dvec2 &from, const dvec2 &to, const dvec2 &place)
{
    const dvec2 way = to - from;
    return from + way * std::clamp(glm::dot(place - from, way) / glm::dot(way, way), 0.0, 1.0);
}

bool meet(const Box3 &a, const Box3 &b)
{
    return glm::all(glm::lessThan(a.min, b.max)) && glm::all(glm::lessThan(b.min, a.max));
}

/// Where the plane at this height cuts the mesh.
void cut(const std::vector<Vec3> &points, const std::vector<PolygonFace> &faces, double height,
         std::vector<WallSection::Side> &sides)
{
    const size_t first = sides.size();
    double area = 0;
    for (const PolygonFace &face : faces) {
        dvec2 out(0);
        std::vector<dvec2> crossings;
        for (size_t i = 0; i < face.corners.size(); ++i) {
            const Vec3 &a = points[face.corners[i]], &b = points[face.corners[(i + 1) % face.corners.size()]];
            out += dvec2((a.y - b.y) * (a.z + b.z), (a.z - b.z) * (a.x + b.x));
            if ((a.z > height) != (b.z > height))
                crossings.push_back(glm::mix(dvec2(a), dvec2(b), (height - a.z) / (b.z - a.z)));
        }
        std::ranges::sort(crossings, {}, [&](const dvec2 &point) { return cross(out, point); });
        for (size_t i = 1; i < crossings.size(); i += 2)
            if (glm::distance(crossings[i - 1], crossings[i]) > 1e-3) {
                sides.push_back({crossings[i - 1], crossings[i]});
                area += cross(crossings[i - 1], crossings[i]);
            }
    }
    for (size_t i = first; i < sides.size() && area < 0; ++i) // it is mirrored
        std::swap(sides[i].from, sides[i].to);
}

using ClipperLib::Path;

Path hullOf(std::vector<dvec2> points)
{
    std::ranges::sort(points, [](const dvec2 &a, const dvec2 &b) { return std::pair(a.x, a.y) < std::pair(b.x, b.y); });
    std::vector<dvec2> hull;
    for (const bool back : {false, true}) {
        const size_t start = hull.size();
        for (const dvec2 &point : points) {
            while (hull.size() > start + 1 && cross(hull.back() - hull[hull.size() - 2], point - hull.back()) <= 0)
                hull.pop_back();
            hull.push_back(point);
        }
        hull.pop_back();
        if (!back)
            std::ranges::reverse(points);
    }
    Path path;
    for (const dvec2 &point : hull)
        path.emplace_back(std::llround(point.x * UnitsOfMillimetre), std::llround(point.y * UnitsOfMillimetre));
    return path;
}

dvec2 pointOf(const ClipperLib::IntPoint &point) { return dvec2(point.X, point.Y) / UnitsOfMillimetre; }

/// How deep the place lies in the polygon, which runs anticlockwise.
double depthIn(const Path &hull, const dvec2 &place)
{
    double depth = HUGE_VAL;
    for (size_t i = 0; i < hull.size(); ++i) {
        const dvec2 a = pointOf(hull[i]), way = pointOf(hull[(i + 1) % hull.size()]) - a;
        depth = std::min(depth, cross(way, place - a) / glm::length(way));
    }
    return depth;
}
} // namespace

/// Whether there are walls around it, also before the room has a ceiling.
static bool isInRoom(const dvec2 &place, double height)
{
    return isBetweenWalls(Vec3(place, spaceAt(Vec3(place, height)).floor + HeadRoom));
}

WallSection::WallSection(const Box3 &space, std::span<const SceneObject> without) : m_space(space)
{
    addWallsOf(EditSelection.CurrentParts, without);
}

void WallSection::addWallsOf(int part, std::span<const SceneObject> without)
{
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
        if (isWall({.part = part, .model = model, .shape = shape}) &&
            std::ranges::count(without, SceneObject::Shape(model, shape)) == 0)
            addShape(part, model, shape);
    for (const int child : childrenOf(part)) {
        const SceneObject object = SceneObject::Part(child);
        if (std::ranges::count(without, object) > 0 || !meet(object.viewBox(), m_space))
            continue;
        if (isFitting(child))
            addFitting(child);
        else if (!isThing(object)) // an alcove has walls, too
            addWallsOf(child, without);
    }
}

void WallSection::addShape(int part, int model, int shape)
{
    if (!meet(SceneObject::Shape(model, shape).viewBox(), m_space))
        return;
    PolygonMesh mesh;
    Qmi_GetPrimitivePolygon(model, shape, -1, mesh);
    Qmi_TransferPoints(mesh.vertices, part, asLevel(EditSelection.CurrentParts));
    std::vector<double> heights{m_space.min.z, m_space.max.z};
    for (const Vec3 &point : mesh.vertices)
        if (point.z > m_space.min.z && point.z < m_space.max.z)
            heights.push_back(point.z);
    std::ranges::sort(heights);
    for (size_t i = 1; i < heights.size(); ++i)
        if (heights[i] - heights[i - 1] > 1)
            cut(mesh.vertices, mesh.faces, (heights[i - 1] + heights[i]) / 2, m_sides);
}

void WallSection::addFitting(int part)
{
    const std::array<Vec3, 8> corners = SceneObject::Part(part).corners();
    const bool isMirrored = cross(dvec2(corners[1] - corners[0]), dvec2(corners[2] - corners[0])) < 0;
    for (const auto &[from, to] : {std::pair(0, 1), {1, 3}, {3, 2}, {2, 0}})
        if (corners[from] != corners[to])
            m_sides.push_back({corners[isMirrored ? to : from], corners[isMirrored ? from : to], part});
}

bool WallSection::isInWall(const dvec2 &place) const
{
    const auto isWithin = [this](const dvec2 &point) {
        int turns = 0;
        for (const auto &[from, to, fitting] : m_sides)
            if ((from.y > point.y) != (to.y > point.y) && (cross(to - from, point - from) > 0) == (to.y > from.y))
                turns += to.y > from.y ? 1 : -1;
        return turns > 0;
    };
    const dvec2 beside(2, 1); // the joint between a lining and its wall is no way out
    return isWithin(place) || (isWithin(place + beside) && isWithin(place - beside));
}

bool WallSection::isFree(const dvec2 &from, const dvec2 &to) const
{
    return std::ranges::none_of(m_sides, [&](const Side &side) {
        const auto parts = [](const dvec2 &a, const dvec2 &b, const dvec2 &p, const dvec2 &q) {
            return (cross(b - a, p - a) > 0) != (cross(b - a, q - a) > 0);
        };
        return parts(from, to, side.from, side.to) && parts(side.from, side.to, from, to);
    });
}

std::optional<WallSection::Face> WallSection::faceNear(const dvec2 &place, double reach) const
{
    constexpr double Before = 1, Thickness = 300;
    const bool within = isInWall(place);
    if (within)
        reach = std::max(reach, Thickness);
    std::optional<Face> nearest;
    for (const Side &side : m_sides) {
        Face face{nearestOn(side.from, side.to, place), outOf(side), 0, side.fitting};
        face.distance = glm::distance(face.point, place);
        if (face.distance > (nearest ? nearest->distance : reach))
            continue;
        const dvec2 before = face.point + face.out * Before;
        if (isInWall(before) || !isFree(before, within ? face.point + face.out * Air : place))
            continue;
        if (within && !isInRoom(face.point + face.out * Air, m_space.min.z))
            face.distance += Outside;
        if (!nearest || face.distance < nearest->distance)
            nearest = face;
    }
    return nearest;
}

/// At the height of the thing.
static WallSection wallsAround(const SceneObject &thing, double reach, std::span<const SceneObject> without)
{
    const Box3 box = thing.viewBox();
    const dvec2 around(reach);
    const double foot = std::min(box.min.z + Skirting, (box.min.z + box.max.z) / 2);
    return WallSection({Vec3(dvec2(box.min) - around, foot), Vec3(dvec2(box.max) + around, box.max.z - Touch)},
                       without);
}

/// The ways over the plan that lead the thing into these walls.
static ClipperLib::Paths waysInto(const WallSection &walls, const SceneObject &thing)
{
    const std::array<Vec3, 8> corners = thing.corners();
    ClipperLib::Paths taken;
    for (const WallSection::Side &side : walls.sides()) {
        std::vector<dvec2> ways;
        for (const Vec3 &corner : corners)
            for (const dvec2 &end : {side.from, side.to})
                ways.push_back(end - dvec2(corner));
        taken.push_back(hullOf(std::move(ways)));
    }
    return taken;
}

/// Those that lead just past all of them, the shortest first.
static std::vector<dvec2> waysBeside(const ClipperLib::Paths &taken)
{
    ClipperLib::Clipper clipper;
    clipper.AddPaths(taken, ClipperLib::ptSubject, true);
    ClipperLib::Paths edges;
    clipper.Execute(ClipperLib::ctUnion, edges, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    std::vector<dvec2> ways;
    for (const Path &edge : edges)
        for (size_t i = 0; i < edge.size(); ++i)
            ways.push_back(nearestOn(pointOf(edge[i]), pointOf(edge[(i + 1) % edge.size()]), dvec2(0)));
    std::ranges::sort(ways, {}, [](const dvec2 &way) { return glm::length(way); });
    return ways;
}

Vec3 wayOutOfWalls(std::span<const SceneObject> things, const std::optional<dvec2> &side)
{
    const auto isFurniture = [](const SceneObject &object) {
        return !object.isShape() && isThing(object) && !isFitting(object.part);
    };
    if (things.empty() || !std::ranges::all_of(things, isFurniture))
        return Vec3(0);
    const Box3 box = things[0].viewBox();
    const dvec2 middle = dvec2(box.min + box.max) / 2.0, size(box.max - box.min);
    const dvec2 place = side.value_or(middle);
    const auto isInRoomAt = [&](const dvec2 &there) { return isInRoom(there, box.min.z + Skirting); };
    std::optional<dvec2> inNextRoom, anywhere;
    constexpr int Widenings = 6;
    double reach = std::max(size.x, size.y);
    for (int i = 0; i < Widenings && !(inNextRoom && i > 1); ++i, reach *= 2) {
        const WallSection walls = wallsAround(things[0], reach, things);
        ClipperLib::Paths taken = waysInto(walls, things[0]);
        for (const SceneObject &thing : things.subspan(1))
            std::ranges::copy(waysInto(wallsAround(thing, reach, things), thing), std::back_inserter(taken));
        const bool isInside = walls.isInWall(place);
        if (!isInside && std::ranges::none_of(taken, [](const Path &way) { return depthIn(way, dvec2(0)) > Touch; }))
            return Vec3(0);
        const auto face = isInside ? walls.faceNear(place, reach) : std::nullopt;
        const dvec2 seenFrom = face ? face->point + face->out : place; // or it would go to the other side
        for (const dvec2 &way : waysBeside(taken)) {
            if (glm::length(way) > reach || walls.isInWall(middle + way))
                continue;
            if (walls.isFree(seenFrom, middle + way))
                return Vec3(way, 0);
            if (!inNextRoom && isInRoomAt(middle + way) == isInRoomAt(place))
                inNextRoom = way;
            if (!anywhere)
                anywhere = way;
        }
    }
    return Vec3(inNextRoom ? *inNextRoom : anywhere.value_or(dvec2(0)), 0);
}

void turnFront(const SceneObject &part, const dvec2 &out)
{
    const Vec3 way = part.fromView(Vec3(out, 0) * 1000.0) - part.fromView(Vec3(0));
    Placement placement = part.placement();
    placement.rotation.z = atan2Degrees(way.x, -way.y);
    part.setPlacement(placement);
}

void hangOnNearWall(const SceneObject &part)
{
    constexpr double Near = 300;
    const Box3 box = part.viewBox();
    const dvec2 middle(dvec2(box.min + box.max) / 2.0), around(box.max - box.min + Near);
    const auto wall = WallSection({Vec3(middle - around, box.min.z), Vec3(middle + around, box.max.z)}, {&part, 1})
                          .faceNear(middle, Near);
    if (!wall)
        return;
    turnFront(part, wall->out);
    const Box3 turned = part.viewBox();
    double back = HUGE_VAL;
    for (const Vec3 &corner : part.corners())
        back = std::min(back, glm::dot(dvec2(corner) - wall->point, wall->out));
    const dvec2 way = middle - dvec2(turned.min + turned.max) / 2.0;
    part.shift(Vec3(way - wall->out * (back + glm::dot(way, wall->out)), 0));
}
