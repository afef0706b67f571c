// Furniture goes with what it stands on, hangs on or hangs from; of the building only what was taken changes. Each
// gesture is played on each kind of thing, and all other objects of the design are looked at afterwards.
#include "engine/files.h"
#include "engine/scene/handles.h"
#include "engine/walls.h"
#include "main/core/dividedwall.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/foundation/grid.h"
#include "main/furnishing/cargo.h"
#include "main/furnishing/partfile.h"
#include "main/parts/company.h"
#include "main/parts/moving.h"
#include "main/tests/designer.h"
#include "main/uistate/layers.h"
#include "platform/library.h"
#include "tests/harness/answers.h"

#include <QAccessible>
#include <QInputDialog>
#include <QTemporaryDir>
#include <map>

namespace
{
// A corner counts as unmoved within Same. A gap or overlap up to Touch still counts as contact,
// and a thing may be sunk into its bearer by up to Sunk. Corner is the play allowed to wall ends,
// since a wall that is moved may find another corner to close there.
constexpr double Same = 1, Touch = 15, Sunk = 50, Corner = 200; // mm; a rug may lie between what touches
constexpr Vec3 Down(0, 0, -1), OverPlan(1, 1, 0);

struct Known {
    std::string name;
    SceneObject object; // of a wall its first piece
    // Index of the part whose content this is, with 0 for the design itself. Part 0 has no entry
    // of its own, so looking for the parent of what lies at the top finds nothing.
    int parent;
    Box3 box; // in the panes; of a storey or a room only its place, for its content tells the rest
    bool isWall = false, isLevel = false, isStorey = false, isLocked = false;
    bool isFitted = false;        // it fills an opening
    std::vector<Box3> holes = {}; // of a wall; in the end those without a door or window
    // This compares the boxes and holes by their own equality and not by isSame, so the millimetre
    // of play granted elsewhere does not apply when a design is compared after undoing.
    bool operator==(const Known &) const = default;
};
using Design = std::vector<Known>;

Vec3 middleOf(const Box3 &box) { return (box.min + box.max) / 2.0; }
// Gives the index of the longer side in the plan, 0 for x and 1 for y, to be used as a subscript
// of Vec3. A box of 8000 by 100 gives 0. A square one gives 1.
int lengthwise(const Box3 &box) { return box.max.x - box.min.x > box.max.y - box.min.y ? 0 : 1; }
bool isSame(const Box3 &a, const Box3 &b)
{
    return glm::distance(a.min, b.min) < Same && glm::distance(a.max, b.max) < Same;
}
// Positive play also accepts boxes that are that far apart. Negative play asks for an overlap
// deeper than that, so with -Same two walls that merely share a face do not meet. A point given as
// {p, p} meets a box when it lies strictly inside.
bool meet(const Box3 &a, const Box3 &b, double play = 0)
{
    return glm::all(glm::lessThan(a.min, b.max + play)) && glm::all(glm::lessThan(b.min, a.max + play));
}
/// Its frame may stand out of the wall.
bool fills(const Box3 &part, const Box3 &hole)
{
    // For each axis this is the larger distance between the faces of part and hole. Height must
    // agree, but in the plan one axis is enough, because across the wall the frame may be deeper.
    // With a hole of 1600 by 100 and a window of 1600 by 160, centred, x differs by 0 and y by 30,
    // which passes. The final meet rules out a part of the same width and height elsewhere along
    // the other axis.
    const Vec3 rest = glm::max(glm::abs(part.min - hole.min), glm::abs(part.max - hole.max));
    return rest.z < Touch && std::min(rest.x, rest.y) < Touch && meet(part, hole);
}

std::vector<Box3> holesOf(const WholeWall &wall, const SceneObject &object)
{
    // The openings are given as shares of the wall, not in millimetres. Corners 1, 2 and 4 are the
    // neighbours of corner 0 along, across and up the wall, so the sum also holds for a wall that
    // runs backwards or at an angle. An opening whose left is 0.25 in a wall from -4000 to 4000
    // begins at -2000.
    const auto corners = object.corners();
    const auto at = [&](double along, int side, double up) {
        return corners[0] + (corners[1] - corners[0]) * along + (corners[2] - corners[0]) * double(side) +
               (corners[4] - corners[0]) * up;
    };
    std::vector<Box3> holes;
    for (const WallOpening &opening : wall.openings) {
        // Two opposite corners are enough. They are put in order afterwards, because in a wall
        // that runs towards smaller x or y the right end has the smaller coordinate.
        const Vec3 a = at(opening.left, 0, opening.sill), b = at(opening.right, 1, opening.head);
        holes.push_back({glm::min(a, b), glm::max(a, b)});
    }
    return holes;
}
// Lists the shapes of a part and then its child parts, and goes down into storeys and rooms but
// not into furniture. What is inside a chair or a table is therefore covered by the box of the
// whole.
void addContent(int part, Design &design)
{
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
        const SceneObject object = SceneObject::Shape(model, shape);
        const WholeWall wall = wholeWall(part, shape);
        // A wall may consist of several shapes. Its first piece stands for all of them, and the
        // others are skipped so that one wall gives one entry.
        if (wall.pieces.empty() || wall.pieces.front() == shape)
            design.push_back({.name = object.name().toStdString(),
                              .object = object,
                              .parent = part,
                              .box = object.viewBox(),
                              .isWall = !wall.pieces.empty(),
                              .isLocked = object.isLocked(),
                              .holes = holesOf(wall, object)});
    }
    for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i) {
        const SceneObject object = SceneObject::Part(Qmi_GetChildPartsIndex(part, i));
        // A part that contains walls counts as a level too, even if it is no storey. Its box
        // shrinks to the point of its placement: with its real box, any change of one thing inside
        // would look like a change of the room itself.
        const bool isStorey = Qmi_GetPartsLayerDispSW(object.part),
                   isLevel = isStorey || !wallsWithin(object.part).empty();
        const Vec3 place = object.toView(object.placement().position);
        design.push_back({.name = object.name().toStdString(),
                          .object = object,
                          .parent = part,
                          .box = isLevel ? Box3{place, place} : object.viewBox(),
                          .isLevel = isLevel,
                          .isStorey = isStorey,
                          .isLocked = object.isLocked()});
        if (isLevel)
            addContent(object.part, design);
    }
}
Design designNow()
{
    // Three steps in a fixed order: list everything, mark what fills a hole, then drop the holes
    // that are taken. The marking needs the complete lists of holes, so nothing may be erased
    // before every part has been looked at. What remains in holes are openings without anything in
    // them, which a wall should neither gain nor lose.
    Design design;
    addContent(0, design);
    std::vector<Box3> fitted;
    for (Known &known : design) {
        known.isFitted = !known.object.isShape() && std::ranges::any_of(design, [&](const Known &wall) {
            return std::ranges::any_of(wall.holes, [&](const Box3 &hole) { return fills(known.box, hole); });
        });
        if (known.isFitted)
            fitted.push_back(known.box);
    }
    for (Known &wall : design)
        std::erase_if(wall.holes, [&](const Box3 &hole) {
            // Here an overlap of more than a millimetre is enough, while the mark above asks for a
            // fit. A hole that a fitted part covers only in part is thus not counted as empty.
            return std::ranges::any_of(fitted, [&](const Box3 &part) { return meet(part, hole, -Same); });
        });
    return design;
}

/// The same object in another state of the design. A copy has its name, but another place.
const Known *find(const Known &known, const Design &design)
{
    // Shapes are matched by name and parent alone, because their numbers may change when others
    // are cut or deleted; parts must also have the same handle. Among several candidates the one
    // whose lower corner is nearest wins. The result points into the given design and is null when
    // there is no match.
    const Known *found = nullptr;
    for (const Known &other : design)
        if (other.name == known.name && other.parent == known.parent &&
            (known.object.isShape() ? other.object.isShape() : other.object == known.object) &&
            (!found || glm::distance(other.box.min, known.box.min) < glm::distance(found->box.min, known.box.min)))
            found = &other;
    return found;
}
const Known *named(const std::string &name, const Design &design)
{
    // Gives the first entry of that name, so duplicates further down the list are never reached.
    // The pointer is into the given design: with a temporary one it may be used within the same
    // expression, but not kept.
    const auto found = std::ranges::find(design, name, &Known::name);
    return found == design.end() ? nullptr : &*found;
}
void rename(const Known &known, const std::string &name)
{
    if (!known.object.isShape())
        Qmi_SetPartsName(known.object.part, QString::fromStdString(name));
    // All pieces of a wall get the name, so that it is found again whichever piece comes first
    // after the wall has been cut anew. The entry passed in keeps its old name, and a fresh design
    // is needed to look for the new one.
    for (const SceneObject &piece : withAllPieces({known.object}))
        Qmi_SetShapeName(piece.model, piece.shape, QString::fromStdString(name));
}

/// Whether the thing stands on what is below it, or hangs from what is above: on anything, or on this bearer.
bool touches(const Known &thing, const Vec3 &side, const Known *bearer = nullptr)
{
    // A ray goes from the middle of the thing through its lower or upper face, so the distance of
    // a hit less half the height is the gap. A thing 700 high with the floor at 352 has a gap of 2
    // and touches. At 400 the gap is 50 and it floats.
    const double half = (thing.box.max.z - thing.box.min.z) / 2;
    // The first hit that is not the thing itself decides, and nothing behind it is considered.
    // With a bearer given, hits on other things are passed over first. A shape is recognised by
    // its name here, which is why names of shapes have to be unique in a design under test.
    for (const PickHit &hit : Qmi_Select(0, {middleOf(thing.box), side}))
        if (!isPartWithin(hit.part, thing.object.part) &&
            (!bearer || (bearer->object.isShape() ? Qmi_GetShapeName(hit.model, hit.shape) == bearer->object.name()
                                                  : isPartWithin(hit.part, bearer->object.part))))
            return -Sunk < hit.distance - half && hit.distance - half < Touch;
    return false;
}
bool isHeldBy(const Known &thing, const Known &bearer)
{
    constexpr double Frame = 50; // of the window behind a curtain
    // What hangs on a wall lies before it, within the depth of a frame, but must not be sunk into
    // it by more than a millimetre. For all other bearers contact is probed downwards and then
    // upwards, so a lamp is held by its ceiling just as a vase is by its table.
    return bearer.isWall ? meet(thing.box, bearer.box, Frame) && !meet(thing.box, bearer.box, -Same)
                         : touches(thing, Down, &bearer) || touches(thing, -Down, &bearer);
}

/// One wall comes through the other, where it should end at the inner face or close a corner.
bool isThrough(const Known &wall, const Known &other)
{
    constexpr double Overlap = 1000; // what is raised may reach into the storey above
    // The space both walls share. It tells how high the overlap is, and its middle tells whether
    // the crossing lies near an end of either wall.
    const Box3 common{glm::max(wall.box.min, other.box.min), glm::min(wall.box.max, other.box.max)};
    const auto isAtEnd = [place = middleOf(common)](const Box3 &box) {
        const int along = lengthwise(box);
        return std::min(place[along] - box.min[along], box.max[along] - place[along]) < Corner;
    };
    const auto goesBeyond = [](const Box3 &box, const Box3 &crossed) {
        const int along = lengthwise(box);
        return box.min[along] < crossed.min[along] - Same && box.max[along] > crossed.max[along] + Same;
    };
    // Say a partition runs from y -3200 to 3000 and a wall along x fills y -3050 to -2950: each
    // sticks out on both sides of the other, so it comes through. If the partition starts at -3000
    // it does not, as it ends within the other wall. Two walls that meet near the ends of both
    // form a corner and are let pass. Parallel walls never count, for they cannot both be the
    // longer one.
    return wall.isWall && other.isWall && meet(wall.box, other.box, -Same) && common.max.z - common.min.z > Overlap &&
           !(isAtEnd(wall.box) && isAtEnd(other.box)) && goesBeyond(wall.box, other.box) &&
           goesBeyond(other.box, wall.box);
}

// The kind of change decides what is asked of the dependants: to move by the same way, to turn
// with the thing, to be held still, to have a duplicate or to vanish.
enum class Change { Place, Turn, Size, Copy, Exchange, Delete };
/// What stands on a thing, hangs on it or hangs from it.
using Bearers = std::map<std::string, std::vector<std::string>>;

/// One thing has been changed. What has become of it and of all the others?
struct Case {
    const Bearers &bearers;
    const Design &before, &after;
    Known thing, now; // or its copy; what was deleted stays as it was
    Change change;

    // The table goes first, and only what is not in it belongs to the storey or room that contains
    // it. The result is null for what lies at the top of the design without a bearer. Entries of
    // the later design can be passed as well, since the search goes by name and parent, but the
    // holder always comes from the earlier design.
    const Known *holderOf(const Known &known) const
    {
        for (const auto &[bearer, things] : bearers)
            if (std::ranges::count(things, known.name) > 0)
                return named(bearer, before);
        const auto level = std::ranges::find(before, SceneObject::Part(known.parent), &Known::object);
        return level != before.end() ? &*level : nullptr;
    }
    /// A room and a storey are one piece with all that is in them.
    bool isWithinLevel(const Known &known) const
    {
        // Follows the holders upwards until a level is found. The search stops at the changed
        // thing: what stands on a table that was taken is judged by the table, even if the table
        // itself is in a room.
        const Known *holder = holderOf(known);
        return holder && (holder->isLevel || (holder->object != thing.object && isWithinLevel(*holder)));
    }
    /// Linings, skirting boards and the outer wall that stand back to back are one wall.
    bool isSameWall(const Known &known) const
    {
        // The test is one-sided: the other wall must lie within the ends of the thing, give or
        // take 200 mm, so a short lining goes with a long wall but not the long wall with the
        // lining. Both must also share some height, which keeps apart walls of two storeys that
        // stand on top of each other.
        const int along = lengthwise(thing.box);
        return known.isWall && thing.isWall && lengthwise(known.box) == along && meet(known.box, thing.box, Same) &&
               known.box.max.z > thing.box.min.z + Same && thing.box.max.z > known.box.min.z + Same &&
               known.box.min[along] > thing.box.min[along] - Corner &&
               known.box.max[along] < thing.box.max[along] + Corner;
    }
    bool belongsToThing(const Known &known) const
    {
        // A wall is the same wall as itself, hence the comparison of objects. Otherwise the
        // holders are followed: when the floor is taken, the vase belongs to it by way of the
        // table. A window in the outer wall likewise belongs to the lining that was taken, because
        // its holder does.
        const Known *holder = holderOf(known);
        return isSameWall(known) ? known.object != thing.object
                                 : holder && (holder->object == thing.object || belongsToThing(*holder));
    }
    /// What is locked stays.
    bool goesAlong(const Known &known) const
    {
        // A lock holds only in the open design. Inside a room or storey a locked thing goes along,
        // or the level would be torn apart.
        return belongsToThing(known) && (!known.isLocked || isWithinLevel(known));
    }

    // The shift of the lower corner. After a change of size it may also contain growth, and it is
    // zero for what was deleted, as its later state is the former one.
    Vec3 way() const { return now.box.min - thing.box.min; }
    /// Moved like the thing, or turned half around with it. The ends of a wall may have found other corners.
    bool hasGoneAlong(const Known &known, const Known &later) const
    {
        Box3 there{known.box.min + way(), known.box.max + way()};
        if (change == Change::Turn) {
            // Twice the centre of the turn, since the old and the new middle lie opposite each
            // other around it. A point p goes to axis - p, and so the former maximum gives the new
            // minimum. If the sum is 200, a box from 150 to 250 becomes one from -50 to 50. Height
            // follows the thing.
            const Vec3 axis = middleOf(thing.box) + middleOf(now.box);
            there = {Vec3(axis.x - known.box.max.x, axis.y - known.box.max.y, there.min.z),
                     Vec3(axis.x - known.box.min.x, axis.y - known.box.min.y, there.max.z)};
        }
        // When a wall was taken, both ends of what goes with it may differ by less than Corner
        // along that wall. The found coordinate is then adopted, so that the strict comparison at
        // the end concerns the remaining directions.
        const int along = lengthwise(thing.box);
        for (Vec3 Box3::*end : {&Box3::min, &Box3::max})
            if (thing.isWall && std::abs((later.box.*end - there.*end)[along]) < Corner)
                (there.*end)[along] = (later.box.*end)[along];
        // When a storey is raised, a wall in it may keep its foot and only grow at the top. The
        // expected foot is then the old one.
        if (thing.isStorey && known.isWall && way().z > 0 && std::abs(later.box.min.z - known.box.min.z) < Same)
            there.min.z = later.box.min.z; // down to the wall of a lower roof, which stays
        return isSame(there, later.box);
    }
    /// Walls end at the one that was changed, and close their corners with it.
    bool hasOtherEnds(const Known &known, const Known &later) const
    {
        // The lengthwise coordinate is blanked out on both boxes, so the comparison asks that
        // position across, thickness and height have stayed. The ends are judged on their own.
        const int along = lengthwise(known.box);
        Box3 line = known.box, newLine = later.box;
        for (Box3 *box : {&line, &newLine})
            box->min[along] = box->max[along] = 0;
        const auto isFree = [&](Vec3 Box3::*end) {
            // An end may have moved if it was at the changed wall before or is at it now. When the
            // south wall goes from y -3000 to -3400, the west wall may grow from -3000 to -3400,
            // for its old end lay at the old place. An end far from both places has to stay within
            // a millimetre.
            const Vec3 from = known.box.*end, to = later.box.*end;
            return std::abs((from - to)[along]) < Same || meet({from, from}, thing.box, Corner) ||
                   meet({to, to}, now.box, Corner);
        };
        return known.isWall && thing.isWall && isSame(line, newLine) && isFree(&Box3::min) && isFree(&Box3::max);
    }
    /// A floor and a ceiling reach the walls of their room.
    bool reachesWall(const Known &known, const Known &later) const
    {
        // The slab may change only at right angles to the wall that was changed. Its shift must
        // have no part in another direction, and a side that did move must have been at the wall
        // and be at it again. A side elsewhere is to stay, so a slab that is shifted as a whole is
        // not accepted.
        const int across = 1 - lengthwise(thing.box);
        const auto isFree = [&](Vec3 Box3::*side) {
            const auto isAt = [&](const Box3 &slab, const Box3 &wall) {
                return (slab.*side)[across] > wall.min[across] - Corner &&
                       (slab.*side)[across] < wall.max[across] + Corner;
            };
            const Vec3 way = later.box.*side - known.box.*side;
            return std::abs(glm::length(way) - std::abs(way[across])) < Same &&
                   (std::abs(way[across]) < Same || (isAt(known.box, thing.box) && isAt(later.box, now.box)));
        };
        const bool isSlab = !known.isWall && (known.object.isShape() || !isThing(known.object));
        return thing.isWall && isSlab && isFree(&Box3::min) && isFree(&Box3::max);
    }
    /// A storey bears on the walls below: what reached up to it still does, and all above goes along.
    bool followsStorey(const Box3 &known, const Box3 &later) const
    {
        // Foot and top are looked at separately. A wall from 0 to 2600 below a storey that rises
        // by 300 may become one from 0 to 2900, as its foot has stayed. What lies above has to
        // rise evenly, and by exactly the way of the storey if that was moved. No shift in the
        // plan is allowed.
        const Vec3 foot = later.min - known.min, top = later.max - known.max;
        const bool isLifted =
            std::abs(foot.z - top.z) < Same && (change != Change::Place || std::abs(top.z - way().z) < Same);
        return thing.isStorey && known.max.z > thing.box.min.z - Corner && (std::abs(foot.z) < Same || isLifted) &&
               glm::length(foot * OverPlan) + glm::length(top * OverPlan) < Same;
    }
    /// A floor that grows swallows nobody's feet.
    bool risesWithFloor(const Known &known, const Known &later) const
    {
        // Accepted for a change of size only, and not for one of furniture. The thing may go
        // straight up, but no further than just above the new top of what has grown.
        const Vec3 way = later.box.min - known.box.min;
        return change == Change::Size && !isThing(thing.object) && way.z > 0 && glm::length(way * OverPlan) < Same &&
               later.box.min.z < now.box.max.z + Touch;
    }
    bool isHeld(const Known &known, const Known &later) const
    {
        // What fills a hole, is a wall or belongs to a level is not asked for a bearer here. Other
        // checks cover the hole and the place.
        if (known.isFitted || known.isWall || isWithinLevel(known))
            return true;
        // The holder exists at this point: this is asked only of what goes along, and apart from
        // walls, which have returned above, that has a holder. If it is not the thing itself, the
        // two must still be together wherever they are now, like the vase on the table after the
        // floor was deleted.
        const Known &holder = *holderOf(known);
        if (holder.object != thing.object) {
            const Known *there = find(holder, after);
            return there && isHeldBy(later, *there);
        }
        if (change != Change::Delete && isHeldBy(later, now))
            return true;
        // A replacement has to bear what stood on the former thing. After a change of size or a
        // deletion other support will do, as the next lines allow.
        if (change == Change::Exchange)
            return false;
        // The top of the dependant was at the underside of the thing, so it hung from it, like a
        // lamp from a ceiling.
        const bool hung = std::abs(known.box.max.z - thing.box.min.z) < Touch; // and may stay where it is
        const bool isOnBareGround = later.box.min.z < Touch;
        return hung || isOnBareGround || touches(later, Down);
    }

    /// Empty when all is well.
    std::string faultOf(const Known &known, const Known *later) const
    {
        const Known *holder = holderOf(known);
        // A copy leaves its originals where they are, so nothing counts as going along then. After
        // a deletion windows, walls, what hangs on a wall and the content of a level have to
        // vanish with the thing. What merely stood on it has to remain and find other support.
        const bool along = change != Change::Copy && goesAlong(known),
                   isPartOfIt = known.isFitted || known.isWall || (holder && holder->isWall) || isWithinLevel(known),
                   goes = along && change == Change::Delete && isPartOfIt;
        // Both absence and presence can be wrong. Missing is right only for what had to vanish
        // with a deleted thing, and still being there is a fault only in that case.
        if (!later || goes)
            return !later && goes ? "" : goes ? "is left behind" : "is gone";
        if (known.isFitted && !later->isFitted)
            return "has lost its hole";
        // For what does not belong to the thing, one permitted reason for another box is enough:
        // new wall ends, a slab that reaches its wall, a raised storey or a floor that has grown.
        if (!along && !isSame(known.box, later->box) && !hasOtherEnds(known, *later) && !reachesWall(known, *later) &&
            !followsStorey(known.box, later->box) && !risesWithFloor(known, *later))
            return "has changed";
        // Only empty holes are left in these lists. A door that was moved without closing its old
        // opening shows up as an additional hole in the wall.
        if (!along)
            return std::ranges::equal(known.holes, later->holes, isSame) ? "" : "has other holes";
        if (change == Change::Place || change == Change::Turn)
            return hasGoneAlong(known, *later) ? "" : "has not gone along";
        // What loses its bearer may sink to the next support, but neither sideways nor upwards.
        const Vec3 fall = later->box.min - known.box.min;
        if (change == Change::Delete && (glm::length(fall * OverPlan) > Same || fall.z > Same))
            return "has not come straight down";
        return isHeld(known, *later) ? "" : "is no longer held";
    }
    std::string faultOfThing() const
    {
        if (change == Change::Delete)
            return "";
        // When the size changes, the lower or the upper face has to keep its height. If both have
        // moved, the thing was shifted as well.
        if (change == Change::Size && std::abs(way().z) > Same && std::abs(now.box.max.z - thing.box.max.z) > Same)
            return "has left its height";
        // Only new crossings count. If the two walls came through each other before the change,
        // this is not held against the gesture.
        for (const Known &wall : after)
            if (const Known *former = find(wall, before);
                wall.object != now.object && isThrough(wall, now) && !(former && isThrough(*former, thing)))
                return "comes through " + wall.name;
        const bool mayWait = change == Change::Copy; // before a wall that is full
        return thing.isFitted && !now.isFitted && !mayWait ? "has no hole" : "";
    }

    std::string faults() const
    {
        // Collects all deviations instead of stopping at the first, one line each with the name,
        // the fault and both boxes. An empty text means success. The thing is judged first, then
        // everything from before, then what is new, and finally what a copy lacks.
        std::string faults;
        const auto add = [&](const Known &known, const Known *later, const std::string &fault) {
            const auto place = [](const Known *at) {
                return at ? QString::asprintf("%.0f %.0f %.0f to %.0f %.0f %.0f", at->box.min.x, at->box.min.y,
                                              at->box.min.z, at->box.max.x, at->box.max.y, at->box.max.z)
                                .toStdString()
                          : "nowhere";
            };
            if (!fault.empty())
                faults += "\n  " + known.name + ' ' + fault + ": " + place(&known) + " -> " + place(later);
        };
        add(thing, &now, faultOfThing());
        std::vector<const Known *> old;
        for (const Known &known : before) {
            // The list keeps the addresses of the entries that were found again, null included.
            // What is in the later design but not in this list has appeared through the gesture.
            old.push_back(find(known, after));
            if (known.object != thing.object)
                add(known, old.back(), faultOf(known, old.back()));
        }
        std::vector<const Known *> copied;
        for (const Known &known : after)
            if (std::ranges::count(old, &known) == 0 && known.object != now.object) {
                const auto source =
                    std::ranges::find_if(before, [&](const Known &source) { // or a door to the next room
                        return change == Change::Copy && source.name == known.name &&
                               (belongsToThing(source) || (thing.isLevel && source.isFitted && known.isFitted)) &&
                               hasGoneAlong(source, known);
                    });
                source == before.end() ? add(known, &known, "is new there") : copied.push_back(&*source);
            }
        // The reverse of the loop above: there nothing may be too many, here nothing may be
        // missing. Linings behind a copied wall are not asked for.
        for (const Known &known : before)
            if (change == Change::Copy && goesAlong(known) && !isSameWall(known) &&
                std::ranges::count(copied, &known) == 0)
                add(known, nullptr, "is not copied");
        return faults;
    }
};

/// A thing that is taken in hand.
struct Row {
    std::string thing;
    // For a drag the height is taken from the top of the thing, so z is not used.
    Vec3 grip;              // in the plan
    // The arrow keys, the typed place and the fallback by arrow use x if it is not 0, and
    // otherwise y. A drag of the thing itself uses both.
    Vec3 way;               // in which it has room
    std::string other = {}; // for which it is exchanged
    std::string tab = {};   // where it can be reached
};

class GoesAlong : public Designer
{
protected:
    void SetUp() override
    {
        setSetting("Others", "InputPrompt", 0);
        setSetting("PropView", "PropView", 0);
        setSetting("Environment", "PartsLayerMode", FloorLayers);
        Designer::SetUp();
        // Answers questions that come up during a gesture. A modal box blocks the test but not the
        // timer, which looks for one every millisecond. The click is posted rather than made here,
        // so the callback has returned before the box closes. Boxes without a Yes button and other
        // dialogs are left alone.
        m_agreeing.callOnTimeout([] {
            if (auto *question = qobject_cast<QMessageBox *>(QApplication::activeModalWidget()))
                if (QAbstractButton *yes = question->button(QMessageBox::Yes))
                    QTimer::singleShot(0, yes, &QAbstractButton::click);
        });
        m_agreeing.start(1);
        // Indexes the parts by file name without suffix, whatever folder they are in. If two
        // folders have the same name in them, the one visited last is kept.
        for (QDirIterator files(libraryFolder() + u"/PARTS"_s, {u"*.q3d"_s}, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext();) {
            const QString path = files.next();
            m_parts[QFileInfo(path).completeBaseName().toStdString()] = path;
        }
    }
    static void lookAt(const Vec3 &place, double scale)
    {
        Qmi_SetTheCenter(place);
        Qmi_SetUnitFactor(scale);
        // The eye is 5000 away from the place: 3000 in front and 4000 above. The direction of 0.6
        // and -0.8 times 5000 leads exactly back to it, so the place is in the middle of the
        // perspective.
        Qmi_SetView(CurrentView, 0, {.eye = place + Vec3(0, -3000, 4000), .direction = {0, 0.6, -0.8}});
    }

    // The drawn house

    enum Kind { Slab, Wall, Roof };
    void draw(Kind kind, const std::string &name, const Vec3 &from, const Vec3 &to, double foot = 0)
    {
        // The grid is on only while drawing, so that the pixels of the drag snap to round
        // coordinates. It is off again afterwards, or later gestures would be rounded as well.
        Qmi_SetGridMode(1);
        Qmi_SetGridInterval(50.0 * g_GridDivision);
        // The kind is passed on as the number of the menu entry, so the order of the enumerators
        // matters.
        choose({"ModelCreate", kind});
        drag(PaneTop, pixel(PaneTop, from), pixel(PaneTop, to));
        Qmi_SetGridMode(0);
        choose("EditModeMenu");
        // The new shape is the last one in the model of the current layer. It has to be named
        // before anything else is added there.
        const int model = Qmi_GetPartsModelIndex(std::max(0, g_PlacementLayer)), shape = Qmi_GetShapeNum(model) - 1;
        Qmi_SetShapeName(model, shape, QString::fromStdString(name));
        const SceneObject object = SceneObject::Shape(model, shape);
        Placement placement = object.placement();
        placement.position.z += foot;
        if (kind == Roof)
            placement.scale.z = 1500;
        object.setPlacement(placement);
    }
    void drawRoom(const std::string &storey, const Vec3 &from, const Vec3 &to)
    {
        // The walls go once around the floor, each beginning where the last one ended, so that the
        // corners close. The storey name is put in front as it is and brings its own space.
        const Vec3 right(to.x, from.y, 0), left(from.x, to.y, 0);
        draw(Slab, storey + "floor", from, to);
        draw(Wall, storey + "south wall", from, right);
        draw(Wall, storey + "east wall", right, to);
        draw(Wall, storey + "north wall", to, left);
        draw(Wall, storey + "west wall", left, from);
    }
    struct Put {
        const char *part, *name;
        Vec3 place;
    };
    void put(const std::vector<Put> &things)
    {
        for (const auto &[part, name, place] : things) {
            // The part that was dropped is the selected one afterwards, and the name relies on
            // that. The last thing put down stays selected for the caller. A part that the library
            // does not have makes at() throw.
            Furnishing::partCargo(m_parts.at(part))->drop({PaneTop, pixel(PaneTop, place)});
            Qmi_SetPartsName(EditSelection.SelectedParts, QString::fromUtf8(name));
        }
    }
    void drawHouse()
    {
        lookAt({0, 0, 0}, 4000);
        draw(Slab, "ground", {-9000, -7000, 0}, {10000, 7000, 0}, -100);
        drawRoom("", {-4000, -3000, 0}, {4000, 3000, 0});
        draw(Wall, "partition", {500, -3000, 0}, {500, 3000, 0});
        draw(Slab, "terrace", {-3500, -5500, 0}, {0, -3050, 0});
        // The order matters where one thing bears another: the table comes before the vase, the
        // bed before the cushion and the partition before its door and clock.
        put({{"4人用食卓", "table", {-1500, 0, 0}},
             {"花びん", "vase", {-1900, 150, 0}},
             {"シングルベッド", "bed", {-3200, 1800, 0}},
             {"クッション", "cushion", {-3200, 1500, 0}},
             {"サイドボード", "shelf", {-1200, 2700, 0}},
             {"くまのぬいぐるみ", "bear", {-1500, 2700, 0}},
             {"曲げ木チェア", "locked chair", {-300, -1500, 0}},
             {"直階段", "stairs", {2500, 0, 0}},
             {"片開きドア右吊元", "door", {500, -1000, 0}},
             {"掛け時計", "clock", {430, 1500, 0}},
             {"腰窓", "window", {-1500, -3000, 0}},
             {"麻の腰窓カーテン", "curtain", {-1500, -2900, 0}},
             {"額絵", "picture", {-3200, -2900, 0}},
             {"曲げ木チェア", "terrace chair", {-1000, -4300, 0}},
             {"曲げ木チェア", "garden chair", {300, -4500, 0}},
             {"洋室6畳", "room", {7000, 0, 0}},
             {"学習机", "desk", {7000, 500, 0}}});
        draw(Slab, "ceiling", {-4000, -3000, 0}, {4000, 3000, 0}, 2600);
        put({{"丸形シーリング", "lamp", {-1500, 1000, 0}}});
        draw(Roof, "roof", {-4500, -3500, 0}, {500, 3500, 0}, 2700);

        // The answer has to be prepared before the menu is chosen, because the dialog for the name
        // of the storey blocks until it is closed.
        answerNextDialog([](QDialog &dialog) {
            static_cast<QInputDialog &>(dialog).setTextValue(u"2階"_s);
            dialog.accept();
        });
        choose("CreateChildPartsMenu");
        lookAt({0, 0, 0}, 4000);
        drawRoom("upper ", {500, -3000, 0}, {4000, 3000, 0});
        put({{"小窓", "upper window", {2500, -3000, 0}},
             {"シングルベッド", "upper bed", {2500, 1500, 0}},
             {"クッション", "upper cushion", {2500, 1200, 0}}});
        // Drawing goes to the current layer. Back at layer 0, the upper roof becomes part of the
        // house and not of the storey.
        RX_UICTL::SelectPlacementLayer(0);
        draw(Roof, "upper roof", {0, -3500, 0}, {4500, 3500, 0}, 5400);
        const Design design = designNow();
        named("locked chair", design)->object.setLocked(true);
    }

    // The gestures, on what is selected

    struct Gesture {
        const char *name;
        Change change;
        std::function<void(const Row &)> play;
        std::function<void(const Row &)> back = {}; // puts the thing where it was
    };
    // Each gesture acts on the current selection, and all must leave it on the thing or its copy.
    // The typed ones are put back by typing what the field showed before, which works only
    // directly after the gesture because just one former value is remembered.
    const std::vector<Gesture> gestures{
        {"dragged in the plan", Change::Place, [this](const Row &row) { dragOver(PaneTop, row); }},
        {"dragged in the perspective", Change::Place, [this](const Row &row) { dragOver(PanePerspective, row); }},
        {"moved by an arrow key", Change::Place,
         [this](const Row &row) { QTest::keyClick(pane(PaneTop), row.way.x != 0 ? Qt::Key_Right : Qt::Key_Up); },
         [this](const Row &row) { QTest::keyClick(pane(PaneTop), row.way.x != 0 ? Qt::Key_Left : Qt::Key_Down); }},
        {"raised by the blue arrow", Change::Place, [this](const Row &) { dragArrow(PaneFront, {0, 0, 300}); }},
        {"with a typed place", Change::Place,
         [this](const Row &row) { row.way.x != 0 ? type(u"X"_s, row.way.x) : type(u"Y"_s, row.way.y); },
         [this](const Row &row) { typeFormer(row.way.x != 0 ? u"X"_s : u"Y"_s); }},
        {"with a typed Z", Change::Place, [this](const Row &) { type(u"Z"_s, 100); },
         [this](const Row &) { typeFormer(u"Z"_s); }},
        {"with a typed turn", Change::Turn, [this](const Row &) { type(u"RZ"_s, 180); }},
        {"with a typed width", Change::Size, [this](const Row &) { type(u"幅"_s, 100); },
         [this](const Row &) { typeFormer(u"幅"_s); }},
        {"with a typed depth", Change::Size, [this](const Row &) { type(u"奥行"_s, 120); },
         [this](const Row &) { typeFormer(u"奥行"_s); }},
        {"with a typed height", Change::Size, [this](const Row &) { type(u"高さ"_s, 100); },
         [this](const Row &) { typeFormer(u"高さ"_s); }},
        {"made half as wide", Change::Size, [this](const Row &) { type(u"幅"_s, 0, 0.5); },
         [this](const Row &) { typeFormer(u"幅"_s); }},
        {"copied", Change::Copy,
         [this](const Row &) {
             choose("CopyMenu(0)");
             choose("PasteMenu");
         }},
        {"exchanged", Change::Exchange, [this](const Row &row) { Furnishing::Mai_ChangeParts(m_parts.at(row.other)); }},
        {"deleted", Change::Delete, [this](const Row &) { choose("DeleteMenu"); }},
    };

    void dragOver(int in, const Row &row)
    {
        const std::vector<SceneObject> thing = PRT_ALOC::Selected();
        // The grip is taken at the height of the top face, since in the perspective the same point
        // of the plan has another pixel at another height.
        const Vec3 grip(row.grip.x, row.grip.y, thing[0].viewBox().max.z);
        lookAt(grip, 1000);
        PRT_ALOC::EndAllocation();
        // Each further click on the same spot may reach what lies deeper. After eight attempts, or
        // for things that cannot be reached this way, such as a whole storey, the thing is
        // selected directly and moved by its arrow.
        for (int clicks = 0; clicks < 8 && PRT_ALOC::Selected() != thing; ++clicks)
            click(in, pixel(in, grip)); // it may lie under others
        if (PRT_ALOC::Selected() == thing)
            return drag(in, pixel(in, grip), pixel(in, grip + row.way));
        PRT_ALOC::Select(thing); // in the parts tree
        dragArrow(in, row.way.x != 0 ? Vec3(row.way.x, 0, 0) : row.way);
    }
    void dragArrow(int in, const Vec3 &way)
    {
        lookAt(middleOf(PRT_ALOC::Selected().at(0).viewBox()), 1000);
        // An arrow fits if it points within about 8 degrees of the wanted way. The handles are
        // asked for in the pane where the drag takes place. Without a selection there is no frame
        // and value() throws.
        for (const engine::SelectionHandle &handle : engine::selectionHandles(engine::selectionFrame().value(), in))
            if (handle.hit.kind == HandleMove && glm::dot(handle.direction, glm::normalize(way)) > 0.99)
                return drag(in, pixel(in, handle.point), pixel(in, handle.point + way));
        ADD_FAILURE() << "no arrow";
    }
    /// Changes a field of the property window.
    void type(const QString &field, double more, double share = 1)
    {
        // The new value is former * share + more, which serves three purposes: type(field, 100)
        // adds 100, type(field, 0, 0.5) halves, and type(field, 2650, 0) sets 2650.
        choose("EditAttributeSubMenu(0)");
        for (QLineEdit *edit : window->findChildren<QLineEdit *>()) {
            // The field is recognised by its accessible name. Normalising turns full-width letters
            // into plain ones, so that X is found in either form. Fields of the main window are
            // passed over, for the OK button is looked for in the window of the field.
            const QString name = QAccessible::queryAccessibleInterface(edit)->text(QAccessible::Name);
            if (edit->isVisible() && edit->window() != window.get() &&
                name.normalized(QString::NormalizationForm_KC).startsWith(field)) {
                m_former = edit->text().remove(u',').toDouble();
                const double value = m_former * share + more;
                edit->selectAll();
                QTest::keyClicks(edit, QString::number(value, 'f', 3));
                clickButton(*edit->window(), u"OK");
                // Deletes the closed window at once. Otherwise its fields might still be found by
                // the next search.
                return QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            }
        }
        FAIL() << "no field " << field.toStdString();
    }
    // The former value is passed by value and typed as it is, with a share of 0. Afterwards
    // m_former holds the value just replaced, so a second call would bring the change back.
    void typeFormer(const QString &field) { type(field, m_former, 0); }

    // The table

    void open(const QString &file)
    {
        // A failed assertion leaves this method only. The caller goes on with the design as it is.
        ASSERT_EQ(Qmi_LoadFile(-1, file), 0);
        emit events().documentReplaced();
        choose("EditModeMenu");
        Qmi_SetGridMode(0);
    }
    static void chooseTab(const std::string &layer)
    {
        // The selection is kept across the change of layer and set again, so gestures and checks
        // can rely on it. If no object has the given name, layer 0 is chosen.
        const std::vector<SceneObject> selected = PRT_ALOC::Selected();
        const Design design = designNow();
        const Known *known = named(layer, design);
        RX_UICTL::SelectPlacementLayer(known ? known->object.part : 0);
        PRT_ALOC::Select(selected);
    }
    /// Each thing and each gesture, in the design as it is.
    void playAll(const Bearers &bearers, const std::vector<Row> &rows)
    {
        std::map<std::string, int> uses;
        // Of several shapes with one name the second becomes "2 name", the third "3 name" and so
        // on. Without this find() and touches() could take one for another. Parts are left as they
        // are, because they are recognised by their handle.
        for (const Known &known : designNow()) // each shape is to be known again, whatever number it has then
            if (const int number = known.object.isShape() ? ++uses[known.name] : 0; number > 1)
                rename(known, std::to_string(number) + ' ' + known.name);
        const QTemporaryDir folder;
        // The design is saved and opened at once, so the first gesture starts from the same state
        // as any later one that follows a reload.
        const QString house = folder.filePath(u"house.q3d"_s);
        ASSERT_GE(Qmi_SaveFile(0, house, {}), 0);
        open(house);
        for (const Row &row : rows)
            for (const auto &[name, change, play, back] : gestures) {
                if (change == Change::Exchange && row.other.empty())
                    continue;
                // Taken anew for each gesture, as handles may differ after a reload. The pointer
                // to the thing is into this design, which therefore has to live until the end of
                // the round.
                const Design before = designNow();
                const Known *thing = named(row.thing, before);
                ASSERT_TRUE(thing) << row.thing;
                chooseTab(row.tab);
                PRT_ALOC::Select({thing->object});
                play(row);
                chooseTab({});
                const std::string faults = faultsAfter(change, bearers, before, *thing);
                EXPECT_TRUE(faults.empty()) << row.thing << ' ' << name << faults;

                // Each former object must be there exactly once, reported by name. The result is
                // stricter: the order must agree too, and nothing may have been added.
                const auto expectFormer = [&, name = name](const char *how) {
                    const Design now = designNow();
                    for (const Known &known : before)
                        EXPECT_EQ(std::ranges::count(now, known), 1)
                            << row.thing << ' ' << name << " and " << how << ": " << known.name;
                    return now == before;
                };
                if (back) {
                    back(row);
                    expectFormer("put back");
                }
                // Takes back the gesture and, where there was one, the putting back as well. If
                // the design still differs, the saved house is opened, so that one failure does
                // not spoil the gestures after it.
                undoSteps(16);
                if (!expectFormer("undone"))
                    open(house);
            }
    }
    static std::string faultsAfter(Change change, const Bearers &bearers, const Design &before, const Known &thing)
    {
        const Design after = designNow();
        const std::vector<SceneObject> selected = PRT_ALOC::Selected();
        // Exactly one object must be selected. For a wall the selected piece need not be the one
        // in the design, so the same name and box will do.
        const auto isSelected = [&](const Known &known) {
            return selected.size() == 1 &&
                   (known.object == selected[0] || (known.isWall && known.name == selected[0].name().toStdString() &&
                                                    isSame(known.box, selected[0].viewBox())));
        };
        const auto found = change == Change::Delete ? before.end() : std::ranges::find_if(after, isSelected);
        // Anything but an exchange has to leave the name as it was, a copy included. This also
        // catches a drag that took hold of a neighbour.
        if (change != Change::Delete &&
            (found == after.end() || (change != Change::Exchange && found->name != thing.name)))
            return "\n  another one was taken";
        const Known now = change == Change::Delete ? thing : *found;
        // A gesture without effect would pass all other checks, because then nothing has changed.
        // Moving and copying must therefore show a new place.
        if ((change == Change::Place || change == Change::Copy) && isSame(now.box, thing.box))
            return "\n  it is where it was";
        return Case{bearers, before, after, thing, now, change}.faults();
    }

    std::map<std::string, QString> m_parts; // of the library
    QTimer m_agreeing;
    double m_former = 0; // in the field that was typed last
};

TEST_F(GoesAlong, OfTwoRoomsWallInWallEachTakesItsOwnLamp)
{
    lookAt({0, 0, 0}, 4000);
    put({{"洋室6畳", "left", {-2000, 0, 0}}, {"洋室6畳", "right", {4000, 0, 0}}});
    const SceneObject left = named("left", designNow())->object, right = named("right", designNow())->object;
    const auto wallsOf = [](const SceneObject &room) {
        // Begins inside out with infinite limits, so that the first wall sets all sides.
        Box3 all{Vec3(HUGE_VAL), Vec3(-HUGE_VAL)};
        for (const WholeWall &wall : wallsWithin(room.part)) {
            const Box3 box = SceneObject::Shape(wall.model, wall.pieces.front()).viewBox();
            all = {glm::min(all.min, box.min), glm::max(all.max, box.max)};
        }
        return all;
    };
    constexpr double Thick = 120;
    // Lays the western wall of the right room exactly over the eastern one of the left. If the
    // left room ends at 1820, the right one begins at 1700, and the two share the 120 between.
    right.shift({wallsOf(left).max.x - wallsOf(right).min.x - Thick, wallsOf(left).min.y - wallsOf(right).min.y, 0});
    emit events().sceneChanged();
    put({{"丸形シーリング", "left lamp", middleOf(wallsOf(left))},
         {"丸形シーリング", "right lamp", middleOf(wallsOf(right))}});
    // Each room must find its own lamp and nothing else, although both touch the same wall.
    for (const auto &[room, lamp] : {std::pair(left, "left lamp"), {right, "right lamp"}})
        EXPECT_EQ(thingsOn({&room, 1}), std::vector{named(lamp, designNow())->object}) << lamp;
}

TEST_F(GoesAlong, ARoomThatWasSetDownOverAnotherOneLeavesItsLampsAndComesBackToTheGround)
{
    lookAt({0, 0, 0}, 4000);
    put({{"LDK16畳", "lower", {0, 0, 0}}, {"丸形シーリング", "lamp", {300, 0, 0}}, {"洋室8畳", "upper", {500, 0, 0}}});
    const Design before = designNow();
    const SceneObject lower = named("lower", before)->object, upper = named("upper", before)->object;
    PRT_ALOC::Select({upper});
    // Moves the upper room off the lower one. It must end at the height of the lower room's body,
    // and the lamp beneath must not have moved.
    Movement().shiftOverFloor({500, -5000, 0});
    EXPECT_NEAR(bodyOf(upper).min.z, bodyOf(lower).min.z, 0.1);
    EXPECT_TRUE(isSame(named("lamp", designNow())->box, named("lamp", before)->box));
}

TEST_F(GoesAlong, WhatIsOnTheSideOfARoomGoesWithItAndAllOfThatLeavesANeighbourItWasPushedInto)
{
    constexpr double Width = 3640, QuarterCell = 227.5; // between the middles of its walls
    lookAt({0, 0, 0}, 4000);
    put({{"洋室8畳", "left", {-3000, 0, 0}}, {"洋室8畳", "right", {3000, 0, 0}}});
    const SceneObject rooms[] = {named("left", designNow())->object, named("right", designNow())->object};
    rooms[1].setPlacement(rooms[0].placement());
    rooms[1].shift({Width, 0, 0});
    emit events().sceneChanged();
    const double wall = (bodyOf(rooms[0]).min.x + bodyOf(rooms[0]).max.x) / 2 - 3000 + Width / 2;
    put({{"片開きドア右吊元", "door", {wall, -900, 0}},
         {"額絵", "left picture", {wall - 200, 700, 0}},
         {"額絵", "right picture", {wall + 200, 700, 0}},
         {"丸形シーリング", "right lamp", {wall + 1500, 0, 0}},
         {"ワードローブ", "right chest", {wall + 350, 1400, 0}}});
    // The pictures hang on opposite sides of one shared wall, so each must be found only for the
    // room it faces. The door is in neither list, yet copying either room has to bring a second
    // one.
    for (const auto &[room, things] : {std::pair(rooms[0], std::vector<std::string>{"left picture"}),
                                       {rooms[1], {"right picture", "right lamp", "right chest"}}}) {
        std::vector<std::string> along;
        for (const SceneObject &thing : thingsOn({&room, 1}))
            along.push_back(thing.name().toStdString());
        EXPECT_THAT(along, testing::UnorderedElementsAreArray(things));
        PRT_ALOC::Select({room});
        choose("CopyMenu(0)");
        choose("PasteMenu");
        EXPECT_EQ(std::ranges::count(designNow(), std::string("door"), &Known::name), 2) << "one for the copy";
        choose("UndoMenu(0)");
    }
    const Design before = designNow();
    // The first step pushes the right room into its neighbour, the second takes it out again.
    // Together they make 1772.5, and everything on its side has to have come the same way, even
    // though it was inside the other room in between.
    for (const double way : {-QuarterCell, 2000.0}) {
        PRT_ALOC::Select({rooms[1]});
        Movement().shift({way, 0, 0});
        emit events().sceneChanged();
    }
    for (const char *thing : {"right", "right picture", "right lamp", "right chest"})
        EXPECT_NEAR(named(thing, designNow())->box.min.x - named(thing, before)->box.min.x, 2000 - QuarterCell, 0.1)
            << thing;
}

TEST_F(GoesAlong, WhatGaveWayToASmallerWallHasItsSizeAndPlaceAgain)
{
    lookAt({0, 0, 0}, 4000);
    drawRoom("", {-4000, -3000, 0}, {4000, 3000, 0});
    draw(Wall, "partition", {500, -3000, 0}, {500, 3000, 0});
    put({{"片開きドア右吊元", "door", {500, -1000, 0}},
         {"ガラスドア右吊元", "glass door", {500, 500, 0}},
         {"掛け時計", "clock", {430, 1500, 0}},
         {"腰窓", "window", {-1500, -3000, 0}},
         {"小窓", "small window", {2500, -3000, 0}},
         {"麻の腰窓カーテン", "curtain", {-1500, -2900, 0}},
         {"額絵", "picture", {-3200, -2900, 0}}});
    const struct {
        const char *wall;
        QString field;
        std::vector<double> typed; // and then the former value
    } ways[] = {{"partition", u"高さ"_s, {300, 1200, 2650}},
                {"partition", u"幅"_s, {500, 3000}},
                {"south wall", u"高さ"_s, {1200, 250, 1900}},
                {"south wall", u"幅"_s, {2000, 600, 5000}},
                {"south wall", u"奥行"_s, {350, 60}},
                {"partition", u"X"_s, {300}},
                {"west wall", u"X"_s, {-2750}}}; // over the picture
    const Design before = designNow();
    const QTemporaryDir folder;
    for (const auto &[wall, field, typed] : ways) {
        SCOPED_TRACE(std::string(wall) + ' ' + field.toStdString());
        // What the field showed before the first value is kept through the whole series. The round
        // after the last value types it again, so each series ends where it began.
        std::optional<double> former;
        for (size_t i = 0; i <= typed.size(); ++i) {
            PRT_ALOC::Select({named(wall, designNow())->object});
            type(field, i < typed.size() ? typed[i] : *former, 0);
            former = former.value_or(m_former);
            for (const Known &thing : designNow())
                if (!thing.object.isShape() && isFitting(thing.object.part)) {
                    EXPECT_TRUE(standsInItsHoles(thing.object)) << thing.name;
                }
            // Saving and opening after every step makes sure that the former size and place of
            // what gave way are known from the file and not just from memory.
            const QString house = folder.filePath(u"house.q3d"_s);
            ASSERT_GE(Qmi_SaveFile(0, house, {}), 0);
            open(house);
        }
        const auto after = designNow();
        for (const Known &known : before) {
            const Known *now = named(known.name, after);
            // Walls are exempt from the comparison of boxes. Their empty holes must agree all the
            // same.
            EXPECT_TRUE(known.isWall || isSame(known.box, now->box)) << known.name;
            EXPECT_TRUE(std::ranges::equal(known.holes, now->holes, isSame)) << known.name;
        }
    }
}

TEST_F(GoesAlong, ADoorThatHasLostItsWallStaysAsItIsUntilTheWallIsBack)
{
    lookAt({0, 0, 0}, 4000);
    drawRoom("", {-4000, -3000, 0}, {4000, 3000, 0});
    draw(Wall, "partition", {500, -3000, 0}, {500, 3000, 0});
    put({{"片開きドア右吊元", "door", {500, -1000, 0}}});
    const SceneObject door = named("door", designNow())->object;
    const Placement place = door.placement();
    // The ways are added to the present Y. From -3000 the wall goes to -1000, where the door is,
    // then to 300, and -3300 brings it back to -3000. The door must have exactly the same
    // placement after each push.
    const auto pushWall = [&](double way) {
        PRT_ALOC::Select({named("south wall", designNow())->object});
        type(u"Y"_s, way);
        EXPECT_EQ(door.placement(), place) << way;
    };
    for (const double way : {2000, 1300}) { // across the door, and beyond it
        pushWall(way);
        EXPECT_FALSE(standsInItsHoles(door));
        // Adding and deleting something unrelated must not give the door a new place while it has
        // no wall. The chair is still selected when it is deleted.
        put({{"曲げ木チェア", "chair", {6000, 0, 0}}});
        EXPECT_EQ(door.placement(), place) << "after a chair has come";
        choose("DeleteMenu");
        EXPECT_EQ(door.placement(), place) << "after a chair has gone";
    }
    pushWall(-3300);
    EXPECT_TRUE(standsInItsHoles(door));
}

TEST_F(GoesAlong, WhatStandsBesideAFloorThatGrowsStandsOnIt)
{
    lookAt({0, 0, 0}, 4000);
    draw(Slab, "floor", {-3000, -1500, 0}, {0, 1500, 0});
    put({{"曲げ木チェア", "chair", {1500, 0, 0}},
         {"4人用食卓", "table", {1500, -1000, 0}},
         {"花びん", "vase", {1500, -1000, 0}},
         {"シマトネリコ", "tree", {1000, 1000, 0}},
         {"曲げ木チェア", "far chair", {6000, 0, 0}}});
    const Design before = designNow();
    const auto expectRisen = [&](const std::vector<std::string> &risen, double rise) {
        const Design now = designNow();
        for (const Known &known : before)
            if (known.name != "floor") {
                // The rise is measured from the first state and not from the last step. The count
                // is 1 for a name in the list and 0 for the others, which have to be at their old
                // height.
                EXPECT_NEAR(named(known.name, now)->box.min.z - known.box.min.z,
                            std::ranges::count(risen, known.name) * rise, Same)
                    << known.name;
            }
    };
    const auto sizeFloor = [&](const QString &field, double size) {
        PRT_ALOC::Select({named("floor", designNow())->object});
        type(field, size, 0);
    };
    constexpr double UnderItsCrown = 4200;
    sizeFloor(u"幅"_s, UnderItsCrown);
    expectRisen({}, 0);
    // At a width of 9000 the floor is under the four near things, which rise by its height of 100,
    // while the chair at 6000 stays. With a height of 350 they stand 350 above their first place,
    // and when the floor is narrow again they must all be back down.
    sizeFloor(u"幅"_s, 9000);
    expectRisen({"chair", "table", "vase", "tree"}, 100);
    sizeFloor(u"高さ"_s, 350);
    expectRisen({"chair", "table", "vase", "tree"}, 350);
    sizeFloor(u"幅"_s, UnderItsCrown);
    expectRisen({}, 0);
}

TEST_F(GoesAlong, WhatHangsStaysBeforeAWallThatOnlyFollowsAnotherOne)
{
    lookAt({0, 0, 0}, 4000);
    drawRoom("", {-4000, -3000, 0}, {4000, 3000, 0});
    put({{"額絵", "picture", {-3200, -2900, 0}}});
    const auto push = [this](const char *wall, double way, const char *thing) {
        const double before = named(thing, designNow())->box.min.x;
        PRT_ALOC::Select({named(wall, designNow())->object});
        type(u"X"_s, way);
        return std::round(named(thing, designNow())->box.min.x - before);
    };
    // The picture begins at start, and the end of the south wall is at -4050. The first push moves
    // that end to -1550 and takes the picture there. The second takes both to -2650. The third
    // moves the end to -4550, but the picture goes only start + 2650, which is exactly back to
    // start.
    const double end = -4000 - 50, start = std::round(named("picture", designNow())->box.min.x);
    EXPECT_EQ(push("west wall", 2500, "picture"), end + 2500 - start); // comes along with the end of the south wall
    EXPECT_EQ(push("west wall", -1100, "picture"), -1100);
    EXPECT_EQ(push("west wall", -1900, "picture"), start - end - 1400); // and stays where it was

    open(samplesFolder() + u"/平屋の家.q3d"_s); // the picture hangs behind the wall of the next room
    const Design design = designNow();
    // A point inside the wall that is meant, as the sample gives it no name of its own. The first
    // wall whose box contains the point is renamed.
    const Vec3 place(7310, 5460, 1210);
    rename(*std::ranges::find_if(design,
                                 [&](const Known &known) { return known.isWall && meet(known.box, {place, place}); }),
           "short wall");
    EXPECT_EQ(push("short wall", 150, "額絵"), 150);
}

TEST_F(GoesAlong, WindowsAndCurtainsComeBackByTheOppositeKey)
{
    ASSERT_EQ(Qmi_LoadFile(-1, samplesFolder() + u"/平屋の家.q3d"_s), 0);
    emit events().documentReplaced();
    choose("EditModeMenu");
    for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part)) {
        const SceneObject object = SceneObject::Part(part);
        if (!object.name().contains(u"窓"_s) && !object.name().contains(u"カーテン"_s))
            continue;
        // Taken once for both pairs of keys, so small errors of the two may not add up to a
        // hundredth of a millimetre either.
        const Vec3 place = object.viewBox().min;
        PRT_ALOC::Select({object});
        for (const auto &[key, back] : {std::pair(Qt::Key_Up, Qt::Key_Down), {Qt::Key_Left, Qt::Key_Right}}) {
            QTest::keyClick(pane(PaneTop), key);
            QTest::keyClick(pane(PaneTop), back);
            EXPECT_LT(glm::distance(object.viewBox().min, place), 0.01) << part << object.name().toStdString();
        }
    }
}

TEST_F(GoesAlong, WhatStoodOnALowPlatformOrARugStaysAndComesDownWhenThatGoes)
{
    lookAt({0, 0, 0}, 4000);
    draw(Slab, "platform", {-500, -500, 0}, {500, 500, 0});
    put({{"無地の大判ラグ", "rug", {4000, 0, 0}},
         {"4人用食卓", "table", {0, 0, 0}},
         {"花びん", "vase", {0, 0, 0}},
         {"木枠ソファ", "sofa", {4000, 0, 0}}});
    const Design before = designNow();
    const auto expectSunk = [&](const std::vector<const char *> &things, double depth) {
        for (const char *thing : things)
            EXPECT_NEAR(named(thing, before)->box.min.z - named(thing, designNow())->box.min.z, depth, Same) << thing;
    };
    // There is no floor under the rug, so the height at which the sofa stands is the thickness of
    // the rug and the depth it should sink.
    const double thick = named("sofa", before)->box.min.z;
    // Each bearer is moved away, brought back, deleted and restored. What stood on it must sink by
    // its thickness whenever it is gone and stand at its old height when it returns.
    for (const auto &[bearer, things, depth] :
         {std::tuple("platform", std::vector{"table", "vase"}, 100.0), {"rug", {"sofa"}, thick}}) {
        PRT_ALOC::Select({named(bearer, before)->object});
        type(u"Y"_s, 5000);
        expectSunk(things, depth);
        type(u"Y"_s, -5000);
        expectSunk(things, 0);
        choose("DeleteMenu");
        expectSunk(things, depth);
        choose("UndoMenu(0)");
    }
}

TEST_F(GoesAlong, InADrawnHouse)
{
    // Only direct bearers are listed. The furniture of the upper storey is missing here because it
    // belongs to its level, and the locked chair is listed although it has to stay.
    const Bearers bearers{
        {"ground", {"garden chair"}},
        {"floor", {"table", "bed", "shelf", "stairs", "locked chair"}},
        {"ceiling", {"lamp"}},
        {"terrace", {"terrace chair"}},
        {"south wall", {"window", "curtain", "picture"}},
        {"partition", {"door", "clock"}},
        {"room", {"desk"}},
        {"table", {"vase"}},
        {"bed", {"cushion"}},
        {"shelf", {"bear"}},
    };
    drawHouse();
    // Each way leads to where the thing has room. The door and the window go along their walls,
    // the walls at right angles to themselves. The storey has no grip of its own and is moved by
    // its arrow.
    playAll(bearers, {
                         {"ground", {-7000, -5000, 0}, {400, 200, 0}},
                         {"floor", {-700, 1700, 0}, {400, 200, 0}},
                         {"ceiling", {-700, 1700, 0}, {400, 200, 0}},
                         {"roof", {-4200, -1000, 0}, {-400, 200, 0}},
                         {"terrace", {-3000, -5000, 0}, {-400, -200, 0}},
                         {"south wall", {-3700, -3000, 0}, {0, -400, 0}},
                         {"partition", {500, 2300, 0}, {400, 0, 0}},
                         {"2階", {}, {400, 0, 0}},
                         {"room", {6000, -700, 0}, {400, 200, 0}},
                         {"door", {500, -1000, 0}, {0, 400, 0}, "ガラスドア右吊元"},
                         {"window", {-1500, -3000, 0}, {400, 0, 0}, "小窓"},
                         {"stairs", {2500, 0, 0}, {-400, 200, 0}, "スケルトン階段"},
                         {"table", {-1200, -200, 0}, {400, 200, 0}, "6人用食卓"},
                         {"bed", {-3400, 2300, 0}, {400, -400, 0}, "ダブルベッド"},
                         {"shelf", {-800, 2700, 0}, {400, 0, 0}, "ローボード"},
                     });
}

TEST_F(GoesAlong, InASampleHouse)
{
    const Bearers bearers{
        {"敷地",
         {"ウッドデッキ", "自転車", "門柱", "レンガの花壇", "白い木製フェンス", "シマトネリコ", "サクラ", "コニファー",
          "アジサイ", "玉仕立てのツゲ", "物置"}},
        {"テラス", {"パラソルセット"}},
        {"living floor",
         {"無地の大判ラグ", "木枠ソファ", "円形ローテーブル", "ラウンジチェア", "オークのテレビ台", "モンステラ",
          "2段本棚"}},
        {"living ceiling", {"木枠シーリング"}},
        {"living wall", {"エアコン"}},
        {"outer wall", {"dining window"}},
        {"円形ローテーブル", {"花束"}},
        {"オークのテレビ台", {"テレビ55型"}},
    };
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    const std::pair<const char *, Vec3> names[] = {{"living floor", {5000, 3000, -20}},
                                                   {"living ceiling", {5000, 3000, 2410}},
                                                   {"outer wall", {-40, 3000, 1400}},
                                                   {"living wall", {8160, 500, 1400}},
                                                   {"dining window", {0, 1820, 1400}}};
    const Design design = designNow();
    // Gives fixed names to parts of the sample by a point inside them. Of all boxes around the
    // point the one with the shortest diagonal wins, so that a wall is preferred to the larger
    // things around it. All points are looked up in the same design from before the renaming.
    for (const auto &[name, place] : names)
        rename(*std::ranges::min_element(design, {},
                                         [&, place = place](const Known &known) {
                                             return meet(known.box, {place, place})
                                                        ? glm::distance(known.box.min, known.box.max)
                                                        : HUGE_VAL;
                                         }),
               name);
    const char *const lower = "1階インテリア";
    const std::vector<Row> rows{
        {"敷地", {13000, 4000, 0}, {400, 0, 0}},
        {"テラス", {2800, -3400, 0}, {-400, 0, 0}},
        {"2階外壁", {}, {400, 0, 0}},
        {"1階リビング", {}, {450, 0, 0}, {}, lower},
        {"living floor", {5000, 3100, 0}, {400, 0, 0}, {}, lower},
        {"living ceiling", {5000, 3100, 0}, {400, 0, 0}, {}, lower},
        {"outer wall", {-40, 5000, 0}, {-400, 0, 0}, {}, "1階外壁"},
        {"living wall", {8160, 3000, 0}, {300, 0, 0}, {}, lower},
        {"大型掃き出し窓", {5824, 0, 0}, {-400, 0, 0}, "腰窓", lower},
        {"ガラスドア左吊元", {7644, 3640, 0}, {-400, 0, 0}, "片開きドア右吊元", lower},
        {"円形ローテーブル", {6200, 1500, 0}, {0, 400, 0}, "ガラステーブル", lower},
        {"オークのテレビ台", {7900, 900, 0}, {0, 400, 0}, "ローボード", lower},
        {"クイーンベッド", {5000, 1300, 0}, {300, 0, 0}, "ダブルベッド", "2階インテリア"},
    };
    // A fresh design is needed to find the new names. Only the things that are taken in hand are
    // unlocked, and whatever else is locked in the sample is still expected to stay.
    const Design renamed = designNow();
    for (const Row &row : rows)
        named(row.thing, renamed)->object.setLocked(false);
    playAll(bearers, rows);
}
} // namespace
