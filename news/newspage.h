#pragma once
// The page that lists the items of all feeds.

#include "news/feed.h"

/// XHTML in Shift_JIS, or in ASCII when `english`; newest first, while undated items keep their places.
/// Empty when there is no item.
QByteArray newsPage(const QList<NewsFeed> &feeds, bool english);

/// The text of a page in UTF-8 or Shift_JIS.
QString pageText(const QByteArray &page);
