// Drawing and picking in a furnished house of 500,000 triangles, at 1280 × 720.
// What each may cost on 8 cores stands in docs/pictures.md. The column CPU adds up all threads.

#include "bench/house/house.h"
#include "engine/core/state.h"
#include "engine/lights.h"
#include "engine/render/panepicture.h"
#include "engine/render/parallel.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/views.h"

#include <QElapsedTimer>
#include <QPainter>
#include <benchmark/benchmark.h>

namespace
{
class Window : public DrawTarget
{
    double devicePixelRatio() const override { return 1; }
    void repaint() override {}
    void showPicture(const QImage &picture) override
    {
        if (picture.width() <= 1280) // only the figures for large windows count the way to the screen
            return;
        // The picture is kept between calls and made anew only when the size changes, so that an
        // ordinary frame pays for the copy and not for an allocation.
        if (m_screen.size() != picture.size())
            m_screen = QImage(picture.size(), QImage::Format_RGB32);
        QPainter(&m_screen).drawImage(0, 0, picture);
    }
    QImage m_screen;
};

// The values serve as numbers of the house's registered viewpoints in Qmi_GetView, so their order
// matters.
enum Viewpoint { Outside, Inside };

/// The house in the panes of the design program, seen from one of its viewpoints.
const House &show(Viewpoint viewpoint)
{
    // Built on the first call and shared by all benchmarks of the program, since making the house
    // takes far longer than drawing it. Whatever a benchmark changes in the scene is therefore
    // still there for the next one.
    static const Engine own;
    static Window window;
    static const House house = makeHouse({1, 0, 500'000});
    // From here on everything is set again on each call, because benchmarks leave other values
    // behind: moveOnFourThreads, for one, changes the size of pane 3, the drag mode and the
    // display of hidden levels.
    for (int pane = 0; pane < 4; ++pane) {
        Qmi_InitDrawEx(pane, &window, pane == 3 ? 0x733022 : 0x2, pane == 3 ? DirectX9c : DirectX);
        Qmi_SetScreenSize(pane, 1280, 720);
    }
    Qmi_SetDrawOption(ByPixels, 2);
    Qmi_SetDragMode(false);
    Qmi_SetPartsDispMode(viewpoint == Inside ? HiddenLevelsDrawn : HiddenLevelsLeftOut);
    View view;
    Qmi_GetView(1, viewpoint, view);
    Qmi_SetView(0, 0, view);
    if (viewpoint == Outside)
        Qmi_ViewWholePerspective(0, 1.4);
    Qmi_ViewWholeOrthogonal(0);
    // Finishes a picture in every pane before the timing starts, so that work done once for a new
    // view or setting does not fall on the first timed picture.
    for (int pane = 0; pane < 4; ++pane)
        Qmi_FinishPicture(pane);
    return house;
}

/// Counts the pixels across that were traced, the processor's time for each pixel, and the longest picture.
void turn(benchmark::State &state, void (*draw)(int pane))
{
    View view;
    Qmi_GetView(0, 0, view);
    int step = 0;
    double across = 0, pixels = 0, longest = 0;
    const std::clock_t start = std::clock();
    for (auto _ : state) {
        QElapsedTimer clock;
        clock.start();
        // Turns about the point that the eye looks at, at the view's distance. The amount runs
        // through 1 to 19 and then 0, so successive pictures differ.
        Qmi_RotateViewAgainstSelection(view, view.eye + view.direction * view.distance, ++step % 20, 0);
        draw(3);
        longest = std::max(longest, double(clock.nsecsElapsed()) * 1e-6);
        // The traced picture may be smaller than the pane, so the cost is divided by the pixels
        // really traced and not by those of the pane.
        const QSize traced = engine::state().draw.areas[3].scene->tracedSize();
        across += traced.width();
        pixels += traced.width() * traced.height();
    }
    state.counters["across"] = across / step;
    // std::clock adds up the time of all threads. If 8 threads work for 10 ms on 1280 × 720
    // pixels, that is 80 ms over 921,600 pixels, or about 87 ns for each.
    state.counters["ns/pixel"] = double(std::clock() - start) / CLOCKS_PER_SEC * 1e9 / pixels;
    state.counters["longest"] = longest;
}

/// Lights for as long as it lives.
class HundredLamps
{
public:
    explicit HundredLamps(bool shadows)
    {
        for (int i = 0; i < 100; ++i) {
            LightRecord lamp;
            // Every fourth lamp is a spot, which makes 25 spots and 75 point lights.
            lamp.kind = i % 4 ? LightKind::Point : LightKind::Spot;
            lamp.diffuse = {0.03, 0.025, 0.02};
            // Ten columns 1100 apart and ten rows 900 apart, all at a height of 2200. Lamp 37
            // stands in column 7 of row 3, at 8200, 3200.
            lamp.location = {500 + i % 10 * 1100, 500 + i / 10 * 900, 2200};
            lamp.elevation = 90;
            lamp.attenuation = {0.1, 0.0005, 0.0000001};
            // The index enters the list before the light is set, so the destructor finds every
            // light that was created.
            Qmi_SetLight(m_lights.emplace_back(Qmi_CreateLight()), lamp, {});
            Qmi_SetLightSwitch(m_lights.back(), true);
            Qmi_SetShadeModeForRayTrace(m_lights.back(), shadows ? 0 : 1);
        }
    }
    // The house outlives the benchmark, so the lamps must go, or the later benchmarks would be
    // timed under them.
    ~HundredLamps() { std::ranges::for_each(m_lights, Qmi_DelLight); }

private:
    std::vector<int> m_lights;
};

void turnInFullQuality(benchmark::State &state, Viewpoint viewpoint)
{
    show(viewpoint);
    // Differs from turnWhileDragging only in the call that draws: this one waits for the finished
    // picture, the other takes what a redraw gives.
    turn(state, Qmi_FinishPicture);
}

void turnWhileDragging(benchmark::State &state, Viewpoint viewpoint)
{
    show(viewpoint);
    turn(state, Qmi_Redraw);
}

void turnUnderHundredLamps(benchmark::State &state, bool shadows)
{
    show(Inside);
    // Comes after show(), which finishes its pictures without the lamps. The name keeps them alive
    // until turn() has returned.
    const HundredLamps lamps(shadows);
    turn(state, Qmi_FinishPicture);
}

enum Burden { Daylight, Lamps, Translucent };

/// What the window's thread does for a picture. The burden comes unannounced, with the first one that is timed.
void moveOnFourThreads(benchmark::State &state, QSize size, Burden burden)
{
    // The limit holds until this object goes at the end of the function, so it covers the warm-up
    // as well as the timed pictures.
    const tbb::global_control threads(tbb::global_control::max_allowed_parallelism, 4);
    show(Inside);
    Qmi_SetDragMode(true);
    // Redraws at four growing widths before the timing, 1917, 1918, 1919 and 1920 for a width of
    // 1920. The last one leaves the size that is measured.
    for (int i = 3; i >= 0; --i) {
        Qmi_SetScreenSize(3, size.width() - i, size.height());
        Qmi_Redraw(3);
    }
    // Being optional, the lamps can appear after the warm-up and still last until the timing is
    // over.
    std::optional<HundredLamps> lamps;
    if (burden == Lamps)
        lamps.emplace(true);
    Qmi_SetPartsDispMode(burden == Translucent ? HiddenLevelsTranslucent : HiddenLevelsDrawn);
    turn(state, Qmi_Redraw);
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
        // Moves the centre by the same amount along all three axes, 10 to 190 and then 0. Each
        // offset is taken from the first centre, so the view does not drift away however long the
        // run.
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
        // The sign flips on each turn: first 100 back, then 100 forward. The part swings between
        // two places and every redraw has a real change to show.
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
        // The next piece each time, so the selection changes between redraws.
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
        // The position is computed in both cases but handed to the engine only while moving, so
        // the two benchmarks differ in the edit alone.
        placement.position.x += step % 2 ? 100 : -100;
        if (whileMoving)
            Qmi_SetPartsOffset(part, placement);
        PanePoint under;
        // The steps scatter the points over x from 400 to 879 and y from 200 to 519. Step 13 gives
        // 481 % 480 = 1 and 689 % 320 = 49, so it picks at 401, 249.
        Qmi_GetVirtualCoordinates(3, 400 + step * 37 % 480, 200 + step * 53 % 320, under);
        benchmark::DoNotOptimize(Qmi_Select(0, under.ray));
    }
}

// The work is spread over threads, so the number of iterations is chosen by real time, while the
// CPU column covers the whole process.
#define TIMED MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond)
BENCHMARK_CAPTURE(turnInFullQuality, outside, Outside)->TIMED;
BENCHMARK_CAPTURE(turnInFullQuality, inside, Inside)->TIMED;
BENCHMARK_CAPTURE(turnWhileDragging, outside, Outside)->TIMED;
BENCHMARK_CAPTURE(turnWhileDragging, inside, Inside)->TIMED;
BENCHMARK_CAPTURE(turnUnderHundredLamps, plain, false)->TIMED;
BENCHMARK_CAPTURE(turnUnderHundredLamps, shadows, true)->TIMED;
// These pictures are wider than 1280, so Window copies them and the figures include that step.
BENCHMARK_CAPTURE(moveOnFourThreads, walking1920, QSize(1920, 1080), Daylight)->TIMED;
BENCHMARK_CAPTURE(moveOnFourThreads, daylight3840, QSize(3840, 2160), Daylight)->TIMED;
BENCHMARK_CAPTURE(moveOnFourThreads, lamps3840, QSize(3840, 2160), Lamps)->TIMED;
BENCHMARK_CAPTURE(moveOnFourThreads, translucent3840, QSize(3840, 2160), Translucent)->TIMED;
BENCHMARK(scrollThreeLinePanes)->TIMED;
BENCHMARK_CAPTURE(moveOnePart, threeLinePanes, 3)->TIMED;
BENCHMARK_CAPTURE(moveOnePart, fourPanes, 4)->TIMED;
BENCHMARK(selectInFourPanes)->TIMED;
BENCHMARK_CAPTURE(pick, atRest, false)->TIMED;
BENCHMARK_CAPTURE(pick, afterEachMove, true)->TIMED;
} // namespace

BENCHMARK_MAIN();
