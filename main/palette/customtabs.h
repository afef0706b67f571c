#pragma once
// tabxfer.ini of the parts library: an installation gives tabs names of its own without renaming their folders.

#include <QColor>
#include <QImage>
#include <QList>

struct CustomTabRename {
    QString Folder; // a piece of a folder's path
    QString Rename;
};
struct CustomTabBackground {
    QString Folder;
    QImage Image; // null when it did not load
    QColor Color; // invalid when none is given
};
struct CustomPaletteTabs {
    QList<CustomTabRename> Renames;
    QList<CustomTabBackground> Backgrounds;
};

namespace Pal_Custom
{
/// A missing file has no entries.
CustomPaletteTabs LoadCustomTabs(const QString &file);
/// The caption of the tab that shows this folder.
QString GetTabNameForPath(const CustomPaletteTabs &tabs, const QString &path);
/// The standard name behind a caption, by which the catalogue knows the tab.
QString GetTabNameForFolder(const CustomPaletteTabs &tabs, const QString &caption);
} // namespace Pal_Custom
