// One step of a slider with all the painting that it causes, in a house of 500,000 triangles shown in two panes, and
// the opening of a folder of 2,000 photographs. Runs without a display and with settings of its own.

#include "bench/house/house.h"
#include "bench/runningprogram.h"
#include "controls/slider.h"
#include "engine/session.h"
#include "main/core/camera.h"
#include "main/core/picturebrowser.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/materialdialogs.h"

#include <QApplication>
#include <QDialog>
#include <QTemporaryDir>
#include <QTimer>
#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

/// A shape of the house that wears a texture, or one that shows its colour.
static MaterialTarget shapeWith(bool texture)
{
    for (const MaterialTarget &shape : shapesOf(MaterialTarget::Part(0)))
        if ((wornMaterial(shape).texture >= 0) == texture)
            return shape;
    return {};
}

static void slide(benchmark::State &state, bool texture)
{
    QTimer::singleShot(0, [&state] {
        auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
        SliderControl *slider = dialog->findChildren<SliderControl *>().last();
        int step = 0;
        for (auto _ : state) {
            slider->setValue(1 + ++step % 90);
            emit slider->Scroll();
            QApplication::processEvents();
        }
        dialog->reject();
    });
    const MaterialTarget shape = shapeWith(texture);
    texture ? Tex_MainProForm::Execute(shape) : editColor(shape);
}

static void openPhotos(benchmark::State &state)
{
    const QTemporaryDir folder;
    QImage photo(4000, 3000, QImage::Format_RGB32);
    photo.fill(Qt::darkCyan);
    photo.save(folder.filePath(u"0.jpg"_s));
    for (int i = 1; i < 2000; ++i)
        QFile::link(folder.filePath(u"0.jpg"_s), folder.filePath(u"%1.jpg"_s.arg(i)));
    PictureBrowser browser({u"*.jpg"_s}, {64, 64});
    browser.resize(740, 480);
    browser.show();
    for (auto _ : state) {
        browser.setFolder(folder.path());
        QApplication::processEvents();
    }
}

int main(int argc, char **argv)
{
    using benchmark::RegisterBenchmark;
    for (auto *each : {RegisterBenchmark("slideColour", slide, false), RegisterBenchmark("slideTexture", slide, true),
                       RegisterBenchmark("openPhotos", openPhotos)})
        each->Unit(benchmark::kMillisecond)->Iterations(40)->UseRealTime()->MeasureProcessCPUTime();
    benchmark::Initialize(&argc, argv);

    const RunningProgram program(argc, argv);
    makeHouse({.parts = 1000, .triangles = 500000});
    emit events().documentReplaced();
    fitViews();
    QApplication::processEvents();
    benchmark::RunSpecifiedBenchmarks();
}
