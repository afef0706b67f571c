/*
 * Decodes a picture once into a chain of halved copies and answers how much light and cover lies
 * around a place in it. The constructor builds the chain down to one pixel; at() picks a level by
 * the blur, blends neighbouring pixels there and, if needed, mixes in the next level.
 * texturePicture() hands out shared results from a cache limited by bytes, whose mutex guards the
 * look-up but not the decoding.
 */
#include "engine/render/texturepicture.h"

#include "engine/pictures.h"
#include "engine/render/tones.h"

#include "engine/render/keptpictures.h"

#include <QCache>
#include <QPainter>
#include <emmintrin.h>

namespace engine
{

namespace
{
constexpr int SmallestSide = 32;

/// With all smaller copies.
qint64 bytesOf(QSize size, int largestSide)
{
    // At least one pixel each way. Every copy has a quarter of the pixels of the one before, so
    // the sum stays near 4/3 of the first.
    size = size.expandedTo({1, 1}).boundedTo({largestSide, largestSide});
    return qint64(size.width()) * size.height() * 4 * 4 / 3;
}

QImage signOfAbsence()
{
    QImage image(64, 64, QImage::Format_RGB32);
    image.fill(QColor(225, 225, 225));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(170, 170, 170), 2));
    painter.drawRect(image.rect());
    painter.setPen(QPen(QColor(210, 60, 60), 4, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(20, 20, 44, 44);
    painter.drawLine(44, 20, 20, 44);
    return image;
}
} // namespace

TexturePicture::TexturePicture(const QImage &picture, bool blackIsTransparent, int largestSide)
{
    QImage image = blackIsTransparent ? withHolesIn(picture, 0) : picture;
    const auto format = image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    for (QSize size = image.size().boundedTo({largestSide, largestSide});;) {
        image = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(format);
        // Level::at() finds a row at top * width, so rows must follow each other without padding.
        if (image.isNull() || image.bytesPerLine() != 4 * image.width())
            image = image.isNull() ? signOfAbsence().scaled(size) : image.copy();
        // The pointer stays valid because the level's own QImage shares these pixels and keeps
        // them alive.
        m_levels.push_back({image, reinterpret_cast<const QRgb *>(image.constBits()), image.width(), image.height()});
        if (size == QSize(1, 1))
            break;
        size = QSize(size.width() / 2, size.height() / 2).expandedTo({1, 1});
    }
    // Turns a blur given as a share into pixels: 1024 by 256 gives 512, so a blur of 1/128 spans 4
    // pixels.
    m_side = std::sqrt(float(m_levels[0].width) * float(m_levels[0].height));
}

/// The place lies within the picture, from its top left corner.
QRgb TexturePicture::Level::at(glm::vec2 place) const
{
    // In 256ths of a pixel, counted from pixel centres: with a width of 4, 0.5 gives 384, halfway
    // between columns 1 and 2. Below zero the last column blends into the first, as the picture
    // repeats.
    const int x = int(place.x * float(width * 256)) - 128, y = int(place.y * float(height * 256)) - 128;
    const int left = x < 0 ? width - 1 : x >> 8, right = left + 1 < width ? left + 1 : 0;
    const int top = y < 0 ? height - 1 : y >> 8, bottom = top + 1 < height ? top + 1 : 0;
    const QRgb *upper = pixels + top * width, *lower = pixels + bottom * width;
    // What mixed() does, for both columns at once and then between them.
    const auto both = [&](const QRgb *row) {
        return _mm_unpacklo_epi8(_mm_set_epi32(0, 0, int(row[right]), int(row[left])), _mm_setzero_si128());
    };
    const auto mix = [](__m128i a, __m128i b, int share) {
        // The difference may wrap around in 16 bits, but the sum is at most 255 * 256 + 128 and
        // comes out right.
        const __m128i change = _mm_mullo_epi16(_mm_sub_epi16(b, a), _mm_set1_epi16(short(share)));
        return _mm_srli_epi16(_mm_add_epi16(_mm_add_epi16(_mm_slli_epi16(a, 8), change), _mm_set1_epi16(128)), 8);
    };
    const __m128i columns = mix(both(upper), both(lower), y & 255);
    const __m128i colour = mix(columns, _mm_srli_si128(columns, 8), x & 255);
    return QRgb(_mm_cvtsi128_si32(_mm_packus_epi16(colour, colour)));
}

glm::vec4 TexturePicture::at(glm::vec2 place, float blur) const
{
    // Also catches what is not a number; int() below is undefined for values it cannot hold.
    if (!(std::abs(place.x) + std::abs(place.y) < 1e9f))
        place = {0, 0};
    const auto within = [](float v) {
        const float rest = v - float(int(v));
        return rest < 0 ? rest + 1 : rest;
    };
    place = {within(place.x), 1 - within(place.y)};
    // The bits of a float are its logarithm, nearly.
    const int depth = (std::bit_cast<int>(std::max(1.0f, blur * m_side)) - std::bit_cast<int>(1.0f)) >> 15;
    // Two levels are mixed only halfway between them, which looks the same and saves half of the second look-ups.
    const int last = int(m_levels.size()) - 1, level = std::min((depth + 64) >> 8, last);
    // A blur of 3 pixels gives depth 384, level 1 and share 128, an even mix with level 2. Depth
    // 300 gives a negative share, so level 1 alone.
    const int share = 2 * (depth - level * 256 - 64);
    QRgb colour = m_levels[level].at(place);
    if (share > 0 && level < last)
        colour = mixed(colour, m_levels[level + 1].at(place), quint32(share));
    if (qAlpha(colour) == 255)
        return {lightOf(colour), 1};
    // The table of light is not linear, so the cover must be divided out first.
    return {lightOf(qUnpremultiply(colour)), float(qAlpha(colour)) / 255};
}

int largestTextureSide(std::span<const QSize> sizes)
{
    // From a power of two the sides run like 1024, 768, 512, 384 and meet SmallestSide exactly,
    // which ends the search even over budget.
    for (int side = LongestShownSide;; side = std::has_single_bit(unsigned(side)) ? side * 3 / 4 : side * 2 / 3) {
        qint64 bytes = 0;
        for (const QSize size : sizes)
            bytes += bytesOf(size, side);
        if (bytes <= TextureBudget || side == SmallestSide)
            return side;
    }
}

namespace
{
struct Entry {
    std::once_flag once;
    std::shared_ptr<const TexturePicture> result;
};
using Key = std::pair<QByteArray, std::pair<bool, qint64>>;
std::mutex mutex;
auto &known = *new QCache<Key, std::shared_ptr<Entry>>(TextureBudget); // workers may outlast main()
} // namespace

void forgetTexturePictures()
{
    const std::lock_guard lock(mutex);
    known.clear();
}

std::shared_ptr<const TexturePicture> texturePicture(const Ref<Picture> &picture, bool blackIsTransparent,
                                                     int largestSide)
{
    if (!picture)
        return nullptr;
    const qint64 bytes = bytesOf(picture->size(), largestSide);
    // The bytes stand for the size kept, so limits that don't shrink a picture share one entry.
    const Key key{picture->digest, {blackIsTransparent, bytes}};
    std::unique_lock lock(mutex);
    const std::shared_ptr<Entry> *found = known.object(key);
    const std::shared_ptr<Entry> entry = found ? *found : std::make_shared<Entry>();
    // The cache owns this pointer and may delete it at once if the cost is too high; the copy in
    // `entry` lives on.
    if (!found)
        known.insert(key, new std::shared_ptr<Entry>(entry), bytes);
    lock.unlock(); // several pictures are decoded at once
    std::call_once(entry->once, [&] {
        // Holes are exact black, which a smaller picture would mix with what is around them.
        const QImage image = picture->takeImage(blackIsTransparent ? LongestShownSide : largestSide);
        entry->result =
            std::make_shared<TexturePicture>(image.isNull() ? signOfAbsence() : image, blackIsTransparent, largestSide);
    });
    return entry->result;
}

} // namespace engine
