/*
 * Keeps the openings of walls in step with the doors and windows in them while the caller moves or
 * sizes something. The constructor records walls, fittings and hanging things as they are before
 * the move. After a step, settle() lets neighbouring walls and floors follow, reads the walls
 * anew, carries along what belongs to them, fits in what was placed, and at last cuts the
 * openings. It reckons from the recorded start and not from the step before, so a move that comes
 * back gives back the old places. Openings and boxes are shares of a wall: 0 to 1 along x, y
 * across and z up.
 */
#include "main/parts/wallopenings.h"

#include "engine/angles.h"
#include "engine/data/scenedata.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/parts/moving.h"
#include "main/uistate/uictl.h"

#include <algorithm>
#include <map>
#include <ranges>

using namespace Qt::StringLiterals;

// While this is on, a move always concerns the walls, holds() says yes to all, and whatever is
// moved or newly added counts as a fitting.
bool g_OpenWindowMode = false;

namespace
{
// Openings that merely touch, like 0.2 to 0.5 and 0.5 to 0.7, don't overlap; the margin keeps
// rounding from making them do so.
bool overlap(const WallOpening &a, const WallOpening &b) { return a.right > b.left + 1e-9 && b.right > a.left + 1e-9; }

bool isNear(const WallOpening &a, const WallOpening &b)
{
    return glm::length(glm::dvec4(a.left - b.left, a.right - b.right, a.sill - b.sill, a.head - b.head)) < 1e-9;
}

bool isNear(const Box3 &a, const Box3 &b) { return glm::distance(a.min, b.min) + glm::distance(a.max, b.max) < 1e-7; }

/// From the middle of an opening, in its width and height and in mm across the wall.
glm::dmat4 openingMatrix(const WholeWall &wall, const glm::dmat4 &fromWall, const WallOpening &hole)
{
    // The wall's own box is one unit long on each axis, so shares can be added to its corner. An
    // opening from 0.2 to 0.4 has its middle at 0.3, and the 1 puts it halfway through the
    // thickness.
    const Vec3 middle = wall.box.min + Vec3(hole.left + hole.right, 1, hole.sill + hole.head) / 2.0;
    // The axis across is brought to length 1, so that a wall that gets thicker doesn't stretch its
    // doors in depth. Width and height must not be 0, as wayOf() inverts this matrix.
    return {fromWall[0] * (hole.right - hole.left), glm::normalize(fromWall[1]), fromWall[2] * (hole.head - hole.sill),
            fromWall * glm::dvec4(middle, 1)};
}

/// The same wall, or that of a linked copy.
bool areOfSameShapes(const WholeWall &a, const WholeWall &b) { return a.model == b.model && a.pieces == b.pieces; }

// As the wall is one unit long on each axis, the columns of this matrix are its length, thickness
// and height in the scene. carryFittings() compares their lengths to see whether the wall has
// another size.
glm::dmat4 wallToScene(const WholeWall &wall) { return matrixBetween(wall.part, 0) * placementMatrix(wall.placement); }

/// A stretch of the wall after this change of the wall's own coordinates. It may lie beyond the ends.
WallOpening after(const glm::dmat4 &change, const WallOpening &hole, const Box3 &wall)
{
    // When a wall of 2000 grows to 4000 at its right end, an opening from 0.5 to 0.8 comes out as
    // 0.25 to 0.4: the same place in the scene, in shares of the longer wall.
    const Vec3 low = transformed(change, wall.min + Vec3(hole.left, 0, hole.sill)) - wall.min;
    const Vec3 high = transformed(change, wall.min + Vec3(hole.right, 0, hole.head)) - wall.min;
    return {low.x, high.x, low.z, high.z};
}

constexpr double Pull = 300, Away = 600; // mm: so near to a wall the mouse means that, and so far its own no more
constexpr double Slip = 100;             // mm: so far a hand misses the wall that it means
constexpr double Open = 0.9;             // of a wall in which all has to shrink

/// From left to right, between these ends. They keep their length and place while there is room, else they move closer
/// together, and when that is not enough, all shrink alike.
void fitBetween(double from, double to, std::span<WallOpening> holes)
{
    double length = 0;
    for (const WallOpening &hole : holes)
        length += hole.right - hole.left;
    // Two openings of 0.6 between 0 and 1 need 1.2. They shrink by 0.9 / 1.2 to 0.45, and the
    // remaining tenth makes three gaps of 0.033, so they end up at 0.033 to 0.483 and 0.517 to
    // 0.967.
    if (length > to - from + 1e-9) {
        const double share = Open * (to - from) / length, gap = (1 - Open) * (to - from) / double(holes.size() + 1);
        for (WallOpening &hole : holes) {
            const double its = (hole.right - hole.left) * share;
            hole.left = from + gap;
            hole.right = from = hole.left + its;
        }
        return;
    }
    const auto move = [](WallOpening &hole, double way) {
        hole.left += way;
        hole.right += way;
    };
    // This pass pushes to the right whatever begins before its left neighbour ends, and may push
    // the last ones past the end. 0.3 to 0.7 and 0.6 to 1.0 become 0.3 to 0.7 and 0.7 to 1.1.
    for (WallOpening &hole : holes) {
        move(hole, std::max(0.0, from - hole.left));
        from = hole.right;
    }
    // The way back from the right end brings them in again: 0.7 to 1.1 goes to 0.6 to 1.0 and
    // pushes the first to 0.2 to 0.6. As the lengths fit, this can't push the first one out on the
    // left.
    for (WallOpening &hole : std::views::reverse(holes)) {
        move(hole, std::min(0.0, to - hole.right));
        to = hole.left;
    }
}

/// The same for its height. What is higher than the wall shrinks towards the foot.
void fitUpright(WallOpening &hole)
{
    // A foot below the wall counts as the fixed point, else the wall's own foot does. An opening
    // from 0.2 to 1.4 is higher than the wall, so it is scaled by 0.9 / 1.4 and becomes 0.13 to
    // 0.9.
    const double foot = std::min(hole.sill, 0.0), share = Open / (hole.head - foot);
    if (hole.head - hole.sill > 1 + 1e-9) {
        hole.sill = (hole.sill - foot) * share;
        hole.head = (hole.head - foot) * share;
        return;
    }
    // With a height of at most 1 it can stick out at one end only, so at most one of the two terms
    // counts: -0.1 to 0.7 goes up to 0 to 0.8, and 0.4 to 1.2 down to 0.2 to 1.
    const double way = std::max(0.0, -hole.sill) + std::min(0.0, 1 - hole.head);
    hole.sill += way;
    hole.head += way;
}

/// Above it or beside it there is a wall of a floor plan, which has no openings that could go along.
bool standsInBody(const SceneObject &part)
{
    constexpr double Beside = 30;
    const Corners c = part.corners();
    const Vec3 middle = (c[0] + c[7]) / 2.0, along = c[1] - c[0], across = c[2] - c[0], up = c[4] - c[0];
    // Three points just outside the part: above its top and beyond both of its ends. None is
    // needed below, where a door has the floor.
    const Vec3 sides[] = {up / 2.0 + glm::normalize(up) * Beside, along / 2.0 + glm::normalize(along) * Beside,
                          -along / 2.0 - glm::normalize(along) * Beside};
    // The ray starts 30 mm before the part's front and ends 30 mm behind its back, so a wall face
    // that lies a little deeper or further out than the part is still met.
    const double reach = glm::length(across) + 2 * Beside;
    const Vec3 way = glm::normalize(across);
    return std::ranges::any_of(sides, [&](const Vec3 &side) {
        return std::ranges::any_of(wholeHouseAlong({middle + side - way * (reach / 2), way}, {&part, 1}),
                                   [&](const PickHit &hit) {
                                       return hit.distance < reach && isWall(hit) && isOfFloorPlan(hit.part) &&
                                              Qmi_GetShapeType(hit.model, hit.shape) != int(ShapeKind::Wall);
                                   });
    });
}
} // namespace

// Without a recorded hole this is the one that would be cut for the box, so the callers can sort
// and carry both kinds alike.
WallOpening WallOpenings::Passage::opening() const { return hole.value_or(openingFor(box)); }

/// The same for the fitting in another place. The opening goes along with it, and ends where the wall ends.
WallOpening WallOpenings::Passage::openingAt(const Box3 &now) const
{
    if (!hole || isNear(box, now))
        return opening(); // to the last digit
    // An edge keeps its share of the fitting's box: for a box from 0.2 to 0.4 a hole edge at 0.25
    // lies at a quarter, and in a box from 0.5 to 0.7 it comes to 0.55. The box must have a width
    // and a height, as they divide here.
    const auto edge = [&](int axis, double at, bool isUpper) {
        const double share = (at - box.min[axis]) / (box.max[axis] - box.min[axis]);
        // Where the fitting reached past the wall's end, its hole was cut short there and its
        // share says nothing. The box's own edge is taken instead: a box from 0.9 to 1.1 with a
        // hole up to 1, moved to 0.7 to 0.9, gets a hole up to 0.9 and not to 0.8.
        const bool isBeyond = isUpper ? box.max[axis] > 1 : box.min[axis] < 0;
        return std::clamp(glm::mix(now.min[axis], now.max[axis], isBeyond ? double(isUpper) : share), 0.0, 1.0);
    };
    return {edge(0, hole->left, false), edge(0, hole->right, true), edge(2, hole->sill, false),
            edge(2, hole->head, true)};
}

bool WallOpenings::KnownFitting::hasHole() const
{
    // One wall with a hole is enough. The first passage may have none even then, so whoever needs
    // that one asks passages[0].hole itself.
    return std::ranges::any_of(passages, [](const Passage &passage) { return passage.hole.has_value(); });
}

// The thickness comes first, since its objects are what the ends and the slabs start from. Without
// placed objects, in the wall-opening mode or with a storey among them the walls are concerned
// from the start; else holderOf() decides.
WallOpenings::WallOpenings(const std::vector<SceneObject> &placed)
    : m_before(Qmi_Snapshot()), m_placed(placed), m_thickness(placed), m_ends(m_thickness.objects()),
      m_slabs(m_ends, m_thickness.objects()),
      m_isConcerned(placed.empty() || g_OpenWindowMode || std::ranges::any_of(placed, isStorey))
{
    // A holder is an index into this list. cutBehindWalls() counts on the placed objects coming
    // first in it, in the order of the caller.
    for (const SceneObject &object : m_thickness.objects())
        m_changing.push_back({object, object.placement(), object.ownBox(), matrixBetween(object.frame(), 0),
                              object.isShape() ? wholeWall(object.frame(), object.shape) : WholeWall()});
    for (const SceneObject &object : placed)
        if (isPiece(object))
            m_rooms.emplace_back(object);
    // Gives the changing object that takes this wall or part along, or -1, and notes by the way
    // that the move concerns walls. A single shape holds the wall that it is a piece of; a fitting
    // comes without a wall, so that just parts can hold it.
    const auto holderOf = [this](int part, const WholeWall &wall = {}) {
        const auto holder = std::ranges::find_if(m_thickness.objects(), [&](const SceneObject &object) {
            return object.isShape() ? object.model == wall.model && std::ranges::count(wall.pieces, object.shape) > 0
                                    : isPartWithin(part, object.part);
        });
        const bool isHeld = holder != m_thickness.objects().end();
        m_isConcerned |= isHeld;
        return isHeld ? int(holder - m_thickness.objects().begin()) : -1;
    };
    const std::vector<WallFrame> frames = framesOf(wallsWithin(0));
    // In the order of the frames, as the wall numbers of a fitting are used for both lists. At
    // first all openings of a wall count as free; the loop below takes away those that have a
    // fitting.
    for (const WallFrame &frame : frames)
        m_walls.push_back({frame.wall(), wallToScene(frame.wall()), holderOf(frame.wall().part, frame.wall()),
                           frame.wall().openings});
    for (const Fitting &fitting : fittingsAmong(frames)) {
        const SceneObject &part = fitting.part;
        const Corners corners = part.corners();
        const int holder = holderOf(part.part);
        // Placed means that the caller moves this part itself. One that lies within a moved part
        // goes along with that and isn't placed.
        KnownFitting known{part,
                           holder >= 0 && m_changing[holder].object == part,
                           whereaboutsOf(part),
                           matrixBetween(part.frame(), 0),
                           {},
                           {}};
        for (const int wall : fitting.walls) {
            Passage &passage = known.passages.emplace_back(Passage{wall, frames[wall].boxOf(corners), {}});
            if (const int hole = frames[wall].openingOf(corners); hole >= 0) {
                passage.hole = frames[wall].wall().openings[hole];
                // Linked copies of a wall share its openings. An opening filled in one copy is
                // therefore free in none of them.
                for (KnownWall &other : m_walls)
                    if (areOfSameShapes(other.wall, m_walls[wall].wall))
                        std::erase(other.free, *passage.hole);
            }
        }
        if (!known.passages.empty()) {
            const int wall = known.passages[0].wall;
            known.home = known.passages[0].opening();
            // Something crosses the wall where it stands, so it got no hole. openWalls() looks at
            // its walls at each step, and so can give it one as soon as nothing is in the way.
            known.isShutOut = !known.hasHole() && isCrossed(part, fitting.walls, frames);
            known.isPlaced &= m_walls[wall].holder < 0; // else the wall takes it along
            const glm::dmat4 toFrame = glm::inverse(known.frameToScene) * m_walls[wall].toScene;
            // It stands beside its proper place, as the wall had no room for it. The way from
            // there to its home, brought into the coordinates of the wall, moves the opening to
            // where it would be with enough room.
            if (known.start.hasGivenWay())
                known.home = after(glm::inverse(toFrame) * placementMatrix(known.start.home) *
                                       glm::inverse(placementMatrix(known.start.now)) * toFrame,
                                   known.home, m_walls[wall].wall.box);
        }
        // Kept for the whole move, so that settle() still tells the reason when the fitting has
        // already left the floor plan's wall.
        m_wasInBody |= known.isPlaced && known.passages.empty() && standsInBody(part);
        m_fittings.push_back(known);
    }
    if (std::ranges::any_of(placed, [](const SceneObject &object) {
            return object.isShape() && isWallShape(object.model, object.shape);
        }))
        std::ranges::for_each(thingsOnWalls(), [this](const HungThing &thing) { addHung(thing); });
}

/// Who places a wall takes along what hangs there.
void WallOpenings::addHung(const HungThing &thing)
{
    // What hangs on a door or window belongs to the first wall of that fitting; else it belongs to
    // the wall whose piece was hit. -1 when it is neither.
    const auto wallAt = [&](const PickHit &hit) {
        const auto fitting = fittingOf(hit);
        const auto known = fitting ? std::ranges::find(m_fittings, *fitting, &KnownFitting::part) : m_fittings.end();
        if (known != m_fittings.end() && !known->passages.empty())
            return known->passages[0].wall;
        const auto wall = std::ranges::find_if(m_walls, [&](const KnownWall &wall) {
            return wall.wall.part == hit.part && std::ranges::count(wall.wall.pieces, hit.shape) > 0;
        });
        return wall != m_walls.end() ? int(wall - m_walls.begin()) : -1;
    };
    const SceneObject part = SceneObject::Part(thing.part);
    const int wall = wallAt(thing.on[0]);
    // Its parent is among the moved parts and takes it along already; carrying it here as well
    // would move it twice.
    const bool goesAlong = std::ranges::any_of(m_changing, [&](const Changing &changing) {
        return !changing.object.isShape() && changing.object != part && isPartWithin(part.part, changing.object.part);
    });
    if (wall < 0 || goesAlong || part.isLocked())
        return;
    // With a placed wall, or when it is moved itself, the thing is taken by carryHung() from where
    // it stands at that moment, and not from its start.
    const bool isPlaced = m_walls[wall].holder >= 0 || std::ranges::count(m_changing, part, &Changing::object) > 0;
    const Box3 box = WallFrame(m_walls[wall].wall).boxOf(part.corners());
    m_hung.push_back({part, isPlaced, whereaboutsOf(part), matrixBetween(part.frame(), 0), {{wall, box, {}}}, {}});
}

bool WallOpenings::holds(const SceneObject &object) const
{
    const auto known = std::ranges::find(m_fittings, object, &KnownFitting::part);
    return g_OpenWindowMode || (known != m_fittings.end() && known->hasHole());
}

/// What stands behind a wall and is longer doesn't go along as a whole. Then all is known anew.
void WallOpenings::cutBehindWalls()
{
    // The cut has to be made where the walls stood before the move. So the placed objects go back
    // to their start, all is recorded there, and at the end they return to the places noted here.
    std::vector<Placement> to;
    for (const SceneObject &object : m_placed)
        to.push_back(object.placement());
    const auto place = [this](auto placementOf) {
        for (size_t i = 0; i < m_placed.size(); ++i)
            m_placed[i].setPlacement(placementOf(i));
    };
    place([this](size_t i) { return m_changing[i].start; });
    const std::vector<KnownFitting> hung = m_hung;
    // The assignment replaces all members, the list of hanging things included, hence the copy
    // above. It is also why settle() sets m_isBegun after this call and not before.
    if (cutBehind(m_placed)) {
        *this = WallOpenings(std::vector(m_placed));
        m_hung.clear();
        for (const HungThing &thing : thingsOnWalls())
            addHung(thing);
        std::erase_if(m_hung, [&](KnownFitting &now) {
            const auto before = std::ranges::find(hung, now.part, &KnownFitting::part);
            now.isPlaced = before != hung.end() && before->isPlaced; // a piece that was cut off takes nothing along
            return before == hung.end();
        });
    }
    place([&](size_t i) { return to[i]; });
}

WallOpenings::Now WallOpenings::wallsNow() const
{
    // Cutting other openings gives a wall other pieces, so a list of pieces doesn't tell which
    // wall it was. The id of its lowest piece does, together with the part.
    const auto idOf = [](const WholeWall &wall) {
        return wall.shapes[std::ranges::min_element(wall.pieces) - wall.pieces.begin()]->id; // that piece stays
    };
    Now now;
    for (WholeWall &wall : wallsWithin(0)) {
        now.asTheyAre.push_back(wall);
        const auto known = std::ranges::find_if(m_walls, [&, id = idOf(wall)](const KnownWall &known) {
            return known.wall.part == wall.part && idOf(known.wall) == id;
        });
        now.known.push_back(known != m_walls.end() ? int(known - m_walls.begin()) : -1);
        // A wall that is new, or whose openings, box or place differ from the start. The
        // comparison is exact, so a wall that nothing has touched counts as unchanged.
        now.haveChanged.push_back(known == m_walls.end() || known->wall.openings != wall.openings ||
                                  known->wall.box != wall.box || known->toScene != wallToScene(wall));
        // The frames get the openings from before the move, while asTheyAre keeps those that are
        // cut at present. Whoever looks for the old hole of a fitting needs the former, and
        // openWalls() compares with the latter.
        if (known != m_walls.end())
            wall.openings = known->wall.openings;
        now.walls.emplace_back(wall);
    }
    return now;
}

/// Where the wall has gone with what the caller has placed, before that became larger or smaller.
glm::dmat4 WallOpenings::beforeItsNewSize(const KnownWall &known) const
{
    if (known.holder < 0)
        return known.toScene;
    const auto &[object, start, box, frameToScene, wall] = m_changing[m_thickness.leaderOf(known.holder)];
    // A wall shape is looked up anew, as its pieces may be others by now. Its entry is empty for a
    // part, which is asked directly.
    const Placement now = wall.pieces.empty() ? object.placement() : currentWall(wall).placement;
    // The way of the holder from its start to its present place, with the change of size left out,
    // applied to the wall as it was. With this, the doors of a wall that is pulled longer stay
    // where they are.
    return frameToScene * placementMatrix(withoutNewSize(box, start, now)) *
           glm::inverse(frameToScene * placementMatrix(start)) * known.toScene;
}

/// In the scene, when an opening of the wall becomes another one where that is now.
glm::dmat4 WallOpenings::KnownWall::wayOf(const WallOpening &before, const WholeWall &now,
                                          const WallOpening &hole) const
{
    // Takes the old opening to the new one, its size included: from 800 mm to 1000 mm wide, what
    // stands in it gets 1.25 times as wide. Across the wall it remains in mm.
    return openingMatrix(now, wallToScene(now), hole) * glm::inverse(openingMatrix(wall, toScene, before));
}

Placement WallOpenings::KnownFitting::carriedBy(const glm::dmat4 &way, const Placement &from) const
{
    // The way is given in the scene and the placement in the part's frame. So it goes out through
    // the frame as it was and back through the frame as it is now.
    const Placement to = carried(from, matrixBetween(0, part.frame()) * way * frameToScene);
    return isFinite(to) ? to : from;
}

/// They stay between the free openings, in their order from left to right. One that has found no hole is in nobody's
/// way.
std::vector<WallOpening> WallOpenings::placesFor(const std::vector<const KnownFitting *> &fittings,
                                                 std::vector<WallOpening> homes) const
{
    std::ranges::for_each(homes, fitUpright);
    // Goes run by run. With a free opening from 0.4 to 0.5 and fittings at 0.1, 0.2 and 0.7, the
    // first two share the room from 0 to 0.4 and the third has that from 0.5 to 1. The fittings
    // must come sorted as carryFittings() does it, and homes in the same order.
    for (size_t first = 0, next = 0; first < fittings.size(); first = next) {
        const Passage &passage = fittings[first]->passages[0];
        double from = 0, to = 1;
        for (const WallOpening &free : passage.hole ? m_walls[passage.wall].free : std::vector<WallOpening>())
            free.left < passage.hole->left ? from = std::max(from, free.right) : to = std::min(to, free.left);
        // One without a hole ends the run and makes one of its own over the whole wall, so it
        // pushes nobody and nobody pushes it.
        const auto isBeside = [&](const Passage &other) { return passage.hole && other.hole && other.hole->left < to; };
        while (++next < fittings.size() && isBeside(fittings[next]->passages[0]))
            ;
        fitBetween(from, to, std::span(homes).subspan(first, next - first));
    }
    return homes;
}

void WallOpenings::carryFittings(const Now &now) const
{
    for (int i = 0; i < std::ssize(now.walls); ++i) {
        std::vector<const KnownFitting *> own;
        // A fitting that goes through several walls is carried by its first one, else it would be
        // moved once for each of them.
        for (const KnownFitting &fitting : m_fittings)
            if (!fitting.isPlaced && !fitting.passages.empty() && fitting.passages[0].wall == now.known[i] &&
                fitting.part.exists())
                own.push_back(&fitting);
        if (own.empty())
            continue;
        // There is a number here and not -1, because a fitting in own has matched it.
        const KnownWall &known = m_walls[now.known[i]];
        const WholeWall &wall = now.walls[i].wall();
        const glm::dmat4 to = wallToScene(wall), toNow = glm::inverse(to) * beforeItsNewSize(known);
        const auto isAsLong = [&](int axis) {
            return std::abs(glm::length(to[axis]) - glm::length(known.toScene[axis])) < 1e-6;
        };
        // A wall that the caller doesn't hold and that keeps its height has at most got other
        // ends. Its fittings stay where they were at the start, even if they had to give way in an
        // earlier step.
        const bool onlyEndsFollow = known.holder < 0 && isAsLong(2); // another wall, which may go back
        if (!now.haveChanged[i] || onlyEndsFollow) {
            for (const KnownFitting *fitting : own)
                setWhereabouts(fitting->part, fitting->start);
            continue;
        }
        // Those with a hole come first, then from left to right, as placesFor() expects it.
        std::ranges::sort(own, {}, [](const KnownFitting *fitting) {
            return std::pair(!fitting->passages[0].hole, fitting->passages[0].opening().left);
        });
        std::vector<WallOpening> homes, places;
        for (const KnownFitting *fitting : own) {
            // The home is where the opening would be if the wall had kept its size, and may lie
            // beyond the end. When a wall of 4000 shrinks to 2000, a window from 0.6 to 0.8 has
            // its home at 1.2 to 1.6.
            homes.push_back(after(toNow, fitting->home, wall.box));
            places.push_back(fitting->passages[0].opening());
        }
        // With another length or height the places come from the homes; the window at 1.2 to 1.6
        // is pushed to 0.6 to 1. Else the shares of the start hold as they are.
        if (!isAsLong(0) || !isAsLong(2))
            places = placesFor(own, homes);
        for (size_t j = 0; j < own.size(); ++j) {
            const auto at = [&](const WallOpening &hole) {
                return own[j]->carriedBy(known.wayOf(own[j]->home, wall, hole), own[j]->start.home);
            };
            // Both are kept, the place and the home, so that the window finds its old place again
            // when the wall gets longer.
            setWhereabouts(own[j]->part, {at(places[j]), at(homes[j])});
        }
    }
}

/// They go along with a piece that was cut off behind a wall, and stay before a wall that ends elsewhere as much as
/// they were.
void WallOpenings::carryHung(const Now &now) const
{
    for (const KnownFitting &hung : m_hung) {
        const auto &[number, box, hole] = hung.passages[0];
        const auto wall = std::ranges::find(now.known, number) - now.known.begin();
        // Back to the start first, so that a thing whose wall has gone or is unchanged again
        // doesn't stay where the last step put it.
        if (!hung.isPlaced)
            setWhereabouts(hung.part, hung.start);
        if (wall == std::ssize(now.known) || !now.haveChanged[wall])
            continue;
        const KnownWall &known = m_walls[number];
        const WallFrame &frame = now.walls[wall];
        const glm::dmat4 change = beforeItsNewSize(known) * glm::inverse(known.toScene);
        const auto [here, home] = hung.isPlaced ? whereaboutsOf(hung.part)
                                                : Whereabouts{hung.carriedBy(change, hung.start.now),
                                                              hung.carriedBy(change, hung.start.home)};
        // This really moves the part in order to measure it. The last call below is the one with
        // here, and the shift starts from where that leaves the part, so the order of the calls
        // matters.
        const auto boxAt = [&](const Placement &placement) {
            hung.part.setPlacement(placement);
            return frame.boxOf(hung.part.corners());
        };
        const Box3 at = boxAt(home);
        const double share = hung.start.hasGivenWay() ? 0 : glm::length(known.toScene[0]) / frame.size().x,
                     way = wayWithinWall({Vec3(0), Vec3(1)}, box, at, 0, share);
        // The way that is missing from here to the home, corrected for the ends of the wall, as a
        // share of its length and then in mm.
        const double along = (at.min.x + way - boxAt(here).min.x) * frame.size().x;
        if (std::abs(along) > 1e-3)
            hung.part.shift(glm::normalize(frame.corners()[1] - frame.corners()[0]) * along);
        const Placement to = hung.part.placement();
        // What ends within a thousandth of a mm of its home gets exactly that, so that it doesn't
        // count as having given way.
        setWhereabouts(hung.part, {glm::distance(to.position, home.position) < 1e-3 ? home : to, home});
    }
}

/// Those that were there and those that have come; in the wall-opening mode all that comes or moves.
std::vector<WallOpenings::KnownFitting> WallOpenings::fittingsNow() const
{
    std::vector<KnownFitting> fittings = m_fittings;
    // A fitting may have been deleted since the start. openWalls() still goes through m_fittings
    // itself, to close the hole that such a one has left.
    std::erase_if(fittings, [](const KnownFitting &fitting) { return !fitting.part.exists(); });
    const auto add = [&](const SceneObject &part) {
        if (!part.isShape() && std::ranges::count(fittings, part, &KnownFitting::part) == 0)
            fittings.push_back({part, true, whereaboutsOf(part), {}, {}, {}});
    };
    const auto isNew = [this](int part) { return m_before->parts.get(part) == nullptr; };
    // New is what the snapshot from before the move doesn't have. In the wall-opening mode a new
    // part counts if its parent isn't new, so that the inner parts of something added make no
    // holes of their own.
    for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part))
        if (isNew(part) &&
            (isFitting(part) || part == m_counted || (g_OpenWindowMode && !isNew(Qmi_GetParentPartsIndex(part)))))
            add(SceneObject::Part(part));
    for (const Changing &changing : m_changing)
        if (g_OpenWindowMode)
            add(changing.object);
    return fittings;
}

/// A new wall takes a door that stands there, whatever its direction; one that the caller has moved, a door that fits.
bool WallOpenings::isReached(const KnownFitting &fitting, const Now &now) const
{
    if (!fitting.passages.empty())
        return false;
    const std::vector<int> any = wallsToFit(fitting.part, now.walls, 0), fits = wallsThrough(fitting.part, now.walls);
    const auto isNew = [&](int wall) { return now.known[wall] < 0; };
    // This may be asked only after isNew() has said no: a new wall has the number -1, which is no
    // index into m_walls.
    const auto hasMoved = [&](int wall) { return now.haveChanged[wall] && m_walls[now.known[wall]].holder >= 0; };
    return (!any.empty() && isNew(any[0])) || (!fits.empty() && (isNew(fits[0]) || hasMoved(fits[0])));
}

/// Who pushes it along its wall past the end means the place there, not the air outside or the wall across. A hand that
/// is unsteady, or comes round something, doesn't take it out: that needs clearly more than half a metre, or another
/// wall that it comes into. Beside its own a wall is meant that goes on there, or that is nearer.
std::vector<int> WallOpenings::wallsFor(const KnownFitting &fitting, const Now &now, Place place) const
{
    const Corners corners = fitting.part.corners();
    const double reach = place == Pulled ? Pull : 0;
    const std::vector<int> there = wallsToFit(fitting.part, now.walls, reach);
    // The walls that it stood in, by their present numbers; those that have gone are left out.
    std::vector<int> former;
    for (const Passage &passage : fitting.passages)
        if (const auto wall = std::ranges::find(now.known, passage.wall); wall != now.known.end())
            former.push_back(int(wall - now.known.begin()));
    if (place == Exact || former.empty())
        return there;
    const WallFrame &own = now.walls[former[0]];
    if (place == Kept)
        return former;
    const auto isAlong = [&](const std::vector<int> &walls) { return now.walls[walls[0]].isParallelTo(own); };
    // In mm from the middle of the wall's thickness to that of the part. In a wall of 100 mm a box
    // from 0.5 to 1.5 across gives (2 - 1) / 2 * 100 = 50.
    const auto wayTo = [&corners](const WallFrame &wall) {
        const Box3 box = wall.boxOf(corners);
        return std::abs(box.min.y + box.max.y - 1) / 2 * wall.size().y;
    };
    // Still near to its own wall. A parallel wall there takes it if it is less than 100 mm further
    // away than its own; a wall across doesn't.
    if (own.isInLine(corners, reach)) {
        const bool goesOn = !there.empty() && isAlong(there) && wayTo(now.walls[there[0]]) < wayTo(own) + Slip;
        return goesOn ? there : former;
    }
    if (!own.isInLine(corners, Away))
        return there;
    // Between the two distances it hasn't clearly left its wall. Another one gets it only if it
    // crosses the first and the part is already in it, without any reach.
    const std::vector<int> into = wallsToFit(fitting.part, now.walls, 0);
    return into.empty() || isAlong(into) ? former : into;
}

/// Into another wall at which the mouse points, unless its own is near; far from that, also into one that is only near.
/// One that stands across takes it by its middle, wherever the mouse holds it. The grid leads it along its wall, never
/// out of it.
std::vector<int> WallOpenings::pullInto(const KnownFitting &fitting, const Now &now, const Vec3 &pointed) const
{
    const SceneObject &part = fitting.part;
    const auto own =
        fitting.passages.empty() ? now.known.end() : std::ranges::find(now.known, fitting.passages[0].wall);
    if (own == now.known.end())
        return wallsFor(fitting, now, Pulled);
    const WallFrame &wall = now.walls[own - now.known.begin()];
    const Placement start = part.placement();
    const Corners corners = part.corners();
    // From the middle of the part to the mouse, in plan only, so that the height remains as it is.
    const Vec3 way(glm::dvec2(pointed) - glm::dvec2(corners[0] + corners[7]) / 2.0, 0),
        across = glm::normalize(wall.corners()[2] - wall.corners()[0]);
    part.shift(way);
    const Box3 box = wall.boxOf(part.corners());
    // How far the middle of the part is past the nearer end; negative within the wall. For a box
    // from 1.1 to 1.3 at a wall of 4000 mm it is (|2.4 - 1| - 1) / 2 * 4000 = 800, and so beyond
    // Away.
    const double past = (std::abs(box.min.x + box.max.x - 1) - 1) / 2 * wall.size().x; // its end
    const bool isAway = past >= Away || !wall.isInLine(part.corners(), Away);
    std::vector<int> there;
    if (isAway || !wall.isInLine(part.corners(), Pull))
        there = wallsToFit(part, now.walls, Slip);
    if (there.empty() && isAway)
        there = wallsToFit(part, now.walls, Pull);
    if (!there.empty() && !now.walls[there[0]].isParallelTo(wall)) {
        const Vec3 origin = part.toView(part.placement().position);
        // This way out leaves the part at the mouse, on the grid, and fitIn() goes on from there.
        // The others put it back to where the caller had it.
        part.shift(RX_MAIN::SnapToGrid(origin, RX_MAIN::Snap::ButAxis, 2) - origin);
        return there;
    }
    part.setPlacement(start);
    if (there.empty()) {
        // The part follows the mouse just across its wall for this question. Thus the distance of
        // the mouse decides whether it leaves the wall, while its place along it remains that of
        // the caller.
        part.shift(across * glm::dot(way, across));
        there = wallsFor(fitting, now, Pulled);
        part.setPlacement(start);
    }
    return there;
}

/// Coming from beside the wall, the part goes into the middle of its thickness and stays between its foot and its top,
/// a window that lay on the floor at its usual height.
void WallOpenings::fitIn(const KnownFitting &fitting, const Now &now, Place place,
                         const std::optional<Vec3> &pointed) const
{
    constexpr double OnFloor = 100;
    const SceneObject &part = fitting.part;
    const std::vector<int> walls =
        place == Pulled && pointed ? pullInto(fitting, now, *pointed) : wallsFor(fitting, now, place);
    if (walls.empty())
        return;
    const WallFrame &wall = now.walls[walls[0]];
    const int known = now.known[walls[0]];
    if (known < 0 && wall.openingOf(part.corners()) >= 0)
        return; // it has come with the wall
    Placement to = part.placement();
    // Turns it by the smaller angle, so that it keeps its front on the same side. In a wall at 90
    // degrees, a door at 275 is 5 off from the nearest half turn and goes to 270, not to 90.
    to.rotation.z = cleanAngle(to.rotation.z - std::remainder(to.rotation.z - wallDirection(wall.wall(), part), 180));
    part.setPlacement(to);
    if (place == Exact)
        return;

    // A new wall has the number -1, which no passage has, and so never counts as its own.
    const auto stood = std::ranges::find(fitting.passages, known, &Passage::wall);
    const bool isOwnWall = stood != fitting.passages.end();
    // Another scale than at the start means that an edge was pulled. Then the edges are stopped
    // one by one; moving the whole part would also move the edge that has to stay.
    if (isOwnWall && part.placement().scale != fitting.start.now.scale)
        return stopEdges(fitting, walls, now);
    const Box3 box = wall.boxOf(part.corners()), whole{Vec3(0), Vec3(1)}, start = isOwnWall ? stood->box : whole;
    const Vec3 size = box.max - box.min, middle = (box.min + box.max) / 2.0;
    const bool isDoor = size.z * wall.size().z >= HeadRoom;
    const bool liesThere = !fitting.hasHole() && !isDoor && isFitting(part.part) && box.min.z * wall.size().z < OnFloor;
    // Brings the top to the usual lintel; the call of wayWithinWall() below then works with the
    // raised box.
    const Vec3 rise(0, 0, liesThere ? UsualLintel / wall.size().z - box.max.z : 0);
    const bool keepsDepth = fitting.hasHole() || (isOwnWall && place == Kept);
    // Whoever had a hole keeps its depth in the wall, also when it changes to another one; 0.5 is
    // the middle of the thickness.
    const double depth = keepsDepth ? (fitting.passages[0].box.min.y + fitting.passages[0].box.max.y) / 2 : 0.5;
    Vec3 way(0, depth - middle.y, rise.z + wayWithinWall(whole, start, {box.min + rise, box.max + rise}, 2, 1));
    // One that the caller hasn't placed keeps its place along the wall, unless a free opening
    // takes it in below.
    if (fitting.isPlaced) {
        const Stretch its = isOwnWall ? Stretch{start.min.x, start.max.x} : Stretch();
        way.x = wayBetweenWalls(part, walls, now.walls, its, pointed)
                    .value_or(wayWithinWall(whole, start, box, 0, 1)); // too wide, but past no end
    }
    const std::vector<WallOpening> free = freeIn(now, walls[0]);
    // A free opening around the middle of the part is taken as its place, and overrules what was
    // reckoned before along the wall and upright.
    const auto hole = std::ranges::find_if(
        free, [&](const WallOpening &hole) { return hole.left < middle.x && middle.x < hole.right; });
    if (hole != free.end()) {
        way.x = (hole->left + hole->right) / 2 - middle.x;
        // A door stands on the sill of the opening, a window goes up to its head. One from 0.05 to
        // 0.95 at a head of 0.8 would go down by 0.15, but stops after 0.05 at the foot of the
        // wall.
        way.z = isDoor ? hole->sill - box.min.z : std::max(hole->head - box.max.z, -box.min.z);
    }
    const glm::dmat4 fromWall = matrixBetween(wall.wall().part, part.frame()) * placementMatrix(wall.wall().placement);
    // The way is in shares of the wall, so it is turned into mm in the part's frame; without the
    // wall's position, as it is a direction. Rounding keeps the noise of the matrices out of the
    // placement.
    to.position = glm::round((to.position + glm::dmat3(fromWall) * way) * 1e6) / 1e6;
    if (way != Vec3(0) && isFinite(to))
        part.setPlacement(to);
}

/// A door or window that has got another size: the edge that was pulled stops at the next opening, at a wall that meets
/// this one and at its ends, and the other one stays.
void WallOpenings::stopEdges(const KnownFitting &fitting, const std::vector<int> &walls, const Now &now) const
{
    const WallFrame &wall = now.walls[walls[0]];
    const auto passageOf = [&](int number) {
        return std::ranges::find(fitting.passages, now.known[number], &Passage::wall);
    };
    // The fitting must have stood in this wall before, since its old box is needed. fitIn() calls
    // this for such a wall only.
    const Box3 stood = passageOf(walls[0])->box, box = wall.boxOf(fitting.part.corners());
    std::vector<Stretch> taken;
    for (const int number : cutBy(fitting.part.corners(), walls[0], now.walls))
        for (const WallOpening &hole : now.walls[number].wall().openings)
            if (const auto own = passageOf(number); own == fitting.passages.end() || own->hole != hole) {
                // The opening may belong to another wall behind or before this one, so it is
                // measured anew in the shares of this one.
                const Box3 other = wall.boxOf(now.walls[number].cornersOf(hole));
                taken.push_back({other.min.x, other.max.x});
            }
    const Stretch room = roomAlong(fitting.part, walls, now.walls, {stood.min.x, stood.max.x}, taken).back();
    // If the room ends at 0.6, a window pulled from 0.2 to 0.7 becomes 0.2 to 0.6. Upright the
    // wall is the limit, or the old edge where that already lay beyond it.
    const WallOpening pulled{box.min.x, box.max.x, box.min.z, box.max.z},
        stopped{std::max(box.min.x, room.from), std::min(box.max.x, room.to),
                std::max(box.min.z, std::min(stood.min.z, 0.0)), std::min(box.max.z, std::max(stood.max.z, 1.0))};
    // Takes the pulled opening to the stopped one, and the part with it: in the example it gets
    // 0.4 / 0.5 = 0.8 times as wide, and its left edge stays.
    const glm::dmat4 back = m_walls[now.known[walls[0]]].wayOf(pulled, wall.wall(), stopped);
    if (!isNear(pulled, stopped))
        fitting.part.setPlacement(fitting.carriedBy(back, fitting.part.placement()));
}

/// They are shares of a wall that the caller sizes, and stay where they are when a neighbour makes it longer.
std::vector<WallOpening> WallOpenings::freeIn(const Now &now, size_t wall) const
{
    // Nothing is known of a new wall from before the move, so all that it has brought along counts
    // as free.
    if (now.known[wall] < 0)
        return now.asTheyAre[wall].openings;
    const KnownWall &known = m_walls[now.known[wall]];
    std::vector<WallOpening> free = known.free;
    for (WallOpening &hole : free)
        if (known.holder < 0) {
            // When a neighbour makes a wall of 4000 longer by 1000 at its right end, an opening
            // from 0.5 to 0.6 becomes 0.4 to 0.48 and so stays where it is. One that bringInside()
            // doesn't take keeps its old shares.
            WallOpening same =
                after(glm::inverse(wallToScene(now.asTheyAre[wall])) * known.toScene, hole, known.wall.box);
            if (bringInside(same.left, same.right) && bringInside(same.sill, same.head))
                hole = same;
        }
    return free;
}

/// Where two need the same place, the one that was there stays. Gives why something that the caller has placed got no
/// hole; empty when all is well.
QString WallOpenings::openWalls(const Now &now, const std::vector<KnownFitting> &fittings) const
{
    // The order decides who gets a place that two want: first who hasn't moved in its wall, then
    // who has, then who comes from another wall, at last who had no hole.
    enum Rank { Stays, Moves, HadAnother, HadNone };
    struct Claim {
        int rank;
        WallOpening hole;
        bool isPlaced;
    };
    std::vector<std::vector<Claim>> claims(now.walls.size());
    // Linked copies have their openings in common, so all claims on them are gathered at the first
    // wall of the same shapes. A wall always finds at least itself.
    const auto firstLike = [&now](int wall) {
        const auto isLike = [&](const WholeWall &other) { return areOfSameShapes(other, now.asTheyAre[wall]); };
        return int(std::ranges::find_if(now.asTheyAre, isLike) - now.asTheyAre.begin());
    };
    std::vector<bool> isConcerned(now.walls.size());
    for (int i = 0; i < std::ssize(now.walls); ++i)
        if (now.haveChanged[i])
            isConcerned[firstLike(i)] = true;
    const auto hasChanged = [](const KnownFitting &fitting) {
        return fitting.passages.empty() || !fitting.part.exists() ||
               matrixBetween(fitting.part.frame(), 0) * placementMatrix(fitting.part.placement()) !=
                   fitting.frameToScene * placementMatrix(fitting.start.now);
    };
    // A fitting that has moved away or been deleted makes no claim on its old wall. The wall has
    // to be noted here, or the old hole would remain.
    for (const KnownFitting &fitting : m_fittings)
        for (const Passage &passage : fitting.passages)
            if (const auto wall = std::ranges::find(now.known, passage.wall);
                wall != now.known.end() && hasChanged(fitting))
                isConcerned[firstLike(int(wall - now.known.begin()))] = true;
    QString refusal;
    for (const KnownFitting &fitting : fittings) {
        const Corners corners = fitting.part.corners();
        const std::vector<int> through = wallsThrough(fitting.part, now.walls);
        for (const int i : through) {
            const WallFrame &wall = now.walls[i];
            const Box3 box = wall.boxOf(corners);
            WallOpening hole = openingFor(box);
            // A new wall may have come with the opening that this fitting stands in, like a copy;
            // that is kept as it was cut.
            const int own = now.known[i] < 0 ? wall.openingOf(corners) : -1;
            if (own >= 0)
                hole = now.asTheyAre[i].openings[own];
            int rank = fitting.hasHole() ? HadAnother : HadNone;
            for (const Passage &passage : fitting.passages)
                if (passage.wall == now.known[i] && passage.hole) {
                    rank = isNear(passage.box, box) ? Stays : Moves;
                    hole = passage.openingAt(box);
                }
            if (fitting.isPlaced || fitting.isShutOut || hasChanged(fitting))
                isConcerned[firstLike(i)] = true;
            // A crossing wall prevents just new holes. A hole that is there already, or that goes
            // along with its wall, is claimed without that question.
            const bool isNew = own < 0 && rank != Stays && (fitting.isPlaced || rank == HadNone);
            if (!isNew || !isCrossed(fitting.part, through, now.walls))
                claims[firstLike(i)].push_back({rank, hole, fitting.isPlaced});
            else if (fitting.isPlaced)
                refusal = u"他の壁と重なるため、ここには穴を開けられません"_s;
        }
    }
    const auto isSame = [](const WallOpening &a, const WallOpening &b) { return isNear(a, b); };
    for (int i = 0; i < std::ssize(claims); ++i) {
        if (!isConcerned[i])
            continue;
        std::vector<WallOpening> openings;
        const auto isFree = [&](const WallOpening &hole) {
            return std::ranges::none_of(openings, [&](const WallOpening &other) { return overlap(other, hole); });
        };
        std::ranges::stable_sort(claims[i], {}, &Claim::rank);
        // The first claim wins, as the better ranks come first. Two fittings in linked copies may
        // want the same hole; this is no conflict and gives no refusal.
        for (const Claim &claim : claims[i])
            if (isFree(claim.hole))
                openings.push_back(claim.hole);
            else if (claim.isPlaced &&
                     std::ranges::none_of(openings, [&](const auto &other) { return isSame(other, claim.hole); }))
                refusal = u"他のドアや窓の穴と重なるため、ここには穴を開けられません"_s;
        // Free openings come last and give way to those of the fittings, so a door put into a free
        // opening replaces it.
        std::ranges::copy_if(freeIn(now, i), std::back_inserter(openings), isFree);
        std::ranges::sort(openings, {}, &WallOpening::left);
        // Sorted from left to right both lists can be compared pair by pair, and a wall whose
        // openings are the same isn't cut again.
        if (!std::ranges::equal(openings, now.asTheyAre[i].openings, isSame))
            setWallOpenings(currentWall(now.asTheyAre[i]), openings);
    }
    return refusal;
}

void WallOpenings::settle(Place place, const std::optional<Vec3> &pointed)
{
    if (!m_isConcerned)
        return;
    const auto isThere = [](const Changing &changing) { return staysInLine(changing.object, changing.start); };
    // Once in a move, and not before something leaves its line: until then nothing has to be cut
    // off behind the walls.
    if (!m_isBegun && !std::ranges::all_of(m_changing, isThere)) {
        cutBehindWalls();
        m_isBegun = true;
    }
    for (const RoomSize &room : m_rooms)
        room.settle();
    // These change walls and floors themselves, so they come before wallsNow() reads them. The
    // bystanders need to know which floors the slabs have moved, and so follow them.
    m_thickness.settle();
    m_ends.settle();
    m_slabs.settle();
    m_bystanders.settle(m_slabs.movedFloors());
    const Now now = wallsNow();
    carryFittings(now);
    carryHung(now);
    bool isInBody = false;
    const std::vector<KnownFitting> fittings = fittingsNow();
    for (const KnownFitting &fitting : fittings) {
        // A wall that came to it in an earlier step may have turned it or drawn it in. It starts
        // from its old place each time, and isReached() then decides anew.
        if (!fitting.isPlaced && fitting.passages.empty())
            setWhereabouts(fitting.part, fitting.start); // before a wall came to it
        if (fitting.isPlaced || isReached(fitting, now))
            fitIn(fitting, now, place, pointed);
        isInBody |= fitting.isPlaced && wallsThrough(fitting.part, now.walls).empty() &&
                    (m_wasInBody || standsInBody(fitting.part));
    }
    // The openings are cut when all fittings have their places, as their order of rank can only be
    // settled among all of them.
    QString refusal = openWalls(now, fittings);
    if (isInBody)
        refusal = u"この壁は間取りから作られています。ドアや窓は間取り編集プログラムで動かします"_s;
    // settle() runs with each step of a move, so a message goes out just when it differs from the
    // last one. An empty one does so too, when the reason is gone.
    if (std::exchange(m_refusal, refusal) != refusal)
        RX_UICTL::ShowStatusMessage(refusal);
}

void WallOpenings::settleAnew(const std::optional<Vec3> &pointed)
{
    // Works on a copy, so that the records of this object remain those from before; only the
    // refusal comes back.
    WallOpenings first = *this;
    first.settle(Near, pointed);
    m_refusal = first.m_refusal;
}

/// As the openings of this wall have changed.
void WallOpenings::openBehind(const KnownWall &known) const
{
    const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
    // By its shapes as they are now, for the cut may have given the wall other pieces than were
    // recorded.
    const auto isIt = [now = currentWall(known.wall)](const WallFrame &frame) {
        return areOfSameShapes(frame.wall(), now);
    };
    const int own = int(std::ranges::find_if(walls, isIt) - walls.begin());
    std::map<int, std::vector<WallOpening>> behind;
    // Calls work for each opening of the first list that has no equal in the second, with each
    // other wall that it cuts. The holes of such a wall are copied on the first call, and later
    // calls go on with that copy.
    const auto change = [&](const std::vector<WallOpening> &from, const std::vector<WallOpening> &to, auto work) {
        for (const WallOpening &hole : from)
            if (std::ranges::none_of(to, [&](const WallOpening &other) { return isNear(hole, other); })) {
                const Corners corners = walls[own].cornersOf(hole);
                for (const int wall : cutBy(corners, own, walls))
                    if (wall != own)
                        work(walls[wall], corners, behind.try_emplace(wall, walls[wall].wall().openings).first->second);
            }
    };
    const std::vector<WallOpening> &before = known.wall.openings, &now = walls[own].wall().openings;
    // The vanished openings go first. Otherwise the old hole behind a slightly moved opening would
    // overlap the new one and keep it from being added.
    change(before, now, [](const WallFrame &wall, const Corners &corners, std::vector<WallOpening> &holes) {
        if (const int hole = wall.openingOf(corners); hole >= 0)
            std::erase(holes, wall.wall().openings[hole]);
    });
    change(now, before, [](const WallFrame &wall, const Corners &corners, std::vector<WallOpening> &holes) {
        const WallOpening hole = openingFor(wall.boxOf(corners));
        if (std::ranges::none_of(holes, [&](const WallOpening &other) { return overlap(hole, other); }))
            holes.push_back(hole);
    });
    // Written at the end, once per wall, since cutting makes the frames above out of date.
    for (const auto &[wall, holes] : behind)
        setWallOpenings(currentWall(walls[wall].wall()), holes);
}

void WallOpenings::settleTyped(const WallOpening &before, const WallOpening &typed)
{
    for (KnownFitting &fitting : m_fittings)
        for (const Passage &passage : fitting.passages)
            if (const KnownWall &known = m_walls[passage.wall];
                known.holder == 0 && passage.hole && isNear(*passage.hole, before)) {
                // Numbers typed back to the old values leave the fitting unplaced, and settle()
                // then treats it as one that was never touched.
                fitting.isPlaced = !isNear(before, typed);
                if (fitting.isPlaced)
                    fitting.part.setPlacement(
                        fitting.carriedBy(known.wayOf(before, currentWall(known.wall), typed), fitting.start.now));
                // Exact, so that the typed numbers hold and nothing is drawn to a free opening or
                // into the middle of the wall.
                return settle(Exact);
            }
    // Nothing stands in that opening, so no fitting has to follow; just the walls behind it get
    // the same change.
    if (const auto wall = std::ranges::find(m_walls, 0, &KnownWall::holder); wall != m_walls.end())
        openBehind(*wall);
}

void WallOpenings::putBack()
{
    // Openings are put back where the wall stands as at the start. One that is elsewhere keeps
    // those that it has there.
    for (const KnownWall &known : m_walls)
        if (const WholeWall now = currentWall(known.wall); now.placement == known.wall.placement)
            setWallOpenings(now, known.wall.openings);
    // Placed fittings are left out, here and below: their place is a matter of the caller, who has
    // moved them.
    for (const KnownFitting &fitting : m_fittings)
        if (!fitting.isPlaced && fitting.part.exists())
            setWhereabouts(fitting.part, fitting.start);
    for (const KnownFitting &hung : m_hung)
        if (!hung.isPlaced)
            setWhereabouts(hung.part, hung.start);
}

std::vector<SceneObject> WallOpenings::withoutWalls() const
{
    std::vector<SceneObject> fittings;
    for (const KnownFitting &known : m_fittings)
        if (!known.passages.empty() && known.part.exists() &&
            currentWall(m_walls[known.passages[0].wall].wall).pieces.empty())
            fittings.push_back(known.part);
    return fittings;
}

Placement withoutNewSize(const Box3 &box, const Placement &before, const Placement &now)
{
    constexpr double Play = 10; // mm; typed numbers are round, and a window beside a room's wall widens its box
    // The transposed rotation is its inverse, so the ways of the two corners are measured along
    // the object's own axes and a turned wall is judged like a straight one.
    const glm::dmat3 axes = glm::transpose(rotationMatrix(before.rotation));
    const auto wayOf = [&](const Vec3 &corner) {
        return axes * (transformed(placementMatrix(now), corner) - transformed(placementMatrix(before), corner));
    };
    const Vec3 low = wayOf(box.min), high = wayOf(box.max);
    const auto hasStayed = [&](int axis) { // perhaps both sides have gone apart or come closer
        // A right side pulled by 500 gives 0 and 500: one side has stayed. Moving the whole gives
        // 500 and 500, which is no sizing. When both sides go apart, -250 and 250, the product is
        // negative and it counts as sized in place.
        return low[axis] * high[axis] <= 0 || std::min(std::abs(low[axis]), std::abs(high[axis])) < Play;
    };
    // Upright just the foot counts, since the top may go up or down with the height.
    const bool isOnlySized = before.scale != now.scale && glm::distance(before.rotation, now.rotation) < 1e-6 &&
                             hasStayed(0) && hasStayed(1) && std::abs(low.z) < Play;
    // Something that was moved or turned keeps that, and gets back only its old scale.
    return isOnlySized ? before : Placement{now.position, now.rotation, before.scale};
}

double wallDirection(const WholeWall &wall, const SceneObject &part)
{
    // Two points along the wall, taken into the frame of the part, give the angle there. So it can
    // be compared with the part's own rotation even if the two have different parents.
    Vec3 ends[] = {Vec3(0), rotationMatrix(wall.placement.rotation)[0] * 1000.0};
    Qmi_TransferPoints(ends, wall.part, part.frame());
    return atan2Degrees(ends[1].y - ends[0].y, ends[1].x - ends[0].x);
}
