// What pointing at items of the palette costs. Needs a display; takes the files of a folder and those below it:
//
//     proppane-bench FOLDER

#include "controls/style.h"
#include "proppane/proppane.h"
#include "proppane/window.h"

#include <QtWidgets>
#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;
using namespace proppane;

namespace
{
// Set in main() before the benchmarks run; filesOf() reads it afresh on each call.
QString folder;

QStringList filesOf(PropPaneKind kind)
{
    QStringList files;
    const QString pattern = kind == PropPaneKind::Part ? u"*.q3d"_s : u"*.qtb"_s;
    for (QDirIterator file(folder, {pattern}, QDir::Files, QDirIterator::Subdirectories); file.hasNext();)
        files += file.next();
    return files;
}

// Searches the top-level widgets on each call and keeps no pointer. An item must have been shown
// before, as both benchmarks that wait for frames do.
CPropPane &window()
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    return *static_cast<CPropPane *>(
        *std::ranges::find_if(windows, [](QWidget *w) { return qobject_cast<CPropPane *>(w); }));
}

void show(const QString &file, PropPaneKind kind)
{
    QXPROPPANE_ShowPropPanel(file, kind, 0, 400);
    // Handles the pending events at once, so the painting that the new item causes counts towards
    // the call.
    QCoreApplication::processEvents();
}

void waitForFrame()
{
    QEventLoop loop;
    QObject::connect(&window().preview(), &Preview::drawn, &loop, &QEventLoop::quit);
    // Ends the wait after five seconds if no frame arrives, so a benchmark cannot hang. The loop
    // is the receiver of both connections, and they end with it; a late timer finds nothing to
    // call.
    QTimer::singleShot(5000, &loop, &QEventLoop::quit);
    loop.exec();
}

void showTextsAndPicture(benchmark::State &state, PropPaneKind kind)
{
    const QStringList files = filesOf(kind);
    if (files.isEmpty())
        return state.SkipWithError("no files");
    // Goes round the files in turn: with 20 files, the 21st iteration shows the first one again.
    for (qsizetype next = 0; [[maybe_unused]] auto _ : state)
        show(files[next++ % files.size()], kind);
}

/// From the last of fifty parts until it turns.
void backlogAfterSweep(benchmark::State &state)
{
    const QStringList files = filesOf(PropPaneKind::Part);
    if (files.isEmpty())
        return state.SkipWithError("no files");
    for (auto _ : state) {
        // The sweep itself is left out of the time. What counts is how long the palette needs
        // afterwards until the next frame is drawn.
        state.PauseTiming();
        for (int i = 0; i < 50; ++i)
            show(files[i % files.size()], PropPaneKind::Part);
        state.ResumeTiming();
        waitForFrame();
    }
}

void frameOfPreview(benchmark::State &state)
{
    show(filesOf(PropPaneKind::Part).value(0), PropPaneKind::Part);
    for (auto _ : state)
        waitForFrame();
}

BENCHMARK_CAPTURE(showTextsAndPicture, part, PropPaneKind::Part)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK_CAPTURE(showTextsAndPicture, material, PropPaneKind::Material)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(backlogAfterSweep)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK(frameOfPreview)->Unit(benchmark::kMillisecond)->Iterations(60)->MeasureProcessCPUTime();
} // namespace

int main(int argc, char **argv)
{
    // Takes the benchmark library's own flags out of the arguments, so that the folder is argument
    // 1 below.
    benchmark::Initialize(&argc, argv);
    QApplication application(argc, argv);
    applyStyle(application);
    folder = application.arguments().value(1, u"."_s);
    QCursor::setPos(50, 450); // on the palette
    benchmark::RunSpecifiedBenchmarks();
}
