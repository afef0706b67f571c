/*
 * Takes down a room's shapes before a change of size and afterwards works out where its points and
 * shapes belong. The constructor joins the walls that stand square to the room into bands along X
 * and Y. Then settle compares the present scale with the noted one and sends the corners of each
 * shape's box through now, which reads those bands. As every call counts from the noted start,
 * repeated steps don't add up.
 */
#include "main/parts/roomsize.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/parts/moving.h"

#include <algorithm>

RoomSize::RoomSize(const SceneObject &object) : m_room(object)
{
    if (object.isShape() || !isPiece(object))
        return;
    m_scale = glm::abs(object.placement().scale);
    list(object.part);
    for (const Shape &shape : m_shapes) {
        const glm::dmat4 toRoom = shape.toRoom * placementMatrix(shape.start);
        const Box3 box = transformed(toRoom, shape.box);
        // A wall's thickness lies along its own Y. Only where that runs along the room's X or Y
        // does the wall make a band; one that stands askew makes none.
        const Vec3 across = glm::abs(glm::normalize(Vec3(toRoom[1])));
        for (const int axis : {0, 1})
            if (shape.isWall && across[axis] > 0.9999)
                addBand(axis, {box.min[axis], box.max[axis]});
    }
}

/// Of a linked copy all would change alike.
void RoomSize::list(int part)
{
    const int model = Qmi_GetPartsModelIndex(part);
    for (int number = 0; number < Qmi_GetShapeNum(model) && Qmi_GetModelParentPartsIndex(model, 1) < 0; ++number) {
        const WholeWall wall = wholeWall(part, number);
        const SceneObject shape = SceneObject::Shape(model, number);
        if (wall.pieces.empty() || wall.pieces.front() == number)
            m_shapes.push_back(
                {shape, !wall.pieces.empty(), shape.placement(), shape.ownBox(), matrixBetween(part, m_room.part)});
    }
    for (const int child : childrenOf(part))
        if (!isFitting(child) && !isThing(SceneObject::Part(child)))
            list(child);
}

void RoomSize::addBand(int axis, Band band)
{
    std::vector<Band> &bands = m_bands[axis];
    // Bands stay sorted and apart, since whatever meets the new one is merged into it: [0, 10] and
    // [90, 100] with [5, 95] become [0, 100].
    std::erase_if(bands, [&](const Band &other) {
        if (other.to < band.from || other.from > band.to)
            return false;
        band = {std::min(band.from, other.from), std::max(band.to, other.to)};
        return true;
    });
    bands.insert(std::ranges::upper_bound(bands, band.from, {}, &Band::from), band);
}

Vec3 RoomSize::now(Vec3 own) const
{
    constexpr double Least = 0.05; // of what was between the walls
    const Vec3 growth = glm::abs(m_room.placement().scale) / m_scale;
    for (const int axis : {0, 1}) {
        const std::vector<Band> &bands = m_bands[axis];
        double thick = 0;
        for (const Band &band : bands)
            thick += band.to - band.from;
        // With growth 2, length 4000 and two walls of 100, each wall takes 50 here and between is
        // (4000 - 100) / 3800, about 1.026, so both ends stay where they were. Without bands it is
        // 0, which leaves the axis to plain scaling.
        const double length = bands.empty() ? 0 : bands.back().to - bands.front().from,
                     between = length > thick ? (length - thick / growth[axis]) / (length - thick) : 0;
        if (growth[axis] == 1 || between < Least)
            continue;
        // As far as the first wall, and beyond the last one, all keeps its distance.
        double to = bands.front().from, from = to;
        const double place = own[axis];
        const auto go = [&](double until, double share) {
            const double next = std::min(place, until);
            to += std::max(0.0, next - from) * share;
            from = std::max(from, until);
        };
        if (place < from)
            to += (place - from) / growth[axis];
        for (const Band &band : bands) {
            go(band.from, between);
            go(band.to, 1 / growth[axis]);
        }
        go(HUGE_VAL, 1 / growth[axis]);
        own[axis] = to;
    }
    return own;
}

void RoomSize::settle() const
{
    const bool isSized = glm::abs(m_room.placement().scale) != m_scale;
    // Back at the first scale this runs once more, to put the shapes back.
    if (!std::exchange(m_isSized, isSized) && !isSized)
        return;
    for (const auto &[object, isWall, start, box, toRoom] : m_shapes) {
        const Box3 before = transformed(toRoom * placementMatrix(start), box), after{now(before.min), now(before.max)};
        const Vec3 size = before.max - before.min, growth = (after.max - after.min) / size;
        const glm::dmat4 change = placementMatrix({after.min, {}, growth}) * placementMatrix({.position = -before.min});
        // A box without extent along an axis gives 0 / 0 here; such a shape keeps its start.
        const bool changes = isSized && isFinite({growth});
        const Placement to = changes ? carried(start, glm::inverse(toRoom) * change * toRoom) : start;
        object.setPlacement(to);
    }
}
