// One move of the mouse with all the painting that it causes: while a shape is drawn over four panes, and while a
// point of a large section is dragged. Runs without a display and with settings of its own.

#include "bench/runningprogram.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/shapes/sectioneditor.h"
#include "platform/usersettings.h"

#include <QApplication>
#include <QTest>
#include <benchmark/benchmark.h>

static void dragAround(benchmark::State &state, QWidget *widget, QPoint from)
{
    QApplication::processEvents();
    QTest::mousePress(widget, Qt::LeftButton, {}, from);
    int step = 0;
    for (auto _ : state) {
        const QPointF to = from + QPoint(40 + ++step % 80, 60);
        QMouseEvent move(QEvent::MouseMove, to, to, Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(widget, &move);
        QApplication::processEvents();
    }
    QTest::mouseRelease(widget, Qt::LeftButton, {}, from);
}

static void drawShape(benchmark::State &state, int command)
{
    MainWindow *window = MainWindow::instance();
    window->actions().run({"ModelCreate", command});
    PaneView *top = window->panes().pane(PaneTop);
    dragAround(state, top, top->rect().center());
}
BENCHMARK_CAPTURE(drawShape, wall, 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(drawShape, sphere, 3)->Unit(benchmark::kMillisecond);

static void dragSectionPoint(benchmark::State &state)
{
    Section section;
    for (int i = 0; i < state.range(0); ++i) {
        const double angle = glm::radians(360.0 * i / double(state.range(0)));
        section.push_back({{std::cos(angle), std::sin(angle)}, i % 2 == 0});
    }
    Mdl_EditForm editor(section, {500, 500}, {}, nullptr);
    editor.show();
    auto *canvas = editor.findChild<SectionCanvas *>();
    dragAround(state, canvas->viewport(), canvas->toPixel({1, 0}).toPoint());
}
BENCHMARK(dragSectionPoint)->Arg(500)->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    const RunningProgram program(argc, argv, {{"SplitMode", LayoutFour}});
    benchmark::RunSpecifiedBenchmarks();
}
