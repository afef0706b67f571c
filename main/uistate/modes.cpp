// The main mode switch, and everything in the window that follows from the state of the program.
#include "engine/scene.h"
#include "engine/session.h"
#include "main/core/placement.h"
#include "main/core/startsettings.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/product.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/layers.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace
{

// The tool that the user goes back to. Only `ChangeMode` sets it, and only to ModeView or
// ModeSelect, so it outlasts dialogs, walks and measuring.
MainMode hand = ModeView;

void markEntries(Actions &actions)
{
    // Three conditions meet here: in ModeMeasure with ModeSelect still in hand the mark is off,
    // and it returns with the selecting modes. A zoom by click takes the mark away as well.
    actions.check("EditModeMenu", hand == ModeSelect && ZoomClickMode == ZoomOff &&
                                      inMode(ModeSelect, ModePartSelected, ModePartDialog, ModeShapeSelected,
                                             ModeShapeDialog, ModeGroupSelected));
    actions.check("MeasureMenu", inMode(ModeMeasure));
    actions.check("LightMoveButton", inMode(ModeLightEdit));
    actions.check("AlignToGridMenu", Qmi_GetGridMode() & GridSnaps);
    actions.check("GridModeMenu", Qmi_GetGridMode() & GridShown);
    actions.check("GuideGridModeMenu", Qmi_GetGridMode() & GuideGridShown);
    actions.check("GravityMenu", g_GravityMode);
    // The mode is tested first, so the engine is asked about the selected part only while a part
    // is selected.
    actions.check("AddPartsToListMenu",
                  inMode(ModePartSelected) && Qmi_GetPartsLayerDispSW(EditSelection.SelectedParts));
}

void nameReturnEntry(Actions &actions)
{
    const bool otherWizard = !hasReadyHouse() && Qmi_GetWizardPartsNum() > 0;
    actions.setCaption("DiruvaMenu", otherWizard ? u"ウィザードに戻る(&Z)"_s : u"間取り編集に戻る(&Z)"_s);
}

} // namespace

void RX_UICTL::ChangeMode(MainMode mode)
{
    // The new mode has to be stored before anything else, as `inMode`, the marks and the menus all
    // read `g_MainMode`. The former one is kept for the receivers of `modeChanged`.
    const MainMode former = std::exchange(g_MainMode, mode);
    if (inMode(ModeView, ModeSelect))
        hand = mode;
    MainWindow *window = MainWindow::instance();
    // Without a main window the mode still changes and the event still goes out; only marks and
    // menus are left out.
    if (window &&
        !inMode(ModeSelect, ModePartSelected, ModePartDialog, ModeShapeSelected, ModeShapeDialog, ModeFileBrowser))
        window->actions().check("OpenWindowMode", false);
    if (window)
        markEntries(window->actions());
    // Comes before the event, so that receivers of `modeChanged` find the menus in keeping with
    // the new mode.
    UpdateMenus();
    emit events().modeChanged(former);
}

MainMode RX_UICTL::ToolInHand() { return hand; }

void RX_UICTL::BackToTool()
{
    // The selection decides, not the former mode: nothing selected gives the tool in hand, one
    // object the mode for a part or a shape, two or more ModeGroupSelected.
    const std::vector<SceneObject> selected = PRT_ALOC::Selected();
    ChangeMode(selected.empty()        ? hand
               : selected.size() > 1   ? ModeGroupSelected
               : selected[0].isShape() ? ModeShapeSelected
                                       : ModePartSelected);
}

// Sets titles, captions and what is enabled. The marks of `markEntries` are not touched here; they
// follow from `ChangeMode`.
void RX_UICTL::UpdateMenus()
{
    MainWindow *window = MainWindow::instance();
    if (!window)
        return;
    const QString file = g_DocumentPath.isEmpty() ? u"無題"_s : QFileInfo(g_DocumentPath).fileName();
    window->setWindowTitle(u"%1 - %2 "_s.arg(file, ProductTitle));
    window->actions().show("ContentsMenu", g_DevMode);
    window->panes().updateBars();
    ChangeViewMenuCaption(*window);
    nameReturnEntry(window->actions());
    applyModeProfile(*window);
    UpdateUndoMenus();
    Qmb_ChangeStatusbar();
    Mai_PrintGridInterval();
    Mai_PrintBaseSize();
}

void RX_UICTL::UpdateUndoMenus()
{
    MainWindow *window = MainWindow::instance();
    if (!window)
        return;
    // `step` is taken by value because `replace` alters it. Qt reads a single & in a caption as
    // the mark of a shortcut key, so "A & B" has to become "A && B" to be shown as written.
    const auto update = [window](const char *name, const QString &verb, UndoType type, QString step) {
        window->actions().allow(name, type != QME_UNDO_NONE);
        window->actions().setCaption(name, type != QME_UNDO_NONE ? verb + u' ' + step.replace(u'&', u"&&"_s) : verb);
    };
    update("UndoMenu(0)", u"元に戻す(&U)"_s, g_UndoInfo.UndoType(), g_UndoInfo.UndoCaption());
    update("UndoMenu(1)", u"やり直し(&R)"_s, g_UndoInfo.RedoType(), g_UndoInfo.RedoCaption());
}

void RX_UICTL::ShowEditingMenus(bool shown)
{
    // Needs the main window to exist, unlike `UpdateMenus`, which returns without one.
    Actions &actions = MainWindow::instance()->actions();
    for (const char *name :
         {"EditMenu", "EnvMenu(0)", "AlignToGridMenu", "ModelCreateDefaultMenu", "AllocateBaseSet", "PersAxisMenu",
          "InitMenu", "ReadMenu", "CopyClipboardMenu", "WriteMenu(0)", "WriteMenu(1)", "ImagePrintMenu"}) {
        actions.show(name, shown);
        actions.enable(name, shown);
    }
}

void connectUiState(MainWindow &window)
{
    connectModeButtons(window);
    QObject::connect(&events(), &ProgramEvents::settingsChanged, &window, [] {
        applyChosenSettings();
        // The same mode is set again, for its effects: marks and menus are worked out from the
        // settings just applied, so that call has to come first.
        RX_UICTL::ChangeMode(g_MainMode);
        RX_MAIN::RedrawAllPanes();
    });
    // One loop can connect these because the four signals have the same type; a signal with other
    // arguments needs a connect of its own.
    for (auto event : {&ProgramEvents::documentReplaced, &ProgramEvents::sceneChanged, &ProgramEvents::historyChanged,
                       &ProgramEvents::selectionChanged})
        QObject::connect(&events(), event, &window, RX_UICTL::UpdateMenus);
    QObject::connect(&window.panes(), &PaneArea::shownPanesChanged, &window, RX_UICTL::UpdateMenus);
}
