#include "news/newspage.h"

#include "platform/codepage.h"

using namespace Qt::StringLiterals;

namespace
{
struct Entry {
    const NewsFeed *feed;
    const NewsItem *item;
};

std::vector<Entry> newestFirst(const QList<NewsFeed> &feeds)
{
    std::vector<Entry> entries;
    for (const NewsFeed &feed : feeds)
        for (const NewsItem &item : feed.items)
            entries.push_back({&feed, &item});
    const auto isDated = [](const Entry &entry) { return entry.item->date.isValid(); };
    for (auto run = entries.begin(); run != entries.end();) {
        const auto end = std::find_if_not(run, entries.end(), isDated);
        std::stable_sort(run, end, [](const Entry &a, const Entry &b) { return a.item->date > b.item->date; });
        run = std::find_if(end, entries.end(), isDated);
    }
    return entries;
}

QString line(const Entry &entry, bool english)
{
    const QString day = entry.item->date.toString(english ? u"M/d " : u"M月d日 "); // empty when undated
    return uR"(<a class="infoblock" href="%1">%2</a><span class="MText">(%3%4)</span><br/>)"_s.arg(
               entry.item->link.toHtmlEscaped(), entry.item->title.toHtmlEscaped(), day,
               entry.feed->title.toHtmlEscaped()) +
           u'\n';
}

/// Characters that the encoding lacks are written by their numbers.
QByteArray encoded(const QString &text, bool ascii)
{
    QByteArray bytes;
    for (const char32_t code : text.toUcs4()) {
        if (code < 0x80) {
            bytes += char(code);
            continue;
        }
        bool complete = false;
        const QByteArray japanese = ascii ? QByteArray() : toCp932(QString::fromUcs4(&code, 1), &complete);
        bytes += complete ? japanese : "&#" + QByteArray::number(uint(code)) + ';';
    }
    return bytes;
}
} // namespace

QByteArray newsPage(const QList<NewsFeed> &feeds, bool english)
{
    const std::vector<Entry> entries = newestFirst(feeds);
    if (entries.empty())
        return {};
    QString page = uR"(<?xml version="1.0" encoding="%1"?>)"
                   R"(<!DOCTYPE html   PUBLIC "-//W3C//DTD XHTML 1.1//EN"   )"
                   R"("http://www.w3.org/TR/xhtml11/DTD/xhtml11.dtd">)"
                   R"(<html xmlns="http://www.w3.org/1999/xhtml" xml:lang="%2"><head>)"
                   R"(<meta http-equiv="Content-Type" content="text/html; charset=%1"/>)"
                   R"(<link href="Products.css" rel="stylesheet" type="text/css"/><title>info</title></head>)"
                   "<body><p>\n"_s.arg(english ? u"us-ascii"_s : u"shift_jis"_s, english ? u"en"_s : u"ja"_s);
    for (const Entry &entry : entries)
        page += line(entry, english);
    return encoded(page + u"</p></body></html>"_s, english);
}

QString pageText(const QByteArray &page)
{
    const QByteArray head = page.left(page.indexOf("<body")).toLower();
    return head.contains("shift_jis") ? fromCp932(page) : QString::fromUtf8(page);
}
