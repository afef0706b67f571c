/*
 * Resamples 32-bit pictures by mixing neighbouring pixels with weights in 256ths. Between turns a
 * fractional place into two indices and a weight; smoothing uses it on both axes at once,
 * enlarging widens source rows first and then mixes two of them with mixRows(). The source and the
 * target must be different pictures, because rows of one are still read while the other is
 * written.
 */
#include "engine/render/resampling.h"

#include "engine/render/parallel.h"
#include "engine/render/tones.h"

#include <emmintrin.h>

namespace engine
{

namespace
{
const QRgb *rowOf(const QImage &picture, int y) { return reinterpret_cast<const QRgb *>(picture.constScanLine(y)); }

/// A place between two pixels of a row or column.
struct Between {
    int first, second;
    quint32 share; // of the second, in 256ths

    // Clamping first keeps both indices within 0 to count - 1, for places outside the picture too.
    // With count 4, place 2.75 gives fine 704: first 2, second 3, share 192. Place 3.2 is clamped
    // to 768: both indices 3, share 0.
    Between(float place, int count)
    {
        const int fine = std::clamp(int(place * 256), 0, (count - 1) * 256);
        first = fine >> 8;
        second = std::min(first + 1, count - 1);
        share = fine & 255;
    }
};

/// mixed() for two whole rows.
void mixRows(const QRgb *one, const QRgb *other, quint32 share, QRgb *to, int count)
{
    // The weights add up to 256, so a sum is at most 255 * 256 + 128 = 65408 and fits 16 unsigned
    // bits. The shift must therefore be the logical one.
    const __m128i zero = _mm_setzero_si128(), half = _mm_set1_epi16(128);
    const __m128i ofOne = _mm_set1_epi16(short(256 - share)), ofOther = _mm_set1_epi16(short(share));
    const auto mix = [&](__m128i a, __m128i b) {
        return _mm_srli_epi16(
            _mm_add_epi16(_mm_add_epi16(_mm_mullo_epi16(a, ofOne), _mm_mullo_epi16(b, ofOther)), half), 8);
    };
    int x = 0;
    for (; x + 4 <= count; x += 4) {
        const __m128i a = _mm_loadu_si128(reinterpret_cast<const __m128i *>(one + x));
        const __m128i b = _mm_loadu_si128(reinterpret_cast<const __m128i *>(other + x));
        _mm_storeu_si128(reinterpret_cast<__m128i *>(to + x),
                         _mm_packus_epi16(mix(_mm_unpacklo_epi8(a, zero), _mm_unpacklo_epi8(b, zero)),
                                          mix(_mm_unpackhi_epi8(a, zero), _mm_unpackhi_epi8(b, zero))));
    }
    for (; x < count; ++x)
        to[x] = mixed(one[x], other[x], share);
}
} // namespace

bool reuse(QImage &picture, QSize size, QImage::Format format)
{
    // A picture that shares its memory is replaced before reinterpretAsFormat() could detach it
    // and copy pixels for nothing. Neither way clears the pixels, so the caller must write them
    // all.
    if (picture.size() != size || !picture.isDetached() || !picture.reinterpretAsFormat(format))
        picture = QImage(size, format);
    return !picture.isNull();
}

// After Lottes' FXAA (2009): a pixel on an edge becomes the mean of some places along the edge.
void smoothStairs(const QImage &from, QImage &to)
{
    constexpr int Unseen = 10;   // levels of contrast
    constexpr float Longest = 5; // pixels
    const int width = from.width(), height = from.height();
    const QRgb *pixels = rowOf(from, 0);
    const auto at = [&](glm::vec2 place) {
        const Between x(place.x, width), y(place.y, height);
        const QRgb *upper = pixels + y.first * width, *lower = pixels + y.second * width;
        return mixed(mixed(upper[x.first], upper[x.second], x.share), mixed(lower[x.first], lower[x.second], x.share),
                     y.share);
    };
    forEachRow(to, [&](int y, std::span<QRgb> row) {
        std::copy_n(pixels + y * width, width, row.begin());
        if (y == 0 || y == height - 1)
            return;
        const QRgb *upper = pixels + (y - 1) * width, *lower = pixels + (y + 1) * width;
        for (int x = 1; x < width - 1; ++x) {
            const int a = qGreen(upper[x - 1]), b = qGreen(upper[x + 1]);
            const int c = qGreen(lower[x - 1]), d = qGreen(lower[x + 1]);
            // Left minus right and top minus bottom. Their absolute values add up to twice the
            // larger diagonal difference, so pixels stay as they are when neither diagonal differs
            // by more than 10 levels.
            const int across = a + c - b - d, down = a + b - c - d;
            if (std::abs(across) + std::abs(down) <= 2 * Unseen)
                continue;
            // The addend prevents a division by zero. If the left is 200 and the right 100, across
            // is 200, down 0 and shorter 5, so along is (0, 40), clamped to (0, 5): down the edge.
            const float shorter = float(std::min(std::abs(across), std::abs(down)) + Unseen / 2);
            const glm::vec2 place(x, y), along = glm::clamp(glm::vec2(-down, across) / shorter, -Longest, Longest);
            const auto mean = [&](float reach) {
                return mixed(at(place - along * reach), at(place + along * reach), 128);
            };
            // The wide mean reaches up to 2.5 pixels away and may pass the end of the edge. A
            // green outside the range of the five pixels shows that, and the near mean is taken.
            const QRgb near = mean(1 / 6.0f), wide = mixed(near, mean(0.5f), 128);
            const auto [darkest, brightest] = std::minmax({a, b, c, d, qGreen(row[x])});
            row[x] = qGreen(wide) < darkest || qGreen(wide) > brightest ? near : wide;
        }
    });
}

void enlarge(const QImage &from, QImage &to, const QRect &area)
{
    // Matches pixel centres: from 2 pixels to 4, the places are -0.25, 0.25, 0.75 and 1.25, and
    // Between clamps the outer two.
    const auto source = [](int place, int count, int sourceCount) {
        return Between((float(place) + 0.5f) * float(sourceCount) / float(count) - 0.5f, sourceCount);
    };
    const bool sameSize = from.size() == area.size();
    std::vector<Between> columns;
    for (int x = 0; x < area.width() && !sameSize; ++x)
        columns.push_back(source(x, area.width(), from.width()));
    // bits() may detach the picture, so it is called once, before the threads start.
    uchar *const bits = to.bits();
    const qsizetype stride = to.bytesPerLine();
    tbb::parallel_for(tbb::blocked_range<int>(0, area.height(), 64), [&](const auto &rows) {
        std::vector<QRgb> widened[2]; // the last even and the last odd row of the source
        int known[2] = {-1, -1};
        // Neighbouring rows differ in parity, so the two that are mixed do not displace each
        // other, and the second can serve again as the first further down.
        const auto wide = [&](int y) {
            std::vector<QRgb> &row = widened[y % 2];
            if (std::exchange(known[y % 2], y) != y) {
                row.resize(columns.size());
                std::ranges::transform(columns, row.begin(), [narrow = rowOf(from, y)](const Between &x) {
                    return mixed(narrow[x.first], narrow[x.second], x.share);
                });
            }
            return row.data();
        };
        for (int y = rows.begin(); y < rows.end(); ++y) {
            QRgb *row = reinterpret_cast<QRgb *>(bits + (area.top() + y) * stride) + area.left();
            const Between between = source(y, area.height(), from.height());
            if (sameSize)
                std::copy_n(rowOf(from, y), area.width(), row);
            else
                mixRows(wide(between.first), wide(between.second), between.share, row, area.width());
        }
    });
}

} // namespace engine
