#pragma once
// Reads the values of a scene script of either form; the partner of ScriptWriter. Faults carry line or byte.

#include "engine/script/scriptwriter.h"

#include <QByteArrayView>
#include <cmath>
#include <cstring>

class ScriptReader : public ScriptPath
{
public:
    static constexpr bool reading = true;
    explicit ScriptReader(const QByteArray &bytes);

    void tag(const QByteArray &name);
    /// Passes the tag over when it comes next.
    bool optional(const QByteArray &name, bool = true);
    template <class T> void real(T &value) { value = finite(m_binary ? number<float>() : lineNumber<double>()); }
    template <class T> void real64(T &value) { value = finite(m_binary ? number<double>() : lineNumber<double>()); }
    template <class T> void int32(T &value) { value = T(integer<qint32>()); }
    template <class T> void uint32(T &value) { value = T(integer<quint32>()); }
    template <class T> void int16(T &value) { value = T(integer<qint16>()); }
    template <class T> void uint16(T &value) { value = T(integer<quint16>()); }
    template <class T> void byte(T &value) { value = T(integer<quint8>()); }
    void letter(char &value);
    void string(QString &text);
    void blob(QByteArray &data);
    template <class List, class F> void list(List &items, F &&each)
    {
        items.clear();
        for (int count = integer<quint16>(); count > 0; --count)
            each(items.emplace_back());
    }
    void blocks(const QByteArray &name, std::map<quint32, QByteArray> &data);

    /// To be asked before memory for so many values is taken.
    void require(quint64 values, int binaryBytesEach) const;
    /// Tells the fault with its place.
    [[noreturn]] void refuse(const QString &text) const;

private:
    template <class T> T integer() { return m_binary ? number<T>() : lineNumber<T>(); }
    template <class T> T number() // binary form
    {
        T value;
        std::memcpy(&value, take(sizeof value).data(), sizeof value);
        return value;
    }
    template <class T> T lineNumber(); // text form
    double finite(double value) const;
    QByteArrayView line();
    QByteArrayView take(quint64 length)
    {
        if (length > quint64(m_bytes.size() - m_at))
            refuse(QStringLiteral("途中で終わっている"));
        m_at += qsizetype(length);
        return {m_bytes.constData() + m_at - length, qsizetype(length)};
    }

    QByteArray m_bytes; // with line ends of one byte in the text form
    qsizetype m_at = 0;
    bool m_binary;
};
