// The edit menu: undo and redo, cut, copy, paste, delete, lock and align, on parts and shapes alike.

#include "engine/copies.h"
#include "engine/engineaside.h"
#include "engine/files.h"
#include "engine/placement.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "main/core/dividedwall.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/insides.h"
#include "main/core/outofwalls.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/core/undocommand.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/parts/clipboard.h"
#include "main/parts/copyplace.h"
#include "main/parts/footing.h"
#include "main/parts/locking.h"
#include "main/parts/moving.h"
#include "main/parts/storeyheight.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"
#include "platform/usersettings.h"

using namespace Qt::StringLiterals;

namespace
{

/// Where the next paste lands: turned as the last copy is, and as far from it as that lies from the one before,
/// wherever the user has put them meanwhile.
struct PasteOffset {
    SceneObject last{};
    bool isCopy = false;  // else it is the source, which takes both places along
    Vec3 before{0, 0, 0}; // the place from which the step to the last one counts
    Vec3 position{0, 0, 0}, rotation{0, 0, 0};
    Vec3 scale{0, 0, 0};  // in real millimetres, also where the receiver is a resized part; 0 not known
    bool inPlace = false; // the first paste after a cut
    bool inWall = false;  // the source is a door or window there
    bool isApart = false; // from the chosen tab: a storey, a house, or on a roof
    int frame = -1;       // the part in whose coordinates the places are given, while there is one
    int level = -1;       // that was being edited
    int copying = 0;      // which copying it belongs to
    QString onlyHere{};   // the name of what was cut and not pasted yet
    bool operator==(const PasteOffset &) const = default;
} pasteOffset;

/// The same in any other design, where the first paste comes to its old place.
PasteOffset placeElsewhere;
bool isFromElsewhere = false;

/// The engine's buffer holds the copied object without what goes along with it.
struct CopiedCompany {
    struct Member {
        std::function<SceneObject(int target)> addTo;
        int frame;
        Placement placement;
        glm::dmat4 toScene; // from the coordinates of its placement
    };
    int frame = -1;    // of what was copied
    glm::dmat4 source; // from its coordinates into those of the scene
    std::vector<Member> members;
} copiedCompany;

int modelOf(int part)
{
    if (Qmi_GetPartsModelIndex(part) < 0)
        Qmi_AddModel(part, Qmi_CreateModel());
    return Qmi_GetPartsModelIndex(part);
}

glm::dmat4 matrixOf(const SceneObject &object)
{
    return matrixBetween(object.frame(), 0) * placementMatrix(object.placement());
}

/// Those that are not part of the objects themselves.
std::vector<SceneObject> fittingsBeside(const std::vector<SceneObject> &objects)
{
    std::vector<SceneObject> fittings;
    for (const SceneObject &object : objects)
        for (const int part : fittingsIn(object))
            if (const SceneObject fitting = SceneObject::Part(part);
                (object.isShape() || !isPartWithin(part, object.part)) && std::ranges::count(fittings, fitting) == 0)
                fittings.push_back(fitting);
    return fittings;
}

std::function<SceneObject(int)> copierOf(const SceneObject &object)
{
    if (object.isShape())
        return [copy = Qmi_CopierOf(object.model, object.shape)](int target) {
            const int model = modelOf(target);
            return SceneObject::Shape(model, copy(model));
        };
    return [scene = Qmi_Excerpt({&object.part, 1}), part = object.part](int target) {
        return SceneObject::Part(Qmi_CopyPartsFrom(*scene, part, target));
    };
}

void copyCompany(const SceneObject &source)
{
    copiedCompany = {source.frame(), matrixOf(source), {}};
    const EngineAside onTrial; // of what is longer only the stretch behind the wall is copied
    cutBehind({source});
    for (const SceneObject &object : Clipboard::companyOf(source))
        copiedCompany.members.push_back(
            {copierOf(object), object.frame(), object.placement(), matrixBetween(object.frame(), 0)});
}

/// Along its wall by its width and a little more, in the coordinates of the panes, if it stands in one.
std::optional<Vec3> stepInWall(const SceneObject &fitting)
{
    constexpr double Between = 100;
    const auto wall = fitting.isShape() ? std::nullopt : wallOf(fitting.part);
    if (!wall)
        return {};
    const glm::dmat4 fromWall =
        matrixBetween(wall->part, asLevel(EditSelection.CurrentParts)) * placementMatrix(wall->placement);
    const Box3 box = WallFrame(*wall).boxOf(fitting.corners());
    const Vec3 along(fromWall[0]);
    return along * (box.max.x - box.min.x) + glm::normalize(along) * Between;
}

/// The copy of a wall stands beside it, between the same walls, to the right or in front.
std::optional<Vec3> stepBesideWall(const SceneObject &wall)
{
    constexpr double Between = 500;
    if (!wall.isShape() || Qmi_GetShapeType(wall.model, wall.shape) != int(ShapeKind::Wall))
        return {};
    const auto corners = wall.corners();
    const Vec3 across = corners[2] - corners[0], step = across + glm::normalize(across) * Between;
    return step.x > step.y ? step : -step;
}

/// A paste that is taken back leaves its place to the next one.
void undoPasteOffsetWithScene()
{
    constexpr int PasteState = 9;
    static std::vector<PasteOffset> kept;
    const auto get = [] {
        if (kept.empty() || kept.back() != pasteOffset)
            kept.push_back(pasteOffset);
        return QByteArray::number(qsizetype(kept.size() - 1));
    };
    Qmi_RegisterAppState(PasteState, get, [](const QByteArray &number) {
        if (const PasteOffset &then = kept[number.toUInt()]; then.copying == pasteOffset.copying)
            pasteOffset = then;
    });
}

void BeginPasteOffset(const SceneObject &source, bool cut)
{
    const auto stepAlongWall = stepInWall(source);
    const Box3 box = source.viewBox();
    const Vec3 toRightAndFront(box.max.x - box.min.x, box.min.y - box.max.y, 0);
    Vec3 step = stepAlongWall ? *stepAlongWall : stepBesideWall(source).value_or(toRightAndFront);
    if (step == Vec3(0))
        step = Vec3(1, -1, 0) * Qmi_GetGridInterval();
    const Placement placement = source.placement();
    pasteOffset = {.last = cut ? SceneObject() : source,
                   .before = source.fromView(source.toView(placement.position) - step),
                   .position = placement.position,
                   .rotation = placement.rotation,
                   .scale = source.realPlacement().scale,
                   .inPlace = cut,
                   .inWall = stepAlongWall.has_value(),
                   .isApart = !source.isShape() &&
                              (holdsStoreys(source.part) || (isForRoofs(source) && liesOnSurface(source))),
                   .frame = source.frame(),
                   .level = EditSelection.CurrentParts,
                   .copying = pasteOffset.copying + 1};
    isFromElsewhere = false;
    undoPasteOffsetWithScene();
}

Vec3 inPanes(Vec3 place)
{
    Qmi_TransferPoints({&place, 1}, pasteOffset.frame, asLevel(EditSelection.CurrentParts));
    return place;
}

/// False where the next copy comes to another storey.
bool isAt(const SceneObject &last, const Vec3 &place)
{
    return last.frame() == pasteOffset.frame ||
           glm::distance(last.toView(last.placement().position), inPanes(place)) < 1;
}

/// The same places in the scene, in the coordinates of another part.
void movePasteOffset(int frame)
{
    const int from = std::exchange(pasteOffset.frame, frame);
    if (from < 0 || from == frame)
        return;
    const Placement there = placementIn({pasteOffset.position, pasteOffset.rotation, {1, 1, 1}}, from, frame);
    pasteOffset.position = there.position;
    pasteOffset.rotation = there.rotation;
    Qmi_TransferPoints({&pasteOffset.before, 1}, from, frame);
}

Vec3 footOf(const SceneObject &object)
{
    const Box3 box = object.viewBox();
    return {(box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, box.min.z};
}

/// Heights count from the floor under the source.
PasteOffset withoutItsDesign(const SceneObject &source)
{
    const PasteOffset here = pasteOffset;
    const Vec3 foot = footOf(source);
    const Space space = spaceAt(foot, {&source, 1});
    const double floor = space.bearer < 0 ? 0 : source.fromView({foot.x, foot.y, space.floor}).z;
    movePasteOffset(0);
    pasteOffset.last = {};
    pasteOffset.inPlace = true;
    pasteOffset.level = 0;
    pasteOffset.position.z = here.position.z - floor;
    pasteOffset.before.z = here.before.z - floor;
    return std::exchange(pasteOffset, here);
}

/// A copy stays in the room or storey of its source. On another storey it gets the same place in the plan and the same
/// height over the floor, in another level the same place in the scene. That of a storey lies beside it, whatever tab
/// is chosen.
int pasteReceiver()
{
    if (pasteOffset.isApart && pasteOffset.frame >= 0)
        return pasteOffset.frame;
    const int level = EditSelection.CurrentParts, chosen = MDL_MAIN::GetAllocateParts();
    const bool sameLevel = std::exchange(pasteOffset.level, level) == level;
    if (sameLevel && isPartWithin(pasteOffset.frame, chosen))
        return pasteOffset.frame;
    const double height = pasteOffset.position.z, rise = height - pasteOffset.before.z;
    movePasteOffset(chosen);
    if (sameLevel) {
        pasteOffset.position.z = height;
        pasteOffset.before.z = height - rise;
    }
    return chosen;
}

void TrackPasteOffset()
{
    if (PRT_ALOC::Selected() != std::vector{pasteOffset.last})
        return;
    const Placement now = pasteOffset.last.placement();
    if (!pasteOffset.isCopy)
        pasteOffset.before += now.position - pasteOffset.position;
    pasteOffset.position = now.position;
    pasteOffset.rotation = now.rotation;
}

enum class Landing {
    AtOldPlace, // of what was cut, or comes from another design
    Free,
    OnLast, // its room has no place for it, and it stands almost where the last one does
};

/// To the place of the next copy. One of a part that stands on the floor or on a table stands there too, as if that had
/// been dragged.
Landing stepPasteOffset()
{
    const bool isRepeated = std::exchange(pasteOffset.isCopy, !std::exchange(pasteOffset.inPlace, false));
    if (!pasteOffset.isCopy)
        return Landing::AtOldPlace;
    const Vec3 from = std::exchange(pasteOffset.position, 2.0 * pasteOffset.position - pasteOffset.before);
    pasteOffset.before = from;
    const SceneObject &last = pasteOffset.last;
    if (!last.exists())
        return Landing::Free;
    const Vec3 step = inPanes(pasteOffset.position) - inPanes(from);
    const bool isLoose = isThing(last) && !pasteOffset.inWall && !isWallShape(last.model, last.shape),
               isHere = isAt(last, from);
    auto [way, isFree] = isLoose ? wayToCopy(last, step, isRepeated) : CopyWay{step};
    if (const Footing footing({&last, 1}); footing.liesOnSlope(0)) {
        way = alongSlope(last, way);
    } else if (!last.isShape() && isHere && footing.isHeld(0)) {
        way.z = 0;
        way.z = footing.lift(0, way);
    }
    if (way != step) {
        pasteOffset.position = inPanes(from) + way;
        Qmi_TransferPoints({&pasteOffset.position, 1}, asLevel(EditSelection.CurrentParts), pasteOffset.frame);
    }
    return isFree || !isHere ? Landing::Free : Landing::OnLast;
}

void ApplyPasteOffset(const SceneObject &pasted)
{
    Placement placement = pasted.placement();
    placement.position = pasteOffset.position;
    placement.rotation = pasteOffset.rotation;
    pasted.setPlacement(placement);
    Placement real = pasted.realPlacement();
    const Vec3 former = std::exchange(real.scale, pasteOffset.scale);
    if (real.scale != Vec3(0) && glm::distance(real.scale, former) > 1e-9 * glm::length(former))
        placeScaled(pasted, pasted.fromReal(real));
    pasteOffset.last = pasted;
}

/// The copy that goes leaves its place to the next one.
void leavePasteOffset(const std::vector<SceneObject> &objects)
{
    if (std::ranges::count(objects, pasteOffset.last) == 0)
        return;
    if (pasteOffset.isCopy) {
        const Vec3 step = pasteOffset.position - pasteOffset.before;
        pasteOffset.position -= step;
        pasteOffset.before -= step;
    }
    pasteOffset.last = {};
}

/// On the roof there, or level on the ground.
void layUnderSky(const SceneObject &panel)
{
    constexpr double Sky = 1e5, Nearby = 1000;
    const glm::dvec2 place(footOf(panel));
    lieOn(panel, Vec3(place, Sky), {0, 0, 1});
    lieThere(panel);
    if (!liesOnSurface(panel))
        lieOn(panel, Vec3(place, gardenHeight()), {0, 0, 1});
    panel.shift(wayOnRoof(panel, Nearby, {&panel, 1}).value_or(Vec3(0)));
    const Placement there = panel.placement();
    pasteOffset.before += there.position - pasteOffset.position;
    pasteOffset.position = there.position;
    pasteOffset.rotation = there.rotation;
}

/// What comes from another design stands on the floor here. Where its old place lies beside the house, it comes to the
/// middle of the plan.
void bringIntoHouse(const SceneObject &pasted, const Box3 &house)
{
    const Vec3 foot = footOf(pasted), from = pasteOffset.position;
    const bool isThere = glm::all(glm::lessThan(glm::dvec2(house.min), glm::dvec2(foot))) &&
                         glm::all(glm::lessThan(glm::dvec2(foot), glm::dvec2(house.max)));
    Vec3 way = isThere ? Vec3(0) : Qmi_GetTheCenter() - foot;
    way.z = 0;
    if (const Space space = workspaceAt(foot + way, {&pasted, 1}); space.bearer >= 0)
        way.z = space.floor - pasted.toView({from.x, from.y, 0}).z;
    pasteOffset.position = pasted.fromView(pasted.toView(from) + way);
    pasteOffset.before += pasteOffset.position - from;
    ApplyPasteOffset(pasted);
    if (isForRoofs(pasted))
        layUnderSky(pasted);
}

void keepOutOfWalls(const SceneObject &pasted)
{
    const Vec3 way = wayOutOfWalls(pasted);
    if (way == Vec3(0))
        return;
    pasteOffset.position = pasted.fromView(pasted.toView(pasteOffset.position) + way);
    ApplyPasteOffset(pasted);
}

/// A door or window gets its opening: where that place is taken, in the next free one on either side, and in a full
/// wall it stays in front.
void fitIntoWall(const SceneObject &pasted, WallOpenings &walls)
{
    constexpr int Places = 20;
    constexpr double InFront = 500;
    if (pasteOffset.inWall)
        walls.count(pasted);
    const Placement first = pasted.placement();
    std::optional<Vec3> step; // along the wall that is there
    const auto fitsAt = [&](const Vec3 &way) {
        Placement to = first;
        to.position = pasted.fromView(pasted.toView(to.position) + way);
        pasted.setPlacement(to);
        walls.settle(WallOpenings::Exact);
        const auto wall = wallOf(pasted.part);
        if (!step)
            step = stepInWall(pasted);
        const Box3 box = wall ? WallFrame(*wall).boxOf(pasted.corners()) : Box3();
        // In one place the source and its copy would need the same hole.
        const auto isHere = [&](int part) {
            return part != pasted.part && glm::distance(footOf(SceneObject::Part(part)), footOf(pasted)) < 1;
        };
        return walls.refusal().isEmpty() &&
               !(wall && std::ranges::any_of(fittingsIn(SceneObject::Shape(wall->model, wall->pieces[0])), isHere)) &&
               (!pasteOffset.inWall || (wall && box.min.x > -1e-6 && box.max.x < 1 + 1e-6));
    };
    const Vec3 asBefore = pasted.toView(pasteOffset.position) - pasted.toView(pasteOffset.before);
    bool fits = fitsAt(Vec3(0));
    for (int place = 1; !fits && place < Places; ++place)
        fits = fitsAt(step.value_or(asBefore) * double(place)) || fitsAt(step.value_or(asBefore) * double(-place));
    if (!fits)
        fitsAt(step ? glm::normalize(Vec3(step->y, -step->x, 0)) * InFront : Vec3(0));
    pasteOffset.position = pasted.placement().position;
}

void arrived(int part)
{
    if (isFromElsewhere)
        releaseFromFloorPlan(part);
    emit events().partAdded(part);
}

/// A door between two rooms has stayed when one of them was cut.
bool isThereAlready(const SceneObject &copy)
{
    const auto isIt = [&](const Fitting &other) {
        return other.part != copy && other.part.name() == copy.name() &&
               glm::distance(footOf(other.part), footOf(copy)) < 1;
    };
    return !copy.isShape() && isFitting(copy.part) &&
           std::ranges::any_of(fittingsAmong(framesOf(wallsWithin(0))), isIt);
}

/// Where its source was, the company is again in the parts that it came from. Gives the walls among it.
std::vector<SceneObject> pasteCompany(const SceneObject &pasted)
{
    std::vector<SceneObject> walls;
    const glm::dmat4 change = matrixOf(pasted) * glm::inverse(copiedCompany.source);
    const bool isThere = !isFromElsewhere && pasted.frame() == copiedCompany.frame;
    for (const auto &[addTo, frame, placement, toScene] : copiedCompany.members) {
        const int target = isThere && Qmi_CheckPartsIndex(frame) == 0 ? frame : pasted.frame();
        const SceneObject copy = addTo(target);
        copy.setPlacement(carried(placement, matrixBetween(0, target) * change * toScene));
        if (isThereAlready(copy))
            Qmi_DeleteParts(copy.part);
        else
            copy.isShape() ? walls.push_back(copy) : arrived(copy.part);
    }
    return walls;
}

void changed()
{
    emit events().sceneChanged();
    RX_UICTL::ChangeMode(g_MainMode);
    RX_MAIN::RedrawAllPanes();
}

void undoOrRedo(int redo)
{
    const ZoomClick zoom = ZoomClickMode;
    emit events().cancelViewInputModes();
    ZoomClickMode = zoom; // perhaps its last click is taken back
    redo ? redoSteps() : undoSteps();
    TrackPasteOffset();
    RX_UICTL::ChangeMode(g_MainMode);
    RX_MAIN::RedrawAllPanes();
}

/// What is in the part of a storey without being in it goes to the level, and stays where it is.
void leaveStrangers(const SceneObject &storey)
{
    const int level = EditSelection.CurrentParts;
    for (const SceneObject &thing : isStorey(storey) ? strangersIn(storey.part) : std::vector<SceneObject>()) {
        const Placement there = placementIn(thing.placement(), thing.frame(), level);
        if (thing.isShape())
            copierOf(thing)(level).setPlacement(there);
        else if (Qmi_MoveParts(thing.part, level) >= 0)
            thing.setPlacement(there);
    }
}

std::shared_ptr<const SceneData> withoutStrangers(const SceneObject &storey)
{
    const EngineAside aside;
    leaveStrangers(storey);
    return Qmi_Snapshot();
}

void remove(const std::vector<SceneObject> &objects, UndoType type, const QString &caption)
{
    PRT_ALOC::EndAllocation();
    UndoRecord record(type, caption);
    std::ranges::for_each(objects, leaveStrangers);
    leavePasteOffset(objects);
    const bool comesBack = type == QME_UNDO_CUT || type == QME_UNDO_TREE_CUT;
    if (comesBack)
        pasteOffset.onlyHere = objects[0].name();
    cutBehind(objects);
    std::vector<SceneObject> pieces = objects, along = thingsOn(objects, !comesBack);
    std::erase_if(pieces, std::not_fn(hasInside));
    // What stood there comes down. But a room goes with all that is in it, a wall with what hangs there, and what was
    // cut is pasted with all it bears.
    std::vector<SceneObject> gone = WallThickness(objects).objects();
    std::ranges::copy_if(along, std::back_inserter(gone), [&, ofPieces = thingsOn(pieces)](const SceneObject &thing) {
        return comesBack || std::ranges::count(ofPieces, thing) > 0 || holdOf(thing).kind == Hold::OnWall;
    });
    std::erase_if(along, [&](const SceneObject &thing) { return std::ranges::count(gone, thing) > 0; });
    WallOpenings walls;
    for (const SceneObject &object : comesBack ? std::vector<SceneObject>() : objects)
        for (const StoreyHeight &storey : StoreyHeight::of({object}))
            storey.letDown();
    for (const SceneObject &object : withAllPieces(gone))
        object.isShape() ? Qmi_DeleteShape(object.model, object.shape) : Qmi_DeleteParts(object.part);
    for (const SceneObject &fitting : walls.withoutWalls())
        Qmi_DeleteParts(fitting.part);
    walls.settle();
    letDown(along);
    record.keep();
    changed();
}

void DeleteSelection()
{
    const std::vector<SceneObject> objects = PRT_ALOC::Selected();
    if (!objects.empty() && mayRemove(objects))
        remove(objects, QME_UNDO_DELETE, u"削除"_s);
}

bool copySelection(bool link, bool cut)
{
    const std::vector<SceneObject> objects = PRT_ALOC::Selected();
    return objects.size() == 1 && Clipboard::copy(objects[0], link, cut);
}

void CutSelection()
{
    if (mayRemove(PRT_ALOC::Selected(), u"切り取ります"_s) && copySelection(false, true))
        remove(PRT_ALOC::Selected(), QME_UNDO_CUT, u"切り取り"_s);
}

void PasteFromBuffer()
{
    const int target = pasteReceiver();
    if (!isPartWithin(target, EditSelection.CurrentParts))
        Mai_DispSelectLevel(target);
    UndoRecord record(QME_UNDO_PASTE, u"貼り付け"_s);
    WallOpenings walls;
    const SceneObject pasted = Clipboard::pasteInto(target);
    if (!pasted.exists())
        return;
    Clipboard::fitIn(pasted, walls);
    record.keep();
    PRT_ALOC::Select({pasted});
    changed();
}

void alignSelection(int entry)
{
    static constexpr int axes[] = {1, 1, 0, 0, 2, 2};
    const int axis = axes[entry], sign = entry % 2 ? -1 : 1;
    Movement movement;
    if (movement.isEmpty())
        return RX_UICTL::ShowStatusMessage(u"ロックされているため移動できません"_s);
    const std::optional<double> free = movement.freeWay(axis, sign);
    RX_UICTL::ShowStatusMessage(free ? QString() : u"その方向には位置を合わせる相手がありません"_s);
    if (!free)
        return;
    Vec3 way(0);
    way[axis] = sign * *free;
    movement.begin(u"移動"_s);
    movement.shift(way);
    movement.commit();
}

void drawTranslucent(bool on)
{
    Qmi_SetPartsDrawTypeEnabled(true);
    Qmi_SetPartsDrawType(EditSelection.SelectedParts, on ? DrawnTranslucent : DrawnAsParent);
    RX_MAIN::RedrawAllPanes();
}

void enterSelectMode()
{
    emit events().cancelViewInputModes();
    RX_UICTL::ChangeMode(ModeSelect);
    RX_UICTL::BackToTool();
}

void showChecks(Actions &actions)
{
    const std::vector<SceneObject> selected = PRT_ALOC::Selected();
    actions.check("LockMenu", selected.size() == 1 && selected[0].isLocked());
    int drawType = DrawnAsParent;
    Qmi_GetPartsDrawType(EditSelection.SelectedParts, drawType);
    actions.check("SetTransparentToPartsMenu", drawType == DrawnTranslucent);
    g_OpenWindowMode = actions["OpenWindowMode"]->isChecked(); // other tools switch it off
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.onEach("UndoMenu", undoOrRedo);
    actions.on("EditModeMenu", enterSelectMode);
    actions.on("DeselectMenu", PRT_ALOC::EndAllocation);
    actions.on("CutMenu", CutSelection);
    actions.onEach("CopyMenu", [](int link) { copySelection(link, false); });
    actions.explain("CopyMenu(0)", u"コピーするものを1つだけ選んでください。"_s);
    actions.explain("CutMenu", u"切り取るものを1つだけ選んでください。"_s);
    actions.on("PasteMenu", PasteFromBuffer);
    actions.on("DeleteMenu", DeleteSelection);
    actions.onEach("AlignModelToMenu", alignSelection);
    actions.onCheck("LockMenu", [](bool locked) { lockObjects(PRT_ALOC::Selected(), locked); });
    actions.onCheck("SetTransparentToPartsMenu", drawTranslucent);
    actions.onCheck("OpenWindowMode", [](bool on) {
        g_OpenWindowMode = on;
        if (on)
            enterSelectMode();
        RX_UICTL::ShowStatusMessage(on ? u"ドアや窓のパーツを壁の中へ移動すると、壁に穴が開きます"_s : QString());
    });
    actions.onCheck("GravityMenu", [](bool on) {
        g_GravityMode = on;
        setSetting("Environment", "GravityMode", on);
    });

    g_OpenWindowMode = false;
    placeElsewhere = pasteOffset = {.copying = pasteOffset.copying + 1};
    QObject::connect(&events(), &ProgramEvents::modeChanged, &window, [&actions] { showChecks(actions); });
    QObject::connect(&events(), &ProgramEvents::selectionChanged, &window, [&actions] { showChecks(actions); });
    QObject::connect(&events(), &ProgramEvents::placementChanged, &window, TrackPasteOffset);
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, [] {
        placeElsewhere.onlyHere = pasteOffset.onlyHere;
        pasteOffset = placeElsewhere;
        isFromElsewhere = true;
        undoPasteOffsetWithScene();
    });
    QObject::connect(&events(), &ProgramEvents::sceneChanged, &window, [] {
        if (Qmi_CheckPartsIndex(pasteOffset.frame) != 0) // its number may be given to another part
            pasteOffset.frame = -1;
    });
});

} // namespace

bool Clipboard::copy(const SceneObject &source, bool link, bool inPlace)
{
    if (isFromElsewhere && !whatWouldBeLost().isEmpty() &&
        QMessageBox::question(MainWindow::instance(), u"確認"_s,
                              whatWouldBeLost() + u"\n新しくコピーすると失われます。コピーしますか？"_s,
                              QMessageBox::Yes | QMessageBox::No, QMessageBox::No) != QMessageBox::Yes)
        return false;
    if ((source.isShape() ? Qmi_CopyShapeToBuffer(source.model, source.shape)
                          : Qmi_CopyPartsToBufferFrom(*withoutStrangers(source), source.part, link)) < 0)
        return false;
    g_ClipKind = source.isShape() ? ClipShape : ClipPart;
    copyCompany(source);
    BeginPasteOffset(source, inPlace);
    placeElsewhere = withoutItsDesign(source);
    RX_UICTL::ChangeMode(g_MainMode);
    return true;
}

std::vector<SceneObject> Clipboard::companyOf(const SceneObject &source)
{
    std::vector<SceneObject> along = WallThickness({source}).objects();
    std::ranges::copy(thingsOn({&source, 1}), std::back_inserter(along)); // in a room also drawn partitions
    for (const SceneObject &fitting : fittingsBeside(along))
        if (std::ranges::count(along, fitting) == 0)
            along.push_back(fitting);
    along.erase(along.begin());
    return along;
}

SceneObject Clipboard::pasteInto(int target)
{
    const bool arrives = isFromElsewhere && pasteOffset.inPlace;
    Box3 house;
    Qmi_GetCurrentBoundary(house);
    movePasteOffset(target);
    const Landing landing = stepPasteOffset();
    SceneObject pasted;
    if (g_ClipKind == ClipShape) {
        const int model = modelOf(target);
        pasted = SceneObject::Shape(model, Qmi_PasteShapeFromBuffer(model));
    } else {
        pasted = SceneObject::Part(Qmi_PastePartsFromBuffer(target));
    }
    if (!pasted.exists())
        return {};
    ApplyPasteOffset(pasted);
    if (arrives)
        bringIntoHouse(pasted, house);
    if (arrives || landing == Landing::Free)
        keepOutOfWalls(pasted);
    pasteOffset.onlyHere.clear();
    if (!pasted.isShape())
        arrived(pasted.part);
    return pasted;
}

void Clipboard::fitIn(const SceneObject &pasted, WallOpenings &walls)
{
    std::vector<SceneObject> row = pasteCompany(pasted);
    row.push_back(pasted);
    const bool isBack = !pasteOffset.isCopy && !isFromElsewhere && pasted.frame() == copiedCompany.frame;
    if (isBack)
        walls.keepEnds();
    if (!pasted.isShape() && (isFitting(pasted.part) || pasteOffset.inWall))
        fitIntoWall(pasted, walls);
    else
        walls.settle(WallOpenings::Exact);
    if (pasted.isShape() && row.size() > 1 && !isBack)
        putTogether(row);
}

QString Clipboard::whatWouldBeLost()
{
    return pasteOffset.onlyHere.isEmpty()
               ? QString()
               : u"切り取った「%1」は、まだ貼り付けられていません。"_s.arg(pasteOffset.onlyHere);
}

void Clipboard::discard(const SceneObject &object, UndoType type, const QString &caption)
{
    remove({object}, type, caption);
}
