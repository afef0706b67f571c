// Hidden lines of the furnished house. What each may cost on 8 cores stands in docs/linedrawings.md.
// The column CPU adds up all threads.

#include "HostUtil/wire/scenewalk.h"
#include "bench/house/house.h"
#include "engine/session.h"

#include <benchmark/benchmark.h>
#include <chrono>

namespace
{
using Clock = std::chrono::steady_clock;

void elevation(benchmark::State &state)
{
    const Engine engine;
    makeHouse({1, 0, int(state.range())});
    std::vector<WireLine> lines;
    for (auto _ : state) {
        int drawing = 0;
        CreateWireData(0, -1, WireFromFront, 0, 0, drawing);
        OutputWireData(drawing, lines, WireComputedLines);
        DeleteWireData(drawing);
    }
    state.counters["lines"] = double(lines.size());
}
BENCHMARK(elevation)->Arg(500'000)->Arg(5'000'000)->MeasureProcessCPUTime()->UseRealTime()->Unit(
    benchmark::kMillisecond);

/// From the user's wish, at this percentage of the progress, to the end of the computation.
void cancel(benchmark::State &state)
{
    const Engine engine;
    makeHouse({1, 0, 5'000'000});
    for (auto _ : state) {
        Clock::time_point wished = Clock::now();
        const auto object = Qwi_CreateHLEObjectEx([&](int done, int total) {
            const bool goOn = done * 100 < state.range() * total;
            if (goOn) // at worst the wish comes right after this report
                wished = Clock::now();
            return goOn;
        });
        collectShapes({}, *object);
        std::vector<WireLine> lines;
        Qwi_ComputeLines(*object, 0, lines);
        state.SetIterationTime(std::chrono::duration<double>(Clock::now() - wished).count());
    }
}
BENCHMARK(cancel)->Arg(5)->Arg(70)->Arg(94)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
} // namespace

BENCHMARK_MAIN();
