/*
 * Reads and writes the parameter file, a little-endian stream: header, two flags, two measures,
 * face name, text, character set and perhaps a colour. Reading goes on after an error, and the
 * stream's status decides at the end whether the result counts.
 */
#include "text3d/textsettings.h"

#include "platform/codepage.h"
#include "platform/files.h"

#include <QDataStream>
#include <QFile>

namespace
{
// The array is longer than its text, so zeros fill the rest and end the version.
constexpr char Header[16] = "Qw3DChr\0"
                            "1002";
constexpr int LongestString = 4 * TextSettings::LongestText; // bytes; a line end takes four

/// A length, the bytes, and a zero of the size of one character.
QString readString(QDataStream &in, bool wide)
{
    qint32 length = 0;
    in >> length;
    // Checked before the buffer is made, so a damaged length can neither be negative nor ask for a
    // huge block.
    const bool fits = length >= 0 && length <= LongestString;
    QByteArray bytes(fits ? length + (wide ? 2 : 1) : 0, '\0');
    if (!fits || in.readRawData(bytes.data(), int(bytes.size())) != bytes.size()) {
        in.setStatus(QDataStream::ReadCorruptData);
        return {};
    }
    return wide ? QString(reinterpret_cast<const QChar *>(bytes.constData()), length / 2)
                : fromCp932(bytes.first(length));
}

void writeString(QDataStream &out, const QString &text)
{
    // Counts bytes without the closing zero: "F" gives 2.
    out << qint32(2 * text.size());
    for (const QChar unit : text)
        out << unit;
    out << QChar();
}
} // namespace

// Written so that NaN fails the comparison and becomes 1 as well.
double usableLength(double millimetres) { return millimetres >= 1 ? std::min(millimetres, 1e6) : 1; }

std::optional<TextSettings> LoadSettings(const QString &path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray header = file.read(sizeof Header);
    // qstrcmp stops at the zero after the name, so the version behind it is not compared here.
    if (header.size() != sizeof Header || qstrcmp(header.constData(), Header) != 0)
        return {};
    const QByteArray version(header.constData() + 8);

    QDataStream in(&file);
    in.setByteOrder(QDataStream::LittleEndian);
    TextSettings settings{.text = {}, .faceName = {}};
    qint32 bold = 0, italic = 0;
    in >> bold >> italic >> settings.height >> settings.thickness;
    settings.bold = bold;
    settings.italic = italic;
    settings.height = usableLength(settings.height);
    settings.thickness = usableLength(settings.thickness);
    // For another version only the flags and measures are taken; face name and text stay empty.
    if (version == "1001" || version == "1002") {
        settings.faceName = readString(in, version == "1002");
        settings.text = readString(in, version == "1002");
        in >> settings.characterSet;
        // A file that ends here is complete and keeps the plain colour.
        if (file.bytesAvailable() >= 4)
            in >> settings.color;
    }
    return in.status() == QDataStream::Ok ? std::optional(settings) : std::nullopt;
}

bool SaveSettings(const QString &path, const TextSettings &settings)
{
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out.writeRawData(Header, sizeof Header);
    out << qint32(settings.bold) << qint32(settings.italic) << settings.height << settings.thickness;
    writeString(out, settings.faceName);
    writeString(out, settings.text);
    out << settings.characterSet;
    if (settings.color != TextSettings::PlainColor) // behind the end, where readers without colours never look
        out << settings.color;
    return replaceFile(path, bytes) == WriteResult::Done;
}
