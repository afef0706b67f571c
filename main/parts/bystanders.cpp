#include "main/parts/bystanders.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/fittings.h"
#include "main/foundation/state.h"
#include "main/parts/company.h"

std::vector<SceneObject> Bystanders::take(const SceneObject &thing)
{
    std::vector<SceneObject> things = thingsOn({&thing, 1}, true);
    things.push_back(thing);
    for (const SceneObject &one : things)
        m_moved.emplace_back(one, whereaboutsOf(one));
    return things;
}

/// Below it may be another storey or the garden. There all keeps in the design where it belongs.
void Bystanders::letFall(const SceneObject &thing)
{
    const size_t first = m_moved.size();
    take(thing);
    letDown({thing});
    for (const auto &[one, start] : std::span(m_moved).subspan(first))
        setWhereabouts(one, {one.placement(), start.home});
}

void Bystanders::lift(const SceneObject &thing, double rise)
{
    const bool comesBack = whereaboutsOf(thing).hasGivenWay();
    for (const SceneObject &one : take(thing))
        if (const Placement home = whereaboutsOf(one).home; comesBack)
            setWhereabouts(one, {home, home});
        else
            one.shift({0, 0, rise});
}

void Bystanders::settle(const std::vector<MovedFloor> &floors)
{
    constexpr double Touch = 2; // what is nearer touches
    for (const auto &[thing, start] : std::exchange(m_moved, {}))
        setWhereabouts(thing, start);
    if (floors.empty())
        return;
    const glm::dmat4 toScene = matrixBetween(asLevel(EditSelection.CurrentParts), 0);
    for (const SceneObject &thing : standingIn(EditSelection.CurrentParts)) {
        const Box3 box = transformed(toScene, standingBox(thing));
        const glm::dvec2 place = (box.min + box.max) / 2.0;
        const bool hasFallen = whereaboutsOf(thing).hasGivenWay();
        for (const auto &[before, now] : floors) {
            const bool wasThere = before.covers(place), isThere = now.covers(place);
            const double rise = now.top - box.min.z;
            if (wasThere && !isThere && std::abs(rise) < Touch)
                letFall(thing);
            else if (!wasThere && isThere && rise > Touch &&
                     (hasFallen || (rise < TerraceHeight && box.max.z > now.top)))
                lift(thing, rise);
            else
                continue;
            break;
        }
    }
}
