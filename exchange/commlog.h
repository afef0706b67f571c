#pragma once
// The optional log of a sender's or receiver's traffic: texts in code page 932, the exchanged bytes as they are.

#include <QFile>
#include <QMutex>

class CCommLog
{
public:
    enum Flags {
        Append = 0x01,
        ShortDumps = 0x02, // 32 bytes of each
        NoTimes = 0x04,
        FlushEach = 0x08, // every write is in the file at once,
        KeepOpen = 0x10,  // so these two change nothing
        InTempFolder = 0x20,
    };

    bool open(const QString &name, int flags, const QString &title);
    void close();
    bool isOpen() const { return m_open; }

    // Any thread may write. A closed log costs nothing.
    void line(QStringView text);
    /// A line without mark and time.
    void detail(QStringView name, const QString &value);
    void dump(QByteArrayView bytes);

    /// A line that the program's run log gets too.
    void failure(const QString &text);

private:
    void write(QByteArrayView bytes);

    QMutex m_mutex;
    QFile m_file;
    std::atomic<bool> m_open = false;
    std::atomic<int> m_flags = 0;
};
