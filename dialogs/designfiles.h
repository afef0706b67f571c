#pragma once
// The folders and designs that the file dialogs show. No windows here; all of it may run on any thread.

#include <QImage>
#include <QString>
#include <vector>

struct CFileItem {
    enum Kind { Folder = 0, Model = 1, FloorPlan = 2, Y3D = 3, Drawing = 4, Other = 5 };
    Kind kind;
    QString path;
};

/// By the ending alone.
CFileItem::Kind designKind(const QString &path);

/// By kind, then by name. Model files that don't begin with a picture are none and are left out.
std::vector<CFileItem> listDesigns(const QString &folder);

/// Fitted into the size, also where that enlarges it. Null when the file has none.
QImage designPicture(const QString &path, const QSize &size);
QString designComment(const QString &path);

/// Why no file can have this name, in the user's words; empty when it can.
QString faultOfFileName(const QString &name);

/// The folder when it exists, else the user's documents.
QString folderOrDocuments(const QString &folder);
