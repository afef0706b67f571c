#include "main/foundation/productpage.h"

#include "platform/codepage.h"
#include "platform/folders.h"
#include "proppane/texts.h"

#include <QDesktopServices>
#include <QFile>
#include <QRegularExpression>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace
{
/// The first field of the installed file "Product".
QUrl baseAddress()
{
    QFile file(dataFolder() + u"/Product"_s);
    if (!file.open(QFile::ReadOnly))
        return {};
    static const QRegularExpression field(u"^\\s*(?:\"([^\"]*)\"|([^,\r\n]*))"_s);
    const QRegularExpressionMatch match = field.match(fromStoredText(file.readLine()));
    const QUrl address((match.captured(1) + match.captured(2)).trimmed());
    return address.scheme() == "http"_L1 || address.scheme() == "https"_L1 ? address : QUrl();
}
} // namespace

QByteArray queryText(const QString &text)
{
    return toEucJp(proppane::widenKatakana(text)).toPercentEncoding("@", "-._~");
}

bool hasProductPage()
{
    static const bool has = !baseAddress().isEmpty();
    return has;
}

bool openProductPage(const ProductQuery &product)
{
    QUrl address = baseAddress();
    if (address.isEmpty())
        return false;
    const auto text = [](const QString &value) { return queryText(value.trimmed()); };
    address.setQuery(QString::fromLatin1("maker=" + text(product.maker) + "&number=" + text(product.number) +
                                         "&series=" + text(product.series) + "&name=" + text(product.name) +
                                         "&pg=3dkvve4_3d&pn=" + queryText(product.file)));
    return QDesktopServices::openUrl(address);
}
