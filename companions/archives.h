#pragma once
// LHA and ZIP archives. Those that are unpacked come from the internet: of an entry's name only the last component
// counts, links, devices and folders are left out, the size is limited, and nothing is ever run.
// Results: 0 success, negative failure.

#include <QStringList>

/// Whether the file is an LHA or ZIP archive, also inside a self-extracting program.
bool UnlhaCheckArchive(const QString &archive);
/// Unpacks all files flat into an existing folder, replacing those of the same name there; after a failure none of
/// them. Of files that have one name in the archive, all but the first get a number. `files` gets their paths in the
/// archive's order.
int UnlhaExtract(const QString &archive, const QString &folder, QStringList *files = nullptr);
/// A new LHA archive of one file. It is stored as it is where packing would not make it smaller.
int UnlhaPack(const QString &archive, const QString &file);

/// Adds a file under its bare name, in the place of one of that name; makes the archive when it is missing.
int ZipAdd(const QString &archive, const QString &file);
/// A new archive of these contents under their relative paths, in this order.
int ZipPack(const QString &archive, const std::vector<std::pair<QString, QByteArray>> &files);
