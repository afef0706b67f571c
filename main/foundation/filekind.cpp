#include "main/foundation/filekind.h"

#include "engine/materials.h"

#include <QFileInfo>
#include <algorithm>

using namespace Qt::StringLiterals;

namespace
{
enum Use { Picture = 1, Model = 2, Texture = 4, Color = 8, Written = 16 };

/// The first ending of a kind is the one that it is written with.
constexpr struct {
    QLatin1StringView ending;
    RxFileKind kind;
    int uses;
} kinds[] = {
    {"q3d"_L1, FilePart, Model | Written},
    {"rxm"_L1, FileModel, Model | Written},
    {"dxf"_L1, FileDxf, Model | Written},
    {"skp"_L1, FileSketch, Model},
    {"bmp"_L1, FileBmp, Picture | Texture | Written},
    {"qtb"_L1, FileQtb, Texture | Written},
    {"jpg"_L1, FileJpeg, Picture | Texture | Written},
    {"jpeg"_L1, FileJpeg, Picture | Texture},
    {"gif"_L1, FileGif, Picture | Texture | Written},
    {"qtm"_L1, FileTexture, Texture | Written},
    {"qtm"_L1, FileColor, Color | Written},
    {"qtc"_L1, FileColor, Color},
    {"rxc"_L1, FileColorList, Color | Written},
};

bool hasUse(RxFileKind kind, Use use)
{
    return std::any_of(std::begin(kinds), std::end(kinds),
                       [=](const auto &row) { return row.kind == kind && (row.uses & use); });
}
} // namespace

RxFileKind RX_FileInfo::GetFileKind(const QString &path)
{
    const QString ending = QFileInfo(path).suffix().toLower();
    const auto row =
        std::find_if(std::begin(kinds), std::end(kinds), [&](const auto &row) { return row.ending == ending; });
    if (row == std::end(kinds))
        return FileUnknown;
    return row->kind == FileTexture && IsColor(path) ? FileColor : row->kind;
}

QString RX_FileInfo::GetKindExtension(RxFileKind kind)
{
    const auto row = std::find_if(std::begin(kinds), std::end(kinds),
                                  [=](const auto &row) { return row.kind == kind && (row.uses & Written); });
    return row == std::end(kinds) ? QString() : QString(row->ending);
}

bool RX_FileInfo::IsModelKind(RxFileKind kind) { return hasUse(kind, Model); }

bool RX_FileInfo::IsTextureKind(RxFileKind kind) { return hasUse(kind, Texture); }

bool RX_FileInfo::IsColorKind(RxFileKind kind) { return hasUse(kind, Color); }

bool RX_FileInfo::IsImageKind(RxFileKind kind) { return hasUse(kind, Picture); }
