/*
 * Opens shared libraries by name and remembers them under a mutex.
 */
#include "platform/modules.h"

#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QMutex>

using namespace Qt::StringLiterals;

void *loadedModule(const QString &name)
{
    static QMutex mutex;
    static QHash<QString, void *> modules;
    const QMutexLocker lock(&mutex);
    if (const auto known = modules.constFind(name); known != modules.cend())
        return *known;
    Dl_info library{};
    // The address of a static variable here tells which file holds this code, and so the folder to
    // look in.
    dladdr(&modules, &library);
    const QString folder = QFileInfo(QFile::decodeName(library.dli_fname)).path();
    void *const loaded = dlopen(QFile::encodeName(folder + u"/lib"_s + name + u".so"_s), RTLD_NOW);
    if (!loaded)
        qWarning("%s", dlerror());
    // A null is remembered too, so a failed load isn't tried again.
    return modules[name] = loaded;
}
