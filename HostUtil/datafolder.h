#pragma once
// A folder that is handed to another program with nothing of an earlier time in it.

#include <QStringList>

enum DataFolderResult { DataFolderReady = 0, DataFolderRefused = -1, DataFolderNotEmptied = -2 };

/// Makes the folder `name` in `base`, or deletes the files directly in it: those of the names in `own`, without any all
/// of them. As the path may come from another program, `base` must be an existing folder with an absolute path, and no
/// link below it is followed.
DataFolderResult InitDataFolder(const QString &base, const QString &name, const QStringList &own = {});
