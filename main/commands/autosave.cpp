#include "main/commands/autosave.h"

#include "engine/session.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/commands/filesave.h"
#include "main/commands/recentfiles.h"
#include "main/commands/unsavedcopies.h"
#include "main/core/changes.h"
#include "main/core/commandform.h"
#include "main/foundation/events.h"
#include "main/foundation/settings.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/statusbar.h"
#include "platform/filemoves.h"
#include "platform/log.h"

#include <QtConcurrentRun>
#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace
{
const QString Working = u"自動保存中．．．しばらくお待ちください。"_s;

struct Copy {
    QString path;
    std::shared_ptr<const SceneData> scene;
    std::shared_ptr<UnsavedCopy> claim;
};

struct AutoSave {
    int minutes = 0;
    bool due = false;
    bool warned = false;   // about a failure, since the last success
    bool abnormal = false; // the last run's end
    bool leftForNextStart = false;
    Copy running, newest;                     // of the present design
    std::shared_ptr<const SceneData> givenUp; // the design as the user did not want to save it
    QFuture<int> result;
} state;

/// Another program on the same home may save in the same second.
Copy newCopy()
{
    for (QDateTime time = QDateTime::currentDateTime();; time = time.addSecs(1)) {
        const QString path = autoSaveFolder() + u"/自動保存_%1.q3d"_s.arg(time.toString(u"yyyyMMdd_HHmmss"_s));
        if (QFile::exists(path))
            continue;
        if (const auto claim = std::make_shared<UnsavedCopy>(path); claim->isOurs())
            return {path, Qmi_Snapshot(), claim};
    }
}

/// The next start offers this copy and no former one of the same work.
void noteCopy(const Copy &copy)
{
    const bool noted = copy.claim->note(suggestedPath());
    if (const Copy former = std::exchange(state.newest, copy); noted && former.claim && former.path != copy.path)
        former.claim->forget();
}

void keepCopy(const Copy &copy)
{
    state.warned = false;
    noteCopy(copy);
    RX_MAIN::SaveRecentFile(RecentKind::AutoSaved, copy.path);
    removeOldCopies();
}

void reportFailure(int code)
{
    DBG_UTIL::PutLog(u"自動保存に失敗 %1"_s.arg(code));
    if (std::exchange(state.warned, true))
        return;
    const QString text = u"自動保存に失敗しました。\n%1\n作業中のデータを早めに保存してください。"_s;
    auto *box = new QMessageBox(QMessageBox::Warning, u"自動保存"_s, text.arg(saveFault(code, autoSaveFolder())),
                                QMessageBox::Ok, MainWindow::instance());
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->setAttribute(Qt::WA_ShowWithoutActivating); // the user may be typing
    box->setModal(false);
    box->show();
}

/// Waits for the copy that is being written, if there is one, and gives its `FileCode`.
int finishCopy()
{
    const Copy copy = std::exchange(state.running, {});
    const int code = copy.scene ? state.result.result() : 0;
    if (copy.scene && code >= 0)
        keepCopy(copy);
    else if (copy.scene)
        copy.claim->forget();
    return code;
}

/// A pool of its own, since a crash may come while painting holds the lock of the common one. Its thread is there from
/// the start and stays: when memory runs out, no new one can be had.
QThreadPool &writer()
{
    static QThreadPool pool;
    pool.setMaxThreadCount(1);
    pool.setExpiryTimeout(-1);
    return pool;
}

/// Asked and done with the design at rest.
bool needsCopy()
{
    return hasWorkToLose() && !(state.newest.scene && sameDesign(*state.newest.scene, *Qmi_Snapshot()));
}

void startCopy(const DocumentPictures &pictures)
{
    PreparedSave save{.content = {}, .comment = CurrentDocumentComment, .pictures = pictures};
    const int code = CommandForm::PrepareSave(save, QFileInfo(g_DocumentPath).path(), true);
    state.running = newCopy();
    state.result =
        QtConcurrent::run(&writer(), [=, path = state.running.path] { return code < 0 ? code : save.write(path); });
}

void saveInBackground(MainWindow &window)
{
    if (!state.due || state.running.scene || g_WizardOrWorkMenuActive)
        return;
    if (g_LinkBusy || QGuiApplication::mouseButtons() != Qt::NoButton) {
        QTimer::singleShot(1s, &window, RX_MAIN::Qmb_AutoSave);
        return;
    }
    const DesignAtRest atRest; // never in the middle of a drag, nor while other work has the scene
    if (!needsCopy())
        return;
    state.due = false;
    state.minutes = 0;
    const QString guidance = window.status().text(StatusPanel::Message);
    window.status().setText(StatusPanel::Message, Working);
    startCopy(RX_Thumb::ComposeThumbnail());

    auto *watcher = new QFutureWatcher<int>(&window);
    QObject::connect(watcher, &QFutureWatcherBase::finished, &window, [&window, watcher, guidance] {
        watcher->deleteLater();
        if (window.status().text(StatusPanel::Message) == Working)
            window.status().setText(StatusPanel::Message, guidance);
        if (const int code = finishCopy(); code < 0)
            reportFailure(code);
    });
    watcher->setFuture(state.result);
}

void countMinute()
{
    const int interval = Settings::AutoSaveInterval.value();
    state.due = interval > 0 && ++state.minutes >= interval;
    RX_MAIN::Qmb_AutoSave();
}

/// Restored later, the work belongs to the file under its new name.
void followFile(const QString &from, const QString &to)
{
    const auto isMeant = [&](const QString &copy) { return isSamePlace(UnsavedCopy::originOf(copy), from); };
    if (state.newest.claim && isMeant(state.newest.path))
        state.newest.claim->note(to);
    for (const QString &copy : UnsavedCopy::abandoned())
        if (isMeant(copy))
            UnsavedCopy(copy).note(to);
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    state = {};
    bringCopiesHome();
    takeOverFormerNote();
    state.abnormal = settingNumber("Environment", "SystemAbend", 0) == 2 || !UnsavedCopy::abandoned().isEmpty();
    RX_MAIN::LoadRecentFiles();
    writer().start([] {});
    auto *timer = new QTimer(&window);
    timer->setObjectName("MainTimer");
    timer->callOnTimeout(countMinute);
    timer->start(1min);
    QObject::connect(&events(), &ProgramEvents::historyChanged, &window, RX_MAIN::Qmb_AutoSave);
    QObject::connect(&fileMoves(), &FileMoves::moved, &window, followFile);
});
} // namespace

bool lastRunEndedAbnormally() { return state.abnormal; }

void RX_MAIN::Qmb_AutoSave()
{
    // Not in the middle of the caller's command.
    if (MainWindow *window = MainWindow::instance(); window && state.due)
        QTimer::singleShot(0, window, [window] { saveInBackground(*window); });
}

void restartAutoSave()
{
    finishCopy();
    if (state.newest.claim)
        state.newest.claim->forget();
    state.newest = {};
    state.givenUp.reset();
    state.minutes = 0;
    state.due = state.leftForNextStart = false;
}

bool saveRecoveryCopy()
{
    finishCopy();
    const DesignAtRest atRest;
    // When no new copy can be written, the last one is better than none.
    state.leftForNextStart = hasWorkToLose() && !(state.givenUp && sameDesign(*state.givenUp, *Qmi_Snapshot()));
    if (!state.leftForNextStart || !needsCopy())
        return true;
    startCopy({}); // without drawing, which may be what has failed
    return finishCopy() >= 0;
}

void giveUpWork()
{
    const DesignAtRest atRest;
    state.givenUp = Qmi_Snapshot();
    state.leftForNextStart = false;
}

QString recoveryCopy() { return state.newest.path; }

void continueCopy(const QString &path)
{
    if (const auto claim = std::make_shared<UnsavedCopy>(path); claim->isOurs())
        noteCopy({path, Qmi_Snapshot(), claim});
}

bool openCopy(const QString &path)
{
    const QString origin = UnsavedCopy::originOf(path);
    if (!CommandForm::OpenFile(path, OpenAs::Copy))
        return false;
    setSuggestedPath(origin);
    continueCopy(path);
    return true;
}

bool openAutoSavedFile(const QString &path) { return fileExistsOrTell(path) && askToSaveChanges() && openCopy(path); }

namespace
{
enum class Decision { Restore, Decline, Later };

Decision askAbout(const QFileInfo &copy, const QString &title)
{
    const QString origin = QFileInfo(UnsavedCopy::originOf(copy.filePath())).fileName();
    QMessageBox box(QMessageBox::Question, title, u"前回の作業で保存されなかった変更が残っています。復元しますか？"_s,
                    {}, MainWindow::instance());
    box.setInformativeText(
        u"データ: %1\n自動保存した日時: %2\n\n自動保存したデータは、あとで［ファイル］メニューからも開けます。"_s.arg(
            origin.isEmpty() ? u"無題"_s : origin, copy.lastModified().toString(u"yyyy/MM/dd HH:mm"_s)));
    if (const QPixmap picture(copy.filePath(), "BMP"); picture.size() == ThumbnailSize * 2)
        box.setIconPixmap(picture);
    QPushButton *restore = box.addButton(u"復元する(&R)"_s, QMessageBox::YesRole);
    const QPushButton *decline = box.addButton(u"復元しない(&N)"_s, QMessageBox::NoRole);
    box.setEscapeButton(box.addButton(u"あとで(&L)"_s, QMessageBox::RejectRole));
    box.setDefaultButton(restore);
    box.exec();
    return box.clickedButton() == restore   ? Decision::Restore
           : box.clickedButton() == decline ? Decision::Decline
                                            : Decision::Later;
}
} // namespace

bool offerRecovery()
{
    removeOldCopies();
    const QStringList copies = UnsavedCopy::abandoned();
    for (int i = 0; i < copies.size(); ++i) {
        const QString &copy = copies[i];
        // Else the second question looks as if the first answer had not been taken.
        const QString place = copies.size() > 1 ? u" (%1/%2)"_s.arg(i + 1).arg(copies.size()) : QString();
        const Decision decision = askAbout(QFileInfo(copy), u"データの復元"_s + place);
        if (decision == Decision::Restore)
            return openCopy(copy); // the others' turn comes at the next start
        if (decision == Decision::Decline)
            UnsavedCopy(copy).forget();
    }
    return false;
}

void endDocumentSession()
{
    if (state.leftForNextStart)
        return;
    restartAutoSave();
    setSetting("Environment", "SystemAbend", 0);
}
