#pragma once
// Whether a design is still the one that the user had.

#include "engine/data/scenedata.h"

/// The kinds of values of which some are others, with the number of the first, for snapshots of one design. Locks, what
/// is hidden and the marks on walls in the way belong to no step of undo, and don't count.
QString difference(const SceneData &before, const SceneData &now);

/// After it was saved and opened again: the first thing that is another one, by its place in the tree; empty when there
/// is none. The numbers of parts, colours and textures may differ.
QString lostByReopening(const SceneData &before, const SceneData &now);

/// A part or shape whose place or size is no number; empty when there is none.
QString nowhere(const SceneData &scene);
