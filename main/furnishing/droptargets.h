#pragma once
// What a texture or a colour that is dropped at a place of a pane goes onto.

#include "engine/views.h"
#include "main/core/undoinfo.h"
#include "main/furnishing/cargo.h"
#include "main/materials/dressing.h"

#include <QPolygonF>

namespace Furnishing
{

/// A part with all below it, or one of its own shapes, or one face of that.
struct DropInfo {
    int part = -1, shape = -1, face = -1;
    double from = 0, to = 1; // of a wall's length: in the next room it wears something else
    QPolygonF room{};        // likewise of a slab's top (`face` 0) or underside (1), in the plan of the part
    bool operator==(const DropInfo &) const = default;
    MaterialTarget material() const;
};

struct DropTargets {
    std::vector<DropInfo> targets;  // none: nothing is there
    UndoType range = QME_UNDO_NONE; // the kind of step, where they are the walls of a room or a storey
};

/// The surface that a material is meant for: the one that is seen, unless the step of work is about another there.
std::optional<PickHit> SelectObjectAt(const PaneSpot &spot);

/// `level` is a `DropSettings::Target`. The step of work may widen it to a room, a storey or a roof.
DropTargets Mai_PickDropTarget(const PaneSpot &spot, int level, bool texture);

/// The surface that was hit, as far as it is one for who papers or paints it: the first of these is there. All others
/// lie beside it.
std::vector<DropInfo> surfaceAt(const PickHit &hit, bool texture);

DropTargets selectedTargets();

/// Doors and windows bring pieces of wall along, which are papered with their room.
void addFittings(DropTargets &found, const PaneSpot &spot);

} // namespace Furnishing
