// Saving and arranging a picture of 3000 × 3000 pixels. What each may cost stands in docs/output.md.
// The column CPU adds up all threads.

#include "bench/house/house.h"
#include "companions/imagefx/imagefx.h"
#include "engine/pictures.h"
#include "engine/session.h"
#include "engine/snapshot.h"
#include "platform/files.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace
{
constexpr QSize Size(3000, 3000);

struct Scene {
    Scene()
    {
        makeHouse({1, 0, 500'000});
        Qmi_SetScreenSize(PanePerspective, Size.width(), Size.height());
        Qmi_ViewWholePerspective(0);
    }
    const Engine engine;
};

void save(benchmark::State &state)
{
    const Scene scene;
    const QTemporaryDir folder;
    for (auto _ : state)
        replaceFile(folder.filePath(QStringLiteral("house.bmp")),
                    bitmapFile(PictureSnapshot(PanePerspective, Size).render()));
}
BENCHMARK(save)->Iterations(1)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

/// 0 watercolour, 1 pencil, 2 stipple, each at its costliest level.
void effect(benchmark::State &state)
{
    static const QImage picture = [] {
        const Scene scene;
        return Qmi_RenderPicture(PanePerspective, Size);
    }();
    for (auto _ : state)
        benchmark::DoNotOptimize(state.range() == 0
                                     ? QMIL_WaterColorPaint(picture, 6)
                                     : QMIL_LineDrawing(picture, {8, 3, 5, 50, 30}, state.range() == 1 ? 2 : 0));
}
BENCHMARK(effect)->DenseRange(0, 2)->Iterations(1)->MeasureProcessCPUTime()->UseRealTime()->Unit(
    benchmark::kMillisecond);
} // namespace

BENCHMARK_MAIN();
