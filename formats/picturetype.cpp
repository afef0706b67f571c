/*
 * Keeps the type of the picture saved last as a number in the user's settings and turns it back
 * into an ending.
 */
#include "formats/picturetype.h"

#include "platform/usersettings.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace
{
const QStringList endings{u"bmp"_s, u"jpg"_s, u"png"_s}; // as they are numbered in the settings, from 1
constexpr int Png = 3;
} // namespace

QString pictureEnding()
{
    // Numbers out of range go to the nearer end: 0 gives "bmp", 7 gives "png".
    return endings[std::clamp(settingNumber("Environment", "fileFilterInd", Png), 1, int(endings.size())) - 1];
}

void keepPictureEnding(const QString &path)
{
    const QString ending = QFileInfo(path).suffix().toLower().replace(u"jpeg"_s, u"jpg"_s);
    if (const auto type = endings.indexOf(ending); type >= 0)
        setSetting("Environment", "fileFilterInd", int(type) + 1);
}
