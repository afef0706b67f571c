// A spot's hours of sun, and the pictures while the sun or one of 100 lamps changes. Runs without a display and with
// settings of its own.

#include "bench/house/house.h"
#include "bench/runningprogram.h"
#include "main/foundation/events.h"
#include "main/lights/lamps.h"
#include "main/lights/suncourse.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/layers.h"
#include "platform/usersettings.h"

#include <QApplication>
#include <benchmark/benchmark.h>

static void hoursOfSun(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(
            RX_MAIN::PickPartsAlongRay({LocationDB::at(LocationDB::Tokyo), 6, 0}, {5000, 1000, 1}, {0, 0, 1}));
}
BENCHMARK(hoursOfSun)->Unit(benchmark::kMillisecond)->UseRealTime();

// Turns one light by a degree in each step and paints all panes. The record is read only once,
// before the timing, and then carried along from step to step.
static void turn(benchmark::State &state, int light)
{
    LightRecord record;
    QString name;
    Qmi_GetLight(light, record, &name);
    for (auto _ : state) {
        // The remainder keeps the angle between -180 and 180 however long the run is: 180 + 1
        // becomes -179.
        record.azimuth = std::remainder(record.azimuth + 1, 360);
        Qmi_SetLight(light, record, name);
        RX_MAIN::RedrawAllPanes();
        // Pending paint events run here, within the measured time.
        QApplication::processEvents();
    }
}

static void sunMoves(benchmark::State &state) { turn(state, 0); }
BENCHMARK(sunMoves)->Unit(benchmark::kMillisecond)->UseRealTime();

static void oneOf100LampsTurns(benchmark::State &state)
{
    std::vector<int> lamps = LIT_MAIN::allLights();
    // Lights that belong to no part drop out, so that only lamps of the house remain.
    std::erase_if(lamps, [](int light) { return Qmi_GetLightParts(light) < 0; });
    // Without the minimum a shorter list would be filled up with zeros, and 0 is the index of the
    // sun.
    lamps.resize(std::min<size_t>(lamps.size(), 100));
    for (const int lamp : lamps)
        Qmi_SetLightSwitch(lamp, true);
    state.counters["lamps"] = double(lamps.size());
    turn(state, lamps.front());
}
// The lamps stay on after this run, so a benchmark registered behind it would paint with them lit.
// The sun's turn comes first.
BENCHMARK(oneOf100LampsTurns)->Unit(benchmark::kMillisecond)->UseRealTime();

int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    const RunningProgram program(argc, argv, {{"SplitMode", LayoutFour}});
    makeHouse({.parts = 2000});
    // makeHouse fills the scene directly, so the program is told of the new document here. The
    // events are processed before the benchmarks, which keeps the first painting out of their
    // times.
    emit events().documentReplaced();
    fitViewsToLevel();
    QApplication::processEvents();
    benchmark::RunSpecifiedBenchmarks();
}
