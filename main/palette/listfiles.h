#pragma once
// The lists that textures and parts keep in the library: what was used lately, and what a search has found.

#include "main/core/palettepages.h"

#include <QStringList>

/// The file becomes the first of the kind's history, which keeps 30. Other kinds have none.
void Pal_AddHistory(PaletteKind kind, const QString &path);
void Pal_RemoveHistory(PaletteKind kind, const QString &path);

/// The existing files that a list names, one in a line.
QStringList Pal_ListFilesFromListFile(const QString &list);
/// What was searched for, as the first line of the results tells it.
QString Pal_ReadSearchHeader(const QString &list);
/// At the start: results without hits and those from the internet go.
void cleanSearchResults();
