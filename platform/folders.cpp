/*
 * Works out folders from the place of the running program and from Qt's standard locations. The
 * user's folders are made on the way, while programs and installed data are only looked up.
 */
#include "platform/folders.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{
QString created(const QString &folder)
{
    QDir().mkpath(folder);
    return folder;
}

QString inProductFolder(QStandardPaths::StandardLocation location)
{
    return created(QStandardPaths::writableLocation(location) + u"/QUILLMAR/3D Domiva Designer VE 4"_s);
}
} // namespace

QString programFolder()
{
    // The link leads to the running program, however it was called; its folder is kept after the
    // first call.
    static const QString folder = QFileInfo(u"/proc/self/exe"_s).canonicalPath();
    return folder;
}

QString findProgram(const QString &name)
{
    // Programs of their own folders lie in it when installed; a build has them all together.
    for (const QString &path : {programFolder() + u'/' + name, programFolder() + u'/' + QFileInfo(name).fileName()})
        if (const QFileInfo info(path); info.isFile() && info.isExecutable())
            return path;
    return {};
}

QString dataFolder()
{
    // A program in /usr/bin gets /usr/share/domiva; without such a folder, the one set at build
    // time is used.
    const QString installed = programFolder() + u"/../share/domiva"_s;
    return QDir(installed).exists() ? QDir::cleanPath(installed) : QStringLiteral(SOURCE_DATA_FOLDER);
}

QString configFolder() { return inProductFolder(QStandardPaths::GenericConfigLocation); }

QString userDataFolder() { return inProductFolder(QStandardPaths::GenericDataLocation); }

QString privateFolder(const QString &path)
{
    const QByteArray name = QFile::encodeName(path);
    struct stat found;
    // A new folder is private from the start. An existing one must be a real folder of this user
    // and is then closed to others; lstat doesn't follow links, so a link in its place is refused.
    const bool isPrivate =
        ::mkdir(name.constData(), 0700) == 0 || (::lstat(name.constData(), &found) == 0 && S_ISDIR(found.st_mode) &&
                                                 found.st_uid == ::geteuid() && ::chmod(name.constData(), 0700) == 0);
    return isPrivate ? path : QString();
}

QString runtimeFolder()
{
    // Asked for once: an empty result, too, stays for as long as the program runs.
    static const QString folder =
        privateFolder(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + u"/domiva"_s);
    return folder;
}
