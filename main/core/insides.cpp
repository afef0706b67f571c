/*
 * Finds the room, storey or house whose inside holds a thing, by testing one point of the thing
 * against candidate pieces. pieceAround follows a standing thing down to what bears it, picks the
 * point, then tries in turn the pieces of its holder, of the floor below and of the walls around,
 * and falls back on the piece nearest in the tree. strangersIn relies on that answer for parts,
 * and on heights alone for shapes. Depths are measured in each piece's own coordinates.
 */
#include "main/core/insides.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/partqueries.h"
#include "main/foundation/state.h"

#include <algorithm>

namespace
{
// A negative part comes out as 0 as well, so who must tell "no part" from the level itself has to
// test the part, as deepestOf does.
int innermostPiece(int part)
{
    while (part > 0 && !hasInside(SceneObject::Part(part)))
        part = Qmi_GetParentPartsIndex(part);
    return std::max(part, 0);
}

/// Around the walls that were drawn one by one.
Box3 boxOfLooseWalls()
{
    // Starts inside out, so that the first wall sets both corners. Without a wall it stays so, and
    // any depth measured in it is negative.
    Box3 all{Vec3(HUGE_VAL), Vec3(-HUGE_VAL)};
    const int model = Qmi_GetPartsModelIndex(0);
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
        if (isWallShape(model, shape)) {
            const Box3 box = SceneObject::Shape(model, shape).viewBox();
            all = {glm::min(all.min, box.min), glm::max(all.max, box.max)};
        }
    return all;
}

/// From its walls and its foot, in its own coordinates; negative outside. Some walls of a storey may reach down to a
/// lower roof.
struct Depth {
    double inPlan, overFoot;
    bool isInside() const { return inPlan > 0 && overFoot > 0; }
};
Depth depthIn(int piece, Vec3 place)
{
    // The place comes in the coordinates of the level being edited; in the piece's own ones the
    // box can be compared axis by axis, even for a turned house.
    Qmi_TransferPoints({&place, 1}, asLevel(EditSelection.CurrentParts), piece);
    const Box3 box = piece > 0 ? bodyOf(SceneObject::Part(piece)) : boxOfLooseWalls();
    const Vec3 depth = glm::min(place - box.min, box.max - place);
    // With a wall that reaches down to -600, a place at -100 is still outside its storey: it
    // counts as -100 over the foot, not as 500 inside the box.
    const double foot = isStorey(SceneObject::Part(piece)) ? 0 : box.min.z;
    return {std::min(depth.x, depth.y), std::min(place.z - foot, box.max.z - place.z)};
}

// Up from one part to the first ancestor that holds the other, then up from the other to the same
// ancestor: a part and its parent are 1 apart, two siblings 2.
int wayInTree(int from, int to)
{
    int steps = 0;
    for (; !isPartWithin(to, from); from = Qmi_GetParentPartsIndex(from))
        ++steps;
    for (; to != from; to = Qmi_GetParentPartsIndex(to))
        ++steps;
    return steps;
}

/// Houses may stand in the same place.
PickHit nearestInTree(const std::vector<PickHit> &hits, const SceneObject &thing)
{
    // The list must not be empty. Of hits that are equally near the first wins.
    return std::ranges::min(hits, {}, [&](const PickHit &hit) { return wayInTree(thing.frame(), hit.part); });
}

std::vector<int> partsOf(const std::vector<PickHit> &hits)
{
    std::vector<int> parts;
    std::ranges::transform(hits, std::back_inserter(parts), &PickHit::part);
    return parts;
}

std::vector<PickHit> floorBelow(const Vec3 &place, const SceneObject &thing)
{
    constexpr double Touch = 2; // what is nearer touches
    const double floor = spaceAt(place, {&thing, 1}).floor;
    std::vector<PickHit> hits = wholeHouseAlong({place, {0, 0, -1}}, {&thing, 1});
    // With the floor at 2700 a hit at 2699 stays and one at 2400 goes.
    std::erase_if(hits, [floor](const PickHit &hit) { return std::abs(hit.point.z - floor) > Touch; });
    return hits;
}

/// What stands on furniture is where that is.
SceneObject lowestOf(SceneObject thing, Hold &hold)
{
    constexpr int Most = 5;
    // The limit also ends the search if things should seem to bear each other in a ring. The hold
    // changes along with the thing, so the caller ends up with that of the lowest one.
    for (int i = 0; i < Most && hold.kind == Hold::Standing && !hold.by.empty(); ++i) {
        const SceneObject bearer = objectOf(nearestInTree(hold.by, thing));
        if (bearer.isShape() || !isThing(bearer))
            break;
        thing = bearer;
        hold = holdOf(thing);
    }
    return thing;
}

/// Where it is, although it may be higher than its room.
Vec3 placeOf(const SceneObject &thing, Hold::Kind kind)
{
    constexpr double Breast = 1000, BelowCeiling = 50;
    const Box3 box = standingBox(thing);
    // The middle serves only for what is on a wall. What stands is tested 1000 above its foot,
    // however high it is, the rest 50 below its top.
    Vec3 place = (box.min + box.max) / 2.0;
    if (kind == Hold::Standing)
        place.z = box.min.z + Breast;
    else if (kind != Hold::OnWall)
        place.z = box.max.z - BelowCeiling;
    return place;
}
} // namespace

int pieceAround(const SceneObject &thing) { return pieceAround(thing, holdOf(thing)); }

int pieceAround(const SceneObject &thing, const Hold &itsHold)
{
    Hold hold = itsHold;
    const SceneObject lowest = lowestOf(thing, hold);
    const bool isBorne = hold.kind == Hold::Standing || hold.kind == Hold::OnWall;
    const Vec3 place = placeOf(lowest, hold.kind);
    const auto deepestOf = [&](const std::vector<int> &parts) {
        // Tuples compare from left to right: the fewest steps in the tree win, then the greater
        // depth in plan. A piece 2 steps away beats one 4 steps away that lies deeper around the
        // place. If none holds the place, -1 is left.
        std::tuple<int, double, int> best{INT_MIN, 0, -1};
        for (const int part : parts)
            if (const int piece = innermostPiece(part); part >= 0)
                if (const Depth depth = depthIn(piece, place); depth.isInside())
                    best = std::max(best, {-wayInTree(lowest.frame(), piece), depth.inPlan, piece});
        return std::get<2>(best);
    };
    // For what is borne, 0 is an answer here. For what hangs it isn't, and the floor below is
    // asked first.
    if (const int piece = deepestOf(partsOf(hold.by)); isBorne ? piece >= 0 : piece > 0)
        return piece;
    // A ceiling may be the floor of the next storey, or have been drawn over the rooms.
    if (const int piece = isBorne ? -1 : deepestOf(partsOf(floorBelow(place, lowest))); piece >= 0)
        return piece;
    // This also keeps an empty list from nearestInTree below.
    if (const int piece = deepestOf(partsOf(wallsAround(place, {&lowest, 1}))); piece >= 0 || hold.by.empty())
        return std::max(piece, 0);

    // On its terrace, at its facade or under its eaves.
    int outside = innermostPiece(nearestInTree(hold.by, lowest).part);
    // Climbs as long as the place is under the foot or over the top of the piece, at most up to
    // the level itself.
    while (!isBorne && outside > 0 && depthIn(outside, place).overFoot < 0)
        outside = innermostPiece(Qmi_GetParentPartsIndex(outside));
    return outside;
}

std::vector<SceneObject> strangersIn(int storey)
{
    constexpr double FloorDepth = 400;
    const std::vector<int> layers = layersMovingWith(storey);
    const double base = heightOf({}, storey);
    const auto isHome = [&](const Box3 &box) { // a ceiling may hang low
        return box.min.z > base - HeadRoom && depthIn(storey, (box.min + box.max) / 2.0).inPlan > 0;
    };
    std::vector<SceneObject> strangers;
    const int model = Qmi_GetPartsModelIndex(storey);
    // With a base at 2800 a shape whose top is at 2300 is a stranger, one whose top is at 2450 is
    // not.
    for (int shape = 0; base > HeadRoom && shape < Qmi_GetShapeNum(model); ++shape)
        if (const SceneObject object = SceneObject::Shape(model, shape);
            object.viewBox().max.z < base - FloorDepth && !isHome(object.viewBox()))
            strangers.push_back(object);
    for (const int child : childrenOf(storey)) {
        const SceneObject thing = SceneObject::Part(child);
        // A storey within this one is measured from its own base and against its own layers.
        if (isStorey(thing))
            std::ranges::copy(strangersIn(child), std::back_inserter(strangers));
        if (isFitting(child) || !isThing(thing))
            continue;
        if (isHome(standingBox(thing)))
            continue;
        // Only what failed the plain test of its box is searched for. It is at home in any layer
        // that moves with the storey.
        const int piece = pieceAround(thing);
        if (std::ranges::none_of(layers, [piece](int layer) { return isPartWithin(piece, layer); }))
            strangers.push_back(thing);
    }
    return strangers;
}
