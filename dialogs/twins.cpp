#include "dialogs/twins.h"

#include "platform/files.h"

#include <QFileInfo>

QString PathTitle(const QString &path) { return QFileInfo(path).completeBaseName(); }

LRKind GetLRKind(const QString &title)
{
    if (title.endsWith(u'L', Qt::CaseInsensitive))
        return LRKind::Left;
    return title.endsWith(u'R', Qt::CaseInsensitive) ? LRKind::Right : LRKind::None;
}

QString twinPath(const QString &path)
{
    const QString title = PathTitle(path);
    const LRKind kind = GetLRKind(title);
    if (kind == LRKind::None)
        return {};
    QString twin = path;
    twin[path.lastIndexOf(u'/') + title.size()] = kind == LRKind::Left ? u'R' : u'L';
    return twin;
}

bool FindLRTwin(const QString &path, QString &twin)
{
    const QString wanted = twinPath(path), found = wanted.isEmpty() ? QString() : findFile(wanted);
    twin = found.isEmpty() ? path : found;
    return !found.isEmpty();
}
