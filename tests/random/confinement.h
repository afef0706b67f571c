#pragma once
// Whatever is clicked, nothing outside one folder may come to harm.

#include <QStringList>

/// From now on the process lives in `home` and has no screen, no desktop and no printer. The kernel (Landlock) lets it
/// write only there, read only the system's folders and `readable` besides, start no program and connect to no port.
/// Call it before the first thread begins. False where the kernel cannot do that.
bool confineTo(const QString &home, const QStringList &readable);
