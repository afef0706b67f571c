#pragma once
// The one way of a file from outside into the user's folders of parts, textures and colours.

#include <QString>

struct LibraryFile {
    QString path;  // empty when the file was not taken
    QString fault; // then the reason, in the user's words
};

/// Copies the file, and makes a texture of a picture. What lies in the folder is never replaced (`addFile`), and what
/// can't be read as the kind that its name tells is refused.
LibraryFile takeIntoLibrary(const QString &file, const QString &folder);
/// Makes a texture of any file that shows a picture, with sides that textures may have.
LibraryFile takeAsTexture(const QString &picture, const QString &folder);
