#pragma once
// New files in folders that the user fills: they join what is there and replace nothing.

#include <QByteArray>
#include <QStringList>

/// Where a dialog begins that asks for the place of a new file: the first of these folders that takes one, else the
/// user's documents, else his home.
QString folderToSaveIn(const QStringList &wishes);

/// The path itself if nothing has it, else the first free one with _00, _01 … before its ending; empty when all up to
/// the last number are taken.
QString freeFileName(const QString &path, int lastNumber = 99);

/// Writes the content under this name or, where another content has it, under the next free one. A file there that is
/// the same already is kept. Makes the folder, and gives the file's path; empty after a failure.
QString addFile(const QString &path, const QByteArray &content);
