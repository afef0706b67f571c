#pragma once
#include <QByteArray>
#include <QString>
#include <optional>

/// The whole file; empty when it can't be read.
QByteArray contentOf(const QString &path);
/// For who writes or deletes something on the ground of it: nothing unless all of the file could be read.
std::optional<QByteArray> wholeContentOf(const QString &path);
