// Furniture goes with what it stands on, hangs on or hangs from; of the building only what was taken changes. Each
// gesture is played on each kind of thing, and all other objects of the design are looked at afterwards.
#include "engine/files.h"
#include "engine/scene/handles.h"
#include "engine/walls.h"
#include "main/core/placement.h"
#include "main/foundation/grid.h"
#include "main/furnishing/cargo.h"
#include "main/furnishing/partfile.h"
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
constexpr double Same = 1, Touch = 15, Corner = 200; // mm; a rug may lie between what touches
constexpr Vec3 Down(0, 0, -1), OverPlan(1, 1, 0);

struct Known {
    QString name;
    SceneObject object; // of a wall its first piece
    int parent;
    Box3 box; // in the panes; of a storey or a room only its place, for its content tells the rest
    bool isWall, isLevel, isStorey, isLocked;
    std::vector<Box3> openings;
    bool operator==(const Known &) const = default;
};
using Design = std::vector<Known>;

Vec3 middleOf(const Box3 &box) { return (box.min + box.max) / 2.0; }
Box3 moved(const Box3 &box, const Vec3 &way) { return {box.min + way, box.max + way}; }
bool isSame(const Box3 &a, const Box3 &b)
{
    return glm::distance(a.min, b.min) < Same && glm::distance(a.max, b.max) < Same;
}
int lengthwise(const Box3 &box) { return box.max.x - box.min.x > box.max.y - box.min.y ? 0 : 1; }
bool meet(const Box3 &a, const Box3 &b, double play = 0)
{
    return glm::all(glm::lessThan(a.min, b.max + play)) && glm::all(glm::lessThan(b.min, a.max + play));
}

std::vector<Box3> openingsOf(const WholeWall &wall, const SceneObject &object)
{
    const auto corners = object.corners();
    const auto at = [&](double along, int side, double up) {
        return corners[0] + (corners[1] - corners[0]) * along + (corners[2] - corners[0]) * double(side) +
               (corners[4] - corners[0]) * up;
    };
    std::vector<Box3> boxes;
    for (const WallOpening &opening : wall.openings) {
        const Vec3 a = at(opening.left, 0, opening.sill), b = at(opening.right, 1, opening.head);
        boxes.push_back({glm::min(a, b), glm::max(a, b)});
    }
    return boxes;
}

void addContent(int part, Design &design)
{
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
        const SceneObject object = SceneObject::Shape(model, shape);
        const WholeWall wall = wholeWall(part, shape);
        if (wall.pieces.empty() || wall.pieces.front() == shape)
            design.push_back({object.name(), object, part, object.viewBox(), !wall.pieces.empty(), false, false,
                              object.isLocked(), openingsOf(wall, object)});
    }
    for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i) {
        const SceneObject object = SceneObject::Part(Qmi_GetChildPartsIndex(part, i));
        const bool isStorey = Qmi_GetPartsLayerDispSW(object.part),
                   isLevel = isStorey || !wallsWithin(object.part).empty();
        const Vec3 place = object.toView(object.placement().position);
        design.push_back({object.name(),
                          object,
                          part,
                          isLevel ? Box3{place, place} : object.viewBox(),
                          false,
                          isLevel,
                          isStorey,
                          object.isLocked(),
                          {}});
        if (isLevel)
            addContent(object.part, design);
    }
}
Design designNow()
{
    Design design;
    addContent(0, design);
    return design;
}

std::vector<int> shapesOf(const Known &known)
{
    if (known.isWall)
        return wholeWall(known.parent, known.object.shape).pieces;
    return known.object.isShape() ? std::vector{known.object.shape} : std::vector<int>();
}
/// So that each shape is known again, whatever number it has then.
void giveOwnNames()
{
    std::map<QString, int> uses;
    for (const Known &known : designNow())
        if (const int number = known.object.isShape() ? ++uses[known.name] : 0; number > 1)
            for (const int shape : shapesOf(known))
                Qmi_SetShapeName(known.object.model, shape, u"%1 %2"_s.arg(number).arg(known.name));
}

/// The same object in another state of the design. A copy has its name, but another place.
const Known *find(const Known &known, const Design &design)
{
    const Known *found = nullptr;
    for (const Known &other : design)
        if (other.name == known.name && other.parent == known.parent &&
            (known.object.isShape() ? other.object.isShape() : other.object == known.object) &&
            (!found || glm::distance(other.box.min, known.box.min) < glm::distance(found->box.min, known.box.min)))
            found = &other;
    return found;
}
const Known *named(const QString &name, const Design &design)
{
    const auto found = std::ranges::find(design, name, &Known::name);
    return found == design.end() ? nullptr : &*found;
}

/// From the middle of a thing's side to the next surface there, or to that of this bearer.
double gapBeside(const Known &thing, const Vec3 &side, const SceneObject &bearer = {})
{
    const Vec3 middle = middleOf(thing.box);
    const double half = std::abs(glm::dot(thing.box.max - middle, side));
    for (const PickHit &hit : Qmi_Select(0, {middle, side})) {
        const bool isBearer = bearer.isShape()  ? Qmi_GetShapeName(hit.model, hit.shape) == bearer.name()
                              : bearer.part < 0 ? !isPartWithin(hit.part, thing.object.part)
                                                : isPartWithin(hit.part, bearer.part);
        if (isBearer)
            return hit.distance - half;
    }
    return HUGE_VAL;
}
bool isHeldBy(const Known &thing, const Known &bearer)
{
    if (!bearer.isWall)
        return std::min(std::abs(gapBeside(thing, Down, bearer.object)),
                        std::abs(gapBeside(thing, -Down, bearer.object))) < Touch;
    constexpr double Frame = 50; // of the window behind a curtain
    return meet(thing.box, bearer.box, Frame) && !meet(thing.box, bearer.box, -Same);
}
/// Frames stand out of the wall.
bool fills(const Box3 &fitting, const Box3 &opening)
{
    const Vec3 rest = glm::max(glm::abs(fitting.min - opening.min), glm::abs(fitting.max - opening.max));
    return rest.z < Touch && std::min(rest.x, rest.y) < Touch && meet(fitting, opening);
}
bool isInHole(const Known &thing, const Design &design)
{
    return std::ranges::any_of(design, [&](const Known &wall) {
        return std::ranges::any_of(wall.openings, [&](const Box3 &hole) { return fills(thing.box, hole); });
    });
}
/// One comes through the other, where walls should end at the inner face or close a corner.
bool isThrough(const Known &wall, const Known &other)
{
    const auto isAtEnd = [](const Box3 &box, const Vec3 &place) {
        const int along = lengthwise(box);
        return std::min(place[along] - box.min[along], box.max[along] - place[along]) < Corner;
    };
    const Box3 common{glm::max(wall.box.min, other.box.min), glm::min(wall.box.max, other.box.max)};
    const Vec3 place = middleOf(common);
    constexpr double Storey = 1000; // the wall above may stand in the top of a raised one
    return wall.isWall && other.isWall && meet(wall.box, other.box, -Same) && common.max.z > common.min.z + Storey &&
           !(isAtEnd(wall.box, place) && isAtEnd(other.box, place));
}

enum class Change { Place, Turn, Size, Copy, Exchange, Delete };
using Holders = std::map<QString, QString>; // what a thing stands on, hangs on or hangs from

/// One thing has been changed. What has become of all the others?
struct Case {
    const Holders &holders;
    const Design &before, after;
    Known thing, now; // or its copy; what was deleted stays as it was
    Change change;

    const Known *holderOf(const Known &known) const
    {
        if (const auto own = holders.find(known.name); own != holders.end())
            return named(own->second, before);
        const auto level = std::ranges::find(before, SceneObject::Part(known.parent), &Known::object);
        return level != before.end() ? &*level : nullptr;
    }
    /// A room and a storey are one piece with all that is in them.
    bool isWithinLevel(const Known &known) const
    {
        const Known *holder = holderOf(known);
        return holder && (holder->isLevel || (holder->object != thing.object && isWithinLevel(*holder)));
    }
    /// Linings, skirting boards and the outer wall that stand back to back are one wall.
    bool isSameWall(const Known &known) const
    {
        const int along = lengthwise(thing.box);
        return known.isWall && thing.isWall && lengthwise(known.box) == along && meet(known.box, thing.box, Same) &&
               known.box.max.z > thing.box.min.z + Same && thing.box.max.z > known.box.min.z + Same &&
               known.box.min[along] > thing.box.min[along] - Corner &&
               known.box.max[along] < thing.box.max[along] + Corner;
    }
    /// What is locked stays.
    bool goesAlong(const Known &known) const
    {
        const Known *holder = holderOf(known);
        return isSameWall(known) ? known.object != thing.object
                                 : holder && (!known.isLocked || isWithinLevel(known)) &&
                                       (holder->object == thing.object || goesAlong(*holder));
    }
    Vec3 way() const { return now.box.min - thing.box.min; }
    /// As it was moved, or turned half around. The ends of a wall may have found other corners.
    bool hasGoneAlong(const Box3 &known, const Box3 &later) const
    {
        Box3 there = moved(known, way());
        if (change == Change::Turn) {
            const Vec3 axis = middleOf(thing.box) + middleOf(now.box);
            there = {Vec3(axis.x - known.max.x, axis.y - known.max.y, there.min.z),
                     Vec3(axis.x - known.min.x, axis.y - known.min.y, there.max.z)};
        }
        const int along = lengthwise(thing.box);
        for (Vec3 Box3::*end : {&Box3::min, &Box3::max})
            if (thing.isWall && std::abs((later.*end - there.*end)[along]) < Corner)
                (there.*end)[along] = (later.*end)[along];
        return isSame(there, later);
    }

    /// Walls end at the one that was changed and close their corners with it.
    bool endsThere(const Known &known, const Known &later) const
    {
        const int along = lengthwise(known.box);
        Box3 line = known.box, newLine = later.box;
        for (Box3 *box : {&line, &newLine})
            box->min[along] = box->max[along] = 0;
        const auto isFree = [&](const Vec3 Box3::*end) {
            const Box3 from{known.box.*end, known.box.*end}, to{later.box.*end, later.box.*end};
            return std::abs((from.min - to.min)[along]) < Same || meet(from, thing.box, Corner) ||
                   meet(to, now.box, Corner);
        };
        return known.isWall && thing.isWall && isSame(line, newLine) && isFree(&Box3::min) && isFree(&Box3::max);
    }
    /// A storey bears on the walls below: what reaches up to it does so afterwards, and all above goes along.
    bool followsStorey(const Box3 &known, const Box3 &later) const
    {
        constexpr double Reach = 200;
        const Vec3 foot = later.min - known.min, top = later.max - known.max;
        return thing.isStorey && known.max.z > thing.box.min.z - Reach &&
               glm::length(foot * OverPlan) + glm::length(top * OverPlan) < Same &&
               (std::abs(foot.z) < Same ||
                (std::abs(foot.z - top.z) < Same && (change != Change::Place || std::abs(top.z - way().z) < Same)));
    }
    /// Doors and windows that came, went or moved open the walls and close them.
    bool isExplained(const Box3 &opening) const
    {
        const auto isOfChanged = [&](const Design &own, const Design &other) {
            return std::ranges::any_of(own, [&](const Known &known) {
                const Known *there = known.object.isShape() || !meet(known.box, opening) ? &known : find(known, other);
                return !there || !isSame(there->box, known.box);
            });
        };
        return isOfChanged(before, after) || isOfChanged(after, before);
    }
    bool hasOtherHoles(const Known &known, const Known &later) const
    {
        const auto changed = [this](const Known &a, const Known &b) {
            return std::ranges::any_of(a.openings, [&](const Box3 &opening) {
                return std::ranges::none_of(b.openings, [&](const Box3 &o) { return isSame(o, opening); }) &&
                       !isExplained(opening);
            });
        };
        return changed(known, later) || changed(later, known);
    }

    /// Empty when all is well.
    QString faultOf(const Known &known) const
    {
        const Known *later = find(known, after);
        if (change != Change::Copy && goesAlong(known))
            return faultOfCompanion(known, later);
        if (!later)
            return u"is gone"_s;
        if (!isSame(known.box, later->box) && !endsThere(known, *later) && !followsStorey(known.box, later->box))
            return u"has changed"_s;
        return hasOtherHoles(known, *later) ? u"has other holes"_s : QString();
    }
    QString faultOfCompanion(const Known &known, const Known *later) const
    {
        const bool isFitted = isInHole(known, before), isWithin = isWithinLevel(known);
        if (change == Change::Delete && (isFitted || isWithin || known.isWall))
            return later ? u"is left behind"_s : QString();
        if (!later)
            return u"is gone"_s;
        const Vec3 from = middleOf(known.box) - middleOf(thing.box), to = middleOf(later->box) - middleOf(now.box);
        const Known &holder = *holderOf(known);
        if (change == Change::Place || change == Change::Turn)
            return hasGoneAlong(known.box, later->box) ? QString() : u"has not gone along"_s;
        if (change == Change::Delete && glm::length((from - to) * OverPlan) > Same)
            return u"has not come straight down"_s;
        if (change == Change::Delete && holder.object == thing.object) {
            const bool hung = std::abs(known.box.max.z - thing.box.min.z) < Touch, // which may stay where it is
                isOnGround = std::abs(later->box.min.z) < Touch;
            return hung || isOnGround || std::abs(gapBeside(*later, Down)) < Touch ? QString()
                                                                                   : u"is left in the air"_s;
        }
        const bool isHeld = isFitted ? isInHole(*later, after)
                                     : isWithin || known.isWall ||
                                           isHeldBy(*later, holder.object == thing.object ? now : *find(holder, after));
        return isHeld ? QString() : u"has lost its hold"_s;
    }
    QString faultOfNew(const Known &added) const
    {
        const bool isOfCopy =
            change == Change::Copy && std::ranges::any_of(before, [&](const Known &source) {
                return source.name == added.name && goesAlong(source) && hasGoneAlong(source.box, added.box);
            });
        return added.object == now.object || isOfCopy ? QString() : u"is new there"_s;
    }

    QStringList faults() const
    {
        const auto text = [](const Vec3 &v) {
            return u"%1 %2 %3"_s.arg(v.x, 0, 'f', 0).arg(v.y, 0, 'f', 0).arg(v.z, 0, 'f', 0);
        };
        const auto place = [&](const Known *known) {
            return known ? u"%1 to %2"_s.arg(text(known->box.min), text(known->box.max)) : u"nowhere"_s;
        };
        QStringList faults;
        std::vector<const Known *> old;
        for (const Known &known : before) {
            const Known *later = old.emplace_back(find(known, after));
            if (known.object == thing.object)
                continue;
            if (const QString fault = faultOf(known); !fault.isEmpty())
                faults += u"%1 %2: %3 -> %4"_s.arg(known.name, fault, place(&known), place(later));
        }
        if (change != Change::Delete && isInHole(thing, before) && !isInHole(now, after))
            faults += u"its wall is not open for it"_s;
        for (const Known &wall : after)
            if (const Known *former = find(wall, before);
                wall.object != now.object && isThrough(wall, now) && !(former && isThrough(*former, thing)))
                faults += u"%1 and it run through each other: %2, %3"_s.arg(wall.name, place(&wall), place(&now));
        QStringList copied;
        for (const Known &known : after)
            if (std::ranges::count(old, &known) == 0) {
                copied += known.name;
                if (const QString fault = faultOfNew(known); !fault.isEmpty())
                    faults += u"%1 %2: %3"_s.arg(known.name, fault, place(&known));
            }
        for (const Known &known : before)
            if (change == Change::Copy && !known.isLocked && !isSameWall(known) && goesAlong(known) &&
                !copied.contains(known.name))
                faults += u"%1 is not copied"_s.arg(known.name);
        return faults;
    }
};

/// A thing that is taken in hand.
struct Row {
    QString thing;
    Vec3 grip;          // in the plan
    Vec3 way;           // in which it has room
    QString other = {}; // for which it is exchanged
    QString tab = {};   // in which it can be reached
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
        m_agreeing.callOnTimeout([] {
            if (auto *question = qobject_cast<QMessageBox *>(QApplication::activeModalWidget()))
                if (QAbstractButton *yes = question->button(QMessageBox::Yes))
                    QTimer::singleShot(0, yes, &QAbstractButton::click);
        });
        m_agreeing.start(1);
    }

    static void show(const Vec3 &place, double scale)
    {
        Qmi_SetTheCenter(place);
        Qmi_SetUnitFactor(scale);
    }

    // The house

    SceneObject draw(int kind, const QString &name, const Vec3 &from, const Vec3 &to)
    {
        Qmi_SetGridMode(1);
        Qmi_SetGridInterval(50.0 * g_GridDivision);
        choose({"ModelCreate", kind});
        drag(PaneTop, pixel(PaneTop, from), pixel(PaneTop, to));
        Qmi_SetGridMode(0);
        choose("EditModeMenu");
        const int model = Qmi_GetPartsModelIndex(std::max(0, g_PlacementLayer)), shape = Qmi_GetShapeNum(model) - 1;
        Qmi_SetShapeName(model, shape, name);
        return SceneObject::Shape(model, shape);
    }
    static void raise(const SceneObject &object, double foot)
    {
        Placement placement = object.placement();
        placement.position.z += foot - object.viewBox().min.z;
        object.setPlacement(placement);
    }
    SceneObject put(const QString &file, const QString &name, const Vec3 &place)
    {
        Furnishing::partCargo(pathOf(file))->drop({PaneTop, pixel(PaneTop, place)});
        const SceneObject part = SceneObject::Part(EditSelection.SelectedParts);
        Qmi_SetPartsName(part.part, name);
        return part;
    }
    static QString pathOf(const QString &part) { return libraryFolder() + u"/PARTS/%1.q3d"_s.arg(part); }

    void drawFloorAndWalls(const QString &storey, const Vec3 &from, const Vec3 &to)
    {
        enum { Slab, Wall };
        const Vec3 right(to.x, from.y, 0), left(from.x, to.y, 0);
        draw(Slab, storey + u"floor"_s, from, to);
        draw(Wall, storey + u"south wall"_s, from, right);
        draw(Wall, storey + u"east wall"_s, right, to);
        draw(Wall, storey + u"north wall"_s, to, left);
        draw(Wall, storey + u"west wall"_s, left, from);
    }
    SceneObject drawRoof(const QString &name, const Vec3 &from, const Vec3 &to)
    {
        const SceneObject roof = draw(2, name, from, to);
        Placement placement = roof.placement();
        placement.scale.z = 1500;
        roof.setPlacement(placement);
        return roof;
    }
    void drawHouse()
    {
        enum { Slab, Wall };
        show({0, 0, 0}, 4000);
        raise(draw(Slab, u"ground"_s, {-9000, -7000, 0}, {10000, 7000, 0}), -100);
        drawFloorAndWalls({}, {-4000, -3000, 0}, {4000, 3000, 0});
        draw(Wall, u"partition"_s, {500, -3000, 0}, {500, 3000, 0});
        draw(Slab, u"terrace"_s, {-3500, -5500, 0}, {0, -3050, 0});
        put(u"Kagu/02ﾀﾞｲﾆﾝｸﾞ/01ﾃｰﾌﾞﾙ/4人用食卓"_s, u"table"_s, {-1500, 0, 0});
        put(u"Komono/11小物/花びん"_s, u"vase"_s, {-1900, 150, 0});
        put(u"Kagu/03寝室/シングルベッド"_s, u"bed"_s, {-3200, 1800, 0});
        put(u"Komono/11小物/クッション"_s, u"cushion"_s, {-3200, 1500, 0});
        put(u"Kagu/01ﾘﾋﾞﾝｸﾞ/03収納/サイドボード"_s, u"shelf"_s, {-1200, 2700, 0});
        put(u"Komono/11小物/くまのぬいぐるみ"_s, u"bear"_s, {-1500, 2700, 0});
        put(u"Kagu/02ﾀﾞｲﾆﾝｸﾞ/02いす/曲げ木チェア"_s, u"locked chair"_s, {-300, -1500, 0}).setLocked(true);
        put(u"Stairs/16階段/直階段"_s, u"stairs"_s, {2500, 0, 0});
        put(u"Door/19ﾄﾞｱ/01室内ﾄﾞｱ/片開きドア右吊元"_s, u"door"_s, {500, -1000, 0});
        put(u"Komono/11小物/掛け時計"_s, u"clock"_s, {430, 1500, 0});
        put(u"Window/20窓/01引違い窓/腰窓"_s, u"window"_s, {-1500, -3000, 0});
        put(u"Kagu/13ｶｰﾃﾝ･ﾗｸﾞ/01ｶｰﾃﾝ/麻の腰窓カーテン"_s, u"curtain"_s, {-1500, -2900, 0});
        put(u"Komono/11小物/額絵"_s, u"picture"_s, {-3200, -2900, 0});
        put(u"Kagu/02ﾀﾞｲﾆﾝｸﾞ/02いす/曲げ木チェア"_s, u"terrace chair"_s, {-1000, -4300, 0});
        put(u"Kagu/02ﾀﾞｲﾆﾝｸﾞ/02いす/曲げ木チェア"_s, u"garden chair"_s, {300, -4500, 0});
        put(u"Kagu/17部屋/洋室6畳"_s, u"room"_s, {7000, 0, 0});
        put(u"Kagu/04子供部屋/学習机"_s, u"desk"_s, {7000, 500, 0});
        raise(draw(Slab, u"ceiling"_s, {-4000, -3000, 0}, {4000, 3000, 0}), 2600);
        put(u"Shomei/14照明/01天井直付け/丸形シーリング"_s, u"lamp"_s, {-1500, 1000, 0});
        raise(drawRoof(u"roof"_s, {-4500, -3500, 0}, {500, 3500, 0}), 2700);

        answerNextDialog([](QDialog &dialog) {
            static_cast<QInputDialog &>(dialog).setTextValue(u"2階"_s);
            dialog.accept();
        });
        choose("CreateChildPartsMenu");
        show({0, 0, 0}, 4000);
        drawFloorAndWalls(u"upper "_s, {500, -3000, 0}, {4000, 3000, 0});
        put(u"Window/20窓/01引違い窓/小窓"_s, u"upper window"_s, {2500, -3000, 0});
        put(u"Kagu/03寝室/シングルベッド"_s, u"upper bed"_s, {2500, 1500, 0});
        put(u"Komono/11小物/クッション"_s, u"upper cushion"_s, {2500, 1200, 0});
        RX_UICTL::SelectPlacementLayer(0);
        raise(drawRoof(u"upper roof"_s, {0, -3500, 0}, {4500, 3500, 0}), 5400);
        giveOwnNames();
    }

    // The gestures

    struct Gesture {
        const char *name;
        Change change;
        std::function<void(const Row &)> play;
    };
    const std::vector<Gesture> gestures{
        {"dragged in the plan", Change::Place, [this](const Row &row) { dragOver(PaneTop, row); }},
        {"dragged in the perspective", Change::Place, [this](const Row &row) { dragOver(PanePerspective, row); }},
        {"moved by an arrow key", Change::Place,
         [this](const Row &row) {
             QTest::keyClick(pane(PaneTop), std::abs(row.way.x) > std::abs(row.way.y) ? Qt::Key_Right : Qt::Key_Up);
         }},
        {"raised by the blue arrow", Change::Place, [this](const Row &) { dragArrow(PaneFront, {0, 0, 300}); }},
        {"with a typed X or Y", Change::Place,
         [this](const Row &row) { row.way.x != 0 ? type(u"X"_s, row.way.x) : type(u"Y"_s, row.way.y); }},
        {"with a typed Z", Change::Place, [this](const Row &) { type(u"Z"_s, 100); }},
        {"with a typed turn", Change::Turn, [this](const Row &) { type(u"RZ"_s, 180); }},
        {"with a typed width", Change::Size, [this](const Row &) { type(u"幅"_s, 600); }},
        {"with a typed depth", Change::Size, [this](const Row &) { type(u"奥行"_s, 60); }},
        {"with a typed height", Change::Size, [this](const Row &) { type(u"高さ"_s, 100); }},
        {"copied", Change::Copy,
         [this](const Row &) {
             choose("CopyMenu(0)");
             choose("PasteMenu");
         }},
        {"exchanged", Change::Exchange, [](const Row &row) { Furnishing::Mai_ChangeParts(pathOf(row.other)); }},
        {"deleted", Change::Delete, [this](const Row &) { choose("DeleteMenu"); }},
    };

    void dragOver(int in, const Row &row)
    {
        Vec3 grip = row.grip;
        grip.z = PRT_ALOC::Selected().at(0).viewBox().max.z;
        lookAt(grip);
        const std::vector<SceneObject> thing = PRT_ALOC::Selected();
        PRT_ALOC::EndAllocation();
        for (int clicks = 0; clicks < 8 && PRT_ALOC::Selected() != thing; ++clicks)
            click(in, pixel(in, grip)); // it may lie under others
        if (PRT_ALOC::Selected() == thing)
            return drag(in, pixel(in, grip), pixel(in, grip + row.way));
        PRT_ALOC::Select(thing); // in the parts tree
        dragArrow(in, row.way.x != 0 ? Vec3(row.way.x, 0, 0) : row.way);
    }
    static void lookAt(const Vec3 &place)
    {
        show(place, 1000);
        Qmi_SetView(CurrentView, 0, {.eye = place + Vec3(0, -3000, 4000), .direction = {0, 0.6, -0.8}});
    }
    void dragArrow(int in, const Vec3 &way)
    {
        lookAt(middleOf(PRT_ALOC::Selected().at(0).viewBox()));
        for (const engine::SelectionHandle &handle : engine::selectionHandles(engine::selectionFrame().value(), in))
            if (handle.hit.kind == HandleMove && glm::dot(handle.direction, glm::normalize(way)) > 0.99)
                return drag(in, pixel(in, handle.point), pixel(in, handle.point + way));
        ADD_FAILURE() << "no arrow";
    }
    /// Adds to a field in the property window.
    void type(const QString &field, double more)
    {
        choose("EditAttributeSubMenu(0)");
        for (QLineEdit *edit : window->findChildren<QLineEdit *>()) {
            const QString name = QAccessible::queryAccessibleInterface(edit)->text(QAccessible::Name);
            if (edit->isVisible() && edit->window() != window.get() &&
                name.normalized(QString::NormalizationForm_KC).startsWith(field)) {
                const double value = edit->text().remove(u',').toDouble() + more;
                edit->selectAll();
                QTest::keyClicks(edit, QString::number(value, 'f', 3));
                clickButton(*edit->window(), u"OK");
                return QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            }
        }
        FAIL() << "no field " << field.toStdString();
    }

    /// Gives the smallest object around this place a name of its own.
    static void call(const QString &name, const Vec3 &place)
    {
        const Design design = designNow();
        const auto sizeAround = [&](const Known &known) {
            return known.isLevel || !meet(known.box, {place, place}) ? HUGE_VAL
                                                                     : glm::distance(known.box.min, known.box.max);
        };
        const Known &found = *std::ranges::min_element(design, {}, sizeAround);
        if (!found.object.isShape())
            Qmi_SetPartsName(found.object.part, name);
        for (const int shape : shapesOf(found))
            Qmi_SetShapeName(found.object.model, shape, name);
    }

    // The table

    void open(const QString &file)
    {
        ASSERT_EQ(Qmi_LoadFile(-1, file), 0);
        emit events().documentReplaced();
        choose("EditModeMenu");
        Qmi_SetGridMode(0);
    }
    void playAll(const QString &house, const Holders &holders, const std::vector<Row> &rows)
    {
        open(house);
        for (const Row &row : rows)
            for (const Gesture &gesture : gestures) {
                const Design before = designNow();
                const Known *thing = named(row.thing, before);
                ASSERT_TRUE(thing) << row.thing.toStdString();
                if (gesture.change == Change::Exchange && row.other.isEmpty())
                    continue;
                chooseTab(row.tab);
                PRT_ALOC::Select({thing->object});
                gesture.play(row);
                chooseTab({});

                const QStringList faults = faultsAfter(gesture.change, holders, before, *thing);
                EXPECT_TRUE(faults.isEmpty())
                    << row.thing.toStdString() << ' ' << gesture.name << "\n  " << faults.join(u"\n  ").toStdString();
                undoSteps(16);
                if (const Design undone = designNow(); undone != before) {
                    ADD_FAILURE() << row.thing.toStdString() << ' ' << gesture.name
                                  << " and undone: " << changedNames(before, undone).join(u", ").toStdString()
                                  << " are not as before";
                    open(house);
                }
            }
    }
    static QStringList changedNames(const Design &before, const Design &after)
    {
        QStringList names;
        for (const Known &known : before)
            if (std::ranges::count(after, known) == 0)
                names += known.name;
        return names;
    }
    static void chooseTab(const QString &layer)
    {
        const std::vector<SceneObject> selected = PRT_ALOC::Selected();
        const Design design = designNow();
        const Known *known = named(layer, design);
        RX_UICTL::SelectPlacementLayer(known ? known->object.part : 0);
        PRT_ALOC::Select(selected);
    }
    static QStringList faultsAfter(Change change, const Holders &holders, const Design &before, const Known &thing)
    {
        const Design after = designNow();
        Known now = thing;
        if (change != Change::Delete) {
            const std::vector<SceneObject> selected = PRT_ALOC::Selected();
            const auto found = std::ranges::find_if(after, [&](const Known &known) {
                return selected.size() == 1 && known.object.part == selected[0].part &&
                       known.object.model == selected[0].model &&
                       (known.object == selected[0] ||
                        (known.isWall && known.name == selected[0].name() && isSame(known.box, selected[0].viewBox())));
            });
            if (found == after.end())
                return {u"it is no longer selected"_s};
            now = *found;
            if (isSame(now.box, thing.box) && (change == Change::Place || change == Change::Copy))
                return {u"nothing has happened"_s};
        }
        if (now.name != thing.name && change != Change::Exchange)
            return {u"%1 was taken"_s.arg(now.name)};
        if (getenv("SHOW"))
            printf("%s: %.0f %.0f %.0f .. %.0f %.0f %.0f\n", qPrintable(thing.name), now.box.min.x, now.box.min.y,
                   now.box.min.z, now.box.max.x, now.box.max.y, now.box.max.z);
        return Case{holders, before, after, thing, now, change}.faults();
    }

    QTimer m_agreeing;
    QTemporaryDir m_folder;
};

TEST_F(GoesAlong, InADrawnHouse)
{
    const Holders holders{
        {u"table"_s, u"floor"_s},           {u"vase"_s, u"table"_s},         {u"bed"_s, u"floor"_s},
        {u"cushion"_s, u"bed"_s},           {u"shelf"_s, u"floor"_s},        {u"bear"_s, u"shelf"_s},
        {u"locked chair"_s, u"floor"_s},    {u"stairs"_s, u"floor"_s},       {u"lamp"_s, u"ceiling"_s},
        {u"window"_s, u"south wall"_s},     {u"curtain"_s, u"south wall"_s}, {u"picture"_s, u"south wall"_s},
        {u"door"_s, u"partition"_s},        {u"clock"_s, u"partition"_s},    {u"desk"_s, u"room"_s},
        {u"terrace chair"_s, u"terrace"_s}, {u"garden chair"_s, u"ground"_s}};
    const std::vector<Row> rows{
        {u"ground"_s, {-7000, -5000, 0}, {400, 200, 0}},
        {u"floor"_s, {-700, 1700, 0}, {400, 200, 0}},
        {u"ceiling"_s, {-700, 1700, 0}, {400, 200, 0}},
        {u"roof"_s, {-4200, -1000, 0}, {-400, 200, 0}},
        {u"terrace"_s, {-3000, -5000, 0}, {-400, -200, 0}},
        {u"south wall"_s, {-3700, -3000, 0}, {0, -400, 0}},
        {u"partition"_s, {500, 2300, 0}, {400, 0, 0}},
        {u"2階"_s, {}, {400, 0, 0}},
        {u"room"_s, {6000, -700, 0}, {400, 200, 0}},
        {u"door"_s, {500, -1000, 0}, {0, 400, 0}, u"Door/19ﾄﾞｱ/01室内ﾄﾞｱ/ガラスドア右吊元"_s},
        {u"window"_s, {-1500, -3000, 0}, {400, 0, 0}, u"Window/20窓/01引違い窓/小窓"_s},
        {u"stairs"_s, {2500, 0, 0}, {-400, 200, 0}, u"Stairs/16階段/スケルトン階段"_s},
        {u"table"_s, {-1200, -200, 0}, {400, 200, 0}, u"Kagu/02ﾀﾞｲﾆﾝｸﾞ/01ﾃｰﾌﾞﾙ/6人用食卓"_s},
        {u"bed"_s, {-3400, 2300, 0}, {400, -400, 0}, u"Kagu/03寝室/ダブルベッド"_s},
        {u"shelf"_s, {-800, 2700, 0}, {400, 0, 0}, u"Kagu/01ﾘﾋﾞﾝｸﾞ/03収納/ローボード"_s},
    };
    drawHouse();
    const QString file = m_folder.filePath(u"house.q3d"_s);
    ASSERT_GE(Qmi_SaveFile(0, file, {}), 0);
    playAll(file, holders, rows);
}

TEST_F(GoesAlong, InASampleHouse)
{
    const Holders holders{{u"無地の大判ラグ"_s, u"living floor"_s},   {u"木枠ソファ"_s, u"living floor"_s},
                          {u"円形ローテーブル"_s, u"living floor"_s}, {u"花束"_s, u"円形ローテーブル"_s},
                          {u"ラウンジチェア"_s, u"living floor"_s},   {u"オークのテレビ台"_s, u"living floor"_s},
                          {u"テレビ55型"_s, u"オークのテレビ台"_s},   {u"モンステラ"_s, u"living floor"_s},
                          {u"2段本棚"_s, u"living floor"_s},          {u"エアコン"_s, u"living wall"_s},
                          {u"木枠シーリング"_s, u"living ceiling"_s}, {u"dining window"_s, u"outer wall"_s},
                          {u"パラソルセット"_s, u"テラス"_s}};
    const QString lower = u"1階インテリア"_s, upper = u"2階インテリア"_s;
    const std::vector<Row> rows{
        {u"1階リビング"_s, {}, {450, 0, 0}, {}, lower},
        {u"living floor"_s, {5000, 3100, 0}, {400, 0, 0}, {}, lower},
        {u"living ceiling"_s, {5000, 3100, 0}, {400, 0, 0}, {}, lower},
        {u"outer wall"_s, {-40, 5000, 0}, {-400, 0, 0}, {}, u"1階外壁"_s},
        {u"living wall"_s, {8160, 3000, 0}, {300, 0, 0}, {}, lower},
        {u"テラス"_s, {2800, -3400, 0}, {-400, 0, 0}},
        {u"2階外壁"_s, {}, {400, 0, 0}},
        {u"大型掃き出し窓"_s, {5824, 0, 0}, {-400, 0, 0}, u"Window/20窓/01引違い窓/腰窓"_s, lower},
        {u"ガラスドア左吊元"_s, {7644, 3640, 0}, {-400, 0, 0}, u"Door/19ﾄﾞｱ/01室内ﾄﾞｱ/片開きドア右吊元"_s, lower},
        {u"円形ローテーブル"_s, {6200, 1500, 0}, {0, 400, 0}, u"Kagu/01ﾘﾋﾞﾝｸﾞ/02ﾃｰﾌﾞﾙ/ガラステーブル"_s, lower},
        {u"クイーンベッド"_s, {5000, 1300, 0}, {300, 0, 0}, u"Kagu/03寝室/ダブルベッド"_s, upper},
        {u"オークのテレビ台"_s, {7900, 900, 0}, {0, 400, 0}, u"Kagu/01ﾘﾋﾞﾝｸﾞ/03収納/ローボード"_s, lower},
    };
    open(samplesFolder() + u"/二階建ての家.q3d"_s);
    call(u"living floor"_s, {5000, 3000, -20});
    call(u"living ceiling"_s, {5000, 3000, 2410});
    call(u"outer wall"_s, {-40, 3000, 1400});
    call(u"living wall"_s, {8160, 500, 1400});
    call(u"dining window"_s, {0, 1820, 1400});
    giveOwnNames();
    const Design all = designNow();
    for (const Row &row : rows)
        if (const Known *thing = named(row.thing, all))
            thing->object.setLocked(false);
    const QString file = m_folder.filePath(u"house.q3d"_s);
    ASSERT_GE(Qmi_SaveFile(0, file, {}), 0);
    playAll(file, holders, rows);
}
} // namespace
