#pragma once
// Files that are never half written, and files that are found whatever the case of their letters.

#include <QByteArray>
#include <QString>

enum class WriteResult { Done, NoPermission, DiskFull, Failed };

/// Writes a new file beside the target, flushes it to disk and renames it over the old one, so that the
/// old file stays whole on every failure. Rights of an existing file are kept, a link is followed.
WriteResult replaceFile(const QString &path, const QByteArray &content);

/// The path of the existing file or folder that the name means; empty when there is none. Letter case does not
/// count, and a backslash parts names like a slash. Quick in large folders, too.
QString findFile(const QString &path);
