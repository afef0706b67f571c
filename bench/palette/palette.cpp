// What a change of kind, of tab and of row costs, painting included, with the installed library and a folder of 5,000
// files. Runs without a display and with settings of its own; window-bench measures the start.

#include "bench/emptyhome.h"
#include "controls/style.h"
#include "controls/tabstrip.h"
#include "engine/session.h"
#include "main/app/startup.h"
#include "main/mainwindow/mainwindow.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/paletterow.h"

#include <QtWidgets>
#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

static void changeKind(benchmark::State &state)
{
    int turn = 0;
    for (auto _ : state) {
        // Runs through the kinds 1, 2, 3 and back to 1, so consecutive steps never select the same
        // kind.
        Pal_SelectPalette(PaletteKind(1 + turn++ % 3));
        // The painting that the change has caused happens here and counts; without this call it
        // would be left to a later step.
        QApplication::processEvents();
    }
}

static void changeTab(benchmark::State &state)
{
    // changeKind leaves the palette at whichever kind came last, so the kind is set before the
    // tabs are counted.
    Pal_SelectPalette(PaletteKind::Parts);
    int turn = 0;
    for (auto _ : state) {
        paletteBrowser().Pal_SelectTab(turn++ % paletteBrowser().tabStrip().TabCount());
        QApplication::processEvents();
    }
}

// Brings the folder that main has filled to the front. Both of its callers do this before their
// loop, so the first listing is not timed.
static void showLargeFolder()
{
    Pal_SelectPalette(PaletteKind::Texture);
    paletteBrowser().selectTabByFolder(u"*Large"_s);
}

static void openLargeFolder(benchmark::State &state)
{
    showLargeFolder();
    for (auto _ : state) {
        // The tab is already selected, so each pass lists the same folder again without a change
        // of tab.
        paletteBrowser().relist();
        QApplication::processEvents();
    }
}

static void turnWheel(benchmark::State &state)
{
    showLargeFolder();
    for (auto _ : state) {
        // An angle of -120 eighths of a degree is one notch of a usual wheel, turned towards the
        // user. The event goes to the viewport, which is where a scroll area takes its wheel
        // events.
        QWheelEvent wheel({9, 9}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(paletteBrowser().row().viewport(), &wheel);
        QApplication::processEvents();
    }
}

int main(int argc, char **argv)
{
    // The home comes first because the library folder below and the program's start are meant to
    // use it.
    const EmptyHome home;
    using benchmark::RegisterBenchmark;
    for (auto *each :
         {RegisterBenchmark("changeKind", changeKind), RegisterBenchmark("changeTab", changeTab),
          RegisterBenchmark("openLargeFolder", openLargeFolder), RegisterBenchmark("turnWheel", turnWheel)})
        each->Unit(benchmark::kMillisecond)->Iterations(30)->UseRealTime();
    benchmark::Initialize(&argc, argv);
    QApplication application(argc, argv);
    applyStyle(application);

    // The files are written before startProgram, so the folder is complete when the program first
    // reads the library.
    const QString folder = libraryRoot(PaletteKind::Texture) + u"/97Large"_s;
    QDir().mkpath(folder);
    QImage picture(32, 32, QImage::Format_RGB32);
    for (int i = 0; i < 5000; ++i) {
        // Hues run from 0 to 359, so file 360 has the colour of file 0 again.
        picture.fill(QColor::fromHsv(i % 360, 90, 200));
        picture.save(folder + u"/%1.bmp"_s.arg(i));
    }
    const Engine engine;
    const auto window = startProgram({});
    // A fixed size keeps the painted area equal from run to run.
    window->resize(1366, 768);
    QApplication::processEvents();
    benchmark::RunSpecifiedBenchmarks();
}
