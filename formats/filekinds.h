#pragma once
// The one table of all kinds of files: who asks what a file is, or which files a dialog or a palette offers, asks here.
// docs/files.md tells how to add a kind.

#include <QStringList>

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
    FileTexture = 7, // a .qtm file holds a texture or a colour: `RX_FileInfo::GetFileKind` looks
    FileColor = 8,
    FileSketch = 9,
    FilePicture = 10, // of any other format
    FileBackground = 11,
    FileFloorPlan = 12,
    FileY3D = 13,
    FileScript = 14,
    FileArchive = 15,
};

/// What a file is good for, and where it is offered.
enum FileUse {
    UseAsPart = 1 << 0,    // placed in the design; `readModelFile` reads it
    UseAsTexture = 1 << 1, // laid on surfaces, some kinds after `takeIntoLibrary` has made a texture of them
    UseAsColor = 1 << 2,   // `Qmi_LoadColorFile` reads it
    UseAsPicture = 1 << 3, // a plain picture; `readPicture` reads it
    OpensAsDesign = 1 << 4,

    InPartsRow = 1 << 5, // of the palette
    InTextureRow = 1 << 6,
    InColorRow = 1 << 7,
    InTextureWindow = 1 << 8,
    InPhotographs = 1 << 9, // of that window
    InBackgrounds = 1 << 10,
    InPictureTool = 1 << 11,
    InPartsSearch = 1 << 12, // of the catalogue
    InTextureSearch = 1 << 13,
};

/// By the ending alone, in any case of letters.
RxFileKind fileKind(const QString &path);
/// Whether a file of this name has one of the uses.
bool isFileFor(int uses, const QString &path);

struct FileFilter {
    QString name;         // like "JPEG"
    QStringList patterns; // like "*.jpg"
};
/// In the order of the table. What this machine cannot read is left out.
QList<FileFilter> fileFilters(int uses);
QStringList filePatterns(int uses);
/// What the user has to install before the file can be read, as a sentence; empty when nothing is missing.
QString missingReader(const QString &path);

namespace RX_FileInfo
{
bool IsTextureKind(RxFileKind kind);
bool IsColorKind(RxFileKind kind);
} // namespace RX_FileInfo
