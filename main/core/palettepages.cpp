/*
 * Keeps which kind of palette is shown, and leads every change of it through one order of steps.
 * Static objects of the areas fill the list of registrations; a page is made from its entry when
 * the pages of its kind are first asked for. On a change the old pages leave, the new ones start,
 * kindShown goes out, and only then do the new ones enter. A page may ask for another kind on the
 * way, so the current kind is looked at again in between.
 */
#include "main/core/palettepages.h"

#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"

#include <QPointer>

using enum PaletteKind;

namespace
{

struct Registration {
    PaletteKind kind;
    AreaPalettePage::Make make;
    // Null until the page is made, and again once the window has deleted it, so the next window
    // gets a page of its own.
    QPointer<PalettePage> page;
};

// Made at the first call, because the static objects that register are set up in no fixed order
// across files.
std::vector<Registration> &registrations()
{
    static std::vector<Registration> all;
    return all;
}

PaletteKind current = None, lastOfLibrary = Parts;

bool isOneOf(PaletteKind kind, std::initializer_list<PaletteKind> kinds)
{
    return std::ranges::find(kinds, kind) != kinds.end();
}

/// The kind is another one before its pages hear of it, so a page that ends its mode finds no reason to switch again.
void leaveFor(PaletteKind kind)
{
    const PaletteKind former = std::exchange(current, kind);
    // From Texture to Walk to Light this stays Texture, as Walk is not in the list.
    if (isOneOf(former, {Color, Texture, Parts}))
        lastOfLibrary = former;
    g_LightPaletteShown = kind == Light;
    g_SunnyPaletteShown = kind == Sunlight;
    // Asked for again, a kind doesn't leave, but its pages start and enter once more.
    if (former != kind)
        for (PalettePage *page : palettePages(former))
            page->leave();
}

void show(PaletteKind kind)
{
    // Read before leaveFor overwrites it, since kindShown has to name the kind that was left.
    const PaletteKind former = current;
    if (!MainWindow::instance() || !hasPalette(kind))
        return;
    leaveFor(kind);
    for (PalettePage *page : palettePages(kind))
        page->start();
    if (current != kind) // a page has turned to another kind, which is shown already
        return;
    emit paletteEvents().kindShown(former);
    for (PalettePage *page : palettePages(kind))
        page->enter();
    RX_UICTL::UpdateMenus();
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&window, &QObject::destroyed, [] {
        // These outlive the window, and the next one must not begin with a kind whose pages are
        // gone.
        current = None;
        lastOfLibrary = Parts;
    });
});

} // namespace

AreaPalettePage::AreaPalettePage(PaletteKind kind, Make make) { registrations().push_back({kind, make, {}}); }

PaletteKind paletteType() { return current; }

bool hasPalette(PaletteKind kind)
{
    if (!isOneOf(kind, {Walk, Light, InteriorDiagnosis, Sunlight, Arrange}))
        return kind != None;
    return std::ranges::any_of(registrations(), [kind](const Registration &entry) { return entry.kind == kind; });
}

void Pal_SelectPalette(PaletteKind kind)
{
    MainWindow *window = MainWindow::instance();
    if (window && !g_WalkRecording && (kind != Walk || window->actions()["WalkThroughMenu"]->isEnabled()))
        show(kind);
}

void returnToLibraryPalette()
{
    if (!isOneOf(current, {Color, Texture, Parts}))
        Pal_SelectPalette(lastOfLibrary);
}

PaletteEvents &paletteEvents()
{
    static PaletteEvents events;
    return events;
}

QList<PalettePage *> palettePages(PaletteKind kind)
{
    QList<PalettePage *> pages;
    for (Registration &entry : registrations()) {
        if (entry.kind != kind)
            continue;
        if (!entry.page) {
            // Needs a main window; show makes sure of one before it comes here.
            entry.page = entry.make(*MainWindow::instance());
            entry.page->setParent(MainWindow::instance());
        }
        pages << entry.page;
    }
    return pages;
}
