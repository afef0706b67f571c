/*
 * Keeps one lock for the whole process to tell whether another instance runs, names the user's
 * temporary folder, and looks for administrator rights by user and group.
 */
#include "platform/system.h"

#include "platform/filelock.h"
#include "platform/folders.h"

#include <QDir>
#include <grp.h>
#include <optional>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace
{
std::optional<FileLock> instance;
}

bool Qmi_TakeSynchroObject()
{
    if (!instance)
        instance.emplace(runtimeFolder() + u"/instance.lock"_s);
    // A lock that wasn't obtained is dropped, so that the next call tries anew.
    if (!*instance)
        instance.reset();
    return instance.has_value();
}

void Qmi_ReleaseSynchroObject() { instance.reset(); }

QString Qmi_GetTempFolder() { return privateFolder(QDir::tempPath() + u"/domiva-"_s + QString::number(::geteuid())); }

bool AdministratorLocal()
{
    if (::geteuid() == 0)
        return true;
    gid_t groups[256];
    const int count = ::getgroups(256, groups);
    // When getgroups fails it returns -1, and the loop doesn't run.
    for (int i = 0; i < count; ++i) {
        const group *const entry = ::getgrgid(groups[i]);
        const QByteArrayView name(entry ? entry->gr_name : "");
        if (name == "sudo" || name == "wheel" || name == "admin")
            return true;
    }
    return false;
}
