/*
 * Takes the values of a script one after another from its own copy of the bytes, with m_at as the
 * place reached. The first byte decides between text and binary form, and the members then read
 * either lines or fixed numbers of bytes. Both kinds of reading move on through take, which first
 * checks how much is left, and a refusal throws with the line or byte of m_at.
 */
#include "engine/script/scriptreader.h"

#include "platform/codepage.h"

#include <charconv>

using namespace Qt::StringLiterals;

// A text starts with the digit 9, a binary script with the byte 9. Empty input counts as binary
// and is refused at the first read.
ScriptReader::ScriptReader(const QByteArray &bytes) : m_bytes(bytes), m_binary(!bytes.startsWith('9'))
{
    // ScriptWriter counts a string before its line ends grow to CR LF, so the lengths fit only
    // after this step. In binary data such a pair may be part of a value and must stay.
    if (!m_binary)
        m_bytes.replace("\r\n", "\n");
}

void ScriptReader::refuse(const QString &text) const
{
    const QString place =
        m_binary ? u"%1バイト目"_s.arg(m_at) : u"%1行目"_s.arg(QByteArrayView(m_bytes).first(m_at).count('\n') + 1);
    fail(place + u": "_s + text);
}

/// The rest of the line; the last one may lack its end.
QByteArrayView ScriptReader::line()
{
    if (m_at >= m_bytes.size())
        refuse(u"途中で終わっている"_s);
    const qsizetype end = m_bytes.indexOf('\n', m_at);
    const QByteArrayView bytes = take((end < 0 ? m_bytes.size() : end) - m_at);
    // Steps over the line end, but not past the bytes when the last line has none.
    m_at = std::min(m_at + 1, m_bytes.size());
    return bytes;
}

bool ScriptReader::optional(const QByteArray &name, bool)
{
    const QByteArray padded = name.leftJustified(4, ' ');
    if (!QByteArrayView(m_bytes).sliced(m_at).startsWith(padded))
        return false;
    if (m_binary)
        m_at += 4;
    else if (line().size() != 4)
        refuse(u"タグが不正"_s);
    return true;
}

void ScriptReader::tag(const QByteArray &name)
{
    if (!optional(name))
        refuse(u"「%1」がない"_s.arg(QLatin1StringView(name)));
}

template <class T> T ScriptReader::lineNumber()
{
    const qsizetype start = m_at;
    const QByteArrayView digits = line().trimmed();
    T value{};
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    // Refuses leftovers, as in 12x, and values that do not fit T, such as 300 for quint8.
    if (error != std::errc() || end != digits.data() + digits.size()) {
        // Without going back, refuse would name the line after the number.
        m_at = start;
        refuse(u"数値が不正"_s);
    }
    return value;
}
template double ScriptReader::lineNumber();
template qint32 ScriptReader::lineNumber();
template quint32 ScriptReader::lineNumber();
template qint16 ScriptReader::lineNumber();
template quint16 ScriptReader::lineNumber();
template quint8 ScriptReader::lineNumber();

double ScriptReader::finite(double value) const
{
    // from_chars accepts inf and nan, and binary values can hold them too.
    if (!std::isfinite(value))
        refuse(u"数値が不正"_s);
    return value;
}

void ScriptReader::letter(char &value)
{
    const QByteArrayView letter = m_binary ? take(1) : line();
    if (letter.size() != 1)
        refuse(u"文字が不正"_s);
    value = letter.front();
}

void ScriptReader::string(QString &text)
{
    quint16 length = 0;
    if (m_binary)
        length = number<quint16>();
    else {
        // The text may contain line ends, so the length in front of it decides where it stops, not
        // the end of the line.
        const char *end = m_bytes.constData() + m_bytes.size();
        const auto [blank, error] = std::from_chars(m_bytes.constData() + m_at, end, length);
        if (error != std::errc() || blank == end || *blank != ' ')
            refuse(u"文字列の長さが不正"_s);
        m_at = blank + 1 - m_bytes.constData();
    }
    text = fromStoredText(take(length).toByteArray());
    if (!m_binary && m_at < m_bytes.size() && !line().isEmpty())
        refuse(u"文字列の長さが不正"_s);
}

void ScriptReader::blob(QByteArray &data)
{
    const quint32 length = integer<quint32>();
    if (m_binary) {
        data = take(length).toByteArray();
        return;
    }
    const QByteArrayView digits = line();
    data = QByteArray::fromHex(digits.toByteArray());
    // fromHex skips characters that are not hex digits, so digits and bytes are both counted: 4
    // bytes need exactly 8 digits.
    if (quint64(digits.size()) != length * 2ull || quint64(data.size()) != length)
        refuse(u"データの長さが不正"_s);
}

void ScriptReader::blocks(const QByteArray &name, std::map<quint32, QByteArray> &data)
{
    while (optional(name)) {
        const quint32 number = integer<quint32>();
        // When a number comes twice, the later block replaces the earlier one.
        blob(data[number]);
    }
}

void ScriptReader::require(quint64 values, int binaryBytesEach) const
{
    // A value of the text form has at least a digit and a line end.
    if (values * (m_binary ? binaryBytesEach : 2) > quint64(m_bytes.size() - m_at))
        refuse(u"途中で終わっている"_s);
}
