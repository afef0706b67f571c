#include <gsf/gsf.h> // before Qt, whose keywords are names in GLib's headers

#include "dialogs/floorplanfile.h"
#include "engine/pictures.h"
#include "platform/codepage.h"

#include <QFile>
#include <QMutex>
#include <QtEndian>
#include <memory>

namespace
{
template <class T> auto owned(T *object) { return std::unique_ptr<T, void (*)(void *)>(object, g_object_unref); }

/// The content of a stream that begins with its length, which is not believed further than the stream goes.
QByteArray readRecord(const QString &path, const char *storage, const char *name)
{
    static QMutex mutex; // libgsf promises nothing about threads
    const QMutexLocker lock(&mutex);
    const auto file = owned(gsf_input_stdio_new(QFile::encodeName(path).constData(), nullptr));
    const auto root = owned(file ? gsf_infile_msole_new(file.get(), nullptr) : nullptr);
    const auto stream =
        owned(root ? gsf_infile_child_by_vname(root.get(), "VudazaVezovu", storage, name, nullptr) : nullptr);
    guint8 head[4];
    if (!stream || !gsf_input_read(stream.get(), sizeof head, head))
        return {};
    const qint64 room = std::min(gsf_input_remaining(stream.get()), gsf_input_size(file.get()));
    QByteArray content(std::min<qint64>(qFromLittleEndian<quint32>(head), room), '\0');
    if (content.isEmpty() || !gsf_input_read(stream.get(), content.size(), reinterpret_cast<guint8 *>(content.data())))
        return {};
    return content;
}
} // namespace

QString ReadDiruvaComment(const QString &path)
{
    return fromStoredText(QByteArray(readRecord(path, "FILECOMMENT", "FileComment.1").constData()));
}

QImage ReadDiruvaThumbnail(const QString &path) { return decodePicture(readRecord(path, "THUMBNAIL", "Thumbnail.1")); }
