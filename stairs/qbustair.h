#pragma once
// The stair builder: turns the description of stairs into one part with a shape for each piece, in the scene
// of the calling thread's current engine. Stairs that cannot be built add nothing at all. Both functions
// always give 0.

#include "stairs/stairstores.h"

/// Builds the stairs object with this id.
int Qbi_BuildUpStairs(const PlanStore &store, int objectId);

/// Builds stairs from records; their plan is that of the options. The handle, which may be 0, names the
/// object that gives finishes and the parent; options stored with it go before the caller's.
int Qbi_GetPreviewStairs(int handle, const StairsRecord &record, const StairsOptions &options,
                         const PlanStore &store = {});
