/*
 * Brings the results of plug-ins into the design, either as a part or as a single shape, and runs
 * a plug-in again to edit what it made. For something new, Qmb_PlugInExeute runs the program and
 * passes a maker to takeResult, which wraps it in one undo step and selects the outcome. For an
 * edit, the stored parameters are written to the exchange files first, and the existing part or
 * shape is filled again. Both ways share fillPart and fillShape, which read the files of a
 * PluginRun, so that object has to outlive them.
 */
#include "main/shapes/plugins.h"

#include "engine/files.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/exchangeinfo.h"
#include "main/core/partmakers.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/shapes/beforeviewer.h"
#include "main/shapes/pluginrun.h"
#include "main/shapes/shapedraft.h"
#include "main/uistate/uictl.h"

#include <QtWidgets>
#define GLM_ENABLE_EXPERIMENTAL
#include <glm/gtx/euler_angles.hpp>

using namespace Qt::StringLiterals;

namespace
{
const Vec3 Upright{90, 0, 0}; // what lay on the ground faces the front

// The middle of the base: a box from (0, 0, 1) to (4, 2, 5) gives (2, 1, 1).
Vec3 footOf(const Box3 &box) { return {(box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, box.min.z}; }

void moveFoot(const SceneObject &object, const Vec3 &to)
{
    Placement placement = object.placement();
    // Both points are converted before they are subtracted, so the shift is in the same terms as
    // the position it is added to.
    placement.position += object.fromView(to) - object.fromView(footOf(object.viewBox()));
    object.setPlacement(placement);
}

/// Turns the children rather than the part, and puts them on its origin: its height is then what the user calls
/// height, and after every edit it stands on the same spot.
void setUpright(int part)
{
    const auto changeChildren = [part](auto change) {
        for (const int child : childrenOf(part)) {
            Placement placement = SceneObject::Part(child).placement();
            change(placement);
            Qmi_SetPartsOffset(child, placement);
        }
    };
    // Position and rotation are turned alike, so the children keep their arrangement among
    // themselves.
    changeChildren([](Placement &placement) {
        const glm::dmat3 up = rotationMatrix(Upright);
        Vec3 angles;
        glm::extractEulerAngleZYX(glm::dmat4(up * rotationMatrix(placement.rotation)), angles.z, angles.y, angles.x);
        placement = {up * placement.position, glm::degrees(angles), placement.scale};
    });
    // The foot is taken once, when the lambda is made: after the turn, because that changes the
    // box, and before the first child is shifted, so that all of them move by the same amount.
    changeChildren(
        [foot = footOf(SceneObject::Part(part).ownBox())](Placement &placement) { placement.position -= foot; });
}

/// Puts the result in the place of the part's children, and gives the name that the plug-in has for it.
std::optional<QString> fillPart(int part, const PluginRun &result, const PluginEntry &plugin)
{
    // Noted before loading, since afterwards old and new children stand under the same part. A
    // failed load returns before any of the former ones is deleted.
    const std::vector<int> former = childrenOf(part);
    if (Qmi_LoadScript(part, result.script) < 0)
        return {};
    for (const int child : former)
        Qmi_DeleteParts(child);
    Qmi_SetWizard(part, plugin.info, result.parameters);

    // A top part that only holds the others together is what `part` is already.
    const int top = Qmi_GetChildPartsIndex(part, 0);
    // Read now because `top` may be deleted below, while its name is still wanted.
    const QString name = Qmi_GetPartsName(top);
    // Only a single child without a model and with the default placement can be dissolved;
    // otherwise geometry would be lost or its children would change their place.
    if (Qmi_GetChildPartsNum(part) == 1 && Qmi_GetPartsModelIndex(top) < 0 &&
        SceneObject::Part(top).placement() == Placement()) {
        for (const int child : childrenOf(top))
            Qmi_MoveParts(child, part);
        Qmi_DeleteParts(top);
    }
    // Comes after the top part is dissolved, so that the turn applies to the children that remain
    // directly under `part`.
    if (plugin.upright)
        setUpright(part);
    return name;
}

bool fillShape(const SceneObject &shape, const PluginRun &result, const WizardInfo &plugin)
{
    // The parameters are stored only once the script has been loaded, so a refused script does not
    // replace the former ones.
    return Qmi_LoadPluginScript(shape.model, shape.shape, result.script) >= 0 &&
           Qmi_SetPlugin(shape.model, shape.shape, plugin, result.parameters) >= 0;
}

/// One step of undo, after which the object that `change` gives is selected.
void takeResult(const WizardInfo &plugin, const std::function<std::optional<SceneObject>()> &change)
{
    PRT_ALOC::EndAllocation();
    // Opened before `change` runs, so that everything done in there falls into this step; without
    // an object the step is cancelled.
    UndoRecord record(QME_UNDO_PLUGIN_SHAPE, u"形状作成"_s);
    const std::optional<SceneObject> object = change();
    if (!object) {
        record.cancel();
        return PluginRun::tellBadResult(plugin);
    }
    record.keep();
    emit events().sceneChanged();
    RX_UICTL::BackToTool();
    PRT_ALOC::Select({*object});
    RX_UICTL::ShowStatusMessage(u"「%1」で形状を作成しました"_s.arg(plugin.name));
}

std::optional<SceneObject> newPart(const PluginRun &result, const PluginEntry &plugin)
{
    const int part = Qmi_CreateChildParts(MDL_MAIN::GetAllocateParts());
    // On failure the new part is not removed here; that is left to takeResult, which cancels the
    // undo record.
    const std::optional<QString> name = part >= 0 ? fillPart(part, result, plugin) : std::nullopt;
    if (!name)
        return {};
    // The name is set here and not in fillPart, so that editing a part later keeps the name it has
    // by then.
    Qmi_SetPartsName(part, *name);
    SceneObject::Part(part).setPlacement(SceneObject::Part(part).fromReal({}));
    emit events().partAdded(part);
    return SceneObject::Part(part);
}

std::optional<SceneObject> newShape(const PluginRun &result, const PluginEntry &plugin)
{
    const int part = MDL_MAIN::GetAllocateParts();
    // The shape needs a model to go into, so a part without one gets an empty model first. The
    // index is read afterwards because it may only now exist.
    if (Qmi_GetPartsModelIndex(part) < 0)
        Qmi_AddModel(part, Qmi_CreateModel());
    const int model = Qmi_GetPartsModelIndex(part);
    const SceneObject shape = SceneObject::Shape(model, Qmi_CreateShape(model, ShapeKind::Plugin));
    Qmi_SetShapeName(model, shape.shape, plugin.info.name);
    // The shape itself is turned here, unlike a part, where setUpright turns the children.
    if (plugin.upright)
        shape.setPlacement(shape.fromReal({.rotation = Upright}));
    return fillShape(shape, result, plugin.info) ? std::optional(shape) : std::nullopt;
}

// `make` is newPart or newShape; they share a signature, so this one path serves both.
void Qmb_PlugInExeute(const PluginEntry &plugin, decltype(newPart) make)
{
    emit events().cancelViewInputModes();
    const PluginRun result;
    if (!result.run(plugin.info))
        return;
    // Stays true when nothing was made, so a failed result brings no message about the size.
    bool fits = true;
    takeResult(plugin.info, [&] {
        const std::optional<SceneObject> object = make(result, plugin);
        // Done within the change, so that placing and shrinking are undone together with the
        // creation.
        if (object)
            fits = standBeforeViewer(*object, plugin.upright);
        return object;
    });
    // Shown after takeResult, whose own status message would otherwise come later and take its
    // place.
    if (!fits)
        RX_UICTL::ShowStatusMessage(
            u"部屋に入るように小さくしました。大きさは［編集］の［プロパティ］で変えられます"_s);
}

std::optional<PluginEntry> PluginSelect()
{
    const std::vector<PluginEntry> plugins = Mdl_PluginForm::Mdl_LoadPluginInfo();
    // With nothing installed no dialog opens, and the caller gets the same empty answer as after
    // Cancel.
    if (plugins.empty())
        return {};
    QDialog dialog(MainWindow::instance());
    dialog.setWindowTitle(u"プラグイン選択"_s);
    auto *PluginNameList = new QListWidget;
    for (const PluginEntry &plugin : plugins)
        PluginNameList->addItem(plugin.info.name);
    PluginNameList->setCurrentRow(0);
    PluginNameList->setFixedSize(280, 140);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    auto *page = new QVBoxLayout(&dialog);
    page->setSizeConstraint(QLayout::SetFixedSize);
    page->addWidget(PluginNameList);
    page->addWidget(buttons);
    QObject::connect(PluginNameList, &QListWidget::doubleClicked, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    if (dialog.exec() != QDialog::Accepted)
        return {};
    // The rows were added in the order of `plugins`, so a row is an index into it. Without a
    // current row Qt gives -1, which is raised to the first entry.
    return plugins[std::max(PluginNameList->currentRow(), 0)];
}

void Mai_PluginModelCreate()
{
    if (const std::optional<PluginEntry> plugin = PluginSelect())
        Qmb_PlugInExeute(*plugin, newShape);
}

/// The suite's own plug-ins have entries and buttons that wait for them by name; all others follow as a list.
void FillPlugInMenu(Actions &actions)
{
    constexpr int FixedEntries = 2;
    // Two empty places stand for the fixed entries, so that a menu index is also an index here:
    // the first plug-in that matches neither name gets 2.
    std::vector<PluginEntry> entries(FixedEntries);
    QStringList further;
    for (const PluginEntry &plugin : Mdl_PluginForm::Mdl_LoadPluginInfo()) {
        int entry = 0;
        // The fixed entries are matched by their menu text, so the registered name has to equal it
        // exactly. The loop ends at FixedEntries when none matches.
        while (entry < FixedEntries && actions[{"ModelPlugIn", entry}]->text() != plugin.info.name)
            ++entry;
        if (entry < FixedEntries) {
            entries[entry] = plugin;
            actions.show({"ModelPlugIn", entry}, true);
        } else {
            entries.push_back(plugin);
            // In a menu a single ampersand marks the shortcut letter; "A&B" has to be given as
            // "A&&B" to appear as written.
            further += QString(plugin.info.name).replace(u'&', u"&&"_s);
        }
    }
    actions.fill("ModelPlugIn", further);
    // The list is captured by value because the handler outlives this function. It therefore runs
    // the plug-ins that were found when the menu was filled.
    actions.onEach("ModelPlugIn", [entries](int entry) { Qmb_PlugInExeute(entries[entry], newPart); });
}

const AreaCommands commands([](Actions &actions, MainWindow &) {
    FillPlugInMenu(actions);
    actions.on("ModelCreate(11)", Mai_PluginModelCreate);
    actions.enable("ModelCreate(11)", RX_WIZ::InitWizardMenuSwitches().PluginMenuShow);
});
} // namespace

// The id stored on the part is not enough: the part counts only while a plug-in with that id is
// installed.
bool isPluginPart(int part) { return RX_WIZ::GetPluginInfo(Qmi_GetWizardID(part)).has_value(); }

bool editPluginPart(int part)
{
    const std::optional<PluginEntry> plugin = RX_WIZ::GetPluginInfo(Qmi_GetWizardID(part));
    const PluginRun result;
    WizardInfo stored;
    // The order matters: the constructor of `result` has cleared the files, then the stored
    // parameters are written, and only then does the program start with them. What runs is the
    // installed entry, not the program named in `stored`. Cancelling gives false just as a failure
    // does.
    if (!plugin || !Qmi_GetWizard(part, stored, result.parameters) || !result.run(plugin->info))
        return false;
    if (!fillPart(part, result, *plugin)) {
        PluginRun::tellBadResult(plugin->info);
        return false;
    }
    emit events().sceneChanged();
    emit events().placementChanged();
    RX_MAIN::SetHandleControl();
    RX_MAIN::RedrawAllPanes();
    return true;
}

bool isPluginShape(const SceneObject &shape)
{
    // Serves only as a place for the parameters that Qmi_GetPlugin is given a path for, and
    // removes them on return. So this must not be asked while another PluginRun still needs its
    // files.
    const PluginRun files;
    WizardInfo stored;
    return Qmi_GetPlugin(shape.model, shape.shape, stored, files.parameters);
}

bool Mdl_PluginForm::PluginShowPanel(const SceneObject &shape)
{
    const PluginRun result;
    WizardInfo stored;
    // A shape without plug-in data gives false silently, whereas a plug-in that is no longer
    // installed is reported below.
    if (!Qmi_GetPlugin(shape.model, shape.shape, stored, result.parameters))
        return false;
    const std::optional<PluginEntry> plugin = RX_WIZ::GetPluginInfo(stored.id);
    if (!plugin) {
        QMessageBox::information(MainWindow::instance(), ProductTitle,
                                 u"このパーツを作成したプラグインがインストールされていないため、編集は行えません。"_s);
        return false;
    }
    if (!result.run(plugin->info))
        return false;
    // Taken before the shape is filled again, because the new contents change its box.
    const Vec3 foot = footOf(shape.viewBox());
    if (!fillShape(shape, result, plugin->info)) {
        PluginRun::tellBadResult(plugin->info);
        return false;
    }
    // An upright shape may have grown or shrunk about its origin; this puts the middle of its base
    // back where it was before the edit.
    if (plugin->upright)
        moveFoot(shape, foot);
    return true;
}

// Being static, this hands over the test and the edit function during start-up, without a call
// from elsewhere.
static const PartMaker plugins(isPluginPart, editPluginPart);
