/*
 * Adds a material's picture to the files of an export and gives its path there. Pictures with
 * holes or alpha are first blended with the colour beneath them; others keep their bytes if these
 * are JPEG or PNG. Equal results share one file, recognised by a path built from all that shapes
 * them.
 */
#include "converters/model/textures.h"

#include "engine/pictures.h"

#include <QBuffer>
#include <QPainter>

using namespace engine;
using namespace Qt::StringLiterals;

namespace converters
{

namespace
{
/// What shows where the picture is clear.
QColor beneath(const RenderMaterial &material)
{
    const Color3 &base = material.color.base;
    return QColor::fromRgbF(float(base.r), float(base.g), float(base.b), float(material.opacityBeneath));
}

/// The picture as it looks on its surface, for other programs lay nothing beneath it.
QImage laidOn(const RenderMaterial &material, const QImage &picture)
{
    QImage surface(picture.size(), QImage::Format_ARGB32_Premultiplied);
    surface.fill(beneath(material));
    QPainter painter(&surface);
    // First cuts the picture's shape out of the ground, then adds the picture at its opacity.
    // Where an opaque picture has opacity 0.4, alpha becomes 0 + 0.4; drawing it over the ground
    // would let that show through.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
    painter.drawImage(0, 0, picture);
    painter.setCompositionMode(QPainter::CompositionMode_Plus);
    painter.setOpacity(material.color.opacity);
    painter.drawImage(0, 0, picture);
    return surface;
}
} // namespace

Texture addTexture(Files &files, const RenderScene &scene, const RenderMaterial &material)
{
    if (material.picture < 0)
        return {};
    const Picture &picture = *scene.pictures[material.picture];
    QImage image = picture.image();
    if (image.isNull())
        return {};
    const bool holes = material.flags & TextureBlackIsClear, laid = holes || image.hasAlphaChannel();
    // Without laying, an opacity below 1 is left to the caller.
    const bool clear = laid && (material.opacityBeneath < 1 || material.color.opacity < 1);
    QString path = u"textures/t"_s + QString::fromLatin1(picture.digest.toHex().left(12));
    if (laid)
        path += u"-%1-%2"_s.arg(beneath(material).rgba(), 0, 16).arg(qRound(material.color.opacity * 100));
    // The dot ends the name, so "-4" cannot match "-40" while the ending is still unknown.
    path += u'.';
    for (const auto &[known, content] : files)
        if (known.startsWith(path))
            return {known, clear};
    // Empty bytes send a laid picture into the PNG branch below.
    QByteArray file = laid ? QByteArray() : lightPicture(picture.file);
    const bool jpeg = file.startsWith("\xff\xd8");
    if (!jpeg && !file.startsWith("\x89PNG")) {
        if (laid)
            image = laidOn(material, holes ? withHolesIn(image, 0) : image);
        QBuffer buffer;
        image.convertToFormat(clear ? QImage::Format_ARGB32 : QImage::Format_RGB32).save(&buffer, "png");
        file = buffer.data();
    }
    path += jpeg ? u"jpg"_s : u"png"_s;
    files.emplace_back(path, file);
    return {path, clear};
}

} // namespace converters
