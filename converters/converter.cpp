/*
 * Takes a converter from its command line to its exit code: run() reads the design, then either
 * writes straight to the file after "-o" or hands over to converse(), which asks for a path until
 * a write succeeds or the user gives up. The Converter passed in supplies the format's own
 * question, writer and texts. The kind of application object decides how tell() speaks, so run()
 * creates it before the first call. Temporary files go to the folder in `scratch`, which
 * cancelling has to remove itself.
 */
#include "converters/converter.h"

#include "controls/program.h"
#include "controls/progressbox.h"
#include "controls/savefiledialog.h"
#include "platform/files.h"
#include "platform/newfile.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace converters
{

namespace
{
enum ExitCode { Done = 0, BadDesign = 3, NotWritten = 4 };

void tell(const Converter &converter, QMessageBox::Icon icon, const QString &text)
{
    // A silent run has only a QCoreApplication, under which no widget may be made, so the text
    // goes to stderr.
    if (!qobject_cast<QApplication *>(QCoreApplication::instance())) {
        fprintf(stderr, "%s\n", qUtf8Printable(text));
        return;
    }
    QMessageBox box(icon, converter.title, text);
    attachToCaller(box);
    box.exec();
}

QString notWritten(const QString &path) { return u"「%1」\nを保存できませんでした。"_s.arg(path); }

std::optional<QTemporaryDir> scratch; // for all that is made on the way

/// Does the work on another thread and gives its result; a window tells of it where it lasts. Cancel ends the program
/// at once: nothing waits for it, and no file is ever half written.
template <class F> auto withWindow(const Converter &converter, const QString &text, F &&work)
{
    ProgressBox window(nullptr, converter.title, text);
    window.setPercent(-1);
    attachToCaller(window);
    window.onCancel = [] {
        // _Exit runs no destructors, so the folder would stay behind without this.
        scratch->remove();
        std::_Exit(Done);
    };
    decltype(work()) result{};
    window.run([&] { result = work(); }, [] {});
    return result;
}

void converse(const Converter &converter, const Model &model)
{
    if (model.scene.meshes.empty())
        return tell(converter, QMessageBox::Information, u"書き出す形状がありません。"_s);
    if (converter.ask && !converter.ask())
        return;
    SaveFileDialog dialog(nullptr, converter.title, folderToSaveIn({}) + u'/' + model.name + u'.' + converter.ending,
                          {converter.filter});
    attachToCaller(dialog);
    // An empty path ends the loop as cancelled; a failed write warns and asks again.
    for (QString path; !(path = dialog.ask()).isEmpty();) {
        // The writer takes its Model by value, so a second try starts from an unchanged one.
        if (withWindow(converter, u"書き出しています…"_s, [&] { return converter.write(model, path); })) {
            QStringList said{u"「%1」\nを保存しました。\n"_s.arg(path)};
            if (converter.bringsPictures && !model.scene.pictures.empty())
                said += u"同じ場所の「textures」フォルダーと一緒にコピーしてください。"_s;
            if (!converter.advice.isEmpty())
                said += converter.advice;
            return tell(converter, QMessageBox::Information, said.join(u'\n').trimmed());
        }
        tell(converter, QMessageBox::Warning, notWritten(path));
    }
}
} // namespace

QString optionValue(const QString &option)
{
    const QStringList arguments = QCoreApplication::arguments();
    // Without the check a missing option would give index -1 + 1 = 0, the program's own name.
    return arguments.contains(option) ? arguments.value(arguments.indexOf(option) + 1) : QString();
}

void attachToCaller(QWidget &dialog)
{
    // Anything but a number in second place, such as "-o" or "/DIR", becomes 0 and leaves the
    // dialog without a parent.
    const WId id = QCoreApplication::arguments().value(2).toULongLong();
    if (id == 0 || QGuiApplication::platformName() != u"xcb")
        return;
    static QWindow *const caller = QWindow::fromWinId(id);
    dialog.adjustSize();
    // Called for its effect: it creates the native window, before which windowHandle() is null.
    dialog.winId();
    dialog.windowHandle()->setTransientParent(caller);
}

int run(int argc, char **argv, const Converter &converter)
{
    // Searched in argv itself, since the answer decides which application object to create.
    const bool silent = std::find(argv, argv + argc, std::string_view("-o")) != argv + argc;
    const ProgramUsage usage{.arguments = u"データ.q3d [-o 出力ファイル]"_s,
                             .purpose =
                                 u"データを「%1」に変換します。-o があれば、何もたずねません。"_s.arg(converter.filter),
                             .readsDashes = true};
    answerCommandLine(argc, argv, usage);
    const std::unique_ptr<QCoreApplication> application(silent ? new QCoreApplication(argc, argv)
                                                               : new Program(argc, argv, usage));
    // Windows follow one another here, and closing one must not quit the program before the next
    // opens.
    if (!silent)
        QApplication::setQuitOnLastWindowClosed(false);
    // From here on temporary folders, such as the one in readModel(), are made inside scratch.
    if (scratch.emplace(); scratch->isValid())
        qputenv("TMPDIR", QFile::encodeName(scratch->path()));
    const QString design = QCoreApplication::arguments().value(1), target = optionValue(u"-o"_s);
    // Tests the target first, so that a hopeless path fails before the design is read.
    if (silent && (!QDir().mkpath(QFileInfo(target).path()) || tryReplacing(target) != WriteResult::Done)) {
        tell(converter, QMessageBox::Warning, notWritten(target));
        return NotWritten;
    }
    const std::optional<Model> model =
        silent ? readModel(design)
               : withWindow(converter, u"データを準備しています…"_s, [&] { return readModel(design); });
    if (!model) {
        tell(converter, QMessageBox::Warning, u"データ「%1」を読み込めません。"_s.arg(design));
        return BadDesign;
    }
    if (!silent) {
        // Whatever happens in the dialogs, the exit code stays Done.
        converse(converter, *model);
    } else if (!converter.write(*model, target)) {
        tell(converter, QMessageBox::Warning, notWritten(target));
        return NotWritten;
    }
    return Done;
}

} // namespace converters
