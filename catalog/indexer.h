#pragma once
// Brings the catalogue's rows into line with the files. All of it works without windows and on any thread.

#include "catalog/db/catalogdb.h"
#include "catalog/keys.h"
#include "catalog/progress.h"

/// Indexes the parts and textures of a library; the database file is made when it is missing. For installers.
bool indexLibrary(const QString &libraryFolder, const QString &databaseFile);

/// Compares folders with their rows first, and then writes all differences in one transaction. Throws `DbError`.
class Indexer
{
public:
    Indexer(CQX_DBConnection &database, const QString &library, Progress &progress);

    /// Notes the files below the folder that are new or of another minute, and the rows whose files are gone.
    /// A folder that is missing or empty changes nothing: its disk may only be absent.
    void compare(const QString &folder, SearchKind kind);
    /// Both trees of the library.
    void compareAll();
    /// Notes one file, whatever its time; false when its texts cannot be read.
    bool add(const QString &file, SearchKind kind);
    /// False, and nothing has changed, when the work was cancelled.
    bool write();

private:
    struct Row {
        QString path;       // below the library, as the disk spells it
        QStringList values; // of `PartsInfo`
        QString maker;      // as the file spells it
    };
    using RowDates = QHash<QString, QString>; // by the key of the file

    void walk(const QString &folder, const QString &below, SearchKind kind, RowDates &unseen);
    bool read(const QString &file, const QString &below, const QString &date, SearchKind kind);
    void remove(const QString &key);
    void insert(const Row &row);

    CQX_DBConnection &m_database;
    const QString m_library;
    Progress &m_progress;
    QList<Row> m_fresh;
    QStringList m_gone;
};
