#pragma once
// Reads pictures in any format that this machine knows, told by their content and not by their ending. They stand
// upright as their camera noted, in the colours of a screen. For any thread.

#include <QImage>

/// Null when the bytes are no picture, are cut short, or would fill the memory. Within a size, a large picture needs
/// little of it, and a photograph is read much quicker; a smaller one stays as it is.
QImage decodePicture(const QByteArray &file, const QSize &within = {});
QImage readPicture(const QString &path);
QImage readPicture(const QString &path, const QSize &within);

struct PictureFacts {
    QSize size; // upright; empty when it is no picture
    int bits = 0;
};
/// Without reading the pixels.
PictureFacts pictureFacts(QIODevice &file);

/// By an ending such as "webp".
bool canReadPictures(QLatin1StringView ending);
/// Why a picture was not taken, in the user's words.
QString unreadablePicture(const QString &path);
