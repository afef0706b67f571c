// Reads any bytes as a feed, and as both kinds of date. See `run`.

#include "news/feed.h"

extern "C" int LLVMFuzzerTestOneInput(const char *data, size_t size)
{
    const QByteArray bytes(data, qsizetype(size));
    NewsFeed feed;
    if (feed.Parse(bytes, QStringLiteral("pg=1")) != feed.items.size())
        std::abort();
    NewsItem item;
    item.SetDcDate(QString::fromUtf8(bytes));
    item.SetPubDate(QString::fromUtf8(bytes));
    return 0;
}
