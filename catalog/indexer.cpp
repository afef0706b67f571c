#include "catalog/indexer.h"

#include "catalog/db/folders.h"
#include "companions/partattributes.h"
#include "formats/filekinds.h"
#include "platform/files.h"

#include <QDir>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace
{
constexpr int DeepestLevel = 20; // links may lead in a circle
constexpr int MakerColumn = 6;

/// The columns from メーカー名 to スタイル: the attribute, the one that stands in when it is empty, the length in
/// bytes.
struct TextColumn {
    QString attribute, otherwise;
    int mostBytes;
};
const TextColumn textColumns[] = {
    {u"メーカー名"_s, {}, 64}, {u"シリーズ"_s, {}, 64},         {u"名称"_s, u"品名"_s, 64}, {u"型番"_s, {}, 64},
    {u"価格"_s, {}, 32},       {u"備考"_s, u"コメント"_s, 196}, {u"色"_s, {}, 64},          {u"特徴"_s, {}, 196},
    {u"材質"_s, {}, 64},       {u"スタイル"_s, {}, 64},
};

bool isCatalogued(const QString &name, SearchKind kind)
{
    return isFileFor(kind == SearchKind::Parts ? InPartsSearch : InTextureSearch, name);
}

QString dateOf(const QString &file)
{
    struct stat found;
    return ::stat(QFile::encodeName(file).constData(), &found) == 0 ? dateText(found.st_mtime) : QString();
}

/// The four columns that name a row; those of folders are never NULL.
QStringList keyColumns(const QString &key)
{
    const qsizetype name = key.lastIndexOf(u'\\') + 1;
    const FolderColumns folder = SplitCatalogueFolder(key.left(name));
    QStringList columns{folder.top, folder.first, folder.rest, key.mid(name)};
    for (QString &column : columns)
        column = column.isNull() ? u""_s : column;
    return columns;
}
} // namespace

bool indexLibrary(const QString &libraryFolder, const QString &databaseFile)
{
    try {
        CQX_DBConnection database(databaseFile);
        Progress unwatched;
        Indexer indexer(database, QDir::cleanPath(libraryFolder), unwatched);
        indexer.compareAll();
        return indexer.write();
    } catch (const DbError &error) {
        qWarning("%s: %s", qPrintable(databaseFile), qPrintable(error.description));
        return false;
    }
}

Indexer::Indexer(CQX_DBConnection &database, const QString &library, Progress &progress)
    : m_database(database), m_library(library), m_progress(progress)
{
}

void Indexer::compareAll()
{
    m_progress.step(20, u"パーツデータ読み込み中…"_s);
    compare(m_library + u"/PARTS"_s, SearchKind::Parts);
    m_progress.step(50, u"テクスチャデータ読み込み中…"_s);
    compare(m_library + u"/TEXTURE"_s, SearchKind::Textures);
    m_progress.step(80, u"データ照合…"_s);
}

void Indexer::compare(const QString &folder, SearchKind kind)
{
    const QString root = findFile(QDir::cleanPath(folder));
    if (root.isEmpty() || QDir(root).isEmpty())
        return;
    const QString below = pathBelow(m_library, root + u'/', kind), key = storedKey(below);
    const Recordset rows = m_database.OpenRecordset(
        u"SELECT フォルダ名 || iif(フォルダ名2 IS '' COLLATE BINARY, '', フォルダ名2 || '\\') || "
        "iif(フォルダ名3 IS '' COLLATE BINARY, '', フォルダ名3 || '\\') || ファイル名, 更新日付 FROM PartsInfo"_s);
    RowDates unseen;
    unseen.reserve(rows.size());
    for (const QStringList &row : rows)
        if (row[0].startsWith(key) && !liesBeside(QStringView(row[0]).mid(key.size())))
            unseen.insert(row[0], row[1]);
    walk(root + u'/', below, kind, unseen);
    m_gone += unseen.keys();
}

void Indexer::walk(const QString &folder, const QString &below, SearchKind kind, RowDates &unseen)
{
    const FolderListing listing = listFolder(folder);
    const QString folderKey = storedKey(below);
    m_progress.setDetail(below);
    for (const QString &name : listing.files) {
        if (m_progress.cancelled)
            return;
        if (!isCatalogued(name, kind))
            continue;
        const QString date = dateOf(folder + name);
        if (!IsSameMinute(date, unseen.take(folderKey + storedKey(name))))
            read(folder + name, below + name, date, kind);
    }
    for (const QString &name : listing.folders)
        if (!m_progress.cancelled && name.toUpper() != "EXPIRED"_L1 && below.count(u'/') < DeepestLevel)
            walk(folder + name + u'/', below + name + u'/', kind, unseen);
}

bool Indexer::add(const QString &file, SearchKind kind)
{
    return read(file, pathBelow(m_library, file, kind), dateOf(file), kind);
}

bool Indexer::read(const QString &file, const QString &below, const QString &date, SearchKind kind)
{
    PartAttributes attributes;
    if (!(kind == SearchKind::Parts ? ReadPartAttributes : ReadPictureAttributes)(file, attributes))
        return false;
    QStringList values = keyColumns(storedKey(below));
    values += columnText(values.last(), 1024);
    values += columnText(GetCategoryName(below.section(u'/', 0, -2)), 64);
    for (const TextColumn &column : textColumns)
        values += columnText(attributes.value(column.attribute, attributes.value(column.otherwise)), column.mostBytes);
    values += date;
    m_fresh.append({below, values, attributes.value(u"メーカー名"_s)});
    return true;
}

bool Indexer::write()
{
    if (m_progress.cancelled || (m_fresh.isEmpty() && m_gone.isEmpty()))
        return !m_progress.cancelled;
    m_progress.step(90, u"データベース更新中…"_s);
    m_database.BeginTransaction();
    try {
        for (const QString &key : std::as_const(m_gone))
            if (!m_progress.cancelled)
                remove(key);
        for (const Row &row : std::as_const(m_fresh))
            if (!m_progress.cancelled)
                insert(row);
        if (!m_progress.cancelled) {
            m_database.CommitTransaction();
            return true;
        }
    } catch (const DbError &) {
        m_database.RollbackTransaction();
        throw;
    }
    m_database.RollbackTransaction();
    return false;
}

void Indexer::remove(const QString &key)
{
    static const QString forget = u"INSERT INTO Words(Words, rowid, %1) VALUES('delete', ?%2)"_s.arg(
        searchedColumns().join(u','), u",?"_s.repeated(searchedColumns().size()));
    static const QString find =
        u"SELECT rowid, %1 FROM PartsInfo WHERE フォルダ名 = ? COLLATE BINARY AND "
        "フォルダ名2 = ? COLLATE BINARY AND フォルダ名3 = ? COLLATE BINARY AND ファイル名 = ?"_s.arg(
            searchedColumns().join(u','));
    for (const QStringList &row : m_database.OpenRecordset(find, keyColumns(key))) {
        m_database.Execute(forget, row);
        m_database.Execute(u"DELETE FROM PartsInfo WHERE rowid = ?"_s, {row[0]});
        m_database.Execute(u"DELETE FROM Paths WHERE id = ?"_s, {row[0]});
    }
}

void Indexer::insert(const Row &row)
{
    static const qsizetype searched = searchedColumns().size();
    static const QString add = u"INSERT INTO PartsInfo VALUES(?,?,?,?%1,?)"_s.arg(u",?"_s.repeated(searched));
    static const QString learn =
        u"INSERT INTO Words(rowid, %1) VALUES(?%2)"_s.arg(searchedColumns().join(u','), u",?"_s.repeated(searched));
    remove(storedKey(row.path)); // also what another program has written since the comparison
    m_database.Execute(add, row.values);
    const QString id = m_database.lastRowId();
    m_database.Execute(learn, QStringList{id} + row.values.mid(4, searched));
    m_database.Execute(u"INSERT OR REPLACE INTO Paths VALUES(?, ?)"_s, {id, row.path});
    if (const QString &maker = row.values[MakerColumn]; !maker.isNull())
        m_database.Execute(u"INSERT OR REPLACE INTO Maker VALUES(?, ?)"_s,
                           {maker, halfWidth(QString(row.maker).remove(u"株式会社"_s)).trimmed()});
}
