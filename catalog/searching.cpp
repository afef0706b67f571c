/*
 * Runs the keyword search in three steps that share `m_search` and `m_hits`. The start sets both
 * anew, each find adds the hits of one folder and sorts the whole list again, and the end closes
 * the database and tells when nothing was found. Once the search is stopped, by an empty keyword
 * or a query that failed or was cancelled, further finds give 0 at once.
 */
#include "catalog/indexer.h"
#include "catalog/library.h"
#include "catalog/windows/progressdialog.h"
#include "platform/files.h"

#include <QDir>

using namespace Qt::StringLiterals;

void CQX_Lib::FindDBStart(const QString &keyword)
{
    m_hits.clear();
    m_search = {searchTermsOf(keyword)};
    m_search.stopped = m_search.terms.isEmpty();
    if (m_search.stopped)
        tellError(u"検索語句を入力してください。"_s);
}

int CQX_Lib::FindDBFind(const QString &folder, SearchKind kind, bool keepOpen, int position)
{
    m_search.kind = kind;
    m_search.keepOpen = keepOpen;
    if (m_search.stopped)
        return 0;
    const QString below = pathBelow(m_library, QDir::cleanPath(folder) + u'/', kind);
    QList<PARTNAME> hits;
    qdProgressDialog window(ownerWindow, u"検索中…"_s, position < 0 ? 20 : position);
    m_search.stopped = !withDatabase(u"FindDBFind"_s, window, [&](CQX_DBConnection &database, auto &) {
        hits = hitsOf(findFiles(database, m_search.terms, below));
    });
    window.hide();
    if (m_search.stopped) {
        if (!window.progress.cancelled)
            tellError(u"データベース情報の取得に失敗しました。"_s);
        return 0;
    }
    m_hits += hits;
    sortHits();
    // Counts this folder only; `m_hits` may hold more from the folders before.
    return int(hits.size());
}

/// What is called as asked for comes first.
void CQX_Lib::sortHits()
{
    struct Ranked {
        int distance;
        QCollatorSortKey name;
        qsizetype hit;
        bool operator<(const Ranked &other) const
        {
            // The old position comes last, so entries of equal name keep their order although the
            // sort is not a stable one.
            return std::tie(distance, name, hit) < std::tie(other.distance, other.name, other.hit);
        }
    };
    const QCollator natural = naturalOrder();
    std::vector<Ranked> order;
    for (qsizetype hit = 0; hit < m_hits.size(); ++hit) {
        const QString name = QFileInfo(m_hits[hit].FileName).completeBaseName();
        order.push_back({distanceOf(name, m_search.terms), natural.sortKey(name), hit});
    }
    std::ranges::sort(order, std::less<>());
    QList<PARTNAME> sorted;
    for (const Ranked &ranked : order)
        sorted += m_hits[ranked.hit];
    m_hits = sorted;
}

void CQX_Lib::FindDBEnd()
{
    DisconnectDB();
    // The exchange tests the flag and sets it, so a second end says nothing. With `keepOpen` it is
    // not reached and the flag stays.
    if (!m_search.keepOpen && !std::exchange(m_search.stopped, true) && m_hits.isEmpty())
        tellNothingFound(m_search.kind);
}
