#pragma once
// The window in which a walk path, or the motion of a part, is edited on a scale of time. While it is open these only
// bring it to the front.

namespace ScheduleForm
{
/// For the motion of the selected part.
void ActionSet();
/// A path of two keys, both the present camera.
void createNewPath();
/// The path with this number in the engine; the first one where there is none such.
void editLinePath(int lead);
inline void editPath() { editLinePath(-1); }
/// By its place in the list of paths.
void editTargetPath(int position);
} // namespace ScheduleForm
