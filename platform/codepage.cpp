#include "platform/codepage.h"

#include <QList>
#include <algorithm>
#include <cerrno>
#include <iconv.h>

namespace
{
/// glibc's converter; one for each thread, because it is slow to open and not safe on two threads.
class Converter
{
public:
    Converter(const char *to, const char *from) : m_handle(iconv_open(to, from)) {}
    ~Converter() { iconv_close(m_handle); }

    /// Converts all that can be converted and puts `substitute` in the place of each unit that can't.
    QByteArray convert(const char *bytes, size_t length, size_t unit, const QByteArray &substitute, bool &complete)
    {
        QByteArray result;
        char buffer[4096];
        char *in = const_cast<char *>(bytes);
        complete = true;
        while (length > 0) {
            char *out = buffer;
            size_t space = sizeof buffer;
            const size_t done = iconv(m_handle, &in, &length, &out, &space);
            const int error = errno;
            result.append(buffer, out - buffer);
            if (done == size_t(-1) && error != E2BIG) {
                complete = false;
                result += substitute;
                const size_t skipped = std::min(unit, length);
                in += skipped;
                length -= skipped;
            }
        }
        return result;
    }

private:
    iconv_t m_handle;
};

QByteArray encode(Converter &converter, const QString &text, bool &complete)
{
    // UTF-32, so that a character outside the basic plane is replaced once.
    const QList<uint> characters = text.toUcs4();
    return converter.convert(reinterpret_cast<const char *>(characters.constData()), characters.size() * sizeof(uint),
                             sizeof(uint), "?", complete);
}

const QByteArray utf8Mark("\xEF\xBB\xBF");
} // namespace

QByteArray toCp932(const QString &text, bool *complete)
{
    if (std::all_of(text.begin(), text.end(), [](QChar character) { return character.unicode() < 0x80; })) {
        if (complete)
            *complete = true;
        return text.toLatin1();
    }
    bool all = true;
    thread_local Converter converter("CP932", "UTF-32LE");
    const QByteArray bytes = encode(converter, text, all);
    // The converter takes near characters for some (a yen sign becomes a backslash): they would come back changed.
    if (complete)
        *complete = all && fromCp932(bytes) == text;
    return bytes;
}

QByteArray toEucJp(const QString &text)
{
    bool all = true;
    thread_local Converter converter("EUC-JP-MS", "UTF-32LE");
    return encode(converter, text, all);
}

QString fromCp932(const QByteArray &bytes)
{
    bool all = true;
    thread_local Converter converter("UTF-8", "CP932");
    return QString::fromUtf8(converter.convert(bytes.constData(), bytes.size(), 1, "\xEF\xBF\xBD", all));
}

QByteArray toStoredText(const QString &text)
{
    bool complete = true;
    const QByteArray bytes = toCp932(text, &complete);
    return complete ? bytes : utf8Mark + text.toUtf8();
}

QString fromStoredText(const QByteArray &bytes)
{
    return bytes.startsWith(utf8Mark) ? QString::fromUtf8(bytes.mid(utf8Mark.size())) : fromCp932(bytes);
}
