/*
 * Builds houses from the lines of the house tables and writes each as a model with a thumbnail,
 * and pictures if a folder for them is given. writeHouses splits the lines by house; writeHouse
 * starts a scene, hands the lines to a HouseBuilder one at a time and photographs the viewpoints
 * it returns. The order of lines matters, since the builder keeps a current storey and a current
 * target part. Slabs and products are made as they are read, but walls wait until the storey ends,
 * because their course depends on the neighbouring rooms; openings and the links of room lamps
 * follow after the walls.
 */
#include "library/houses.h"

#include "HostUtil/extendblocks.h"
#include "HostUtil/scenerecords.h"
#include "engine/packed.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "library/openings.h"
#include "library/output.h"
#include "library/products.h"
#include "library/scenery.h"
#include "library/studio.h"
#include "platform/codepage.h"

#include <QtMath>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
constexpr double Module = 910, Cell = Module / 2;                // plans are given in modules, on a grid of half ones
constexpr double StoreyHeight = 2900, Ceiling = 2400, Slab = 50; // floors lie at 0, 2900 …
constexpr double Lining = 60, Shell = 80;                        // of a wall inside a room, and of the outer wall
constexpr int FromFloorPlan = 0x10000000, Fitting = 8, Outside = -1;
enum WorkKind { Interior = 1, RoomKind = 3, Roof = 4, Element = 5, BelowHouse = 6, WholeHouse = 9 };

QByteArray numbers(std::initializer_list<int> values)
{
    PackedWriter out;
    for (const int value : values)
        out.int32(value);
    return out.bytes;
}

// One rectangle of cells. An L-shaped room is two of these with the same line, part, ceiling and
// zone, each with its own lamps and doors.
struct Room {
    Line line;
    QRect cells;
    int part = -1, ceiling = -1;
    int zone = 0; // rooms of one zone have no wall between them
    std::vector<int> lamps;
    std::vector<int> doors; // of the neighbours, which its lamps light too
};
/// A straight piece of wall on the grid: from a point along X or Y, seen from one side.
struct Run {
    // The start is the grid corner where the side begins, and the two distances are millimetres
    // from there. The facing is a unit vector from the wall towards the viewer.
    Vec3 start, along, facing;
    double from, to;
};

class HouseBuilder
{
public:
    explicit HouseBuilder(const Line &head) : m_scope(scopeOfStyle(head.word(2), m_dice))
    {
        // Set after the style's variables, so that an option of the house replaces the one of its
        // style.
        for (const auto &[key, value] : head.options)
            m_scope.set(key, value);
        m_house = element(0, head.option(u"kind", u"家"_s), WholeHouse);
        Qmi_SetWizardEx(m_house, {2, u"間取り"_s, {}}, {});
        m_target = element(m_house, u"基礎"_s, BelowHouse);
        m_locked = {m_target};
        PackedWriter north;
        north.float64(0);
        Qmi_SetExtendBlockDataEx(0, NorthDirectionBlock, north.bytes);
    }

    // A first word without a reader is taken as a body or design. Those are gathered for the
    // current target and built in finish, so the lines of one part go into a single Assembly.
    void read(const Line &line)
    {
        using Reader = void (HouseBuilder::*)(const Line &);
        static const std::map<QString, Reader> readers = {{u"storey"_s, &HouseBuilder::beginStorey},
                                                          {u"room"_s, &HouseBuilder::addRoom},
                                                          {u"fit"_s, &HouseBuilder::fit},
                                                          {u"put"_s, &HouseBuilder::put},
                                                          {u"element"_s, &HouseBuilder::beginElement},
                                                          {u"roof"_s, &HouseBuilder::beginRoof},
                                                          {u"view"_s, &HouseBuilder::addView},
                                                          {u"walk"_s, &HouseBuilder::walk}};
        if (const auto reader = readers.find(line.word(0)); reader != readers.end())
            (this->*reader->second)(line);
        else
            m_extras[m_target].add(line, m_scope);
    }

    /// Gives the viewpoints.
    std::vector<View> finish()
    {
        // The last storey has no following storey line to close it.
        endStorey();
        for (const auto &[part, assembly] : m_extras)
            assembly.build(part, m_finishes);
        // Comes after the extras are built, since their shapes don't exist before.
        for (const int part : m_locked)
            for (int model = Qmi_GetPartsModelIndex(part), shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
                if (!Qmi_GetShapeName(model, shape).startsWith(u"基礎"_s)) // that goes with the walls above it
                    Qmi_SetShapeHandleControlSW(model, shape, 0, 0, 0);
        Box3 box;
        Qmi_GetPartsDefBoundary(m_firstShell, box);
        Qmi_SetTheCenter((box.min + box.max) / 2.0);
        Qmi_SetUnitFactor(glm::distance(box.min, box.max) / 3);
        return m_views;
    }

private:
    int identify(int part)
    {
        // Numbers start at 1 and are unique within a house; fit reads the number of a room back to
        // tie a door or window to it.
        Qmi_SetPartsExtendBlockDataEx(part, PartNetworkIdBlock, numbers({++m_lastId}));
        return m_lastId;
    }
    /// A building element; the floor plan locks them.
    int element(int parent, const QString &name, WorkKind kind, int flags = 0)
    {
        const int part = Qmi_CreateChildParts(parent);
        Qmi_SetPartsName(part, name);
        // The storey goes into the bits from 16 up: a room on storey 2 gets 0x10020003. Parts made
        // before the first storey have 0 there.
        Qmi_SetWorkPartsID(part, FromFloorPlan | m_storey << 16 | kind, flags);
        Qmi_SetPartsHandleControlSW(part, 0, 0, 0);
        Qmi_SetPartsLayerDispSW(part, kind == Interior || kind == Roof || kind == BelowHouse);
        identify(part);
        return part;
    }
    QString storeyName() const { return u"%1階"_s.arg(m_storey); }
    double floorHeight() const { return std::max(m_storey - 1, 0) * StoreyHeight; }
    // Without the option, the key itself is looked up, so the variable of the same name from the
    // style applies.
    QString finishOf(const Line &line, const QString &key) const { return m_scope.value(line.option(key, key)); }
    /// "x,y" in modules, or "x,y,z" with the height in millimetres.
    Vec3 place(const QString &word, double height = 0) const
    {
        // "2,3.5" gives 1820 and 3185 mm. A missing coordinate makes at() throw.
        const std::vector<double> n = m_scope.numbers(word);
        return {n.at(0) * Module, n.at(1) * Module, n.size() > 2 ? n[2] : height};
    }
    // The pointer leads into m_rooms and holds until the next room is added or the storey ends.
    // Null means that no room of this storey covers the cell.
    Room *roomAt(QPoint cell)
    {
        const auto found = std::ranges::find_if(m_rooms, [&](const Room &room) { return room.cells.contains(cell); });
        return found == m_rooms.end() ? nullptr : &*found;
    }
    // Rounds down and not towards zero: a point 10 mm west of the plan's origin is in cell -1, not
    // in cell 0.
    Room *roomAt(const Vec3 &point) { return roomAt(QPoint(qFloor(point.x / Cell), qFloor(point.y / Cell))); }

    void beginStorey(const Line &)
    {
        // Must come before m_shell changes, because the outer walls and openings of the previous
        // storey still go to the old shell.
        endStorey();
        ++m_storey;
        m_target = m_shell = element(m_house, storeyName() + u"外壁"_s, BelowHouse);
        m_firstShell = m_storey == 1 ? m_shell : m_firstShell;
        // The shell carries the height, and the interior and rooms hang below it, so heights
        // inside them count from their own floor.
        Qmi_SetPartsOffset(m_shell, {.position = {0, 0, floorHeight()}});
        m_interior = element(m_shell, storeyName() + u"インテリア"_s, Interior);
    }
    void beginElement(const Line &line)
    {
        m_target = element(line.has(u"outside") ? m_shell : m_interior, storeyName() + line.word(1), Element);
    }
    void beginRoof(const Line &)
    {
        m_target = element(m_house, storeyName() + u"屋根"_s, Roof);
        m_locked.push_back(m_target);
        // The roof is a child of the house and not of the shell, so it adds the height itself:
        // above storey 2 that is 2900 + 2900 - 50 = 5750.
        Qmi_SetPartsOffset(m_target, {.position = {0, 0, floorHeight() + StoreyHeight - Slab}});
        Qmi_SetPartsDisp(m_target, 0);
    }

    /// A second line of the same name adds a rectangle to the room; `joins` names a room to which it is open. Mats and
    /// tiles begin at the room's corner, or at `lay`.
    void addRoom(const Line &line)
    {
        const auto cell = [&](int word) {
            return QPoint(qRound(place(line.word(word)).x / Cell), qRound(place(line.word(word)).y / Cell));
        };
        const auto named = [&](const QString &name) {
            return std::ranges::find(m_rooms, name, [](const Room &other) { return other.line.word(1); });
        };
        // QRect includes its last cell, hence the step back by one: a room from 0,0 to 4,3 covers
        // cells 0 to 7 by 0 to 5. Its index serves as a zone of its own until it joins another
        // room.
        Room room{line, QRect(cell(2), cell(3) - QPoint(1, 1)), -1, -1, int(m_rooms.size()), {}, {}};
        if (const auto same = named(line.word(1)); same != m_rooms.end()) {
            // The first line speaks for the whole room: of a further line nothing but the two
            // corners is used.
            room = {same->line, room.cells, same->part, same->ceiling, same->zone, {}, {}};
        } else {
            // Finds rooms read earlier on this storey; without a match the room keeps its own
            // zone. Copying the zone lets joins chain: if B joins A and C joins B, all three are
            // open to each other.
            const auto joined = named(line.option(u"joins"));
            room.zone = joined == m_rooms.end() ? room.zone : joined->zone;
            room.part = element(m_interior, storeyName() + line.word(1), RoomKind, 1 << 24);
            room.ceiling = element(room.part, storeyName() + u"天井"_s, Element);
            Qmi_SetPartsDisp(room.ceiling, 0);
            storeRoomView(room);
        }
        m_rooms.push_back(room);
        const Vec3 low = place(line.word(2)), high = place(line.word(3));
        // The sign of the thickness gives the direction: a floor goes down by 50 from its surface,
        // a ceiling up from 2400 to 2420. With "none" there is no slab, which buildSide takes into
        // account for the height of the walls.
        const auto slab = [&](int part, const QString &name, const QString &key, double z, double thickness) {
            if (room.line.option(key) == u"none")
                return;
            const Vec3 outline[] = {{low.x, low.y, z}, {high.x, low.y, z}, {high.x, high.y, z}, {low.x, high.y, z}};
            const SceneFinishes::Look look = m_finishes.look(finishOf(room.line, key));
            // The offset belongs to the texture, which m_finishes shares between the surfaces of
            // that finish.
            if (const Vec3 first = place(room.line.option(u"lay", u"0,0"_s)); key == u"floor" && room.line.has(u"lay"))
                Qmi_SetTextureOffset(look.texture, first.x, first.y);
            Qmi_AddPolyhedron(modelFor(part), Qmi_ExtrudeOutline(outline, {}, {0, 0, 1}, thickness), name, look.color,
                              look.texture);
        };
        // Floors that are named otherwise keep their finish when an interior pack is dropped.
        slab(room.part, room.line.option(u"floorName", u"床"_s), u"floor"_s, -sunk(room), -Slab);
        slab(room.ceiling, u"天井"_s, u"ceiling"_s, Ceiling, 20);
    }
    static double sunk(const Room &room) { return room.line.option(u"sunk").toDouble(); }

    /// From `eye`, else from a corner, across the room.
    void storeRoomView(const Room &room)
    {
        const Vec3 low = place(room.line.word(2)), high = place(room.line.word(3));
        const Vec3 eye = room.line.has(u"eye") ? place(room.line.option(u"eye"), 1400) : low + Vec3(300, 300, 1400);
        const Vec3 target =
            room.line.has(u"to") ? place(room.line.option(u"to"), 1050) : (low + high) / 2.0 + Vec3(0, 0, 1250);
        // The corners are measured on the storey, whereas a view counts from the ground.
        const Vec3 up(0, 0, floorHeight());
        const View view = viewFrom(eye + up, target + up, 78, room.line.word(1));
        SetPartsView(room.part, view);
        if (room.line.has(u"eye")) // not registered: the program lists the views of rooms by itself
            m_views.push_back(view);
    }
    // Heights are taken as written, without adding that of the storey; walk does the same.
    void addView(const Line &line)
    {
        m_views.push_back(viewFrom(place(line.word(2)), place(line.word(3)), line.option(u"angle", u"55"_s).toDouble(),
                                   line.word(1)));
        Qmi_SetView(1, Qmi_CreateView(1), m_views.back());
    }

    int placeProduct(const Line &line, int parent, const Vec3 &position)
    {
        const int part = productNamed(line.word(1)).build(parent, m_finishes);
        Qmi_SetPartsOffset(part, {position, {0, 0, line.words.value(3).toDouble()}});
        identify(part);
        return part;
    }
    /// "put name x,y[,z] [turn]". What hangs goes to the ceiling; with `back` the place is that of the wall behind.
    void put(const Line &line)
    {
        Vec3 position = place(line.word(2));
        const double turn = glm::radians(line.words.value(3).toDouble());
        // The direction in which the product looks: -Y at a turn of 0, +X at 90.
        const Vec3 ahead(std::sin(turn), -std::cos(turn), 0);
        // Looks one millimetre ahead, because a place on the grid line of a wall borders on two
        // rooms and the one that the product faces is meant.
        Room *room = roomAt(position + ahead);
        const int part = placeProduct(line, room ? room->part : m_storey > 1 ? m_interior : 0, position);
        Box3 box;
        Qmi_GetPartsDefBoundary(part, box);
        // A product whose box lies below its own origin is one that hangs. A height of 0 then
        // counts as not given and becomes 2400.
        if (box.max.z < 1) {
            Qmi_SetPartsVisibleGroup(part, GroupOnCeilings);
            position.z = position.z == 0 ? Ceiling : position.z;
        }
        // Moves the product out of the wall by its depth behind the origin and the wall's
        // thickness: with 225 behind the origin, in a room, at y 3640 and turn 0, it ends at 3640
        // - 225 - 60 = 3355.
        if (line.has(u"back"))
            position += ahead * (box.max.y + (room ? Lining : Shell));
        Qmi_SetPartsOffset(part, {position, {0, 0, glm::degrees(turn)}});
        if (PartsLightInfo lamp; Qmi_GetExtendLightInfoEx(part, lamp) == 0) {
            lamp.on = false; // it is day
            Qmi_SetExtendLightInfoEx(part, lamp);
            // What a room's lamp lights is settled in endStorey, when all rooms and doors of the
            // storey are known.
            if (room)
                room->lamps.push_back(part);
            else
                Qmi_AddLightRefParts(part, m_shell);
        }
    }
    /// A door or window in the wall on this grid line; its box is the hole.
    void fit(const Line &line)
    {
        const Vec3 position = place(line.word(2));
        // A step of 1 mm in both X and Y crosses the grid line whether the wall runs along X or
        // along Y. The rooms on both sides must have been read before, or the wall is not found.
        Room *room = roomAt(position + Vec3(1)), *other = roomAt(position - Vec3(1));
        if (!room && !other)
            line.fail(u"no wall here"_s);
        const int owner = (room ? room : other)->part, part = placeProduct(line, owner, position);
        Qmi_SetWorkPartsID(part, FromFloorPlan | m_storey << 16 | Element, Fitting);
        Qmi_SetPartsExtendBlockDataEx(part, RoomOfFittingBlock, numbers({GetPartsNWID(owner)}));
        // The part hangs in the first room, so lamps on the other side have to be linked to it
        // separately.
        if (room && other)
            other->doors.push_back(part);
        m_fittings.push_back(part);
        if (line.has(u"id"))
            m_doors[line.option(u"id")] = part;
    }

    /// "walk eye target seconds"; `opens` names a door that opens on arriving.
    void walk(const Line &line)
    {
        const bool first = m_path < 0;
        if (first)
            Qmi_SetLeadType(m_path = Qmi_CreateLead(), 1);
        const Vec3 eye = place(line.word(1), 1500);
        Qmi_InsertViewWithTime(m_path,
                               viewFrom(eye, place(line.word(2), eye.z - 200), 75, first ? u"見学コース"_s : QString()),
                               line.word(3).toDouble());
        // The time is asked for after the view is inserted, so that it includes the way there. The
        // door must have been read by now, since at() throws for an unknown id.
        if (double now = 0; line.has(u"opens") && Qmi_GetPathTime(m_path, now) >= 0)
            Qmi_SetPathAction(m_path, Qmi_CreatePathAction(m_path), now, m_doors.at(line.option(u"opens")));
    }

    /// With what the wall display modes go by: on which side it is seen, and what lies behind it.
    void addWall(int part, const QString &name, const QString &finish, const Run &run, double low, double high,
                 double thickness, int region, int behind)
    {
        const int model = modelFor(part), wall = Qmi_CreateShape(model, ShapeKind::Wall);
        // The wall's back stands on the grid line and its thickness grows towards the viewer, so a
        // lining and the outer wall on the same line lie back to back instead of overlapping.
        const Vec3 middle = run.start + run.along * ((run.from + run.to) / 2) + run.facing * (thickness / 2);
        // Gives 0 for a wall facing -Y, 90 for +X and 180 for +Y. Rounding removes the last bits
        // of error from the conversion.
        const double turn = std::round(glm::degrees(std::atan2(run.facing.x, -run.facing.y)));
        Qmi_SetShapeName(model, wall, name);
        Qmi_SetShapeOffset(model, wall,
                           {{middle.x, middle.y, low}, {0, 0, turn}, {run.to - run.from, thickness, high - low}});
        m_finishes.apply(finish, model, wall);
        // The size of the whole record in bytes: 16 for four integers, 24 for three doubles and 16
        // for the four integers at the end.
        constexpr int Length = 56;
        PackedWriter record{numbers({Length, 0, 0, 0})};
        for (const double facing : {0, -1, 0}) // its front, as that of every wall
            record.float64(facing);
        Qmi_SetShapeExtendBlockData(model, wall, ShapeInfoBlock, numbers({0, 0, region, 1, 0, 0}));
        Qmi_SetShapeExtendBlockData(model, wall, WallBlock, record.bytes + numbers({0, behind, 0, 0}));
    }

    /// One side of a room (0 south, 1 east, 2 north, 3 west), and the outer wall behind it.
    void buildSide(const Room &room, int side)
    {
        const QPoint out = std::array{QPoint(0, -1), QPoint(1, 0), QPoint(0, 1), QPoint(-1, 0)}[side];
        const QPoint step(std::abs(out.y()), std::abs(out.x()));
        // Y grows to the north, so the bottom of a QRect, its largest y, is the north edge.
        const QPoint first(side == 1 ? room.cells.right() : room.cells.left(),
                           side == 2 ? room.cells.bottom() : room.cells.top());
        const int count = side % 2 ? room.cells.height() : room.cells.width();
        const Vec3 start = Vec3(first.x() + (side == 1), first.y() + (side == 2), 0) * Cell;
        const Vec3 along(step.x(), step.y(), 0), outwards(out.x(), out.y(), 0);
        enum Beyond { Open, Inner, Outer };
        const auto beyond = [&](QPoint cell) {
            const Room *other = roomAt(cell);
            return !other ? Outer : other->zone == room.zone ? Open : Inner;
        };
        // Splits the side wherever the kind of neighbour changes: 8 cells, of which 5 border on
        // another room and 3 on the outside, give runs from 0 to 5 and from 5 to 8.
        for (int from = 0, to = 0; from < count; from = to) {
            const Beyond kind = beyond(first + step * from + out);
            while (to < count && beyond(first + step * to + out) == kind)
                ++to;
            if (kind == Open)
                continue;
            // Of two walls that meet in a projecting corner, the one along X fills it.
            const auto inCorner = [&](int i) {
                // The index is that of the cell just past an end of the run. If the zone goes on
                // both there and on the far side of the wall line, the corner juts into the room
                // and would lack a square of lining.
                return side % 2 == 0 && beyond(first + step * i) == Open && beyond(first + step * i + out) == Open;
            };
            const auto outCorner = [&](int i) { return side % 2 == 0 && beyond(first + step * i) == Outer; };
            // The corner test counts as 0 or 1: a lining up to cell 4 ends at 1820, or at 1880 if
            // it fills the corner.
            const auto run = [&](const Vec3 &facing, auto &&corner, double extra) {
                return Run{start, along, facing, from * Cell - extra * corner(from - 1),
                           to * Cell + extra * corner(to)};
            };
            const int behind = kind == Outer ? Outside : 1;
            // Without a ceiling the wall rises to 2850; without a floor it starts at -50, which is
            // 2850 on the storey below, so the walls of a space through two storeys meet. With a
            // ceiling it ends at 2420, level with the top of that slab.
            const bool well = room.line.option(u"ceiling") == u"none", shaft = room.line.option(u"floor") == u"none",
                       bare = room.line.has(u"floorName") || shaft;
            const QString wall =
                m_scope.value(room.line.option(u"wall"_s + u"SENW"_s[side], finishOf(room.line, u"wall"_s)));
            addWall(room.part, u"壁"_s, wall, run(-outwards, inCorner, Lining), shaft ? -Slab : 0,
                    well ? StoreyHeight - Slab : Ceiling + 20, Lining, 1, behind);
            if (sunk(room) > 0) // the wall's pictures begin at the same height as beside it
                addWall(room.part, u"土間幅木"_s, finishOf(room.line, u"floor"_s), run(-outwards, inCorner, Lining + 8),
                        -sunk(room), 0, Lining + 8, 1, behind);
            // Starts from the same grid line as the lining but is 8 mm thicker, so it stands out
            // in front of it.
            if (!bare)
                addWall(room.part, u"幅木"_s, finishOf(room.line, u"trim"_s), run(-outwards, inCorner, Lining + 8), 0,
                        60, Lining + 8, 1, behind);
            // Reaches from -50 to 2850, a full 2900, so the outer walls of two storeys stack
            // without gap or overlap.
            if (kind == Outer)
                addWall(m_shell, u"外壁"_s, finishOf(room.line, u"siding"_s), run(outwards, outCorner, Shell), -Slab,
                        StoreyHeight - Slab, Shell, Outside, 1);
        }
    }

    void endStorey()
    {
        for (const Room &room : m_rooms)
            for (int side = 0; side < 4; ++side)
                buildSide(room, side);
        // Comes after the loop above, since openings need the walls to be there.
        for (const int fitting : m_fittings)
            cutOpenings(m_shell, fitting);
        for (const Room &room : m_rooms)
            for (const int lamp : room.lamps)
                for (const Room &lit : m_rooms)
                    if (lit.zone == room.zone) {
                        Qmi_AddLightRefParts(lamp, lit.part);
                        for (const int door : lit.doors)
                            Qmi_AddLightRefParts(lamp, door);
                    }
        // The doors by id stay, because a walk may open one on a storey read earlier.
        m_rooms.clear();
        m_fittings.clear();
    }

    // Has to stay ahead of m_scope: members are initialised in the order of declaration, and the
    // constructor passes the dice to scopeOfStyle.
    Dice m_dice{1};
    Scope m_scope;
    SceneFinishes m_finishes;
    int m_storey = 0, m_lastId = 0;
    int m_house = -1, m_shell = -1, m_firstShell = -1, m_interior = -1, m_path = -1;
    int m_target = -1;         // gets the bodies and designs that follow
    std::vector<int> m_locked; // the ground and the roofs, whose shapes are locked
    std::vector<Room> m_rooms; // of the present storey, like the doors and windows
    std::vector<int> m_fittings;
    std::map<int, Assembly> m_extras;
    std::map<QString, int> m_doors;
    std::vector<View> m_views;
};

void writeHouse(const QList<Line> &lines, const QString &folder, const QString &library, const QString &pictures)
{
    const Line &head = lines.front();
    // Comes before the builder is made, whose constructor already creates parts.
    Qmi_Initialize();
    lightScene(u"01昼"_s, library);
    Qmi_SetColor(0, DefaultColour, DefaultColourName);
    HouseBuilder builder(head);
    for (const Line &line : lines.mid(1))
        builder.read(line);
    const std::vector<View> views = builder.finish();
    const auto named = [&](QStringView key) {
        const auto found = std::ranges::find(views, head.option(key), &View::name);
        if (found == views.end())
            head.fail(u"a viewpoint is missing"_s);
        return *found;
    };
    if (!pictures.isEmpty())
        for (const View &view : views)
            writeFile(u"%1/%2-%3.png"_s.arg(pictures, head.word(1), view.name),
                      encoded(photographScene(view, {800, 500}), "png"));
    const QImage thumbnail = photographScene(named(u"cover"), {400, 300});
    View start = named(u"start");
    start.name = u"現在の視点"_s;
    // Set before the picture below is rendered, since that call is given no viewpoint of its own.
    Qmi_SetView(0, 0, start);
    if (!pictures.isEmpty())
        writeFile(u"%1/%2-start.png"_s.arg(pictures, head.word(1)), encoded(Qmi_RenderPicture(3, {1200, 800}), "png"));
    for (int pane = 0; pane < 3; ++pane) // fills the plan beside the perspective; four panes still show the whole house
        Qmi_SetScreenSize(pane, 540, 340);
    Qmi_ViewWholeOrthogonal(0);
    writeModel(u"%1/%2.q3d"_s.arg(folder, head.word(1)), 0, head.word(3), thumbnail);
}
} // namespace

void writeHouses(const QString &folder, const QString &library, const QString &pictures)
{
    QList<QList<Line>> houses;
    for (const Line &line : readTables(u"house-*"_s)) {
        // The second condition gives the first line a list even if it is no house line, so that
        // last() below has a list to add to.
        if (line.word(0) == u"house" || houses.isEmpty())
            houses.emplace_back();
        houses.last() += line;
    }
    for (const QList<Line> &lines : houses)
        writeHouse(lines, folder, library, pictures);
}
} // namespace workshop
