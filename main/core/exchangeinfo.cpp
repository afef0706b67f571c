#include "main/core/exchangeinfo.h"

#include "main/foundation/usersettings.h"
#include "platform/settings.h"

using namespace Qt::StringLiterals;

static constexpr const char *key = "ExchangeInfo";

QString RX_REG::ReadStartupExchangeInfo()
{
    for (const char *name : {"HideWorkMenu", "WizardEditMode", "3DEditFlg", "WizardID"})
        settingNumber(key, name, 0);
    return settingText(key, "3DFileName");
}

bool RX_REG::handedOverChanged() { return settingNumber(key, "3DEditFlg", 0) == 2; }

void RX_REG::ClearExchangeInfo()
{
    for (const char *name : {"3DFileName", "3DOption", "PreserveFileName", "WizardName", "WizardExeName",
                             "ScriptFileName", "ParamFileName", "WizardOption"})
        setSetting(key, name, QString());
    for (const char *name : {"WizardID", "TargetParts", "CurrentParts", "WizardEditMode", "3DEditFlg"})
        setSetting(key, name, 0);
}

static int installedCount(const QString &list, const QString &name)
{
    int count = 0;
    Qmi_RegSetDefaultRoot(0);
    Qmi_RegGetValueLong(Qmi_RegOpenKey(list), name, count);
    Qmi_RegSetDefaultRoot(1);
    return count;
}

static bool menuSwitch(const char *name, bool possible)
{
    if (!possible)
        setSetting("Environment", name, 0);
    return settingNumber("Environment", name, 1) != 0;
}

RX_WIZ::MenuSwitches RX_WIZ::InitWizardMenuSwitches()
{
    return {menuSwitch("WizardMenuShow", installedCount(u"WIZARD"_s, u"WizardNum"_s) >= 0),
            menuSwitch("PluginMenuShow", installedCount(u"PLUGIN"_s, u"PluginNum"_s) > 0)};
}
