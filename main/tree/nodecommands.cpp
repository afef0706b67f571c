#include "main/tree/nodecommands.h"

#include "engine/lights.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/dividedwall.h"
#include "main/core/networkids.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/foundation/product.h"
#include "main/lights/lamps.h"
#include "main/lights/lightdialogs.h"
#include "main/materials/materialdialogs.h"
#include "main/parts/clipboard.h"
#include "main/parts/locking.h"
#include "main/parts/moving.h"
#include "main/timeline/timeline.h"
#include "main/tree/partdialogs.h"
#include "main/uistate/layers.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "main/views/displaymodes.h"
#include "main/views/easyform.h"
#include "main/walk/paths.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace Tree
{
namespace
{

void changed()
{
    emit events().sceneChanged();
    RX_UICTL::ChangeMode(g_MainMode);
    RX_MAIN::RedrawAllPanes();
}

void asStep(UndoType type, const QString &caption, const std::function<void()> &change)
{
    UndoRecord record(type, caption);
    change();
    record.keep();
    changed();
}

void discard(const Node &node, UndoType type, const QString &caption)
{
    if (node.is(Kind::Part) && isPartWithin(EditSelection.CurrentParts, node.part))
        Mai_DispSelectLevel(levelOf(node));
    Clipboard::discard(node.object(), type, caption);
}

/// A model that other parts show too stays as they need it.
void carryShapes(int model, int from, int to)
{
    if (Qmi_GetParentPartsNum(model) > 1)
        return;
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
        if (Placement placement; Qmi_GetShapeOffset(model, shape, placement) >= 0)
            placeScaled(SceneObject::Shape(model, shape), placementIn(placement, from, to));
}

QString refusalOf(const Node &source, const Node &target, bool copy)
{
    const QString cannot = copy ? u"コピーできません"_s : u"移動できません"_s;
    if (target.is(Kind::Model) && !source.is(Kind::Shape))
        return (source.is(Kind::Model) ? u"インスタンスグループ"_s : u"パーツ"_s) + u"をインスタンスグループには"_s +
               cannot;
    if (target.is(Kind::Part) && source.is(Kind::Shape))
        return u"形状をパーツには"_s + cannot;
    if (source.is(Kind::Part) && isPartWithin(target.part, source.part))
        return u"自分の下に移動/コピーはできません"_s;
    if (source.is(Kind::Model) && Qmi_GetPartsModelIndex(target.part) >= 0)
        return (copy ? u"コピー"_s : u"移動"_s) + u"先パーツに既にインスタンスグループがあるため"_s + cannot;
    return {};
}

} // namespace

bool CanOpenEditDialog()
{
    return !g_UndoInfo.IsRecording() &&
           inMode(ModeView, ModeSelect, ModePartSelected, ModeShapeSelected, ModeGroupSelected, ModeDragCreate);
}

int levelOf(const Node &node) { return node.shape >= 0 ? node.part : Qmi_GetParentPartsIndex(node.part); }

void select(const Node &node)
{
    emit events().cancelViewInputModes();
    RX_UICTL::BackToTool();
    PRT_ALOC::Select({node.object()});
}

void openProperties(const Node &node)
{
    select(node);
    AllocateSelection();
}

bool hasEditor(const Node &node)
{
    if (node.is(Kind::Position))
        return levelOf(node) == EditSelection.CurrentParts;
    if (node.is(Kind::Sensors))
        return node.part == EditSelection.CurrentParts;
    if (node.is(Kind::Actions))
        return node.part != 0; // the whole design doesn't move
    return node.is(Kind::Routes, Kind::Attribute, Kind::Files, Kind::Texture, Kind::FaceTexture, Kind::Colour,
                   Kind::FaceColour, Kind::Light, Kind::Viewpoint, Kind::Path);
}

void edit(const Node &node)
{
    switch (node.kind) {
    case Kind::Position:
        return openProperties(node);
    case Kind::Sensors:
        Mai_DispSelectLevel(node.part);
        return editSensors();
    case Kind::Routes:
        return editRoute(node.part);
    case Kind::Attribute:
        return Atr_SetForm::Mdl_AttrSetLoad(node.part);
    case Kind::Files:
        return editLinkedFiles(node.part);
    case Kind::Actions:
        select(node);
        RX_MAIN::ShowCommandGuide("ModelAction");
        return ScheduleForm::ActionSet();
    case Kind::Texture:
    case Kind::FaceTexture:
        return void(Tex_MainProForm::Execute(MaterialTarget::Shape(node.model, node.shape)));
    case Kind::Colour:
    case Kind::FaceColour:
        return void(editColor(MaterialTarget::Face(node.model, node.shape, node.number)));
    case Kind::Light:
        return LIT_MAIN::OpenLightDialog(node.number);
    case Kind::Viewpoint:
        return void(Viw_EasyForm::editView(node.number));
    case Kind::Path:
        return ScheduleForm::editLinePath(node.number);
    default:
        return;
    }
}

QString nameOf(const Node &node)
{
    return node.is(Kind::Path)    ? Walk::pathName(node.number)
           : node.is(Kind::Model) ? Qmi_GetModelName(node.model)
                                  : node.object().name();
}

void rename(const Node &node, const QString &name)
{
    asStep(QME_UNDO_PARTS_PROPERTY, u"名前の編集"_s, [&] {
        if (node.is(Kind::Part))
            Qmi_SetPartsName(node.part, name);
        else if (node.is(Kind::Model))
            Qmi_SetModelName(node.model, name);
        else if (node.is(Kind::Shape))
            Qmi_SetShapeName(node.model, node.shape, name);
        else
            Walk::setPathName(node.number, name);
    });
    Walk::RefreshCombBox();
}

void toggleShown(int part)
{
    undoSwitchesWithScene({SceneObject::Part(part)});
    asStep(QME_UNDO_PARTS_PROPERTY, u"表示"_s, [part] { Qmi_SetPartsDisp(part, !isShown(part)); });
    tellWhenHidden(part);
}

void toggleLock(const Node &node)
{
    lockObjects({node.object()}, !node.object().isLocked());
    changed();
}

void toggleFloorTab(int part)
{
    asStep(QME_UNDO_PARTS_PROPERTY, u"階層リスト"_s,
           [part] { Qmi_SetPartsLayerDispSW(part, !Qmi_GetPartsLayerDispSW(part)); });
}

void toggleLight(int light)
{
    asStep(QME_UNDO_ONE_LIGHT, u"光源のOn/Off"_s,
           [light] { LIT_MAIN::SetLightSwitch(light, !Qmi_GetLightSwitch(light)); });
    emit lightEvents().edited();
}

void cut(const Node &node)
{
    if (mayRemove({node.object()}, u"切り取ります"_s) && Clipboard::copy(node.object(), false, true))
        discard(node, QME_UNDO_TREE_CUT, u"切り取り"_s);
}

bool mayPaste(const Node &node)
{
    if (g_ClipKind == ClipShape)
        return Qmi_CheckShapeBuffer() && (node.is(Kind::Part) || node.shape >= 0);
    return g_ClipKind == ClipPart && Qmi_CheckPartsBuffer() && node.is(Kind::Part);
}

void paste(const Node &node)
{
    SceneObject pasted;
    asStep(QME_UNDO_TREE_PASTE, u"貼り付け"_s, [&] {
        WallOpenings walls;
        pasted = Clipboard::pasteInto(node.part);
        if (pasted.exists())
            Clipboard::fitIn(pasted, walls);
    });
    if (pasted.part >= 0 && node.part == EditSelection.CurrentParts)
        select(Node::ofPart(pasted.part));
}

void remove(const Node &node)
{
    if (node.is(Kind::Part, Kind::Shape)) {
        if (mayRemove({node.object()}))
            discard(node, QME_UNDO_TREE_DELETE, u"削除"_s);
        return;
    }
    asStep(QME_UNDO_TREE_DELETE, u"削除"_s, [&] {
        if (node.is(Kind::Texture))
            Qmi_RemoveShapeTexture(node.model, node.shape);
        else if (node.is(Kind::FaceTexture))
            Qmi_RemovePrimitiveTexture(node.model, node.shape, node.number);
        else
            Qmi_DeleteLead(node.number);
    });
    Walk::RefreshCombBox();
}

int drop(const Node &source, const Node &target, bool copy, QWidget *owner)
{
    if (const QString refusal = refusalOf(source, target, copy); !refusal.isEmpty()) {
        QMessageBox::warning(owner, ProductTitle, refusal);
        return -1;
    }
    const QString verb = copy ? u"コピー"_s : u"移動"_s;
    const QString what = source.is(Kind::Part)    ? u"選択パーツ"_s
                         : source.is(Kind::Model) ? u"選択したインスタンスグループ"_s
                                                  : u"選択した形状"_s;
    if (QMessageBox::question(owner, ProductTitle, u"%1を%2してもよろしいですか？"_s.arg(what, verb),
                              QMessageBox::Ok | QMessageBox::Cancel) != QMessageBox::Ok)
        return -1;
    PRT_ALOC::EndAllocation();
    const Placement stays = placementIn(source.object().placement(), levelOf(source), target.part);
    int placed = -1;
    asStep(copy ? QME_UNDO_TREE_PASTE : QME_UNDO_MOVE, verb, [&] {
        WallOpenings walls({source.object()});
        if (source.is(Kind::Model)) {
            if (Qmi_AddModel(target.part, source.model) >= 0 && !copy) {
                Qmi_DivorceModel(source.part);
                carryShapes(source.model, source.part, target.part);
            }
        } else if (source.is(Kind::Part) && !copy) {
            Qmi_MoveParts(placed = source.part, target.part);
            source.object().setPlacement(stays);
            CommandForm::SetNewNWID(source.part, false);
        } else if (Clipboard::copy(source.object(), false, true)) {
            const std::vector<SceneObject> pieces = withAllPieces({source.object()});
            const SceneObject pasted = Clipboard::pasteInto(target.part);
            placed = pasted.part;
            if (pasted.exists())
                placeScaled(pasted, stays);
            if (!copy && pasted.exists())
                for (const SceneObject &piece : pieces)
                    Qmi_DeleteShape(piece.model, piece.shape);
        }
        walls.settle(WallOpenings::Exact);
    });
    if (copy && placed >= 0 && target.part == EditSelection.CurrentParts)
        select(Node::ofPart(placed)); // it stands where its source does
    return placed;
}

} // namespace Tree
