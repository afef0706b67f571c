#pragma once
#include "platform/files.h"

#include <QList>
#include <QStringList>

/// A file of [sections] with lines "key=value". Letter case of sections and keys does not count; order, comments
/// and everything that is not changed stay as they are. Blanks and one pair of quotes around a value are no part of it.
class IniFile
{
public:
    IniFile() = default;
    /// A file that is missing or cannot be read is empty. In the second case, nothing takes its place.
    explicit IniFile(const QString &path);
    static IniFile fromText(const QString &content);
    QString toText() const;
    WriteResult save(const QString &path) const;

    QStringList sections() const;
    QStringList keys(const QString &section) const;
    bool contains(const QString &section, const QString &key) const;

    QString text(const QString &section, const QString &key, const QString &missing = {}) const;
    /// The number that the value begins with, 0 when it begins with none.
    int number(const QString &section, const QString &key, int missing = 0) const;

    void set(const QString &section, const QString &key, const QString &value);
    void remove(const QString &section, const QString &key);

private:
    struct Line {
        QString section, key; // the line [section] and comments have no key
        QString value;
        QString asWritten;
    };
    const Line *find(const QString &section, const QString &key) const;

    QList<Line> m_lines;
    bool m_unreadable = false;
};
