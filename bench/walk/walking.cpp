// Walking, standing and filming in a furnished house of 500,000 triangles, with the real clock and timer.
// Runs without a display and with settings of its own.

#include "main/walk/walking.h"
#include "bench/house/house.h"
#include "bench/runningprogram.h"
#include "main/core/camera.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"
#include "main/walk/video.h"
#include "platform/usersettings.h"

#include <QApplication>
#include <QTemporaryDir>
#include <QTest>
#include <benchmark/benchmark.h>

namespace
{

int tour = -1;

struct PaintCounter : QObject {
    bool eventFilter(QObject *, QEvent *event) override
    {
        count += event->type() == QEvent::Paint;
        return false;
    }
    int count = 0;
};

void run(int milliseconds)
{
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

void holdKey(benchmark::State &state, Qt::Key key)
{
    PaneView *view = MainWindow::instance()->panes().pane(PanePerspective);
    Walk::SetPlayWalkIndex(tour);
    Walk::seekPath(10); // in the living room
    run(3000);
    PaintCounter pictures;
    view->installEventFilter(&pictures);
    for (auto _ : state) {
        QTest::keyPress(view, key);
        run(3000);
        QTest::keyRelease(view, key);
    }
    state.counters["pictures"] = benchmark::Counter(pictures.count, benchmark::Counter::kIsRate);
}

void film(benchmark::State &state, const char *name)
{
    const QTemporaryDir folder;
    const Walk::VideoOrder order{folder.filePath(QLatin1String(name)), tour, 0, 10, 30, {1280, 720}, 8000000};
    for (auto _ : state)
        if (Walk::writeVideo(MainWindow::instance(), order) != Walk::VideoResult::Written)
            state.SkipWithError("not written");
}

} // namespace

int main(int argc, char **argv)
{
    using benchmark::RegisterBenchmark;
    for (auto *each : {RegisterBenchmark("walk", holdKey, Qt::Key_7), RegisterBenchmark("stand", holdKey, Qt::Key_5),
                       RegisterBenchmark("filmAvi", film, "tour.avi"), RegisterBenchmark("filmWmv", film, "tour.wmv")})
        each->Unit(benchmark::kSecond)->Iterations(1)->UseRealTime()->MeasureProcessCPUTime();
    benchmark::Initialize(&argc, argv);

    const RunningProgram program(argc, argv, {{"WalkSound", 0}});
    tour = makeHouse({.parts = 1000, .triangles = 500000}).path;
    emit events().documentReplaced();
    Walk::startWalking();
    benchmark::RunSpecifiedBenchmarks();
}
