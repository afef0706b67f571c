/*
 * Joins a picture and a packed scene into one model file, finds the end of the picture again for
 * reading, and turns the outcome of replacing a file into a FileCode.
 */
#include "engine/files/modelfile.h"

#include "engine/pictures.h"
#include "platform/files.h"

namespace engine
{

QByteArray packModelFile(const SceneData &scene, int part, const QImage &picture, const QString &comment,
                         int saveOption)
{
    return packContainer(ModelContainer, packScene(scene, contentsOf(scene, part), comment, saveOption),
                         bitmapFile(picture));
}

qint64 pictureLength(QIODevice &device)
{
    // A bitmap keeps its number of bits in the bytes 28 and 29.
    constexpr int Header = 30; // with the number of bits
    const QByteArray start = device.seek(0) ? device.read(Header) : QByteArray();
    const qint64 length = leadingBitmap(start);
    // A picture said to be longer than the device is refused like a missing one.
    if (start.size() < Header || length == 0 || length > device.size())
        throw FileFault{FileWrongKind};
    return length;
}

SceneFile readModelFile(QIODevice &device) { return unpackScene(device, pictureLength(device)); }

int writeFile(const QString &path, const QByteArray &content)
{
    switch (replaceFile(path, content)) {
    case WriteResult::Done:
        return 0;
    case WriteResult::NoPermission:
        return FileNoPermission;
    case WriteResult::DiskFull:
        return FileDiskFull;
    case WriteResult::Failed:
        break;
    }
    return FileFailed;
}

} // namespace engine
