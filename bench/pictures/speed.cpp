// Drawing and picking in a furnished house of 500,000 triangles, at 1280 × 720.
// What each may cost on 8 cores stands in docs/pictures.md. The column CPU adds up all threads.

#include "bench/house/house.h"
#include "engine/lights.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/views.h"

#include <benchmark/benchmark.h>

namespace
{
class Window : public DrawTarget
{
    double devicePixelRatio() const override { return 1; }
    void repaint() override {}
    void showPicture(const QImage &) override {}
};

enum Viewpoint { Outside, Inside };

/// The house in the panes of the design program, seen from one of its viewpoints.
const House &show(Viewpoint viewpoint)
{
    static const Engine engine;
    static Window window;
    static const House house = makeHouse({1, 0, 500'000});
    for (int pane = 0; pane < 4; ++pane) {
        Qmi_InitDrawEx(pane, &window, pane == 3 ? 0x733022 : 0x2, pane == 3 ? DirectX9c : DirectX);
        Qmi_SetScreenSize(pane, 1280, 720);
    }
    Qmi_SetDrawOption(33, 2);
    Qmi_SetDragMode(false);
    Qmi_SetPartsDispMode(viewpoint == Inside ? 0 : 2);
    View view;
    Qmi_GetView(1, viewpoint, view);
    Qmi_SetView(0, 0, view);
    if (viewpoint == Outside)
        Qmi_ViewWholePerspective(0, 1.4);
    Qmi_ViewWholeOrthogonal(0);
    for (int pane = 0; pane < 4; ++pane)
        Qmi_Redraw(pane);
    return house;
}

void turn(benchmark::State &state)
{
    View view;
    Qmi_GetView(0, 0, view);
    int step = 0;
    for (auto _ : state) {
        Qmi_RotateViewAgainstSelection(view, view.eye + view.direction * view.distance, ++step % 20, 0);
        Qmi_Redraw(3);
    }
}

void turnInFullQuality(benchmark::State &state, Viewpoint viewpoint)
{
    show(viewpoint);
    turn(state);
}

void turnWhileDragging(benchmark::State &state, Viewpoint viewpoint)
{
    show(viewpoint);
    Qmi_SetDragMode(true);
    turn(state);
}

void turnUnderHundredLamps(benchmark::State &state)
{
    show(Inside);
    std::vector<int> lights;
    for (int i = 0; i < 100; ++i) {
        LightRecord lamp;
        lamp.kind = i % 4 ? LightKind::Point : LightKind::Spot;
        lamp.diffuse = {0.03, 0.025, 0.02};
        lamp.location = {500 + i % 10 * 1100, 500 + i / 10 * 900, 2200};
        lamp.elevation = 90;
        lamp.attenuation = {0.1, 0.0005, 0.0000001};
        Qmi_SetLight(lights.emplace_back(Qmi_CreateLight()), lamp, {});
        Qmi_SetLightSwitch(lights.back(), true);
    }
    turn(state);
    std::ranges::for_each(lights, Qmi_DelLight);
}

void redraw(int panes)
{
    for (int pane = 0; pane < panes; ++pane)
        Qmi_Redraw(pane);
}

void scrollThreeLinePanes(benchmark::State &state)
{
    show(Outside);
    const Vec3 centre = Qmi_GetTheCenter();
    int step = 0;
    for (auto _ : state) {
        Qmi_SetTheCenter(centre + Vec3(++step % 20 * 10));
        redraw(3);
    }
}

void moveOnePart(benchmark::State &state, int panes)
{
    const int part = show(Outside).furniture.front();
    Qmi_SetDragMode(true);
    Placement placement;
    Qmi_GetPartsOffset(part, placement);
    double way = 100;
    for (auto _ : state) {
        placement.position.x += way = -way;
        Qmi_SetPartsOffset(part, placement);
        redraw(panes);
    }
}

void selectInFourPanes(benchmark::State &state)
{
    const House &house = show(Outside);
    size_t step = 0;
    for (auto _ : state) {
        Qmi_SelectParts(house.furniture[++step % house.furniture.size()]);
        redraw(4);
    }
    Qmi_SelectParts(-1);
}

void pick(benchmark::State &state, bool whileMoving)
{
    const int part = show(Outside).furniture.front();
    Placement placement;
    Qmi_GetPartsOffset(part, placement);
    int step = 0;
    for (auto _ : state) {
        ++step;
        placement.position.x += step % 2 ? 100 : -100;
        if (whileMoving)
            Qmi_SetPartsOffset(part, placement);
        PanePoint under;
        Qmi_GetVirtualCoordinates(3, 400 + step * 37 % 480, 200 + step * 53 % 320, under);
        benchmark::DoNotOptimize(Qmi_Select(0, under.ray));
    }
}

#define TIMED MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond)
BENCHMARK_CAPTURE(turnInFullQuality, outside, Outside)->TIMED;
BENCHMARK_CAPTURE(turnInFullQuality, inside, Inside)->TIMED;
BENCHMARK_CAPTURE(turnWhileDragging, outside, Outside)->TIMED;
BENCHMARK_CAPTURE(turnWhileDragging, inside, Inside)->TIMED;
BENCHMARK(turnUnderHundredLamps)->TIMED;
BENCHMARK(scrollThreeLinePanes)->TIMED;
BENCHMARK_CAPTURE(moveOnePart, threeLinePanes, 3)->TIMED;
BENCHMARK_CAPTURE(moveOnePart, fourPanes, 4)->TIMED;
BENCHMARK(selectInFourPanes)->TIMED;
BENCHMARK_CAPTURE(pick, atRest, false)->TIMED;
BENCHMARK_CAPTURE(pick, afterEachMove, true)->TIMED;
} // namespace

BENCHMARK_MAIN();
