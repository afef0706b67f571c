#pragma once
// The fourteen kinds of the bottom palette, which one is shown, and the pages that the areas give them.
// An area registers its page in one line; the kind's tab and its steps in the navigation panel work from then on:
//
//     static const AreaPalettePage page(PaletteKind::Walk, makePage<WalkPalette>);
//
// The palette is about 120 pixels high. A page of a tool kind fills it, beside the kind's title. A page of a kind that
// shows a row of files is one line of controls in the box beside the row, which is about 170 pixels wide.

#include <QWidget>

class MainWindow;

/// The numbers are stored.
enum class PaletteKind {
    None = 0, // before the first one is shown
    Color = 1,
    Texture = 2,
    Parts = 3,
    Walk = 4,
    ExteriorCheck = 5,
    InteriorCheck = 6,
    ExteriorPack = 7,
    InteriorPack = 8,
    Light = 9,
    InteriorDiagnosis = 10,
    Sunlight = 11,
    LightPack = 12,
    SlantCheck = 13,
    Arrange = 14,
};

/// Made when its kind is first shown, and kept until the window goes.
class PalettePage : public QWidget
{
public:
    using QWidget::QWidget;
    /// `Pal_SelectPalette` is about to show the kind, or to show it again: walking begins here.
    virtual void start() {}
    /// The kind is shown now, or was asked for again: the page reads the scene and takes its main mode.
    virtual void enter() {}
    /// Another kind has taken its place, and `paletteType` tells which: whatever the page has begun ends.
    virtual void leave() {}
};

class AreaPalettePage
{
public:
    using Make = PalettePage *(*)(MainWindow &);
    /// A kind may have several pages, and a class may be the page of several kinds.
    AreaPalettePage(PaletteKind kind, Make make);
};

template <class Page> PalettePage *makePage(MainWindow &window) { return new Page(window); }

PaletteKind paletteType();
/// False for a tool kind whose page nobody has registered.
bool hasPalette(PaletteKind kind);

/// The way to open a kind. Nothing happens while a walk is recorded, nor for walking while its menu is off.
void Pal_SelectPalette(PaletteKind kind);
/// From any other kind back to the parts, textures or colours that were shown before.
void returnToLibraryPalette();

class PaletteEvents : public QObject
{
    Q_OBJECT
signals:
    /// The pages of the former kind have left, those of the new one are about to enter. Also when it is the same.
    void kindShown(PaletteKind former);
    /// Files of the library came, went or changed: the row is listed again.
    void libraryChanged();
};
PaletteEvents &paletteEvents();

// For the palette panel
QList<PalettePage *> palettePages(PaletteKind kind);
