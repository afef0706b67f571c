#pragma once
// Files that are never half written, and files that are found whatever the case of their letters.

#include <QByteArray>
#include <QCollator>
#include <QList>
#include <QString>

enum class WriteResult { Done, NoPermission, DiskFull, Failed };

/// Writes a new file beside the target, flushes it to disk and puts it in the old one's place, so that there is a whole
/// file after every failure. An existing file keeps its owner, group, rights, access lists and tags; a link is
/// followed.
WriteResult replaceFile(const QString &path, const QByteArray &content);

/// Whether `replaceFile` could write there now; for work that takes long before it does. Leaves everything as it is.
WriteResult tryReplacing(const QString &path);

/// The path of the existing file or folder that the name means; empty when there is none. Letter case does not
/// count, and a backslash parts names like a slash. A renamed file is found by its former name, while no other has
/// that. Quick in large folders, too.
QString findFile(const QString &path);

/// The order in which people read names: A1, a2, a10.
QCollator naturalOrder();

/// The former and the present names of files in the folder, from its list with lines "former/present".
QList<std::pair<QString, QString>> renamedFiles(const QString &folder);
inline const QString RenamedList = QStringLiteral("renamed.txt");
