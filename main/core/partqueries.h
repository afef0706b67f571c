#pragma once
// Questions about the tree of parts that several areas ask.

#include "engine/scene.h"
#include "engine/views.h"

/// A copy, so the tree may be changed while going through it.
std::vector<int> childrenOf(int part);
/// A part that is drawn as the choice for roofs and ceilings says; the floor plan makes those so.
bool isHiddenLevel(int part);
/// What lies along the ray, also outside the chosen storey: the garden, a terrace, a balcony.
std::vector<PickHit> pickEverywhere(const Ray &ray, int pane = PanePerspective, std::optional<int> hiddenLevels = {});

/// Whether the test holds for the part or for one above it.
template <class Test> bool liesIn(int part, Test test)
{
    for (; part > 0; part = Qmi_GetParentPartsIndex(part))
        if (test(part))
            return true;
    return false;
}

/// A door, a window or another fixture of a wall. Its mark goes with it into every file; one without is known by its
/// name.
bool isFitting(int part);
void markAsFitting(int part);
/// As a ready room does.
bool hasWallsOfItsOwn(int part);
/// Built by the floor plan or a wizard.
bool isOfFloorPlan(int part);
/// What came from another design's floor plan is the user's own here, unless a wizard can still edit it.
void releaseFromFloorPlan(int part);
/// A wall, floor or roof of the floor plan, or the ceiling of a ready room.
bool isBuildingElement(int part);
