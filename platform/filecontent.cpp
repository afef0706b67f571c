#include "platform/filecontent.h"

#include <QFile>

QByteArray contentOf(const QString &path)
{
    QFile file(path);
    return !path.isEmpty() && file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}
