#pragma once
// The faces of a shape, counted and named alike whatever its present parameters leave out.

#include "engine/data/scenedata.h"

namespace engine
{

/// At least 1.
int faceCount(const ShapeBody &body);
/// The Japanese name shown to the user; empty for a number that the shape does not have.
QString faceName(const ShapeBody &body, int face);

} // namespace engine
