#pragma once
// Small things that travel inside a design: the view and the height limits that the floor plan hands over with a part,
// the sunlight settings, the background picture. A damaged block counts as absent.

#include "engine/views.h"

#include <optional>

/// In the coordinates of the whole scene.
std::optional<View> GetPartsView(int part);
void SetPartsView(int part, const View &view);

/// Builds the planes of the height limits, whose script the source part holds, below the target.
/// False without a script, or when it is refused.
bool LoadExtendShasenScript(int source, int target);

struct SunnyInfo {
    int location = 1; // counted from 1
    int season = 0;
    int seconds = 0; // since midnight
    bool operator==(const SunnyInfo &) const = default;
};
std::optional<SunnyInfo> GetExtendSunnyInfo();
bool SetExtendSunnyInfo(const SunnyInfo &info);

/// Keeps the file in the design. False, and no change, when it can't be read.
bool SetExtendBackImage(const QString &path);
/// Writes the kept picture into the folder under its own name and gives its path; empty when there is none or it
/// can't be written. Whatever the stored name says, the file lies in that folder.
QString GetExtendBackImage(const QString &folder);
void ClearExtendBackImage(int part = 0);
