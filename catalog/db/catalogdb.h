#pragma once
// The catalogue's SQLite file. Values are always bound; a null text is NULL. docs/catalogue.md shows the tables.

#include <QHash>
#include <QStringList>
#include <functional>
#include <span>

struct sqlite3;
struct sqlite3_stmt;

/// Thrown by everything that reads or writes.
struct DbError {
    int number; // SQLite's
    QString source, description;

    bool isDamage() const;
};

using Recordset = QList<QStringList>;

/// Used by one thread at a time. Closing takes back an open transaction.
class CQX_DBConnection
{
public:
    /// A missing or empty file gets the empty tables.
    explicit CQX_DBConnection(const QString &path);
    ~CQX_DBConnection();
    CQX_DBConnection(const CQX_DBConnection &) = delete;
    CQX_DBConnection &operator=(const CQX_DBConnection &) = delete;

    Recordset OpenRecordset(const QString &sql, const QStringList &values = {});
    void Execute(const QString &sql, const QStringList &values = {}) { OpenRecordset(sql, values); }
    QString lastRowId() const;
    /// What `Passes(column, …)` asks in a statement, with the texts in UTF-8.
    std::function<bool(std::span<const QByteArrayView>)> rowTest;

    /// Waits some seconds for another program that writes.
    void BeginTransaction();
    void CommitTransaction() { Execute(QStringLiteral("COMMIT")); }
    void RollbackTransaction();

    /// Packs the file in its place; after a failure it is as it was.
    void Compact();

    /// Deletes a file that is beyond use.
    static void discard(const QString &path);

private:
    void prepareTables();
    void renewSearchForm();
    void check(int result, const QString &source) const;
    void close();

    sqlite3 *m_database = nullptr;
    QHash<QString, sqlite3_stmt *> m_statements;
};

/// The columns of `PartsInfo` in which words are looked for, in the table's order.
const QStringList &searchedColumns();
/// The query of the table `Words` for the rows that may hold the text, which is in search form.
QString wordsQuery(const QString &text);
