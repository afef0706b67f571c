#pragma once
// The interior check: the user clicks a room and names a member of the family, and the floor-plan program judges
// whether the room's textures suit that person's taste.

#include "main/core/floorplanprogram.h"

class QWidget;

/// In this mode a click on a room begins its check.
void SetInteriorDiagMode(bool on);

/// One for each textured face of the part, then of its children.
std::vector<PlacedTexture> texturesOf(int part);

namespace Diag_ICGuide
{
/// Tells what to click, unless the user has switched that off.
void Execute(QWidget *owner);
} // namespace Diag_ICGuide

namespace Diag_ICProfileSelect
{
/// The person's name; nothing when the user cancels.
std::optional<QString> Execute(QWidget *owner);
} // namespace Diag_ICProfileSelect

namespace Diag_ICResult
{
void Execute(QWidget *owner, const InteriorVerdict &verdict);
} // namespace Diag_ICResult
