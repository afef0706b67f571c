#pragma once
// Pointers of the panes.

#include <QCursor>

/// A small cross with the picture of a command beside it, such as "view/orbit", to be seen on any ground.
QCursor paneCursor(const QString &picture);
