#include "main/foundation/workfolder.h"

#include "platform/folders.h"
#include "platform/mail.h"
#include "platform/system.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace
{

const QString exchangeName = u"~3ruvovOR4"_s;

/// Empty when there is no temporary folder: a bare name would mean a folder somewhere else.
QString pathOf(const QString &name)
{
    const QString temp = Qmi_GetTempFolder();
    return temp.isEmpty() ? QString() : temp + u'/' + name;
}

QString made(const QString &name)
{
    const QString path = pathOf(name);
    return path.isEmpty() ? path : privateFolder(path);
}

bool isOwnFolder(const QString &path)
{
    const QFileInfo folder(path);
    return !path.isEmpty() && folder.isDir() && !folder.isSymLink();
}

bool deleteFilesIn(const QString &name)
{
    if (!isOwnFolder(pathOf(name)))
        return true;
    QDir folder(pathOf(name));
    bool all = true;
    for (const QString &file : folder.entryList(QDir::Files | QDir::Hidden | QDir::System))
        all &= folder.remove(file);
    return all;
}

} // namespace

QString workFolder() { return made(workFolderName); }

QString menuExchangeFolder() { return made(exchangeName); }

bool isTemporary(const QString &path)
{
    const QString temp = Qmi_GetTempFolder();
    return !temp.isEmpty() && QFileInfo(path).absoluteFilePath().startsWith(temp + u'/');
}

void Mai_CleanupTempDir()
{
    deleteFilesIn(workFolderName);
    if (const QString options = pathOf(u"QiRx_pref.ini"_s); !options.isEmpty())
        QFile::remove(options);
}

bool Mai_DeleteTempFolders()
{
    removeOldMailFolders();
    const QString work = pathOf(workFolderName);
    bool all = !isOwnFolder(work) || QDir(work).removeRecursively();
    for (const QString &name : {exchangeName, u"~rxtmp"_s, u"QUILLMAR_OLUpdLog"_s, u"~odtmp"_s})
        all &= deleteFilesIn(name);
    return all;
}
