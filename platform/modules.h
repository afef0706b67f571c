#pragma once
// Parts of the project that bring many libraries along, and so are loaded when they are first needed. A module lies
// beside the project's libraries, and stays loaded.

#include <QString>
#include <dlfcn.h>

/// Null when there is no such module.
void *loadedModule(const QString &name);

template <class Function> Function *functionOf(const QString &module, const char *name)
{
    void *const loaded = loadedModule(module);
    return loaded ? reinterpret_cast<Function *>(dlsym(loaded, name)) : nullptr;
}
