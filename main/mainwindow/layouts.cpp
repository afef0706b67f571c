/*
 * Switches the layout of the panes, the side an elevation shows and the grid, and carries these
 * choices over from one run to the next. A menu entry goes through SplitAMenu_CB, which for an
 * elevation first turns the pane to the right side; SplitMenu_Click then sets the layout and
 * enters the current mode again. A layout may be lent for a while, and storeLayout then writes the
 * user's own instead of the one shown. restoreLayout starts with nothing lent.
 */
#include "main/mainwindow/layouts.h"

#include "main/core/changes.h"
#include "main/core/lent.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/settings.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/mainwindow/toolbars.h"
#include "main/uistate/uictl.h"

#include <QScreen>

using namespace Qt::StringLiterals;

namespace
{

constexpr const char *key = "Environment";

Lent<SplitLayoutId> lent;

void showSide(PaneSideView side)
{
    ChangeViewModeFlg(side.pane, side.otherSide);
    RX_UICTL::UpdateMenus();
}

void switchGrid(int bits, bool on)
{
    // Only the given bits change, so showing or hiding the grid leaves snapping as it was. The
    // setting stores the whole mode, read back from the engine.
    Qmi_SetGridMode(on ? Qmi_GetGridMode() | bits : Qmi_GetGridMode() & ~bits);
    setSetting(key, "GridMode", Qmi_GetGridMode());
    RX_MAIN::RedrawAllPanes();
}

void resetAll(MainWindow &window)
{
    Actions &actions = window.actions();
    SplitAMenu_CB(TwoPanesEntry);
    window.panes().centerLines();
    if (!g_NaviShown)
        actions.run("NaviPaletteMenu");
    {
        // The guard covers only this block, so the commands run below it are outside its reach.
        const NoChange bookkeeping;
        for (const DrawOption simulated : {ColourVision, Cataract})
            Qmi_SetDrawOption(simulated, 0);
    }
    actions.run({"PartsDispModeSelect", HiddenLevelsDrawn});
    actions.run({"WallDispModeSubMenu", WallsShown});
    // Running one of these toggles it, so those already on are skipped; otherwise the reset would
    // switch them off.
    for (const char *name : {"ShadingModeMenu", "GridModeMenu", "PaletteShowMenu"})
        if (!actions[name]->isChecked())
            actions.run(name);
    RX_UICTL::ChangeMode(g_MainMode);
}

} // namespace

// Sets the flag, tells the engine and redraws, but leaves the menus alone. Callers update them, as
// showSide does.
void ChangeViewModeFlg(int pane, bool otherSide)
{
    if (pane != PaneFront && pane != PaneSide)
        return;
    (pane == PaneFront ? g_FrontOrBack : g_RightOrLeft) = otherSide;
    Qmi_SetOtherSideViewFlag(pane, otherSide);
    RX_MAIN::RedrawPane(pane);
}

bool GetViewModeflg(int pane) { return pane == PaneFront ? g_FrontOrBack : pane == PaneSide && g_RightOrLeft; }

void SplitMenu_Click(SplitLayoutId layout)
{
    MainWindow::instance()->panes().setLayout(layout);
    RX_UICTL::ChangeMode(g_MainMode);
}

void lendLayout(SplitLayoutId layout)
{
    // Called even if the layout stays the same, so that the loan is known. It must come before the
    // switch, while g_SplitMode is still the former layout.
    lent.lend(g_SplitMode, layout);
    if (layout != g_SplitMode)
        SplitMenu_Click(layout);
}

void returnLayout()
{
    // The switch is left out when the user's own layout is already showing.
    if (const SplitLayoutId own = lent.takeBack(g_SplitMode); own != g_SplitMode)
        SplitMenu_Click(own);
}

void SplitAMenu_CB(int entry)
{
    static constexpr struct {
        const char *guide, *compassGuide;
        SplitLayoutId layout = LayoutFront;
    } entries[] = {
        {"TwoSideView", "TwoSideView", LayoutTwo},
        {"AllView", "AllView", LayoutFour},
        {"PersView", "PersView", LayoutPerspective},
        {"TopView", "TopView2", LayoutTop},
        {"FrontView", "EastView"},
        {"BackView", "WestView"},
        {"RightSideView", "SouthView"},
        {"LeftSideView", "NorthView"},
    };
    // The entry must be 0 to 7, as it indexes the table unchecked. For the elevations the layout
    // found here is only a placeholder, replaced below.
    SplitLayoutId layout = entries[entry].layout;
    if (entry >= ElevationEntries) {
        // With front and back names, entry 6 is elevation 2, the usual side of the side pane, and
        // that pane's number becomes the layout.
        const PaneSideView side = elevationOfEntry(entry - ElevationEntries);
        ChangeViewModeFlg(side.pane, side.otherSide);
        layout = SplitLayoutId(side.pane);
    }
    if (layout != LayoutTwo && layout != LayoutFour && layout != LayoutTop)
        emit events().cancelViewInputModes(); // they need the top view
    SplitMenu_Click(layout);
    RX_MAIN::ShowCommandGuide(g_DirectionMode == CompassNames ? entries[entry].compassGuide : entries[entry].guide);
}

bool ReSizeDrawArea()
{
    constexpr QSize unit(100, 63);
    MainWindow &window = *MainWindow::instance();
    PaneArea &area = window.panes();
    const bool sizable = !window.isMaximized() && !window.isMinimized();
    // A maximized or minimized window can't be resized here, so the four panes are shown, where
    // moving the lines is enough.
    if (!sizable && g_SplitMode != LayoutFour)
        SplitAMenu_CB(FourPanesEntry);

    const auto units = [&](QSize size) { return QSize(size.width() / unit.width(), size.height() / unit.height()); };
    const QSize around = window.size() - area.size();
    const QSize least = units(window.minimumSize() - around);
    const bool wholeHeight = g_SplitMode == LayoutPerspective || g_SplitMode == LayoutTwo;
    const QSize present = area.pane(PanePerspective)->size();
    // Counts the whole units of 100 x 63 that fit both ways, but not below a minimum. In the
    // four-pane layout 450 x 300 gives 4, and the pane then grows to 500 x 315 if the screen has
    // room, or else shrinks to 400 x 252.
    int count = std::max(wholeHeight ? std::max(least.width(), least.height()) : 4,
                         std::min(units(present).width(), units(present).height()));
    // A pane that is exactly on a step isn't enlarged; the result tells the caller that nothing
    // changed.
    if (present == unit * count)
        return false;
    const QSize room = window.screen()->availableSize() - (window.frameSize() - area.size());
    if (unit.width() * (count + 1) < room.width() && unit.height() * (count + 1) < room.height())
        ++count;

    const QSize target = unit * count;
    const bool wideEnough = area.width() >= target.width();
    // If the area is large enough, moving the lines will do and the window keeps its size.
    if (g_SplitMode == LayoutFour && (!sizable || (wideEnough && area.height() >= target.height()))) {
        area.setPerspectiveSize(target);
    } else if (g_SplitMode == LayoutTwo && wideEnough) {
        // Two panes keep the window's width. Only the height is fitted, before the line is set.
        window.resize(window.width(), around.height() + target.height());
        area.setPerspectiveSize(target);
    } else {
        // Neither way fits, so the perspective gets the whole area and the window is sized around
        // it.
        if (g_SplitMode == LayoutFour || g_SplitMode == LayoutTwo)
            SplitAMenu_CB(PerspectiveEntry);
        window.resize(around + target);
    }
    // Read again, since the pane may not have got exactly the size asked for.
    if (const QSize size = area.pane(PanePerspective)->size(); area.isShown(PanePerspective))
        RX_UICTL::ShowStatusMessage(
            u"パース図のサイズを変更しました w,h=(%1,%2)"_s.arg(size.width()).arg(size.height()));
    return true;
}

void connectLayouts(MainWindow &window)
{
    Actions &actions = window.actions();
    actions.onEach("SplitAMenu", SplitAMenu_CB);
    // The same numbers as in nameMenus; 2 isn't used. The side is set before the layout, so the
    // four panes appear with the chosen elevation.
    for (const int entry : {0, 1, 3, 4})
        actions.on({"SplitBMenu", entry}, [entry] {
            showSide(sideOfFourPanes(entry));
            SplitAMenu_CB(FourPanesEntry);
        });
    actions.onEach("FrontBackButton", [](int button) { showSide(sideOfButton(PaneFront, button)); });
    actions.onEach("LeftRightButton", [](int button) { showSide(sideOfButton(PaneSide, button)); });
    // The grid on the ground of the perspective has no entry that the user sees, so it goes with the other.
    actions.onCheck("GridModeMenu", [](bool shown) { switchGrid(GridShown | GuideGridShown, shown); });
    actions.onCheck("GuideGridModeMenu", [](bool shown) { switchGrid(GuideGridShown, shown); });
    actions.onCheck("AlignToGridMenu", [](bool on) { switchGrid(GridSnaps, on); });
    actions.on("ResetSplitMenu", [&window] { window.panes().centerLines(); });
    actions.on("ResetAllMenu", [&window] { resetAll(window); });
    // A new scene starts with north at 0, so no direction is left over from the one before.
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] { SetDirection(0); });
}

void restoreLayout(MainWindow &window)
{
    lent = {};
    const int layout = settingNumber(key, "SplitMode", LayoutTwo);
    // A missing setting doesn't equal 1 and so means the usual side.
    g_FrontOrBack = storedNumber(key, "FrontOrBack") == 1;
    g_RightOrLeft = storedNumber(key, "RightOrLeft") == 1;
    // A stored number outside the known layouts falls back to two panes.
    window.panes().setLayout(layout >= 0 && layout <= LayoutTwo ? SplitLayoutId(layout) : LayoutTwo);
    // A line that was left at the very edge would hide a pane from a user who has forgotten about it.
    const auto line = [](std::optional<int> percent) { return percent >= 3 && percent <= 97 ? *percent : 50; };
    // A missing percentage, or one outside 3 to 97, becomes 50: 2 moves the line to the middle,
    // while 3 is kept.
    const QPoint lines(line(storedNumber(key, "SplitCrossX")), line(storedNumber(key, "SplitCrossY")));
    window.panes().setLinesInPercent(lines);
}

void fixPerspectiveSize(MainWindow &window)
{
    const QSize size(storedNumber(key, "FixPersWidth").value_or(0), storedNumber(key, "FixPersHeight").value_or(0));
    const QSize room = window.panes().roomForPerspective();
    // A missing width or height is 0 and makes the size empty. Bounding it to the room leaves it
    // unchanged only if it fits both ways.
    if (Settings::FixPersSize.value() == 1 && !size.isEmpty() && size.boundedTo(room) == size)
        window.panes().setPerspectiveSize(size);
}

void storeLayout(MainWindow &window)
{
    // Rounding alone must not make the lines creep from run to run.
    const auto storeLine = [](const char *name, int percent) {
        // With 40 stored, 41 isn't written but 42 is.
        if (const auto former = storedNumber(key, name); !former || std::abs(*former - percent) > 1)
            setSetting(key, name, percent);
    };
    PaneArea &area = window.panes();
    storeLine("SplitCrossX", area.linesInPercent().x());
    storeLine("SplitCrossY", area.linesInPercent().y());
    setSetting(key, "SplitMode", lent.own(g_SplitMode));
    setSetting(key, "FrontOrBack", g_FrontOrBack);
    setSetting(key, "RightOrLeft", g_RightOrLeft);
    // While the perspective is hidden, the size of the whole area is stored in its place.
    const QSize perspective = area.isShown(PanePerspective) ? area.pane(PanePerspective)->size() : area.size();
    setSetting(key, "PerseWidth", perspective.width());
    setSetting(key, "PerseHeight", perspective.height());
}
