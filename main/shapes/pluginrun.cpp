/*
 * Runs a plug-in as a separate program and judges what it leaves behind. The constructor clears
 * three fixed file names in the work folder, run() hands them over as arguments, and then the way
 * the program ended, the presence of a script and its contents decide the outcome. Callers have to
 * take the results while the object lives. As the names are fixed, a second object alive at the
 * same time would delete the files of the first.
 */
#include "main/shapes/pluginrun.h"

#include "engine/script/scenescript.h"
#include "main/core/programrun.h"
#include "main/foundation/workfolder.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "platform/files.h"
#include "platform/log.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
// In bytes: 128 MiB and 16 MiB, tested before the script is read into memory as a whole.
constexpr qint64 LargestScript = 128 << 20, LargestParameters = 16 << 20;

void tell(const WizardInfo &plugin, const QString &fault)
{
    const QString text = u"プラグイン「%1」%2"_s.arg(plugin.name, fault);
    DBG_UTIL::PutLog(text);
    QMessageBox::warning(MainWindow::instance(), u"エラー"_s, text + u"\n作成中のデータは変更されていません。"_s);
}

bool isFileUpTo(const QString &path, qint64 size)
{
    const QFileInfo file(path);
    return file.isFile() && file.isReadable() && file.size() <= size;
}

// Searches the children too, since a frame may merely group others; a tree of empty frames gives
// false.
bool hasShapes(const RXFrame &frame) { return !frame.shapes.empty() || std::ranges::any_of(frame.children, hasShapes); }
} // namespace

PluginRun::PluginRun()
    : script(workFolder() + u"/~RXPLG.RXS"_s), parameters(workFolder() + u"/~RXPLG.RXP"_s),
      m_third(workFolder() + u"/~RXPLG.RXO"_s)
{
    // A script left over from an earlier run would pass for a result of this one, because run()
    // goes by whether the file exists.
    removeFiles();
}

PluginRun::~PluginRun() { removeFiles(); }

void PluginRun::removeFiles() const
{
    for (const QString &path : {script, parameters, m_third})
        QFile::remove(path);
}

bool PluginRun::hasSoundResult() const
{
    // The empty file lets the size test below pass and gives the callers a path that can be read.
    if (!QFileInfo::exists(parameters)) // a plug-in need not have any
        replaceFile(parameters, {});
    QFile file(script);
    if (!isFileUpTo(script, LargestScript) || !isFileUpTo(parameters, LargestParameters) ||
        !file.open(QIODevice::ReadOnly))
        return false;
    QString fault;
    const std::optional<RXScene> scene = readScript(file.readAll(), &fault);
    if (!scene)
        DBG_UTIL::PutLog(fault);
    return scene && ((scene->root && hasShapes(*scene->root)) || std::ranges::any_of(scene->parts, hasShapes));
}

void PluginRun::tellBadResult(const WizardInfo &plugin) { tell(plugin, u"が作成したデータを読み込めません。"_s); }

bool PluginRun::run(const WizardInfo &plugin) const
{
    using enum ProgramEnding;
    const ProgramEnding ending =
        runProgram(u"プラグイン実行中"_s, plugin.name, plugin.program, {script, parameters, m_third});
    // A missing script is what tells cancelling from success after a normal end. With a script
    // present, even a Failed ending is judged by the contents; Stopped and Crashed are not.
    const bool wrote = QFileInfo::exists(script);
    if (ending == Stopped)
        RX_UICTL::ShowStatusMessage(u"プラグイン「%1」を強制終了しました"_s.arg(plugin.name));
    else if (ending == NotStarted)
        tell(plugin, u"を起動できません。インストールを確認してください。"_s);
    else if (ending == Crashed || (ending == Failed && !wrote))
        tell(plugin, u"が異常終了しました。"_s);
    else if (!wrote)
        RX_UICTL::ShowStatusMessage(u"形状作成を中止しました"_s);
    else if (!hasSoundResult())
        tellBadResult(plugin);
    else
        return true;
    return false;
}
