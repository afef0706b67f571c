#pragma once
#include <QString>

namespace RX_MAIN
{
/// Opens any file in the program that the user has set for its ending (settings key "RunObject"), else in the
/// desktop's own. Says so when no program can be started.
void OpenWithAssociatedApp(const QString &path);
} // namespace RX_MAIN

class QWidget;
/// A link may have come with a part from anywhere, so what could be a program is not started unasked.
void openLinkedFile(const QString &path, QWidget *owner);
