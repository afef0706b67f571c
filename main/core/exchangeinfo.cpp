#include "main/core/exchangeinfo.h"

#include "platform/usersettings.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

static constexpr const char *key = "ExchangeInfo";

QString RX_REG::ReadStartupExchangeInfo()
{
    for (const char *name : {"HideWorkMenu", "WizardEditMode", "3DEditFlg", "WizardID"})
        settingNumber(key, name, 0);
    const QString option = settingText(key, "3DOption"), file = settingText(key, "3DFileName");
    return option.isEmpty() ? file : option + u' ' + file;
}

QString RX_MAIN::GetCommandFileName(const QString &argument)
{
    // Paths begin like options, and may have blanks. Only they have further slashes or an ending.
    static const QRegularExpression options(u"^(\\s*[/-][^\\s/.]+(?=\\s|$))*"_s);
    return QString(argument).remove(options).trimmed();
}

bool RX_REG::handedOverChanged() { return settingNumber(key, "3DEditFlg", 0) == 2; }

std::optional<RX_REG::WorkGiven> RX_REG::workGiven()
{
    if (storedNumber(key, "WizardEditMode") != 1)
        return {};
    const QString document = storedText(key, "PreserveFileName");
    return WorkGiven{storedText(key, "3DFileName"), document.isEmpty() ? storedText(key, "RecoveryOrigin") : document,
                     storedText(key, "RecoveryFile")};
}

void RX_REG::ClearExchangeInfo()
{
    // What was never there only gets its default, which is no reason to write the file.
    const SettingsTogether together;
    for (const char *name : {"3DFileName", "3DOption", "PreserveFileName", "WizardName", "WizardExeName",
                             "ScriptFileName", "ParamFileName", "WizardOption", "RecoveryFile", "RecoveryOrigin"})
        if (!settingText(key, name).isEmpty())
            setSetting(key, name, QString());
    for (const char *name : {"WizardID", "TargetParts", "CurrentParts", "WizardEditMode", "3DEditFlg"})
        if (settingNumber(key, name, 0) != 0)
            setSetting(key, name, 0);
}

static bool menuSwitch(const char *name, bool possible)
{
    if (!possible)
        setSetting("Environment", name, 0);
    return settingNumber("Environment", name, 1) != 0;
}

RX_WIZ::MenuSwitches RX_WIZ::InitWizardMenuSwitches()
{
    return {menuSwitch("WizardMenuShow", storedNumber("WIZARD", "WizardNum", Branch::Machine).value_or(0) >= 0),
            menuSwitch("PluginMenuShow", storedNumber("PLUGIN", "PluginNum", Branch::Machine).value_or(0) > 0)};
}
