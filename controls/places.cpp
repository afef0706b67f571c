/*
 * Collects the folders for a file dialog: the user's own ones, the mounted drives and the network
 * shares. Shares come from the system's mount table and from the desktop's share folder, drives
 * from the subfolders of the usual mount folders. findMounts() reads the table first, because its
 * result also decides which of those subfolders are not drives.
 */
#include "controls/places.h"

#include <QDir>
#include <QStandardPaths>
#include <QUrl>
#include <filesystem>
#include <mntent.h>
#include <pwd.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{
/// By the folder's own list, without looking into any of them.
QStringList foldersIn(const QString &folder)
{
    QStringList paths;
    std::error_code error;
    // The error codes keep the iterator from throwing: a folder that is missing or can't be read
    // gives an empty list, and an error on the way ends the loop with what was found so far.
    for (std::filesystem::directory_iterator entry(QFile::encodeName(folder).toStdString(), error), end;
         !error && entry != end; entry.increment(error))
        if (std::error_code ignored; entry->is_directory(ignored))
            paths += QFile::decodeName(entry->path().c_str());
    paths.sort(Qt::CaseInsensitive);
    return paths;
}

QString nameOf(const QString &path) { return path.section(u'/', -1); }

/// "smb-share:server=nas,share=plans" is "plans (nas)".
QString shareName(const QString &folderName)
{
    QMap<QString, QString> fields;
    for (const QString &field : folderName.section(u':', 1).split(u','))
        fields[field.section(u'=', 0, 0)] = QUrl::fromPercentEncoding(field.section(u'=', 1).toUtf8());
    // Some kinds of share name a host instead of a server: "sftp:host=nas" has no share and
    // becomes "nas". Without either field the folder name stays as it is.
    const QString server = fields.value(u"server"_s, fields.value(u"host"_s));
    const QString share = fields.value(u"share"_s, fields.value(u"volume"_s));
    return server.isEmpty() ? folderName : share.isEmpty() ? server : u"%1 (%2)"_s.arg(share, server);
}

QStringList mountedShares(const QString &table)
{
    static const QByteArrayList networkSystems{"cifs", "smb3", "nfs", "nfs4", "fuse.sshfs", "davfs"};
    QStringList paths;
    if (FILE *file = setmntent(QFile::encodeName(table).constData(), "r")) {
        // The entry is overwritten by the next call, so its path is copied at once.
        while (const mntent *mount = getmntent(file))
            if (networkSystems.contains(QByteArray(mount->mnt_type)))
                paths += QFile::decodeName(mount->mnt_dir);
        endmntent(file);
    }
    // A folder on which several shares are mounted appears once.
    paths.removeDuplicates();
    return paths;
}
} // namespace

QList<Place> ownPlaces()
{
    QList<Place> places;
    // The system may give the home folder itself for one of these; it is left out here, since it
    // is added below anyway.
    for (const auto &[name, location] : {std::pair{u"ドキュメント"_s, QStandardPaths::DocumentsLocation},
                                         {u"デスクトップ"_s, QStandardPaths::DesktopLocation}})
        if (const QDir folder(QStandardPaths::writableLocation(location)); folder.exists() && folder != QDir::home())
            places.append({name, folder.absolutePath()});
    places.append({u"ホーム"_s, QDir::homePath()});
    return places;
}

MountFolders MountFolders::ofSystem()
{
    // A user without an account entry gives null, and the environment has to supply the name.
    const passwd *account = getpwuid(getuid());
    const QString user = account ? QFile::decodeName(account->pw_name) : qEnvironmentVariable("USER");
    return {u"/proc/self/mounts"_s,
            {u"/run/media/"_s + user, u"/media/"_s + user, u"/media"_s, u"/mnt"_s},
            qEnvironmentVariable("XDG_RUNTIME_DIR", u"/run/user/%1"_s.arg(getuid())) + u"/gvfs"_s};
}

Mounts findMounts(const MountFolders &folders)
{
    Mounts mounts;
    const QStringList shares = mountedShares(folders.table);
    for (const QString &path : shares)
        mounts.shares.append({nameOf(path), path});
    for (const QString &path : foldersIn(folders.shares))
        mounts.shares.append({shareName(nameOf(path)), path});
    // A network share mounted at "/mnt/plans" is already among the shares and is skipped here. So
    // is the user's folder in "/media", which is itself searched for drives and would otherwise be
    // listed as one.
    for (const QString &folder : folders.drives)
        for (const QString &path : foldersIn(folder))
            if (!shares.contains(path) && !folders.drives.contains(path))
                mounts.drives.append({nameOf(path), path});
    return mounts;
}
