#include "converters/model/textures.h"

#include "engine/pictures.h"

#include <QBuffer>

using namespace engine;
using namespace Qt::StringLiterals;

namespace converters
{

static bool hasHoles(const RenderMaterial &material) { return material.flags & TextureBlackIsClear; }

bool isCutOut(const RenderMaterial &material) { return hasHoles(material) && material.opacityBeneath < 1; }

/// What shows in the place of black: nothing, or the colour beneath.
static QRgb colourOfHoles(const RenderMaterial &material)
{
    const Color3 &base = material.color.base;
    return isCutOut(material) ? 0 : QColor::fromRgbF(float(base.r), float(base.g), float(base.b)).rgb();
}

QString addTexture(Files &files, const RenderScene &scene, const RenderMaterial &material)
{
    if (material.picture < 0)
        return {};
    const Picture &picture = *scene.pictures[material.picture];
    const bool holes = hasHoles(material);
    QString path = u"textures/t"_s + QString::fromLatin1(picture.digest.toHex().left(12)) +
                   (holes ? u'-' + QString::number(colourOfHoles(material), 16) : QString()) + u'.';
    for (const auto &[known, content] : files)
        if (known.startsWith(path))
            return known;
    QImage image = picture.image();
    if (image.isNull())
        return {};
    QByteArray file = holes ? QByteArray() : lightPicture(picture.file);
    const bool jpeg = file.startsWith("\xff\xd8");
    if (holes)
        image = withHolesIn(image, colourOfHoles(material));
    if (!jpeg && !file.startsWith("\x89PNG")) {
        QBuffer buffer;
        image.save(&buffer, "png");
        file = buffer.data();
    }
    path += jpeg ? u"jpg"_s : u"png"_s;
    files.emplace_back(path, file);
    return path;
}

} // namespace converters
