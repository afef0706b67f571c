/*
 * Appends a picture with a trailer to a data file and finds it again from the trailer at the very
 * end. Earlier pictures stay in the file as part of its data.
 */
#include "HostUtil/pngthumb.h"

#include "engine/packed.h"
#include "platform/files.h"

#include <QFile>

constexpr int TrailerLength = 12;

bool HUTIL_SetPNGThumbImage(const QString &dataFile, const QString &pngFile, int value)
{
    QFile picture(pngFile), data(dataFile);
    if (!picture.open(QFile::ReadOnly) || (data.exists() && !data.open(QFile::ReadOnly)))
        return false;
    const QByteArray png = picture.readAll(), own = data.isOpen() ? data.readAll() : QByteArray();
    // Catches a read that broke off, before the data file is replaced.
    if (png.isEmpty() || png.size() != picture.size() || own.size() != data.size())
        return false;
    PackedWriter trailer;
    trailer.int32(value);
    // A picture of 1000 bytes gives 1012: the reader goes back 1012 bytes from the end and takes
    // the first 1000.
    trailer.int32(int(png.size()) + TrailerLength);
    return replaceFile(dataFile, own + png + trailer.bytes + QByteArray("PNG", 4)) == WriteResult::Done;
}

int HUTIL_GetPNGThumbImage(const QString &dataFile, const QString &pngFile, int &value)
{
    QFile data(dataFile);
    if (!data.open(QFile::ReadOnly))
        return -1;
    if (data.size() < TrailerLength || !data.seek(data.size() - TrailerLength))
        return 0;
    const QByteArray trailer = data.read(TrailerLength);
    if (trailer.mid(8, 3) != "PNG")
        return 0;
    const qint64 length = qFromLittleEndian<qint32>(trailer.data() + 4);
    // The lower bound also turns away negative lengths, the upper one a start before the file's
    // beginning.
    if (length < TrailerLength || length > data.size() || !data.seek(data.size() - length))
        return 0;
    const QByteArray png = data.read(length - TrailerLength);
    // Set before the write, so it changes even if the picture can't be written.
    value = qFromLittleEndian<qint32>(trailer.data());
    return png.size() == length - TrailerLength && replaceFile(pngFile, png) == WriteResult::Done;
}
