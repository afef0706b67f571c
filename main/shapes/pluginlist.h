#pragma once
// The shape plug-ins that are installed: programs of their own that make parts from parameters of their own.
// They stand below the settings key "PLUGIN", for all users or for this one.

#include "engine/session.h"

#include <optional>
#include <vector>

struct PluginEntry {
    WizardInfo info;      // the program as it is registered: a full path, or the name of a program of the suite
    bool upright = false; // it draws on the plane z = 0 what is meant to stand, as letters are
};

namespace Mdl_PluginForm
{
/// Those of the installation first. An entry of the user takes the place of one with the same id.
std::vector<PluginEntry> Mdl_LoadPluginInfo();
} // namespace Mdl_PluginForm

namespace RX_WIZ
{
/// Designs name the program that made a part as well, but only the one that is installed under its id is ever run.
std::optional<PluginEntry> GetPluginInfo(int id);
} // namespace RX_WIZ
