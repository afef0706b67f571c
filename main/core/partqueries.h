#pragma once
// Questions about the tree of parts that several areas ask.

#include "engine/views.h"

/// A copy, so the tree may be changed while going through it.
std::vector<int> childrenOf(int part);
/// The floor plan's room that holds the nearest of the hits which lie in one.
std::optional<int> firstRoomOf(const std::vector<PickHit> &hits);
