#pragma once
// What all writers of the library share. A file that cannot be written is a LibraryFault.

#include "engine/materials.h"

#include <QImage>
#include <QStringList>
#include <map>

namespace workshop
{
/// Makes the folders too.
void writeFile(const QString &path, const QByteArray &content);
/// In code page 932, with CR LF.
void writeText(const QString &path, const QStringList &lines);
/// Beside files that had other names in former versions: they are still found by them.
void writeFormerNames(const QString &library, const std::map<QString, QStringList> &formerNamesByPath);
/// The picture as a file of 24 bits.
QByteArray encoded(const QImage &picture, const char *format);
/// Saves a part of the current engine, or with 0 its whole scene.
void writeModel(const QString &path, int part, const QString &comment, const QImage &thumbnail);

inline const ColorRecord DefaultColour{.dark = {0.8, 0.8, 0.8}, .base = {0.8, 0.8, 0.8}};
inline const QString DefaultColourName = QStringLiteral("ﾃﾞﾌｫﾙﾄ色");
/// The same for a name in every version, wherever it stands in the tables.
QString productNumber(const QString &prefix, const QString &name);
/// "ベージュ", "グレー": what one would search for.
QString colourWord(const Color3 &color);
} // namespace workshop
