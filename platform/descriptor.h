#pragma once
#include <QByteArray>
#include <fcntl.h>
#include <unistd.h>

/// An open file of the system; closed at the end.
class Descriptor
{
public:
    explicit Descriptor(int file) : m_file(file) {}
    ~Descriptor()
    {
        if (m_file >= 0)
            ::close(m_file);
    }
    Descriptor(const Descriptor &) = delete;
    Descriptor &operator=(const Descriptor &) = delete;
    operator int() const { return m_file; }

private:
    const int m_file;
};

inline QByteArray folderOf(const QByteArray &path) { return path.left(path.lastIndexOf('/') + 1); }

/// Brings new names to the disk.
inline void flushFolder(const QByteArray &folder)
{
    ::fsync(Descriptor(::open(folder.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)));
}
