#pragma once
// Parts that come in a left and a right form lie side by side as nameL and nameR.

#include <QString>

/// The file's name without its last ending.
QString PathTitle(const QString &path);

enum class LRKind { None = 0, Left = 1, Right = 2 };
LRKind GetLRKind(const QString &title);

/// The path that the other form would have; empty for a name that ends in neither L nor R.
QString twinPath(const QString &path);
/// The existing file of the other form, whatever the case of its letters. False and the path itself without one.
bool FindLRTwin(const QString &path, QString &twin);
