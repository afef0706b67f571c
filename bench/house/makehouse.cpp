// Writes a generated house as a design file.

#include "bench/house/house.h"
#include "engine/files.h"
#include "engine/lights.h"
#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/views.h"

#include <QCommandLineParser>
#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace
{
/// The living room as a scene for the ray tracer.
int writeRoom(const House &house, const QString &path, bool night)
{
    // The index counts among the viewpoints that makeHouse registers, so the house has to be built
    // before this function runs.
    constexpr int LivingRoom = 1;
    View view;
    Qmi_GetView(RegisteredViews, LivingRoom, view);
    Qmi_SetView(0, 0, view);
    Qmi_SetCurrentDispMode(HiddenLevelsDrawn);
    if (night) {
        // The walk handles light 0 first and ends when no next index is left, which comes back
        // negative. It has to run before lightLamps, which switches its own lights on; in the
        // other order they would go dark too.
        for (int light = 0; light >= 0; light = Qmi_GetNextLightIndex(light))
            Qmi_SetLightSwitch(light, false);
        Qmi_SetBackColor(3, QColor(24, 38, 80));
        lightLamps(house);
    }
    // A negative result means failure here as with Qmi_SaveFile, so main tests both in the same
    // way.
    return Qmi_RaytraceFileOut(0, path, 1280, 720);
}
} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser arguments;
    arguments.setApplicationDescription(u"Writes a furnished house as a design file."_s);
    arguments.addHelpOption();
    arguments.addPositionalArgument(u"file"_s,
                                    u"The design to write (.q3d), or its living room for qmrender (.rxb)."_s);
    arguments.addOptions({{u"seed"_s, u"Another number gives another house."_s, u"number"_s, u"1"_s},
                          {u"parts"_s, u"Parts in all; a family home without it."_s, u"number"_s},
                          {u"night"_s, u"The living room by lamplight."_s},
                          {u"triangles"_s, u"Triangles in meshes of their own."_s, u"number"_s}});
    arguments.process(application);
    // showHelp ends the process with exit code 2, so from here on there is exactly one path.
    if (arguments.positionalArguments().size() != 1)
        arguments.showHelp(2);

    // makeHouse adds to the scene of the current engine, so one must exist before the call and
    // live until the parts are counted at the end.
    const Engine engine;
    // An option left out gives an empty text and so 0, which for parts and triangles asks for the
    // defaults of HouseOrder. Only the seed has a default of its own, 1.
    const HouseOrder order{arguments.value(u"seed"_s).toUInt(), arguments.value(u"parts"_s).toInt(),
                           arguments.value(u"triangles"_s).toInt()};
    const House house = makeHouse(order);
    SaveOptions options;
    // Two storeys with twelve rooms give "2階建て、12室".
    options.comment = u"%1階建て、%2室"_s.arg(house.storeys.size()).arg(house.rooms.size());
    const QString path = arguments.positionalArguments().first();
    const int result =
        path.endsWith(u".rxb") ? writeRoom(house, path, arguments.isSet(u"night"_s)) : Qmi_SaveFile(0, path, options);
    if (result < 0) {
        qCritical("The file could not be written (%d).", result);
        return 1;
    }
    qInfo("%d parts in %zu rooms", Qmi_GetPartsNum(), house.rooms.size());
}
