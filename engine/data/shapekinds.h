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
/// Never a plug-in, whose result has the parameters of a polyhedron.
ShapeKind kindOf(const ShapeParameters &parameters);

} // namespace engine
