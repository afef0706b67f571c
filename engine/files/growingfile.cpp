/*
 * Saves a scene repeatedly and writes unchanged objects only once. The file at m_path is made anew
 * each time, while sections with a source are appended to a second file beside it. m_beside finds
 * their entries by the address of the source, m_content keeps the saved scene along with them, and
 * m_end marks where the next bytes go. The second file is written first and the members take on
 * the new state last, so a failed write can be repeated.
 */
#include "engine/growingfile.h"

#include "engine/files/modelfile.h"
#include "engine/pictures.h"

#include <QFileInfo>
#include <cerrno>
#include <unistd.h>

using namespace engine;

namespace
{
// Opened without truncating, so the bytes before end stay and leftovers of a failed attempt behind
// it are overwritten. The bytes are synced before the first file refers to them.
void append(const QString &path, quint64 end, const QByteArray &bytes)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadWrite | QIODevice::Unbuffered))
        throw FileFault{FileNoPermission};
    // An old value could otherwise pass for a full disk.
    errno = 0;
    if (!file.seek(end) || file.write(bytes) != bytes.size() || ::fdatasync(file.handle()) != 0)
        throw FileFault{errno == ENOSPC || errno == EDQUOT || errno == EFBIG ? FileDiskFull : FileFailed};
}
} // namespace

int GrowingFile::write(const SceneData &content, const QString &comment)
{
    try {
        writeNew(content, comment);
        return 0;
    } catch (const FileFault &fault) {
        return fault.code;
    } catch (const std::bad_alloc &) {
        return FileNoMemory;
    }
}

void GrowingFile::writeNew(const SceneData &content, const QString &comment)
{
    // A missing file has size 0 and gets here too. All entries are forgotten then, and their
    // sections are written again from the start.
    if (QFileInfo(besideFile(m_path)).size() < qint64(m_end)) { // somebody has tidied up
        m_beside.clear();
        m_end = 0;
    }
    std::vector<FileSection> sections = packScene(content, contentsOf(content, 0), comment, SaveOptions().saveOption,
                                                  [this](const void *source) { return m_beside.contains(source); });
    // Noted beforehand because packSections takes the sections over; below, the same i has to mean
    // the same section in both lists.
    std::vector<const void *> sources;
    for (const FileSection &section : sections)
        sources.push_back(section.source);
    std::vector<PackedSection> packed = packSections(std::move(sections));

    std::map<const void *, SectionEntry> beside;
    QByteArray added;
    for (size_t i = 0; i < packed.size(); ++i) {
        if (!sources[i])
            continue;
        auto &[entry, data] = packed[i];
        if (const auto known = m_beside.find(sources[i]); known != m_beside.end()) {
            entry = known->second;
        } else {
            // With m_end at 1000 and 200 bytes already added, this section starts at 1200.
            layBeside(entry, m_end + added.size());
            added += std::exchange(data, {});
        }
        // Collected afresh, so objects that have left the scene drop out of the map, while their
        // bytes stay in the second file.
        beside[sources[i]] = entry;
    }
    if (!added.isEmpty())
        append(besideFile(m_path), m_end, added);
    QImage none(1, 1, QImage::Format_RGB888);
    none.fill(Qt::lightGray);
    if (const int code = writeFile(m_path, packContainer(ModelContainer, std::move(packed), bitmapFile(none)));
        code < 0)
        throw FileFault{FileCode(code)};
    m_beside = std::move(beside);
    m_content = content;
    m_end += added.size();
}

bool GrowingFile::isWasteful() const
{
    constexpr quint64 Little = 8 << 20;
    quint64 used = Little;
    for (const auto &[source, entry] : m_beside)
        used += entry.stored;
    // With 10 MiB in use the second file may grow to 36 MiB before it counts as wasteful; the
    // fixed share keeps small files from being rewritten often.
    return m_end > 2 * used;
}

/// Without its second file the first one can't be read, so that one goes last.
bool GrowingFile::rename(const QString &path, const QString &newPath)
{
    const QString beside = besideFile(path);
    return (!QFile::exists(beside) || QFile::rename(beside, besideFile(newPath))) && QFile::rename(path, newPath);
}

void GrowingFile::remove(const QString &path)
{
    QFile::remove(path);
    QFile::remove(besideFile(path));
}
