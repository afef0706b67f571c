/*
 * Generates a whole house as a scene, from a number of parts, a number of triangles and a seed.
 * Builder makes a tree of parts: the house, a shell for each storey, its interior, the rooms, and
 * in them ceilings, fittings and furniture. The steps of build() depend on their order, since
 * later ones use the lists that the rooms have filled, and all draw from the same dice. The lamps
 * only carry their light data until lightLamps() turns it into lights of the scene.
 */
#include "bench/house/house.h"

#include "HostUtil/scenerecords.h"
#include "bench/house/furniture.h"
#include "engine/packed.h"
#include "engine/placement.h"
#include "engine/shapes/shapeedit.h"

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
constexpr double Width = 3640, Depth = 4550;                // of a room, between the middles of its walls
constexpr double Storey = 2900, Ceiling = 2450, Base = 400; // heights
constexpr double Lining = 60, Shell = 100;                  // of a wall inside a room, and of the outer wall
// Up to 200 parts the house keeps the default size of 2 storeys with 3 by 2 rooms; above that the
// number of rooms is estimated from 14 parts a room.
constexpr int FamilyHome = 200, PartsPerRoom = 14;
constexpr int FromFloorPlan = 0x10000000, Fitting = 8;
enum WorkKind { Interior = 1, Room = 3, Roof = 4, Element = 5, BelowHouse = 6, WholeHouse = 9 };
enum Side { Front, Right, Back, Left };

struct Placed {
    Item item;
    Vec3 position;
    double turn = 0;
};
/// The strip along the front wall stays free: the doors lead through it.
struct RoomKind {
    QString name;
    Finish floor;
    std::vector<Placed> furniture;
    // Its height is that of the furniture below it: the low table of the living room stands at 12
    // on the rug and is 380 high, hence 392.
    Vec3 shelf; // where small things stand
};
// storey() picks the kinds by number: 0 hall, 1 living, 2 dining, 3 kitchen, 4 bedroom, 5 study.
// Moving a row changes which rooms are built.
const std::vector<RoomKind> &roomKinds()
{
    static const std::vector<RoomKind> kinds = {
        {u"ホール"_s, Tiles, {{Item::NightTable, {3360, 2600, 0}, -90}}, {3360, 2600, 480}},
        {u"リビング"_s,
         Boards,
         {{Item::Rug, {1900, 3000, 0}, 90},
          {Item::Sofa, {520, 3000, 0}, 90},
          {Item::LowTable, {1750, 3000, 12}, 90},
          {Item::Television, {3350, 3000, 0}, -90}},
         {1750, 3000, 392}},
        {u"ダイニング"_s,
         Boards,
         {{Item::DiningTable, {1600, 2900, 0}},
          {Item::Chair, {1250, 3450, 0}},
          {Item::Chair, {1950, 3450, 0}},
          {Item::Chair, {1250, 2350, 0}, 180},
          {Item::Chair, {1950, 2350, 0}, 180},
          {Item::Cupboard, {3350, 3200, 0}, -90}},
         {1600, 2900, 720}},
        {u"キッチン"_s,
         Tiles,
         {{Item::Kitchen, {1400, 4160, 0}}, {Item::Fridge, {3180, 4130, 0}}, {Item::Cupboard, {290, 2500, 0}, 90}},
         {1300, 4200, 850}},
        {u"寝室"_s,
         Boards,
         {{Item::Bed, {1400, 3420, 0}}, {Item::NightTable, {380, 4280, 0}}, {Item::Wardrobe, {3270, 3400, 0}, -90}},
         {380, 4280, 480}},
        {u"書斎"_s,
         Boards,
         {{Item::Desk, {1800, 4170, 0}},
          {Item::Chair, {1800, 3650, 0}, 180},
          {Item::Shelf, {3420, 3900, 0}, -90},
          {Item::Shelf, {3420, 2980, 0}, -90},
          {Item::Sofa, {520, 2800, 0}, 90}},
         {2250, 4250, 720}},
    };
    return kinds;
}

struct Cell {
    int column, row, storey;
    // The height is 0 because the shell of the storey, above the room in the tree, already carries
    // it.
    Vec3 corner() const { return {column * Width, row * Depth, 0}; }
    // The stairs take the same corner on every storey, so that the wells lie above one another.
    bool hasStairs() const { return column == 0 && row == 0; }
};
struct Opening {
    Item item = Item::Door;
    double start = 0; // along the wall, towards +X or +Y
    // Stays -1 until wall() has placed the fitting, and for a wall whose neighbour holds the door.
    int networkId = -1;

    double width() const { return item == Item::Door ? DoorWidth : WindowWidth; }
    // A sill of 900 and a window of 1100 end at 2000, level with the doors.
    double sill() const { return item == Item::Window ? 900 : 0; }
};

QByteArray numbers(std::initializer_list<int> values)
{
    PackedWriter out;
    for (const int value : values)
        out.int32(value);
    return out.bytes;
}

class Builder
{
public:
    // For 5000 parts: 357 rooms, so 4 storeys; the root of 1.5 * 357 / 4 gives 11 columns, and 357
    // / 4 / 11 gives 8 rows, 352 rooms in all. The division rounds down, and build() makes up the
    // missing parts. The factor 1.5 makes the house wider than deep.
    explicit Builder(const HouseOrder &order) : m_order(order), m_dice(order.seed)
    {
        const int rooms = order.parts / PartsPerRoom;
        if (order.parts > FamilyHome) {
            m_storeys = rooms > 48 ? 4 : 2;
            m_columns = std::max(int(std::sqrt(1.5 * rooms / m_storeys)), 3);
            m_rows = std::max(rooms / m_storeys / m_columns, 2);
        }
    }

    House build()
    {
        m_house.house = element(0, u"家"_s, WholeHouse, 0);
        Qmi_SetWizardEx(m_house.house, {2, u"間取り"_s, {}}, QByteArray::number(m_order.seed));
        site();
        for (int storey = 0; storey < m_storeys; ++storey)
            this->storey(storey);
        roof();
        // Comes after the rooms and the garden, because the triangles are shared out among all the
        // plants.
        growPlants();
        // Fills up to the ordered number with vases on the shelves of random rooms. A house that
        // already has enough parts is left as it is.
        for (int missing = m_order.parts - Qmi_GetPartsNum(); missing > 0; --missing) {
            const auto &[room, place] = m_shelves[m_dice.below(m_shelves.size())];
            // Drawn one after the other: as arguments of one call the two draws could run in
            // either order, and the same seed would give different houses.
            const double x = m_dice.between(-120, 120), y = m_dice.between(-120, 120);
            m_house.furniture.push_back(m_furniture.place(Item::Vase, room, place + Vec3(x, y, 0)));
        }
        daylight();
        views();
        return m_house;
    }

private:
    Vec3 extent() const { return {m_columns * Width, m_rows * Depth, m_storeys * Storey}; }
    // Makes the model at the first request, so all boxes of a part end up in one.
    static int modelOf(int part)
    {
        if (Qmi_GetPartsModelIndex(part) < 0)
            Qmi_AddModel(part, Qmi_CreateModel());
        return Qmi_GetPartsModelIndex(part);
    }
    // Takes two opposite corners. A piece stands on its underside, so x and y are averaged and z
    // is the lower one: 1700 to 3500 gives the middle 2600 and the size 1800.
    int box(int part, const QString &name, Finish finish, const Vec3 &from, const Vec3 &to)
    {
        return addPiece(modelOf(part), {finish, {(from.x + to.x) / 2, (from.y + to.y) / 2, from.z}, to - from},
                        m_finishes, name);
    }
    // The numbers start at 1 and are not used twice, which leaves -1 free for "none" in the walls.
    int identify(int part)
    {
        Qmi_SetPartsExtendBlockDataEx(part, PartNetworkIdBlock, numbers({++m_lastId}));
        return m_lastId;
    }
    /// A building element; the floor plan locks them.
    int element(int parent, const QString &name, WorkKind kind, int storey, const Vec3 &position = {}, int flags = 0)
    {
        const int part = Qmi_CreateChildParts(parent);
        Qmi_SetPartsName(part, name);
        Qmi_SetPartsOffset(part, {position});
        // Origin, storey and kind share one number: a room on the first storey is 0x10010003. The
        // kind must stay below 0x10000 to keep clear of the storey.
        Qmi_SetWorkPartsID(part, FromFloorPlan | storey << 16 | kind, flags);
        Qmi_SetPartsHandleControlSW(part, 0, 0, 0);
        Qmi_SetPartsLayerDispSW(part, kind == Interior || kind == Roof || kind == BelowHouse);
        identify(part);
        return part;
    }

    void site()
    {
        const int site = element(m_house.house, u"基礎"_s, BelowHouse, 0);
        const Vec3 far = extent();
        box(site, u"敷地"_s, Lawn, {-3500, -5000, -Base - 100}, {far.x + 3500, far.y + 2500, -Base});
        // Ends at -50, where the floor slab and the outer walls of the ground floor begin.
        box(site, u"基礎"_s, Concrete, {-70, -70, -Base}, {far.x + 70, far.y + 70, -50});
        const int porch = element(site, u"1階ポーチ"_s, Element, 1);
        // The steps end at -30, -210 and -385, about 180 apart, and their middle is at x = 2600,
        // that of the entrance door.
        box(porch, u"ポーチ"_s, Tiles, {1700, -1300, -Base}, {3500, -Shell, -30});
        box(porch, u"ポーチ"_s, Tiles, {1700, -1650, -Base}, {3500, -1300, -210});
        box(porch, u"アプローチ"_s, Tiles, {2000, -5000, -Base}, {3200, -1650, 15 - Base});
        for (const Vec3 &place :
             {Vec3(-1900, -3000, -Base), Vec3(far.x + 1700, -3200, -Base), Vec3(far.x + 1900, far.y, -Base)})
            plant(site, u"庭木"_s, place, m_dice.between(3000, 4200));
    }

    void storey(int number)
    {
        const QString name = u"%1階"_s.arg(number + 1);
        const int shell = element(m_house.house, name + u"外壁"_s, BelowHouse, number + 1, {0, 0, number * Storey});
        const int interior = element(shell, name + u"インテリア"_s, Interior, number + 1);
        m_house.storeys.push_back(interior);
        const int shift = m_dice.below(2);
        for (int row = 0; row < m_rows; ++row)
            for (int column = 0; column < m_columns; ++column) {
                // Counts on from row to row without the halls: with 3 columns the rooms of the
                // first two rows are 0, 1 and 2, 3. For a hall the value is not used, which
                // matters as it is -1 in the first row.
                const int place = row * (m_columns - 1) + column - 1; // among the rooms that are no halls
                const int kind = column == 0       ? 0
                                 : number % 2 == 0 ? std::array{1, 2, 5, 3}[place % 4]
                                                   : 4 + (place + shift) % 3 / 2;
                room(shell, interior, {column, row, number}, kind, name);
            }
        if (number + 1 < m_storeys) {
            // 13 treads make 14 rises, the last one being the step onto the floor above. They run
            // from y = 900 to 900 + 13 * 210 = 3630, which are the edges of the well in room();
            // change both together.
            constexpr int Steps = 13;
            const int stairs = element(interior, name + u"階段"_s, Element, number + 1);
            for (int step = 0; step < Steps; ++step) {
                const double y = 900 + 210 * step, z = Storey * (step + 1) / (Steps + 1);
                box(stairs, u"踏み板"_s, Wood, {Lining, y - 20, z - 36}, {960, y + 210, z});
                box(stairs, u"蹴込み板"_s, White, {Lining, y, z - Storey / (Steps + 1)}, {960, y + 15, z - 36});
                box(stairs, u"手すり"_s, Steel, {930, y + 90, z}, {950, y + 110, z + 850});
            }
        }
    }

    void room(int shell, int interior, const Cell &cell, int kindNumber, const QString &storeyName)
    {
        const RoomKind &kind = roomKinds()[kindNumber];
        const int part =
            element(interior, storeyName + kind.name, Room, cell.storey + 1, cell.corner(), (kindNumber + 1) << 24);
        m_house.rooms.push_back(part);
        // The view is given in the coordinates of the house, so here the height of the storey has
        // to be added.
        const Vec3 eye = cell.corner() + Vec3(Width - 400, 400, cell.storey * Storey + 1400);
        SetPartsView(part, {eye, glm::normalize(Vec3(-1, 1, -0.2)), 78, 0, 2500, storeyName + kind.name});
        // A part of its own, so that it can be hidden without the room; it starts hidden.
        const int ceiling = element(part, storeyName + u"天井"_s, Element, cell.storey + 1);
        Qmi_SetPartsDisp(ceiling, 0);
        // With a well the slab becomes three boxes round a hole of 960 by 2730 along the left
        // wall: one beside it, one before it and one behind it.
        const auto slab = [&](int owner, const QString &name, Finish finish, double low, double high, bool well) {
            box(owner, name, finish, {well ? 960 : 0, 0, low}, {Width, Depth, high});
            if (well) {
                box(owner, name, finish, {0, 0, low}, {960, 900, high});
                box(owner, name, finish, {0, 3630, low}, {960, Depth, high});
            }
        };
        // The floor is open above the ground floor and the ceiling below the top storey, so each
        // flight passes through one of each.
        slab(part, u"床"_s, kind.floor, -50, 0, cell.hasStairs() && cell.storey > 0);
        slab(ceiling, u"天井"_s, White, Ceiling, Ceiling + 20, cell.hasStairs() && cell.storey + 1 < m_storeys);
        for (const Side side : {Front, Right, Back, Left})
            wall(shell, part, cell, side);

        for (const Placed &piece : kind.furniture) {
            // Chairs stand up to 12 whole degrees askew; only they take a number from the dice.
            const double askew = piece.item == Item::Chair ? std::round(m_dice.between(-12, 12)) : 0;
            m_house.furniture.push_back(m_furniture.place(piece.item, part, piece.position, piece.turn + askew));
            identify(m_house.furniture.back());
        }
        m_shelves.emplace_back(part, kind.shelf);
        m_house.furniture.push_back(m_furniture.place(Item::Vase, part, kind.shelf));
        plant(part, u"観葉植物"_s, {3230, 1750, 0}, m_dice.between(900, 1300));
        lamp(part);
    }

    bool isOuter(const Cell &cell, Side side) const
    {
        // The entries follow the order of Side.
        return std::array{cell.row == 0, cell.column == m_columns - 1, cell.row == m_rows - 1, cell.column == 0}[side];
    }
    // Inside the house, doors lead from hall to hall at 2200 and from column to column at 300; the
    // other walls between rows are closed. Starts are measured towards +X or +Y on either side, so
    // the holes in the two linings of a wall meet.
    std::optional<Opening> openingIn(const Cell &cell, Side side) const
    {
        const bool alongX = side == Front || side == Back, hall = cell.column == 0;
        if (!isOuter(cell, side))
            return alongX && !hall ? std::nullopt : std::optional(Opening{Item::Door, alongX ? 2200.0 : 300.0});
        // The stairs run along this wall, so it gets no window.
        if (cell.hasStairs() && side == Left)
            return {};
        // The hall in the front row has the entrance. The others have a window in the middle:
        // (3640 - 1600) / 2 = 1020.
        if (side == Front && cell.storey == 0)
            return hall ? Opening{Item::Door, 2200} : Opening{Item::TallWindow, 1020};
        return Opening{Item::Window, alongX ? 1020.0 : 300.0};
    }

    /// One side of a room with its door or window, and the outer wall behind it.
    void wall(int shell, int room, const Cell &cell, Side side)
    {
        const bool alongX = side == Front || side == Back, outer = isOuter(cell, side);
        const Vec3 along = alongX ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
        const Vec3 start(side == Right ? Width : 0, side == Back ? Depth : 0, 0);
        const Vec3 inwards = std::array{Vec3(0, 1, 0), Vec3(-1, 0, 0), Vec3(0, -1, 0), Vec3(1, 0, 0)}[side];
        const double length = alongX ? Width : Depth, turn = alongX ? 0 : 90;
        std::optional<Opening> opening = openingIn(cell, side);
        // An inner door belongs to the room that has it in its front or left wall. Without this
        // test both neighbours would place one; the hole is cut on both sides all the same.
        if (opening && (outer || side == Front || side == Left)) { // the neighbour shares the door
            const Vec3 place =
                start + along * opening->start + Vec3(0, 0, opening->sill()) - inwards * (outer ? 20.0 : 0.0);
            const int part = m_furniture.place(opening->item, room, place, turn);
            Qmi_SetWorkPartsID(part, FromFloorPlan | Element, Fitting);
            opening->networkId = identify(part);
            (opening->item == Item::Door ? m_house.doors : m_house.windows).push_back(part);
        }
        // Adds one layer of the wall. before and after lengthen it past the room at its two ends.
        // The outer layer starts 50 lower, at the underside of the slab, and is a full storey
        // high, so the storeys meet without a gap.
        const auto add = [&](int part, bool outside, const Vec3 &origin, double before, double after) {
            const double thickness = outside ? Shell : Lining, low = outside ? -50 : 0,
                         height = outside ? Storey : Storey - 50;
            const double whole = before + length + after;
            const Vec3 facing = outside ? -inwards : inwards;
            const int model = modelOf(part), shape = Qmi_CreateShape(model, ShapeKind::Wall);
            Qmi_SetShapeName(model, shape, outside ? u"外壁"_s : u"壁"_s);
            Qmi_SetShapeOffset(
                model, shape,
                {origin + start + along * (whole / 2 - before) + facing * thickness / 2.0 + Vec3(0, 0, low),
                 {0, 0, turn},
                 {whole, thickness, height}});
            if (opening)
                Qmi_SetWallParameter(model, shape,
                                     {2, opening->width() / whole, (DoorHeight - opening->sill()) / height,
                                      (before + opening->start) / whole, (opening->sill() - low) / height});
            m_finishes.apply(outside ? Siding : Wallpaper, model, shape);
            // The transpose of a rotation is its inverse, so this turns the direction into the
            // wall's own axes.
            describeWall(model, shape, glm::transpose(rotationMatrix({0, 0, turn})) * facing, outside, outer,
                         opening ? opening->networkId : -1);
        };
        add(room, false, {0, 0, 0}, 0, 0);
        // Front and back walls reach the thickness of the shell past the corners of the house and
        // the side walls do not, so each corner is filled once.
        if (outer)
            add(shell, true, cell.corner(), alongX && isOuter(cell, Left) ? Shell : 0,
                alongX && isOuter(cell, Right) ? Shell : 0);
    }

    /// What the wall display modes go by: on which side the wall is seen, what lies behind it, what sits in it.
    static void describeWall(int model, int shape, const Vec3 &facing, bool outside, bool outer, int opening)
    {
        constexpr int Head = 56;
        PackedWriter wall;
        wall.bytes = numbers({Head, 0, 0, 0});
        for (int axis = 0; axis < 3; ++axis)
            wall.float64(facing[axis]);
        // -1 only for the lining of an outer wall, which has no room behind it; a wall between
        // rooms and the shell itself get 1.
        wall.bytes += numbers({0, outer && !outside ? -1 : 1, opening >= 0, 0, 0, opening});
        editShape(model, shape, [&](ShapeData &value) {
            value.blocks[300] = numbers({0, 0, outside ? -1 : 1, 1, 0, 0});
            value.blocks[301] = wall.bytes;
        });
    }

    void roof()
    {
        constexpr double Eaves = 600;
        // The height is 22 percent of the depth, up to 3500: two rows are 9100 deep and give 2002,
        // four rows reach the limit.
        const Vec3 far = extent(), size(far.x + 2 * Eaves, far.y + 2 * Eaves, std::min(far.y * 0.22, 3500.0));
        // 50 below the full height is where the topmost outer walls end.
        m_house.roof = element(m_house.house, u"%1階屋根"_s.arg(m_storeys), Roof, m_storeys, {0, 0, far.z - 50});
        Qmi_SetPartsDisp(m_house.roof, 0);
        box(m_house.roof, u"軒"_s, White, {20 - Eaves, 20 - Eaves, 0}, {far.x + Eaves - 20, far.y + Eaves - 20, 120});
        const int model = modelOf(m_house.roof);
        const int shape = addPiece(model, {Slates, {far.x / 2, far.y / 2, 120}, size, ShapeKind::Roof}, m_finishes);
        // The share from the proportions counts only when it is above the drawn one. For 12120 by
        // 10300 it is 0.15, so the dice decide; a long, narrow house gets the longer ridge.
        Qmi_SetRoofParameter(model, shape, {.ridgeX = std::max(1 - size.y / size.x, m_dice.between(0.2, 0.45))});
    }

    void lamp(int room)
    {
        const int part = m_furniture.place(Item::Lamp, room, {Width / 2, 2900, Ceiling});
        PartsLightInfo info;
        info.light.kind = LightKind::Point;
        info.light.diffuse = {1, 0.86, 0.66};
        info.light.ambientRatio = 0.2;
        info.light.location = {0, 0, -520};
        info.light.attenuation = {0.1, 0.0005, 0.0000001};
        info.effectLayer = 1;
        // Stored with the part and not yet lit, see lightLamps(). The light sits 520 below the
        // ceiling, at a height of 1930.
        Qmi_SetExtendLightInfoEx(part, info);
        Qmi_AddLightRefParts(part, room);
        identify(part);
        m_house.lamps.push_back(part);
    }

    // Serves for trees and pot plants; 2000 divides them. Garden trees are at least 3000 high and
    // go to the exterior group without a pot; indoor plants are at most 1300.
    void plant(int parent, const QString &name, const Vec3 &position, double height)
    {
        const int part = Qmi_CreateChildParts(parent), model = modelOf(part);
        Qmi_SetPartsName(part, name);
        Qmi_SetPartsOffset(part, {position});
        Qmi_SetPartsVisibleGroup(part, height > 2000 ? GroupExterior : GroupSmallThings);
        // The leaves must be the first shape, because growPlants() replaces the mesh of shape 0. A
        // crown is centred on its position: at a height of 1000 it spans 350 to 1050, and the
        // trunk of 500 ends inside it.
        const int leaves =
            addPiece(model, {Leaves, {0, 0, height * 0.7}, Vec3(0.52, 0.52, 0.7) * height, ShapeKind::Polyhedron},
                     m_finishes, u"葉"_s);
        Qmi_SetPolygonParameter(model, leaves, {.smooth = true});
        addPiece(model, {Wood, {0, 0, 0}, Vec3(0.04, 0.04, 0.5) * height, ShapeKind::Cylinder}, m_finishes, u"幹"_s);
        if (height < 2000)
            addPiece(model, {Clay, {0, 0, 0}, {260, 260, 260}, ShapeKind::Cylinder}, m_finishes, u"鉢"_s);
        m_house.plants.push_back(part);
    }
    void growPlants()
    {
        // For 2,000,000 triangles and 355 plants (352 rooms and 3 trees) each crown is asked for
        // 5633. The rest of the house comes on top. Without an order each gets 600.
        const int each = m_order.triangles > 0 ? m_order.triangles / int(m_house.plants.size()) : 600;
        for (const int part : m_house.plants)
            Qmi_SetPolygonMesh(modelOf(part), 0, crown(each, m_dice));
    }

    static void daylight()
    {
        if (Qmi_GetNextLightIndex(0) >= 0) // the program has made its own
            return;
        LightRecord fill;
        fill.diffuse = {0.4, 0.4, 0.4};
        fill.ambient = {0.235, 0.235, 0.235};
        fill.ambientRatio = 0.07;
        fill.elevation = -65;
        fill.azimuth = 150;
        const int light = Qmi_CreateLight();
        Qmi_SetLight(light, fill, u"補助光源"_s);
        Qmi_SetLightSwitch(light, true);
        Qmi_SetShadeModeForRayTrace(light, 3);
    }

    void views()
    {
        const Vec3 far = extent();
        // Grows with the diagonal of the house, so that a large one is also seen from far enough
        // away.
        const double reach = glm::length(far) + 8000;
        const ViewAngles outside{30, -62, {far.x / 2, far.y / 2 - 500, far.z / 4}, 60, 0, reach * 1.25, u"外観"_s};
        Qmi_SetView2(1, Qmi_CreateView(1), outside);
        Qmi_SetView(1, Qmi_CreateView(1), {{Width + 2700, 400, 1400}, {-0.35, 1, -0.2}, 80, 0, 3000, u"リビング"_s});
        ViewAngles current = outside;
        current.name = u"現在の視点"_s;
        Qmi_SetView2(0, 0, current);
        Qmi_SetTheCenter(far / 2.0);
        Qmi_SetUnitFactor(reach / 5);

        const int path = m_house.path = Qmi_CreateLead();
        Qmi_SetLeadType(path, 1);
        Qmi_InsertViewWithTime(path, {{2600, -4500, 1100}, {0, 1, 0}, 70, 0, 3000, u"見学コース"_s}, 0);
        Qmi_InsertViewWithTime(path, {{2600, 700, 1500}, {0, 1, 0}, 70, 0, 3000, {}}, 5);
        Qmi_InsertViewWithTime(path, {{2700, 700, 1500}, {1, 0, 0}, 70, 0, 3000, {}}, 2);
        // From x = 2700 to far.x - 1500 the way is far.x - 4200 long, covered at 1000 a unit of
        // time. At y = 700 the walk passes through the middle of the inner doors, which span 300
        // to 1100.
        Qmi_InsertViewWithTime(path, {{far.x - 1500, 700, 1500}, {0, 1, -0.15}, 70, 0, 3000, {}},
                               (far.x - 4200) / 1000);
        // The first doors in the list are the entrance and those through the front row of the
        // ground floor, as the rooms are built row by row from there. Each opens 3.64 after the
        // one before, the time the walk takes for a room's width, so a change of speed must be
        // made here too.
        for (int door = 0; door < m_columns; ++door)
            Qmi_SetPathAction(path, Qmi_CreatePathAction(path), door ? 1.5 + door * Width / 1000 : 2,
                              m_house.doors[door]);
    }

    const HouseOrder m_order;
    // Must stay before the finishes, and these before the furniture: members are made in this
    // order, and the finishes draw from the dice at once.
    Dice m_dice;
    Finishes m_finishes{m_dice};
    Furniture m_furniture{m_finishes};
    int m_storeys = 2, m_columns = 3, m_rows = 2, m_lastId = 0;
    // One entry for each room; build() needs at least one to place the missing vases.
    std::vector<std::pair<int, Vec3>> m_shelves; // with their rooms
    House m_house;
};
} // namespace

House makeHouse(const HouseOrder &order) { return Builder(order).build(); }

// Copies the light data that lamp() stored in each part into a new light of the scene and ties it
// to the part. Each call makes new lights, so it is meant for once per house.
void lightLamps(const House &house)
{
    for (const int lamp : house.lamps) {
        PartsLightInfo info;
        Qmi_GetExtendLightInfoEx(lamp, info);
        const int light = Qmi_CreateLight();
        Qmi_SetLight(light, info.light, Qmi_GetPartsName(lamp));
        Qmi_SetLightParts(light, lamp);
        Qmi_SetPartsLightLocation(lamp, info.light.location);
        Qmi_SetLightPartsSwitch(lamp, true);
    }
}
