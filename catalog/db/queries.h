#pragma once
// The questions that the catalogue's tables answer. Files come as paths below the library ("/PARTS/Kagu/a.q3d"),
// whether they still exist or not. All throw `DbError`.

#include "catalog/db/catalogdb.h"
#include "catalog/db/folders.h"
#include "catalog/db/searchterm.h"

#include <QMap>

/// The words of a keyword.
using SearchTerms = QList<SearchTerm>;
SearchTerms searchTermsOf(const QString &keyword);

/// How far a file's name is from what was asked for: 0 called so, more when it only ends so, begins so, holds it or has
/// texts that tell of it, and most when it holds it by chance.
int distanceOf(const QString &name, const SearchTerms &terms);

/// The files below the folder whose name or texts tell of every term, by name. Symbols are found only in their own
/// folder.
QStringList findFiles(CQX_DBConnection &database, const SearchTerms &terms, const QString &folderKey);

/// As the maker of a `Narrowing`: items without one.
inline const QString NoMaker = QStringLiteral("NULL");

struct Narrowing {
    bool popular = false; // the most used first
    bool byTaste = false;
    QStringList styles = {}; // of the taste; none when it is unknown
    QString maker = {};      // as the rows have it

    bool filters() const { return byTaste || !maker.isEmpty(); }
};

/// The files of a place; those of the neutral style suit every taste.
QStringList selectFiles(CQX_DBConnection &database, const QString &library, const CataloguePlace &place,
                        const Narrowing &narrowing);
/// Those of the files that have a row which passes, in their order or the most used first.
QStringList narrowFiles(CQX_DBConnection &database, const QStringList &files, SearchKind kind,
                        const Narrowing &narrowing);

/// The names to show of the makers at a place, in order.
QStringList makersOf(CQX_DBConnection &database, const QString &library, const CataloguePlace &place);
/// The rows' name of a maker that is shown so; the name itself when there is none.
QString makerShownAs(CQX_DBConnection &database, const QString &shown);

/// Counts of uses by file name in upper case; a count may be null.
using UseCounts = QMap<QString, QString>;
void replacePopularity(CQX_DBConnection &database, const UseCounts &counts);
/// File names, the most used first.
QStringList popularNames(CQX_DBConnection &database);
