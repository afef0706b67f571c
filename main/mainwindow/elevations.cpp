// The names of the elevations: by the house's front or, for a house from the floor plan, by the compass.
#include "controls/pictures.h"
#include "engine/scene.h"
#include "main/foundation/events.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"

using namespace Qt::StringLiterals;

namespace
{

// In degrees. Kept even while no house is ready, when GetDirection answers 0 instead.
double north = 0;

/// Front, back, right and left, for each quarter in which north may lie.
constexpr DirectionType facing[4][4] = {
    {South, North, East, West},
    {East, West, North, South},
    {North, South, West, East},
    {West, East, South, North},
};
// The compass names in menu order, which must match the second row of names in elevation().
constexpr DirectionType compassEntries[4] = {East, West, South, North};

int quarterOfNorth()
{
    // The remainder lies between -180 and 180, so 270 becomes -90 and gives quarter 3. Exactly 45
    // and -45 still belong to quarter 0, 135 to quarter 1 and -135 to quarter 2.
    const double angle = std::remainder(GetDirection(), 360);
    return std::abs(angle) <= 45 ? 0 : angle > 45 && angle <= 135 ? 1 : angle < -45 && angle > -135 ? 3 : 2;
}

// The front pane gives 0 and 1, the side pane 2 and 3, odd for the other side. The columns of
// `facing` and the front/back menu entries use this order.
int numberOf(PaneSideView side) { return 2 * (side.pane == PaneSide) + side.otherSide; }

// The inverse of numberOf, which relies on PaneFront being 0 and PaneSide 1.
PaneSideView sideOfNumber(int number) { return {number / 2, number % 2 == 1}; }

struct Elevation {
    const char16_t *title, *picture, *viewpoint;
};

/// In the order of the menus. The viewpoints from the sides stand there left before right.
const Elevation &elevation(int entry)
{
    static constexpr Elevation names[2][4] = {
        {{u"正面図", u"s4frnt", u"正面から20°(&F)"},
         {u"背面図", u"s4back", u"背面から20°(&B)"},
         {u"右側面図", u"s4rght", u"左側から20°(&L)"},
         {u"左側面図", u"s4left", u"右側から20°(&R)"}},
        {{u"東立面図", u"s4east", u"東側から(&E)"},
         {u"西立面図", u"s4west", u"西側から(&W)"},
         {u"南立面図", u"s4sout", u"南側から(&S)"},
         {u"北立面図", u"s4nrth", u"北側から(&N)"}},
    };
    return names[g_DirectionMode == CompassNames][entry];
}

QString titleOf(PaneSideView side) { return QString::fromUtf16(elevation(entryOfElevation(side)).title); }

DirectionMode namingOfLevel()
{
    // Level 0 goes by the number of placement layers: more than one means compass names. Any other
    // level must be displayed and be wizard parts.
    const int level = EditSelection.CurrentParts;
    const bool house = level == 0 ? RX_UICTL::placementLayers().size() > 1
                                  : Qmi_GetPartsLayerDispSW(level) && RX_UICTL::IsWizardParts(level);
    return house ? CompassNames : FrontBackNames;
}

void nameMenus(Actions &actions)
{
    const QString top = paneTitle(PaneTop);
    actions.setCaption("SplitAMenu(0)", top + u"＋パース図(&D)"_s);
    for (int i = 0; i < 5; ++i) {
        // Step 0 is the plan and 1 to 4 are the elevations, but each menu numbers them from its
        // own start. The first elevation is ImageWriteMenu(2), PrintOrthoMenu(1), CopyClipboard(2)
        // and SplitAMenu(4).
        const QString title = i == 0 ? top : titleOf(elevationOfEntry(i - 1));
        const QString key = u"(&%1)"_s.arg(QChar(u"TEWSN"[i]));
        actions.setCaption({"ImageWriteMenu", i + 1}, title + key + u"..."_s);
        actions.setCaption({"PrintOrthoMenu", i}, title + key + u"..."_s);
        actions.setCaption({"CopyClipboard", i + 1}, title + key);
        actions.setCaption({"SplitAMenu", i + 3}, title + u"のみ"_s + key);
        for (const ActionName &output :
             {ActionName("ImageWriteMenu", i + 1), ActionName("PrintOrthoMenu", i), ActionName("CopyClipboard", i + 1)})
            actions.explain(output, u"［表示］の［画面分割・切替］で%1を表示すると選べます。"_s.arg(title));
    }
    for (int i = 0; i < 4; ++i) {
        // Gives 0, 1, 3 and 4, the numbers that connectLayouts connects and sideOfFourPanes
        // expects.
        const int entry = i + i / 2;
        actions.setCaption({"FixedViewMenu", i + 3}, QString::fromUtf16(elevation(i).viewpoint));
        actions.setCaption({"SplitBMenu", entry},
                           u"四面図%1に%2を表示(&%3)"_s.arg(i < 2 ? u"左下"_s : u"右下"_s,
                                                            titleOf(sideOfFourPanes(entry)), QChar(u"GHIJ"[i])));
    }
    actions.setCaption("CameraDragButton", top + u"ドラッグでカメラを移動"_s);
}

void showSideButtons(Actions &actions, int pane)
{
    for (int button = 0; button < 2; ++button) {
        const PaneSideView side = sideOfButton(pane, button);
        QAction *action = actions[{pane == PaneFront ? "FrontBackButton" : "LeftRightButton", button}];
        action->setChecked(side.otherSide == GetViewModeflg(pane));
        // The text serves as the mark of what the button shows, so the icon is loaded again only
        // when the elevation changes.
        if (const QString tip = titleOf(side) + u"を表示"_s; tip != action->text()) {
            action->setText(tip);
            action->setIcon(
                Pictures::icon(u"toolbar/"_s + QString::fromUtf16(elevation(entryOfElevation(side)).picture)));
        }
    }
}

int entryOfLayout()
{
    switch (g_SplitMode) {
    case LayoutTwo:
        return TwoPanesEntry;
    case LayoutFour:
        return FourPanesEntry;
    case LayoutPerspective:
        return PerspectiveEntry;
    case LayoutTop:
        return TopEntry;
    default:
        // With a single elevation the layout's value is also the number of its pane, so it can be
        // used to ask for the side.
        return ElevationEntries + entryOfElevation({g_SplitMode, GetViewModeflg(g_SplitMode)});
    }
}

} // namespace

double GetDirection() { return north != 0 && hasReadyHouse() ? north : 0; }

void SetDirection(double degrees)
{
    // The check comes first so that infinity or NaN never reaches `north`. NaN would also differ
    // from itself and so pass as a change each time.
    if (!std::isfinite(degrees) || std::exchange(north, degrees) == degrees)
        return;
    RX_UICTL::UpdateMenus();
    emit events().namingChanged();
    RX_MAIN::RedrawAllPanes();
}

// With north at 90 the quarter is 1, so the front pane shows East and its other side West.
DirectionType GetDirectionTypeFromDispView(PaneSideView side) { return facing[quarterOfNorth()][numberOf(side)]; }

PaneSideView GetDispViewFromDirectType(DirectionType direction)
{
    const auto &sides = facing[quarterOfNorth()];
    // Each row of `facing` holds all four directions, so the search finds one. With north at 90,
    // South is number 3, the other side of the side pane.
    return sideOfNumber(int(std::ranges::find(sides, direction) - sides));
}

// The inverse of entryOfElevation under the same naming. With compass names and north at 0, entry
// 0 is East, the usual side of the side pane.
PaneSideView elevationOfEntry(int entry)
{
    return g_DirectionMode == CompassNames ? GetDispViewFromDirectType(compassEntries[entry]) : sideOfNumber(entry);
}

int entryOfElevation(PaneSideView side)
{
    if (g_DirectionMode != CompassNames)
        return numberOf(side);
    return int(std::ranges::find(compassEntries, GetDirectionTypeFromDispView(side)) - compassEntries);
}

PaneSideView sideOfButton(int pane, int button)
{
    // Button 1 of the front pane is the other side, but in the side pane button 0 is, so that left
    // stands before right.
    if (g_DirectionMode == FrontBackNames)
        return {pane, (button == 1) == (pane == PaneFront)};
    const DirectionType usual = GetDirectionTypeFromDispView({pane, false});
    // Button 0 gets South or West, whichever the pane can show, and button 1 the opposite. If the
    // usual side is East, button 0 therefore takes the other side.
    return {pane, (usual == South || usual == West) == (button == 1)};
}

PaneSideView sideOfFourPanes(int entry)
{
    const int pane = entry < 2 ? PaneFront : PaneSide;
    // Halving and doubling finds the start of the pane's pair of entries, and entry % 3 picks
    // within it. With compass names and north at 0, entry 4 gives 0 + 1, which is West.
    return elevationOfEntry(entryOfElevation({pane, false}) / 2 * 2 + entry % 3);
}

QString paneTitle(int pane)
{
    if (pane == PanePerspective)
        return u"パース図"_s;
    if (pane == PaneTop)
        return g_DirectionMode == CompassNames ? u"平面図"_s : u"上面図"_s;
    return titleOf({pane, GetViewModeflg(pane)});
}

void ChangeViewMenuCaption(MainWindow &window)
{
    // Set first, because the titles, entries and buttons below all read g_DirectionMode.
    const DirectionMode former = std::exchange(g_DirectionMode, namingOfLevel());
    Actions &actions = window.actions();
    nameMenus(actions);
    showSideButtons(actions, PaneFront);
    showSideButtons(actions, PaneSide);
    actions.check({"SplitAMenu", entryOfLayout()});
    for (int pane = 0; pane < 4; ++pane)
        window.panes().setCaption(pane, paneTitle(pane));
    // Sent last, so that listeners find the menus and pane captions already renamed.
    if (former != g_DirectionMode)
        emit events().namingChanged();
}
