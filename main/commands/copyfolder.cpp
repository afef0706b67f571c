#include "main/commands/autosave.h"
#include "platform/folders.h"

#include <QCryptographicHash>
#include <QDir>

using namespace Qt::StringLiterals;

/// Each home has its own. Work in the first one outlasts a restart of the machine, in the second one only the program.
static QStringList elsewhere()
{
    const QByteArray home = QCryptographicHash::hash(userDataFolder().toUtf8(), QCryptographicHash::Md5);
    const QString name = u"/domiva-"_s + QString::fromLatin1(home.toHex());
    return {u"/var/tmp"_s + name, u"/dev/shm"_s + name};
}

QString autoSaveFolder()
{
    const QString folder = userDataFolder() + u"/AutoSave"_s;
    QDir().mkpath(folder);
    return folder;
}

QStringList copyFolders(bool make)
{
    QStringList folders{autoSaveFolder()};
    for (const QString &folder : elsewhere())
        if ((make || QFileInfo::exists(folder)) && !privateFolder(folder).isEmpty()) // else it is somebody else's
            folders += folder;
    return folders;
}

bool isAutoSaved(const QString &path)
{
    return std::ranges::any_of(copyFolders(),
                               [&](const QString &folder) { return QFileInfo(path).dir() == QDir(folder); });
}
