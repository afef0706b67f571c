// What the user waits for when a design of 5,000 parts is opened and saved. Needs a display.

#include "bench/emptyhome.h"
#include "bench/house/house.h"
#include "dialogs/designfiles.h"
#include "engine/files.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "main/app/startup.h"
#include "main/commands/autosave.h"
#include "main/commands/document.h"
#include "main/core/camera.h"
#include "main/core/changes.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "platform/usersettings.h"

#include <QtWidgets>
#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

namespace
{
// The file lies in HOME, which EmptyHome has pointed at a temporary folder. main() writes it once
// before the benchmarks run, and each of them reads it from here.
QString design() { return QDir::home().filePath(u"house.q3d"_s); }

void openAndShowInAllPanes(benchmark::State &state)
{
    for (auto _ : state) {
        OpenHandedOverFile(design());
        // repaint() paints before it returns, where update() would only queue the work, so the
        // painting of the four panes falls within the measured time.
        for (int pane = 0; pane < 4; ++pane)
            MainWindow::instance()->panes().pane(pane)->repaint();
    }
}

void save(benchmark::State &state)
{
    OpenHandedOverFile(design());
    for (auto _ : state)
        Mai_WriteRxFile(SaveOverwrite);
}

void pauseOfAnAutoSave(benchmark::State &state)
{
    OpenHandedOverFile(design());
    setSetting("Environment", "AutoSaveInterval", 1);
    // Set by hand, as nothing has been edited since the file was opened; the flag is cleared again
    // after the loop.
    g_SceneModified = true;
    for (auto _ : state) {
        state.PauseTiming();
        restartAutoSave();
        QCoreApplication::processEvents();
        state.ResumeTiming();
        // Emits the timer's signal directly, so that no iteration has to wait for the interval to
        // run out.
        QMetaObject::invokeMethod(MainWindow::instance()->findChild<QTimer *>(u"MainTimer"_s), "timeout");
        // Delivers the calls that the handler has queued, whatever object they are for, so that
        // they count as part of the pause.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::MetaCall);
    }
    g_SceneModified = false;
}

// The counter outlives the call, so each call gives a name not used before and the design really
// differs from the last copy.
void changeDesign()
{
    static int name = 0;
    Qmi_SetPartsName(Qmi_GetChildPartsIndex(0, 0), QString::number(++name));
}

/// The user notices only the first one; the second is what is done beside the work.
void pauseOfACopyOfUnsavedWork(benchmark::State &state)
{
    OpenHandedOverFile(design());
    for (auto _ : state) {
        state.PauseTiming();
        saveRecoveryCopy();
        changeDesign();
        QThread::sleep(5); // it rests after the last one
        state.ResumeTiming();
        QMetaObject::invokeMethod(MainWindow::instance()->findChild<QTimer *>(u"CopyTimer"_s), "timeout");
    }
    markDocumentSaved();
}

void writeACopyOfUnsavedWork(benchmark::State &state)
{
    OpenHandedOverFile(design());
    changeDesign();
    // A first copy outside the loop keeps whatever only the first one costs out of the figures.
    saveRecoveryCopy();
    for (auto _ : state) {
        changeDesign();
        saveRecoveryCopy();
    }
    markDocumentSaved();
}

void listFolderOf5000Designs(benchmark::State &state)
{
    const QTemporaryDir folder;
    // Hard links give 5000 names without 5000 copies of the data. They cannot cross file systems;
    // EmptyHome sets TMPDIR and HOME to the same folder, so both ends lie on one.
    for (int i = 0; i < 5000; ++i)
        std::filesystem::create_hard_link(design().toStdString(), folder.filePath(u"家%1.q3d"_s.arg(i)).toStdString());
    for (auto _ : state)
        benchmark::DoNotOptimize(listDesigns(folder.path()));
}
} // namespace

BENCHMARK(openAndShowInAllPanes)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
BENCHMARK(save)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
BENCHMARK(pauseOfAnAutoSave)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
// Three iterations already mean 15 seconds of untimed sleep.
BENCHMARK(pauseOfACopyOfUnsavedWork)->Unit(benchmark::kMicrosecond)->UseRealTime()->Iterations(3);
BENCHMARK(writeACopyOfUnsavedWork)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
BENCHMARK(listFolderOf5000Designs)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

int main(int argc, char **argv)
{
    const EmptyHome home(EmptyHome::OnScreen);
    benchmark::Initialize(&argc, argv);
    QApplication application(argc, argv);
    Engine engine;
    setSetting("Environment", "SplitMode", LayoutFour);
    const auto window = startProgram({});
    window->resize(1600, 1000);
    makeHouse({.parts = 5000, .triangles = 2'000'000});
    fitViews();
    Mai_SaveTempRxmFile(design());
    markDocumentSaved();
    // Painting may be skipped for a window that is not yet exposed, so the benchmarks wait for it.
    while (!window->windowHandle()->isExposed())
        QCoreApplication::processEvents();
    benchmark::RunSpecifiedBenchmarks();
}
