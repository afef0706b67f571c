/*
 * Answers from one table what kind of file an ending means and where the program offers it.
 * Questions about a path go through `rowOf`, those about a kind through `hasUse`, and dialogs get
 * their lists from `fileFilters`. `isFileFor` looks at the table alone, while `fileFilters` also
 * leaves out formats that this machine can't read; `missingReader` has the message for those.
 */
#include "formats/filekinds.h"

#include "formats/picturefile.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace
{
constexpr int Picture = UseAsPicture | UseAsTexture | InBackgrounds | InPictureTool, Photo = Picture | InPhotographs;

// Endings are separated by single blanks and must be in lower case, since `rowOf` lowers the
// path's ending before it compares.
struct Row {
    RxFileKind kind;
    QLatin1StringView endings; // the usual one first
    QStringView name;          // in dialogs
    int uses;
    QLatin1StringView package = {}; // Debian's, of formats that a machine may lack
};

// The order is also that of the dialogs. A kind may have several rows, as `FilePicture` has, and a
// row with uses 0 is recognized but never offered.
constexpr Row rows[] = {
    {FilePart, "q3d"_L1, u"Q3Dデータ", UseAsPart | InPartsRow | OpensAsDesign | InPartsSearch},
    {FileModel, "rxm"_L1, u"RXMデータ", UseAsPart | InPartsRow | OpensAsDesign},
    {FileDxf, "dxf"_L1, u"3次元DXF", InPartsRow},
    {FileSketch, "skp"_L1, u"SketchUp", 0},
    {FileY3D, "y3d"_L1, u"Y3Dデータ", 0},
    {FileFloorPlan, "qwd"_L1, u"QWDデータ", 0},
    {FileScript, "rxs"_L1, u"スクリプト", OpensAsDesign},
    {FileBmp, "bmp"_L1, u"BMP", Picture | InTextureRow | InTextureWindow},
    {FileQtb, "qtb"_L1, u"QTB", UseAsTexture | InTextureRow | InTextureWindow | InPictureTool | InTextureSearch},
    {FileTexture, "qtm"_L1, u"QTM", UseAsTexture | InTextureRow | InColorRow | InTextureSearch},
    {FileColor, "qtc"_L1, u"QTC", UseAsColor},
    {FileColorList, "rxc"_L1, u"RXC", UseAsColor | InColorRow},
    {FileBackground, "qbp"_L1, u"QBP", InBackgrounds},
    {FileJpeg, "jpg jpeg"_L1, u"JPEG", Photo},
    {FilePicture, "png"_L1, u"PNG", Photo},
    {FileGif, "gif"_L1, u"GIF", Photo},
    {FilePicture, "webp"_L1, u"WebP", Photo, "qt6-image-formats-plugins"_L1},
    {FilePicture, "tif tiff"_L1, u"TIFF", Photo, "qt6-image-formats-plugins"_L1},
    {FilePicture, "heic heif"_L1, u"HEIC", Photo, "libheif1"_L1},
    {FilePicture, "avif"_L1, u"AVIF", Photo, "libheif1"_L1},
    {FileArchive, "lzh zip exe"_L1, u"圧縮ファイル", 0},
};

const Row *rowOf(const QString &path)
{
    // Only what follows the last dot counts: "house.old.Q3D" gives "q3d". Without a dot the ending
    // is empty and fits no row.
    const QString ending = QFileInfo(path).suffix().toLower();
    for (const Row &row : rows)
        for (const QLatin1StringView each : qTokenize(row.endings, u' '))
            if (ending == each)
                return &row;
    return nullptr;
}

// Qt is asked only about rows that name a package, and only for their first ending; the others
// count as readable.
bool isReadable(const Row &row)
{
    return row.package.isEmpty() || canReadPictures(*qTokenize(row.endings, u' ').begin());
}

bool hasUse(RxFileKind kind, int use)
{
    // One row of the kind with the use is enough.
    return std::ranges::any_of(rows, [=](const Row &row) { return row.kind == kind && (row.uses & use); });
}
} // namespace

RxFileKind fileKind(const QString &path)
{
    const Row *row = rowOf(path);
    return row ? row->kind : FileUnknown;
}

bool isFileFor(int uses, const QString &path)
{
    const Row *row = rowOf(path);
    // One common bit of `uses` suffices; not all need to match.
    return row && (row->uses & uses);
}

QList<FileFilter> fileFilters(int uses)
{
    QList<FileFilter> filters;
    for (const Row &row : rows)
        if ((row.uses & uses) && isReadable(row)) {
            // One filter for each row, with a pattern for each ending: JPEG gets "*.jpg" and
            // "*.jpeg".
            filters.append({row.name.toString(), {}});
            for (const QLatin1StringView ending : qTokenize(row.endings, u' '))
                filters.last().patterns += u"*."_s + ending;
        }
    return filters;
}

QStringList filePatterns(int uses)
{
    QStringList patterns;
    for (const FileFilter &filter : fileFilters(uses))
        patterns += filter.patterns;
    return patterns;
}

// Empty when nothing is missing, and also for an ending that the table doesn't know.
QString missingReader(const QString &path)
{
    const Row *row = rowOf(path);
    return !row || isReadable(*row) ? QString()
                                    : u"このコンピューターには、%1画像を読み込む機能がありません。\n"
                                      "パッケージ「%2」をインストールしてください。"_s.arg(row->name, row->package);
}

// Judges the kind as a whole, without asking whether this machine can read the format.
bool RX_FileInfo::IsTextureKind(RxFileKind kind) { return hasUse(kind, UseAsTexture); }

bool RX_FileInfo::IsColorKind(RxFileKind kind) { return hasUse(kind, UseAsColor); }
