#pragma once
// Which panes the window shows, from which side the elevations look, and what they are called.

#include "main/foundation/state.h"

class MainWindow;

void SplitMenu_Click(SplitLayoutId layout);
/// A step of work shows other panes for its own time. Afterwards the user has his own again, or what he has chosen
/// since.
void lendLayout(SplitLayoutId layout);
void returnLayout();
enum LayoutEntry { TwoPanesEntry = 0, FourPanesEntry = 1, PerspectiveEntry = 2, TopEntry = 3, ElevationEntries = 4 };
/// As the entry of the layout menu with this number does it.
void SplitAMenu_CB(int entry);

/// Gives the perspective pane a multiple of 100 × 63 pixels, the proportions of thumbnails. False when it had one.
bool ReSizeDrawArea();

/// The side that an elevation pane shows: the other side of pane 0 is the back, that of pane 1 the left.
struct PaneSideView {
    int pane = PaneFront;
    bool otherSide = false;
    bool operator==(const PaneSideView &) const = default;
};
void ChangeViewModeFlg(int pane, bool otherSide);
bool GetViewModeflg(int pane);

/// North on the site, in degrees. A scene without a floor plan has 0.
double GetDirection();
void SetDirection(double degrees);

enum DirectionType { East = 0, West = 1, North = 2, South = 3 };
DirectionType GetDirectionTypeFromDispView(PaneSideView side);
PaneSideView GetDispViewFromDirectType(DirectionType direction);

/// Menus for saving, printing and copying list the elevations as front, back, right, left, or by the compass as
/// east, west, south, north. These go between a place in that list (0 to 3) and the pane that shows it.
PaneSideView elevationOfEntry(int entry);
int entryOfElevation(PaneSideView side);

/// "パース図", "平面図", "南立面図" …
QString paneTitle(int pane);

// For the main window
void connectLayouts(MainWindow &window);
/// Names, marks and side buttons follow the layout and the current level.
void ChangeViewMenuCaption(MainWindow &window);
/// The first button of an elevation pane is its front or left side; by the compass, its south or west side.
PaneSideView sideOfButton(int pane, int button);
/// The entries for the lower panes of the four: 0 and 1 for the left one, 3 and 4 for the right one.
PaneSideView sideOfFourPanes(int entry);
void restoreLayout(MainWindow &window);
void fixPerspectiveSize(MainWindow &window);
void storeLayout(MainWindow &window);
