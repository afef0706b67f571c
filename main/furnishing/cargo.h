#pragma once
// What the pointer carries into the panes: a part, a texture, a colour or a pack.

#include "main/core/palettepages.h"
#include "main/parts/placing.h"

#include <memory>

namespace Furnishing
{

/// Its end takes back whatever it shows.
class Cargo
{
public:
    virtual ~Cargo() = default;
    /// Shows what a drop there would do. False when it can never be dropped; the user has been told why.
    virtual bool hover(const PaneSpot &) { return true; }
    /// The pointer has left the panes: the design is exactly as it was.
    virtual void withdraw() {}
    /// One step of undo, or nothing.
    virtual void drop(const PaneSpot &spot) = 0;
};

std::unique_ptr<Cargo> partCargo(const QString &file);

struct Material {
    QString file;
    int color = -1; // the engine's index of a colour in use, which has no file
};
/// With `onSelection` it goes to what is selected, wherever it is dropped.
std::unique_ptr<Cargo> materialCargo(PaletteKind kind, const Material &material, bool onSelection = false);

/// `file` is the pack's picture.
std::unique_ptr<Cargo> packCargo(PaletteKind kind, const QString &file);
/// What a click on it does; false when it has to be dropped into a room.
bool applyPack(PaletteKind kind, const QString &file);

/// False while a dialog or another tool has the design in its hands.
bool mayFurnish();
/// In the status bar.
void tellUnreadable();

/// Parts, textures or colours; `None` for any other file.
PaletteKind paletteOfFile(const QString &file);

} // namespace Furnishing

namespace RX_MAIN
{
/// Whatever hangs on the pointer goes, and leaves nothing behind.
void CancelDragState();
} // namespace RX_MAIN
