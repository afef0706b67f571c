#include "main/commands/autosave.h"
#include "main/commands/unsavedcopies.h"
#include "platform/filecontent.h"
#include "platform/files.h"
#include "platform/folders.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>

using namespace Qt::StringLiterals;

namespace
{
QString elsewhere; // empty: in the home

/// Each home has its own. Work in the first one outlasts a restart of the machine, in the second one only the program.
QStringList foldersElsewhere()
{
    const QByteArray home = QCryptographicHash::hash(userDataFolder().toUtf8(), QCryptographicHash::Md5);
    const QString name = u"/domiva-"_s + QString::fromLatin1(home.toHex());
    return {u"/var/tmp"_s + name, u"/dev/shm"_s + name};
}

bool move(const QFileInfo &file, const QString &folder)
{
    const QString target = folder + u'/' + file.fileName();
    if (replaceFile(target, contentOf(file.filePath())) != WriteResult::Done)
        return false;
    if (QFile moved(target); moved.open(QFile::Append))
        moved.setFileTime(file.lastModified(), QFile::FileModificationTime); // the user is told when he worked on it
    return QFile::remove(file.filePath());
}
} // namespace

QString autoSaveFolder()
{
    const QString folder = elsewhere.isEmpty() ? userDataFolder() + u"/AutoSave"_s : elsewhere;
    QDir().mkpath(folder);
    return folder;
}

bool isAutoSaved(const QString &path) { return QFileInfo(path).dir() == QDir(autoSaveFolder()); }

bool saveCopiesElsewhere()
{
    const QStringList folders = foldersElsewhere();
    for (const QString &folder : folders.mid(folders.indexOf(elsewhere) + 1))
        if (!privateFolder(folder).isEmpty()) {
            elsewhere = folder;
            return true;
        }
    return false;
}

void bringCopiesHome()
{
    elsewhere.clear();
    const QString home = autoSaveFolder();
    for (const QString &folder : foldersElsewhere()) {
        const auto inUse = [](const QFileInfo &copy) { return !UnsavedCopy(copy.filePath()).isOurs(); };
        if (!QFileInfo::exists(folder) || privateFolder(folder).isEmpty() ||
            std::ranges::any_of(QDir(folder).entryInfoList({u"*.q3d"_s}), inUse))
            continue;
        for (const QFileInfo &file : QDir(folder).entryInfoList(QDir::Files | QDir::Hidden, QDir::Name))
            if (!move(file, home)) { // a copy comes before its note, so they stay together
                elsewhere = folder;
                break;
            }
        QDir().rmdir(folder); // keeps it while something is left in it
    }
}
