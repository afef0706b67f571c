/*
 * Cuts the walls within a box of space at several heights and answers from the cuts whether a
 * place is in a wall, whether a way is free and which face is nearest. Cuts of all heights and the
 * footprints of fittings go into one list of directed sides, which the queries read. The wall lies
 * on the left of a side and the air on its right; the winding count, outOf and faceNear depend on
 * that, so whatever adds a side has to keep to it.
 */
#include "main/core/wallsection.h"

#include "engine/angles.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"

#include <algorithm>

using glm::dvec2;

namespace
{
constexpr double Air = 400;     // a side with less before it lies inside a wall, between its linings
constexpr double Outside = 150; // counts as so much farther

double cross(const dvec2 &a, const dvec2 &b) { return a.x * b.y - a.y * b.x; }

dvec2 outOf(const WallSection::Side &side)
{
    const dvec2 way = side.to - side.from;
    return glm::normalize(dvec2(way.y, -way.x));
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
        // Sums up the horizontal part of the face's normal, which also works for concave faces. A
        // corner exactly at the height counts as below, so a face has an even number of crossings
        // and b.z - a.z is not 0 where it divides.
        dvec2 out(0);
        std::vector<dvec2> crossings;
        for (size_t i = 0; i < face.corners.size(); ++i) {
            const Vec3 &a = points[face.corners[i]], &b = points[face.corners[(i + 1) % face.corners.size()]];
            out += dvec2((a.y - b.y) * (a.z + b.z), (a.z - b.z) * (a.x + b.x));
            if ((a.z > height) != (b.z > height))
                crossings.push_back(glm::mix(dvec2(a), dvec2(b), (height - a.z) / (b.z - a.z)));
        }
        // Sorted to the left of the normal, so that outOf gives the normal back. Crossings at 0,
        // 500, 900 and 1400 mm pair up as two sides, with the gap from 500 to 900 left open.
        std::ranges::sort(crossings, {}, [&](const dvec2 &point) { return cross(out, point); });
        for (size_t i = 1; i < crossings.size(); i += 2)
            if (glm::distance(crossings[i - 1], crossings[i]) > 1e-3) {
                sides.push_back({crossings[i - 1], crossings[i]});
                area += cross(crossings[i - 1], crossings[i]);
            }
    }
    // The area is summed over this call's sides alone, hence `first`: those of shapes cut earlier
    // already have their direction.
    for (size_t i = first; i < sides.size() && area < 0; ++i) // it is mirrored
        std::swap(sides[i].from, sides[i].to);
}

bool isUpOnBalcony(const Vec3 &place)
{
    const double floor = spaceAt(place).floor;
    return floor > spacesAt(place).front().floor && isBalcony({place.x, place.y, floor});
}
} // namespace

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
        // A child that is left out or beyond the space takes everything below it along, as the
        // recursion stops here.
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
    // Cutting halfway between neighbouring corner heights keeps the plane off the corners
    // themselves. In a space from 0 to 2500 mm, a window from 900 to 2100 gives cuts at 450, 1500
    // and 2300.
    for (size_t i = 1; i < heights.size(); ++i)
        if (heights[i] - heights[i - 1] > 1)
            cut(mesh.vertices, mesh.faces, (heights[i - 1] + heights[i]) / 2, m_sides);
}

void WallSection::addFitting(int part)
{
    const std::array<Vec3, 8> corners = SceneObject::Part(part).corners();
    // The ring 0, 1, 3, 2 has the fitting on its left unless it is mirrored; then the ends are
    // swapped.
    const bool isMirrored = cross(dvec2(corners[1] - corners[0]), dvec2(corners[2] - corners[0])) < 0;
    for (const auto &[from, to] : {std::pair(0, 1), {1, 3}, {3, 2}, {2, 0}})
        if (corners[from] != corners[to])
            m_sides.push_back({corners[isMirrored ? to : from], corners[isMirrored ? from : to], part});
}

WallSection WallSection::withoutFrames() const
{
    constexpr double Beside = 50; // the frame ends the opening
    WallSection bare = *this;
    for (Side &side : bare.m_sides) {
        if (side.fitting < 0)
            continue;
        const std::array<Vec3, 8> corners = SceneObject::Part(side.fitting).corners();
        const dvec2 middle = dvec2(corners[0] + corners[3]) / 2.0, half = dvec2(corners[3] - corners[0]) / 2.0,
                    across = glm::normalize(dvec2(corners[2] - corners[0])), along(-across.y, across.x);
        // Taken from ends of wall sides that lie within the fitting's depth and at most 50 mm
        // beside it. If a frame reaches from -90 to 90 and the wall from -60 to 60, the frame's
        // sides are drawn in to 60. Where no two depths are found, front < back fails and the side
        // stays.
        double front = HUGE_VAL, back = -HUGE_VAL; // of the wall
        for (const Side &wall : m_sides)
            for (const dvec2 &end : {wall.from, wall.to})
                if (const double depth = glm::dot(end - middle, across);
                    wall.fitting < 0 && std::abs(depth) <= std::abs(glm::dot(half, across)) &&
                    std::abs(glm::dot(end - middle, along)) <= std::abs(glm::dot(half, along)) + Beside) {
                    front = std::min(front, depth);
                    back = std::max(back, depth);
                }
        for (dvec2 *end : {&side.from, &side.to})
            if (const double depth = glm::dot(*end - middle, across); front < back)
                *end += across * (std::clamp(depth, front, back) - depth);
    }
    return bare;
}

bool WallSection::isInWall(const dvec2 &place) const
{
    const auto isWithin = [this](const dvec2 &point) {
        // Counts the sides that a ray towards +x crosses, upward ones as 1 and downward ones as
        // -1. Overlapping walls add up to 2 or more, so the test is for more than 0.
        int turns = 0;
        for (const auto &[from, to, fitting] : m_sides)
            if ((from.y > point.y) != (to.y > point.y) && (cross(to - from, point - from) > 0) == (to.y > from.y))
                turns += to.y > from.y ? 1 : -1;
        return turns > 0;
    };
    // Slanting, so that it leads across joints along either axis. In a joint 1 mm wide along y,
    // the points 2 mm to the left and right are both in a wall, and the place counts as inside.
    const dvec2 beside(2, 1); // the joint between a lining and its wall is no way out
    return isWithin(place) || (isWithin(place + beside) && isWithin(place - beside));
}

bool WallSection::isFree(const dvec2 &from, const dvec2 &to) const
{
    // Two stretches cross if each has the ends of the other on different sides of its line. A way
    // of no length crosses nothing and is free.
    return std::ranges::none_of(m_sides, [&](const Side &side) {
        const auto parts = [](const dvec2 &a, const dvec2 &b, const dvec2 &p, const dvec2 &q) {
            return (cross(b - a, p - a) > 0) != (cross(b - a, q - a) > 0);
        };
        return parts(from, to, side.from, side.to) && parts(side.from, side.to, from, to);
    });
}

std::optional<WallSection::Face> WallSection::faceNear(const dvec2 &place, double reach,
                                                       const std::optional<dvec2> &from) const
{
    constexpr double Before = 1, Thickness = 300, Narrow = 200; // like the end of a wall, or of a window's frame
    const bool within = isInWall(place);
    if (within)
        reach = std::max(reach, Thickness);
    std::optional<Face> nearest;
    double least = reach;
    for (const Side &side : m_sides) {
        Face face{nearestOn(side.from, side.to, place), outOf(side), 0, side.fitting};
        face.distance = glm::distance(face.point, place);
        if (face.distance > least || (!within && glm::distance(side.from, side.to) < Narrow) ||
            (from && glm::dot(*from - face.point, face.out) < 0))
            continue;
        const dvec2 before = face.point + face.out * Before;
        // Drops faces that another wall covers. From outside, the way to the place must be free;
        // from inside a wall, there must be 400 mm of air before the face, which a gap between
        // linings lacks.
        if (isInWall(before) || !isFree(before, within ? face.point + face.out * Air : place))
            continue;
        const Vec3 inAir(face.point + face.out * Air, m_space.min.z);
        // Within a wall 60 mm from the outer face and 100 from the inner one, the outer counts as
        // 210 and the inner is taken. face.distance keeps the real distance.
        const double further = within && !isInRoom(inAir) && !isUpOnBalcony(inAir) ? Outside : 0;
        if (!nearest || face.distance + further < least) {
            least = face.distance + further;
            nearest = face;
        }
    }
    return nearest;
}

dvec2 nearestOn(const dvec2 &from, const dvec2 &to, const dvec2 &place)
{
    const dvec2 way = to - from;
    // `from` and `to` must differ, as their squared distance divides. For a line from (0, 0) to
    // (1000, 0) and the place (1200, 300), the share 1.2 is held to 1, which gives the end (1000,
    // 0).
    return from + way * std::clamp(glm::dot(place - from, way) / glm::dot(way, way), 0.0, 1.0);
}

bool isInRoom(const Vec3 &place) { return isBetweenWalls({place.x, place.y, spaceAt(place).floor + HeadRoom}); }
