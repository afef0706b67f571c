// How long the program takes to start, and what its menus and tabs cost with a large house. Needs a display.
#include "bench/emptyhome.h"
#include "bench/house/house.h"
#include "controls/style.h"
#include "engine/session.h"
#include "main/app/startup.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "platform/folders.h"

#include <QtWidgets>
#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

static bool hasStarted()
{
    return std::ranges::any_of(QDir(userDataFolder()).entryInfoList({u"3dkv_*.log"_s}), [](const QFileInfo &log) {
        QFile file(log.filePath());
        return file.open(QFile::ReadOnly) && file.readAll().contains("起動終了");
    });
}

/// From the start of the process until its window has been painted and takes input.
static void startToUsableWindow(benchmark::State &state)
{
    for (auto _ : state) {
        QProcess program;
        program.start(programFolder() + u"/3dkvVE4"_s, {});
        while (!hasStarted() && program.state() != QProcess::NotRunning)
            program.waitForFinished(2);
        state.PauseTiming();
        program.terminate();
        program.waitForFinished();
        state.ResumeTiming();
    }
}
BENCHMARK(startToUsableWindow)->Iterations(5)->UseRealTime()->Unit(benchmark::kMillisecond);

static void withLargeHouse(benchmark::State &state, void (*step)())
{
    const Engine engine;
    const auto window = startProgram({.file = {}, .hidden = true});
    makeHouse({.parts = 5000});
    emit events().documentReplaced();
    for (auto _ : state)
        step();
}
BENCHMARK_CAPTURE(withLargeHouse, changeMode, [] {
    RX_UICTL::ChangeMode(g_MainMode == ModeView ? ModeSelect : ModeView);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(withLargeHouse, sceneChanged, [] { emit events().sceneChanged(); })->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    const EmptyHome home(EmptyHome::OnScreen);
    benchmark::Initialize(&argc, argv);
    QApplication application(argc, argv);
    applyStyle(application);
    benchmark::RunSpecifiedBenchmarks();
}
