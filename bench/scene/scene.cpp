// The scene of a large design: opening, saving, editing, undo, and the heads of many files.
// What each may cost on 8 cores stands in docs/scene.md.

#include "bench/house/house.h"
#include "engine/core/state.h"
#include "engine/data/drawmesh.h"
#include "engine/files.h"
#include "engine/undocommand.h"

#include <QFileInfo>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <malloc.h>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
QString inFolder(const QString &name)
{
    // One folder for the whole program, made on first use and removed with its files at the end,
    // so the benchmarks can share what they write.
    static const QTemporaryDir folder;
    return folder.filePath(name);
}

double megabytesInUse()
{
    const struct mallinfo2 heap = mallinfo2();
    // Large blocks are mapped outside the heap and counted separately, so both figures are needed
    // for the whole.
    return double(heap.uordblks + heap.hblkhd) / 1e6;
}

/// Makes the large design the current one while it lives.
struct Large {
    // The members below are initialised before this body runs, so the file is loaded into this
    // object's own engine.
    Large() { Qmi_LoadFile(-1, file()); }
    static QString file()
    {
        // Runs only once, in an engine that is gone again before any benchmark loads the file.
        static const QString path = [] {
            Engine maker;
            const EngineScope scope(maker);
            makeHouse({1, 5000, 2'000'000});
            Qmi_SaveFile(0, inFolder(u"large.q3d"_s), {});
            return inFolder(u"large.q3d"_s);
        }();
        return path;
    }
    static int named(const QString &name)
    {
        int part = 0;
        // The name must occur in the design, as the search ends only when it is found.
        while (Qmi_GetPartsName(part) != name)
            part = Qmi_GetNextPartsIndex(part);
        return part;
    }
    Engine engine;
    // Must stay below the engine: members are made in this order and destroyed in reverse, so the
    // scope ends while its engine still exists.
    const EngineScope scope{engine};
};

void move(int part, double x) { Qmi_SetPartsOffset(part, {{x, 3000, 0}}); }
void measure()
{
    Box3 box;
    Qmi_GetCurrentBoundary(box);
}

/// Up to the box around the scene, which needs every surface.
void openDesign(benchmark::State &run)
{
    // Asked for first, so that making the file falls neither into the time nor into the memory
    // counted before.
    const QString file = Large::file();
    const double before = megabytesInUse();
    for (auto _ : run) {
        const Large design;
        measure();
        // Read while the design is still alive. It is destroyed at the end of each iteration, so
        // closing it is part of the time.
        run.counters["MB"] = megabytesInUse() - before;
    }
    run.counters["fileMB"] = double(QFileInfo(file).size()) / 1e6;
}

void saveDesign(benchmark::State &run)
{
    const Large design;
    const SaveOptions options{{}, QImage(200, 150, QImage::Format_RGB32)};
    for (auto _ : run)
        Qmi_SaveFile(0, inFolder(u"saved.q3d"_s), options);
}

/// With a snapshot alive, as the panes keep one.
void moveInOpenRecord(benchmark::State &run)
{
    const Large design;
    const int part = Large::named(u"ソファ"_s);
    // The record stays open throughout, so the loop times moves without the cost of beginning and
    // ending a step.
    Qmi_BeginRecord(3, {});
    double x = 0;
    for (auto _ : run) {
        // Taken before the move and dropped after it, so each move meets a snapshot that still
        // holds the previous state.
        const auto drawn = Qmi_Snapshot();
        move(part, ++x);
    }
}

void moveAndMeasure(benchmark::State &run)
{
    const Large design;
    const int part = Large::named(u"ソファ"_s);
    // Has the surfaces ready before the timing; the loop then shows what a single move costs the
    // box.
    measure();
    double x = 0;
    for (auto _ : run) {
        move(part, ++x);
        measure();
    }
}

void tenThousandSteps(benchmark::State &run)
{
    const Large design;
    // As many levels as the loop makes steps, so that the memory figure covers all of them.
    Qmi_SetUndoLevel(10'000);
    const double before = megabytesInUse();
    for (auto _ : run)
        for (int step = 0; step < 10'000; ++step) {
            Qmi_BeginRecord(3, u"移動"_s);
            // Spreads the moves over parts 1 to 4999 and leaves out part 0. As 7 and 4999 share no
            // factor, every one of them moves before any repeats. Step 1000 moves part 7000 % 4999
            // + 1 = 2002.
            move(1 + step * 7 % 4999, step);
            Qmi_EndRecord();
        }
    run.counters["MB"] = megabytesInUse() - before;
}

/// Argument 0: of a move, 1: of a deletion.
void undoAndRedo(benchmark::State &run)
{
    const Large design;
    const int part = Large::named(u"ソファ"_s);
    measure();
    Qmi_BeginRecord(3, {});
    // The cast gives both branches the type void, which the conditional needs.
    run.range(0) ? void(Qmi_DeleteParts(part)) : move(part, 0);
    for (auto _ : run) {
        // Each iteration ends with the edit made again, the state in which it began.
        Qmi_Undo(1);
        measure();
        Qmi_Redo(1);
        measure();
    }
}

void thousandFileHeads(benchmark::State &run)
{
    Engine engine;
    const EngineScope scope(engine);
    const House house = makeHouse();
    Qmi_SetExtendBlockDataEx(house.rooms[1], 321, QByteArray(300, 'x'));
    Qmi_SaveFile(house.rooms[1], inFolder(u"0.rxm"_s), {u"リビング"_s, QImage(200, 150, QImage::Format_RGB32)});
    // QFile::copy does not replace a file, so when the library calls this function again, the
    // copies of the first call stay in use.
    for (int i = 1; i < 1000; ++i)
        QFile::copy(inFolder(u"0.rxm"_s), inFolder(u"%1.rxm"_s.arg(i)));
    for (auto _ : run)
        for (int i = 0; i < 1000; ++i) {
            // An iteration covers all thousand files, so its milliseconds read as microseconds for
            // one file. The picture, comment, attribute and data block are each asked for by path.
            const QString path = inFolder(u"%1.rxm"_s.arg(i));
            QString text;
            AttributeText attribute;
            QByteArray block;
            benchmark::DoNotOptimize(QImage(path, "BMP"));
            Qmi_GetFileComment(path, text);
            Qmi_GetFileAttribute(path, text, attribute);
            Qmi_GetExtendBlockData(path, -1, 321, block);
        }
}

void walkStep(benchmark::State &run)
{
    const Large design;
    View view;
    view.eye = {5000, 1200, 1500};
    Qmi_WalkAlong(0, view, 0, 0);
    double now = 0;
    // Each question for the time moves it on by a sixtieth of a second, so the length of a step
    // does not depend on how fast the machine is.
    Qmi_SetClockSource([&] { return now += 1.0 / 60; });
    for (auto _ : run) {
        // The view is also passed for the result, so each step goes on from where the last one
        // ended.
        Qmi_WalkAlong(0, view, 50, -350, &view);
        Qmi_CheckSensor(0, view.eye, false);
    }
}

void outlineOfARoom(benchmark::State &run)
{
    const Large design;
    // The search for the name is timed along with the outline.
    for (auto _ : run)
        Qmi_GetPartsOutline(Large::named(u"1階リビング"_s));
}

#define MEASURE(name) BENCHMARK(name)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime()
MEASURE(openDesign);
MEASURE(saveDesign);
MEASURE(moveInOpenRecord);
MEASURE(moveAndMeasure);
// A single iteration, since another would add its moves to a history that is already full.
MEASURE(tenThousandSteps)->Iterations(1);
MEASURE(undoAndRedo)->Arg(0)->Arg(1);
MEASURE(thousandFileHeads);
MEASURE(walkStep);
MEASURE(outlineOfARoom);
} // namespace

BENCHMARK_MAIN();
