/*
 * Finds out which shapes and parts of a building depend on one storey, and moves or stretches them
 * when it rises, sinks or gets higher. The constructor lists the bodies and marks for the foot and
 * the top of each what it goes with: the storey's base, the joint with what lies below, or the top
 * of its walls. From these marks way gets a distance, and place makes a placement of two
 * distances. Both count from the boxes and placements noted at the start, so the object must be
 * made before the change, and follow may then run after each step.
 */
#include "main/parts/storeyheight.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/core/insides.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"
#include "main/parts/footing.h"
#include "main/parts/picking.h"

#include <algorithm>

namespace
{
constexpr double Touch = 2;        // what is nearer touches
constexpr double Near = 20;        // walls stand on the edge of a floor
constexpr double FloorDepth = 400; // walls end below a floor, stairs at its top, and eaves hang below the top of walls
constexpr Vec3 Up(0, 0, 1);

// In the plan, and by more than Near both ways: boxes that have only a strip of 20 in common don't
// overlap.
bool overlap(const Box3 &one, const Box3 &other)
{
    const Vec3 common = glm::min(one.max, other.max) - glm::max(one.min, other.min);
    return common.x > Near && common.y > Near;
}

// Also in the plan. Boxes less than 20 apart still touch, so this holds wherever overlap does.
bool touch(const Box3 &one, const Box3 &other)
{
    const Vec3 gap = glm::max(one.min, other.min) - glm::min(one.max, other.max);
    return gap.x < Near && gap.y < Near;
}

/// With more than the corner of a wall that leads away from there.
bool isUnderneath(const Box3 &object, const Box3 &storey)
{
    constexpr double Corner = 250;
    // A wall 4000 long and 100 thick needs more than 250 in common along its length and more than
    // 33 across it. One that leads away and shares only its last 100 doesn't count.
    const Vec3 common = glm::min(object.max, storey.max) - glm::max(object.min, storey.min);
    const Vec3 least = glm::min((object.max - object.min) / 3.0, Vec3(Corner));
    return common.x > least.x && common.y > least.y;
}

/// In the plan.
bool isWithin(const Vec3 &point, const Box3 &storey)
{
    constexpr double Edge = 150; // walls may stand on the edge of a floor
    const Vec3 outside = glm::max(storey.min - point, point - storey.max);
    return outside.x < Edge && outside.y < Edge;
}

// Taken at the origin of its placement, not at the bottom of its box.
double heightOfBase(const SceneObject &storey) { return storey.toView(storey.placement().position).z; }

/// Upwards or downwards from a point of its foot or top.
std::vector<PickHit> touching(const SceneObject &object, const Vec3 &point, const Vec3 &direction, double play)
{
    // Starts before the point and keeps what is met up to the same distance behind it: for a top
    // at 2500, Up and a play of 2 that is from 2498 to 2502.
    std::vector<PickHit> hits = wholeHouseAlong({point - direction * play, direction}, {&object, 1});
    std::erase_if(hits, [play](const PickHit &hit) { return hit.distance > 2 * play; });
    return hits;
}

/// Ceilings and beams, unlike what closes the gap between two ceilings around the stairs.
bool liesFlat(const SceneObject &object, const Box3 &box)
{
    const Vec3 size = box.max - box.min;
    return size.z < std::min(size.x, size.y) &&
           std::ranges::any_of(
               footPoints(box),
               [&](Vec3 point) {
                   // A flat box may still have a hole in it, so a ray from just above has to meet
                   // the object itself at one of the points.
                   point.z = box.max.z + 1;
                   return std::ranges::any_of(wholeHouseAlong({point, -Up}),
                                              [&](const PickHit &hit) { return isOf(object, hit); });
               });
}

Vec3 middleOf(const Box3 &box) { return (box.min + box.max) / 2.0; }

Box3 around(const Box3 &one, const Box3 &other) { return {glm::min(one.min, other.min), glm::max(one.max, other.max)}; }
} // namespace

std::vector<StoreyHeight> StoreyHeight::of(const std::vector<SceneObject> &moving)
{
    std::vector<StoreyHeight> storeys;
    for (const SceneObject &object : moving)
        if (isStorey(object) && object.part != EditSelection.CurrentParts &&
            isPartWithin(object.part, EditSelection.CurrentParts))
            storeys.push_back(StoreyHeight(object));
    // What stands on a storey that moves, too, goes with that.
    const auto bears = [](const StoreyHeight &lower, const StoreyHeight &storey) {
        // What is marked with Top alone doesn't rise with the lower storey, so a storey marked
        // like that keeps a StoreyHeight of its own.
        return std::ranges::any_of(
            lower.m_above, [&](const Body &above) { return above.object == storey.m_storey && above.foot & Foot; });
    };
    std::vector<StoreyHeight> lowest;
    for (const StoreyHeight &storey : storeys)
        if (std::ranges::none_of(storeys, [&](const StoreyHeight &lower) { return bears(lower, storey); }))
            lowest.push_back(storey);
    return lowest;
}

StoreyHeight::StoreyHeight(const SceneObject &storey)
    : m_storey(storey), m_layers(layersMovingWith(storey.part)), m_base(heightOfBase(storey))
{
    // The steps build on each other: the box is made from the listed bodies, addAbove and addRoof
    // ask which walls are joined or stay, and joinTop needs what those two have put into m_above.
    list(EditSelection.CurrentParts, false);
    m_box = builtBoxOf(storey);
    for (const int layer : m_layers)
        m_box = around(m_box, builtBoxOf(SceneObject::Part(layer)));
    const bool isOnBuilding = standsOnBuilding();
    if (isOnBuilding) {
        std::vector<SceneObject> layers;
        std::ranges::transform(m_layers, std::back_inserter(layers), &SceneObject::Part);
        join(Joint, m_base, m_box, layers);
        letWallsReachDown();
    }
    const bool hasWalls =
        std::ranges::any_of(m_bodies, [](const Body &body) { return body.top & Foot && body.isWall(); });
    hasWalls ? addAbove() : addRoof();
    joinTop();
    // Comes after each join, because bodies marked there are passed over here. If the walls below
    // end at a level of their own, that counts instead of the base.
    if (isOnBuilding)
        keepBelow(Joint, m_level > 0 ? m_level : m_base, m_box);
    std::vector<SceneObject> whole;
    for (const std::vector<Body> *bodies : {&m_above, &m_bodies})
        for (const Body &body : *bodies)
            if (body.takesThings())
                whole.push_back(body.object);
    m_things = Company(whole);
    // A lamp gets the mark of the floor it hangs from and so goes the same way. One within the
    // storey is noted as carried, or it would get the rise twice.
    for (const int with : {int(Foot), int(Top), Foot | Top}) {
        std::vector<SceneObject> floors;
        if (with == Foot)
            floors.push_back(m_storey);
        for (const Body &above : m_above)
            if (above.foot == with && !above.object.isShape())
                floors.push_back(above.object);
        for (const SceneObject &lamp : floors.empty() ? floors : hungBelow(floors))
            m_hung.push_back(
                {lamp, lamp.placement(), lamp.viewBox(), with, with, isPartWithin(lamp.part, m_storey.part)});
    }
}

/// Without furniture: a lamp may hang down into the hall.
Box3 StoreyHeight::builtBoxOf(const SceneObject &object) const
{
    // Works only once m_bodies is filled. A shape, or a part with no shape in that list, falls
    // back on its whole box.
    std::optional<Box3> box;
    for (const Body &body : m_bodies)
        if (!object.isShape() && body.object.isShape() && isPartWithin(body.object.frame(), object.part))
            box = box ? around(*box, body.box) : body.box;
    return box.value_or(object.viewBox());
}

bool StoreyHeight::Body::isWall() const { return object.isShape() && isWallShape(object.model, object.shape); }

/// Not where its foot may stay, too, while the storey goes.
bool StoreyHeight::Body::takesThings() const
{
    // A carried body with both ends on Foot gets its whole way from its parent, just as one
    // without marks that isn't carried has no way at all.
    const int stays = isCarried ? Foot : Nothing;
    return highest == HUGE_VAL && (foot != stays || top != stays || below != Nothing);
}

bool StoreyHeight::isInStorey(int part) const
{
    return std::ranges::any_of(m_layers, [part](int layer) { return isPartWithin(part, layer); });
}

/// Not on the ground. Who has typed a storey very low still finds it on its walls.
bool StoreyHeight::standsOnBuilding() const
{
    // Below HeadRoom a wall has to prove it: for a storey at 1000, a wall under it from 0 to 900
    // will do, as the room is 100 and the wall is higher than 800.
    return m_base >= HeadRoom || (m_base > Near && std::ranges::any_of(m_bodies, [this](const Body &body) {
                                      const double room = m_base - body.box.max.z;
                                      return body.isWall() && !(body.foot & Foot) && -Near < room &&
                                             room < FloorDepth && body.box.max.z - body.box.min.z > 2 * FloorDepth &&
                                             isUnderneath(body.box, m_box);
                                  }));
}

/// The whole building, shape by shape.
void StoreyHeight::list(int part, bool isCarried)
{
    const auto bodyOf = [&](const SceneObject &object) {
        // What lies in a layer that moves with the storey starts with both ends on Foot, all else
        // without a mark; the later steps add to this.
        const int own = isInStorey(object.isShape() ? part : object.part) ? Foot : Nothing;
        return Body{object, object.placement(), object.viewBox(), own, own, isCarried};
    };
    const std::vector<SceneObject> strangers =
        isStorey(SceneObject::Part(part)) ? strangersIn(part) : std::vector<SceneObject>();
    const int model = Qmi_GetPartsModelIndex(part);
    // A wall of several pieces is listed once, by its first piece.
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
        if (const WholeWall wall = wholeWall(part, shape);
            (wall.pieces.empty() || wall.pieces.front() == shape) &&
            std::ranges::count(strangers, SceneObject::Shape(model, shape)) == 0)
            m_bodies.push_back(bodyOf(SceneObject::Shape(model, shape)));
    for (const int child : childrenOf(part)) {
        const SceneObject object = SceneObject::Part(child);
        if (const auto head = headOfStairs(child)) { // the handrail goes on upstairs
            m_bodies.push_back(bodyOf(object));
            m_bodies.back().box.max.z = object.toView(transformed(placementMatrix(object.placement()), *head)).z;
            continue;
        }
        // A layer beside the storey has to be moved by itself, so it goes into m_above. What it
        // contains is listed as carried: it gets the rise through its parent, and place takes that
        // off again.
        const bool goesAlong = !isCarried && isInStorey(child) && !isPartWithin(m_storey.part, child);
        if (goesAlong)
            m_above.push_back(bodyOf(object));
        if (!isFitting(child) && !isThing(object))
            list(child, isCarried || goesAlong || child == m_storey.part);
    }
}

/// Finds what reaches up to this height or to these, which go along, and then to the ceilings among that.
void StoreyHeight::join(With with, double height, const Box3 &around, std::vector<SceneObject> above)
{
    // Up to 20 below the height is near enough. Down to FloorDepth below it, a wall of the storey
    // must stand on this top, or the top must touch one of the objects above.
    const auto reachesUp = [&](const Body &body) {
        const double top = body.box.max.z;
        const auto standsThere = [top](const Body &wall) {
            return wall.top & Foot && wall.isWall() && std::abs(wall.box.min.z - top) < Touch;
        };
        const auto touches = [&](Vec3 point) {
            point.z = top;
            return std::ranges::any_of(touching(body.object, point, Up, Touch), [&](const PickHit &hit) {
                return std::ranges::any_of(above, [&](const SceneObject &object) { return isOf(object, hit); });
            });
        };
        return top > height - Near ||
               (top > height - FloorDepth &&
                (std::ranges::any_of(m_bodies, standsThere) || std::ranges::any_of(footPoints(body.box), touches)));
    };
    // What begins at the height itself belongs to what is above it, and joins only if it lies
    // flat. At the joint a body must also have been staying so far.
    const auto mayJoin = [&](const Body &body) {
        const bool isLadder =
            !body.object.isShape() && !isStairs(body.object.part) && body.box.max.z - body.box.min.z < HeadRoom;
        return !(body.top & with) && (with == Top || body.stays()) && !isLadder &&
               body.box.max.z < height + FloorDepth && isUnderneath(body.box, around) &&
               (body.box.min.z < height - Near || liesFlat(body.object, body.box));
    };
    // Each round goes one layer further down: what joins as a whole, such as a ceiling, is what
    // the bodies of the next round may touch. It ends because a body put into above keeps its
    // mark, and mayJoin then refuses it.
    do {
        std::vector<Body *> found;
        for (Body &body : m_bodies)
            if (mayJoin(body) && reachesUp(body))
                found.push_back(&body);
        // All are marked before the first is judged, as isHeldBelow and bearsOthers also look at
        // the state of other bodies.
        for (Body *body : found)
            body->top |= with;
        above.clear();
        // What is held below keeps its foot and will be stretched. What hangs is let go if its
        // middle lies outside the area, and otherwise moves as a whole.
        for (Body *body : found)
            if (isHeldBelow(*body))
                continue;
            else if (!isWithin(middleOf(body->box), around))
                body->top &= ~with;
            else {
                body->foot |= with;
                above.push_back(body->object);
            }
        // Stretched, such a body would grow into what stays on top of it, so its mark is taken
        // back.
        for (Body *body : found)
            if (!(body->foot & with) && bearsOthers(*body))
                body->top &= ~with;
    } while (!above.empty());
}

/// The solid body of a whole building would carry its other roofs and all its floors along.
bool StoreyHeight::bearsOthers(const Body &body) const
{
    // On a top at 2500 this finds what begins between 2480 and 2520 and has its middle over the
    // body.
    return std::ranges::any_of(m_bodies, [&](const Body &other) {
        return other.stays() && std::abs(other.box.min.z - body.box.max.z) < Near && overlap(other.box, body.box) &&
               isWithin(middleOf(other.box), body.box) && !isThing(other.object); // not the next room's ceiling
    });
}

/// What ends below this height gives way when that comes down on it.
void StoreyHeight::keepBelow(With with, double height, const Box3 &around)
{
    for (Body &body : m_bodies) {
        // Room is what can be used up before the body has to give way. With 300 of it and a storey
        // that comes down by 500, place lowers the top by 200.
        const double room = height - body.box.max.z;
        if (body.top & with || (with == Joint && !body.stays()) || room < Near || room > HeadRoom ||
            !isUnderneath(body.box, around) || bearsOthers(body))
            continue;
        // What hangs will go down foot and top alike; what is held below only gets shorter.
        body.isHung = !isHeldBelow(body);
        if (body.isHung && !isWithin(middleOf(body.box), around))
            continue;
        body.below = with;
        body.room = room;
    }
}

/// What is as high as a person stands on the floor.
bool StoreyHeight::isHeldBelow(const Body &body) const
{
    const Box3 &box = body.box;
    if (!body.object.isShape() || box.max.z - box.min.z >= HeadRoom)
        return true;
    if (liesFlat(body.object, box))
        return false;
    const auto isOnSomething = [&](const Vec3 &foot) {
        return std::ranges::any_of(touching(body.object, foot, -Up, Near),
                                   [](const PickHit &hit) { return RX_SELECT::IsOfBuilding(hit) || fittingOf(hit); });
    };
    const auto endsThere = [&](const Body &ceiling) {
        return ceiling.stays() && std::abs(ceiling.box.min.z - box.min.z) < Near && touch(ceiling.box, box) &&
               liesFlat(ceiling.object, ceiling.box);
    };
    // One foot point with something under it isn't enough. A neighbouring ceiling that stays and
    // ends at the same height holds it as well, as around the stairs.
    return std::ranges::count_if(footPoints(box), isOnSomething) > 1 || std::ranges::any_of(m_bodies, endsThere);
}

/// Where a lower roof begins, the storey's corner stands on a wall that stays with that roof: there the storey's wall
/// reaches down to it. One beside the roof does so when it would leave the roof's top.
void StoreyHeight::letWallsReachDown()
{
    std::vector<Box3> bearing;
    // Collects the shapes that will be stretched up to the storey. The highest of their tops,
    // unless it is above the base, becomes m_level, which the loop over the walls needs complete.
    for (const Body &body : m_bodies)
        if (body.object.isShape() && body.top == Joint && body.foot == Nothing) {
            bearing.push_back(body.box);
            if (body.box.max.z < m_base + Near)
                m_level = std::max(m_level, body.box.max.z);
        }
    for (Body &wall : m_bodies) {
        const Box3 &box = wall.box;
        if (!(wall.top & Foot) || !wall.isWall() || box.min.z > m_level + Near)
            continue;
        const Box3 own = wall.object.ownBox();
        const auto isBorneAt = [&](double share) {
            const Vec3 point = wall.object.toView(
                transformed(placementMatrix(wall.start), {glm::mix(own.min.x, own.max.x, share), 0, 0}));
            return std::ranges::any_of(bearing, [&](const Box3 &other) { return touch(other, {point, point}); });
        };
        // Half the thickness as a share of the length: with scales of 4000 and 100 it is 0.0125.
        // So the wall is tested just inside both ends and in the middle, and is left alone if it
        // is borne at all three.
        const double corner = std::min(0.5, std::abs(wall.start.scale.y / wall.start.scale.x) / 2);
        if (isBorneAt(corner) && isBorneAt(0.5) && isBorneAt(1 - corner))
            continue;
        // Of what lies under the wall the lowest top counts. Only if there is nothing under it
        // does the highest top beside it count. A top below the wall's foot is taken as the foot.
        double under = HUGE_VAL, beside = 0;
        for (const Body &other : m_bodies)
            if (other.stays() && touch(other.box, box) && other.box.min.z < box.min.z + Near &&
                other.box.max.z > box.min.z - Near) {
                const double top = std::max(other.box.max.z, box.min.z);
                overlap(other.box, box) ? under = std::min(under, top) : beside = std::max(beside, top);
            }
        if (under < HUGE_VAL || beside > 0)
            wall.highest = under < HUGE_VAL ? under : beside;
    }
}

/// What else the building consists of on this level, from below.
std::vector<StoreyHeight::Body> StoreyHeight::others() const
{
    std::vector<Body> holders;
    const auto add = [&](const SceneObject &object) {
        if (!isThing(object))
            holders.push_back({object, object.placement(), builtBoxOf(object), Foot | Top, Foot | Top});
    };
    const std::function<void(int)> addFrom = [&](int part) {
        const int model = Qmi_GetPartsModelIndex(part);
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
            add(SceneObject::Shape(model, shape));
        // A part that contains the storey is opened and its contents are taken one by one; another
        // part is taken whole, and what moves with the storey is left out.
        for (const int child : childrenOf(part))
            if (!isInStorey(child))
                isPartWithin(m_storey.part, child) ? addFrom(child) : add(SceneObject::Part(child));
    };
    addFrom(EditSelection.CurrentParts);
    // The order matters to addAbove, where the walls of a lower holder must be known before a
    // higher one is tested.
    std::ranges::sort(holders, {}, [](const Body &holder) { return holder.box.min.z; });
    return holders;
}

/// A loft may be a floor alone. Then the roof over it rests on the walls below, as the loft does, and goes along with
/// them and with all others that reach up to it.
void StoreyHeight::addRoof()
{
    // A copy, since m_box grows with each roof that is found, while every roof is measured against
    // the loft alone.
    const Box3 loft = m_box;
    for (const Body &roof : others()) {
        const auto bears = [&](const Body &wall) { // the loft may lie between the walls
            const bool holdsLoft =
                wall.top == Joint || (touch(wall.box, loft) && std::abs(wall.box.max.z - m_base) < Near);
            return holdsLoft && wall.isWall() && overlap(wall.box, roof.box) &&
                   std::abs(wall.box.max.z - roof.box.min.z) < FloorDepth;
        };
        // A part with walls of HeadRoom or more isn't taken for a roof.
        const auto hasRooms = [&](const Body &wall) {
            return wall.isWall() && !roof.object.isShape() && isPartWithin(wall.object.frame(), roof.object.part) &&
                   wall.box.max.z - wall.box.min.z >= HeadRoom;
        };
        if (roof.box.max.z < loft.max.z + Near || !isWithin(middleOf(loft), roof.box) ||
            std::ranges::none_of(m_bodies, bears) || std::ranges::any_of(m_bodies, hasRooms))
            continue;
        m_above.push_back(roof);
        // Must come before join, which would otherwise mark the roof's own shapes, and they would
        // move once more within it.
        leaveTo({roof.object});
        join(Joint, m_base, roof.box, {roof.object});
        m_box = around(m_box, roof.box);
    }
}

/// Further storeys and roofs. A loft stands between the walls and a roof on them. But the roof over a loft rests on
/// walls that pass by the loft, and goes up only to make room for higher ones.
void StoreyHeight::addAbove()
{
    std::vector<Body> holders = others();
    std::erase_if(holders, [this](const Body &holder) {
        return holder.box.min.z < m_box.min.z || !isWithin(middleOf(holder.box), m_box);
    });
    std::vector<Box3> walls;
    for (const Body &body : m_bodies)
        if (body.top & Foot && body.isWall())
            walls.push_back(body.box);
    const auto heightOfWall = [](const Box3 &wall) { return wall.max.z - wall.min.z; };
    // With walls of 2500 and 300 the limit is 1250, and the lower one doesn't count as bearing.
    const double highest = walls.empty() ? 0 : heightOfWall(std::ranges::max(walls, {}, heightOfWall));
    std::erase_if(walls, [&](const Box3 &wall) { return heightOfWall(wall) < highest / 2; }); // steps and edges
    for (Body &holder : holders) {
        const Box3 &box = holder.box;
        // On a wall from 2500 to 5000 the holder has to begin above 3750 and below 5400, so eaves
        // may hang down past the top.
        const auto bears = [&](const Box3 &wall) {
            return overlap(wall, box) && box.min.z > middleOf(wall).z && box.min.z < wall.max.z + FloorDepth;
        };
        const auto passesBy = [&](const Body &wall) {
            return wall.stays() && overlap(wall.box, box) &&
                   isWithin(middleOf(wall.box), box) && // not of the next house
                   wall.box.max.z - wall.box.min.z >= HeadRoom && wall.box.min.z < m_base - Near &&
                   std::abs(wall.box.max.z - box.min.z) < FloorDepth;
        };
        if (std::ranges::none_of(walls, bears))
            continue;
        // Top alone lets it stay when the storey rises and move only when the storey grows.
        // Otherwise its walls join the list, so that the next storey can be found on them.
        if (std::ranges::any_of(m_bodies, passesBy))
            holder.foot = holder.top = Top;
        else if (!holder.object.isShape())
            for (const WholeWall &wall : wallsWithin(holder.object.part))
                walls.push_back(SceneObject::Shape(wall.model, wall.pieces.front()).viewBox());
        m_above.push_back(holder);
    }
}

/// What these consist of goes with them.
void StoreyHeight::leaveTo(const std::vector<SceneObject> &above)
{
    std::erase_if(m_bodies, [&](const Body &body) {
        return std::ranges::any_of(above, [&](const SceneObject &object) {
            return object == body.object || (!object.isShape() && isPartWithin(body.object.frame(), object.part));
        });
    });
}

/// Its own walls, and what else reaches up to what is above them.
void StoreyHeight::joinTop()
{
    double top = 0, longest = 0;
    for (const Body &body : m_bodies)
        if (body.top & Foot && body.isWall())
            top = std::max(top, body.box.max.z);
    // Without walls of its own the storey has no top to join anything to, and m_height keeps its
    // value.
    if (top == 0)
        return;
    // Of the walls that reach the top within 20, the longest gives the height of the storey.
    // Length is x plus y of the box, so a wall of 4000 by 100 counts as 4100.
    for (const Body &body : m_bodies)
        if (const Vec3 size = body.box.max - body.box.min;
            body.top & Foot && body.isWall() && body.box.max.z > top - Near && size.x + size.y > longest) {
            longest = size.x + size.y;
            m_height = body.box.max.z - std::max(body.box.min.z, m_level); // it may reach down beside a lower roof
        }
    Box3 around = m_box;
    std::vector<SceneObject> above;
    for (const Body &body : m_above)
        if (body.top & Top) {
            around = ::around(around, body.box);
            above.push_back(body.object);
        }
    leaveTo(above);
    // Such a roof keeps its shape and goes with rise and growth together. Being added to above, it
    // can also be touched by what reaches up to it.
    for (Body &body : m_bodies) // a roof that was drawn in the storey
        if (body.top & Foot && body.box.max.z > top + Near && body.box.min.z > top - FloorDepth) {
            body.foot = body.top = Foot | Top;
            above.push_back(body.object);
        }
    join(Top, top, around, above);
    keepBelow(Top, top, around);
}

double StoreyHeight::way(int with) const
{
    // With a rise of 300 and a growth of 200, Foot gives 300, Top 200 and both together 500. Joint
    // follows the rise only as long as that is less than HeadRoom; after a longer way what is
    // below gets its old height back.
    return (with & Foot || (with & Joint && std::abs(m_rise) < HeadRoom) ? m_rise : 0) + (with & Top ? m_growth : 0);
}

void StoreyHeight::place(const Body &body) const
{
    const double height = body.box.max.z - body.box.min.z, carried = body.isCarried ? m_rise : 0;
    // These are distances from the noted box. The rise that a carried body gets from its parent is
    // taken off, and down stays 0 until the room below is used up.
    const double down = std::min(0.0, way(body.below) + body.room), top = way(body.top) - carried + down;
    double foot = way(body.foot) - carried + (body.isHung ? down : 0);
    // The foot goes with the level but not above highest: with a level of 2500 and highest at
    // 2600, a rise of 50 puts it at 2550, and one of 300 leaves it at 2600.
    if (body.highest < HUGE_VAL && std::abs(m_rise) < HeadRoom)
        foot = std::min(m_level + m_rise, body.highest) - body.box.min.z - carried;
    // If less than 20 of its height would remain, the body keeps its size and moves with its top.
    // This also keeps the scale from reaching 0 or turning negative.
    if (height + top - foot < Near) // no room is left for it
        foot = top;
    Placement to = body.object.placement(); // somebody else may move it over the plan
    // Distances are measured in the view, but a placement counts in its parent's units; unit
    // converts between them.
    const double unit = body.object.toView(Up).z - body.object.toView({}).z,
                 grown = top == foot ? 0 : (top - foot) / height;
    to.scale.z = body.start.scale.z * (1 + grown);
    // Scaling works from the origin, so the last term brings the foot back. With an own box from
    // -0.5 and a scale that goes from 2500 to 3000, the position rises by 250 and the foot stays.
    to.position.z =
        body.start.position.z + foot / unit - body.object.ownBox().min.z * (to.scale.z - body.start.scale.z);
    if (to != body.object.placement())
        body.object.setPlacement(to);
}

void StoreyHeight::follow() const
{
    // Rounded so that what arithmetic leaves over isn't taken for a rise by the comparison with 0.
    m_rise = std::round((heightOfBase(m_storey) - m_base) * 1e6) / 1e6;
    const bool isChanged = m_rise != 0 || m_growth != 0;
    // When rise and growth are back at 0, one more pass returns everything to its first height.
    if (!std::exchange(m_isChanged, isChanged) && !isChanged)
        return;
    for (const std::vector<Body> *bodies : {&m_above, &m_bodies, &m_hung})
        for (const Body &body : *bodies)
            place(body);
    // Comes last, when what the things belong to has its new place.
    m_things.follow();
}

void StoreyHeight::letDown() const
{
    const Body *next = nullptr;
    // The lowest of the storeys that go with both rise and growth is the one to come down.
    for (const Body &body : m_above)
        if (body.foot == (Foot | Top) && isStorey(body.object) &&
            (!next || heightOfBase(body.object) < heightOfBase(next->object)))
            next = &body;
    if (!next)
        return;
    const auto goesOrFalls = [this](int part) {
        return isPartWithin(part, m_storey.part) || std::ranges::any_of(m_above, [part](const Body &body) {
                   return !body.object.isShape() && isPartWithin(part, body.object.part);
               });
    };
    // A wall that neither belongs to this storey nor goes along with it may still reach up to the
    // next one. Then that is held there, and nothing comes down.
    for (const WholeWall &wall : wallsWithin(EditSelection.CurrentParts)) {
        const Box3 box = SceneObject::Shape(wall.model, wall.pieces.front()).viewBox();
        if (!goesOrFalls(wall.part) && overlap(box, next->box) && std::abs(box.max.z - next->box.min.z) < FloorDepth)
            return;
    }
    // Brings the next base to where this one was: from 5000 to 2500 the rise is -2500. It must be
    // set first, as place reads it through way.
    m_rise = m_base - heightOfBase(next->object);
    for (const Body &body : m_above)
        if (body.foot == (Foot | Top))
            place(body);
    m_things.follow();
}
