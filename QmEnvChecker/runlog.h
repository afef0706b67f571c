#pragma once
#include <QFile>

/// The steps of a test, each on the disk at once. While no file is open, lines go nowhere.
class RunLog
{
public:
    enum Option { OnlyNew = 1, Append = 2, DeleteAtClose = 16 };

    ~RunLog() { Close(); }
    bool Open(const QString &pattern, int options);
    void Write(const QString &text, int level = 0);
    void Close();

    int threshold = 0; // lower levels are not written

private:
    QFile m_file;
    int m_options = 0;
};

/// Replaces "<DATE>" and "<TIME>", and "<NO>" by the first number from 1 that gives a new file.
QString ExpandLogName(QString pattern);
