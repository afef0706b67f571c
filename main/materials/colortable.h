#pragma once
// The scene's colours as a list, and the commands of the colour palette.

#include "engine/materials.h"

struct ColorTableEntry {
    int Index;
    QString Name;
};

namespace COL_MAIN
{
/// The default colour, then those that the scene uses or the user has added to it.
std::vector<ColorTableEntry> LoadColorList();
/// Its index. Names need not be unique.
int CreateNamedColor(const QString &name, const ColorRecord &record);

enum class Command { New = 0, Edit = 1, Delete = 2 };
/// With an empty folder on a colour of the scene, else on a file of the folder. True when something was done.
bool ColorPaletteCommand(Command command, int color, const QString &folder, const QString &file);
/// Both ask first, and tell why not.
bool DeleteUsedColor(int color);
bool DeleteColorFile(const QString &path);

/// A file for each colour of the list; none that is there is replaced. How many, or -1 when one could not be written.
int saveColorsInUse(const QString &folder);
} // namespace COL_MAIN

/// The name of a colour, made fit for a file.
QString colorFileStem(const QString &name);
