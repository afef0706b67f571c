// Stairs of each kind with every part switched on, into an empty scene. Each should take less than 10 ms.

#include "engine/session.h"
#include "stairs/qbustair.h"

#include <benchmark/benchmark.h>

static void buildStairs(benchmark::State &state)
{
    const StairsRecord record{.stairType = int(state.range(0)), .totalHeight = 4000, .width = 900, .nosing = 20};
    StairsOptions options;
    for (const auto &field : stairsOptionsFields())
        if (const auto on = std::get_if<bool StairsOptions::*>(&field.member))
            options.**on = true;
    options.skirtingMode = SteppedSkirting;
    options.undersideMode = SteppedUnderside;
    const StairsPlanSegment flight{0, 10, 250}, winders{0, record.stairType == UShaped ? 6 : 2, 900};
    options.plan = {record.stairType == Straight ? StairsPlanSegment{0, 22, 250} : flight};
    // No turn for straight stairs, two from KOShaped on, one for the rest. Two turns make five
    // segments: flight, winders, flight, winders, flight.
    for (int turns = record.stairType >= KOShaped ? 2 : record.stairType != Straight; turns > 0; --turns)
        options.plan.insert(options.plan.end(), {winders, flight});

    Engine engine;
    for (auto _ : state) {
        // Emptying the scene is not timed, yet it must happen each time, or the stairs would pile
        // up.
        state.PauseTiming();
        Qmi_Initialize();
        state.ResumeTiming();
        Qbi_GetPreviewStairs(0, record, options);
    }
}
BENCHMARK(buildStairs)->DenseRange(Straight, SShaped)->ArgName("stairType")->Unit(benchmark::kMillisecond);
