// The menu of a right click in a pane: commands for the selection, and for the place under the pointer.

#include "controls/contextmenu.h"
#include "engine/views.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "main/views/actionview.h"
#include "main/views/viewlist.h"

using namespace Qt::StringLiterals;

namespace
{

// Builds the menu anew for each click. Ready-made actions go in as they are, while entries with a
// caption of their own keep their command in `commands`. The menu and that list are locals which
// the slot below captures by reference, so a choice has to arrive before this function returns.
void showPaneMenu(MainWindow &window, int pane, QPointF position)
{
    // This comes before any entry is made, because the tests below read the selection. While
    // something is being created by dragging, the selection stays as it is; in other modes no menu
    // appears.
    if (inMode(ModeView, ModeSelect, ModePartSelected, ModeShapeSelected, ModeGroupSelected))
        selectUnderPointer(pane, position); // the menu is about what the user points at
    else if (!inMode(ModeDragCreate))
        return;

    Actions &actions = window.actions();
    ContextMenu menu;
    std::vector<std::function<void()>> commands;
    const auto addOwn = [&](const QString &caption, std::function<void()> command, bool on = true,
                            bool checked = false) {
        // Stored first, so the new size is the entry's number: the first command gets 1 and sits
        // at index 0. The slot takes the 1 off again.
        commands.push_back(std::move(command));
        menu.AddItem(int(commands.size()), caption, on, checked);
    };
    // With an access key of its own where that of the menu bar is taken here.
    const auto add = [&](const char *name, const QString &caption = {}) {
        QAction *action = actions[name];
        // A disabled command is left out altogether. Paste is added directly further down, so it
        // keeps its place even when disabled.
        if (!action->isEnabled())
            return;
        if (caption.isEmpty())
            menu.AddItem(action);
        else
            addOwn(caption, [action] { action->trigger(); }, true, action->isChecked());
    };

    for (const char *name : {"EditAttributeSubMenu(0)", "EditAttributeSubMenu(1)", "EditAttributeSubMenu(2)"})
        add(name);
    if (EditSelection.SelectedParts > 0 && !RX_UICTL::isFrozenByMode()) // the menu bar hides it
        addOwn(u"パーツの光源設定(&L)..."_s, [&actions] { actions.run("EditAttributeSubMenu(3)"); });
    add("LockMenu", u"ロック(&G)"_s);
    if (const int part = ActionView::PickActionParts(pane, position); part >= 0)
        addOwn(u"建具を開閉する(動作途中で止める)(&K)..."_s, [part] { ActionViewForm::Execute(part); });
    menu.AddSeparator();
    add("CutMenu");
    add("CopyMenu(0)");
    menu.AddItem(actions["PasteMenu"]);
    add("DeleteMenu");
    menu.AddSeparator();
    add("AllViewMenu(0)", u"全体を表示(&W)"_s);
    // Both commands copy the hit, so they go to the place of the click wherever the pointer is by
    // then.
    if (const auto hit = touchedAt(pane, position)) {
        addOwn(u"ここに視線を移動(&V)"_s, [=] { lookAtPoint(hit->point); });
        if (hasRoomView(hit->part))
            addOwn(u"この部屋の中に入る(&I)"_s, [=] { enterRoom(*hit); });
    }
    menu.AddSeparator();
    if (!PRT_ALOC::Selected().empty())
        add("DeselectMenu", u"選択解除(&S)"_s);

    QObject::connect(&menu, &ContextMenu::Selected, [&](int, int number) { commands[size_t(number) - 1](); });
    menu.PopupAt(&window, window.panes().pane(pane)->mapToGlobal(position.toPoint()));
}

// The window is the context of the connection, which therefore ends when the window is destroyed.
const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::contextMenuAsked, &window,
                     [&window](int pane, QPointF position) { showPaneMenu(window, pane, position); });
});

} // namespace
