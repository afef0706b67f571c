#pragma once
// Stairs described in an ini file, whose keys are named like the fields of the records (docs/stairs.md).

#include "platform/inifile.h"
#include "stairs/stairstores.h"

/// Adds the described stairs to the plan, on a floor of their own, and their colours and textures to the
/// scene. Pictures are looked for in `folder`. The id of the stairs, or nothing and the fault in the user's
/// language.
std::optional<int> addDescribedStairs(const IniFile &description, const QString &folder, PlanStore &store,
                                      QString &fault);
