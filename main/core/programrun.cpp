/*
 * Runs another program as a child process and keeps this one responsive with an event loop of its
 * own until the child ends or the user stops it. The end of the process accepts the small window
 * and its button rejects it; both quit the loop. Which of the two happened is then read from the
 * process, not from the window's result.
 */
#include "main/core/programrun.h"

#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "platform/folders.h"

#include <QtWidgets>
#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{
/// Stands at the foot of the main window, where the program's own window does not cover it.
class ProgramWaitWindow : public QDialog
{
public:
    ProgramWaitWindow(QWidget &owner, const QString &title, const QString &name)
        : QDialog(&owner, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint)
    {
        setObjectName("ProgramWaitWindow");
        setWindowTitle(title);
        setModal(owner.isVisible());
        auto *label = new QLabel(u"「%1」のウィンドウで操作してください。"_s.arg(name));
        if (QGuiApplication::platformName().startsWith("wayland"_L1)) // where no program's window stays above another's
            label->setText(label->text() + u"\n隠れているときは、デスクトップのウィンドウの一覧から選んでください。"_s);
        label->setTextFormat(Qt::PlainText);
        auto *stop = new QPushButton(u"中止(&Q)"_s);
        // Together with the missing focus, this keeps Enter and Space from pressing the button by
        // accident; it takes a click or its shortcut.
        stop->setAutoDefault(false);
        stop->setFocusPolicy(Qt::NoFocus);
        connect(stop, &QPushButton::clicked, this, &QDialog::reject);
        auto *row = new QHBoxLayout(this);
        row->setSizeConstraint(QLayout::SetFixedSize);
        row->setSpacing(18);
        row->addWidget(label);
        row->addWidget(stop);
        // The window needs its final size before the next line, which centres it by its own width:
        // 400 wide over an owner of 1000 starts at 300.
        adjustSize();
        move(owner.mapToGlobal(QPoint((owner.width() - width()) / 2, owner.height() - height() - 64)));
    }

protected:
    /// An Esc that was meant for the program's window must not throw away what was typed there.
    void keyPressEvent(QKeyEvent *) override {}
};
} // namespace

ProgramEnding runProgram(const QString &title, const QString &name, const QString &program,
                         const QStringList &arguments)
{
    // Restores the former value on every return below.
    const QScopedValueRollback active(g_WizardOrWorkMenuActive, true);
    MainWindow &owner = *MainWindow::instance();
    ProgramWaitWindow window(owner, title, name);
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    if (owner.isVisible())
        environment.insert(u"DOMIVA_OWNER_WINDOW"_s, QString::number(owner.winId()));

    QProcess process;
    process.setProcessEnvironment(environment);
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.setStandardInputFile(QProcess::nullDevice());
    process.setWorkingDirectory(programFolder());
    // Runs in the child between fork and exec, where only simple system calls are allowed; nothing
    // here may allocate or use Qt.
    process.setChildProcessModifier([] {
        setpgid(0, 0);                    // stopping it takes along what it has started
        prctl(PR_SET_PDEATHSIG, SIGKILL); // nobody would take its result
    });
    // Queued, so that a program that ends at once is noticed in the loop below. A direct call
    // could accept the window before it is shown, and the loop would then wait for an end that has
    // already passed.
    QObject::connect(&process, &QProcess::finished, &window, &QDialog::accept, Qt::QueuedConnection);
    process.start(QDir::isAbsolutePath(program) ? program : findProgram(program), arguments);
    if (!process.waitForStarted())
        return ProgramEnding::NotStarted;

    QEventLoop loop;
    QObject::connect(&window, &QDialog::finished, &loop, &QEventLoop::quit);
    window.show();
    loop.exec();
    if (owner.isVisible())
        owner.activateWindow(); // the keys were with another program
    // The id is 0 once the process has ended, so a positive one means that the user stopped it.
    if (const pid_t id = pid_t(process.processId()); id > 0) {
        // A negative number addresses the whole process group, whose id is that of the child
        // because of setpgid above.
        kill(-id, SIGKILL);
        process.kill();
        process.waitForFinished(3000);
        return ProgramEnding::Stopped;
    }
    // Must come before the exit code, which means nothing after a crash.
    if (process.exitStatus() == QProcess::CrashExit)
        return ProgramEnding::Crashed;
    return process.exitCode() == 0 ? ProgramEnding::Done : ProgramEnding::Failed;
}
