#pragma once
// The files and folders that the user has worked with lately.

#include <QStringList>

enum class RecentKind { Manual, AutoSaved };

/// Newest first, five at most.
QStringList recentFiles(RecentKind kind);
void forgetRecentFile(RecentKind kind, const QString &path);

namespace RX_MAIN
{
void SaveRecentFile(RecentKind kind, const QString &path);
/// Fills the lists of the file menu: the recent files, and the copies of unsaved work that are still to be had.
void LoadRecentFiles();
} // namespace RX_MAIN

/// The folder in which a kind of file ("DataDir", "PartsDir", "ImageDir") was used last; empty when there is none.
QString RegGetLatestFilePath(const char *kind);
void RegSetLatestFilePath(const char *kind, const QString &folder);

/// Where the dialogs for designs begin: the last folder, or the user's documents, as the settings say.
QString designFolder();
