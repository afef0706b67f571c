#pragma once
// A drawing with its inserts and dimensions resolved: every entity that can be seen, where it is seen.

#include "HostUtil/cad/dxffile.h"

#include <functional>

namespace cad
{

struct PlacedEntity {
    const CDxfEntity &entity; // never an insert or a dimension
    const CMatrix &matrix;    // from its own coordinates to those of the drawing
    CVector thickness;        // in its own coordinates
    /// As CAD programs see them: what lies on layer "0" of a block takes the layer of the insert, and what has
    /// no colour that of its layer or insert.
    const QString &layer;
    quint8 color;
    bool onPaper;
};

/// What an insert with no rows or columns shows.
enum class EmptyGrid { Nothing, OneCopy };

/// A block is not shown inside itself. A few lines of a file can ask for more copies than any machine could
/// make, so the work for blocks is limited in proportion to the drawing's size; false when copies were left out.
bool forEachPlaced(const CDxfFile &drawing, const std::function<void(const PlacedEntity &)> &take,
                   EmptyGrid emptyGrid = EmptyGrid::Nothing);

/// Whether `forEachPlaced` would leave nothing out: quick to ask before gathering all of it in memory.
inline bool canBeResolved(const CDxfFile &drawing, EmptyGrid emptyGrid = EmptyGrid::Nothing)
{
    return forEachPlaced(drawing, [](const PlacedEntity &) {}, emptyGrid);
}

} // namespace cad
