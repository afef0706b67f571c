// Toolbar buttons that run one command or another, by the mode. They look like the menu entry that they stand for.
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"

namespace
{

void connectSelectButton(Actions &actions)
{
    // The button takes over both the enabled state and the check mark of the menu entry, so it
    // holds no state of its own.
    const auto follow = [&actions] {
        actions.allow("SelectButton", actions["EditModeMenu"]->isEnabled());
        actions.check("SelectButton", actions["EditModeMenu"]->isChecked());
    };
    actions.on("SelectButton", [&actions, follow] {
        // The check mark is read at the click: a marked entry means that the next click deselects.
        actions.run(actions["EditModeMenu"]->isChecked() ? "DeselectMenu" : "EditModeMenu");
        // QAction::changed comes only when the entry really changes, so the button is set again
        // here for a command that left it as it was.
        follow();
    });
    QObject::connect(actions["EditModeMenu"], &QAction::changed, &actions, follow);
    follow();
}

void connectUndoButton(Actions &actions)
{
    // The mode is asked at the click, not when connecting, so the same button undoes a step of the
    // walk or one of the design.
    actions.on("UndoButton", [&actions] { actions.run(inMode(ModeWalkThrough) ? "WalkUndoMenu" : "UndoMenu(0)"); });
    const auto follow = [&actions] {
        actions.allow("UndoButton", actions["UndoMenu(0)"]->isEnabled() || actions["WalkUndoMenu"]->isEnabled());
    };
    for (const char *entry : {"UndoMenu(0)", "WalkUndoMenu"})
        QObject::connect(actions[entry], &QAction::changed, &actions, follow);
    follow();
}

} // namespace

void connectModeButtons(MainWindow &window)
{
    Actions &actions = window.actions();
    connectSelectButton(actions);
    connectUndoButton(actions);
}
