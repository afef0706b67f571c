#pragma once
// How the values of a product are written for the user. Lengths of texts count as in code page 932: a character of
// half width is one, every other two.

#include "engine/basics.h"
#include "proppane/record.h"

#include <QStringList>

namespace proppane
{

/// "1,234,567円" of plain digits, nothing for zero. "円" stands in for a missing unit where there is any digit.
QString FormatPrice(const QString &price, const QString &unit);
/// With as few decimals as the value needs, at most three.
QString FormatNumberText(double value, const QString &unit = {});

/// "W600×H720": the sizes that are given.
QString SizeText(const QString &width, const QString &depth, const QString &height);
/// The same of a part's extent, in whole millimetres.
QString MakeSizeFromBox(const Vec3 &extent);
/// "厚さ12×縦1820×横910".
QString PictureSizeText(const QString &width, const QString &thickness, const QString &length);
/// "(サイズ:910×910mm)" or "(反復回数:2×2)".
QString MappingText(const TextureFileMapping &mapping);

/// "100W,120.5W(冬),1.2W(待機)".
QString PowerText(const PartsDetailRecord &record);
QString GenerationText(const PartsDetailRecord &record);

/// The two with a blank between them, unless the first is empty.
QString joined(const QString &first, const QString &second);
/// The beginning of the text that fits into the length.
QString cutToLength(const QString &text, int length);
/// At most nine rows of this length; a line feed begins a new one, and none begins with a full stop or the like.
QStringList WrapRows(const QString &text, int length);

/// Katakana of half width become those of full width, joined with their voicing marks.
QString widenKatakana(const QString &text);

} // namespace proppane
