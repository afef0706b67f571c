#include "main/commands/recentfiles.h"

#include "HostUtil/shellservices.h"
#include "main/commands/autosave.h"
#include "main/commands/document.h"
#include "main/commands/recovery.h"
#include "main/commands/unsavedcopies.h"
#include "main/foundation/settings.h"
#include "main/mainwindow/mainwindow.h"
#include "platform/filemoves.h"
#include "platform/library.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QFontMetrics>

using namespace Qt::StringLiterals;

namespace
{
constexpr int Kept = 5;

struct RecentFile {
    QString path, date;
};

QByteArray valueName(RecentKind kind, const char *what, int place)
{
    return (kind == RecentKind::Manual ? "ManualSave" : "AutoSave") + QByteArray(what) + QByteArray::number(place);
}

QList<RecentFile> storedList(RecentKind kind)
{
    QList<RecentFile> list;
    for (int place = 0; place < Kept; ++place)
        if (const QString path = settingText("Files", valueName(kind, "File", place)); !path.isEmpty())
            list.append({path, settingText("Files", valueName(kind, "Date", place))});
    return list;
}

void store(RecentKind kind, QList<RecentFile> list)
{
    list.resize(Kept);
    const SettingsTogether together;
    for (int place = 0; place < Kept; ++place) {
        setSetting("Files", valueName(kind, "File", place), list[place].path);
        setSetting("Files", valueName(kind, "Date", place), list[place].date);
    }
    RX_MAIN::LoadRecentFiles();
}

/// Takes the file out of the list; with a date it comes in again at the top.
void changeList(RecentKind kind, const RecentFile &file)
{
    QList<RecentFile> list = storedList(kind);
    list.removeIf([&](const RecentFile &other) { return other.path == file.path; });
    if (!file.date.isEmpty())
        list.prepend(file);
    store(kind, list);
}

/// With an empty `to` the file is gone.
void followFile(const QString &from, const QString &to)
{
    QList<RecentFile> list = storedList(RecentKind::Manual);
    list.removeIf([&](const RecentFile &file) { return file.path == to; }); // a former one of that name
    for (RecentFile &file : list)
        if (isSamePlace(file.path, from))
            file.path = to;
    list.removeIf([](const RecentFile &file) { return file.path.isEmpty(); });
    store(RecentKind::Manual, list);
}

// The files are not looked at for their captions: a network folder that has gone would hold up the start.
QString captionOf(const QString &path, const QFontMetrics &font)
{
    QString folder = QFileInfo(path).path();
    if (folder == samplesFolder())
        folder = u"サンプル"_s;
    else if ((folder + u'/').startsWith(QDir::homePath() + u'/'))
        folder.replace(0, QDir::homePath().size(), u'~');
    const auto fitted = [&](const QString &text) { return font.elidedText(text, Qt::ElideMiddle, 16 * font.height()); };
    return u"%1　(%2)"_s.arg(fitted(QFileInfo(path).fileName()), fitted(folder)).replace(u'&', u"&&"_s);
}

/// The copies that the file menu offers: what the user has declined at a start, until he opens it, and after an end
/// that was not in order the auto-saved versions.
QStringList copiesInMenu;

QString captionOfCopy(const QString &path)
{
    if (!UnsavedCopy::all().contains(path))
        return QFileInfo(path).fileName();
    const QString origin = QFileInfo(UnsavedCopy::originOf(path)).fileName();
    return u"%1　(保存されなかった変更 %2)"_s.arg(origin.isEmpty() ? u"無題"_s : origin,
                                                  QFileInfo(path).lastModified().toString(u"yyyy/MM/dd HH:mm"_s));
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.onEach("OpenFileName", [](int place) {
        const QString path = recentFiles(RecentKind::Manual).value(place);
        // One whose whole folder is away may come back with its disk.
        if (!OpenHandedOverFile(path) && !QFile::exists(path) && QFileInfo(path).dir().exists())
            forgetRecentFile(RecentKind::Manual, path);
    });
    actions.onEach("AutoSaveFile", [](int place) {
        const QString path = copiesInMenu.value(place);
        if (!openAutoSavedFile(path) && !QFile::exists(path))
            forgetRecentFile(RecentKind::AutoSaved, path);
    });
    QObject::connect(&fileMoves(), &FileMoves::moved, &window, followFile);
    QObject::connect(&fileMoves(), &FileMoves::deleted, &window, [](const QString &path) { followFile(path, {}); });
    RX_MAIN::LoadRecentFiles();
});
} // namespace

QStringList recentFiles(RecentKind kind)
{
    QStringList paths;
    for (const RecentFile &file : storedList(kind))
        paths += file.path;
    return paths;
}

void forgetRecentFile(RecentKind kind, const QString &path) { changeList(kind, {path, {}}); }

void RX_MAIN::SaveRecentFile(RecentKind kind, const QString &path)
{
    changeList(kind, {path, QDateTime::currentDateTime().toString(u"yyyy/MM/dd HH:mm:ss"_s)});
    if (kind == RecentKind::Manual && HUTIL_RegistJumpList())
        HUTIL_AddJumpList(path);
}

void RX_MAIN::LoadRecentFiles()
{
    MainWindow *window = MainWindow::instance();
    if (!window)
        return;
    QStringList manual, copies;
    for (const RecentFile &file : storedList(RecentKind::Manual))
        manual += u"&%1 "_s.arg(manual.size() + 1) + captionOf(file.path, window->fontMetrics());
    copiesInMenu = UnsavedCopy::declined();
    if (lastRunEndedAbnormally())
        copiesInMenu += recentFiles(RecentKind::AutoSaved);
    for (const QString &copy : std::as_const(copiesInMenu))
        copies += captionOfCopy(copy).replace(u'&', u"&&"_s);
    window->actions().fill("OpenFileName", manual);
    window->actions().fill("AutoSaveFile", copies);
}

QString RegGetLatestFilePath(const char *kind) { return settingText("Directories", kind); }
void RegSetLatestFilePath(const char *kind, const QString &folder) { setSetting("Directories", kind, folder); }

QString designFolder() { return Settings::LastFolder.value() == 0 ? RegGetLatestFilePath("DataDir") : QString(); }
