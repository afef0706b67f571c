/*
 * Finds the faces that belong together when a material goes onto a wall, a roof, a floor or a
 * ceiling. For walls, wallSidesAt builds a plan at the height of the floor before them and gathers
 * stretches, ends and gables from it. For slabs, roomBefore finds the room and Room::shareOf cuts
 * the slab to its outline. Picked points are in the coordinates of the current level and plans in
 * those of the scene, so matrixBetween converts on the way. LooksAroundCorners works in two steps:
 * its constructor notes which ends look like their sides, and keep() makes them alike again after
 * a change.
 */
#include "main/furnishing/sides.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/fittings.h"
#include "main/core/floors.h"
#include "main/core/house.h"
#include "main/core/networkids.h"
#include "main/core/partqueries.h"
#include "main/core/wallplan.h"
#include "main/foundation/state.h"
#include "main/shapes/shapevalues.h"

#include <algorithm>
#include <set>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
constexpr int Gable = 1;
// Face 1 is the underside of a hip roof but the end of a gable roof, so the roof's type has to be
// known before a face is compared with these.
enum { HipUnderside = 1, GableEnd = 1, GableUnderside = 2 }; // faces of roofs

/// Of the room in front of a wall. Before an upper storey there may be the roof of a lower one.
double floorBefore(const PickHit &hit, const WallBody &wall)
{
    constexpr double Before = 300;
    Vec3 place = hit.point + hit.normal * Before;
    place.z = spaceAt(place).floor;
    const double floor = transformed(matrixBetween(asLevel(EditSelection.CurrentParts), 0), place).z;
    const bool isTall = wall.top > wall.bottom + HeadRoom;
    // A tall wall falls back to its own bottom when the floor found lies below it or leaves less
    // than head room up to its top. A low one, such as a skirting board, keeps the floor that was
    // found.
    return isTall && (floor < wall.bottom || floor + HeadRoom > wall.top) ? wall.bottom : floor;
}

/// Walls, skirting boards and panels are papered for themselves.
QStringView kindOf(const WholeWall &wall)
{
    // The first piece speaks for the whole wall. What is returned views one of the literals, so it
    // outlives this string.
    const QString name = Qmi_GetShapeName(wall.model, wall.pieces.front());
    for (const QStringView kind : {u"幅木", u"廻り縁", u"腰板見切", u"腰板"})
        if (name == kind)
            return kind;
    return u"壁";
}

/// The end of a wall, which lies at this share of a side's length, or a little beyond.
struct EndBeside {
    const WholeWall &wall;
    int face;
    double along;
};

/// Those that lie in the plane of this stretch, around a corner.
std::vector<EndBeside> endsBeside(const WallPlan &plan, const WallStretch &stretch)
{
    constexpr double Near = 2;
    const WallBody &side = plan.walls()[stretch.wall];
    // Turns the wall's across direction into the one in which this face looks.
    const double facing = stretch.face == WallBack ? 1 : -1;
    std::vector<EndBeside> ends;
    for (const WallBody &wall : plan.walls())
        for (const int end : {-1, 1}) {
            const glm::dvec2 place = side.inWall(wall.middle + wall.along * (end * wall.length / 2));
            // The ends of the side are at 0 and 1. An end may lie one wall thickness beyond, as at
            // a corner: for a side of 4000 and a wall of 120 that is 0.03.
            const double along = place.x / side.length + 0.5, play = wall.thickness / side.length;
            // The end has to look the same way as the side and lie within 2 of its plane. Heights
            // must really overlap, so a wall that merely stands on top of the other doesn't count.
            if (glm::dot(wall.along, side.across) * end * facing > 0.999 &&
                std::abs(place.y * facing - side.thickness / 2) < Near && along > stretch.from - play &&
                along < stretch.to + play && wall.bottom < side.top && wall.top > side.bottom)
                ends.push_back({wall.wall, end < 0 ? WallLeft : WallRight, along});
        }
    return ends;
}

/// The ends of walls that stand out into the room: of partitions, and at corners.
void addEndsIn(const WallPlan &plan, int room, const WallBody &like, std::vector<DropInfo> &sides)
{
    constexpr double Before = 15; // outlines keep a slit from their walls
    for (const WallBody &wall : plan.walls())
        for (const int end : {-1, 1}) {
            const auto isInRoom = [&](double across) {
                return plan.roomAt(wall.middle + wall.along * (end * (wall.length / 2 + Before)) +
                                   wall.across * (across * wall.thickness)) == room;
            };
            const DropInfo target{wall.wall.part, wall.wall.pieces.front(), end < 0 ? WallLeft : WallRight};
            // One of three points across the end is enough, since another wall may hide the rest
            // of it at a corner. The count keeps out ends that endsBeside has already added.
            if (std::ranges::any_of(std::array{-0.4, 0.0, 0.4}, isInRoom) && kindOf(wall.wall) == kindOf(like.wall) &&
                wall.bottom < like.top && wall.top > like.bottom && std::ranges::count(sides, target) == 0)
                sides.push_back(target);
        }
}

/// Where the side of a wall lies in the plan, between the ends of the stretch.
struct FlatSide {
    glm::dvec2 from, to, outwards;
    FlatSide(const WallBody &wall, const WallStretch &stretch)
        : outwards(wall.across * (stretch.face == WallBack ? 1.0 : -1.0))
    {
        const glm::dvec2 middle = wall.middle + outwards * (wall.thickness / 2);
        // Shares count from the left end, the wall from its middle: 0.25 of a wall of 4000 lies
        // 1000 to the left of it.
        from = middle + wall.along * ((stretch.from - 0.5) * wall.length);
        to = middle + wall.along * ((stretch.to - 0.5) * wall.length);
    }
    /// How far the other one lies in front of this one, and how much is between them.
    double before(const glm::dvec2 &place) const { return glm::dot(place - from, outwards); }
    double gap(const FlatSide &other) const
    {
        const glm::dvec2 way = glm::normalize(to - from);
        const auto [low, high] = std::minmax({glm::dot(other.from - from, way), glm::dot(other.to - from, way)});
        // For a side of 3000 and another one from 3100 to 5000 along it, the gap is max(100,
        // -5000) = 100. Before the start the second value takes over, and sides that overlap give
        // a negative gap.
        return std::max(low - glm::distance(from, to), -high);
    }
};

WornMaterial materialOf(const WallPlan &plan, const WallStretch &stretch)
{
    const WholeWall &wall = plan.walls()[stretch.wall].wall;
    // The piece in the middle of the stretch stands for all of it.
    return wornMaterial(MaterialTarget::Face(wall.model, pieceAt(wall, (stretch.from + stretch.to) / 2), stretch.face));
}

/// What one sees as one flat surface may be several walls, one for each room behind it. They look alike.
std::vector<WallStretch> flatSideWith(const WallPlan &plan, const WallStretch &own)
{
    constexpr double Near = 2;
    const auto goesOn = [&](const WallStretch &one, const WallStretch &next) {
        const WallBody &wall = plan.walls()[one.wall], &other = plan.walls()[next.wall];
        const FlatSide side(wall, one), beside(other, next);
        // Both must look the same way, lie in one plane within 2 and overlap in height. The gap
        // may be almost as wide as both walls are thick, so 240 for two walls of 120.
        return glm::dot(side.outwards, beside.outwards) > 0.999 && std::abs(side.before(beside.from)) < Near &&
               side.gap(beside) < wall.thickness + other.thickness && other.bottom < wall.top &&
               other.top > wall.bottom;
    };
    const WornMaterial worn = materialOf(plan, own);
    std::vector<WallStretch> side{own}, others = plan.stretchesOf(own.room);
    // The stretch itself is in the result already and would come twice. Those of another material
    // go out before the search, so the side can't go on across them.
    std::erase_if(others, [&](const WallStretch &other) {
        return (other.wall == own.wall && other.face == own.face && other.from == own.from) ||
               materialOf(plan, other) != worn;
    });
    // The list grows while it is walked, so neighbours of neighbours are found too. Each match
    // moves out of the others, which keeps it from being taken twice and lets the loop end.
    for (size_t i = 0; i < side.size(); ++i) {
        const auto next = std::ranges::partition(
            others, [&, one = side[i]](const WallStretch &other) { return !goesOn(one, other); });
        side.insert(side.end(), next.begin(), next.end());
        others.erase(next.begin(), next.end());
    }
    return side;
}

/// The share of a gable roof's width that one of its slopes takes.
double slopeOf(const RoofParameter &roof) { return (1 - (roof.direction ? roof.ridgeX : roof.ridgeY)) / 2; }

/// In real mm, along its own axes.
Vec3 sizeOf(const PickHit &hit)
{
    Box3 box;
    Placement placement;
    Qmi_GetShapeOffset(hit.model, hit.shape, placement);
    Qmi_GetShapeBoundary(hit.model, hit.shape, BoxFrame::Own, box);
    // A mirrored shape has a negative scale, hence the absolute value.
    return glm::abs(placement.scale) * (box.max - box.min);
}

/// The ends of a gable roof are walls where it fills them, and else the edges of a board.
bool hasGables(const PickHit &hit)
{
    RoofParameter roof;
    // With the ridge value at 0 a slope takes 0.5 of the width, so the ends count as walls from a
    // thickness above 0.45.
    return Qmi_GetRoofParameter(hit.model, hit.shape, roof) >= 0 && roof.type == Gable &&
           roof.thickness > 0.9 * slopeOf(roof);
}

constexpr double Overhang = 1500, Flush = 20; // of a gable over the wall below it

/// What closes the space below a roof over a wall: an upright body of the roof, or the end of a drawn one.
bool isGable(const PickHit &hit)
{
    return isRoof(hit) ? hasGables(hit) && hit.face == GableEnd
                       : std::abs(hit.normal.z) < 0.001 && liesIn(hit.part, CommandForm::CheckRoof);
}

/// Those that go on above this side. The end of a drawn roof may jut out.
std::vector<DropInfo> gablesOver(const WallBody &wall, const FlatSide &side)
{
    constexpr double Above = 60;
    const glm::dmat4 toPanes = matrixBetween(0, asLevel(EditSelection.CurrentParts));
    const Vec3 inwards(-side.outwards, 0);
    std::vector<DropInfo> gables;
    // Several places, since a gable may cover only part of the wall, and none at the very ends,
    // where the ray could slip past.
    for (const double share : {0.1, 0.3, 0.5, 0.7, 0.9}) {
        const Vec3 place(glm::mix(side.from, side.to, share), wall.top + Above);
        // Starts 1500 outside and looks back at the wall, so a hit at 1500 is flush with it. A
        // roof may be hit anywhere on the way and up to 20 behind; other bodies must lie between
        // 1480 and 1520.
        const Ray ray{transformed(toPanes, place - inwards * Overhang), glm::normalize(glm::dmat3(toPanes) * inwards)};
        for (const PickHit &hit : wholeHouseAlong(ray))
            if (const DropInfo gable{hit.part, hit.shape, isRoof(hit) ? GableEnd : -1};
                hit.distance < Overhang + Flush && hit.distance > (isRoof(hit) ? 0 : Overhang - Flush) &&
                isGable(hit) && std::ranges::count(gables, gable) == 0)
                gables.push_back(gable);
    }
    return gables;
}

constexpr double Thin = 600; // else it is a pillar, or a flight of stairs

/// A wide flat body, also one that is cut into the floors of several rooms. Its sides are faces of their own.
bool isSlab(const PickHit &hit)
{
    const ShapeKind kind = ShapeKind(Qmi_GetShapeType(hit.model, hit.shape));
    const Vec3 size = sizeOf(hit);
    return widthOf(hit) >= FloorWidth && size.z <= Thin &&
           (kind == ShapeKind::Box || kind == ShapeKind::Pole ||
            (kind == ShapeKind::Polyhedron && Qmi_GetPrimitiveListNum(hit.model, hit.shape) > 2));
}

/// What it covers of the scene's plan.
QPolygonF areaOf(const DropInfo &slab)
{
    const int model = Qmi_GetPartsModelIndex(slab.part);
    Box3 box;
    Placement placement;
    Qmi_GetShapeOffset(model, slab.shape, placement);
    Qmi_GetShapeBoundary(model, slab.shape, BoxFrame::Own, box);
    // The corners of the shape's own box are transformed one by one, so a turned slab gives a
    // turned rectangle. A slab of another form is taken by its box and may seem larger than it is.
    const glm::dmat4 toScene = matrixBetween(slab.part, 0) * placementMatrix(placement);
    QPolygonF area;
    for (const glm::dvec2 &corner :
         {glm::dvec2(box.min), {box.max.x, box.min.y}, glm::dvec2(box.max), {box.min.x, box.max.y}}) {
        const Vec3 point = transformed(toScene, Vec3(corner, box.max.z));
        area << QPointF(point.x, point.y);
    }
    return area;
}

/// A floor, a ceiling or a roof, and no furniture.
bool isSlabOfRoom(const PickHit &hit)
{
    return !isWall(hit) && !fittingOf(hit) &&
           (isRoof(hit) || isSlab(hit) || (sizeOf(hit).z <= Thin && !isThing(objectOf(hit))));
}

constexpr double Flat = 0.999; // the normal of what doesn't slope

// Keeps the plan along with the number, which means nothing in another plan.
struct Room {
    WallPlan plan;
    int number; // there
    double belowWalls, floor;

    /// What the room has of a level slab. A drawn one may run on into other rooms and outside. One that came ready was
    /// made for its room, and is whole unless a partition parts it.
    std::optional<DropInfo> shareOf(const PickHit &slab) const
    {
        DropInfo share{slab.part, slab.shape};
        const std::vector<int> rooms = plan.roomsIn(areaOf(share));
        if (std::ranges::count(rooms, number) == 0 || isRoof(slab))
            return {};
        // The whole slab goes back with an empty outline, and roomOfSlabAt goes by that to tell it
        // from a share.
        if (!isSlab(slab) && rooms.size() == 1)
            return share;
        // The upper side is face 0, the lower one face 1.
        share.face = slab.normal.z > 0 ? 0 : 1;
        for (const QPointF &corner : plan.floorOf(number, belowWalls)) {
            // The outline comes in scene coordinates and is kept in those of the slab's part. The
            // floor's height is there for the transformation alone, as only x and y are stored.
            const Vec3 point = transformed(matrixBetween(0, slab.part), {corner.x(), corner.y(), floor});
            share.room << QPointF(point.x, point.y);
        }
        return share;
    }
};

/// Over a floor or under a ceiling.
std::optional<Room> roomBefore(const PickHit &slab)
{
    if (!isSlabOfRoom(slab))
        return {};
    Vec3 place = slab.point;
    // Under a ceiling the floor has to be looked for, from half the head room below it. On a floor
    // the picked point already has the right height.
    if (slab.normal.z < 0)
        place.z = spaceAt(place - Vec3(0, 0, HeadRoom / 2)).floor;
    place = transformed(matrixBetween(asLevel(EditSelection.CurrentParts), 0), place);
    const WallPlan plan(place.z);
    const auto [number, belowWalls] = plan.ownerOfFloorAt(glm::dvec2(place));
    return Room{plan, number, belowWalls, place.z};
}

/// Whether the face is the edge of a slab or of a board.
bool isEdge(const PickHit &hit, int face)
{
    // For roofs the type decides: only the end of a gable roof is an edge, and a hip roof has
    // none.
    if (RoofParameter roof; Qmi_GetRoofParameter(hit.model, hit.shape, roof) >= 0)
        return roof.type == Gable && face == GableEnd;
    PolygonMesh mesh;
    Qmi_GetPrimitivePolygon(hit.model, hit.shape, face, mesh);
    const auto [low, high] = std::ranges::minmax(mesh.vertices, {}, &Vec3::z);
    return !mesh.vertices.empty() && high.z - low.z > 1;
}
} // namespace

std::vector<DropInfo> wallSidesAt(const PickHit &hit, Reach reach)
{
    const DropInfo whole{hit.part, hit.shape, hit.face};
    const WallBody wall(wholeWall(hit.part, hit.shape));
    // Only the two long sides of an upright wall go on elsewhere; ends, reveals and leaning walls
    // are dressed alone.
    if ((hit.face != WallFront && hit.face != WallBack) || !wall.isUpright)
        return {whole};
    // The plan is cut at the floor before the clicked side, so the stretches belong to the room
    // one sees there.
    const WallPlan plan(floorBefore(hit, wall));
    const Vec3 point = transformed(matrixBetween(asLevel(EditSelection.CurrentParts), 0), hit.point);
    const WallStretch *own = plan.stretchAt(plan.wallOf(hit.part, hit.shape), hit.face,
                                            wall.inWall(glm::dvec2(point)).x / wall.length + 0.5);
    if (!own)
        return {whole};

    const bool isOutside = plan.isAround(own->room);
    const auto isOfGarden = [&](const WallStretch &stretch) {
        // The sum of both face numbers less one of them gives the opposite face. When the outside
        // lies on both sides, the wall stands free and isn't part of the house.
        const WallStretch *behind =
            plan.stretchAt(stretch.wall, WallFront + WallBack - stretch.face, (stretch.from + stretch.to) / 2);
        return isOutside && behind && behind->room == stretch.room;
    };
    std::vector<WallStretch> stretches = reach == Reach::Side ? flatSideWith(plan, *own) : std::vector{*own};
    // Outside, the widest reach is the house, and inside it is the room. The other one of the two
    // leaves just the clicked stretch, and a free-standing wall doesn't take the house with it.
    if (reach == (isOutside ? Reach::House : Reach::Room) && !isOfGarden(*own))
        stretches = plan.stretchesOf(own->room);
    std::vector<DropInfo> sides;
    for (const WallStretch &stretch : stretches) {
        const WholeWall &its = plan.walls()[stretch.wall].wall;
        // A skirting board doesn't take the wall's paper, nor a garden wall that of the house.
        if (kindOf(its) != kindOf(wall.wall) || isOfGarden(stretch) != isOfGarden(*own))
            continue;
        sides.push_back({its.part, its.pieces.front(), stretch.face, stretch.from, stretch.to});
        if (reach == Reach::Face)
            continue;
        if (isOutside)
            sides.push_back({its.part, its.pieces.front(), WallReveal, stretch.from, stretch.to});
        // The ends come along as whole faces, without shares, since they are not divided into
        // stretches.
        for (const auto &[next, face, _] : endsBeside(plan, stretch))
            sides.push_back({next.part, next.pieces.front(), face});
        if (isOutside)
            std::ranges::copy_if(gablesOver(plan.walls()[stretch.wall], {plan.walls()[stretch.wall], stretch}),
                                 std::back_inserter(sides), [&](const DropInfo &gable) {
                                     // A gable may lie over several stretches, so it is added
                                     // once. Below the reach of the house it has to wear the same
                                     // material as the stretch under it.
                                     return std::ranges::count(sides, gable) == 0 &&
                                            (reach == Reach::House ||
                                             wornMaterial(gable.material()) == materialOf(plan, stretch));
                                 });
    }
    if (reach == Reach::Room && !isOutside)
        addEndsIn(plan, own->room, wall, sides);
    return sides;
}

LooksAroundCorners::LooksAroundCorners()
{
    std::set<double> floors;
    // One plan for each storey is enough. Rounding brings together bottoms such as 2799.9 and
    // 2800.2, and low walls such as skirting boards open no storey of their own.
    for (const WallBody &wall : wallBodies())
        if (wall.top > wall.bottom + HeadRoom)
            floors.insert(std::round(wall.bottom));
    for (const double floor : floors) {
        const WallPlan plan(floor);
        for (int number = 0; number < int(plan.walls().size()); ++number)
            for (const int face : {WallFront, WallBack})
                for (const auto &[next, end, along] : endsBeside(plan, {number, face})) {
                    const WholeWall &wall = plan.walls()[number].wall;
                    // endsBeside also returns ends that lie slightly past the side, say at 1.02,
                    // where there is no piece to ask for.
                    const double place = std::clamp(along, 0.0, 1.0);
                    // The comparison serves as a share: 1 for the right end gives the last piece,
                    // 0 for the left one the first.
                    const Alike found{MaterialTarget::Face(wall.model, pieceAt(wall, place), face),
                                      MaterialTarget::Face(next.model, pieceAt(next, end == WallRight), end)};
                    // A place without a stretch faces no room of this plan, and only pairs that
                    // look alike now are to be kept so.
                    if (plan.stretchAt(number, face, place) && wornMaterial(found.side) == wornMaterial(found.end))
                        m_alike.push_back(found);
                }
    }
}

// The side always leads and the end follows, so a change made to the end alone is overwritten.
// Pairs with a face that is not fully opaque are left as they are.
void LooksAroundCorners::keep() const
{
    const auto isSolid = [](const MaterialTarget &face) {
        return Qmi_GetFaceOpacity(face.model, face.shape, face.face) == 1;
    };
    for (const auto &[side, end] : m_alike)
        if (isSolid(side) && isSolid(end) && wornMaterial(end) != wornMaterial(side))
            dressLike(side, {&end, 1});
}

std::optional<PickHit> wallBelow(const PickHit &gable)
{
    constexpr double Below = 200;
    if (!isGable(gable))
        return {};
    // Steps 20 out from the gable and 200 below its lowest point, then looks back towards the
    // wall.
    Vec3 place = gable.point + gable.normal * Flush;
    place.z = boxOf(gable).min.z - Below;
    for (const PickHit &hit : wholeHouseAlong({place, -gable.normal}))
        if (isWallShape(hit.model, hit.shape))
            return hit.distance < (isRoof(gable) ? Overhang : 2 * Flush) ? std::optional(hit) : std::nullopt;
    return {};
}

std::vector<int> facesOfSide(const PickHit &hit, bool inside)
{
    constexpr double Steep = 0.3; // the normal's rise on an edge or a gable, which has a paper of its own
    RoofParameter roof;
    // An empty result tells that the hit is on neither a roof nor a slab.
    if (!isRoof(hit) && !isSlab(hit))
        return {};
    if (hit.normal.z < -0.1 && Qmi_GetRoofParameter(hit.model, hit.shape, roof) >= 0)
        return {roof.type == Gable ? GableUnderside : HipUnderside};
    std::vector<int> faces{hit.face};
    // Seen from inside, on a steep face or on a roof with real gables, the face stays alone. A
    // slope of 45 degrees has a normal that rises by about 0.71 and goes on to its edges.
    if (inside || hit.normal.z < Steep || hasGables(hit))
        return faces;
    const auto looks = [&](int face) { return wornMaterial(MaterialTarget::Face(hit.model, hit.shape, face)); };
    // Edges join only while they look like the clicked face; one that was dressed differently
    // keeps its look.
    for (int face = 0; face < Qmi_GetPrimitiveListNum(hit.model, hit.shape); ++face)
        if (face != hit.face && isEdge(hit, face) && looks(face) == looks(hit.face))
            faces.push_back(face);
    return faces;
}

bool isWithinRoof(const PickHit &hit)
{
    RoofParameter roof;
    if (Qmi_GetRoofParameter(hit.model, hit.shape, roof) < 0 || (roof.type == Gable && !hasGables(hit)))
        return false;
    const Box3 box = SceneObject::Shape(hit.model, hit.shape).viewBox();
    // From within, a face turns its normal towards the middle of the roof, which makes the product
    // positive. The box has to be in the same coordinates as the hit.
    return glm::dot(hit.normal, (box.min + box.max) / 2.0 - hit.point) > 0;
}

bool isCeiling(const PickHit &hit)
{
    // A gently sloping ceiling counts too, but the underside of anything that belongs to a roof
    // doesn't.
    return hit.normal.z < -0.1 && isSlabOfRoom(hit) && !liesIn(hit.part, CommandForm::CheckRoof);
}

std::optional<DropInfo> roomOfSlabAt(const PickHit &hit)
{
    const auto room = roomBefore(hit);
    const auto share = room && std::abs(hit.normal.z) > Flat ? room->shareOf(hit) : std::nullopt;
    // No outline means that the slab is whole, and then there is no share of it to report.
    return share && !share->room.isEmpty() ? share : std::nullopt;
}

bool isOfRoom(const PickHit &slab)
{
    if (!isSlabOfRoom(slab) || isRoof(slab))
        return false;
    const DropInfo whole{slab.part, slab.shape};
    const Box3 box = boxOf(slab);
    const Vec3 middle = (box.min + box.max) / 2.0;
    const auto hasRooms = [&](double floor) {
        const Vec3 place =
            transformed(matrixBetween(asLevel(EditSelection.CurrentParts), 0), {middle.x, middle.y, floor});
        return !WallPlan(place.z).roomsIn(areaOf(whole)).empty();
    };
    // Tried first as a floor, with rooms standing on its top, then as a ceiling over the floor
    // found half the head room below its middle.
    return hasRooms(box.max.z) || hasRooms(spaceAt(middle - Vec3(0, 0, HeadRoom / 2)).floor);
}

std::vector<DropInfo> slabsOfRoomAt(const PickHit &hit)
{
    constexpr double Apart = 300, Eye = 1200, Step = 30;
    const auto room = roomBefore(hit);
    // A negative number stands for no room, so there is no outline to search.
    if (!room || room->number < 0)
        return {};
    const bool isFloor = hit.normal.z > 0;
    const glm::dmat4 toPanes = matrixBetween(0, asLevel(EditSelection.CurrentParts));
    std::vector<PickHit> slabs{hit};
    const auto add = [&slabs](const PickHit &next) {
        if (std::ranges::none_of(
                slabs, [&](const PickHit &known) { return known.part == next.part && known.shape == next.shape; }))
            slabs.push_back(next);
    };
    const auto look = [&](const Vec3 &from) {
        // Only the first slab of the room along the ray is judged. What lies behind it belongs to
        // another storey, so the search ends there even when that slab is turned down.
        for (const PickHit &next : wholeHouseAlong({from, {0, 0, isFloor ? -1 : 1}})) {
            if (!isSlabOfRoom(next))
                continue;
            // Down a step begins another floor, and over the stairs one sees the ceiling of the next storey.
            if (std::abs(next.point.z - hit.point.z) <= (isFloor ? Step : HeadRoom))
                add(next);
            return;
        }
    };
    const QRectF around = room->plan.floorOf(room->number, 0).boundingRect();
    // The grid starts half a step inside: a room 900 wide is looked at from 150, 450 and 750. The
    // bounding rectangle may cover other rooms, so each place is checked against the plan.
    for (double x = around.left() + Apart / 2; x < around.right(); x += Apart)
        for (double y = around.top() + Apart / 2; y < around.bottom(); y += Apart)
            if (room->plan.roomAt({x, y}) == room->number)
                look(transformed(toPanes, {x, y, room->floor + Eye}));
    for (const FloorPiece &piece : floorAround(hit.part, hit.shape)) // the narrowest lie between the looks
        add({.part = piece.part,
             .model = Qmi_GetPartsModelIndex(piece.part),
             .shape = piece.shape,
             .normal = hit.normal});
    // Makes the order of the result independent of where in the room one has clicked.
    std::ranges::sort(slabs, {}, [](const PickHit &slab) { return std::pair(slab.part, slab.shape); });
    std::vector<DropInfo> targets;
    // A sloping slab or a roof can't be cut to the outline and gives whole faces; a level one
    // gives the room's share, or nothing when it has none.
    for (const PickHit &slab : slabs)
        if (isRoof(slab) || std::abs(slab.normal.z) <= Flat)
            for (const int face : facesOfSide(slab, true))
                targets.push_back({slab.part, slab.shape, face});
        else if (const auto share = room->shareOf(slab))
            targets.push_back(*share);
    return targets;
}

int turnUpTheSlope(int part, int shape, int face)
{
    constexpr double Level = 0.05; // of its length a side rises less
    const int model = Qmi_GetPartsModelIndex(part);
    const ShapeKind kind = ShapeKind(Qmi_GetShapeType(model, shape));
    Placement placement;
    // Only these faces of a box and a pole are turned; for others the answer is 0, as for a level
    // one.
    if (!(kind == ShapeKind::Box && face == 0) && !(kind == ShapeKind::Pole && face == 1))
        return 0;
    Qmi_GetShapeOffset(model, shape, placement);
    Vec3 across(1, 0, 0), up(0, 1, 0);
    Qmi_GetRotatedVector(placement.rotation, across);
    Qmi_GetRotatedVector(placement.rotation, up);
    if (std::max(std::abs(across.z), std::abs(up.z)) < Level)
        return 0;
    // The axis that rises more decides, and its sign tells which way is up. With across.z at 0.3
    // and up.z at 0.1 the result is 270, with across.z at -0.3 it is 90.
    return std::abs(up.z) >= std::abs(across.z) ? (up.z > 0 ? 0 : 180) : (across.z > 0 ? 270 : 90);
}

void separateSides(int part, int shape)
{
    const int model = Qmi_GetPartsModelIndex(part);
    RoofParameter roof;
    Placement placement;
    // Only a gable roof without a thickness goes on. Its placement is read last, and the scale
    // from it is needed for the usual thickness below.
    if (Qmi_GetShapeType(model, shape) != int(ShapeKind::Roof) || Qmi_GetRoofParameter(model, shape, roof) < 0 ||
        roof.type != Gable || roof.thickness > 0 || Qmi_GetShapeOffset(model, shape, placement) < 0)
        return;
    roof.thickness = usualThickness(roof, placement.scale);
    Qmi_SetRoofParameter(model, shape, roof);
}

} // namespace Furnishing
