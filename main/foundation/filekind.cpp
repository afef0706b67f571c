#include "main/foundation/filekind.h"

#include "engine/materials.h"

#include <QFileInfo>
#include <algorithm>

using namespace Qt::StringLiterals;

namespace
{
enum Use { None = 0, Picture = 1, Texture = 2, Color = 4 };

constexpr struct {
    QLatin1StringView ending;
    RxFileKind kind;
    int uses;
} kinds[] = {
    {"q3d"_L1, FilePart, None},
    {"rxm"_L1, FileModel, None},
    {"dxf"_L1, FileDxf, None},
    {"skp"_L1, FileSketch, None},
    {"bmp"_L1, FileBmp, Picture | Texture},
    {"qtb"_L1, FileQtb, Texture},
    {"jpg"_L1, FileJpeg, Picture | Texture},
    {"jpeg"_L1, FileJpeg, Picture | Texture},
    {"gif"_L1, FileGif, Picture | Texture},
    {"qtm"_L1, FileTexture, Texture},
    {"qtm"_L1, FileColor, Color},
    {"qtc"_L1, FileColor, Color},
    {"rxc"_L1, FileColorList, Color},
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

bool RX_FileInfo::IsTextureKind(RxFileKind kind) { return hasUse(kind, Texture); }

bool RX_FileInfo::IsColorKind(RxFileKind kind) { return hasUse(kind, Color); }

bool RX_FileInfo::IsImageKind(RxFileKind kind) { return hasUse(kind, Picture); }
