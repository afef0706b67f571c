// What a file tells about itself without a scene being loaded. Needs no engine; safe on any thread.

#include "engine/files/modelfile.h"
#include "engine/pictures.h"
#include "platform/bitmaphead.h"
#include "platform/files.h"
#include "platform/overwriting.h"

#include <QFile>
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
    QFile file(wholeVersionOf(path));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    // A fault in one section gives up the whole file, even when the others could be read.
    try {
        const ContainerTable table(file, pictureLength(file), ModelContainer, knownSections());
        Head head;
        for (const SectionEntry &section : table.sections()) {
            // Runs only in the branch that calls it, so sections that nobody asked for are neither
            // read nor unpacked.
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
} // namespace

// Answers 0 or a code; after a failure size is empty. Bitmaps are measured by their head, other
// pictures by pictureFacts.
int Qmi_GetBmpSize(const QString &path, PictureSize &size)
{
    size = {};
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return FileUnreadable;
    // Peeking leaves the position at the start, so that pictureFacts gets the file from its first
    // byte.
    const QByteArray start = file.peek(BitmapHead::Length);
    if (const auto bitmap = bitmapHead(start)) {
        if (!bitmap->fits(file.size()))
            return FileDamaged;
        // The length told by the bitmap counts only if it lies between the end of the pixels and
        // the end of the file. With a start of 54 and 100 lines of 300 bytes the pixels end at
        // 30054, so a told length of 0 is replaced by the size of the file.
        const qint64 told = leadingBitmap(start), end = bitmap->start + bitmap->line * bitmap->height;
        const bool wrong = told < end || told > file.size(); // some programs write such a length
        size = {int(bitmap->width), int(bitmap->height), bitmap->bits, wrong ? file.size() : told};
        return 0;
    }
    const PictureFacts facts = pictureFacts(file);
    if (facts.size.isEmpty())
        return FileWrongKind;
    size = {facts.size.width(), facts.size.height(), facts.bits, file.size()};
    return 0;
}

// False stands for an empty comment as well as for a file that can't be read.
bool Qmi_GetFileComment(const QString &path, QString &comment)
{
    const std::optional<Head> file = readHead(path, false);
    comment = file ? file->head.comment : QString();
    return !comment.isEmpty();
}

// For a file that can't be read, maker and text are set to those of an empty attribute.
bool Qmi_GetFileAttribute(const QString &path, QString &maker, AttributeText &text)
{
    const std::optional<Head> file = readHead(path, false);
    const AttributeData attribute = file ? file->head.attribute : AttributeData();
    maker = attribute.maker;
    text = attribute.text;
    return attribute.hasTexts || !maker.isEmpty();
}

// Reads the file just to learn whether it is sound. The record is 344 zero bytes for each sound
// file and stays untouched otherwise.
int Qmi_GetPartsDefInfo(const QString &path, QByteArray &record)
{
    if (!readHead(path, false))
        return FileUnreadable;
    record = QByteArray(344, '\0');
    return 0;
}

// Unpacks both block sections at once, so that data can answer later without the file.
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

// Part 0 reaches the blocks of TBLK and part -1 those of HBLK. Another part, an unknown id and an
// empty block all give empty data and -1.
int ExtendBlockFile::data(int part, int id, QByteArray &data)
{
    const Blocks &blocks = part == 0 ? m_blocks : m_headerBlocks;
    data = (part == 0 || part == -1) && blocks.contains(id) ? blocks.at(id) : QByteArray();
    return data.isEmpty() ? -1 : 0;
}

// Each call reads and unpacks the file anew. Whoever wants several blocks should open it once with
// Qmi_OpenExtendBlock.
int Qmi_GetExtendBlockData(const QString &path, int part, int id, QByteArray &data)
{
    data.clear();
    std::optional<ExtendBlockFile> file = Qmi_OpenExtendBlock(path);
    return file ? file->data(part, id, data) : int(FileUnreadable);
}
