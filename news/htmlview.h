#pragma once
#include <QTextBrowser>

/// Shows one page and stays on it: links to the web and to mail addresses open outside, all others do nothing.
class qdHtmlView : public QTextBrowser
{
public:
    explicit qdHtmlView(QWidget *parent);
    /// Style sheet and pictures come from `folder`. The place scrolled to is kept.
    void showPage(const QByteArray &page, const QString &folder);

private:
    static void OnBeforeNavigate2(const QUrl &url);
};
