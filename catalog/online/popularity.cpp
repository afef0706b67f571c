/*
 * Reads a downloaded ranking into counts by name, builds the form that reports uses, and judges
 * the answer to it. A ranking is unpacked, converted from CP932 and checked record by record, and
 * one bad record makes the whole list void. In the other direction uploadForm encodes each name
 * and signs the finished text, and isUploadSuccess looks for the mark of success in the reply.
 */
#include "catalog/online/popularity.h"

#include "platform/codepage.h"

#include <QCryptographicHash>
#include <QRegularExpression>
#include <zlib.h>

using namespace Qt::StringLiterals;

namespace
{
constexpr qsizetype LongestList = 64 << 20;

QByteArray unpacked(QByteArray packed)
{
    if (!packed.startsWith("\x1F\x8B")) // a server may have it unpacked on the way
        return packed;
    z_stream stream = {};
    stream.next_in = reinterpret_cast<Bytef *>(packed.data());
    stream.avail_in = uInt(packed.size());
    QByteArray text;
    // 16 on top of MAX_WBITS makes zlib expect a gzip header and trailer. Only Z_STREAM_END counts
    // below: a text that is cut short, damaged or stopped at LongestList (64 MiB) yields nothing.
    int result = inflateInit2(&stream, MAX_WBITS + 16);
    while (result == Z_OK && text.size() < LongestList) {
        char buffer[1 << 16];
        stream.next_out = reinterpret_cast<Bytef *>(buffer);
        stream.avail_out = sizeof buffer;
        result = inflate(&stream, Z_NO_FLUSH);
        text.append(buffer, sizeof buffer - stream.avail_out);
    }
    inflateEnd(&stream);
    return result == Z_STREAM_END ? text : QByteArray();
}

QString twinOf(const QString &name)
{
    const QString stem = name.left(std::max<qsizetype>(name.size() - 4, 0));
    if (!name.endsWith(".Q3D"_L1) || !(stem.endsWith(u'L') || stem.endsWith(u'R')))
        return {};
    return stem.chopped(1) + (stem.endsWith(u'L') ? u"R.Q3D"_s : u"L.Q3D"_s);
}
} // namespace

std::optional<UseCounts> ReadPopularityList(const QByteArray &packed)
{
    static const QRegularExpression record(u"^([^,]+),([0-9]*)\\s*$"_s);
    const QStringList lines = fromCp932(unpacked(packed)).split(u'\n');
    const qsizetype count =
        std::clamp(std::strtoll(lines.first().toLatin1().constData(), nullptr, 10), 0LL, lines.size());
    if (count <= 0 || lines.value(count + 1).trimmed() != "EOD"_L1)
        return {};
    UseCounts listed;
    for (const QString &line : lines.mid(1, count)) {
        const QRegularExpressionMatch match = record.match(line);
        if (!match.hasMatch())
            return {};
        listed[match.captured(1).toUpper()] = match.capturedLength(2) ? match.captured(2) : QString();
    }
    UseCounts counts = listed;
    // The sums come from the untouched listed: L with 3 and R with 5 both get 8, while adding in
    // place would make the second 13.
    for (auto entry = counts.begin(); entry != counts.end(); ++entry)
        if (const QString twin = twinOf(entry.key()); listed.contains(twin))
            *entry = QString::number(qint64(entry->toUInt()) + listed.value(twin).toUInt());
    return counts;
}

QByteArray EncodePopularityName(const QString &name) { return toEucJp(name).toPercentEncoding({}, "-.~"); }

QByteArray MD5HexDigest(const QByteArray &text)
{
    return QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex().toUpper();
}

QByteArray uploadForm(const QString &productCode, const QMap<QString, int> &uses, const QString &signingText)
{
    QByteArray form = "version=20&key=" + productCode.toLatin1() + "&num=" + QByteArray::number(uses.size());
    int position = 0;
    for (auto use = uses.begin(); use != uses.end(); ++use) {
        const QByteArray index = QByteArray::number(position++);
        form += "&n" + index + '=' + EncodePopularityName(use.key()) + "&c" + index + '=' + QByteArray::number(*use);
    }
    form += "&eod=1";
    // The sign covers the form so far plus the signing text, which itself is not sent.
    return form + "&sign=" + MD5HexDigest(form + toCp932(signingText));
}

bool isUploadSuccess(const QByteArray &reply)
{
    for (const QByteArray &line : reply.split('\n').mid(1)) {
        if (line == "EOD" || line == "EOD\r")
            break;
        const qsizetype label = line.indexOf("<span id=\"Label1\">");
        if (label >= 0 && line.contains("</span>") && line.indexOf("SUCCESS", label) >= 0)
            return true;
    }
    return false;
}
