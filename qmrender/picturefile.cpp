#include "qmrender/picturefile.h"

#include "platform/files.h"

#include <QBuffer>
#include <QFileInfo>

bool qmrender::savePicture(const QImage &picture, const QString &path)
{
    const QByteArray format = QFileInfo(path).suffix().toLower().toLatin1();
    QBuffer buffer;
    return picture.save(&buffer, format.constData(), format.startsWith("jp") ? 95 : -1) &&
           replaceFile(path, buffer.data()) == WriteResult::Done;
}
