#include "main/parts/footing.h"

#include "main/core/outofwalls.h"

#include <algorithm>

Footing::Footing(std::span<const SceneObject> moving) : m_objects(moving.begin(), moving.end())
{
    for (const SceneObject &object : moving) {
        const Hold hold = holdOf(object);
        const bool isPlant = hold.kind == Hold::Standing && standsOnRoot(object);
        Start start{isPlant ? footprintOf(object) : standingBox(object), restOf(object, hold, moving),
                    hasInside(object) && !isStorey(object)};
        const auto bearer = std::ranges::find_if(moving, [&](const SceneObject &other) {
            return std::ranges::any_of(hold.by, [&](const PickHit &hit) { return isOf(other, hit); });
        });
        if (hold.kind == Hold::Standing && bearer != moving.end() && bearer->viewBox().min.z < start.box.min.z)
            start.bearer = int(bearer - moving.begin());
        m_starts.push_back(start);
    }
}

double Footing::lift(size_t object, const Vec3 &way) const
{
    const auto &[start, rest, isRoom, bearer] = m_starts[object];
    return bearer >= 0 ? lift(bearer, way)
           : isRoom    ? stepOf(start, way)
                       : liftTo(rest, {start.min + way, start.max + way}, m_objects);
}

double Footing::stepOf(const Box3 &room, const Vec3 &way) const
{
    const auto floorAt = [this](const Vec3 &foot) {
        return spaceBelow(foot + Vec3(0, 0, StepHeight), m_objects).floor;
    };
    const Vec3 foot = footPoints(room)[0];
    const double step = std::round((floorAt(foot + way) - floorAt(foot)) * 100) / 100;
    return std::abs(step) < StepHeight ? step : 0;
}

std::vector<double> Footing::rises() const
{
    std::vector<double> rises;
    for (size_t i = 0; i < m_objects.size(); ++i)
        rises.push_back(standingBox(m_objects[i]).min.z - m_starts[i].box.min.z);
    return rises;
}

void standBeforeWalls(const SceneObject &thing, const glm::dvec2 &side)
{
    constexpr int Storeys = 3; // down which it may come beside the house, and into walls there
    for (int i = 0; i < Storeys; ++i) {
        const Vec3 way = wayOutOfWalls(thing, side);
        if (way == Vec3(0))
            return;
        const Footing footing({&thing, 1});
        thing.shift(way + Vec3(0, 0, footing.lift(0, way)));
    }
}
