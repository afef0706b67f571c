#pragma once
// Puts the palette's texture or colour on its targets, within the caller's step. False, with nothing changed, when the
// file cannot be read.

#include "main/furnishing/droptargets.h"

#include <span>

namespace Furnishing
{

/// As the palette's settings say now.
bool Mai_ApplyDroppedTexture(std::span<const DropInfo> targets, const QString &file);
/// In its real size and the way the old one ran, whatever the palette's settings say.
bool exchangeTexture(std::span<const DropInfo> targets, const QString &file);
/// Takes the textures off, which would hide it.
bool Mai_ApplyDroppedColor(std::span<const DropInfo> targets, const Material &color);

/// The face that is the target's room on a slab, cut out where that is not yet done; -1 when the slab isn't there.
int patchOf(const DropInfo &target);

/// The first texture of the design that shows this file; -1 none.
int textureInUse(const QString &file);

} // namespace Furnishing
