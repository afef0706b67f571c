/*
 * Fills the settings from two sources: ps.ini in the data folder for the closing and the temporary
 * folder, and the machine-wide store for the rest.
 */
#include "proppane/settings.h"

#include "platform/folders.h"
#include "platform/inifile.h"
#include "platform/usersettings.h"

using namespace Qt::StringLiterals;

namespace proppane
{

CProductSetting CProductSetting::read()
{
    CProductSetting setting;
    const IniFile file(dataFolder() + u"/ps.ini"_s);
    const QString section = u"AppInfo"_s;
    setting.PropPaneAutoClose = file.number(section, u"PropPaneAutoClose"_s) != 0;
    // The struct's own default, 5000, is handed in as the fallback.
    setting.PropPaneAutoCloseTime = file.number(section, u"PropPaneAutoCloseTime"_s, setting.PropPaneAutoCloseTime);
    setting.TempFolderName = file.text(section, u"TempFolderName"_s);

    // A missing entry counts as 0 and leaves the switch off.
    setting.Debug = storedNumber("Environment", "Debug", Branch::Machine).value_or(0) != 0;
    setting.IgnoreCursor = storedNumber("Environment", "IgnoreCursor", Branch::Machine).value_or(0) != 0;
    setting.ProductType = storedText("Updater", "ProductType", Branch::Machine);
    return setting;
}

} // namespace proppane
