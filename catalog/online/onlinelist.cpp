// The result list of the data centre: searching, saving and loading it, and its items' texts and pictures.

#include "catalog/library.h"
#include "catalog/online/login.h"
#include "catalog/pictures.h"
#include "catalog/settings.h"
#include "catalog/windows/progressdialog.h"
#include "platform/codepage.h"
#include "platform/files.h"

#include <QDir>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace
{
/// The name under which the ranking knows an online item.
QString rankedName(const PARTNAME &entry, SearchKind kind)
{
    const QString name = entry.FileName.trimmed().toUpper();
    const QStringList endings = kind == SearchKind::Parts ? QStringList{u".Q3D"_s} : QStringList{u".QTB"_s, u".QTM"_s};
    return endings.contains(name.right(4)) ? name : name + endings.first();
}

int nearest(int index, const QList<PARTNAME> &list) { return std::max(std::min(index, int(list.size()) - 1), 0); }
} // namespace

int CQX_Lib::FindDC(const QString &keyword, int partsLayer, SearchKind kind)
{
    m_online.clear();
    m_thumbnailFiles.clear();
    if (std::exchange(m_search.stopped, true))
        return 0;
    bool failed = false;
    if (catalogue::hasService(catalogue::Service::DataCentre)) {
        if (!logInToDataCentre(m_dataCentre, ownerWindow))
            return 0;
        qdProgressDialog window(ownerWindow, u"データセンター検索中…"_s, 50);
        const QString asked = MakerFilter.isEmpty() ? keyword : keyword + u' ' + MakerFilter;
        failed = !m_dataCentre.Search(kind, partsLayer, asked, m_online, window.watchingTransfer());
        if (window.progress.cancelled)
            return int(m_online.size());
    }
    if (failed)
        tellError(u"データセンター検索に失敗しました。"_s);
    if (m_online.isEmpty() && m_hits.isEmpty())
        tellNothingFound(kind);
    return int(m_online.size());
}

bool CQX_Lib::SaveFileDC(const QString &listFile)
{
    static const QRegularExpression separators(u"[\t\r\n]"_s);
    QString lines;
    for (const PARTNAME &entry : std::as_const(m_online)) {
        QStringList fields{entry.ItemId, entry.Folder, entry.DataFolder, entry.FileName, entry.StyleName};
        lines += fields.replaceInStrings(separators, u" "_s).join(u'\t') + u"\r\n"_s;
    }
    if (replaceFile(listFile, toCp932(lines)) != WriteResult::Done)
        return false;
    if (!savedListFiles.contains(listFile))
        savedListFiles += listFile;
    return true;
}

int CQX_Lib::LoadFileDC(const QString &listFile)
{
    QFile file(listFile);
    if (!savedListFiles.contains(listFile) || !file.open(QFile::ReadOnly))
        return 0;
    m_online.clear();
    for (const QString &line : fromCp932(file.readAll()).remove(u'\r').split(u'\n', Qt::SkipEmptyParts)) {
        const QStringList fields = line.split(u'\t');
        m_online.append({.ItemId = fields.value(0),
                         .FileName = fields.value(3),
                         .Folder = fields.value(1),
                         .DataFolder = fields.value(2).trimmed(),
                         .ThumbnailPath = m_thumbnailFiles.value(fields.value(0)),
                         .StyleName = fields.value(4)});
    }
    return int(m_online.size());
}

int CQX_Lib::LoadFileDCEx(const QString &listFile, SearchKind kind, bool popular, const QString &taste)
{
    LoadFileDC(listFile);
    if (const Narrowing wanted = narrowing(popular, taste); wanted.byTaste)
        m_online.removeIf([&](const PARTNAME &entry) { return !wanted.styles.contains(entry.StyleName.trimmed()); });
    if (popular && kind != SearchKind::Changer)
        orderByPopularity(kind);
    return int(m_online.size());
}

void CQX_Lib::orderByPopularity(SearchKind kind)
{
    QHash<QString, qsizetype> ranks;
    withDatabase(u"LoadFileDCEx"_s, [&](auto &database, auto &) {
        for (const QString &name : popularNames(database))
            ranks.insert(name, ranks.size());
    });
    std::ranges::stable_sort(m_online, {},
                             [&](const PARTNAME &entry) { return ranks.value(rankedName(entry, kind), ranks.size()); });
}

int CQX_Lib::unfolded(int index) const
{
    QSet<QString> names;
    for (const PARTNAME &entry : m_online)
        names += entry.FileName.trimmed();
    for (int position = 0; position < m_online.size(); ++position) {
        const QString name = m_online[position].FileName.trimmed();
        const bool isLeftTwin = name.endsWith(u'L', Qt::CaseInsensitive) && names.contains(name.chopped(1) + u'R');
        if (!isLeftTwin && index-- == 0)
            return position;
    }
    return -1;
}

QStringList CQX_Lib::attributes(int index)
{
    if (m_online.isEmpty())
        return QStringList(AttributeCount);
    PARTNAME &entry = m_online[nearest(index, m_online)];
    if (entry.attributes.isEmpty() && !m_dataCentre.ReadAttributes(entry))
        entry.attributes.resize(AttributeCount); // a failure is not repeated at every move of the pointer
    return entry.attributes;
}

QImage CQX_Lib::thumbnail(int index)
{
    if (m_online.isEmpty())
        return {};
    PARTNAME &entry = m_online[nearest(index, m_online)];
    if (entry.Thumbnail.isNull() && (entry.ThumbnailPath.isEmpty() || !entry.Thumbnail.load(entry.ThumbnailPath)))
        m_dataCentre.FetchThumbnail(entry);
    return entry.Thumbnail;
}

QString CQX_Lib::thumbnailFile(int index)
{
    if (index < 0 || thumbnail(index).isNull())
        return {};
    PARTNAME &entry = m_online[nearest(index, m_online)];
    const QString folder = m_tempFolder + u"/thumbnail"_s,
                  path = folder + u'/' + plainFileName(entry.FileName) + u".bmp"_s;
    if (!QDir().mkpath(folder) || !CDib{entry.Thumbnail}.Save(path))
        return {};
    return m_thumbnailFiles[entry.ItemId] = entry.ThumbnailPath = path;
}
