/*
 * Shrinks a PNG while it is being decoded, with one line of the file in memory at a time. `spans`
 * works out once for each direction which pixels go into one of the smaller picture and with what
 * shares; `mean` shrinks a line across, and `readSmallerPng` adds up the shrunk lines from top to
 * bottom. `PngLines` wraps libpng: `begin` has to succeed before lines are read or sizes asked
 * for. Colours are weighted with their cover all the way, so the sums are premultiplied.
 */
#include "formats/pnglines.h"

#include <QColorSpace>
#include <QIODevice>
#include <array>
#include <png.h>

namespace
{
// As many as 16384 by 16384.
constexpr qint64 MostPixels = 1 << 28; // a small file may claim to hold more than anyone would wait for

using Sum = std::array<float, 4>; // red, green, blue, cover

/// The pixels or lines that one of the smaller picture covers, from the first to the last.
struct Span {
    int first, last;
    float ofFirst, ofLast, ofOthers; // their shares of it

    // The first is asked about before the last: where a span is a single pixel, `ofFirst` already
    // holds its full share.
    float share(int i) const { return i == first ? ofFirst : i == last ? ofLast : ofOthers; }
};

std::vector<Span> spans(int from, int to)
{
    std::vector<Span> all(to);
    for (int i = 0; i < to; ++i) {
        const double start = double(i) * from / to, end = double(i + 1) * from / to, one = double(to) / from;
        // From 10 to 4, each covers 2.5: the first takes pixels 0 to 2 with shares 0.4, 0.4 and
        // 0.2, the second 2 to 4 with 0.2, 0.4 and 0.4. Pixel 2 belongs to both. The bound at
        // `from` catches an end that rounding pushed beyond the last pixel.
        const int first = int(start), last = std::min(int(std::ceil(end)), from) - 1;
        all[i] = {first, last, float((std::min(first + 1.0, end) - start) * one), float((end - last) * one),
                  float(one)};
    }
    return all;
}

Sum mean(const uchar *line, const Span &span)
{
    // Weighted with the cover, so that the hidden colour of clear pixels does not bleed into their
    // neighbours. Cover is multiplied by 255 to be on the same scale, and one division at the end
    // brings all four back to 0 to 255.
    const auto colour = [line](int x) {
        const uchar *p = line + 4 * qsizetype(x);
        return std::array<quint32, 4>{quint32(p[0] * p[3]), quint32(p[1] * p[3]), quint32(p[2] * p[3]),
                                      quint32(p[3] * 255)};
    };
    // The inner pixels share one weight, so they are added as whole numbers and weighted once.
    std::array<quint32, 4> others{};
    for (int x = span.first + 1; x < span.last; ++x)
        for (size_t i = 0; i < 4; ++i)
            others[i] += colour(x)[i];
    const auto first = colour(span.first), last = colour(span.last);
    // In a span of one pixel first and last are the same, which must not count twice.
    const float ofLast = span.last > span.first ? span.ofLast : 0;
    Sum sum;
    for (size_t i = 0; i < 4; ++i)
        sum[i] = (float(first[i]) * span.ofFirst + float(others[i]) * span.ofOthers + float(last[i]) * ofLast) / 255;
    return sum;
}

class PngLines
{
public:
    // Only warnings get a function, which swallows them. Errors keep the library's own handling,
    // which jumps back to the last `setjmp`.
    explicit PngLines(QIODevice &file)
        : m_png(png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, [](png_structp, const char *) {})),
          m_info(png_create_info_struct(m_png))
    {
        png_set_read_fn(m_png, &file, [](png_structp png, png_bytep to, size_t length) {
            // A short read has to become an error, or the library would go on with bytes that were
            // never filled.
            if (static_cast<QIODevice *>(png_get_io_ptr(png))->read(reinterpret_cast<char *>(to), qint64(length)) !=
                qint64(length))
                png_error(png, "cut short");
        });
    }
    ~PngLines() { png_destroy_read_struct(&m_png, &m_info, nullptr); }
    PngLines(const PngLines &) = delete;
    PngLines &operator=(const PngLines &) = delete;

    // The library jumps out of these at an error, so they have nothing to destroy.
    bool begin()
    {
        if (setjmp(png_jmpbuf(m_png)))
            return false;
        png_read_info(m_png, m_info);
        // Whatever the file holds, lines come out with four bytes a pixel: palettes and low depths
        // are expanded, 16 bits reduced to 8, grey spread over three colours, missing cover filled
        // with 255. The line buffer and `mean` count on it.
        png_set_expand(m_png);
        png_set_scale_16(m_png);
        png_set_gray_to_rgb(m_png);
        png_set_add_alpha(m_png, 0xff, PNG_FILLER_AFTER);
        png_read_update_info(m_png, m_info);
        return png_get_interlace_type(m_png, m_info) == PNG_INTERLACE_NONE;
    }
    bool read(uchar *line)
    {
        // The jump point set in `begin` is dead once that has returned, so reading a line sets its
        // own.
        if (setjmp(png_jmpbuf(m_png)))
            return false;
        png_read_row(m_png, line, nullptr);
        return true;
    }

    QSize size() const { return {int(png_get_image_width(m_png, m_info)), int(png_get_image_height(m_png, m_info))}; }
    bool isClear() const
    {
        return png_get_color_type(m_png, m_info) & PNG_COLOR_MASK_ALPHA || png_get_valid(m_png, m_info, PNG_INFO_tRNS);
    }
    QColorSpace colours() const
    {
        png_charp name = nullptr;
        png_bytep profile = nullptr;
        png_uint_32 length = 0;
        int packing = 0;
        if (!png_get_iCCP(m_png, m_info, &name, &packing, &profile, &length))
            return {};
        return QColorSpace::fromIccProfile(QByteArray(reinterpret_cast<char *>(profile), qsizetype(length)));
    }

private:
    // Declared before `m_info`, which is made from it.
    png_structp m_png;
    png_infop m_info;
};
} // namespace

QImage readSmallerPng(QIODevice &file, const QSize &size)
{
    PngLines png(file);
    // Checked before any buffer is sized by what the file claims.
    if (!png.begin() || qint64(png.size().width()) * png.size().height() > MostPixels)
        return {};
    const std::vector<Span> columns = spans(png.size().width(), size.width());
    std::vector<uchar> pixels(4 * size_t(png.size().width()));
    std::vector<Sum> line(columns.size()), sums(columns.size());
    QImage picture(size, QImage::Format_ARGB32_Premultiplied);
    int y = 0, read = -1;
    for (const Span &rows : spans(png.size().height(), size.height())) {
        std::ranges::fill(sums, Sum{});
        for (int row = rows.first; row <= rows.last; ++row) {
            if (row > read) { // the last one of a span may be the first of the next
                // The picture is null when its memory could not be had, so no line is read for
                // nothing.
                if (picture.isNull() || !png.read(pixels.data()))
                    return {};
                std::ranges::transform(columns, line.begin(),
                                       [&](const Span &span) { return mean(pixels.data(), span); });
                read = row;
            }
            // `line` outlives the span, so a row on the border is decoded once and weighed twice,
            // with the share that each span has of it.
            for (size_t x = 0; x < line.size(); ++x)
                for (size_t i = 0; i < 4; ++i)
                    sums[x][i] += line[x][i] * rows.share(row);
        }
        // The shares of a span add up to 1, so the sums stay within 0 to 255 and adding a half
        // rounds them.
        std::ranges::transform(sums, reinterpret_cast<QRgb *>(picture.scanLine(y++)), [](const Sum &sum) {
            return qRgba(int(sum[0] + 0.5f), int(sum[1] + 0.5f), int(sum[2] + 0.5f), int(sum[3] + 0.5f));
        });
    }
    picture.convertTo(png.isClear() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    picture.setColorSpace(png.colours());
    return picture;
}
