#include "catalog/library.h"

#include "catalog/indexer.h"
#include "catalog/settings.h"
#include "catalog/windows/progressdialog.h"
#include "formats/filekinds.h"
#include "platform/files.h"
#include "platform/library.h"
#include "platform/system.h"

#include <QDir>
#include <QMessageBox>

using namespace Qt::StringLiterals;
using namespace catalogue;

namespace
{
/// The file may not exist yet, and its folder may be spelt otherwise.
QString onDisk(const QString &path)
{
    const QFileInfo info(path);
    const QString file = findFile(path), folder = findFile(info.path());
    return !file.isEmpty() ? file : folder.isEmpty() ? path : folder + u'/' + info.fileName();
}
} // namespace

CQX_Lib::CQX_Lib(const QString &productCode, const QString &databasePath, QWidget *owner, const QString &productKey)
    : ownerWindow(owner), m_productCode(productCode), m_databasePath(onDisk(databasePath)), m_dataCentre(productCode)
{
    QString tempName = productSetting().TempFolderName;
    if (!productKey.isEmpty()) {
        m_library = QDir::cleanPath(text(productKey + u"\\Directories"_s, u"CommonDataDir"_s));
        tempName = text(productKey + u"\\Directories"_s, u"TempDirName"_s);
    }
    if (m_library.isEmpty())
        m_library = libraryFolder();
    m_tempFolder = Qmi_GetTempFolder() + u'/' + (tempName.isEmpty() ? u"~QXAppTemp"_s : tempName);
}

void CQX_Lib::run(const Work &work, Progress &progress)
{
    if (!m_connection) {
        const bool isNew = QFileInfo(m_databasePath).size() == 0;
        QDir().mkpath(QFileInfo(m_databasePath).path());
        m_connection = std::make_unique<CQX_DBConnection>(m_databasePath);
        if (isNew) {
            Indexer indexer(*m_connection, m_library, progress);
            indexer.compareAll();
            indexer.write();
        }
    }
    if (!progress.cancelled)
        work(*m_connection, progress);
}

bool CQX_Lib::withDatabase(const QString &name, qdProgressDialog &window, const Work &work)
{
    WriteLog(u"CQX_Lib::"_s + name);
    for (const bool mayReplace : {true, false}) {
        try {
            window.run([&] { run(work, window.progress); });
            return !window.progress.cancelled;
        } catch (const DbError &error) {
            DisconnectDB();
            WriteLog(m_databasePath);
            WriteLog(u"[0]ErrorCode[%1] Source[%2]Description[%3]"_s.arg(QString::number(error.number), error.source,
                                                                         error.description));
            qWarning("The catalogue failed in %s: %s", qPrintable(name), qPrintable(error.description));
            if (!mayReplace || !error.isDamage())
                break;
            CQX_DBConnection::discard(m_databasePath);
            storeTime(u"DownloadDateTime"_s, {}); // the ranking went with it
        }
    }
    return false;
}

bool CQX_Lib::withDatabase(const QString &name, const Work &work)
{
    qdProgressDialog window(ownerWindow, u"データベース読み込み中…"_s);
    const bool done = withDatabase(name, window, work);
    DisconnectDB();
    return done;
}

bool CQX_Lib::DB_Init()
{
    qdProgressDialog window(ownerWindow, u"データベース読み込み中…"_s);
    if (withDatabase(u"DB_Init"_s, window, [](auto &, auto &) {}))
        return true;
    if (!window.progress.cancelled)
        tellError(u"索引データベースが見つかりませんでした。再インストールしてください。"_s);
    return false;
}

bool CQX_Lib::CompactDatabase()
{
    return withDatabase(u"CompactDatabase"_s, [](CQX_DBConnection &database, auto &) { database.Compact(); });
}

bool CQX_Lib::AddParts(const QStringList &paths)
{
    QStringList files;
    for (const QString &path : paths)
        if (const RxFileKind kind = fileKind(path); kind == FilePart || kind == FileQtb)
            files += findFile(QFileInfo(path).absoluteFilePath());
    qsizetype added = 0;
    const auto add = [&](CQX_DBConnection &database, Progress &progress) {
        Indexer indexer(database, m_library, progress);
        for (qsizetype i = 0; i < files.size() && !progress.cancelled; ++i) {
            progress.step(int(80 * i / files.size()), u"カタログに登録中…"_s);
            progress.setDetail(files[i].section(u'/', -1));
            added += indexer.add(files[i], fileKind(files[i]) == FilePart ? SearchKind::Parts : SearchKind::Textures);
        }
        indexer.write();
    };
    return !files.isEmpty() && withDatabase(u"AddParts "_s + files[0], add) && added == paths.size();
}

bool CQX_Lib::UpdateDB(const QString &folder, SearchKind kind, int position)
{
    qdProgressDialog window(ownerWindow, u"インデックス更新中…"_s, std::max(position, 0));
    const bool done =
        withDatabase(u"UpdateDB "_s + folder, window, [&](CQX_DBConnection &database, Progress &progress) {
            Indexer indexer(database, m_library, progress);
            indexer.compare(folder, kind);
            indexer.write();
        });
    if (position < 0)
        DisconnectDB();
    return done;
}

bool CQX_Lib::UpdateDBAll(Showing showing, bool force)
{
    constexpr int ThreeDays = 2;
    const QString marker = findFile(m_library + u"/PARTS/_dbupdate.txt"_s);
    if (!force && marker.isEmpty() && IsWithinInterval(u"DBUpdateDateTime"_s, ThreeDays))
        return true;
    const QDateTime begun = QDateTime::currentDateTime();
    qdProgressDialog2 window(showing == Showing::Alone ? nullptr : ownerWindow.get(), u"データベース読み込み中…"_s, 10);
    window.setSilent(showing == Showing::Nothing);
    const bool done = withDatabase(u"UpdateDBAll"_s, window, [&](CQX_DBConnection &database, Progress &progress) {
        Indexer indexer(database, m_library, progress);
        indexer.compareAll();
        indexer.write();
    });
    DisconnectDB();
    window.hide();
    if (done) {
        storeTime(u"DBUpdateDateTime"_s, begun);
        if (!marker.isEmpty())
            QFile::remove(marker);
    } else if (!window.progress.cancelled && showing != Showing::Nothing) {
        tellError(u"データベース情報の取得に失敗しました。"_s);
    }
    return done;
}

QList<PARTNAME> CQX_Lib::hitsOf(const QStringList &files) const
{
    QList<PARTNAME> entries;
    for (const QString &found : existingFiles(m_library, files)) {
        const qsizetype name = found.lastIndexOf(u'/') + 1;
        entries.append({{}, found.mid(name), found.left(name)});
    }
    return entries;
}

QList<PARTNAME> CQX_Lib::selectionOf(const QStringList &files, SearchKind kind) const
{
    QList<PARTNAME> entries = hitsOf(files);
    for (PARTNAME &entry : entries) {
        entry.ItemId = u"0"_s;
        entry.Folder = pathBelow(m_library, entry.Folder, kind);
    }
    return entries;
}

PARTNAME CQX_Lib::entry(int index, CatalogueResultList which) const
{
    const QList<PARTNAME> &list = which == CatalogueResultList::Hits        ? m_hits
                                  : which == CatalogueResultList::Selection ? m_selection
                                                                            : m_online;
    return list.isEmpty() ? PARTNAME() : list[std::clamp(index, 0, int(list.size()) - 1)];
}

void CQX_Lib::tellError(const QString &text) const { QMessageBox::warning(ownerWindow, u"エラー"_s, text); }

void CQX_Lib::tellNothingFound(SearchKind kind) const
{
    QMessageBox::information(ownerWindow, productSetting().Name,
                             kind == SearchKind::Parts ? u"パーツが見つかりませんでした。"_s
                                                       : u"テクスチャが見つかりませんでした。"_s);
}
