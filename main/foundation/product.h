#pragma once
#include <QString>

/// The program's name as the user reads it in titles and messages.
inline const QString ProductTitle = QStringLiteral("３Ｄドミバデザイナー");
