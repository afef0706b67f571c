// Writes a generated house as a design file.

#include "bench/house/house.h"
#include "engine/files.h"
#include "engine/session.h"

#include <QCommandLineParser>
#include <QCoreApplication>

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser arguments;
    arguments.setApplicationDescription(u"Writes a furnished house as a design file."_s);
    arguments.addHelpOption();
    arguments.addPositionalArgument(u"file"_s, u"The design to write (.q3d)."_s);
    arguments.addOptions({{u"seed"_s, u"Another number gives another house."_s, u"number"_s, u"1"_s},
                          {u"parts"_s, u"Parts in all; a family home without it."_s, u"number"_s},
                          {u"triangles"_s, u"Triangles in meshes of their own."_s, u"number"_s}});
    arguments.process(application);
    if (arguments.positionalArguments().size() != 1)
        arguments.showHelp(2);

    const Engine engine;
    const HouseOrder order{arguments.value(u"seed"_s).toUInt(), arguments.value(u"parts"_s).toInt(),
                           arguments.value(u"triangles"_s).toInt()};
    const House house = makeHouse(order);
    SaveOptions options;
    options.comment = u"%1階建て、%2室"_s.arg(house.storeys.size()).arg(house.rooms.size());
    if (const int result = Qmi_SaveFile(0, arguments.positionalArguments().first(), options); result < 0) {
        qCritical("The file could not be written (%d).", result);
        return 1;
    }
    qInfo("%d parts in %zu rooms", Qmi_GetPartsNum(), house.rooms.size());
}
