#pragma once
// Questions about the tree of parts that several areas ask.

#include "engine/views.h"

/// A copy, so the tree may be changed while going through it.
std::vector<int> childrenOf(int part);
/// A part that is drawn as the choice for roofs and ceilings says; the floor plan makes those so.
bool isHiddenLevel(int part);
/// The floor plan's room that holds the nearest of the hits which lie in one.
std::optional<int> firstRoomOf(const std::vector<PickHit> &hits);
