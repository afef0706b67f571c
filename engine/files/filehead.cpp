// What a file tells about itself without a scene being loaded. Needs no engine; safe on any thread.

#include "engine/files/modelfile.h"
#include "engine/pictures.h"
#include "platform/files.h"

#include <QFile>
#include <QImageReader>
#include <QtEndian>

using namespace engine;

namespace
{
struct Head {
    FileHead head;
    Blocks blocks, headerBlocks;
};

/// Reads the sections that are asked for. Nothing when the file is no sound model file.
std::optional<Head> readHead(const QString &path, bool withBlocks)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    try {
        const ContainerTable table(file, pictureLength(file), ModelContainer, knownSections());
        Head head;
        for (const SectionEntry &section : table.sections()) {
            const auto content = [&] { return unpackSection(section, table.stored(file, section)); };
            if (section.is("HEAD"))
                head.head = unpackHead(content());
            else if (withBlocks && section.is("HBLK"))
                head.headerBlocks = unpackBlocks(content());
            else if (withBlocks && section.is("TBLK"))
                head.blocks = unpackBlocks(content());
        }
        return head;
    } catch (const FileFault &) {
        return {};
    }
}

/// Whether the bytes behind the header of an uncompressed bitmap can hold its pixels.
bool measureBitmap(const QByteArray &head, qint64 fileSize, PictureSize &size)
{
    constexpr int Header = 34;
    if (head.size() < Header || qFromLittleEndian<quint32>(head.data() + 14) < 40 ||
        qFromLittleEndian<quint32>(head.data() + 30) != 0)
        return false;
    const qint64 start = qFromLittleEndian<quint32>(head.data() + 10);
    const qint64 width = qFromLittleEndian<qint32>(head.data() + 18);
    const qint64 height = std::abs(qint64(qFromLittleEndian<qint32>(head.data() + 22)));
    const int bits = qFromLittleEndian<quint16>(head.data() + 28);
    const qint64 line = (width * bits + 31) / 32 * 4;
    if (width > 0 && height > 0 && bits > 0 && bits <= 32 && start <= fileSize && line <= (fileSize - start) / height) {
        const qint64 told = leadingBitmap(head); // some programs write a length that is wrong
        size = {int(width), int(height), bits, told >= start + line * height && told <= fileSize ? told : fileSize};
    }
    return true;
}
} // namespace

int Qmi_GetBmpSize(const QString &path, PictureSize &size)
{
    size = {};
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return FileUnreadable;
    if (const QByteArray head = file.peek(64); head.startsWith("BM") && measureBitmap(head, file.size(), size))
        return size.length > 0 ? 0 : int(FileDamaged);
    QImageReader reader(&file);
    reader.setDecideFormatFromContent(true);
    QSize pixels = reader.size();
    if (pixels.isEmpty())
        return FileWrongKind;
    if (reader.transformation() & QImageIOHandler::TransformationRotate90)
        pixels.transpose();
    const QImage::Format format = reader.imageFormat();
    const bool indexed =
        reader.format() == "gif" || format == QImage::Format_Indexed8 || format == QImage::Format_Grayscale8;
    size = {pixels.width(), pixels.height(), indexed ? 8 : format == QImage::Format_ARGB32 ? 32 : 24, file.size()};
    return 0;
}

bool Qmi_GetFileComment(const QString &path, QString &comment)
{
    const std::optional<Head> file = readHead(path, false);
    comment = file ? file->head.comment : QString();
    return !comment.isEmpty();
}

bool Qmi_GetFileAttribute(const QString &path, QString &maker, AttributeText &text)
{
    const std::optional<Head> file = readHead(path, false);
    const AttributeData attribute = file ? file->head.attribute : AttributeData();
    maker = attribute.maker;
    text = attribute.text;
    return attribute.hasTexts || !maker.isEmpty();
}

int Qmi_GetPartsDefInfo(const QString &path, QByteArray &record)
{
    if (!readHead(path, false))
        return FileUnreadable;
    record = QByteArray(344, '\0');
    return 0;
}

std::optional<ExtendBlockFile> Qmi_OpenExtendBlock(const QString &path)
{
    std::optional<Head> head = readHead(path, true);
    if (!head)
        return {};
    ExtendBlockFile file;
    file.m_name = head->head.name;
    file.m_blocks = std::move(head->blocks);
    file.m_headerBlocks = std::move(head->headerBlocks);
    return file;
}

QString ExtendBlockFile::name() const { return m_name; }

int ExtendBlockFile::data(int part, int id, QByteArray &data)
{
    const Blocks &blocks = part == 0 ? m_blocks : m_headerBlocks;
    data = (part == 0 || part == -1) && blocks.contains(id) ? blocks.at(id) : QByteArray();
    return data.isEmpty() ? -1 : 0;
}

int Qmi_GetExtendBlockData(const QString &path, int part, int id, QByteArray &data)
{
    data.clear();
    std::optional<ExtendBlockFile> file = Qmi_OpenExtendBlock(path);
    return file ? file->data(part, id, data) : int(FileUnreadable);
}
