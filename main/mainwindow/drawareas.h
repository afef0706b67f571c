#pragma once
// The quality in which the four panes draw, as the settings ask for it.

struct DrawLibraryConfig {
    int library = 0;    // GraphicLibrary; 0: the pane has no draw area
    unsigned flags = 0; // as Qmi_InitDrawEx takes them
    bool operator==(const DrawLibraryConfig &) const = default;
};

/// What each pane has got. Who lends a pane to another window gives it back with Mai_InitDrawLibrary and this.
extern DrawLibraryConfig g_PaneDrawSetup[4];

DrawLibraryConfig Mai_LoadGraphicsSettings(int pane);
/// Lets the pane draw into its place in the main window. Negative when there is no such pane.
int Mai_InitDrawLibrary(int pane, const DrawLibraryConfig &config);
/// Both for all panes.
void Mai_InitDrawAreas();
