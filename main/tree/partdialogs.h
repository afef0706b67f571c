#pragma once
// The dialogs that describe one part. Each makes one step of undo; all but that of the sensors are modal.

namespace Atr_SetForm
{
/// Name, product number, price and remarks, and whether the parts list counts it.
void Mdl_AttrSetLoad(int part);
} // namespace Atr_SetForm

namespace Prt_OriginForm
{
/// Moves the content onto the part's origin. 1 after OK, 0 after cancel, -1 without a part. No menu opens it.
int Execute(int part);
} // namespace Prt_OriginForm

namespace Prt_OriginExForm
{
enum Mode { SelectedPart = 0, CurrentLevel = 1 };
/// Moves the origin while the part stays where it is.
void Execute(Mode mode);
} // namespace Prt_OriginExForm

namespace Tree
{
/// The parts whose motions start together with this one's.
void editRoute(int part);
void editLinkedFiles(int part);
/// Those of the current level.
void editSensors();
/// Which program opens linked files of which ending.
void editAssociations();
} // namespace Tree
