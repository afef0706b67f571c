#pragma once
// Loops over all processor cores.

// Qt's word `emit` is a function's name there.
#pragma push_macro("emit")
#undef emit
#include <tbb/global_control.h>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>
#pragma pop_macro("emit")

#include <QImage>
#include <span>

namespace engine
{

/// Calls `work` on this thread. Its loops get the other cores only while no other loops want them.
template <class F> auto inBackground(F &&work)
{
    return tbb::task_arena(tbb::task_arena::automatic, 1, tbb::task_arena::priority::low).execute(work);
}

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
