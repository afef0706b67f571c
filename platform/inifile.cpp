#include "platform/inifile.h"

#include "platform/codepage.h"
#include "platform/filecontent.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>
#include <limits>

using namespace Qt::StringLiterals;

namespace
{
bool same(const QString &a, const QString &b) { return a.compare(b, Qt::CaseInsensitive) == 0; }

bool isQuoted(const QString &value)
{
    return value.size() >= 2 && value.front() == value.back() && (value.front() == u'"' || value.front() == u'\'');
}
} // namespace

IniFile::IniFile(const QString &path)
{
    if (const std::optional<QByteArray> content = wholeContentOf(path))
        *this = fromText(fromStoredText(*content));
    else
        m_unreadable = QFileInfo::exists(path);
}

IniFile IniFile::fromText(const QString &content)
{
    IniFile file;
    QString section;
    for (QString line : content.split(u'\n')) {
        if (line.endsWith(u'\r'))
            line.chop(1);
        const QString trimmed = line.trimmed();
        const qsizetype equals = trimmed.indexOf(u'=');
        if (trimmed.startsWith(u'['))
            section = trimmed.mid(1, trimmed.indexOf(u']') - 1).trimmed();
        const bool hasValue = equals > 0 && !trimmed.startsWith(u'[') && !trimmed.startsWith(u';');
        const QString value = hasValue ? trimmed.mid(equals + 1).trimmed() : QString();
        file.m_lines.append({section, hasValue ? trimmed.left(equals).trimmed() : QString(),
                             isQuoted(value) ? value.mid(1, value.size() - 2) : value, line});
    }
    if (content.isEmpty() || content.endsWith(u'\n'))
        file.m_lines.removeLast();
    return file;
}

QString IniFile::toText() const
{
    QString content;
    for (const Line &line : m_lines)
        content += line.asWritten + u"\r\n"_s;
    return content;
}

WriteResult IniFile::save(const QString &path) const
{
    return m_unreadable ? WriteResult::NoPermission : replaceFile(path, toStoredText(toText()));
}

QStringList IniFile::sections() const
{
    QStringList names;
    for (const Line &line : m_lines)
        if (!line.section.isEmpty() && !names.contains(line.section, Qt::CaseInsensitive))
            names += line.section;
    return names;
}

QStringList IniFile::keys(const QString &section) const
{
    QStringList names;
    for (const Line &line : m_lines)
        if (!line.key.isEmpty() && same(line.section, section))
            names += line.key;
    return names;
}

const IniFile::Line *IniFile::find(const QString &section, const QString &key) const
{
    for (const Line &line : m_lines)
        if (!key.isEmpty() && same(line.key, key) && same(line.section, section))
            return &line;
    return nullptr;
}

bool IniFile::contains(const QString &section, const QString &key) const { return find(section, key); }

QString IniFile::text(const QString &section, const QString &key, const QString &missing) const
{
    const Line *const line = find(section, key);
    return line ? line->value : missing;
}

int IniFile::number(const QString &section, const QString &key, int missing) const
{
    const Line *const line = find(section, key);
    if (!line || line->value.isEmpty())
        return missing;
    static const QRegularExpression digits(u"^[+-]?\\d+"_s);
    const QString found = digits.match(line->value).captured();
    using Limits = std::numeric_limits<int>;
    return int(std::clamp<qint64>(found.toLongLong(), Limits::min(), Limits::max()));
}

void IniFile::set(const QString &section, const QString &key, const QString &value)
{
    const QString oneLine = QString(value).replace(QRegularExpression(u"[\r\n]+"_s), u" "_s);
    const bool needsQuotes = isQuoted(oneLine) || oneLine != oneLine.trimmed();
    const Line changed{section, key, oneLine, key + u'=' + (needsQuotes ? u'"' + oneLine + u'"' : oneLine)};
    if (const Line *const old = find(section, key)) {
        m_lines[old - m_lines.constData()] = changed;
        return;
    }
    qsizetype end = m_lines.size();
    while (end > 0 && !same(m_lines[end - 1].section, section))
        --end;
    if (end == 0 && !section.isEmpty()) {
        end = m_lines.size();
        m_lines.insert(end++, {section, {}, {}, u'[' + section + u']'});
    }
    while (end > 0 && m_lines[end - 1].asWritten.trimmed().isEmpty())
        --end;
    m_lines.insert(end, changed);
}

void IniFile::remove(const QString &section, const QString &key)
{
    if (const Line *const line = find(section, key))
        m_lines.removeAt(line - m_lines.constData());
}
