#pragma once
// The one object behind the functions of qx_lib.h. Its work is spread over library.cpp (the database and its upkeep),
// searching.cpp, selecting.cpp, online/onlinelist.cpp and online/ranking.cpp.

#include "catalog/db/queries.h"
#include "catalog/entries.h"
#include "catalog/online/dcaccess.h"
#include "catalog/online/renderservice.h"
#include "catalog/progress.h"

#include <QPointer>
#include <QWidget>

class qdProgressDialog;

class CQX_Lib
{
public:
    CQX_Lib(const QString &productCode, const QString &databasePath, QWidget *owner, const QString &productKey);

    QPointer<QWidget> ownerWindow;
    QString MakerFilter;
    QStringList MakerList, savedListFiles;
    RenderService renderService;

    bool DB_Init();
    void DisconnectDB() { m_connection.reset(); }
    bool CompactDatabase();
    bool AddParts(const QStringList &files);
    bool UpdateDB(const QString &folder, SearchKind kind, int position);
    enum class Showing { Nothing, OverOwner, Alone };
    bool UpdateDBAll(Showing showing, bool force);

    void FindDBStart(const QString &keyword);
    int FindDBFind(const QString &folder, SearchKind kind, bool keepOpen, int position);
    void FindDBEnd();

    bool setMaker(const QString &shown);
    int ListUpMaker(const CataloguePlace &place);
    int SelectDB(const CataloguePlace &place, bool popular, const QString &taste);
    int SelectFile(const QString &listFile, SearchKind kind, bool popular, const QString &taste);

    PARTNAME entry(int index, CatalogueResultList list) const;
    /// The position in the online list of a position in its view without left twins; -1 none.
    int unfolded(int index) const;
    /// What is not known yet is asked for without waiting; `done` may come at once.
    void describe(int index, const std::function<void()> &done);
    void fetchThumbnails(const HttpProgress &goOn);
    QStringList attributes(int index, const HttpProgress &goOn = {});
    QImage thumbnail(int index);
    QString thumbnailFile(int index);
    int FindDC(const QString &keyword, int partsLayer, SearchKind kind);
    bool SaveFileDC(const QString &listFile);
    int LoadFileDC(const QString &listFile);
    int LoadFileDCEx(const QString &listFile, SearchKind kind, bool popular, const QString &taste);

    void CountUp(const QString &file);
    bool UpdatePopularity(Showing showing);
    bool UploadPopularity();

private:
    using Work = std::function<void(CQX_DBConnection &, Progress &)>;
    /// Does the work beside the window's thread. A database that is missing or damaged is made anew and filled first.
    /// False when it failed, which is logged, or was cancelled.
    bool withDatabase(const QString &name, qdProgressDialog &window, const Work &work);
    bool withDatabase(const QString &name, const Work &work);
    void run(const Work &work, Progress &progress);

    Narrowing narrowing(bool popular, const QString &taste) const;
    int SelectChangerStyles(const QString &folder, const QString &taste);
    /// Those of the catalogue's files that exist, with their full folders or those below the library.
    QList<PARTNAME> hitsOf(const QStringList &files) const;
    QList<PARTNAME> selectionOf(const QStringList &files, SearchKind kind) const;
    void tellError(const QString &text) const;
    void tellNothingFound(SearchKind kind) const;
    void sortHits();
    void orderByPopularity(SearchKind kind);

    const QString m_productCode, m_databasePath;
    QString m_library, m_tempFolder;
    std::unique_ptr<CQX_DBConnection> m_connection;
    QList<PARTNAME> m_hits, m_online, m_selection;

    struct Search {
        SearchTerms terms;
        SearchKind kind = SearchKind::Parts;
        bool keepOpen = false;
        bool stopped = true; // cancelled, failed or over: nothing more is done or said
    } m_search;

    qdDCAccess m_dataCentre;
    PARTNAME &details(const PARTNAME &entry);
    void keepThumbnail(PARTNAME &item);
    std::map<QString, PARTNAME> m_details; // what the server told of the last search's items, by id
    std::map<QString, std::vector<std::function<void()>>> m_describing;
    std::unique_ptr<QObject> m_transfers = std::make_unique<QObject>();
    QMap<QString, int> m_uses; // by file name
};
