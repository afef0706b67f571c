#include "news/feed.h"

#include <QRegularExpression>
#include <mutex>
#include <xercesc/dom/DOM.hpp>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/parsers/XercesDOMParser.hpp>
#include <xercesc/sax/HandlerBase.hpp>

using namespace Qt::StringLiterals;
using namespace xercesc;

namespace
{
constexpr int LongestText = 1023;

QDateTime moment(int year, int month, int day, const QRegularExpressionMatch &match)
{
    const QDate date(year, month, day);
    const QTime time(match.captured(u"h").toInt(), match.captured(u"m").toInt(), match.captured(u"s").toInt());
    return date.isValid() && time.isValid() && year >= 100 && year <= 9999 ? QDateTime(date, time, Qt::UTC)
                                                                           : QDateTime();
}

QString textOf(const DOMElement &parent, const XMLCh *name)
{
    const DOMNode *element = parent.getElementsByTagName(name)->item(0);
    QString text;
    for (const DOMNode *node = element ? element->getFirstChild() : nullptr; node; node = node->getNextSibling())
        if (node->getNodeType() == DOMNode::TEXT_NODE || node->getNodeType() == DOMNode::CDATA_SECTION_NODE)
            text += QStringView(node->getNodeValue());
    return text.trimmed().left(LongestText);
}

QString aboutOf(const DOMElement &element) { return QString::fromUtf16(element.getAttribute(u"rdf:about")); }

QString withParameter(QString link, const QString &parameter)
{
    const qsizetype hash = link.indexOf(u'#');
    const QString fragment = hash < 0 ? QString() : link.mid(hash);
    link.chop(fragment.size());
    if (const qsizetype old = link.indexOf("?pg="_L1, 1); old > 0)
        link.truncate(old);
    return link + (link.indexOf(u'?', 1) > 0 ? u'&' : u'?') + parameter + fragment;
}

NewsItem itemOf(const DOMElement &element, const QString &linkParameter)
{
    NewsItem item;
    item.about = aboutOf(element);
    item.title = textOf(element, u"title");
    item.description = textOf(element, u"description");
    item.link = withParameter(textOf(element, u"link"), linkParameter);
    if (const QString date = textOf(element, u"dc:date"); !date.isEmpty())
        item.SetDcDate(date);
    else
        item.SetPubDate(textOf(element, u"pubDate"));
    return item;
}

void read(NewsFeed &feed, const QByteArray &bytes, const QString &linkParameter)
{
    static std::once_flag started;
    std::call_once(started, [] { XMLPlatformUtils::Initialize(); });

    HandlerBase throwsAtFatalErrors;
    XercesDOMParser parser;
    parser.setErrorHandler(&throwsAtFatalErrors);
    parser.setLoadExternalDTD(false);
    parser.setDisableDefaultEntityResolution(true);
    parser.useScanner(XMLUni::fgWFXMLScanner); // passes over document types, so a feed can declare no entities
    parser.parse(MemBufInputSource(reinterpret_cast<const XMLByte *>(bytes.constData()), bytes.size(), "feed"));

    const DOMDocument *document = parser.getDocument();
    const auto *channel = static_cast<const DOMElement *>(document->getElementsByTagName(u"channel")->item(0));
    if (!channel)
        return;
    feed.link = aboutOf(*channel).isEmpty() ? textOf(*channel, u"link") : aboutOf(*channel);
    feed.title = textOf(*channel, u"title");
    feed.description = textOf(*channel, u"description");
    feed.rights = textOf(*channel, u"dc:rights");
    const DOMNodeList *items = document->getElementsByTagName(u"item");
    for (XMLSize_t i = 0; const DOMNode *item = items->item(i); ++i)
        feed.items += itemOf(*static_cast<const DOMElement *>(item), linkParameter);
}
} // namespace

bool NewsItem::SetDcDate(const QString &text)
{
    static const QRegularExpression form(uR"(^\s*(\d+)-(\d+)-(\d+)T(?<h>\d+):(?<m>\d+):(?<s>\d+))"_s);
    const QRegularExpressionMatch match = form.match(text);
    dateText = text;
    date = moment(match.captured(1).toInt(), match.captured(2).toInt(), match.captured(3).toInt(), match);
    return date.isValid();
}

bool NewsItem::SetPubDate(const QString &text)
{
    static const QRegularExpression form(uR"(^[^,]*, *(\d+) +(\S{3})\S* +(\d+) +(?<h>\d+):(?<m>\d+)(?::(?<s>\d+))?)"_s);
    static const QStringList months = u"Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec"_s.split(u' ');
    const QRegularExpressionMatch match = form.match(text);
    const int month = std::max(1, int(months.indexOf(match.captured(2))) + 1);
    dateText = text;
    date = moment(match.captured(3).toInt(), month, match.captured(1).toInt(), match);
    return date.isValid();
}

int NewsFeed::Parse(const QByteArray &document, const QString &linkParameter)
{
    items.clear();
    try {
        read(*this, document, linkParameter);
    } catch (...) { // the parser's exceptions have no common base, and all mean the same here
        items.clear();
    }
    return int(items.size());
}
