#include "news/feed.h"

#include <QHash>
#include <QRegularExpression>
#include <QTimeZone>
#include <QXmlStreamReader>
#include <optional>

using namespace Qt::StringLiterals;

namespace
{
constexpr int LongestText = 1023;

QDateTime moment(int year, int month, int day, const QRegularExpressionMatch &match)
{
    const QDate date(year, month, day);
    const QTime time(match.captured(u"h").toInt(), match.captured(u"m").toInt(), match.captured(u"s").toInt());
    return date.isValid() && time.isValid() && year >= 100 && year <= 9999 ? QDateTime(date, time, QTimeZone::utc())
                                                                           : QDateTime();
}

/// What a channel or an item says of itself, by the names of its attribute and of the elements in it.
using Texts = QHash<QString, QString>;

const QString About = u"rdf:about"_s;

QString withParameter(QString link, const QString &parameter)
{
    const qsizetype hash = link.indexOf(u'#');
    const QString fragment = hash < 0 ? QString() : link.mid(hash);
    link.chop(fragment.size());
    if (const qsizetype old = link.indexOf("?pg="_L1, 1); old > 0)
        link.truncate(old);
    return link + (link.indexOf(u'?', 1) > 0 ? u'&' : u'?') + parameter + fragment;
}

NewsItem itemOf(const Texts &texts, const QString &linkParameter)
{
    NewsItem item;
    item.about = texts[About];
    item.title = texts[u"title"_s];
    item.description = texts[u"description"_s];
    item.link = withParameter(texts[u"link"_s], linkParameter);
    if (const QString date = texts[u"dc:date"_s]; !date.isEmpty())
        item.SetDcDate(date);
    else
        item.SetPubDate(texts[u"pubDate"_s]);
    return item;
}

/// Items in it go into the list, if there is one.
Texts textsOf(QXmlStreamReader &xml, QList<Texts> *items = nullptr)
{
    Texts texts{{About, xml.attributes().value(About).toString()}};
    while (xml.readNextStartElement())
        if (const QString name = xml.qualifiedName().toString(); items && name == u"item")
            items->append(textsOf(xml));
        else if (const QString text = xml.readElementText(xml.SkipChildElements); !texts.contains(name))
            texts.insert(name, text.trimmed().left(LongestText));
    return texts;
}

void read(NewsFeed &feed, const QByteArray &bytes, const QString &linkParameter)
{
    QXmlStreamReader xml(bytes);
    xml.setNamespaceProcessing(false); // many feeds forget to declare theirs
    std::optional<Texts> channel;
    QList<Texts> items;
    while (!xml.atEnd()) {
        xml.readNext();
        if (xml.isDTD() && xml.text().contains(u'['))
            return; // what it declares could grow without end, or name other files
        if (xml.isStartElement() && xml.qualifiedName() == u"channel" && !channel)
            channel = textsOf(xml, &items);
        else if (xml.isStartElement() && xml.qualifiedName() == u"item")
            items.append(textsOf(xml));
    }
    if (xml.hasError() || !channel)
        return;
    feed.link = channel->value(About).isEmpty() ? channel->value(u"link"_s) : channel->value(About);
    feed.title = channel->value(u"title"_s);
    feed.description = channel->value(u"description"_s);
    feed.rights = channel->value(u"dc:rights"_s);
    for (const Texts &item : std::as_const(items))
        feed.items += itemOf(item, linkParameter);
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
    read(*this, document, linkParameter);
    return int(items.size());
}
