#pragma once
// The walk path once round the house at eye height, which every design has from the moment it is opened.

#include <QString>

inline const QString g_TurnAroundPathName = QStringLiteral("一周まわす");

namespace RX_UICTL
{
/// Its number; -1 when the scene has none.
int FindTurnAroundPath();
void DeleteTurnAroundPath();
/// A new one round the scene as it is now; gives its number. The camera stays where it is.
int BuildTurnAroundPath();
} // namespace RX_UICTL
