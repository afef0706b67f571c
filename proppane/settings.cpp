#include "proppane/settings.h"

#include "platform/folders.h"
#include "platform/inifile.h"
#include "platform/settings.h"

using namespace Qt::StringLiterals;

namespace proppane
{

CProductSetting CProductSetting::read()
{
    CProductSetting setting;
    const IniFile file(dataFolder() + u"/ps.ini"_s);
    const QString section = u"AppInfo"_s;
    setting.PropPaneAutoClose = file.number(section, u"PropPaneAutoClose"_s) != 0;
    setting.PropPaneAutoCloseTime = file.number(section, u"PropPaneAutoCloseTime"_s, setting.PropPaneAutoCloseTime);
    setting.TempFolderName = file.text(section, u"TempFolderName"_s);

    Qmi_RegSetDefaultRoot(0);
    const RegKey environment = Qmi_RegOpenKey(u"Environment"_s), updater = Qmi_RegOpenKey(u"Updater"_s);
    Qmi_RegSetDefaultRoot(1);
    const auto isOn = [&](const QString &name) {
        int value = 0;
        return Qmi_RegGetValueLong(environment, name, value) && value != 0;
    };
    setting.Debug = isOn(u"Debug"_s);
    setting.IgnoreCursor = isOn(u"IgnoreCursor"_s);
    Qmi_RegGetValueString(updater, u"ProductType"_s, setting.ProductType);
    return setting;
}

} // namespace proppane
