// The same file read by dxflib, which here only parses and keeps nothing.

#include "bench/cad/bigdrawing.h"

#include <benchmark/benchmark.h>
#include <dxflib/dl_creationadapter.h>
#include <dxflib/dl_dxf.h>

static void readDxfWithDxflib(benchmark::State &state)
{
    const std::string path = bigDxfFile().toStdString();
    for (auto _ : state) {
        DL_CreationAdapter nothing;
        if (!DL_Dxf().in(path, &nothing))
            state.SkipWithError("not read");
    }
}
BENCHMARK(readDxfWithDxflib)->Unit(benchmark::kMillisecond)->Iterations(3);
