#pragma once
// Parts that can move, shown at rest in the middle of their motion: a door half open.

#include <QPointF>

namespace ActionViewForm
{
/// Lets the user choose the moment, as one step of undo. True when it was set or taken away.
bool Execute(int part);
} // namespace ActionViewForm

namespace ActionView
{
/// Shows the poses of the part, or with 0 of the whole scene, or the parts at rest.
void SwitchActionView(bool on, int part, bool alsoGlobal);
void SetActionViewEnabled(bool on);
/// Time 0 takes the pose away.
void ShowActionAtTime(int part, double seconds);
/// Makes all poses of the scene the real placements of their parts, for programs that know no motions.
void ApplyActionViewOffsets();
/// The nearest part under the pixel when it can move, else -1.
int PickActionParts(int pane, QPointF pixel);
} // namespace ActionView
