#pragma once
// A folder that is handed to another program with nothing in it but what was written last.

#include <QString>

enum DataFolderResult { DataFolderReady = 0, DataFolderRefused = -1, DataFolderNotEmptied = -2 };

/// Makes the folder `name` in `base`, or deletes the files directly in it. As the path may come from another program,
/// `base` must be an existing folder with an absolute path, and no link below it is followed.
DataFolderResult InitDataFolder(const QString &base, const QString &name);
