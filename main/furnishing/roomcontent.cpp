/*
 * Carries the things of a ready room over into the one that replaces it. The constructor has to
 * run while the old room still stands, because it records that room's rectangle, what each thing
 * rests on and which way its wall lies. moveInto then shifts each thing to fit the new walls, or
 * moves it out to the wall on the same side.
 */
#include "main/furnishing/roomcontent.h"

#include "engine/placement.h"
#include "main/core/fittings.h"
#include "main/parts/company.h"
#include "main/parts/footing.h"

#include <algorithm>

namespace Furnishing
{
namespace
{
constexpr double WallThickness = 120; // of ready rooms

PlanBox planBoxOf(const SceneObject &object, const Box3 &own)
{
    const glm::dmat4 matrix = placementMatrix(object.placement());
    const Vec3 middle = (own.min + own.max) / 2.0, half = own.max - middle;
    const auto at = [&](const Vec3 &point) { return glm::dvec2(object.toView(transformed(matrix, point))); };
    // Differences of two transformed points hold the turn and scale of the object, but not its
    // place.
    return {at(middle), at(middle + Vec3(half.x, 0, 0)) - at(middle), at(middle + Vec3(0, half.y, 0)) - at(middle)};
}

/// How far something goes along this direction to be between the walls; in a room that is too small to its middle.
double wayInto(const PlanBox &room, const PlanBox &thing, const glm::dvec2 &along)
{
    const double ahead = room.reach(along) - WallThickness - thing.reach(along),
                 back = room.reach(-along) - WallThickness - thing.reach(-along);
    // With walls at 2000 on either side, a thing reaching from 1400 to 2200 has -320 ahead and
    // 3280 back, so it goes back by 320. A negative sum would give clamp its limits in the wrong
    // order, hence the other case.
    return ahead + back < 0 ? (ahead - back) / 2 : std::clamp(0.0, -back, ahead);
}
} // namespace

RoomContent::RoomContent(const SceneObject &room, const std::vector<SceneObject> &things)
    : m_room(planBoxOf(room, bodyOf(room)))
{
    for (const SceneObject &thing : things) {
        const Hold hold = holdOf(thing);
        const auto isOfRoom = [&room](const PickHit &hit) { return isOf(room, hit); };
        if (thing.isShape() || std::ranges::none_of(hold.by, isOfRoom))
            continue;
        // There is a first one: with nothing holding the thing, none_of is true and the loop has
        // gone on.
        const PickHit &by = hold.by[0];
        m_things.push_back({thing, restOf(thing, hold, {}), -glm::dvec2(by.normal), fittingOf(by).has_value()});
    }
}

void RoomContent::moveInto(const SceneObject &room) const
{
    const PlanBox walls = planBoxOf(room, bodyOf(room));
    std::vector<PlanBox> openings;
    for (const int fitting : fittingsIn(room))
        openings.push_back(planBoxOf(SceneObject::Part(fitting), SceneObject::Part(fitting).ownBox()));
    const glm::dvec2 sides[] = {glm::normalize(walls.x), glm::normalize(walls.y)};
    for (const auto &[thing, rest, toWall, isBeforeOpening] : m_things) {
        // Made before the thing moves, so that follow() at the end can tell how far the company
        // has to go.
        const Company company({&thing, 1});
        const auto boxNow = [&thing] { return planBoxOf(thing, thing.ownBox()); };
        const auto shift = [&thing](const glm::dvec2 &way) { thing.shift(Vec3(way, 0)); };
        if (rest.on != Rest::Wall) {
            // The box is taken anew for each side, as the first shift has already moved the thing.
            for (const glm::dvec2 &side : sides)
                shift(side * wayInto(walls, boxNow(), side));
            thing.shift({0, 0, liftTo(rest, standingBox(thing), {&thing, 1})});
            if (rest.on != Rest::Ceiling)
                standBeforeWalls(thing, boxNow().middle);
        } else {
            const glm::dvec2 out = glm::normalize(toWall), along(-out.y, out.x);
            // Keeps the distance from the wall: if the old room reached 2000 this way and the new
            // one 2500, the thing goes 500 outwards.
            shift(out * (walls.reach(out) - m_room.reach(out)));
            const auto isOnWall = [&](const PlanBox &opening) {
                return std::abs(walls.reach(out) - glm::dot(opening.middle, out)) < 2 * WallThickness;
            };
            const auto wayTo = [&](const PlanBox &opening) {
                return glm::dot(opening.middle - boxNow().middle, along);
            };
            const auto nearest = std::ranges::min_element(openings, {}, [&](const PlanBox &opening) {
                // Openings in other walls come last, but min_element still returns one when there
                // are no others, so isOnWall is asked again below.
                return isOnWall(opening) ? std::abs(wayTo(opening)) : HUGE_VAL;
            });
            if (isBeforeOpening && nearest != openings.end() && isOnWall(*nearest)) {
                shift(along * wayTo(*nearest));
                openings.erase(nearest); // the next curtain hangs beside it
            }
            shift(along * wayInto(walls, boxNow(), along));
            hangOnNearestWall(thing);
        }
        company.follow();
    }
}
} // namespace Furnishing
