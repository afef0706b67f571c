#include "news/htmlview.h"

#include "news/newspage.h"
#include "platform/http.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

qdHtmlView::qdHtmlView(QWidget *parent) : QTextBrowser(parent)
{
    setObjectName(u"info"_s);
    setFrameShape(NoFrame);
    setContextMenuPolicy(Qt::PreventContextMenu);
    setOpenLinks(false);
    document()->setDocumentMargin(10);
    connect(this, &QTextBrowser::anchorClicked, this, &OnBeforeNavigate2);
}

void qdHtmlView::showPage(const QByteArray &page, const QString &folder)
{
    const int place = verticalScrollBar()->value();
    setSearchPaths({folder});
    setHtml(pageText(page).replace(R"(</a><span class="MText">)"_L1, R"(</a> <span class="MText">)"_L1));
    verticalScrollBar()->setValue(place);
}

void qdHtmlView::OnBeforeNavigate2(const QUrl &url)
{
    if (isWebAddress(url) || url.scheme() == "mailto"_L1)
        QDesktopServices::openUrl(url);
}
