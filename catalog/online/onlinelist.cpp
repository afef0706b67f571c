// The result list of the data centre: searching, saving and loading it, and its items' texts and pictures.

#include "catalog/library.h"
#include "catalog/online/login.h"
#include "catalog/pictures.h"
#include "catalog/settings.h"
#include "catalog/windows/progressdialog.h"
#include "formats/filekinds.h"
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
    const bool part = kind == SearchKind::Parts;
    // Upper case as in the keys of ReadPopularityList. A name that isFileFor takes keeps its
    // ending; another gets the one of its kind, so for parts a bare "rose" becomes "ROSE.Q3D".
    return isFileFor(part ? InPartsSearch : InTextureSearch, name) ? name : name + (part ? u".Q3D"_s : u".QTB"_s);
}

// Brings an index into the list: of 5 items, 9 gives 4 and -2 gives 0. An empty list gives 0 too,
// which is no valid place, so callers test for that first.
int nearest(int index, const QList<PARTNAME> &list) { return std::max(std::min(index, int(list.size()) - 1), 0); }
} // namespace

// Empties the list and what was fetched for it before anything can return. Replacing m_transfers
// destroys the transfers still under way, so that no late reply for the old list reaches the new
// one.
int CQX_Lib::FindDC(const QString &keyword, int partsLayer, SearchKind kind)
{
    m_online.clear();
    m_details.clear();
    m_describing.clear();
    m_transfers = std::make_unique<QObject>();
    if (std::exchange(m_search.stopped, true))
        return 0;
    bool failed = false;
    if (catalogue::hasService(catalogue::Service::DataCentre)) {
        if (!logInToDataCentre(m_dataCentre, ownerWindow))
            return 0;
        qdProgressDialog window(ownerWindow, u"データセンター検索中…"_s, 50);
        const QString asked = MakerFilter.isEmpty() ? keyword : keyword + u' ' + MakerFilter;
        failed = !m_dataCentre.Search(kind, partsLayer, asked, m_online, window.watchingTransfer());
        // Comes before the look at failed, so a user who cancels gets no error message and keeps
        // what Search has put in the list.
        if (window.progress.cancelled)
            return int(m_online.size());
    }
    if (failed)
        tellError(u"データセンター検索に失敗しました。"_s);
    if (m_online.isEmpty() && m_hits.isEmpty())
        tellNothingFound(kind);
    return int(m_online.size());
}

// Writes one line per item, its five fields between tabs. Tabs and line breaks inside a field
// become blanks, as LoadFileDC splits at them; the order of the fields must match the numbers it
// reads.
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

// A file that is not noted in savedListFiles or does not open gives 0 and leaves m_online as it
// was.
int CQX_Lib::LoadFileDC(const QString &listFile)
{
    QFile file(listFile);
    if (!savedListFiles.contains(listFile) || !file.open(QFile::ReadOnly))
        return 0;
    m_online.clear();
    for (const QString &line : fromCp932(file.readAll()).remove(u'\r').split(u'\n', Qt::SkipEmptyParts)) {
        const QStringList fields = line.split(u'\t');
        PARTNAME entry{.ItemId = fields.value(0),
                       .FileName = fields.value(3),
                       .Folder = fields.value(1),
                       .DataFolder = fields.value(2).trimmed(),
                       .StyleName = fields.value(4)};
        // details() enters an item whose ItemId is new; for a known one it returns the kept copy,
        // so a picture file written earlier is found again.
        entry.ThumbnailPath = details(entry).ThumbnailPath;
        m_online.append(entry);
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

// The place among popularNames is the rank. Three names get 0, 1 and 2, and an unknown item 3,
// behind them all; the stable sort leaves equal ones in the order they had.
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

// Translates a place in the list without left twins into one in m_online, or -1 past its end. With
// ROSEL, ROSER and LEAF, 0 gives 1, as ROSEL is passed over, 1 gives 2, and 2 gives -1.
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

PARTNAME &CQX_Lib::details(const PARTNAME &entry) { return m_details.try_emplace(entry.ItemId, entry).first->second; }

// Calls done when the item has its attributes and its thumbnail was asked for, at once if that is
// so already. The first caller for an item starts the transfers, later ones only join the queue,
// and each reply runs ended() to see whether both are there.
void CQX_Lib::describe(int index, const std::function<void()> &done)
{
    if (m_online.isEmpty())
        return done();
    const PARTNAME entry = m_online[nearest(index, m_online)];
    const auto ended = [this, id = entry.ItemId] {
        // The queue is taken out before the calls, so a callback may call describe again without
        // changing the container being walked.
        if (const PARTNAME &item = m_details[id]; !item.attributes.isEmpty() && item.thumbnailAsked)
            for (const auto &waiting : std::exchange(m_describing[id], {}))
                waiting();
    };
    const auto ask = [&](const HttpRequest &request, auto take) {
        auto *transfer = new HttpTransfer(request, m_transfers.get());
        // With the transfer as context, the connection ends when FindDC destroys it. The entry is
        // held by copy, because m_online may have changed by the time of the reply.
        QObject::connect(transfer, &HttpTransfer::finished, transfer, [=, this](const HttpReply &reply) {
            transfer->deleteLater();
            take(details(entry), reply);
            ended();
        });
    };
    m_describing[entry.ItemId].push_back(done);
    if (m_describing[entry.ItemId].size() > 1)
        return;
    if (details(entry).attributes.isEmpty())
        ask(m_dataCentre.attributesRequest(entry),
            [this](PARTNAME &item, const HttpReply &reply) { m_dataCentre.takeAttributes(item, reply); });
    if (!details(entry).thumbnailAsked)
        ask(m_dataCentre.thumbnailRequest(entry), [this](PARTNAME &item, const HttpReply &reply) {
            m_dataCentre.takeThumbnail(item, reply);
            keepThumbnail(item);
        });
    // Needed when nothing had to be asked, for then no reply would come to release the queue.
    ended();
}

// Asks for all pictures together; replies[i] belongs to m_online[i]. A cancelled one leaves
// thumbnailAsked unset, so that it can be asked for later.
void CQX_Lib::fetchThumbnails(const HttpProgress &goOn)
{
    std::vector<HttpRequest> requests;
    for (const PARTNAME &entry : std::as_const(m_online))
        requests.push_back(m_dataCentre.thumbnailRequest(entry));
    const std::vector<HttpReply> replies = fetchAll(requests, goOn);
    for (size_t i = 0; i < replies.size(); ++i)
        if (replies[i].error != HttpReply::Error::Cancelled) {
            PARTNAME &item = details(m_online[qsizetype(i)]);
            m_dataCentre.takeThumbnail(item, replies[i]);
            keepThumbnail(item);
            m_online[qsizetype(i)].ThumbnailPath = item.ThumbnailPath;
        }
}

QStringList CQX_Lib::attributes(int index, const HttpProgress &goOn)
{
    if (m_online.isEmpty())
        return QStringList(AttributeCount);
    PARTNAME &item = details(m_online[nearest(index, m_online)]);
    if (item.attributes.isEmpty() && !m_dataCentre.ReadAttributes(item, goOn))
        item.attributes.resize(AttributeCount); // a failure is not repeated at every move of the pointer
    return item.attributes;
}

// Fetches at the first request only: keepThumbnail sets thumbnailAsked even after a failure, and
// from then on the kept result is returned, null or not.
QImage CQX_Lib::thumbnail(int index)
{
    if (m_online.isEmpty())
        return {};
    PARTNAME &item = details(m_online[nearest(index, m_online)]);
    if (!item.thumbnailAsked) {
        m_dataCentre.FetchThumbnail(item);
        keepThumbnail(item);
    }
    return item.Thumbnail;
}

QString CQX_Lib::thumbnailFile(int index)
{
    // thumbnail() has to run first, as it sets the path. A negative index is turned away here,
    // where nearest() would make it 0.
    return index < 0 || thumbnail(index).isNull() ? QString()
                                                  : details(m_online[nearest(index, m_online)]).ThumbnailPath;
}

void CQX_Lib::keepThumbnail(PARTNAME &item)
{
    item.thumbnailAsked = true;
    const QString folder = m_tempFolder + u"/thumbnail/"_s + plainFileName(item.ItemId); // names may be there twice
    const QString path = folder + u'/' + plainFileName(item.FileName) + u".bmp"_s;
    if (!item.Thumbnail.isNull() && QDir().mkpath(folder) && CDib{item.Thumbnail}.Save(path))
        item.ThumbnailPath = path;
}
