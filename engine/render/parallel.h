#pragma once
// Loops over all processor cores.

// Qt's word `emit` is a function's name there.
#pragma push_macro("emit")
#undef emit
#include <tbb/parallel_for.h>
#pragma pop_macro("emit")

#include <QImage>
#include <span>

namespace engine
{

/// Calls `work(y, pixels)` for all rows of a picture of 32 bits.
template <class F> void forEachRow(QImage &picture, F &&work)
{
    uchar *bits = picture.bits();
    const qsizetype stride = picture.bytesPerLine();
    tbb::parallel_for(tbb::blocked_range<int>(0, picture.height(), 16), [&](const auto &rows) {
        for (int y = rows.begin(); y < rows.end(); ++y)
            work(y, std::span(reinterpret_cast<QRgb *>(bits + y * stride), size_t(picture.width())));
    });
}

} // namespace engine
