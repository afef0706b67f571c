#pragma once
// The settings key "ExchangeInfo", through which the suite's menu program hands over a design to start with, and the
// switches of the wizard and plug-in menus.

#include <QString>
#include <optional>

namespace RX_REG
{
/// What this program is to start with: options, a blank, and a file or the number of a wizard. Empty when there is
/// nothing.
QString ReadStartupExchangeInfo();
/// Whether the design of `ReadStartupExchangeInfo` had changes that its own file lacks.
bool handedOverChanged();

/// A design that this program has given to another one, before it ended to make room for that.
struct WorkGiven {
    QString file;         ///< in a temporary folder
    QString origin;       ///< the user's own file, if any
    QString recoveryCopy; ///< the changes among the auto-saved copies, if there are any
};
std::optional<WorkGiven> workGiven();

/// At every orderly end: nothing is handed over any more. The user's choice "HideWorkMenu" stays.
void ClearExchangeInfo();
} // namespace RX_REG

namespace RX_MAIN
{
/// What follows the options of a start argument: a file, or the number of a wizard.
QString GetCommandFileName(const QString &argument);
} // namespace RX_MAIN

namespace RX_WIZ
{
struct MenuSwitches {
    bool WizardMenuShow, PluginMenuShow;
};
/// A menu is off where the user's settings say so, or the installation has nothing for it.
MenuSwitches InitWizardMenuSwitches();
} // namespace RX_WIZ
