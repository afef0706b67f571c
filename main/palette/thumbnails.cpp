#include "main/palette/thumbnails.h"

#include "controls/pictures.h"
#include "engine/colorsample.h"
#include "engine/files.h"
#include "engine/materials.h"
#include "engine/pictures.h"
#include "formats/filekinds.h"
#include "main/materials/textures.h"

#include <QApplication>
#include <QFileInfo>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace
{

std::optional<TextureFileMapping> mappingOf(const std::optional<QtbFile> &file)
{
    TextureFileMapping mapping;
    return file && GetTextureData(*file, mapping) == 0 ? std::optional(mapping) : std::nullopt;
}

QImage fitted(const QImage &picture, const QSize &size)
{
    return picture.scaled(picture.size().scaled(size, Qt::KeepAspectRatio).expandedTo({1, 1}), Qt::IgnoreAspectRatio,
                          Qt::SmoothTransformation);
}

/// A texture that knows its real size is laid in its true proportion, as often as the box takes it.
QImage textureSample(const QString &path, const QImage &picture, const QSize &size)
{
    const auto mapping = mappingOf(OpenQTB(path));
    if (!mapping || !mapping->realSize || !(mapping->width > 0) || !(mapping->height > 0))
        return fitted(picture.scaled(originalSize(path).scaled(picture.size(), Qt::KeepAspectRatio).expandedTo({1, 1}),
                                     Qt::IgnoreAspectRatio, Qt::SmoothTransformation),
                      size);
    const QSize tile = QSizeF(mapping->width, mapping->height).scaled(size, Qt::KeepAspectRatio).toSize();
    QImage sample(size, QImage::Format_RGB32);
    const QBrush tiles(picture.scaled(tile.expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    QPainter(&sample).fillRect(sample.rect(), tiles);
    return sample;
}

/// Softly rounded, with a faint edge that tells a white wallpaper from the ground.
QImage framed(const QImage &picture, double ratio)
{
    QImage result(picture.size(), QImage::Format_ARGB32_Premultiplied);
    result.fill(Qt::transparent);
    QPainter painter(&result);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(picture);
    painter.drawRoundedRect(result.rect(), 4 * ratio, 4 * ratio);
    painter.setPen(QColor(0, 0, 0, 28));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(QRectF(result.rect()).adjusted(0.5, 0.5, -0.5, -0.5), 4 * ratio, 4 * ratio);
    return result;
}

QImage sign(const QString &name, double ratio)
{
    QImage picture = Pictures::icon(name).pixmap(QSize(36, 36), ratio).toImage();
    picture.setDevicePixelRatio(1);
    return picture;
}

} // namespace

QString thumbnailKey(const PaletteFileInfo &file) { return file.color >= 0 ? QString::number(file.color) : file.path; }

ThumbnailGrid::Loader thumbnailLoader(PaletteKind kind, const PaletteFiles &files)
{
    QHash<QString, ColorRecord> colors;
    for (const PaletteFileInfo &file : files)
        if (QString name; file.color >= 0)
            Qmi_GetColor(file.color, colors[thumbnailKey(file)], name);
    const double ratio = qApp->devicePixelRatio();
    const QImage drawing = sign(u"palette/drawing"_s, ratio), damaged = sign(u"palette/damaged"_s, ratio);

    return [=](const QString &path, const QSize &size) {
        if (colors.contains(path))
            return framed(drawColorSample(colors[path], size, Qt::white, true), ratio);
        if (fileKind(path) == FileDxf)
            return drawing;
        const QImage picture = kind == PaletteKind::Texture ? readTexturePicture(path) : readPicture(path);
        if (picture.isNull())
            return damaged;
        QImage shown =
            framed(kind == PaletteKind::Texture ? textureSample(path, picture, size) : fitted(picture, size), ratio);
        ColorRecord color;
        if (QString name; kind == PaletteKind::Color && Qmi_LoadColorFile(path, color, name) == 0)
            shown.setText(ThumbnailGrid::CaptionKey, name);
        return shown;
    };
}

QString statusText(PaletteKind kind, const PaletteFileInfo &file)
{
    if (rootSettingStem(kind).isEmpty()) // the file of a pack is only its picture
        return file.caption;
    QString text;
    if (kind == PaletteKind::Parts && fileKind(file.path) != FileDxf) {
        Qmi_GetFileComment(file.path, text);
    } else if (kind == PaletteKind::Texture) {
        const auto texture = OpenQTB(file.path);
        if (const auto mapping = mappingOf(texture)) {
            Qmi_QTBGetAttributeData(*texture, u"コメント"_s, text);
            text += (mapping->realSize ? u" (サイズ：%1×%2mm) "_s : u" (反復回数：%1×%2) "_s)
                        .arg(mapping->width)
                        .arg(mapping->height);
        }
    }
    return text + u" ["_s + (file.color >= 0 ? file.caption : pictureFileName(file.path)) + u']';
}
