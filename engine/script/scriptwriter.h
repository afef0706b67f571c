#pragma once
// Writes the values of a scene script in text or binary form. Members of the same names in ScriptReader read them.

#include <QByteArray>
#include <QString>
#include <map>
#include <vector>

/// Why a script cannot be written or read, with the way from the place of the fault outwards.
struct ScriptFault {
    QString text;
};

/// The names of the objects around the place where a script is being written or read.
class ScriptPath
{
public:
    void enter(const QString &name) { m_names.push_back(name); }
    void leave() { m_names.pop_back(); }
    [[noreturn]] void fail(QString text) const
    {
        for (auto name = m_names.rbegin(); name != m_names.rend(); ++name)
            text += QStringLiteral("-> ") + *name;
        throw ScriptFault{text};
    }

private:
    std::vector<QString> m_names;
};

class ScriptWriter : public ScriptPath
{
public:
    static constexpr bool reading = false;
    explicit ScriptWriter(bool binary) : m_binary(binary) {}
    const QByteArray &bytes() const { return m_bytes; }

    [[noreturn]] void refuse(const QString &text) const { fail(text); }
    void tag(const QByteArray &name); // 1 to 4 characters
    /// Writes the tag when the block behind it is wanted.
    bool optional(const QByteArray &name, bool wanted)
    {
        if (wanted)
            tag(name);
        return wanted;
    }
    void real(double value); // 32-bit
    void real64(double value);
    void int32(qint64 value) { integer<qint32>(value); }
    void uint32(qint64 value) { integer<quint32>(value); }
    void int16(qint64 value) { integer<qint16>(value); }
    void uint16(qint64 value) { integer<quint16>(value); }
    void byte(qint64 value) { integer<quint8>(value); }
    void letter(char value);
    void string(const QString &text);
    void blob(const QByteArray &data);
    template <class List, class F> void list(const List &items, F &&each)
    {
        uint16(items.size());
        for (const auto &item : items)
            each(item);
    }
    /// For each block the tag, its number and its bytes.
    void blocks(const QByteArray &name, const std::map<quint32, QByteArray> &data);

private:
    template <class T> void integer(qint64 value);
    void text(const QByteArray &bytes); // line ends become CR LF
    void raw(const void *value, size_t size) { m_bytes.append(static_cast<const char *>(value), qsizetype(size)); }

    bool m_binary;
    QByteArray m_bytes;
};
