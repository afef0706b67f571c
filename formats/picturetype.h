#pragma once
// Every window that saves a picture proposes the type that the user chose last, wherever that was. At first it is PNG.

#include <QString>

/// "png", "jpg" or "bmp".
QString pictureEnding();
/// After a picture was saved; other endings count for nothing.
void keepPictureEnding(const QString &path);
