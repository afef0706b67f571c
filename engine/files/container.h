#pragma once
// The container of model files and ray-tracer scenes: named sections behind a table, packed and unpacked
// in parallel. The head sections stand first and unpacked, so a file's texts and blocks need few reads.

#include "engine/files/records.h"

#include <QFile>

namespace engine
{

struct FileSection {
    QByteArray name; // four characters
    QByteArray data;
    bool compress = true;
    const void *source = nullptr; // the immutable value that is all it holds, if there is one
};

struct ContainerKind {
    char magic[9];
    quint32 version;
};
constexpr ContainerKind ModelContainer{"Q3DSCENE", 13}, RenderContainer{"Q3DRENDR", 2};

struct SectionEntry {
    char name[4];
    quint32 flags;
    quint64 offset, stored;
    quint32 length, checksum;

    bool is(const char *other) const { return std::memcmp(name, other, 4) == 0; }
};
static_assert(sizeof(SectionEntry) == 32);

struct PackedSection {
    SectionEntry entry;
    QByteArray data;
};
/// Compresses the sections where that pays.
std::vector<PackedSection> packSections(std::vector<FileSection> sections);
/// Puts them behind their table, and all of it behind what comes `before`.
QByteArray packContainer(const ContainerKind &kind, std::vector<PackedSection> sections, const QByteArray &before = {});
inline QByteArray packContainer(const ContainerKind &kind, std::vector<FileSection> sections,
                                const QByteArray &before = {})
{
    return packContainer(kind, packSections(std::move(sections)), before);
}

/// A section may also lie, from its offset on, in a second file beside the container's (growingfile.h).
QString besideFile(const QString &path);
void layBeside(SectionEntry &section, quint64 offset);

/// The table of a container that lies in a file from some byte on. Throws a FileFault.
class ContainerTable
{
public:
    ContainerTable(QIODevice &file, qint64 start, const ContainerKind &kind, const QList<QByteArray> &known);

    quint32 version() const { return m_version; }
    const std::vector<SectionEntry> &sections() const { return m_sections; }
    /// The stored bytes of a section.
    QByteArray stored(QIODevice &file, const SectionEntry &section) const;

private:
    qint64 m_start;
    quint32 m_version = 0;
    std::vector<SectionEntry> m_sections;
    std::unique_ptr<QFile> m_beside; // null: none lies there
};

/// Checks and unpacks the stored bytes of a section. Safe on any thread.
QByteArray unpackSection(const SectionEntry &section, const QByteArray &stored);

} // namespace engine
