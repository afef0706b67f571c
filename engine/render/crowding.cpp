#include "engine/render/crowding.h"

#include "engine/render/parallel.h"

namespace engine
{

namespace
{
constexpr int Crowded = 4; // lines run together where they take one part of so many

/// How crowded with lines the square around each pixel is: 255 where they take a quarter of it or more. Pale ones don't
/// count.
QImage crowding(const QImage &cover, int reach, int pale)
{
    QImage crowded(cover.size(), cover.format());
    if (crowded.isNull())
        return cover;
    const int width = cover.width(), height = cover.height(), side = 2 * reach + 1;
    const int strong = 255 - pale;
    const qsizetype stride = crowded.bytesPerLine();
    uchar *const bits = crowded.bits();
    tbb::parallel_for(0, height, [&](int y) {
        std::vector<int> columns(width + 2 * reach, 0); // with room at both ends
        for (int line = std::max(y - reach, 0); line <= std::min(y + reach, height - 1); ++line) {
            const uchar *shares = cover.constScanLine(line);
            for (int x = 0; x < width; ++x)
                columns[reach + x] += std::max(shares[x] - pale, 0);
        }
        int sum = std::accumulate(columns.begin(), columns.begin() + std::min(side - 1, width + 2 * reach), 0);
        for (int x = 0; x < width; ++x) {
            sum += columns[x + side - 1];
            bits[y * stride + x] = uchar(std::min(Crowded * sum / (side * side), strong) * 255 / strong);
            sum -= columns[x];
        }
    });
    return crowded;
}

/// For each pixel what `pick` takes, the least or the most, of the square around it.
template <class Pick> QImage pickedAround(const QImage &shares, int reach, const Pick &pick)
{
    QImage picked(shares.size(), shares.format());
    if (picked.isNull())
        return shares;
    const int width = shares.width(), height = shares.height();
    const qsizetype stride = picked.bytesPerLine();
    uchar *const bits = picked.bits();
    tbb::parallel_for(0, height, [&](int y) {
        const auto merge = [&](uchar *row, const uchar *other, int count) {
            for (int x = 0; x < count; ++x)
                row[x] = pick(row[x], other[x]);
        };
        const uchar *own = shares.constScanLine(y);
        std::vector<uchar> columns(own, own + width);
        for (int line = std::max(y - reach, 0); line <= std::min(y + reach, height - 1); ++line)
            merge(columns.data(), shares.constScanLine(line), width);
        uchar *const row = bits + y * stride;
        std::ranges::copy(columns, row);
        if (std::ranges::all_of(columns, [](uchar share) { return share == 0; })) // as in most of a drawing
            return;
        for (int shift = 1; shift <= std::min(reach, width - 1); ++shift) {
            merge(row + shift, columns.data(), width - shift);
            merge(row, columns.data() + shift, width - shift);
        }
    });
    return picked;
}
} // namespace

QImage crowdedAreas(const QImage &cover, float lineWidth, int pale)
{
    const auto lines = [&](float count) { return int(std::ceil(count * lineWidth)); };
    const auto least = [](uchar a, uchar b) { return std::min(a, b); };
    const auto most = [](uchar a, uchar b) { return std::max(a, b); };
    const int near = lines(2.5f);
    return pickedAround(pickedAround(crowding(cover, near, pale), near + lines(12), least), lines(9), most);
}

} // namespace engine
