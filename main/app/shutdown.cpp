/*
 * Ends the program in a fixed order, whether the user, a signal, the desktop session or a fatal
 * error asks for it. Unsaved work is settled first; then Mai_ExecuteQuit stores layout and
 * settings while the window still exists, and makes the window end. After that, endProgram deletes
 * the window, and release frees the engine, the temporary folders and the lock before it starts
 * the command kept in followUp. Steps wrapped in attempt log an exception and let the next ones
 * run. A window that has ended makes further requests return without effect.
 */
#include "main/app/shutdown.h"

#include "engine/session.h"
#include "main/commands/document.h"
#include "main/core/exchangeinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/product.h"
#include "main/foundation/settings.h"
#include "main/foundation/startlog.h"
#include "main/foundation/state.h"
#include "main/foundation/workfolder.h"
#include "main/link/conversations.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/windowplace.h"
#include "main/parts/clipboard.h"
#include "main/uistate/uictl.h"
#include "main/views/displaymodes.h"
#include "platform/folders.h"
#include "platform/library.h"
#include "platform/log.h"
#include "platform/system.h"
#include "proppane/proppane.h"

#include <QApplication>
#include <QDate>
#include <QFile>
#include <QMessageBox>
#include <QProcess>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QTimer>
#include <csignal>
#include <sys/eventfd.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{

QString withLosses(const QString &question)
{
    const QString lost = Clipboard::whatWouldBeLost();
    return lost.isEmpty() ? question : lost + u'\n' + question;
}
QString saveQuestion() { return withLosses(u"終了する前に変更を保存しますか？"_s); }
// Set by Mai_ExecuteQuit and emptied when release starts the command. In between, isHandingOver
// depends on it, so it must not be cleared earlier.
QStringList followUp;

/// The program that follows finds the design through the settings, in the temporary folders.
bool isHandingOver() { return !followUp.isEmpty() && storedNumber("ExchangeInfo", "WizardEditMode") == 1; }

// Returns false after an exception derived from std::exception; anything else that is thrown
// passes through.
bool attempt(const std::function<void()> &step)
{
    try {
        step();
        return true;
    } catch (const std::exception &error) {
        const QString line = u"Mai_ExecuteQuit:実行時エラー "_s + QString::fromLocal8Bit(error.what());
        DBG_UTIL::PutLog(line);
        RX_MAIN::WriteLog(line);
        return false;
    }
}

bool mayGiveUpDocument(MainWindow &window)
{
    if (window.isMinimized())
        window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.actions().run("ExitPlay");
    // Stays false when saving throws, so an error calls the end off just as a refusal by the user
    // does.
    bool done = false;
    if (!attempt([&] { done = askToSaveChanges(saveQuestion()); }))
        QMessageBox::warning(&window, ProductTitle, u"保存中にエラーが発生したため、終了を中止しました。"_s);
    return done;
}

void playClosingSound()
{
    // The parity of the day count changes the sound from day to day: 1 January 1900 is day 2 and
    // plays close1.wav, the next day close2.wav.
    const bool even = QDate(1899, 12, 30).daysTo(QDate::currentDate()) % 2 == 0;
    const QString name = even ? u"/close1.wav"_s : u"/close2.wav"_s;
    if (Settings::WalkSound.value() == 0)
        return;
    // A file in the data folder goes before the one in the library, and if neither exists there is
    // no sound.
    for (const QString &folder : {dataFolder(), libraryFolder() + u"/sounds"_s})
        if (QFile::exists(folder + name))
            return void(Qmi_PlaySound(folder + name, 1));
}

// The order matters. The sound is played through the engine, so it comes before Qmi_Terminate. The
// lock is freed after the temporary folders are dealt with, because a copy that waits for it
// starts at once and prepares its own. The following program comes last, when the lock is free.
void release()
{
    logStep(u"終了サウンド "_s, [] { attempt(playClosingSound); });
    logStep(u"Qmi_Terminate "_s, [] { attempt(Qmi_Terminate); });
    attempt(QXPROPPANE_Terminate);
    attempt(Qmi_ReleaseTempWork);
    attempt([] {
        if (isHandingOver())
            return;
        RX_MAIN::WriteLog(Mai_DeleteTempFolders() ? u"テンポラリファイル削除 終了"_s
                                                  : u"テンポラリファイル削除 失敗"_s);
    });
    logStep(u"二重起動ロック解除 "_s, [] { attempt(Qmi_ReleaseSynchroObject); });
    logStep(u"他アプリ実行 "_s, [] {
        // The exchange empties followUp, so the command is started once even if release ran again.
        // The first entry is the program, the others are its arguments.
        if (const QStringList command = std::exchange(followUp, {}); !command.isEmpty())
            QProcess::startDetached(command.first(), command.mid(1), programFolder());
    });
    RX_MAIN::WriteLog(u"Mai_ExecuteQuit 終了"_s);
    RX_MAIN::WriteLogRule();
}

/// The menu program hears of it from the system itself.
void quitBySystem()
{
    if (Link::instance())
        CommandForm::QuitCmd(false);
    quitWithoutQuestion();
}

/// Requests to end become an event, so that they are answered between two commands and not in the middle of one.
void answerEndSignals()
{
    // A signal handler may do very little, and writing to an eventfd is allowed there. The
    // descriptor is static because a handler without captures can still reach it.
    static const int wakeUp = ::eventfd(0, EFD_CLOEXEC);
    auto *notifier = new QSocketNotifier(wakeUp, QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, qApp, [notifier] {
        // The descriptor stays readable until it is read, so without this an event loop inside a
        // dialog would call the slot again while the first request is being answered. When the
        // program does end, the notifier stays off.
        notifier->setEnabled(false);
        if (CommandForm::SendEndSave())
            return quitBySystem();
        // Reading sets the counter back to 0, so signals that came in while the question was open
        // are dropped together and do not ask again.
        eventfd_t requests = 0;
        ::eventfd_read(wakeUp, &requests);
        notifier->setEnabled(true);
    });
    for (const int request : {SIGTERM, SIGINT, SIGHUP})
        std::signal(request, [](int) { ::eventfd_write(wakeUp, 1); });
}

/// The desktop first lets every program save, which may still call the end off, and then asks it to quit.
class SessionEnd : public QObject
{
public:
    SessionEnd() : QObject(qApp)
    {
        qApp->installEventFilter(this);
        // Connected directly because the session manager has to be answered before the signal
        // returns.
        connect(qApp, &QGuiApplication::commitDataRequest, this, &SessionEnd::save, Qt::DirectConnection);
    }

private:
    void save(QSessionManager &manager)
    {
        MainWindow *window = MainWindow::instance();
        if (!window || !isDocumentModified())
            return;
        // Where the window may not close, or the session allows no questions, a recovery copy
        // takes the place of the question.
        if (!window->mayClose() || !manager.allowsInteraction())
            attempt(saveRecoveryCopy);
        else if (mayGiveUpDocument(*window))
            giveUpWork();
        else
            manager.cancel();
        // Gives up the right to talk to the user, so that other programs can ask their own
        // questions.
        manager.release();
    }
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (receiver != qApp || event->type() != QEvent::Quit)
            return false;
        // Returning true below keeps the event from the application's own handling, so the end
        // runs through quitBySystem alone.
        CommandForm::SendEndSave();
        quitBySystem();
        return true;
    }
};

} // namespace

bool quitAfterQuestion()
{
    MainWindow &window = *MainWindow::instance();
    RX_MAIN::ShowCommandGuide("Quit");
    const auto confirmed = [&window] {
        return QMessageBox::warning(&window, window.isMinimized() ? ProductTitle : u"確認"_s,
                                    withLosses(u"終了します。よろしいですか？"_s), QMessageBox::Yes | QMessageBox::No,
                                    QMessageBox::No) == QMessageBox::Yes;
    };
    // One question, not two: a changed design asks about saving, an unchanged one whether to end
    // at all.
    if (!(isDocumentModified() ? mayGiveUpDocument(window) : confirmed()))
        return false;
    giveUpWork();
    CommandForm::QuitCmd(true);
    Mai_ExecuteQuit();
    return true;
}

void quitWithoutQuestion()
{
    if (!MainWindow::instance() || MainWindow::instance()->hasEnded())
        return;
    // Comes before any dialog is closed, so the work is kept even if the steps below fail.
    attempt(saveRecoveryCopy);
    // A modal dialog has to return to its caller first: that may be a tool window, which the end deletes.
    if (auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget())) {
        dialog->reject();
        // The dialog has closed, but its caller gets control back only after this function
        // returns, hence the new attempt 20 ms later, which also finds a dialog beneath it. One
        // that stays open in spite of reject is not waited for.
        if (!dialog->isVisible())
            return QTimer::singleShot(20, MainWindow::instance(), quitWithoutQuestion);
    }
    Mai_ExecuteQuit();
}

// Does not end the program itself: startProgram gives this function and Mai_ExecuteQuit to Link as
// separate steps.
bool EndSession()
{
    MainWindow &window = *MainWindow::instance();
    RX_MAIN::ShowCommandGuide("Quit");
    // Goes on after No, or after Yes with a save that succeeds. A save that fails or is broken off
    // returns false and leaves the design as it is.
    if (isDocumentModified()) {
        const auto answer = QMessageBox::warning(&window, window.isMinimized() ? ProductTitle : u"保存確認"_s,
                                                 saveQuestion(), QMessageBox::Yes | QMessageBox::No, QMessageBox::Yes);
        // A logout closes the question without an answer.
        if (answer != QMessageBox::No && !(answer == QMessageBox::Yes && Mai_WriteRxFile(SaveAs)))
            return false;
    }
    giveUpWork();
    Mai_SaveWindowPlacement(window);
    return true;
}

void Mai_ExecuteQuit(const QStringList &commandLine)
{
    MainWindow *window = MainWindow::instance();
    // A second call returns here, so it cannot replace the command line of the first.
    if (!window || window->hasEnded())
        return;
    RX_MAIN::WriteLog(u"アプリケーション終了処理開始"_s);
    RX_MAIN::WriteLogRule();
    RX_MAIN::WriteLog(u"Mai_ExecuteQuit 開始"_s);
    followUp = commandLine;
    const SettingsTogether together;
    attempt(RX_MAIN::CloseAllToolWindows);
    attempt([] { emit events().cancelViewInputModes(); });
    RX_MAIN::WriteLog(u"ウィンドウ位置保存"_s);
    logStep(u"レジストリ保存 "_s, [window] {
        // Each step has its own attempt, so that a layout that cannot be stored does not cost the
        // steps after it.
        attempt([window] { Mai_SaveWindowPlacement(*window); });
        attempt([window] { storeLayout(*window); });
        attempt([] { setSetting("Environment", "PartsDispMode", ownRoofs()); });
        attempt([] { emit events().ending(); });
    });
    RX_MAIN::WriteLog(u"連係情報レジストリ更新"_s);
    // On a handover the entries stay: the next program reads them, and release asks isHandingOver
    // again, which needs WizardEditMode from the same section.
    if (!isHandingOver())
        attempt(RX_REG::ClearExchangeInfo);
    RX_MAIN::WriteLog(u"正常終了フラグ保存"_s);
    attempt(endDocumentSession);
    saveSettings(); // before other programs hear of the end
    window->end();
}

void endProgram(std::unique_ptr<MainWindow> window)
{
    // The window goes first, while the engine that its views may use is still running; release
    // terminates that.
    logStep(u"フォーム解放 "_s, [&] { window.reset(); });
    release();
}

void endWithSession()
{
    answerEndSignals();
    // Not a leak: the constructor makes the application its parent, which deletes it. So the
    // application has to exist before this call.
    new SessionEnd;
}

void RX_MAIN::HandleFatalError(const QString &description)
{
    static bool handling = false;
    DBG_UTIL::PutLog(u"実行時エラー "_s + description);
    // A further fatal error while the first is being handled skips all of this and goes straight
    // to the exit.
    if (MainWindow *window = MainWindow::instance(); !std::exchange(handling, true)) {
        const bool unsaved = window && isDocumentModified();
        if (unsaved)
            attempt(saveRecoveryCopy); // when memory has run out, there is still the one of some seconds ago
        QString text = u"予期しないエラーが発生したため、プログラムを終了します。\n"_s + description;
        // Promises a recovery only if a copy is really there, since saving it may have failed.
        if (unsaved && !recoveryCopy().isEmpty())
            text += u"\n\n保存されていない変更は、次回の起動時に復元できます。"_s;
        QMessageBox::critical(window, ProductTitle, text);
        if (unsaved)
            attempt([] { Mai_WriteRxFile(SaveAs); });
        Mai_ExecuteQuit();
        // Called directly because endProgram is not reached from here; the window is not deleted.
        release();
    }
    std::_Exit(EXIT_FAILURE); // the run log stays
}

static const AreaCommands commands([](Actions &actions, MainWindow &window) {
    // The menu and the window's close button share one function, so both ask the same questions.
    actions.on("QuitMenu", quitAfterQuestion);
    QObject::connect(&window, &MainWindow::closeAsked, quitAfterQuestion);
});
