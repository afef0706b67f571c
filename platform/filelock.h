#pragma once
#include <QString>

/// A lock between programs. It ends with its holder, however that ends. Some network folders know no locks: there it is
/// granted, since work that can't be saved is worse than two programs that don't see each other.
class FileLock
{
public:
    /// Makes the file when it is missing and waits for the lock as long as told.
    explicit FileLock(const QString &path, int milliseconds = 0);
    ~FileLock();
    FileLock(const FileLock &) = delete;
    FileLock &operator=(const FileLock &) = delete;
    explicit operator bool() const { return m_file >= 0; }
    /// Another program has it. Otherwise, without the lock, its file can't be had at all.
    bool isTaken() const { return m_isTaken; }

private:
    int m_file;
    bool m_isTaken = false;
};
