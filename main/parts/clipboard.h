#pragma once
// Copying, pasting and deleting of an object that need not be selected; the edit menu shares buffers and places. What
// was copied outlasts its design.

#include "main/core/sceneobject.h"
#include "main/core/undoinfo.h"
#include "main/parts/wallopenings.h"

namespace Clipboard
{
/// Each paste lands a step beside the one before; with `inPlace` the first one keeps the source's position. False also
/// when the user would rather keep what he has cut from a former design.
bool copy(const SceneObject &source, bool link, bool inPlace);
/// What a copy takes along: what stands back to back with a wall, doors and windows, and what stands or hangs there.
std::vector<SceneObject> companyOf(const SceneObject &source);
/// Within the caller's step. What it gives does not exist when there was nothing to paste.
SceneObject pasteInto(int target);
/// Then: a wall or room gets copies of the doors and windows in it, and a door or window its openings.
void fitIn(const SceneObject &pasted, WallOpenings &wallsBefore);
/// Deletes as one step, with the doors and windows in its walls. Nothing stays selected.
void discard(const SceneObject &object, UndoType type, const QString &caption);
/// A sentence about what was cut and never pasted, for the question before the end; else empty.
QString whatWouldBeLost();
} // namespace Clipboard
