/*
 * Creates a folder or clears the files out of an existing one, working on an open descriptor
 * instead of the path.
 */
#include "HostUtil/datafolder.h"

#include <QDir>
#include <dirent.h>
#include <fcntl.h>
#include <memory>
#include <unistd.h>

DataFolderResult InitDataFolder(const QString &base, const QString &name, const QStringList &own)
{
    if (!base.startsWith(u'/') || base.contains(u'\0') || !QFileInfo(base).isDir() || name.isEmpty() ||
        name.contains(u'/') || name == u"." || name == u"..")
        return DataFolderRefused;
    // This fails if the folder exists, which is fine: the open below decides.
    QDir(base).mkdir(name);
    // Once it is open, nobody can put a link in its place.
    const int folder = open(QFile::encodeName(base + u'/' + name).constData(), O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    // closedir also closes the descriptor, so unlinkat must run while entries lives.
    const std::unique_ptr<DIR, int (*)(DIR *)> entries(folder < 0 ? nullptr : fdopendir(folder), closedir);
    if (!entries)
        return DataFolderRefused;
    DataFolderResult result = DataFolderReady;
    // Some file systems don't report d_type; a subfolder then shows itself by EISDIR and is left
    // alone.
    while (const dirent *entry = readdir(entries.get()))
        if (entry->d_type != DT_DIR && (own.isEmpty() || own.contains(QFile::decodeName(entry->d_name))) &&
            unlinkat(folder, entry->d_name, 0) != 0 && errno != EISDIR)
            result = DataFolderNotEmptied;
    return result;
}
