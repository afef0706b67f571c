#include "main/commands/recovery.h"

#include "engine/engineaside.h"
#include "engine/growingfile.h"
#include "engine/session.h"
#include "engine/views.h"
#include "main/commands/autosave.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/commands/filesave.h"
#include "main/commands/recentfiles.h"
#include "main/commands/unsavedcopies.h"
#include "main/core/changes.h"
#include "main/core/commandform.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/views/displaymodes.h"
#include "platform/filemoves.h"
#include "platform/log.h"
#include "platform/usersettings.h"

#include <QtConcurrentRun>
#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace
{
constexpr auto BetweenLooks = 2s;
constexpr int RestForEachWrite = 19; // times as long: a twentieth of the time goes to writing

using Scene = std::shared_ptr<const SceneData>;

struct Copy {
    std::shared_ptr<UnsavedCopy> file; // null: there is none
    Scene design;                      // what it holds
    std::shared_ptr<GrowingFile> pen;  // null: another run has written it
};

struct Written {
    int code; // a `FileCode`
    std::chrono::milliseconds took;
};

struct Recovery {
    Copy newest, running;
    Scene seen;    // when it was last compared with the copy
    Scene givenUp; // the design as the user did not want to save it
    QFuture<Written> result;
    QDeadlineTimer rest;
    QString folder;        // for the next copy
    bool abnormal = false; // the last run's end
} state;

void drop(const std::shared_ptr<UnsavedCopy> &file)
{
    if (file)
        writerOfCopies().start([file] { file->remove(); });
}

/// Waits for the copy that is being written, if there is one, and gives its `FileCode`. After a failure the former copy
/// stays.
int finishCopy()
{
    if (!state.running.file)
        return 0;
    const Copy copy = std::exchange(state.running, {});
    const auto [code, took] = state.result.result();
    state.rest.setRemainingTime(RestForEachWrite * took);
    const Copy former = code < 0 ? copy : std::exchange(state.newest, copy);
    if (former.file != state.newest.file)
        drop(former.file);
    if (code < 0)
        state.seen.reset();
    return code;
}

/// After a failure. False when every place has been tried; the next copy tries the first one again.
bool goElsewhere()
{
    const QStringList folders = copyFolders(true);
    state.folder = folders.value(folders.indexOf(state.folder) + 1);
    const bool more = !state.folder.isEmpty();
    if (!more)
        state.folder = folders.first();
    return more;
}

void startCopy()
{
    const DesignAtRest atRest;
    const Scene design = Qmi_Snapshot();
    if (!isDocumentModified())
        return dropRecoveryCopy();
    if (state.givenUp && !sameDesign(*state.givenUp, *design)) // the end was called off, and he went on
        state.givenUp.reset();
    if (state.newest.design && sameDesign(*state.newest.design, *design))
        return;
    const Copy &newest = state.newest;
    state.running = newest;
    state.running.design = design;
    if (!newest.pen || newest.pen->isWasteful() || QFileInfo(newest.file->path).path() != state.folder) {
        state.running.file =
            UnsavedCopy::begin(state.folder, suggestedPath(), newest.file ? newest.file->path : QString());
        state.running.pen = std::make_shared<GrowingFile>(state.running.file->path);
    }
    const auto write = [pen = state.running.pen, work = CommandForm::workAsItIs(), comment = CurrentDocumentComment] {
        QElapsedTimer clock;
        clock.start();
        const int code = pen->write(work, comment);
        return Written{code, std::chrono::milliseconds(clock.elapsed())};
    };
    state.result = QtConcurrent::run(&writerOfCopies(), write);
}

void keepCopy()
{
    if (state.running.file) {
        if (!state.result.isFinished())
            return;
        if (const int code = finishCopy(); code < 0) {
            tellOfFailedCopy(code);
            return goElsewhere() ? startCopy() : state.rest.setRemainingTime(1min);
        }
    }
    if (!state.rest.hasExpired() || g_LinkBusy || QGuiApplication::mouseButtons() != Qt::NoButton ||
        (state.seen && state.seen->isSame(*Qmi_Snapshot()) && !hasUnfinishedWork()))
        return;
    startCopy();
    state.seen = Qmi_Snapshot();
}

/// Restored later, the work belongs to the file under its new name.
void followFile(const QString &from, const QString &to)
{
    const auto follow = [&](UnsavedCopy &copy) {
        if (isSamePlace(UnsavedCopy::originOf(copy.path), from))
            copy.note(to);
    };
    if (state.newest.file)
        follow(*state.newest.file);
    for (const QString &path : UnsavedCopy::abandoned() + UnsavedCopy::declined())
        if (UnsavedCopy copy(path); copy.isOurs())
            follow(copy);
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    finishCopy();
    writerOfCopies().waitForDone();
    state = {};
    state.folder = autoSaveFolder();
    takeOverFormerNotes();
    removeLeftovers();
    state.abnormal = settingNumber("Environment", "SystemAbend", 0) == 2 || !UnsavedCopy::abandoned().isEmpty();
    RX_MAIN::LoadRecentFiles();
    writerOfCopies().start([] {});
    auto *timer = new QTimer(&window);
    timer->setObjectName("CopyTimer");
    timer->callOnTimeout(keepCopy);
    timer->start(BetweenLooks);
    QObject::connect(&fileMoves(), &FileMoves::moved, &window, followFile);
});
} // namespace

bool lastRunEndedAbnormally() { return state.abnormal; }

QString recoveryCopy() { return state.newest.file ? state.newest.file->path : QString(); }

void dropRecoveryCopy()
{
    for (Copy *copy : {&state.running, &state.newest})
        drop(std::exchange(*copy, {}).file);
    state.seen.reset();
    state.givenUp.reset();
    state.folder = autoSaveFolder();
}

bool saveRecoveryCopy()
{
    finishCopy();
    bool kept = false;
    do {
        startCopy();
        kept = finishCopy() >= 0;
    } while (!kept && goElsewhere());
    return kept;
}

void giveUpWork()
{
    const DesignAtRest atRest;
    state.givenUp = Qmi_Snapshot();
}

void endDocumentSession()
{
    if (state.givenUp)
        dropRecoveryCopy();
    else
        saveRecoveryCopy();
    writerOfCopies().waitForDone();
    setSetting("Environment", "SystemAbend", 0);
}

void continueCopy(const QString &path)
{
    if (const auto file = std::make_shared<UnsavedCopy>(path); file->isOurs() && QFile::exists(path)) {
        file->removeFormer();
        file->resume();
        state.newest = {file, Qmi_Snapshot(), nullptr};
    }
}

bool openCopy(const QString &path)
{
    const QString origin = UnsavedCopy::originOf(path);
    const bool unsaved = UnsavedCopy::all().contains(path);
    if (!CommandForm::OpenFile(path, OpenAs::Copy))
        return false;
    setSuggestedPath(origin.isEmpty() ? placeForVersion(path) : origin);
    if (unsaved)
        continueCopy(path);
    RX_MAIN::LoadRecentFiles();
    return true;
}

namespace
{
enum class Decision { Restore, Decline, Later };

Decision askAbout(const QString &copy, const QImage &picture, const QString &title)
{
    const QString origin = QFileInfo(UnsavedCopy::originOf(copy)).fileName();
    QMessageBox box(QMessageBox::Question, title, u"前回の作業で保存されなかった変更が残っています。復元しますか？"_s,
                    {}, MainWindow::instance());
    box.setInformativeText(
        u"データ: %1\n最後に変更した日時: %2\n\n復元しなかったデータは、あとで［ファイル］メニューからも開けます。"_s
            .arg(origin.isEmpty() ? u"無題"_s : origin,
                 QFileInfo(copy).lastModified().toString(u"yyyy/MM/dd HH:mm"_s)));
    if (!picture.isNull())
        box.setIconPixmap(QPixmap::fromImage(picture));
    QPushButton *restore = box.addButton(u"復元する(&R)"_s, QMessageBox::YesRole);
    const QPushButton *decline = box.addButton(u"復元しない(&N)"_s, QMessageBox::NoRole);
    box.setEscapeButton(box.addButton(u"あとで(&L)"_s, QMessageBox::RejectRole));
    box.setDefaultButton(restore);
    box.exec();
    return box.clickedButton() == restore   ? Decision::Restore
           : box.clickedButton() == decline ? Decision::Decline
                                            : Decision::Later;
}

/// A `FileCode`, and how the design in the file will look when it is opened.
std::pair<int, QImage> look(const QString &copy)
{
    const EngineAside aside; // draws as the panes do
    if (const int code = Qmi_LoadFile(-1, copy); code < 0)
        return {code, {}};
    Qmi_SetPartsDispMode(roofsOfOpenedDesign());
    return {0, Qmi_RenderPicture(PanePerspective, ThumbnailSize * 2)};
}

/// A damaged copy is kept under a name by which it is not offered again: it may still be of use to somebody.
void tellUnreadable(const QString &copy, int code)
{
    QString path = copy;
    if (code == FileDamaged || code == FileWrongKind) {
        const QFileInfo file(copy);
        const QString aside = file.dir().filePath(file.fileName().replace(u"復元用"_s, u"破損"_s));
        if (UnsavedCopy(copy).rename(aside))
            path = aside;
    }
    QMessageBox::warning(
        MainWindow::instance(), u"データの復元"_s,
        u"前回の作業で保存されなかった変更を読み込めません。\n%1\n\n次のファイルに残してあります。\n%2"_s.arg(
            readFault(code), path));
}
} // namespace

bool offerRecovery()
{
    QList<std::pair<QString, QImage>> copies;
    for (const QString &copy : UnsavedCopy::abandoned()) {
        if (!QFile::exists(copy))
            continue;
        const auto [code, picture] = look(copy);
        if (code < 0) {
            tellUnreadable(copy, code);
            continue;
        }
        UnsavedCopy(copy).removeFormer();
        copies.append({copy, picture});
    }
    copies.removeIf([](const auto &copy) { return !QFile::exists(copy.first); }); // its clock was ahead
    for (int i = 0; i < copies.size(); ++i) {
        const auto &[copy, picture] = copies[i];
        // Else the second question looks as if the first answer had not been taken.
        const QString place = copies.size() > 1 ? u" (%1/%2)"_s.arg(i + 1).arg(copies.size()) : QString();
        const Decision decision = askAbout(copy, picture, u"データの復元"_s + place);
        if (decision == Decision::Restore)
            return openCopy(copy); // the others' turn comes at the next start
        if (decision == Decision::Decline)
            UnsavedCopy(copy).decline();
    }
    RX_MAIN::LoadRecentFiles();
    return false;
}
