/*
 * Collects the registered plug-ins from two settings roots in turn and finds one by its id. The
 * list under a root gives the names of subkeys, and each subkey is read into one entry. Nothing is
 * cached: a lookup reads both roots again and, like the loader, leaves the default root at 1.
 */
#include "main/shapes/pluginlist.h"

#include "main/core/networkids.h"
#include "platform/settings.h"

#include <algorithm>

using namespace Qt::StringLiterals;

static PluginEntry readEntry(const RegKey &key)
{
    PluginEntry entry;
    int upright = 0;
    Qmi_RegGetValueLong(key, u"PluginID"_s, entry.info.id);
    Qmi_RegGetValueString(key, u"PluginName"_s, entry.info.name);
    Qmi_RegGetValueString(key, u"ExePath"_s, entry.info.program);
    Qmi_RegGetValueLong(key, u"Upright"_s, upright);
    // Any number but zero counts as upright.
    entry.upright = upright;
    return entry;
}

static auto withId(int id)
{
    return [id](const PluginEntry &entry) { return entry.info.id == id; };
}

std::vector<PluginEntry> Mdl_PluginForm::Mdl_LoadPluginInfo()
{
    std::vector<PluginEntry> plugins;
    for (const int root : {0, 1}) { // ends with the user's, as everyone expects
        Qmi_RegSetDefaultRoot(root);
        const RegKey list = Qmi_RegOpenKey(u"PLUGIN"_s);
        int count = 0;
        Qmi_RegGetValueLong(list, u"PluginNum"_s, count);
        QString name;
        // The stored count is only an upper limit; the loop also ends when the enumeration yields
        // no further name.
        for (int i = 0; i < count && Qmi_RegEnumKeyString(list, i, name); ++i) {
            const PluginEntry entry = readEntry(Qmi_RegOpenKey(u"PLUGIN\\"_s + name));
            if (entry.info.id < 1 || entry.info.id == FloorPlanWizard) // its parts would pass for a house
                continue;
            // An entry with a known id is replaced where it stands, so the order holds: ids 5 and
            // 7 under root 0 and 7 and 9 under root 1 give 5, 7, 9, with the second 7. The same
            // goes for a repeated id within one root.
            if (const auto known = std::ranges::find_if(plugins, withId(entry.info.id)); known != plugins.end())
                *known = entry;
            else
                plugins.push_back(entry);
        }
    }
    return plugins;
}

std::optional<PluginEntry> RX_WIZ::GetPluginInfo(int id)
{
    const std::vector<PluginEntry> plugins = Mdl_PluginForm::Mdl_LoadPluginInfo();
    const auto found = std::ranges::find_if(plugins, withId(id));
    return found != plugins.end() ? std::optional(*found) : std::nullopt;
}
