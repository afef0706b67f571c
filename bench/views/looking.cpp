// From a move of the mouse to the picture, in a furnished house of 500,000 triangles shown in two panes.
// Runs without a display and with settings of its own.

#include "bench/house/house.h"
#include "bench/runningprogram.h"
#include "main/core/camera.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/views/displaymodes.h"

#include <QApplication>
#include <QTest>
#include <benchmark/benchmark.h>

static void moveMouse(benchmark::State &state, int pane, Qt::MouseButton button, WallMode walls)
{
    WallDispModeSelect_CB(walls);
    fitViews();
    QApplication::processEvents();
    PaneView *view = MainWindow::instance()->panes().pane(pane);
    const QPoint from = view->rect().center();
    const auto moveTo = [&](int step) {
        const QPointF to = from + (button == Qt::RightButton ? QPoint(10 + 10 * step, 0) : QPoint(10 + step % 100, 20));
        QMouseEvent move(QEvent::MouseMove, to, to, Qt::NoButton, button, {});
        QApplication::sendEvent(view, &move);
        QApplication::processEvents();
    };
    if (button != Qt::NoButton)
        QTest::mousePress(view, button, {}, from);
    int step = 0;
    for (auto _ : state)
        moveTo(++step);
    view->cancelDrag();
}

static void measure(benchmark::State &state)
{
    MainWindow::instance()->actions().run("MeasureMenu");
    moveMouse(state, PaneTop, Qt::NoButton, WallsShown);
    MainWindow::instance()->actions().run("MeasureMenu");
}

int main(int argc, char **argv)
{
    using benchmark::RegisterBenchmark;
    for (auto *each :
         {RegisterBenchmark("orbit", moveMouse, PanePerspective, Qt::RightButton, WallsShown),
          RegisterBenchmark("orbitWithoutNearWalls", moveMouse, PanePerspective, Qt::RightButton, NearWallsHidden),
          RegisterBenchmark("pan", moveMouse, PanePerspective, Qt::MiddleButton, WallsShown),
          RegisterBenchmark("scrollPlan", moveMouse, PaneTop, Qt::MiddleButton, WallsShown),
          RegisterBenchmark("measure", measure)})
        each->Unit(benchmark::kMillisecond)->Iterations(120)->UseRealTime()->MeasureProcessCPUTime();
    benchmark::Initialize(&argc, argv);

    const RunningProgram program(argc, argv);
    makeHouse({.parts = 1000, .triangles = 500000});
    emit events().documentReplaced();
    benchmark::RunSpecifiedBenchmarks();
}
