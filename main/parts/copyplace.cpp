#include "main/parts/copyplace.h"

#include "engine/engineaside.h"
#include "main/core/holding.h"
#include "main/core/house.h"
#include "main/core/outofwalls.h"
#include "main/core/partqueries.h"

#include <algorithm>
#include <functional>

using glm::dvec2;

namespace
{
Vec3 middleOf(const SceneObject &thing)
{
    const Box3 box = thing.viewBox();
    return (box.min + box.max) / 2.0;
}

Vec3 sizeOf(const SceneObject &thing)
{
    const Box3 box = thing.viewBox();
    return box.max - box.min;
}

/// At the height of the thing, and not those below its floor.
WallSection wallsBeside(const SceneObject &thing, double reach)
{
    constexpr double Skirting = 100, Thin = 10;
    const Box3 box = thing.viewBox();
    const double foot = std::min(box.min.z + Skirting, middleOf(thing).z), top = std::max(box.max.z, foot + Thin);
    return WallSection({Vec3(dvec2(box.min) - reach, foot), Vec3(dvec2(box.max) + reach, top)}, {&thing, 1});
}

/// In its own sizes, from the nearest of its kind: 1 stands beside it.
class Neighbours
{
public:
    explicit Neighbours(const SceneObject &thing) : m_size(glm::max(sizeOf(thing), Vec3(1))), m_places{middleOf(thing)}
    {
        for (const int part : thing.isShape() ? std::vector<int>() : childrenOf(thing.frame()))
            if (const SceneObject other = SceneObject::Part(part); other.name() == thing.name())
                m_places.push_back(middleOf(other));
    }
    double distanceTo(const Vec3 &place) const
    {
        double nearest = HUGE_VAL;
        for (const Vec3 &other : m_places) {
            const Vec3 way = glm::abs(place - other) / m_size;
            nearest = std::min(nearest, std::max({way.x, way.y, way.z}));
        }
        return nearest;
    }

private:
    Vec3 m_size;
    std::vector<Vec3> m_places;
};

/// In sizes of the thing, to the right and in front first.
constexpr std::array<dvec2, 8> Around{{{1, -1}, {-1, -1}, {1, 1}, {-1, 1}, {1, 0}, {-1, 0}, {0, -1}, {0, 1}}};

/// Almost in the same place, and still in its room or on its roof. Nobody would see a copy on another one.
CopyWay onto(const SceneObject &thing, const std::function<bool(const Vec3 &way)> &isThere)
{
    constexpr double Aside = 0.1, Seen = 0.9 * Aside;
    std::vector<Vec3> ways;
    for (const dvec2 &side : Around)
        ways.emplace_back(side * dvec2(sizeOf(thing)) * Aside, 0);
    const Vec3 first = ways[0];
    std::erase_if(ways, std::not_fn(isThere));
    const auto isSeen = [&, neighbours = Neighbours(thing), middle = middleOf(thing)](const Vec3 &way) {
        return neighbours.distanceTo(middle + way) > Seen;
    };
    const auto way = std::ranges::find_if(ways, isSeen);
    return {way != ways.end() ? *way : ways.empty() ? first : ways[0], false};
}

CopyWay wayOverRoof(const SceneObject &panel, const Vec3 &step)
{
    constexpr double Farthest = 6000;
    if (liesWhole(panel, step, {}))
        return {step};
    if (const auto way = wayOnRoof(panel, Farthest, {}))
        return {*way};
    std::vector<SceneObject> panels;
    for (const int part : childrenOf(panel.frame()))
        if (const SceneObject other = SceneObject::Part(part); isForRoofs(other))
            panels.push_back(other);
    return onto(panel, [&](const Vec3 &way) { return liesWhole(panel, way, panels); });
}

/// Along its wall for what hangs there.
std::vector<Vec3> waysBeside(const SceneObject &thing, bool hangs)
{
    constexpr int Farthest = 3; // past other copies
    const std::array<Vec3, 8> corners = thing.corners();
    const dvec2 size(sizeOf(thing)), width(corners[1] - corners[0]), right = width.x < width.y ? -width : width;
    std::vector<dvec2> steps(Around.begin(), Around.end());
    for (dvec2 &step : steps)
        step *= size;
    if (hangs)
        steps = {right, -right};
    std::vector<Vec3> ways;
    for (int times = 1; times <= Farthest; ++times)
        for (const dvec2 &step : steps)
            ways.emplace_back(step * double(times), 0);
    return ways;
}
} // namespace

CopyWay wayToCopy(const SceneObject &thing, const Vec3 &step, bool isRepeated)
{
    constexpr double Beside = 0.99, Least = 0.1;
    if (isForRoofs(thing))
        return liesOnSurface(thing) ? wayOverRoof(thing, step) : CopyWay{step};
    const Vec3 middle = middleOf(thing);
    const bool hangs = holdOf(thing).kind == Hold::OnWall;
    std::vector<Vec3> ways = waysBeside(thing, hangs);
    if (isRepeated || !hangs)
        ways.insert(ways.begin(), step);
    const double reach = glm::length(ways.back()) + glm::length(step) + glm::length(sizeOf(thing));
    const WallSection walls = wallsBeside(thing, reach);
    dvec2 side(middle);
    if (const auto face = walls.isInWall(side) ? walls.faceNear(side, reach) : std::nullopt)
        side = face->point + face->out; // a curtain hangs in the niche of its window
    if (isRepeated && !walls.isFree(side - dvec2(step), side))
        return {step};

    const auto floorAt = [&](const dvec2 &place) { return spaceAt(Vec3(place, middle.z), {&thing, 1}).floor; };
    const auto isInRoom = [&, floor = floorAt(side)](const dvec2 &place) {
        return !walls.isInWall(place) && walls.isFree(side, place) && std::abs(floorAt(place) - floor) < StepHeight;
    };
    const Neighbours neighbours(thing);
    const StandingRoom room(thing, side, reach);
    std::optional<Vec3> best;
    double most = Least;
    const EngineAside onTrial;
    const Placement start = thing.placement();
    for (auto way = ways.begin(); way != ways.end() && most < Beside; ++way) {
        thing.setPlacement(start);
        thing.shift(*way);
        const std::optional<dvec2> further = room.wayTo(thing);
        if (!further || !isInRoom(dvec2(middle + *way) + *further))
            continue;
        const Vec3 there = *way + Vec3(*further, 0);
        thing.shift(Vec3(*further, 0));
        if (hangs && holdOf(thing).kind != Hold::OnWall)
            continue;
        if (isRepeated && there == step)
            return {step};
        if (const double distance = neighbours.distanceTo(middle + there); distance > most) {
            most = distance;
            best = there;
        }
    }
    thing.setPlacement(start);
    return best ? CopyWay{*best} : onto(thing, [&](const Vec3 &way) { return isInRoom(dvec2(middle + way)); });
}
