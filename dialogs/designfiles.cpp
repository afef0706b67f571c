#include "dialogs/designfiles.h"

#include "dialogs/floorplanfile.h"
#include "engine/files.h"
#include "formats/filekinds.h"
#include "formats/picturefile.h"

#include <QDirIterator>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

CFileItem::Kind designKind(const QString &path)
{
    switch (fileKind(path)) {
    case FilePart:
    case FileModel:
        return CFileItem::Model;
    case FileFloorPlan:
        return CFileItem::FloorPlan;
    case FileY3D:
        return CFileItem::Y3D;
    case FileDxf:
        return CFileItem::Drawing;
    default:
        return CFileItem::Other;
    }
}

static bool canBeShown(const CFileItem &item)
{
    if (item.kind == CFileItem::Folder)
        return true;
    QFile file(item.path);
    return item.kind != CFileItem::Other && file.open(QIODevice::ReadOnly | QIODevice::Unbuffered) &&
           (item.kind == CFileItem::FloorPlan || item.kind == CFileItem::Drawing || file.read(2) == "BM");
}

std::vector<CFileItem> listDesigns(const QString &folder)
{
    std::vector<CFileItem> items;
    for (QDirIterator entries(folder, QDir::Dirs | QDir::Files | QDir::NoDotAndDotDot); entries.hasNext();) {
        const QFileInfo entry = entries.nextFileInfo();
        CFileItem item{entry.isDir() ? CFileItem::Folder : designKind(entry.filePath()), entry.filePath()};
        if (canBeShown(item))
            items.push_back(std::move(item));
    }
    std::ranges::sort(items, [](const CFileItem &a, const CFileItem &b) {
        return a.kind != b.kind ? a.kind < b.kind : a.path.compare(b.path, Qt::CaseInsensitive) < 0;
    });
    return items;
}

QImage designPicture(const QString &path, const QSize &size)
{
    const QImage picture =
        designKind(path) == CFileItem::FloorPlan ? ReadDiruvaThumbnail(path) : readPicture(path, size);
    if (picture.isNull())
        return {};
    return picture.scaled(picture.size().scaled(size, Qt::KeepAspectRatio).expandedTo({1, 1}), Qt::IgnoreAspectRatio,
                          Qt::SmoothTransformation);
}

QString designComment(const QString &path)
{
    if (designKind(path) == CFileItem::FloorPlan)
        return ReadDiruvaComment(path);
    QString comment;
    Qmi_GetFileComment(path, comment);
    return comment;
}

QString faultOfFileName(const QString &name)
{
    constexpr int longest = 255 - 4; // bytes, with room for an ending
    if (name.trimmed().isEmpty())
        return u"名前を入力してください。"_s;
    if (std::ranges::any_of(name, [](QChar c) { return c == u'/' || c == u'\\' || c < u' '; }))
        return u"名前に「/」や「\\」は使えません。"_s;
    if (name.startsWith(u'.')) // the dialogs would not show it again
        return u"「.」で始まる名前は使えません。"_s;
    return QFile::encodeName(name).size() > longest ? u"名前が長すぎます。"_s : QString();
}

QString folderOrDocuments(const QString &folder)
{
    if (!folder.isEmpty() && QFileInfo(folder).isDir())
        return QDir(folder).absolutePath();
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return QDir().mkpath(documents) ? documents : QDir::homePath();
}
