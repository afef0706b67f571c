#pragma once
// What a file of the library is and where it can be used.

#include <QString>

enum RxFileKind {
    FileUnknown = -3,
    FileColorList = -2,
    FileDxf = -1,
    FilePart = 0,
    FileModel = 1, // the older part format
    FileBmp = 2,
    FileQtb = 3,
    FileJpeg = 4,
    FileGif = 5,
    FileTexture = 7, // a .qtm file holds a texture or a colour
    FileColor = 8,
    FileSketch = 9,
};

namespace RX_FileInfo
{
RxFileKind GetFileKind(const QString &path);
bool IsTextureKind(RxFileKind kind);
bool IsColorKind(RxFileKind kind);
bool IsImageKind(RxFileKind kind); // a plain picture
} // namespace RX_FileInfo
