#include "main/materials/textures.h"

#include "HostUtil/qtm.h"
#include "engine/files.h"
#include "formats/picturefile.h"
#include "main/core/picturebrowser.h"
#include "platform/files.h"

#include <QFileInfo>
#include <QSet>

using namespace Qt::StringLiterals;

static TextureMapping turned(TextureMapping mapping)
{
    if (mapping.rotation == 90 || mapping.rotation == 270)
        std::swap(mapping.a, mapping.b);
    return mapping;
}

QString textureFault(const QString &path)
{
    const QString found = QFileInfo::exists(path) ? path : findFile(path), name = QFileInfo(path).fileName();
    if (!QFileInfo(found).isFile())
        return path + u"のファイルが見つかりません。"_s;
    PictureSize size;
    if (Qmi_GetBmpSize(found, size) < 0 || IsColor(found))
        return unreadablePicture(path);
    if (std::max(size.width, size.height) > LongestPictureSide)
        return u"「%3」は大きすぎます（%1×%2）。\n縦横とも%4ピクセルまでの画像を使ってください。"_s.arg(size.width)
            .arg(size.height)
            .arg(name, QString::number(LongestPictureSide));
    return {};
}

int RX_UTIL::CreateTextureFromFile(const QString &path)
{
    return textureFault(path).isEmpty() ? Qmi_CreateTexture(path) : -1; // the engine keeps the material data itself
}

int RX_UTIL::SetTextureInfo(int texture, const TextureMapping &mapping)
{
    const int result = Qmi_SetTextureInfo(texture, mapping);
    if (result >= 0)
        UpdateQtmTextureExtendInfo(texture);
    return result;
}

int RX_MAIN::GetTextureInfoRotated(int texture, TextureMapping &mapping)
{
    const int result = Qmi_GetTextureInfo(texture, mapping);
    if (result >= 0)
        mapping = turned(mapping);
    return result;
}

int RX_MAIN::SetTextureInfoRotated(int texture, const TextureMapping &mapping)
{
    return RX_UTIL::SetTextureInfo(texture, turned(mapping));
}

std::vector<RX_MAIN::UsedTexture> RX_MAIN::CollectUsedTextures()
{
    std::vector<UsedTexture> used;
    QSet<QString> known;
    for (int texture = 0, count = Qmi_GetMaxTextureNum(); texture < count; ++texture)
        if (QString path;
            Qmi_GetTextureUsed(texture) && Qmi_GetTextureFilename(texture, path) >= 0 && !known.contains(path)) {
            known.insert(path);
            used.push_back({texture, path});
        }
    return used;
}
