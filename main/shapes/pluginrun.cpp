#include "main/shapes/pluginrun.h"

#include "engine/script/scenescript.h"
#include "main/foundation/state.h"
#include "main/foundation/workfolder.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/log.h"

#include <QtWidgets>
#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{
constexpr qint64 LargestScript = 128 << 20, LargestParameters = 16 << 20;

/// Stands at the foot of the main window, where the plug-in's own window does not cover it.
class PluginWaitWindow : public QDialog
{
public:
    PluginWaitWindow(QWidget &owner, const QString &name)
        : QDialog(&owner, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint)
    {
        setObjectName("PluginWaitWindow");
        setWindowTitle(u"プラグイン実行中"_s);
        auto *label = new QLabel(u"「%1」のウィンドウで操作してください。"_s.arg(name));
        label->setTextFormat(Qt::PlainText);
        auto *stop = new QPushButton(u"中止(&Q)"_s);
        stop->setAutoDefault(false);
        stop->setFocusPolicy(Qt::NoFocus);
        connect(stop, &QPushButton::clicked, this, &QDialog::reject);
        auto *row = new QHBoxLayout(this);
        row->setSizeConstraint(QLayout::SetFixedSize);
        row->setSpacing(18);
        row->addWidget(label);
        row->addWidget(stop);
        adjustSize();
        move(owner.mapToGlobal(QPoint((owner.width() - width()) / 2, owner.height() - height() - 64)));
    }

protected:
    /// An Esc that was meant for the plug-in's window must not throw away what was typed there.
    void keyPressEvent(QKeyEvent *) override {}
};

enum class Ending { Done, Failed, NotStarted, Crashed, Stopped };

Ending runProgram(const WizardInfo &plugin, const QStringList &arguments)
{
    const QScopedValueRollback active(g_WizardOrWorkMenuActive, true);
    PluginWaitWindow window(*MainWindow::instance(), plugin.name);
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"DOMIVA_OWNER_WINDOW"_s, QString::number(MainWindow::instance()->winId()));

    QProcess process;
    process.setProcessEnvironment(environment);
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.setStandardInputFile(QProcess::nullDevice());
    process.setWorkingDirectory(programFolder());
    process.setChildProcessModifier([] {
        setpgid(0, 0);                    // stopping it takes along what it has started
        prctl(PR_SET_PDEATHSIG, SIGKILL); // nobody would take its result
    });
    QObject::connect(&process, &QProcess::finished, &window, &QDialog::accept, Qt::QueuedConnection);
    process.start(QDir::isAbsolutePath(plugin.program) ? plugin.program : findProgram(plugin.program), arguments);
    if (!process.waitForStarted())
        return Ending::NotStarted;

    window.exec();
    MainWindow::instance()->activateWindow(); // the keys were with another program
    if (const pid_t id = pid_t(process.processId()); id > 0) {
        kill(-id, SIGKILL);
        process.kill();
        process.waitForFinished(3000);
        return Ending::Stopped;
    }
    if (process.exitStatus() == QProcess::CrashExit)
        return Ending::Crashed;
    return process.exitCode() == 0 ? Ending::Done : Ending::Failed;
}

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

bool hasShapes(const RXFrame &frame) { return !frame.shapes.empty() || std::ranges::any_of(frame.children, hasShapes); }
} // namespace

PluginRun::PluginRun()
    : script(workFolder() + u"/~RXPLG.RXS"_s), parameters(workFolder() + u"/~RXPLG.RXP"_s),
      m_third(workFolder() + u"/~RXPLG.RXO"_s)
{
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
    const Ending ending = runProgram(plugin, {script, parameters, m_third});
    const bool wrote = QFileInfo::exists(script);
    if (ending == Ending::Stopped)
        RX_UICTL::ShowStatusMessage(u"プラグイン「%1」を強制終了しました"_s.arg(plugin.name));
    else if (ending == Ending::NotStarted)
        tell(plugin, u"を起動できません。インストールを確認してください。"_s);
    else if (ending == Ending::Crashed || (ending == Ending::Failed && !wrote))
        tell(plugin, u"が異常終了しました。"_s);
    else if (!wrote)
        RX_UICTL::ShowStatusMessage(u"形状作成を中止しました"_s);
    else if (!hasSoundResult())
        tellBadResult(plugin);
    else
        return true;
    return false;
}
