#pragma once
// News feeds in RSS 1.0 and RSS 2.0.

#include <QDateTime>
#include <QList>

struct NewsItem {
    QString about, title, description, link, dateText;
    QDateTime date; // as written, whatever its zone; not valid: undated

    /// "2011-04-01T09:30:00+09:00"
    bool SetDcDate(const QString &text);
    /// "Fri, 01 Apr 2011 09:30:00 GMT"
    bool SetPubDate(const QString &text);
};

struct NewsFeed {
    QString address; // the line of the news list
    QString link, title, description, rights;
    QList<NewsItem> items;

    /// Takes the place of the items so far and gives their number: 0 for all that is no well-formed feed. Nothing
    /// outside the document is ever read. Each link gets `linkParameter` ("pg=…") into its query.
    int Parse(const QByteArray &document, const QString &linkParameter);
};
