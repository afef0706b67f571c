#pragma once
// The ways from an item to the web. The addresses begin with what files of the installation hold.

#include "proppane/proppane.h"
#include "proppane/record.h"

#include <QStringList>

namespace proppane
{

enum class QueryCode { ShiftJis, EucJp };
/// All but letters, digits and "_" as percent groups; katakana in full width.
QByteArray PercentEncode(const QString &text, QueryCode code);

/// Hands an address to the browser. False, and nothing happens, unless it is one of http or https.
bool openInBrowser(const QString &address);

bool hasProductPage(const QString &folder);
/// The maker's page about a product. 0 opened; after a message -1 without the file "Product", -2 when it cannot be
/// read.
int OpenProductPage(const PartsDetailRecord &product, const QString &folder, const QString &pageGroup,
                    const QString &pageName);

/// Maker, model number and series, without the words that would only narrow a search.
QStringList searchTerms(const PartsDetailRecord &product);
/// As `QXPROPPANE_SearchWeb`.
int SearchWeb(SearchSite site, const QString &path, const QString &folder);

} // namespace proppane
