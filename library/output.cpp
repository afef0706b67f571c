/*
 * Writes the files of the library and makes the names and words that go into them. Text and lists
 * pass through one function for raw bytes, which creates missing folders; there and in the writing
 * of models, failure throws a LibraryFault.
 */
#include "library/output.h"

#include "engine/files.h"
#include "library/table.h"
#include "platform/codepage.h"
#include "platform/files.h"

#include <QBuffer>
#include <QDir>

using namespace Qt::StringLiterals;

namespace workshop
{
void writeFile(const QString &path, const QByteArray &content)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    // The flush brings out errors of buffered data here, where they can still be reported.
    if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size() || !file.flush())
        throw LibraryFault(path + u": "_s + file.errorString());
}

void writeText(const QString &path, const QStringList &lines)
{
    writeFile(path, toCp932(lines.join(u"\r\n"_s) + u"\r\n"_s));
}

void writeFormerNames(const QString &library, const std::map<QString, QStringList> &formerNamesByPath)
{
    // Gathered by folder, as each folder gets one list. The former name "eiche" of "wood/oak.bmp"
    // gives the line "eiche.bmp/oak.bmp" in the list of "wood".
    std::map<QString, QByteArray> lists;
    for (const auto &[path, formerNames] : formerNamesByPath)
        for (const QString &former : formerNames)
            lists[QFileInfo(path).path()] +=
                u"%1.%2/%3\n"_s.arg(former, QFileInfo(path).suffix(), QFileInfo(path).fileName()).toUtf8();
    for (const auto &[folder, list] : lists)
        writeFile(library + u'/' + folder + u'/' + RenamedList, list);
}

QByteArray encoded(const QImage &picture, const char *format)
{
    constexpr int Quality = 86;
    QBuffer buffer;
    picture.convertToFormat(QImage::Format_RGB888).save(&buffer, format, Quality); // with its texts
    return buffer.data();
}

void writeModel(const QString &path, int part, const QString &comment, const QImage &thumbnail)
{
    QDir().mkpath(QFileInfo(path).path());
    if (const int code = Qmi_SaveFile(part, path, {.comment = comment, .thumbnail = thumbnail}); code < 0)
        throw LibraryFault(u"%1 cannot be written (%2)"_s.arg(path).arg(code));
}

QString productNumber(const QString &prefix, const QString &name)
{
    // The checksum has 16 bits, so five digits hold it: 812 becomes 00812. A name keeps its
    // number, but two names may share one.
    return u"%1-%2"_s.arg(prefix).arg(qChecksum(name.toUtf8()), 5, 10, QChar(u'0'));
}

QString colourWord(const Color3 &color)
{
    const QColor colour = QColor::fromRgbF(float(color.r), float(color.g), float(color.b));
    const int hue = colour.hsvHue(), value = colour.value(), saturation = colour.hsvSaturation();
    // Tells dark colours from black: value 80 with saturation 60 gives 18, still black.
    const int chroma = value * saturation / 255;
    if (value < 60 || (value < 90 && chroma < 24))
        return u"ブラック"_s;
    // Must come before the tests of hue, which means nothing for a grey.
    if (saturation < 29)
        return value > 220 ? u"ホワイト"_s : u"グレー"_s;
    // Comes before orange and yellow, whose hues it overlaps: hue 30 with saturation 120 and value
    // 200 is beige, with saturation 200 it goes on to orange.
    if (hue >= 14 && hue < 50 && (saturation < 150 || value < 190))
        return value > 190 ? u"ベージュ"_s : u"ブラウン"_s;
    // Red lies on both sides of zero, so what follows has hues from 14 to 319.
    if (hue < 14 || hue >= 320)
        return saturation < 110 && value > 170 ? u"ピンク"_s : u"レッド"_s;
    return hue < 36    ? u"オレンジ"_s
           : hue < 62  ? u"イエロー"_s
           : hue < 172 ? u"グリーン"_s
           : hue < 250 ? u"ブルー"_s
                       : u"パープル"_s;
}
} // namespace workshop
