#pragma once
// Documents and the desktop, and the files that go with a style.

#include <QString>

/// Whether the desktop keeps a list of recent documents, and adding one to it.
bool HUTIL_RegistJumpList();
bool HUTIL_AddJumpList(const QString &path);

/// Opens an existing document with the desktop's program for its type.
bool ShellOpenCommand(const QString &document);

/// The path of the file that the folder's list "stylewith.qwm" pairs with a style file; empty when there is none.
QString GetStyleFileName(const QString &folder, const QString &styleFile);
