// A sofa under the pointer in a house of 500,000 triangles, with all the painting in four panes. Runs without a display
// and with settings of its own.

#include "bench/house/house.h"
#include "bench/runningprogram.h"
#include "main/foundation/events.h"
#include "main/furnishing/cargo.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/layers.h"
#include "platform/library.h"
#include "platform/usersettings.h"

#include <QApplication>
#include <QFileInfo>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

static QString sofa() { return libraryFolder() + QStringLiteral("/PARTS/Kagu/01ﾘﾋﾞﾝｸﾞ/01ｿﾌｧ/3人掛けソファ.q3d"); }

static void show(Furnishing::Cargo &cargo, int pane, int step)
{
    // The pointer moves one pixel to the right with each step and starts again after 80, so step
    // 81 is at 1. Two steps in a row never share a position.
    cargo.hover({pane, MainWindow::instance()->panes().pane(pane)->rect().center() + QPoint(step % 80, 20)});
    QApplication::processEvents();
}

static void follow(benchmark::State &state)
{
    const auto cargo = Furnishing::partCargo(sofa());
    int step = 0;
    // The first hover is done before the clock runs, so that follow() measures the moving and
    // leaves the first picture to firstPicture().
    show(*cargo, PaneTop, step);
    for (auto _ : state)
        show(*cargo, int(state.range(0)), ++step);
}
BENCHMARK(follow)->Arg(PaneTop)->Arg(PanePerspective)->Unit(benchmark::kMillisecond)->UseRealTime();

static void firstPicture(benchmark::State &state)
{
    const QTemporaryDir folder;
    int count = 0;
    for (auto _ : state) {
        // A new link for each iteration, 1.q3d, 2.q3d and so on, gives a path that has not been
        // used before, though the contents are the same sofa.
        const QString unread = folder.filePath(QStringLiteral("%1.q3d").arg(++count));
        QFile::link(sofa(), unread);
        show(*Furnishing::partCargo(unread), PanePerspective, count);
    }
}
BENCHMARK(firstPicture)->Unit(benchmark::kMillisecond)->UseRealTime();

int main(int argc, char **argv)
{
    // Takes the benchmark options out of the arguments before the program gets to see them.
    benchmark::Initialize(&argc, argv);
    const RunningProgram program(argc, argv, {{"SplitMode", LayoutFour}});
    makeHouse({.triangles = 500000});
    emit events().documentReplaced();
    fitViewsToLevel();
    // Lets the events left over from the new document and the fitted views run now, or the first
    // iteration would pay for them.
    QApplication::processEvents();
    benchmark::RunSpecifiedBenchmarks();
}
