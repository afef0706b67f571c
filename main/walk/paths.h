#pragma once
// The walk paths of the design, and the current one: the one that is played, and whose line the plan shows during a
// walk. A path is named by its number in the engine.

#include "engine/views.h"

class QWidget;

namespace Walk
{

/// With their names, in the order of their creation; "一周まわす" is among them, one that is being recorded is not.
std::vector<ViewName> paths();
QString pathName(int lead);
void setPathName(int lead, const QString &name);
/// "軌跡01" or the next one that is free, for a new path.
QString newPathName();
/// In seconds; 0 for a path of one key, and for none.
double pathTime(int lead);

/// -1 when the design has none.
int currentPath();
/// Makes it the current one; during a walk the camera goes to its beginning.
void SetPlayWalkIndex(int lead);

/// Whoever has made, changed or deleted paths calls one of the two: lists and menus follow, the camera stays. A path
/// that is gone gives way to the first one.
void ReplaceCombBox(int lead);
void RefreshCombBox();

/// Makes "一周まわす" anew round the scene as it is now, and gives its number.
int renewRoundPath();

} // namespace Walk

namespace Viw_RemoveForm
{
/// Shows the line of each path in the plan, and removes the one that the user takes.
void RemoveWalk(QWidget *owner);
} // namespace Viw_RemoveForm
