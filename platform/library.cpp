#include "platform/library.h"

#include "platform/folders.h"
#include "platform/settings.h"

#include <QDir>
#include <QTemporaryDir>
#include <filesystem>

using namespace Qt::StringLiterals;

namespace
{
QString sharedLibrary()
{
    QString folder;
    for (const int root : {0, 1}) {
        Qmi_RegSetDefaultRoot(root);
        if (folder.isEmpty())
            Qmi_RegGetValueString(Qmi_RegOpenKey(u"Directories"_s), u"CommonDataDir"_s, folder);
    }
    return folder.isEmpty() ? folder : QDir::cleanPath(folder);
}

QString ownLibrary()
{
    const QString own = userDataFolder() + u"/library"_s, samples = dataFolder() + u"/library"_s;
    if (QDir(own).exists())
        return own;
    // Copied beside its place and then renamed, so that no program ever sees half a library.
    const QTemporaryDir copy(own + u"-XXXXXX"_s);
    std::error_code error;
    if (QDir(samples).exists())
        std::filesystem::copy(samples.toStdU16String(), copy.path().toStdU16String(),
                              std::filesystem::copy_options::recursive, error);
    if (error)
        qWarning("The samples are used where they are: %s", error.message().c_str());
    return !error && (QDir().rename(copy.path(), own) || QDir(own).exists()) ? own : samples;
}
} // namespace

QString libraryFolder()
{
    static const QString folder = [] {
        const QString shared = sharedLibrary();
        return shared.isEmpty() ? ownLibrary() : shared;
    }();
    return folder;
}
