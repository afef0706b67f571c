#pragma once
// The kinds of shapes: what each begins as, and what its faces are called.

#include "engine/shapes.h"

namespace engine
{

struct KindRow {
    const char *name;                // of a new shape
    ShapeParameters parameters;      // of a new shape
    std::vector<const char *> faces; // as shown to the user; empty: as many as the mesh has
};
const KindRow &rowOf(ShapeKind kind);
/// Whether some measure of the surface stays in millimetres whatever size the shape gets: a sweep's path, a roof's
/// eaves.
inline bool dependsOnSize(ShapeKind kind) { return kind == ShapeKind::Sweep || kind == ShapeKind::Roof; }

/// Never a plug-in, whose result has the parameters of a polyhedron.
ShapeKind kindOf(const ShapeParameters &parameters);

} // namespace engine
