/*
 * Builds web addresses for an item and hands them to the browser. Both ways begin with an address
 * read from a file in the given folder and append percent-encoded text to it. The product page
 * sends the fields of the record under fixed names, while the search reads the record from the
 * item's file and reduces it to a few terms. Failures travel back as the numbers of Result.
 */
#include "proppane/web.h"

#include "formats/filekinds.h"
#include "platform/codepage.h"
#include "platform/files.h"
#include "proppane/texts.h"

#include <QApplication>
#include <QDesktopServices>
#include <QFile>
#include <QMessageBox>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace proppane
{
namespace
{

// The public functions return these numbers as plain int, so they must keep their values.
enum Result { Opened = 0, Refused = -1, Unreadable = -2 };

// Tells a file that is missing or cannot be opened from one that fails while being read. In the
// second case the address has already been overwritten, so callers must look at the result first.
Result readAddress(const QString &path, int longest, QString &address)
{
    QFile file(findFile(path));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly))
        return Refused;
    address = fromStoredText(file.read(longest).constData()).trimmed();
    return file.error() == QFile::NoError ? Opened : Unreadable;
}

QString makerTerm(const QString &maker)
{
    if (maker.contains(u"東陶"))
        return u"TOTO"_s;
    // The longer forms must come first: with "株式会社" alone, "ABC（株式会社DEF）" would leave "ABC（". A
    // form at the start gives what follows it, one further on gives what stands before it.
    for (const QString &form : {u"家具販売株式会社"_s, u"（株式会社"_s, u"株式会社"_s})
        if (const qsizetype at = maker.indexOf(form); at >= 0)
            return at == 0 ? maker.mid(form.size()) : maker.left(at);
    return maker;
}

/// What follows the word for a kitchen; nothing when the series has none.
std::optional<QString> kitchenSeries(const QString &series)
{
    // A series that ends with the word gives an empty string, not nullopt; searchTerms then adds
    // no series instead of falling back to the whole one.
    for (const QString &word : {u"システムキッチン"_s, u"ｼｽﾃﾑｷｯﾁﾝ"_s, u"ｷｯﾁﾝ"_s})
        if (const qsizetype at = series.indexOf(word); at >= 0)
            return series.mid(at + word.size());
    return {};
}

// Gives nothing when the file is neither a readable part nor a readable picture, and SearchWeb
// then refuses.
std::optional<PartsDetailRecord> ReadRecordForSearch(const QString &path)
{
    if (fileKind(path) == FilePart) {
        if (const std::optional<PartDetails> part = readPartDetails(path))
            return part->record;
    } else if (OpenQTB(path)) {
        if (std::optional<PictureAttributes> picture = readPictureDetails(path)) {
            picture->record.Series.clear(); // a material is not searched by it
            return picture->record;
        }
    }
    return {};
}

} // namespace

QByteArray PercentEncode(const QString &text, QueryCode code)
{
    QByteArray encoded;
    // Widening comes first because a letter and its mark have to be one character before each is
    // converted alone: "ｶﾞ" becomes "ガ" and then %83%4B.
    for (const QChar c : widenKatakana(text)) {
        if (c.unicode() < 0x80 && (c.isLetterOrNumber() || c == u'_'))
            encoded += c.toLatin1();
        else if (!c.isSurrogate()) // neither code has these
            encoded += '%' + (code == QueryCode::EucJp ? toEucJp(c) : toCp932(c)).toHex('%').toUpper();
    }
    return encoded;
}

bool openInBrowser(const QString &address)
{
    const QUrl url(address.trimmed());
    // The scheme is checked before openUrl, which would pass other kinds, such as file addresses,
    // to the desktop as well. QUrl has the scheme in lower case already, so "HTTP:" is accepted.
    return (url.scheme() == "http"_L1 || url.scheme() == "https"_L1) && !url.host().isEmpty() &&
           QDesktopServices::openUrl(url);
}

bool hasProductPage(const QString &folder) { return !findFile(folder + u"/Product"_s).isEmpty(); }

int OpenProductPage(const PartsDetailRecord &product, const QString &folder, const QString &pageGroup,
                    const QString &pageName)
{
    QString address;
    if (const Result result = readAddress(folder + u"/Product"_s, 128, address); result != Opened) {
        const QString cause = result == Refused ? u"Not found file(Product)."_s : u"Read error file(Product)."_s;
        QMessageBox::warning(QApplication::activeWindow(), u"詳細ウィンドウ"_s,
                             u"製品情報ページを開くことができません。\n"_s + cause);
        return result;
    }
    // The first name carries the question mark, so it must stay first, and the address from the
    // file has to end before the query. An empty value still sends its name.
    const std::pair<QLatin1StringView, QString> query[] = {
        {"?maker="_L1, product.Maker.trimmed()},
        {"&number="_L1, product.ModelNumber.trimmed()},
        {"&series="_L1, product.Series.trimmed()},
        {"&name="_L1, (product.ProductName.isEmpty() ? product.Name : product.ProductName).trimmed()},
        {"&pg="_L1, pageGroup},
        {"&pn="_L1, pageName},
    };
    for (const auto &[name, value] : query)
        address += name + QString::fromLatin1(PercentEncode(value, QueryCode::EucJp));
    openInBrowser(address);
    return Opened;
}

QStringList searchTerms(const PartsDetailRecord &product)
{
    QStringList terms{product.Maker.isEmpty() ? product.Name : makerTerm(product.Maker)};
    // Under exactly this name the series is searched uncut and the model number is left out.
    if (product.Name == u"ｼｽﾃﾑｷｯﾁﾝ")
        terms << product.Series;
    else
        terms << product.ModelNumber
              << kitchenSeries(product.Series).value_or(product.ModelNumber.isEmpty() ? product.Series : QString());
    for (QString &term : terms)
        term = term.trimmed();
    // Comes after trimming, so that terms of blanks alone go too.
    terms.removeAll(QString());
    return terms;
}

int SearchWeb(SearchSite site, const QString &path, const QString &folder)
{
    static const QMap<SearchSite, QString> files{{SearchSite::Yahoo, u"SearchYahoo"_s},
                                                 {SearchSite::Google, u"SearchGoogle"_s},
                                                 {SearchSite::Rakuten, u"SearchRakuten"_s}};
    // The item is read first, so an unsuitable one is refused before the address file is touched.
    const std::optional<PartsDetailRecord> product = ReadRecordForSearch(path);
    if (!product || !files.contains(site))
        return Refused;
    QString address;
    if (const Result result = readAddress(folder + u'/' + files[site], 2047, address); result != Opened)
        return result;
    const QueryCode code = site == SearchSite::Google ? QueryCode::ShiftJis : QueryCode::EucJp;
    for (const QString &term : searchTerms(*product))
        address += QString::fromLatin1(PercentEncode(term, code) + '+');
    return openInBrowser(address) ? Opened : Refused;
}

} // namespace proppane
