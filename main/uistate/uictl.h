#pragma once
// What menus, toolbars, floor tabs and status bar show, brought into step with the state of the program.

#include "main/foundation/modes.h"

#include <QString>

namespace RX_UICTL {
/// The one way to another main mode. With the present mode it only brings the menus up to date.
void ChangeMode(MainMode mode);
void ShowStatusMessage(const QString &text);
} // namespace RX_UICTL
