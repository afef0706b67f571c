#include "main/commands/autosave.h"

#include "dialogs/designfiles.h"
#include "engine/session.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/commands/filesave.h"
#include "main/commands/recentfiles.h"
#include "main/commands/recovery.h"
#include "main/commands/unsavedcopies.h"
#include "main/core/changes.h"
#include "main/core/commandform.h"
#include "main/foundation/events.h"
#include "main/foundation/settings.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/statusbar.h"
#include "platform/log.h"

#include <QtConcurrentRun>
#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace
{
const QString Working = u"自動保存中．．．しばらくお待ちください。"_s;
const QString Unnamed = u"無題"_s;

struct AutoSave {
    int minutes = 0;
    bool due = false, running = false;
    bool warned = false;                     // about a failure, since the last success
    std::shared_ptr<const SceneData> newest; // as the last version of the present design has it
} state;

/// A free name for the version of this time. `origin` is the file that the design belongs to, if any.
QString versionPath(const QString &origin)
{
    constexpr int Longest = 40; // file systems count bytes
    const QString name = QFileInfo(origin).completeBaseName().left(Longest);
    for (QDateTime time = QDateTime::currentDateTime();; time = time.addSecs(1)) {
        const QString path = autoSaveFolder() + u"/自動保存_%1_%2.q3d"_s.arg(time.toString(u"yyyyMMdd_HHmmss"_s),
                                                                             name.isEmpty() ? Unnamed : name);
        if (!QFile::exists(path))
            return path;
    }
}

/// Keeps the five newest. Which those are tells the list of versions, for a clock may have been set back; the times
/// count only for those that the list has lost.
void noteVersion(const QString &path)
{
    constexpr int Kept = 5;
    RX_MAIN::SaveRecentFile(RecentKind::AutoSaved, path);
    const QStringList newest = recentFiles(RecentKind::AutoSaved);
    QFileInfoList versions = QDir(autoSaveFolder()).entryInfoList({u"自動保存_*.q3d"_s}, QDir::Files, QDir::Time);
    std::ranges::stable_partition(versions,
                                  [&](const QFileInfo &version) { return newest.contains(version.filePath()); });
    for (const QFileInfo &old : versions.mid(Kept))
        if (QFile::remove(old.filePath()))
            forgetRecentFile(RecentKind::AutoSaved, old.filePath());
}

void saveInBackground(MainWindow &window)
{
    if (!state.due || state.running || g_WizardOrWorkMenuActive)
        return;
    if (g_LinkBusy || QGuiApplication::mouseButtons() != Qt::NoButton) {
        QTimer::singleShot(1s, &window, RX_MAIN::Qmb_AutoSave);
        return;
    }
    const DesignAtRest atRest; // never in the middle of a drag, nor while other work has the scene
    if (!isDocumentModified() || (state.newest && sameDesign(*state.newest, *Qmi_Snapshot())))
        return;
    state.due = false; // after a failure the next minute tries again
    state.running = true;
    const QString guidance = window.status().text(StatusPanel::Message);
    window.status().setText(StatusPanel::Message, Working);
    PreparedSave save{.content = {}, .comment = CurrentDocumentComment, .pictures = RX_Thumb::ComposeThumbnail()};
    const int prepared = CommandForm::PrepareSave(save, QFileInfo(g_DocumentPath).path(), true);
    const std::shared_ptr<const SceneData> design = Qmi_Snapshot();
    const QString path = versionPath(suggestedPath());

    auto *watcher = new QFutureWatcher<int>(&window);
    QObject::connect(watcher, &QFutureWatcherBase::finished, &window, [&window, watcher, guidance, path, design] {
        watcher->deleteLater();
        state.running = false;
        if (window.status().text(StatusPanel::Message) == Working)
            window.status().setText(StatusPanel::Message, guidance);
        tellOfFailedCopy(watcher->result());
        if (watcher->result() < 0)
            return;
        noteVersion(path);
        restartAutoSave();
        state.newest = design;
    });
    watcher->setFuture(
        QtConcurrent::run(&writerOfCopies(), [=] { return prepared < 0 ? prepared : save.write(path); }));
}

void countMinute()
{
    const int interval = Settings::AutoSaveInterval.value();
    state.due = interval > 0 && ++state.minutes >= interval;
    RX_MAIN::Qmb_AutoSave();
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    state = {};
    auto *timer = new QTimer(&window);
    timer->setObjectName("MainTimer");
    timer->callOnTimeout(countMinute);
    timer->start(1min);
    QObject::connect(&events(), &ProgramEvents::historyChanged, &window, RX_MAIN::Qmb_AutoSave);
});
} // namespace

void RX_MAIN::Qmb_AutoSave()
{
    // Not in the middle of the caller's command.
    if (MainWindow *window = MainWindow::instance(); window && state.due)
        QTimer::singleShot(0, window, [window] { saveInBackground(*window); });
}

void tellOfFailedCopy(int code)
{
    if (code < 0)
        DBG_UTIL::PutLog(u"自動保存に失敗 %1"_s.arg(code));
    if (std::exchange(state.warned, code < 0) || code >= 0)
        return;
    const QString text = u"自動保存に失敗しました。\n%1\n作業中のデータを早めに保存してください。"_s;
    auto *box = new QMessageBox(QMessageBox::Warning, u"自動保存"_s, text.arg(saveFault(code, autoSaveFolder())),
                                QMessageBox::Ok, MainWindow::instance());
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->setAttribute(Qt::WA_ShowWithoutActivating); // the user may be typing
    box->setModal(false);
    box->show();
}

void restartAutoSave()
{
    state.newest.reset();
    state.minutes = 0;
    state.due = false;
}

QString placeForVersion(const QString &version)
{
    const QString name = QFileInfo(version).completeBaseName().section(u'_', 3); // behind the time
    return name.isEmpty() || name == Unnamed ? QString() : folderOrDocuments(designFolder()) + u'/' + name + u".q3d"_s;
}

bool openAutoSavedFile(const QString &path) { return fileExistsOrTell(path) && askToSaveChanges() && openCopy(path); }
