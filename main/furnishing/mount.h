#pragma once
// What a part of the library is made for.

#include "main/parts/placing.h"

namespace Furnishing
{

/// `folder` is that of its file. Favourites and files from outside have no telling one. `foot` is how high its file
/// lets it hang; what hangs from a ceiling lies below 0.
Mount mountOf(const SceneObject &part, const QString &folder, double foot);
/// The `VisibleGroup` of such a part. Here, too, nothing is told by favourites and files from outside.
std::optional<int> visibleGroupOf(Mount mount, const QString &folder);
/// Its foot above the floor as the file tells from which the part has just come: that stands over the origin.
double footInFile(const SceneObject &part);
/// The same of what hangs on a wall in the design, like a cabinet or a shower; else 0.
double heightOnWall(const SceneObject &part);
/// Where such a part has been put on a wall in the plan, it hangs so high again.
void hangAt(double height, const SceneObject &part);

} // namespace Furnishing
