/*
 * Reads LHA and ZIP archives through libarchive; writes ZIP through it too, but LHA by hand.
 * Reader steps over the plain files for the check, the unpacking and the copying of old ZIP
 * entries. Its next() gives false both at the end and after a failure, so whoever needs the whole
 * archive must ask isSound() after the loop. The writers build the archive in memory and hand it
 * to replaceFile last; unpacking gathers the files in a temporary folder and moves them once all
 * have been read.
 */
#include "companions/archives.h"

#include "companions/lhapacking.h"
#include "platform/codepage.h"
#include "platform/filecontent.h"
#include "platform/files.h"
#include "platform/http.h"

#include <QDataStream>
#include <QDateTime>
#include <QDir>
#include <QScopeGuard>
#include <QSet>
#include <QStringDecoder>
#include <QTemporaryDir>
#include <archive.h>
#include <archive_entry.h>
#include <clocale>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace
{
// Limits for one Reader: 268,435,456 unpacked bytes over all entries together, and 10,000 headers,
// counting those that next() passes over.
constexpr qint64 MostBytes = 256 << 20;
constexpr int MostEntries = 10000;

/// libarchive gives names in the thread's locale, and gives up on those that the locale lacks.
class Utf8Locale
{
public:
    Utf8Locale() : m_locale(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr)), m_former(uselocale(m_locale)) {}
    ~Utf8Locale()
    {
        // Back to the former locale first: one that is in use must not be freed.
        uselocale(m_former);
        if (m_locale)
            freelocale(m_locale);
    }

private:
    locale_t m_locale, m_former;
};

// One forward pass: name(), time() and content() speak of the entry that next() last reached, and
// content() can be read just once. Once m_sound turns false it stays so. The locale is the
// thread's, so make and destroy a Reader on the same thread.
class Reader
{
public:
    explicit Reader(const QString &path) : m_archive(archive_read_new(), archive_read_free)
    {
        archive_read_support_format_lha(m_archive.get());
        archive_read_support_format_zip(m_archive.get());
        archive_read_set_format_option(m_archive.get(), "lha", "hdrcharset", "CP932");
        m_sound =
            archive_read_open_filename(m_archive.get(), QFile::encodeName(path).constData(), 1 << 16) == ARCHIVE_OK;
    }

    /// Steps to the next plain file; false at the end and after a failure.
    bool next()
    {
        while (m_sound) {
            const int result = archive_read_next_header(m_archive.get(), &m_entry);
            if (result == ARCHIVE_EOF)
                break;
            // A warning passes; a failed or fatal result ends the pass, and so does header 10,001.
            m_sound = result >= ARCHIVE_WARN && ++m_entries <= MostEntries;
            if (m_sound && archive_entry_filetype(m_entry) == AE_IFREG && !archive_entry_hardlink(m_entry) &&
                !name().isEmpty())
                return true;
        }
        return false;
    }

    QString name() const
    {
        // ZIP names may come as raw bytes. What is not valid UTF-8 is taken for CP932, such as
        // 0x83 0x65, whose first byte cannot begin a UTF-8 character. Stateless makes a sequence
        // cut off at the end an error too.
        const QByteArray bytes = archive_entry_pathname(m_entry);
        QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
        const QString text = utf8(bytes);
        return plainFileName(utf8.hasError() ? fromCp932(bytes) : text);
    }
    time_t time() const { return archive_entry_mtime(m_entry); }

    QByteArray content()
    {
        QByteArray bytes;
        char buffer[1 << 16];
        for (la_ssize_t count; m_sound && (count = archive_read_data(m_archive.get(), buffer, sizeof buffer)) != 0;) {
            // A negative count is a failure and must not enter the sum. The bytes read until then
            // are still returned, so ask isSound() before using them.
            m_sound = count > 0 && (m_bytes += count) <= MostBytes;
            if (m_sound)
                bytes.append(buffer, count);
        }
        return bytes;
    }
    bool isSound() const { return m_sound; }

private:
    // Declared first, so the locale is set before the archive is made and put back after it is
    // freed.
    const Utf8Locale m_locale;
    std::unique_ptr<archive, int (*)(archive *)> m_archive;
    archive_entry *m_entry = nullptr;
    bool m_sound = false;
    int m_entries = 0;
    qint64 m_bytes = 0;
};

/// Files of one name in different folders meet when they lie flat: all but the first get a number.
struct FlatNames {
    QStringList all;

    // Three files a.txt become a.txt, a_1.txt and a_2.txt; a real a_1.txt after them becomes
    // a_1_1.txt, for given names are taken too. The number goes before the last ending:
    // a.tar_1.gz.
    QString own(const QString &name)
    {
        const qsizetype stem = QFileInfo(name).completeBaseName().size();
        QString free = name;
        for (int &number = m_numbers[name]; m_taken.contains(free);)
            free = name.left(stem) + u"_%1"_s.arg(++number) + name.mid(stem);
        m_taken += free;
        all += free;
        return free;
    }

private:
    QSet<QString> m_taken;
    QHash<QString, int> m_numbers;
};

// CRC-16 with the polynomial 0xA001, lowest bit first, starting from 0; a single byte 1 gives
// 0xC0C1. The cast keeps bytes from 0x80 on from being sign-extended.
quint16 lhaChecksum(const QByteArray &bytes)
{
    quint16 sum = 0;
    for (const char byte : bytes) {
        sum ^= quint8(byte);
        for (int bit = 0; bit < 8; ++bit)
            sum = sum >> 1 ^ (sum & 1 ? 0xA001 : 0);
    }
    return sum;
}

/// A header of level 2, with the extended headers for its own checksum and for the name.
QByteArray lhaHeader(const QByteArray &name, const QByteArray &content, qsizetype packedSize, const QDateTime &time)
{
    // 26 bytes include the length of the first extended header; 5 more hold a type, the checksum
    // and the next length. The name's header takes 3 besides the name. A name of 222 bytes gives
    // 26 + 5 + 225 = 256, whose low byte is 0, so padding makes it 257.
    constexpr int FixedLength = 26, ChecksumLength = 5;
    const int nameLength = int(name.size()) + 3;
    const int padding = (FixedLength + ChecksumLength + nameLength) % 256 == 0; // a first byte of 0 ends an archive
    QByteArray header;
    QDataStream out(&header, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint16(FixedLength + ChecksumLength + nameLength + padding);
    out.writeRawData(packedSize < content.size() ? "-lh5-" : "-lh0-", 5);
    out << quint32(packedSize) << quint32(content.size()) << quint32(time.toSecsSinceEpoch()) << quint8(0x20)
        << quint8(2) << lhaChecksum(content) << quint8('M') << quint16(ChecksumLength) << quint8(0) << quint16(0)
        << quint16(nameLength) << quint8(1);
    out.writeRawData(name.constData(), int(name.size()));
    out << quint16(0);
    out.writeRawData("", padding);
    // Taken over the whole header while the checksum's own field is still 0, then written into it,
    // one type byte past the fixed part.
    const quint16 checksum = lhaChecksum(header);
    out.device()->seek(FixedLength + 1);
    out << checksum;
    return header;
}

bool addToZip(archive *zip, const QString &name, const QByteArray &content, time_t time)
{
    const std::unique_ptr<archive_entry, void (*)(archive_entry *)> entry(archive_entry_new(), archive_entry_free);
    archive_entry_set_pathname_utf8(entry.get(), name.toUtf8().constData());
    archive_entry_set_mode(entry.get(), AE_IFREG | 0644);
    archive_entry_set_size(entry.get(), content.size());
    archive_entry_set_mtime(entry.get(), time, 0);
    return archive_write_header(zip, entry.get()) >= ARCHIVE_WARN &&
           archive_write_data(zip, content.constData(), content.size()) == content.size();
}
/// `fill` adds the entries, and tells whether it could.
int writeZip(const QString &path, const std::function<bool(archive *)> &fill)
{
    const Utf8Locale locale;
    QByteArray bytes;
    archive *zip = archive_write_new();
    const auto freeing = qScopeGuard([zip] { archive_write_free(zip); });
    archive_write_set_format_zip(zip);
    archive_write_set_bytes_in_last_block(zip, 1);
    const auto append = [](archive *, void *target, const void *data, size_t length) {
        static_cast<QByteArray *>(target)->append(static_cast<const char *>(data), qsizetype(length));
        return la_ssize_t(length);
    };
    // Closing writes the ZIP's directory, so the bytes are complete just after it. A failure
    // before replaceFile leaves the file at path untouched.
    const bool done = archive_write_open(zip, &bytes, nullptr, append, nullptr) == ARCHIVE_OK && fill(zip) &&
                      archive_write_close(zip) == ARCHIVE_OK;
    return done && replaceFile(path, bytes) == WriteResult::Done ? 0 : -1;
}

} // namespace

bool UnlhaCheckArchive(const QString &archive) { return Reader(archive).next(); }

int UnlhaExtract(const QString &archive, const QString &folder, QStringList *files)
{
    // Inside the target folder, so that the moves below stay on one file system. It vanishes on
    // return, with whatever was not moved.
    const QTemporaryDir unpacked(folder + u"/.unpacking-XXXXXX"_s);
    if (!unpacked.isValid())
        return -1;
    FlatNames names;
    Reader reader(archive);
    while (reader.next()) {
        const QByteArray content = reader.content();
        const QString name = names.own(reader.name());
        QFile file(unpacked.filePath(name));
        if (!reader.isSound() || !file.open(QFile::WriteOnly) || file.write(content) != content.size() || !file.flush())
            return -1;
    }
    // The loop also ends at damage; without this the files before it would be moved.
    if (!reader.isSound())
        return -1;
    for (const QString &name : names.all) {
        const QString target = QDir(folder).filePath(name);
        // Replaces an existing file, which QFile::rename would refuse.
        if (std::rename(QFile::encodeName(unpacked.filePath(name)).constData(), QFile::encodeName(target).constData()))
            return -1;
        if (files)
            files->append(target);
    }
    return 0;
}

int UnlhaPack(const QString &archive, const QString &file)
{
    const std::optional<QByteArray> content = wholeContentOf(file);
    if (!content || content->size() > 0x7FFFFFFF)
        return -1;
    const QFileInfo info(file);
    const QByteArray packed = packLh5(*content);
    const QByteArray &kept = packed.size() < content->size() ? packed : *content;
    const QByteArray header = lhaHeader(toCp932(info.fileName()), *content, kept.size(), info.lastModified());
    return replaceFile(archive, header + kept + '\0') == WriteResult::Done ? 0 : -1;
}

int ZipAdd(const QString &path, const QString &file)
{
    const std::optional<QByteArray> content = wholeContentOf(file);
    if (!content)
        return -1;
    const QFileInfo info(file);
    return writeZip(path, [&](archive *zip) {
        // A missing or empty file has size 0 and is not read.
        if (QFileInfo(path).size() > 0) {
            Reader old(path);
            while (old.next())
                if (old.name() != info.fileName() && !addToZip(zip, old.name(), old.content(), old.time()))
                    return false;
            // Content cut short by damage or by the limits may already have been copied; this
            // discards the new archive and keeps the old.
            if (!old.isSound())
                return false;
        }
        return addToZip(zip, info.fileName(), *content, info.lastModified().toSecsSinceEpoch());
    });
}

int ZipPack(const QString &path, const std::vector<std::pair<QString, QByteArray>> &files)
{
    return writeZip(path, [&](archive *zip) {
        return std::ranges::all_of(files, [&](const auto &file) {
            return addToZip(zip, file.first, file.second, QDateTime::currentSecsSinceEpoch());
        });
    });
}
