#pragma once
// The 47 prefectures, north to south. Their indices are stored in designs and settings.

#include "platform/setting.h"

#include <QStringList>

/// Degrees north and east. The decimals are minutes of arc, but count as hundredths of a degree.
struct LocationRecord {
    QStringView Name;
    double Latitude, Longitude;
};

namespace LocationDB
{
constexpr int Tokyo = 12;
/// The one that the user chose last.
inline constexpr NumberSetting SunDirPrefecture{"SunDirPrefecture", Tokyo};
QStringList Names();
int validIndex(int index, int otherwise);
/// The first one for an index that is none.
const LocationRecord &at(int index);
} // namespace LocationDB
