#include "main/parts/placing.h"

#include "HostUtil/walldisplay.h"
#include "engine/angles.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "main/core/camera.h"
#include "main/core/currentstep.h"
#include "main/core/fittings.h"
#include "main/core/holding.h"
#include "main/core/networkids.h"
#include "main/core/outofwalls.h"
#include "main/core/partqueries.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "main/parts/company.h"
#include "main/parts/footing.h"
#include "main/parts/picking.h"
#include "main/parts/wallopenings.h"

#include <algorithm>

namespace
{
constexpr double InFront = 20;  // of a surface: the air that one points at
constexpr double Breast = 1000; // above the floor: where a storey's walls are
constexpr double Flat = 20;     // rugs, which are no obstacle
constexpr Vec3 Up(0, 0, 1);

bool facesUp(const PickHit &hit) { return hit.normal.z > 0.5; }
bool facesDown(const PickHit &hit) { return hit.normal.z < -0.5; }

/// The edge of a roof or of the floor above has none: who points there means what is below.
std::optional<WallSection::Face> sideOf(const PickHit &hit)
{
    const auto isOverhead = [&hit] {
        return !isWall(hit) && !isThing(objectOf(hit)) &&
               boxOf(hit).min.z > spaceBelow(hit.point + hit.normal * InFront).floor + HeadRoom;
    };
    if (facesUp(hit) || facesDown(hit) || isRoof(hit) || isOverhead())
        return {};
    return WallSection::Face{hit.point, glm::normalize(glm::dvec2(hit.normal))};
}

/// Nobody means to put anything there who points down into a room.
bool isOverRoom(const PickHit &hit) { return bearsNothing(hit) || (isWall(hit) && facesUp(hit)); }

/// A door or window counts as a flat board before all that it consists of, whatever edge of it is met.
PickHit inFrontOf(const SceneObject &fitting, PickHit hit, const Ray &ray)
{
    const std::array<Vec3, 8> corners = fitting.corners();
    const Vec3 across = glm::normalize(corners[2] - corners[0]);
    hit.normal = glm::dot(across, ray.direction) > 0 ? -across : across;
    const auto reach = [&hit](const Vec3 &corner) { return glm::dot(corner - hit.point, hit.normal); };
    hit.point += hit.normal * reach(std::ranges::max(corners, {}, reach));
    return hit;
}

/// All is reckoned in the coordinates of the panes, and for the middle of the part's box.
class Placer
{
public:
    /// With a grip the part is where it was at the press.
    Placer(const PaneSpot &spot, const SceneObject &part, int hiddenLevels, const Grip *grip = nullptr)
        : m_spot(spot), m_part(part), m_hiddenLevels(hiddenLevels), m_grip(grip), m_startBox(standingBox(part)),
          m_startOrigin(part.toView(part.placement().position))
    {
        if (grip)
            m_held = transformed(glm::inverse(placementMatrix(part.placement())), part.fromView(grip->point));
        m_ray = rayAt(spot.pane, spot.position);
        m_ray.direction = glm::normalize(m_ray.direction);
        m_axis = spot.pane == PanePerspective ? 2 - PersAxis : spot.pane == PaneTop ? 2 : 1 - spot.pane;
        m_base = part.toView(g_BasePlane);
        if (spot.pane == PanePerspective && g_AllocateType == OnObjects)
            m_base.z = gardenHeight(); // no storey is seen there
        measure();
    }

    void put(Mount mount);
    /// False when no wall is there.
    bool fitIntoWall();
    /// Along the wall of a floor plan, which can't be cut here.
    void turnWithWall();
    void turnTo(double direction);

private:
    void measure()
    {
        const Box3 box = standingBox(m_part);
        m_half = (box.max - box.min) / 2.0;
        m_toOrigin = m_part.toView(m_part.placement().position) - (box.min + m_half);
        if (m_grip)
            m_hold = m_part.toView(transformed(placementMatrix(m_part.placement()), m_held)) -
                     (box.min + m_half * Vec3(1, 1, 0));
    }
    /// What the user points at, of whatever storey.
    template <class Test> std::optional<PickHit> pointedAt(QPointF pixel, Test wanted) const
    {
        for (const PickHit &hit : pickEverywhere(rayAt(m_spot.pane, pixel), m_spot.pane, m_hiddenLevels))
            if (std::ranges::none_of(itself(), [&](const SceneObject &own) { return isOf(own, hit); }) && wanted(hit))
                return hit;
        return {};
    }
    /// A rug goes under the table that stands there, and a solar panel onto a roof.
    bool isFlat() const { return m_half.z < Flat && std::min(m_half.x, m_half.y) > 200; }
    /// So do stairs and doors begin on the floor.
    bool liesOnFloor() const { return isFlat() || isStairs(m_part.part) || isFitting(m_part.part); }
    std::span<const SceneObject> itself() const { return m_grip ? m_grip->together : std::span(&m_part, 1); }
    Vec3 snapped(const Vec3 &middle, int keptAxis) const
    {
        if (m_grip) {
            Vec3 way = middle + m_toOrigin - m_startOrigin;
            way[keptAxis] = 0;
            Vec3 to = m_startOrigin + m_grip->snapped(way) - m_toOrigin;
            to[keptAxis] = middle[keptAxis];
            return to;
        }
        return RX_MAIN::SnapToGrid(middle + m_toOrigin, RX_MAIN::Snap::ButAxis, keptAxis) - m_toOrigin;
    }
    /// Out of an upright surface, so that it just touches it.
    Vec3 clearOf(const WallSection::Face &side, const Vec3 &middle) const
    {
        double near = HUGE_VAL, far = -HUGE_VAL;
        for (const Vec3 &corner : m_part.corners()) {
            near = std::min(near, glm::dot(glm::dvec2(corner), side.out));
            far = std::max(far, glm::dot(glm::dvec2(corner), side.out));
        }
        return middle + Vec3(side.out, 0) * ((far - near) / 2 - glm::dot(glm::dvec2(middle) - side.point, side.out));
    }
    void moveTo(const Vec3 &middle) const
    {
        Placement placement = m_part.placement();
        placement.position = glm::round(m_part.fromView(middle + m_toOrigin) * 1e6) / 1e6;
        if (isFinite(placement))
            m_part.setPlacement(placement);
    }
    /// Where one points.
    struct Target {
        Vec3 point;       // in the air before a wall; at the height on which something would stand
        Vec3 seen{};      // what lies behind it
        glm::dvec2 air{}; // before it: the pointer's side of the walls
        Space space;
        double storey = 0;                       // the floor of what hangs there
        std::optional<WallSection::Face> wall{}; // near by
        std::optional<WallSection::Face> side{}; // upright, of whatever is there
        std::optional<double> height{};          // on that side
    };
    Target targetInPlan(const Vec3 &place) const;
    Target targetInView(Mount mount) const;
    std::optional<Vec3> onSight(double height, const Target &target) const;
    std::optional<Target> underPointer(const Target &target) const;
    Vec3 heldAtSide(const WallSection::Face &side, const Target &target) const;
    Target held(const Target &target) const;
    void stand(const Target &target);
    void standAt(const Target &target);
    void dragTo(const Target &target);
    void findRoomOnBoard(const Target &target) const;
    void floatTo(const Target &target) const;
    void hangOnWall(const WallSection::Face &wall, const Target &target);
    WallSection::Face sideFor(const WallSection::Face &wall, double height) const;
    void hangFromCeiling(const Target &target);
    bool leaveWalls(const Vec3 &place) const;
    void turnBackTo(const Vec3 &out);
    void turnFromWall();
    std::optional<double> groundAround(const Space &space, const Vec3 &place) const;
    std::optional<Vec3> placeOver(const Space &space, const Vec3 &place, double height) const;
    bool goesUnder(const Space &space, const Vec3 &place) const;
    double heightAt(const Space &space, const Vec3 &place, double highest = HUGE_VAL) const
    {
        if (isStairs(m_part.part))
            return stairsHeight(space, place, m_grip ? m_grip->rest.followsTab : isStoreyChosen(), itself());
        return liesOnFloor() || goesUnder(space, place) ? groundHeight(space, place, itself())
                                                        : standingHeight(space, place, itself(), highest);
    }
    Space storeyBeside(const Vec3 &place) const;
    std::optional<WallSection::Face> wallBeside(const Vec3 &place, double height, double reach = AtWall) const;
    std::optional<Vec3> frontOfFurnitureAt(const Vec3 &place) const;
    Vec3 onBasePlane() const;
    std::optional<PickHit> openingAt(QPointF pixel, const std::vector<WallFrame> &walls) const;
    std::optional<PickHit> wallUnderPointer() const;
    std::optional<PickHit> wallNear(int reach, std::optional<double> height) const;

    const PaneSpot m_spot;
    const SceneObject m_part;
    const int m_hiddenLevels; // how the pointer meets them
    Ray m_ray;
    int m_axis; // along which the pane looks, or across the plane of movement
    Vec3 m_base, m_half, m_toOrigin;

    const Grip *m_grip; // of what is dragged
    Box3 m_startBox;
    Vec3 m_startOrigin, m_held; // where it was taken, in its own coordinates
    Vec3 m_hold{0};             // and from the middle of its foot
};

/// Where the line of sight meets it, which is the ground in the perspective. Near the horizon that is too far away, and
/// an upright plane through the origin takes its place.
Vec3 Placer::onBasePlane() const
{
    constexpr double Reach = 30000;
    Vec3 point = m_ray.origin;
    if (m_spot.pane != PanePerspective) {
        point[m_axis] = m_base[m_axis];
        return point;
    }
    const double way = (m_base.z - m_ray.origin.z) / m_ray.direction.z;
    if (std::abs(m_ray.direction.z) >= sinDegrees(15) || (way > 0 && way < Reach))
        return m_ray.origin + m_ray.direction * std::abs(way);
    Qmi_LinePlaneIntersectEx(m_ray, Vec3(0), Up, glm::cross(m_ray.direction, Up), point);
    Box3 all;
    Qmi_GetCurrentBoundary(all);
    const Vec3 room = glm::max(2.0 * (all.max - all.min), Vec3(Reach));
    return glm::clamp(point, all.min - room, all.max + room);
}

/// Pictures, wall lamps and curtains hang there, cupboards stand there.
void Placer::turnBackTo(const Vec3 &out)
{
    turnFront(m_part, out);
    measure();
}

/// A carport has room for the car there, and a table for a chair: most of it is high enough above what is there, and
/// all that it stands on comes to the ground. How high that is; else nothing.
std::optional<double> Placer::groundAround(const Space &space, const Vec3 &place) const
{
    constexpr double LeastRoom = 200, Foot = 20;
    const Box3 box = standingBox(m_part);
    const Vec3 way(glm::dvec2(place) - glm::dvec2(box.min + box.max) / 2.0, 0);
    const auto heightAt = [&](const Vec3 &point) { return standingHeight(space, point + way, itself()); };
    int high = 0, low = 0; // as are the pole of a parasol and the drawers of a desk
    for (const Vec3 &point : footPoints(box)) {
        const std::vector<PickHit> above = wholeHouseAlong({point - Up, Up});
        const auto underside =
            std::ranges::find_if(above, [this](const PickHit &hit) { return isPartWithin(hit.part, m_part.part); });
        if (underside != above.end())
            ++(underside->distance < std::max(LeastRoom, heightAt(point) - space.floor) ? low : high);
    }
    if (low > high)
        return {};
    std::array<std::optional<Vec3>, 4> feet; // the outermost
    forEachPart(m_part.part, [&](int part, const glm::dmat4 &) {
        const int model = Qmi_GetPartsModelIndex(part);
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
            PolygonMesh mesh;
            Qmi_GetPrimitivePolygon(model, shape, -1, mesh);
            Qmi_TransferPoints(mesh.vertices, part, asLevel(EditSelection.CurrentParts));
            for (const Vec3 &point : mesh.vertices)
                for (int i = 0; i < 4 && point.z < box.min.z + Foot; ++i)
                    if (!feet[i] || glm::dot(point - *feet[i], Vec3(i & 1 ? 1 : -1, i & 2 ? 1 : -1, 0)) > 0)
                        feet[i] = point;
        }
    });
    double ground = -HUGE_VAL;
    for (const auto &foot : feet)
        ground = std::max(ground, foot ? heightAt(*foot) : HUGE_VAL);
    return ground <= space.floor + RugHeight ? std::optional(ground) : std::nullopt;
}

/// Over what is there at this height: where one points, or else over its middle. Who drops a carport on the side of a
/// car means the car.
std::optional<Vec3> Placer::placeOver(const Space &space, const Vec3 &place, double height) const
{
    if (height <= space.floor + Flat || !isThing(m_part))
        return {};
    if (const auto ground = groundAround(space, place))
        return Vec3(place.x, place.y, *ground);
    const std::vector<PickHit> below = wholeHouseAlong({{place.x, place.y, height + InFront}, -Up}, itself());
    if (below.empty() || below[0].point.z <= space.floor + Flat || !isThing(objectOf(below[0])))
        return {};
    const Box3 thing = objectOf(below[0]).viewBox();
    const Vec3 middle = (thing.min + thing.max) / 2.0;
    const auto ground = groundAround(space, middle);
    return ground ? std::optional(Vec3(middle.x, middle.y, *ground)) : std::nullopt;
}

/// Below a wall there need not be a floor: who points there means the storey of the rooms beside it.
Space Placer::storeyBeside(const Vec3 &place) const
{
    constexpr double Beside = 300;
    std::vector<Space> spaces;
    for (const Vec3 &way : {Vec3(0), Vec3(1, 0, 0), Vec3(0, 1, 0), Vec3(-1, 0, 0), Vec3(0, -1, 0)})
        spaces.push_back(workspaceAt(place + way * Beside, itself()));
    return std::ranges::min(spaces, {}, [chosen = isStoreyChosen(), base = baseHeight()](const Space &space) {
        return chosen ? std::abs(space.floor - base) : -space.floor;
    });
}

/// That stands there up to this height.
std::optional<WallSection::Face> Placer::wallBeside(const Vec3 &place, double height, double reach) const
{
    const glm::dvec2 around(reach + 500);
    const Box3 space{Vec3(glm::dvec2(place) - around, height - 300), Vec3(glm::dvec2(place) + around, height)};
    return WallSection(space, itself()).faceNear(place, reach);
}

/// Where the piece below the place looks, if it has its back to a wall.
std::optional<Vec3> Placer::frontOfFurnitureAt(const Vec3 &place) const
{
    const auto below = wholeHouseAlong({place + Up * InFront, -Up}, itself());
    if (below.empty() || below[0].distance > 2 * InFront)
        return {};
    const SceneObject piece = objectOf(below[0]);
    if (piece.isShape() || !isThing(piece))
        return {};
    const std::array<Vec3, 8> corners = piece.corners();
    const Vec3 front = glm::normalize(corners[0] - corners[2]), back = (corners[2] + corners[7]) / 2.0;
    const auto wall = wallBeside(back + front * InFront, corners[0].z + UsualLintel);
    return wall && glm::dot(front, Vec3(wall->out, 0)) > 0.9 ? std::optional(front) : std::nullopt;
}

/// One pushes a chair under the table, but a bowl from the floor onto it.
bool Placer::goesUnder(const Space &space, const Vec3 &place) const
{
    constexpr double Lowest = 350;
    return m_grip && m_grip->rest.on == Rest::Floor && 2 * m_half.z > Lowest &&
           Qmi_GetPartsVisibleGroup(m_part.part) == GroupFurniture && hasRoomForSeat(space, place, itself());
}

/// The point of the line of sight that is so high, unless something is before it.
std::optional<Vec3> Placer::onSight(double height, const Target &target) const
{
    const double way = (height - m_ray.origin.z) / m_ray.direction.z,
                 reach = glm::dot(target.seen - m_ray.origin, m_ray.direction);
    return way > 0 && way < reach + 1 ? std::optional(m_ray.origin + m_ray.direction * way) : std::nullopt;
}

/// Where it stands with its held point under the pointer: on a floor or furniture as high as that where it was, on the
/// next piece of furniture if it comes from one, or on what one points at.
std::optional<Placer::Target> Placer::underPointer(const Target &target) const
{
    constexpr double Step = 300;
    constexpr int Looks = 3; // rugs and steps
    std::vector<double> heights{m_startBox.min.z + m_grip->rest.depth, target.point.z};
    if (m_grip->rest.on == Rest::Furniture) {
        const auto ahead = wholeHouseAlong({m_ray.origin - m_hold, m_ray.direction}, itself());
        if (const auto top = std::ranges::find_if(ahead, facesUp); top != ahead.end())
            heights.insert(heights.begin() + 1, top->point.z);
    }
    for (double height : heights)
        for (int look = 0; look < Looks; ++look) {
            const auto at = onSight(height + m_hold.z, target);
            if (!at)
                break;
            const Vec3 foot(glm::dvec2(*at - m_hold), height);
            const Space space = spaceBelow(foot + Up * Step, itself());
            const double there = heightAt(space, foot, std::max(at->z, height + 1));
            if (std::abs(there - height) < 1)
                return Target{.point = Vec3(glm::dvec2(foot), there),
                              .air = glm::dvec2(*at),
                              .space = space,
                              .storey = space.floor};
            if (std::abs(there - height) > Step)
                break;
            height = there;
        }
    return {};
}

/// Its foot when it touches a side there with its held point under the pointer.
Vec3 Placer::heldAtSide(const WallSection::Face &side, const Target &target) const
{
    constexpr double Grazing = 0.2;
    const glm::dvec2 along(-side.out.y, side.out.x);
    Vec3 at = target.seen;
    if (const double approach = -glm::dot(glm::dvec2(m_ray.direction), side.out);
        m_spot.pane != PaneTop && approach > Grazing) {
        const Vec3 touching = clearOf(side, {});
        const double before = glm::dot(glm::dvec2(touching + m_hold) - side.point, side.out);
        at = m_ray.origin +
             m_ray.direction * (glm::dot(glm::dvec2(m_ray.origin) - side.point, side.out) - before) / approach;
    }
    const double beside = glm::dot(glm::dvec2(at - m_hold - target.point), along);
    return Vec3(glm::dvec2(target.point) + along * beside, at.z - m_hold.z);
}

/// Where it stands for a place of the pointer.
Placer::Target Placer::held(const Target &pointed) const
{
    const bool inPlan = m_spot.pane == PaneTop;
    if (const auto target = inPlan ? std::nullopt : underPointer(pointed))
        return *target;
    Target target = pointed;
    if (pointed.side)
        target.point = heldAtSide(*pointed.side, pointed);
    else if (inPlan)
        target.point -= Vec3(glm::dvec2(m_hold), 0);
    else
        return target;
    target.point.z = heightAt(target.space, target.point, inPlan ? HUGE_VAL : pointed.seen.z);
    return target;
}

Placer::Target Placer::targetInPlan(const Vec3 &place) const
{
    constexpr double Pixels = 4, Railing = 700;
    const bool isWallHere = std::ranges::any_of(wholeHouseAlong({place, -Up}, itself()), isWall);
    const Space here = workspaceAt(place, itself()),
                beside = isWallHere || isStoreyChosen() ? storeyBeside(place) : here;
    Target target{.point = place, .seen = place, .space = isWallHere ? beside : here, .storey = beside.floor};
    target.wall = wallBeside(place, beside.floor + UsualLintel);
    if (isWallHere || (target.wall && target.wall->distance < Pixels * Qmi_GetUnitFactor() / 100))
        target.side = target.wall ? target.wall : wallBeside(place, beside.floor + Railing);
    if (target.side)
        target.point = Vec3(target.side->point + target.side->out * InFront, 0);
    target.air = glm::dvec2(target.point);
    target.point.z = heightAt(target.space, target.point);
    return target;
}

Placer::Target Placer::targetInView(Mount mount) const
{
    constexpr double Recess = 200;                           // of a door in its wall
    const bool ghosts = m_hiddenLevels != HiddenLevelsDrawn; // which one sees through from outside
    auto hit = pointedAt(m_spot.position, [&](const PickHit &h) {
        if (isOverRoom(h))
            return false;
        if (mount == Mount::Hanging)
            return facesDown(h) || !ghosts || !liesIn(h.part, isHiddenLevel);
        return !liesOnFloor() || RX_SELECT::IsOfBuilding(h) || fittingOf(h) ||
               h.point.z < spaceAt(h.point, itself()).floor + RugHeight;
    });
    const Vec3 ground = onBasePlane();
    const bool isBare = m_spot.pane == PanePerspective && spacesAt(ground, itself()).front().bearer < 0;
    if (!hit || (isBare && hit->point.z < ground.z - 1))
        hit = {.point = ground, .normal = Up};
    const auto fitting = fittingOf(*hit);
    if (fitting)
        hit = inFrontOf(*fitting, *hit, m_ray);
    const Vec3 before = hit->point + hit->normal * InFront;
    const auto side = sideOf(*hit);
    Target target{.point = before, .seen = hit->point, .space = spaceBelow(before, itself()), .side = side};
    target.storey = target.space.floor;
    target.point.z = heightAt(target.space, before, side || facesDown(*hit) ? hit->point.z : HUGE_VAL);
    // Who points at a roof or a carport means what is below, and at the railing of a balcony the balcony.
    const bool isPanel = isFlat() && Qmi_GetPartsVisibleGroup(m_part.part) == GroupEquipment; // for the roof
    const bool meansBelow = facesUp(*hit) && hit->point.z > target.point.z + 1 && !isPanel;
    if (meansBelow || (side && hit->point.z > target.space.floor + HeadRoom && isRailing(*hit))) {
        target = targetInPlan(meansBelow ? before : hit->point - hit->normal * InFront);
        target.seen = hit->point;
        return target;
    }
    if (facesUp(*hit) && !isStairs(m_part.part))
        target.point.z = std::max(hit->point.z, target.space.floor);
    target.air = glm::dvec2(target.point);
    if (fitting) {
        target.side->fitting = fitting->part;
        target.air += target.side->out * Recess;
    } else if (side) {
        target.height = hit->point.z;
    }
    target.wall =
        fitting || (side && isWall(*hit)) ? target.side : wallBeside(target.point, target.storey + UsualLintel);
    return target;
}

void Placer::put(Mount mount)
{
    if (g_AllocateType != OnObjects && !m_grip) {
        Vec3 middle = onBasePlane();
        const int axis = m_spot.pane == PanePerspective ? 2 : m_axis;
        middle[axis] += g_BaseDir[axis] >= 1 ? m_half[axis] : -m_half[axis];
        moveTo(snapped(middle, m_axis));
        return void(leaveWalls(middle));
    }
    Target target = m_spot.pane == PaneTop ? targetInPlan(m_ray.origin) : targetInView(mount);
    const bool isForWalls =
        mount == Mount::OnWall || (mount == Mount::Flat && target.point.z <= target.space.floor + RugHeight);
    constexpr double AcrossRoom = 10'000; // curtains and pictures never stand in the middle of it
    if (!target.wall && isForWalls && isInRoom(Vec3(glm::dvec2(target.point), target.storey)))
        target.wall = wallBeside(target.point, target.storey + UsualLintel, AcrossRoom);
    const auto wall = target.height ? target.side : target.wall;
    if (mount == Mount::Hanging)
        hangFromCeiling(target);
    else if (wall && (isForWalls || (mount == Mount::Flat && target.side)))
        hangOnWall(*wall, target);
    else
        !m_grip ? stand(target) : m_grip->rest.on == Rest::Nothing ? floatTo(target) : dragTo(target);
}

void Placer::stand(const Target &target)
{
    if (isPiece(m_part)) { // a room is built on the chosen storey, whatever floors are below
        const double floor = isStoreyChosen() ? std::max(target.point.z, baseHeight()) : target.point.z;
        return moveTo(snapped({target.point.x, target.point.y, floor + m_half.z}, 2));
    }
    if (const auto front = frontOfFurnitureAt(target.point))
        turnBackTo(*front);
    else if (target.wall)
        turnBackTo({target.wall->out, 0});
    standAt(target);
    turnFromWall();
}

void Placer::standAt(const Target &target)
{
    const Vec3 place = snapped(target.point, 2);
    const auto over = liesOnFloor() ? std::nullopt : placeOver(target.space, place, place.z);
    moveTo((over ? *over : target.side ? clearOf(*target.side, place) : place) + Up * m_half.z);
    if (!over && !target.side && holdOf(m_part).kind != Hold::Standing) // the grid has led it past the table
        moveTo(target.point + Up * m_half.z);
    findRoomOnBoard(target);
    standBeforeWalls(m_part, target.air);
    const Hold hold = holdOf(m_part);
    m_part.shift(Up * hold.depth); // the roof of a car is higher there than where one points
    if (hold.kind != Hold::Standing) {
        letDown({m_part});
        standBeforeWalls(m_part, target.air);
    }
}

/// What stood against a wall turns its back to the next one. All else looks the way that the user has given it.
void Placer::dragTo(const Target &target)
{
    constexpr double Against = 100;
    const auto behind = [this] {
        const std::array<Vec3, 8> corners = m_part.corners();
        return roomBeyond(m_part, (corners[2] - corners[0]) / 2.0);
    };
    const bool stoodAtWall = behind() < Against;
    standAt(held(target));
    if (!stoodAtWall || behind() < AtWall)
        return;
    const Box3 box = m_part.viewBox();
    if (const auto wall = wallBeside(footPoints(box)[0], box.min.z + UsualLintel)) {
        turnBackTo({wall->out, 0});
        standAt(held(target));
    }
}

/// What the user has given a height of its own keeps that.
void Placer::floatTo(const Target &target) const
{
    const bool inPlan = m_spot.pane == PaneTop;
    const auto at = inPlan ? std::nullopt : onSight(m_startBox.min.z + m_hold.z, target);
    Vec3 place = at ? *at - m_hold : target.side ? heldAtSide(*target.side, target) : target.point;
    if (inPlan && !target.side)
        place -= m_hold;
    place = snapped(Vec3(glm::dvec2(place), m_startBox.min.z + m_half.z), 2);
    moveTo(!at && target.side ? clearOf(*target.side, place) : place);
    leaveWalls(Vec3(at ? glm::dvec2(*at) : target.air, 0));
}

/// On a board of a bookcase, or on a desk with shelves: as near as there is room between its sides, its back and its
/// books.
void Placer::findRoomOnBoard(const Target &target) const
{
    constexpr double Step = 50;
    constexpr int Aside = 12, Deep = 2;
    const double height = target.point.z;
    const auto boardAt = [&](const glm::dvec2 &place) -> std::optional<SceneObject> {
        const auto below = wholeHouseAlong({Vec3(place, height + InFront), -Up}, itself());
        return !below.empty() && std::abs(below[0].distance - InFront) < 1 ? std::optional(objectOf(below[0]))
                                                                           : std::nullopt;
    };
    const auto bearer = boardAt(target.air);
    if (!bearer || bearer->isShape() || !isThing(*bearer))
        return;
    const std::array<Vec3, 8> frame = bearer->corners(), corners = m_part.corners();
    const Vec3 middle = (corners[0] + corners[7]) / 2.0;
    std::array<Vec3, 2> axes;
    std::array<double, 2> half{};
    for (const int axis : {0, 1}) {
        axes[axis] = glm::normalize(Vec3(glm::dvec2(frame[axis + 1] - frame[0]), 0));
        for (const Vec3 &corner : corners)
            half[axis] = std::max(half[axis], glm::dot(corner - middle, axes[axis]));
    }
    const auto lacking = [&](const Vec3 &place) {
        double lacks = 0;
        for (const int axis : {0, 1})
            for (const Vec3 &way : {axes[axis], -axes[axis]}) {
                const auto hits = wholeHouseAlong({place, way}, itself());
                const auto upright = std::ranges::find_if(hits, [&](const PickHit &hit) { return isOf(*bearer, hit); });
                if (upright != hits.end() && upright->distance < half[axis] - 1)
                    lacks += half[axis] - upright->distance;
            }
        return lacks;
    };
    std::vector<Vec3> ways;
    for (int aside = -Aside; aside <= Aside; ++aside)
        for (int deep = -Deep; deep <= Deep; ++deep)
            ways.push_back((axes[0] * double(aside) + axes[1] * double(deep)) * Step);
    std::ranges::stable_sort(ways, {}, [](const Vec3 &way) { return glm::length(way); });
    Vec3 best(0);
    double least = HUGE_VAL;
    for (auto way = ways.begin(); way != ways.end() && least > 0; ++way)
        if (boardAt(glm::dvec2(middle + *way)) == bearer)
            if (const double lacks = lacking(middle + *way); lacks < least) {
                least = lacks;
                best = *way;
            }
    m_part.shift(best);
}

/// A curtain hangs inside its window, from wherever it comes. A lamp beside a door is narrower.
WallSection::Face Placer::sideFor(const WallSection::Face &wall, double height) const
{
    constexpr double Narrow = 400, Through = 400; // no wall is thicker
    const Vec3 before(wall.point + wall.out * Through, height), behind(wall.point - wall.out * Through, height);
    if (wall.fitting < 0 || 2 * std::max(m_half.x, m_half.y) < Narrow || isInRoom(before) || !isInRoom(behind))
        return wall;
    const auto inside = wallBeside(behind, height);
    return inside && glm::dot(inside->out, wall.out) < -0.9 ? *inside : wall;
}

/// Pictures and shelves hang where one points, else like curtains and wall lamps: as high as the window there, or as
/// doors and windows are.
void Placer::hangOnWall(const WallSection::Face &wall, const Target &target)
{
    const double lintel = target.storey + UsualLintel;
    const double top = wall.fitting >= 0 ? SceneObject::Part(wall.fitting).viewBox().max.z : lintel;
    const WallSection::Face side = sideFor(wall, lintel);
    turnBackTo({side.out, 0});
    const Vec3 foot = m_grip ? heldAtSide(side, target) : target.point;
    Vec3 middle = clearOf(side, snapped(foot, 2));
    if (!m_grip)
        middle.z = target.height ? *target.height + m_half.z : top - m_half.z;
    else if (m_spot.pane == PaneTop) // as high above the floor
        middle.z = m_startBox.min.z + m_half.z + target.storey - spaceAt(footPoints(m_startBox)[0], itself()).floor;
    else
        middle.z = m_startBox.min.z + m_half.z + m_grip->snapped({0, 0, foot.z - m_startBox.min.z}).z;
    middle.z = std::max(std::min(middle.z, target.space.ceiling - m_half.z), target.storey + m_half.z);
    moveTo(middle);
    if (target.wall && target.wall->point == wall.point) // else it is a cupboard
        hangOnNearestWall(m_part);
    if (leaveWalls(Vec3(side.point + side.out * InFront, 0))) { // the wall is too narrow for it
        const Vec3 foot = footPoints(m_part.viewBox())[0];
        m_part.shift(Up * std::max(0.0, spaceAt(foot, itself()).floor - foot.z));
    }
}

void Placer::hangFromCeiling(const Target &pointed)
{
    Target target = pointed;
    if (const auto at =
            m_grip && m_spot.pane != PaneTop ? onSight(m_startBox.min.z + m_hold.z, pointed) : std::nullopt) {
        const Vec3 top(glm::dvec2(*at - m_hold), m_startBox.max.z - HeadRoom / 2);
        target = {.point = top, .space = spaceAt(top, itself())};
    } else if (m_grip && m_spot.pane == PaneTop) {
        target.point -= Vec3(glm::dvec2(m_hold), 0);
    }
    const auto hangAt = [&](const Vec3 &place) {
        const Box3 box{place - m_half, place + m_half};
        double top = hangingHeight(box, target.space, itself());
        if (m_grip && m_grip->rest.depth > 0) // the user has hung it lower
            top = m_startBox.max.z > target.space.floor + HeadRoom / 2 ? std::min(top, m_startBox.max.z)
                                                                       : top - m_grip->rest.depth;
        moveTo({place.x, place.y, top - m_half.z});
    };
    const Vec3 place = snapped(target.point, 2);
    hangAt(target.side ? clearOf(*target.side, place) : place);
    if (leaveWalls(pointed.point))
        hangAt((m_part.viewBox().min + m_part.viewBox().max) / 2.0);
}

/// To the side where this place is.
bool Placer::leaveWalls(const Vec3 &place) const
{
    const Vec3 way = wayOutOfWalls(m_part, glm::dvec2(place));
    m_part.shift(way);
    return way != Vec3(0);
}

/// Nobody sits with his face to a wall: what has one close before it turns its back there.
void Placer::turnFromWall()
{
    const std::array<Vec3, 8> corners = m_part.corners();
    const Vec3 front = (corners[0] - corners[2]) / 2.0;
    const double before = roomBeyond(m_part, front);
    if (before >= AtWall || roomBeyond(m_part, -front) < 2 * before)
        return;
    const Box3 box = standingBox(m_part);
    turnBackTo(-front);
    moveTo((box.min + box.max) / 2.0);
}

std::optional<PickHit> Placer::openingAt(QPointF pixel, const std::vector<WallFrame> &walls) const
{
    const Ray ray = rayAt(m_spot.pane, pixel);
    std::optional<PickHit> nearest;
    for (const WallFrame &frame : walls)
        if (const auto way = frame.wayToOpening(ray); way && (!nearest || *way < nearest->distance))
            nearest = {.part = frame.wall().part,
                       .model = frame.wall().model,
                       .shape = frame.wall().pieces.front(),
                       .distance = *way,
                       .point = ray.origin + glm::normalize(ray.direction) * *way};
    return nearest;
}

/// In the plan a wall is a few pixels thick, so one near the pointer counts, of the chosen storey first: it may stand
/// there without a floor.
std::optional<PickHit> Placer::wallUnderPointer() const
{
    constexpr int Reach = 16;
    if (m_spot.pane != PaneTop)
        return wallNear(0, {});
    const auto chosen = isStoreyChosen() ? wallNear(Reach, baseHeight() + Breast) : std::nullopt;
    return chosen ? chosen : wallNear(Reach, storeyBeside(m_ray.origin).floor + Breast);
}

/// Within this many pixels. With a height only walls that stand there count. An opening is as good as the wall around
/// it.
std::optional<PickHit> Placer::wallNear(int reach, std::optional<double> height) const
{
    const auto isMeant = [&](const PickHit &hit) {
        if (!isWallShape(hit.model, hit.shape) || !height)
            return isWallShape(hit.model, hit.shape);
        const Box3 wall = SceneObject::Shape(hit.model, hit.shape).viewBox();
        return wall.min.z < *height && *height < wall.max.z;
    };
    std::vector<WholeWall> withOpenings = wallsWithin(EditSelection.CurrentParts);
    std::erase_if(withOpenings, [&](const WholeWall &wall) {
        return wall.openings.empty() || liesIn(wall.part, isHiddenLevel) ||
               !isMeant({.part = wall.part, .model = wall.model, .shape = wall.pieces.front()});
    });
    const std::vector<WallFrame> frames = framesOf(withOpenings);
    for (double distance = 0; distance <= reach; distance += 0.5)
        for (const QPointF way : {QPointF(1, 0), QPointF(-1, 0), QPointF(0, 1), QPointF(0, -1)}) {
            const QPointF pixel = m_spot.position + way * distance;
            const auto hit = pointedAt(pixel, isMeant), opening = openingAt(pixel, frames);
            if (hit || opening)
                return !hit || (opening && opening->distance < hit->distance) ? opening : hit;
        }
    return {};
}

bool Placer::fitIntoWall()
{
    const auto hit = wallUnderPointer();
    if (!hit)
        return false;
    const WholeWall wall = wholeWall(hit->part, hit->shape);
    turnTo(wallDirection(wall, m_part));

    const WallFrame frame(wall);
    const Corners &corners = frame.corners();
    const Vec3 start = (corners[0] + corners[2]) / 2.0, end = (corners[1] + corners[3]) / 2.0;
    const double length = glm::distance(start, end);
    const Vec3 along = (end - start) / length, pointed = snapped(hit->point, m_axis);
    const Box3 own = m_part.ownBox();
    const double margin = std::min((own.max.x - own.min.x) * std::abs(m_part.realPlacement().scale.x), length) / 2;
    Vec3 middle = start + along * std::clamp(glm::dot(pointed - start, along), margin, length - margin);

    const double floor = floorAtWall(frame, middle, itself());
    const double lowest = floor + m_half.z, highest = std::max(lowest, corners[4].z - m_half.z);
    const bool seenFromAbove = m_spot.pane == PaneTop || facesUp(*hit);
    const double height = seenFromAbove ? floor + UsualLintel - m_half.z : pointed.z;
    middle.z = 2 * m_half.z >= HeadRoom ? lowest : std::clamp(height, lowest, highest);
    moveTo(middle);
    return true;
}

void Placer::turnWithWall()
{
    const auto hit = pointedAt(m_spot.position, [](const PickHit &) { return true; });
    if (!hit || !isWall(*hit) || facesUp(*hit) || facesDown(*hit))
        return;
    const Vec3 along = m_part.fromView(glm::cross(Up, hit->normal) * 1000.0) - m_part.fromView(Vec3(0));
    turnTo(atan2Degrees(along.y, along.x));
}

/// Or the other way round. What lies in a resized part is still as large afterwards.
void Placer::turnTo(double direction)
{
    const Vec3 size = m_part.realPlacement().scale;
    Placement placement = m_part.placement();
    placement.rotation.z = cleanAngle(std::remainder(direction, 180));
    m_part.setPlacement(placement);
    placement = m_part.realPlacement();
    placement.scale = size;
    m_part.setPlacement(m_part.fromReal(placement));
    measure();
}
} // namespace

double roomBeyond(const SceneObject &part, const Vec3 &half)
{
    const std::array<Vec3, 8> corners = part.corners();
    const double length = glm::length(half);
    if (length < 1)
        return HUGE_VAL;
    for (const PickHit &hit : wholeHouseAlong({(corners.front() + corners.back()) / 2.0, half / length}, {&part, 1}))
        if (isWall(hit) || fittingOf(hit))
            return hit.distance - length;
    return HUGE_VAL;
}

bool hasBackToWall(const SceneObject &part)
{
    const std::array<Vec3, 8> corners = part.corners();
    return roomBeyond(part, (corners[2] - corners[0]) / 2.0) < AtWall;
}

double floorAtWall(const WallFrame &wall, const Vec3 &place, std::span<const SceneObject> without)
{
    constexpr double Beside = 20, Sill = 500; // a slab may have been drawn around the foot of the wall
    const Corners &corners = wall.corners();
    const Vec3 out = (corners[2] - corners[0]) * (0.5 + Beside / wall.size().y);
    double floor = corners[0].z;
    for (const Vec3 &side : {out, -out})
        if (const double slab = spaceAt({place.x + side.x, place.y + side.y, corners[0].z + Sill}, without).floor;
            slab < corners[0].z + Sill)
            floor = std::max(floor, slab);
    return floor;
}

void leadUpstairs(const SceneObject &part)
{
    constexpr double Steepest = 1.4, ThickestFloor = 400;
    const auto head = headOfStairs(part.part);
    if (!head)
        return;
    const std::span<const SceneObject> itself(&part, 1);
    const Vec3 arrival = part.toView(transformed(placementMatrix(part.placement()), *head));
    const auto feet = footPoints(part.viewBox());
    const double foot = feet[0].z;
    double above = HUGE_VAL;
    std::vector<Vec3> places(feet.begin(), feet.end());
    places.push_back(arrival); // there may be an opening over the stairs
    for (const Vec3 &place : places)
        for (const Space &space : spacesAt(place, itself))
            if (space.floor >= foot + HeadRoom && std::abs(space.floor - arrival.z) < std::abs(above - arrival.z))
                above = space.floor;
    if (std::isinf(above) && isBetweenWalls(feet[0] + Up * HeadRoom)) {
        // The next storey will stand on the walls, with a floor like this one.
        const auto floor = wholeHouseAlong({feet[0] + Up * InFront, -Up}, itself);
        const double thickness = floor.empty() ? 0 : foot - boxOf(floor[0]).min.z;
        if (const auto walls = topOfWallsAround(feet[0] + Up * 100.0, foot + HeadRoom, itself))
            above = *walls + (thickness < ThickestFloor ? thickness : 0);
    }
    const double steeper = (above - foot) / (arrival.z - foot);
    if (steeper > Steepest || above < foot + HeadRoom)
        return;
    Placement to = part.placement();
    to.scale.z *= steeper;
    part.setPlacement(to);
    part.shift({0, 0, foot - part.viewBox().min.z});
}

bool isMadeForWalls(const Box3 &box)
{
    constexpr double Thin = 60;
    const Vec3 size = box.max - box.min;
    return size.x >= 3 * size.y && (size.y <= Thin || (size.y <= DeepestOnWall && size.z <= 2 * size.y));
}

/// One looks through translucent roofs from outside, and means a ceiling from inside even while it is hidden.
static int hiddenLevelsFor(Mount mount)
{
    const bool allDrawn =
        Qmi_GetPartsDispMode() == HiddenLevelsDrawn && naviStepEffects().placeKind == NaviPlaceKind::Anywhere;
    return allDrawn ? HiddenLevelsDrawn : mount == Mount::Hanging ? HiddenLevelsTranslucent : HiddenLevelsLeftOut;
}

void putWherePointed(const PaneSpot &spot, const SceneObject &part, Mount mount)
{
    Placer placer(spot, part, hiddenLevelsFor(mount));
    if (mount == Mount::InWall) {
        if (placer.fitIntoWall())
            return;
        placer.turnWithWall();
    }
    placer.put(mount);
    leadUpstairs(part);
}

void dragWherePointed(const PaneSpot &spot, const SceneObject &part, const Grip &grip)
{
    // A clock goes from the wall onto a shelf and back.
    const bool isFlat = grip.rest.on != Rest::Floor && isMadeForWalls(part.ownBox());
    const Mount mount = grip.rest.on == Rest::Ceiling ? Mount::Hanging
                        : isFlat                      ? Mount::Flat
                        : grip.rest.on == Rest::Wall  ? Mount::OnWall
                                                      : Mount::Standing;
    Placer(spot, part, hiddenLevelsFor(mount), &grip).put(mount);
}
