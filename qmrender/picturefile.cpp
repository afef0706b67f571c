/*
 * Encodes the picture in memory first and passes the bytes on only when that worked, so a failed
 * encoding never touches a former file.
 */
#include "qmrender/picturefile.h"

#include "platform/files.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageWriter>

static QByteArray formatOf(const QString &path) { return QFileInfo(path).suffix().toLower().toLatin1(); }

bool qmrender::canSavePicture(const QString &path)
{
    return QImageWriter::supportedImageFormats().contains(formatOf(path)) && tryReplacing(path) == WriteResult::Done;
}

QByteArray qmrender::packPicture(const QImage &picture, const QString &path)
{
    const QByteArray format = formatOf(path);
    QBuffer buffer;
    // "jpg", "jpeg" and other endings in "jp" get quality 95; -1 leaves the quality to Qt.
    return picture.save(&buffer, format.constData(), format.startsWith("jp") ? 95 : -1) ? buffer.data() : QByteArray();
}

bool qmrender::savePicture(const QImage &picture, const QString &path)
{
    const QByteArray content = packPicture(picture, path);
    return !content.isEmpty() && replaceFile(path, content) == WriteResult::Done;
}
