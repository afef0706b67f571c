// The ray tracer of the high-quality image (docs/rendering.md).

#include "controls/program.h"
#include "qmrender/picturefile.h"
#include "qmrender/resultwindow.h"

#include <QCommandLineParser>
#include <QMessageBox>

using namespace Qt::StringLiterals;
using namespace qmrender;

namespace
{
const ProgramUsage usage{.arguments =
                             u"シーン.rxb [-w 横] [-h 縦] [-s サウンド] [-fx CATARACTLV=1～255] [-fx COLORSENSE=1|2] "
                             "[-o 画像ファイル] [-n 回数] [-t 秒]"_s,
                         .purpose = u"高画質イメージを作ります。-o があれば、ウィンドウを開かずに保存します。"_s,
                         .readsDashes = true};

// These are the exit codes of the process, so a calling script may depend on the numbers.
enum ExitCode { Done = 0, WrongCall = 2, BadScene = 3, NotWritten = 4 };

// With "-o" there is only a QCoreApplication, which cannot show a message box, so the text goes to
// stderr. Returning the code lets callers leave in one statement.
int fail(ExitCode code, const QString &message)
{
    if (qobject_cast<QApplication *>(QCoreApplication::instance()))
        QMessageBox::warning(nullptr, u"高画質イメージ"_s, message);
    else
        fprintf(stderr, "%s\n", qUtf8Printable(message));
    return code;
}

// Reads "NAME=number" and ignores unknown names; of repeated ones the last counts. A value that is
// no number reads as 0. CATARACTLV=51 gives 0.2, and COLORSENSE=5 is held at 2.
engine::Vision visionOf(const QStringList &effects)
{
    engine::Vision vision;
    for (const QString &effect : effects) {
        const int value = effect.section(u'=', 1).toInt();
        if (effect.startsWith(u"CATARACTLV="))
            vision.cataract = float(std::clamp(value, 0, 255)) / 255;
        else if (effect.startsWith(u"COLORSENSE="))
            vision.colourType = std::clamp(value, 0, 2);
    }
    return vision;
}

int failToWrite(const QString &path)
{
    return fail(NotWritten, u"「%1」に保存できません。保存先と拡張子を確認してください。"_s.arg(path));
}

int renderToFile(const engine::RenderScene &scene, const Order &order, const QString &path)
{
    // Covers rendering and saving alike, as memory can run out in either with a large size.
    try {
        if (savePicture(render(scene, order), path))
            return Done;
    } catch (const std::bad_alloc &) {
        return fail(NotWritten, u"メモリが足りません。出力サイズを小さくしてください。"_s);
    }
    return failToWrite(path);
}

int run()
{
    QCommandLineParser line;
    // Otherwise "-fx" would be read as the two options "-f" and "-x".
    line.setSingleDashWordOptionMode(QCommandLineParser::ParseAsLongOptions);
    for (const QString &name : u"w h s fx o n t"_s.split(u' '))
        line.addOption({name, {}, name});
    // parse() leaves errors to this code, where process() would end the program with its own
    // message and exit code.
    if (!line.parse(QCoreApplication::arguments()) || line.positionalArguments().size() != 1)
        return fail(WrongCall, u"使い方: qmrender "_s + usage.arguments);
    const QString path = line.positionalArguments().first(), target = line.value(u"o"_s);
    if (line.isSet(u"o"_s) && !canSavePicture(target)) // said now, not after an hour
        return failToWrite(target);
    std::optional<engine::RenderScene> scene = readScene(path);
    if (!scene)
        return fail(BadScene, u"シーンファイル「%1」を読み込めません。"_s.arg(path));

    // Text that is no number gives 0, so "-w abc" is turned away by the size check below.
    const auto number = [&](const QString &name, int missing) {
        return line.isSet(name) ? line.value(name).toInt() : missing;
    };
    Order order{.size = {number(u"w"_s, scene->width), number(u"h"_s, scene->height)},
                .vision = visionOf(line.values(u"fx"_s)),
                .seconds = line.value(u"t"_s).toDouble()};
    // A time limit without "-n" lifts the limit on passes, so that the time decides. "-n 0" still
    // makes one pass.
    order.passes = std::max(number(u"n"_s, order.seconds > 0 ? INT_MAX : order.passes), 1);
    // isEmpty() is true as soon as one side is below 1, so both ends of the range are checked
    // here.
    if (order.size.isEmpty() || std::max(order.size.width(), order.size.height()) > LargestSide)
        return fail(WrongCall, u"出力サイズは、縦横とも1～%1ピクセルで指定してください。"_s.arg(LargestSide));
    if (line.isSet(u"o"_s))
        return renderToFile(*scene, order, target);

    // The scene can be moved because the branch that renders to a file has already returned. The
    // window lives on this stack until the event loop ends.
    ResultWindow window(std::move(*scene), order, line.value(u"s"_s));
    window.show();
    return QApplication::exec();
}
} // namespace

int main(int argc, char **argv)
{
    // Has to be decided from the raw arguments, since it determines which application object is
    // created. The one for "-o" needs no display.
    if (std::find(argv, argv + argc, std::string_view("-o")) != argv + argc) {
        answerCommandLine(argc, argv, usage);
        const QCoreApplication application(argc, argv);
        return run();
    }
    const Program program(argc, argv, usage);
    return run();
}
