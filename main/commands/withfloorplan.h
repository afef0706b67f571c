#pragma once
// What the commands on documents leave to the floor-plan program. Its link sets these while there is one.

#include <QString>
#include <functional>

inline std::function<void(const QString &path)> g_OpenFloorPlanFile;
/// Brings the design's floor plan up to date, calls `save` and gives its `FileCode`.
inline std::function<int(const QString &path, const QString &comment, const std::function<int()> &save)>
    g_SaveWithFloorPlan;
