#include "formats/pnglines.h"

#include <QColorSpace>
#include <QIODevice>
#include <array>
#include <png.h>

namespace
{
constexpr qint64 MostPixels = 1 << 28; // a small file may claim to hold more than anyone would wait for

using Sum = std::array<float, 4>; // red, green, blue, cover

/// How much of a pixel or line lies on the smaller one where it begins, and how much on the next.
struct Share {
    int to;
    float here, next;
};

std::vector<Share> shares(int from, int to)
{
    std::vector<Share> all(from);
    for (int i = 0; i < from; ++i) {
        const double start = double(i) * to / from, end = std::min(double(i + 1) * to / from, double(to));
        const int first = std::min(int(start), to - 1);
        const double edge = std::min(end, first + 1.0);
        all[i] = {first, float(edge - start), float(end - edge)};
    }
    return all;
}

void add(std::vector<Sum> &sums, const std::vector<Sum> &line, float share)
{
    for (size_t x = 0; x < line.size(); ++x)
        for (size_t i = 0; i < 4; ++i)
            sums[x][i] += line[x][i] * share;
}

class PngLines
{
public:
    explicit PngLines(QIODevice &file)
        : m_png(png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, [](png_structp, const char *) {})),
          m_info(png_create_info_struct(m_png))
    {
        png_set_read_fn(m_png, &file, [](png_structp png, png_bytep to, size_t length) {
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
        png_set_expand(m_png);
        png_set_scale_16(m_png);
        png_set_gray_to_rgb(m_png);
        png_set_add_alpha(m_png, 0xff, PNG_FILLER_AFTER);
        png_read_update_info(m_png, m_info);
        return png_get_interlace_type(m_png, m_info) == PNG_INTERLACE_NONE;
    }
    bool read(uchar *line)
    {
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
    png_structp m_png;
    png_infop m_info;
};
} // namespace

QImage readSmallerPng(QIODevice &file, const QSize &size)
{
    PngLines png(file);
    if (!png.begin() || qint64(png.size().width()) * png.size().height() > MostPixels)
        return {};
    const std::vector<Share> columns = shares(png.size().width(), size.width());
    const std::vector<Share> rows = shares(png.size().height(), size.height());
    std::vector<uchar> pixels(4 * columns.size());
    std::vector<Sum> line(size.width()), sums(size.width()), next(size.width());
    QImage picture(size, QImage::Format_ARGB32_Premultiplied);
    for (size_t y = 0; y < rows.size(); ++y) {
        if (picture.isNull() || !png.read(pixels.data()))
            return {};
        std::ranges::fill(line, Sum{});
        const uchar *pixel = pixels.data();
        for (const Share &share : columns) {
            const float cover = float(pixel[3]) / 255;
            const Sum colour{float(pixel[0]) * cover, float(pixel[1]) * cover, float(pixel[2]) * cover,
                             float(pixel[3])};
            for (size_t i = 0; i < 4; ++i)
                line[share.to][i] += colour[i] * share.here;
            if (share.next > 0 && share.to + 1 < size.width())
                for (size_t i = 0; i < 4; ++i)
                    line[share.to + 1][i] += colour[i] * share.next;
            pixel += 4;
        }
        add(sums, line, rows[y].here);
        add(next, line, rows[y].next);
        if (y + 1 < rows.size() && rows[y + 1].to == rows[y].to)
            continue;
        auto *to = reinterpret_cast<QRgb *>(picture.scanLine(rows[y].to));
        for (const Sum &sum : sums)
            *to++ = qRgba(int(sum[0] + 0.5f), int(sum[1] + 0.5f), int(sum[2] + 0.5f), int(sum[3] + 0.5f));
        sums.swap(next);
        std::ranges::fill(next, Sum{});
    }
    picture.convertTo(png.isClear() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    picture.setColorSpace(png.colours());
    return picture;
}
