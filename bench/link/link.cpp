// From the floor-plan program's command to the house in the window. Needs a display.

#include "bench/emptyhome.h"
#include "bench/house/furniture.h"
#include "bench/house/planscript.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "main/app/startup.h"
#include "main/commands/document.h"
#include "main/link/dispatcher.h"
#include "main/link/planparts.h"
#include "main/mainwindow/mainwindow.h"

#include <QApplication>
#include <benchmark/benchmark.h>

namespace
{
// The script has 51 parts: the house, 2 interiors, 24 rooms and 24 doors.
const PlanOrder twoStoreys{.storeys = 2, .rooms = 12};

// Packs the script as the sender would, reads the packed data back into the same analyzer and
// hands it to the link's dispatcher as an arrived command. No second program is needed.
void make3D(const QByteArray &script)
{
    DataAnalyzer blocks;
    blocks.SetScript(script);
    blocks.SetDiruva("plan");
    blocks.SetData(blocks.MakeSendData());
    Arrival arrival({ZVCC_FILE3D, LinkFloorPlan, 0}, blocks);
    CommandForm::CmdProcess(*Link::instance(), arrival);
}

void buildTwoStoreys(benchmark::State &state)
{
    const QByteArray script = planScript(twoStoreys);
    for (auto _ : state) {
        state.PauseTiming();
        // Each pass must start from an empty document, or the second one would update the house of
        // the first. Emptying it is not timed.
        FileNew();
        state.ResumeTiming();
        make3D(script);
    }
    state.counters["parts"] = Qmi_GetPartsNum();
}

void rebuildWith500Parts(benchmark::State &state)
{
    FileNew();
    make3D(planScript(twoStoreys));
    // The furniture goes into the ground floor's interior, which is found by its network id and so
    // exists only after the first make3D.
    const int floor = partsById(CommandForm::CollectWizardIdTable(0))[PlanOrder::interiorId(1)];
    Dice dice(1);
    Finishes finishes(dice);
    Furniture furniture(finishes);
    PlanOrder order = twoStoreys;
    for (int i = 0; i < 500; ++i) {
        // Fifty parts to a row: number 123 stands at 23 × 850 = 19550 and 2 × 450 = 900. The last
        // one, at 41650 and 4050, is still within the twelve rooms.
        const Vec3 position(i % 50 * 850, i / 50 * 450, 0);
        // The ids run from 1 to 500, far below those of the house. The part in the scene and its
        // entry in the order must have the same one, since the script knows the part by nothing
        // else.
        CommandForm::SetNWizID(furniture.place(Item(i % int(Item::Lamp)), floor, position), i + 1);
        order.placed[i + 1] = position;
    }
    // Rooms grow from 3640 to 4095, which moves the middle of the twelfth from 41860 to 47092.5.
    order.roomWidth += 455;
    const QByteArray script = planScript(order);
    for (auto _ : state)
        make3D(script);
    state.counters["parts"] = Qmi_GetPartsNum();
}
} // namespace

BENCHMARK(buildTwoStoreys)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
BENCHMARK(rebuildWith500Parts)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

int main(int argc, char **argv)
{
    const EmptyHome home(EmptyHome::OnScreen);
    // Takes the benchmark options out of argc and argv, so QApplication sees only the rest.
    benchmark::Initialize(&argc, argv);
    QApplication application(argc, argv);
    Engine engine;
    const auto window = startProgram({});
    benchmark::RunSpecifiedBenchmarks();
}
