#pragma once
#include "platform/files.h"

/// Later: when the system likes, for what can be had again after a power failure.
enum class Flush { Now, Later };

/// A new file that takes the target's place once it is whole, for what is too large for the memory or written by a
/// library. All other content goes the short way, by `replaceFile`.
class ReplacedFile
{
public:
    explicit ReplacedFile(const QString &path);
    /// What was not put in place is gone.
    ~ReplacedFile();
    ReplacedFile(const ReplacedFile &) = delete;
    ReplacedFile &operator=(const ReplacedFile &) = delete;

    /// `Done` as long as all went well.
    WriteResult state() const { return m_state; }
    /// Under this name the process can open the new file, which often has none in its folder yet.
    QString name() const;
    void write(const QByteArray &content);

    /// An existing file keeps its owner, group, rights, access lists and tags, and nothing replaces it after a failure,
    /// nor when nobody has written anything.
    WriteResult putInPlace(Flush flush = Flush::Now);

private:
    bool open();
    bool put(Flush flush);
    bool takeName();
    WriteResult checked(bool done);

    QByteArray m_target, m_temporary;
    int m_file = -1;
    bool m_named = false, m_isBeside = true, m_written = false;
    WriteResult m_state = WriteResult::Done;
};
