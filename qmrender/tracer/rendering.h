#pragma once
// A scene file on its way to a picture (docs/rendering.md).

#include "engine/files/renderfile.h"
#include "engine/render/vision.h"

#include <atomic>
#include <functional>

namespace qmrender
{

constexpr int LargestSide = 10000;

struct Order {
    QSize size;
    engine::Vision vision;
    int passes = 128;   // paths for each pixel
    double seconds = 0; // above 0: it ends after this time, if the passes are not done before
};

/// Both are called on the thread that renders, and may be empty.
struct Watcher {
    std::function<void(double done)> progress;   // 0 to 1
    std::function<void(const QImage &)> picture; // soon a rough one, then ever better ones
};

/// Nothing when the file is missing or damaged.
std::optional<engine::RenderScene> readScene(const QString &path);

/// Uses all cores. After `stop` it gives the picture as far as it has come. Throws std::bad_alloc.
QImage render(const engine::RenderScene &scene, const Order &order, const std::atomic<bool> &stop = false,
              const Watcher &watcher = {});

} // namespace qmrender
