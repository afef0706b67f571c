#include "converters/model/textures.h"

#include <QBuffer>

using namespace engine;
using namespace Qt::StringLiterals;

namespace converters
{

bool isCutOut(const RenderMaterial &material)
{
    constexpr int BlackIsTransparent = 2;
    return (material.flags & BlackIsTransparent) && material.opacityBeneath < 1;
}

QString addTexture(Files &files, const RenderScene &scene, const RenderMaterial &material)
{
    if (material.picture < 0)
        return {};
    const Picture &picture = *scene.pictures[material.picture];
    const bool cutOut = isCutOut(material), jpeg = !cutOut && picture.file.startsWith("\xff\xd8");
    const QString ending = jpeg ? u".jpg"_s : cutOut ? u"a.png"_s : u".png"_s;
    const QString path = u"textures/t"_s + QString::fromLatin1(picture.digest.toHex().left(12)) + ending;
    if (std::ranges::count(files, path, &Files::value_type::first))
        return path;
    QImage image = picture.image();
    if (image.isNull())
        return {};
    QBuffer buffer;
    if (cutOut) {
        image.convertTo(QImage::Format_ARGB32);
        for (QRgb &pixel : std::span(reinterpret_cast<QRgb *>(image.bits()), size_t(image.width()) * image.height()))
            pixel = pixel & 0xffffff ? pixel : 0;
    }
    if (!jpeg)
        image.save(&buffer, "png");
    files.emplace_back(path, jpeg ? picture.file : buffer.data());
    return path;
}

} // namespace converters
