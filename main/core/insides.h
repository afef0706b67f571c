#pragma once
// In which room, storey or house is a thing? It comes and goes with that one and with no other, whatever else it
// touches: a lamp below the floor of a storey is in the room below, a picture in the room on whose side of the wall it
// hangs. Nothing is stored for it: the tree of parts only tells whose tab was chosen when a thing was put there.

#include "main/core/holding.h"

/// The innermost part that has an inside in which the thing is; 0 for what is in none, as in the garden or
/// between walls that were drawn one by one.
int pieceAround(const SceneObject &thing);
int pieceAround(const SceneObject &thing, const Hold &hold);

/// What lies in the part of a storey, but was put into the garden or another storey from its tab.
std::vector<SceneObject> strangersIn(int storey);
