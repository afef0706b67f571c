// A view of a design twice in one picture: left as the pane shows it, right from the ray tracer.

#include "engine/files.h"
#include "engine/lights.h"
#include "engine/materials.h"
#include "engine/options.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/views.h"
#include "qmrender/tracer/rendering.h"

#include <QCoreApplication>
#include <QPainter>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace
{
void makeNight()
{
    // Both loops walk this snapshot while the design itself is being changed, so the lights
    // created below do not enter the walk.
    const auto design = Qmi_Snapshot();
    // The existing lights go out first; the lamps of the parts are switched on only afterwards.
    for (int light = design->lights.next(0); light >= 0; light = design->lights.next(light + 1))
        Qmi_SetLightSwitch(light, false);
    Qmi_SetBackInfo({});
    Qmi_SetBackColor(PanePerspective, QColor(24, 38, 80));
    for (int part = design->parts.next(0); part >= 0; part = design->parts.next(part + 1))
        if (PartsLightInfo info; Qmi_GetExtendLightInfoEx(part, info) >= 0) {
            // Each part that carries light data gets a light of its own, which is tied to the part
            // before its place is set and it is switched on.
            const int light = Qmi_CreateLight();
            Qmi_SetLight(light, info.light, Qmi_GetPartsName(part));
            Qmi_SetLightParts(light, part);
            Qmi_SetPartsLightLocation(part, info.light.location);
            Qmi_SetLightPartsSwitch(part, true);
        }
}

/// A registered viewpoint by its number, or eye and direction as "x,y,z,x,y,z".
bool findView(const QString &text, View &view)
{
    const QStringList numbers = text.split(u',');
    // Any text without exactly six fields counts as a number. Text that is no number gives 0, and
    // thus viewpoint 0.
    if (numbers.size() != 6)
        return Qmi_GetView(1, text.toInt(), view) >= 0;
    // The first three numbers fill the eye, the others the direction: number 4 becomes
    // direction[1].
    for (int i = 0; i < 6; ++i)
        (i < 3 ? view.eye : view.direction)[i % 3] = numbers[i].toDouble();
    view.fieldOfView = 85;
    return true;
}
} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    // The height follows from the width at 16:9, so 1280 gives 720. A missing width gives 0 and
    // leads to the usage text.
    const QSize size(arguments.value(4).toInt(), arguments.value(4).toInt() * 9 / 16);
    const Engine engine;
    View view;
    // The order of the tests matters: a size that is not empty proves that argument 4 exists, and
    // so arguments 1 to 3 can be read by index.
    if (size.isEmpty() || Qmi_LoadFile(-1, arguments[1]) < 0 || !findView(arguments[2], view)) {
        fputs("usage: beside-the-pane DESIGN VIEW PICTURE WIDTH PASSES [night]\n", stderr);
        return 2;
    }
    Qmi_SetScreenSize(PanePerspective, size.width(), size.height());
    Qmi_SetView(0, 0, view);
    Qmi_SetPartsDispMode(HiddenLevelsDrawn);
    Qmi_SetCurrentDispMode(HiddenLevelsDrawn);
    if (arguments.contains(u"night"_s))
        makeNight();
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"scene.rxb"_s);
    // The ray tracer gets the scene through this file, written after the view and the night are
    // set. The folder must last until readScene has read it.
    Qmi_RaytraceFileOut(0, path, size.width(), size.height());
    QImage both(2 * size.width(), size.height(), QImage::Format_RGB32);
    QPainter painter(&both);
    painter.drawImage(0, 0, Qmi_RenderPicture(PanePerspective, size));
    // Stops by passes, at least one, and not by seconds, so the amount of work does not depend on
    // the machine.
    painter.drawImage(
        size.width(), 0,
        qmrender::render(qmrender::readScene(path).value(), {size, {}, std::max(arguments.value(5).toInt(), 1), 0}));
    // The painter must let go of the picture before it is saved.
    painter.end();
    return both.save(arguments[3]) ? 0 : 1;
}
