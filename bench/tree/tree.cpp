// The parts tree and the parts list of a house of 5,000 parts. Runs without a display and with settings of its own.

#include "bench/emptyhome.h"
#include "bench/house/house.h"
#include "controls/style.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/app/startup.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/tree/partslist.h"
#include "main/tree/treewindow.h"

#include <QApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

static void openTree(benchmark::State &state)
{
    for (auto _ : state) {
        Lev_WindowForm *tree = ToolWindow::open<Lev_WindowForm>();
        // Draws the window into a picture, which forces layout and painting without a display.
        tree->grab();
        // Closing the window is left out of the time; it still has to happen, so that the next
        // turn opens a new one.
        state.PauseTiming();
        delete tree;
        state.ResumeTiming();
    }
}

/// A part comes or goes.
static void followEdit(benchmark::State &state)
{
    Lev_WindowForm *tree = ToolWindow::open<Lev_WindowForm>();
    tree->grab();
    // Negative while no extra part exists. The iterations alternate between creating one and
    // deleting it, so the time is the mean of both, and ten iterations leave the house as it was.
    int part = -1;
    for (auto _ : state) {
        if (part < 0)
            part = Qmi_CreateChildParts(0);
        else
            Qmi_DeleteParts(std::exchange(part, -1));
        tree->model().follow();
        tree->view().indexAt({}); // lays out
    }
    delete tree;
}

/// No two parts are equal.
static void writeList(benchmark::State &state)
{
    for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part)) {
        const int attribute = Qmi_CreateAttribute();
        // The part's number goes into the attribute, so no two rows of the list can be merged into
        // one.
        Qmi_SetAttribute(attribute, {u"椅子"_s, QString::number(part), u"12,800"_s, {}}, true);
        Qmi_AddAttribute(Qmi_GetPartsModelIndex(part), attribute);
    }
    const QTemporaryDir folder;
    QFile file(folder.filePath(u"form.xlsx"_s));
    if (!office::writePartsListForm(file.fileName()) || !file.open(QFile::ReadOnly))
        return state.SkipWithError("no form");
    // The form is written and read once beforehand, so the loop times gathering the list and
    // filling the workbook without touching the disk.
    const QByteArray form = file.readAll();
    for (auto _ : state)
        benchmark::DoNotOptimize(office::filledWorkbook(form, Tree::cellsOf(Tree::partsList(0), {})));
}

int main(int argc, char **argv)
{
    // Stands before everything else, so that the program finds the empty home at its start, and is
    // destroyed last.
    const EmptyHome home;
    using benchmark::RegisterBenchmark;
    // Registered by hand, so that all three share one set of options. A fixed count of ten keeps
    // the alternation in followEdit even.
    for (auto *each : {RegisterBenchmark("openTree", openTree), RegisterBenchmark("followEdit", followEdit),
                       RegisterBenchmark("writeList", writeList)})
        each->Unit(benchmark::kMillisecond)->Iterations(10)->UseRealTime();
    benchmark::Initialize(&argc, argv);

    QApplication application(argc, argv);
    applyStyle(application);
    // Made before the window and therefore destroyed after it.
    Engine engine;
    const auto window = startProgram({});
    makeHouse({.parts = 5000});
    // The house was made behind the back of the running program, which learns of the new scene
    // through this signal. It must come before the benchmarks open the tree.
    emit events().documentReplaced();
    benchmark::RunSpecifiedBenchmarks();
}
