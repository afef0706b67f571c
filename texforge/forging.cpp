/*
 * Pulls a cut-out of a photograph straight and writes it as a texture file or an ordinary picture.
 * naturalSize measures the cut-out, textureSize rounds such a size to powers of two, and treated
 * samples the photograph into the size it is given before it brightens the result. Saving reads
 * the material block of the source before it replaces the target, because both may be the same
 * file.
 */
#include "texforge/forging.h"

#include "engine/materialblock.h"
#include "engine/pictures.h"
#include "platform/files.h"

#include <QBuffer>
#include <QFileInfo>
#include <QPainter>
#include <span>

using namespace Qt::StringLiterals;

namespace texforge
{

// With y down, a clockwise turn between two edges has a cross product above 0; the whole
// photograph gives 1 at each corner. The limit also refuses corners that lie almost on one line.
bool isConvex(const QPolygonF &corners)
{
    for (int i = 0; i < 4; ++i) {
        const QPointF a = corners[(i + 1) % 4] - corners[i], b = corners[(i + 2) % 4] - corners[(i + 1) % 4];
        if (a.x() * b.y() - a.y() * b.x() < 1e-4)
            return false;
    }
    return true;
}

QSize naturalSize(const QSize &photo, const Treatment &treatment)
{
    const QPolygonF at = QTransform::fromScale(photo.width(), photo.height()).map(treatment.corners);
    const auto longer = [&](int a, int b, int c, int d) {
        return std::max(1, qRound(std::max(QLineF(at[a], at[b]).length(), QLineF(at[c], at[d]).length())));
    };
    // A slanted cut-out has opposite sides of unequal length, and the longer one counts: a far
    // edge of 160 pixels and a near one of 320 give 320.
    const QSize size(longer(0, 1, 3, 2), longer(0, 3, 1, 2));
    return treatment.quarterTurns % 2 ? size.transposed() : size;
}

QSize textureSize(const QSize &natural, int longest)
{
    const double scale = std::min(1.0, double(longest) / std::max(natural.width(), natural.height()));
    // Rounds the exponent, not the side: 4000 x 1500 with `longest` 1024 shrinks to 1024 x 384,
    // and 384, about 2 to the power 8.58, becomes 512.
    const auto nearest = [&](int side) { return 1 << std::lround(std::log2(std::max(1.0, side * scale))); };
    return {nearest(natural.width()), nearest(natural.height())};
}

QImage treated(const QImage &photo, const Treatment &treatment, const QSize &size)
{
    // Pulling straight only samples, so the photograph is first made about as fine as the result.
    const QSize natural = naturalSize(photo.size(), treatment);
    // The larger ratio counts, so that the reduced photograph is not too coarse in either
    // direction.
    const double scale = std::max(double(size.width()) / natural.width(), double(size.height()) / natural.height());
    const QImage source = scale < 1 ? photo.scaled((photo.size() * scale).expandedTo({1, 1}), Qt::IgnoreAspectRatio,
                                                   Qt::SmoothTransformation)
                                    : photo;
    QPolygonF from = QTransform::fromScale(source.width(), source.height()).map(treatment.corners);
    // After one turn the lower left corner comes first and so lands at the upper left.
    std::rotate(from.begin(), from.end() - treatment.quarterTurns % 4, from.end());
    // A polygon made from a rectangle ends with its first point again, but quadToQuad takes
    // exactly four.
    QPolygonF to(QRectF({}, size));
    to.removeLast();

    QImage result(size, photo.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    result.fill(photo.hasAlphaChannel() ? Qt::transparent : Qt::white);
    if (QTransform straight; QTransform::quadToQuad(from, to, straight)) {
        QPainter painter(&result);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.setTransform(straight);
        painter.drawImage(0, 0, source);
    }
    if (treatment.brightness == 0)
        return result;
    std::array<int, 256> level{}; // a curve that leaves black and white where they are
    // At brightness 60 the exponent is 0.5 and level 64 becomes 128; at -60 it is 2, which
    // darkens.
    for (int i = 0; i < 256; ++i)
        level[i] = qRound(255 * std::pow(i / 255.0, std::exp2(-treatment.brightness / 60.0)));
    for (QRgb &pixel : std::span(reinterpret_cast<QRgb *>(result.bits()), size_t(size.width()) * size.height()))
        pixel = qRgba(level[qRed(pixel)], level[qGreen(pixel)], level[qBlue(pixel)], qAlpha(pixel));
    return result;
}

std::optional<QSizeF> realSizeOf(const QString &path)
{
    const std::optional<QtbFile> file = OpenQTB(path);
    const auto mapping = file ? file->block().mapping() : std::nullopt;
    return mapping && mapping->realSize ? std::optional(QSizeF(mapping->width, mapping->height)) : std::nullopt;
}

bool saveTexture(const QString &path, QImage picture, std::optional<QSizeF> realSize, const QString &source,
                 const QSize &natural)
{
    const std::optional<QtbFile> former = OpenQTB(source);
    if (!former && QStringList{u"bmp"_s, u"jpg"_s, u"jpeg"_s, u"png"_s}.contains(QFileInfo(path).suffix().toLower()))
        return savePicture(path, picture);
    MaterialBlock block = former && !former->block().isColor() ? former->block() : MaterialBlock::standard();
    TextureFileMapping mapping = block.mapping().value_or(TextureFileMapping());
    // Without a real size, former millimetres give way to 1; a mapping that had none either keeps
    // its values.
    if (realSize || mapping.realSize) {
        mapping.width = realSize ? realSize->width() : 1;
        mapping.height = realSize ? realSize->height() : 1;
    }
    mapping.realSize = realSize.has_value();
    if (picture.hasAlphaChannel() && makeHolesBlack(picture))
        mapping.flags |= TextureBlackIsClear;
    block.setMapping(mapping);
    keepOriginalSize(block, natural);
    return replaceFile(path, textureBitmap(picture) + block.bytes()) == WriteResult::Done;
}

bool savePicture(const QString &path, const QImage &picture)
{
    QBuffer file;
    const QString type = QFileInfo(path).suffix().toLower();
    QImage whole = picture;
    if (picture.hasAlphaChannel() && type != u"png"_s) { // only that keeps what is clear
        whole = QImage(picture.size(), QImage::Format_RGB32);
        whole.fill(Qt::white);
        QPainter(&whole).drawImage(0, 0, picture);
    }
    // The picture is encoded in memory first, so a failure there leaves the old file untouched.
    return whole.save(&file, type.toLatin1(), 92) && replaceFile(path, file.data()) == WriteResult::Done;
}

} // namespace texforge
