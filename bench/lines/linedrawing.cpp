// Writes the line drawing of a design or script as a CAD file or metafile, and tells the time. Needs no window system.

#include "HostUtil/wire/wire.h"
#include "engine/files.h"
#include "engine/session.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFileInfo>

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.addHelpOption();
    parser.addPositionalArgument(u"file"_s, u"A design or a scene script."_s);
    parser.addPositionalArgument(u"view"_s, u"1 left, 2 right, 3 front, 4 back, 5 below, 6 above; 0x10000 the design's "
                                            "camera, from 0x20000 its viewpoints."_s);
    parser.addPositionalArgument(u"output"_s, u"A .dxf, .jwc or .emf file."_s);
    parser.addOptions(
        {{u"without"_s, u"Categories to leave out: 16 roof and ceilings, 44 furniture."_s, u"bits"_s, u"0"_s},
         {u"caption"_s, u"A text above the drawing."_s, u"text"_s}});
    parser.process(application);
    const QStringList arguments = parser.positionalArguments();
    // value gives an empty text for a missing argument, so the type can be taken before the number
    // of arguments is checked.
    const QString output = arguments.value(2), type = QFileInfo(output).suffix().toLower();
    // A wrong type ends the program here, before the file is loaded and the lines are computed.
    if (arguments.size() != 3 || (type != u"dxf" && type != u"jwc" && type != u"emf"))
        parser.showHelp(2);

    const Engine engine;
    // The script is tried only when loading as a design has failed; the message appears when both
    // have.
    if (Qmi_LoadFile(-1, arguments[0]) < 0 && Qmi_LoadScript(0, arguments[0]) < 0) {
        qCritical("%s is neither a scene file nor a script.", qPrintable(arguments[0]));
        return 1;
    }
    QElapsedTimer clock;
    clock.start();
    int drawing = 0;
    // Base 0 lets the numbers be written as 6 or as 0x10000; text that is no number counts as 0.
    // Any result other than 0 means failure, otherwise the drawing's handle is in the last
    // argument.
    if (const WireResult result = CreateWireData(0, -1, arguments[1].toInt(nullptr, 0),
                                                 parser.value(u"without"_s).toInt(nullptr, 0), 0, drawing)) {
        qCritical("There is no drawing (%d).", result);
        return 1;
    }
    std::vector<WireLine> lines;
    OutputWireData(drawing, lines, WireComputedLines);
    // The time covers creating the drawing and fetching its lines, but neither the loading before
    // nor the writing after.
    printf("%zu lines in %lld ms\n", lines.size(), clock.elapsed());

    if (parser.isSet(u"caption"_s)) {
        double left = lines[0].x1, top = lines[0].y1;
        for (const WireLine &line : lines) {
            left = std::min({left, line.x1, line.x2});
            top = std::max({top, line.y1, line.y2});
        }
        // The caption starts at the leftmost end of a line and 200 above the highest one: with a
        // top of 5000 it is placed at 5200. It is attached after the lines were counted and before
        // the file is written, so it is missing from the count.
        AttachCaptionText(drawing, parser.value(u"caption"_s), left, top + 200,
                          {.height = -400, .faceName = u"ＭＳ ゴシック"_s}, 0, WireCaptionBottom);
    }
    // Only the CAD writer uses this. Since the type was checked above, whatever is not dxf there
    // must be jwc.
    const WireDxfOptions cad{.format = type == u"dxf" ? WireDxfOptions::Dxf : WireDxfOptions::JwCad};
    // Both writers return 0 on success.
    if (type == u"emf" ? OutputWireDataToFile(drawing, output) : OutputWireDataToDXF(drawing, output, cad)) {
        qCritical("%s could not be written.", qPrintable(output));
        return 1;
    }
}
