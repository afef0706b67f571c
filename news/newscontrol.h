#pragma once
// The news panel, for the window of any program of the suite:
//
//     auto *news = new CQxRSSOcxCtrl(parent);
//     news->Lang = 1;                                // the other properties first,
//     news->SetRegName(u"3D Domiva Designer VE 4"_s); // since this starts the fetch

#include "news/download.h"
#include "news/feed.h"

#include <QWidget>

class qdHtmlView;

class CQxRSSOcxCtrl : public QWidget
{
    Q_OBJECT
public:
    /// Where the connection settings come from.
    enum ProxySource { UpdaterKey = 0, RssProxyKey = 1, NamedKey = 2, OwnProperties = 3 };

    explicit CQxRSSOcxCtrl(QWidget *parent = nullptr);
    ~CQxRSSOcxCtrl() override;

    int NewsMax = 100;                // only kept: the page lists every item
    Branch KeyName = Branch::Machine; // of "Directories" and "RssProxy"
    int Lang = 0;                     // 1 English, else Japanese
    int ProxyMode = UpdaterKey;
    QString ProxyServer, ProxyUser, ProxyPassword; // for `OwnProperties`
    int ProxyPort = 0;
    Branch KeyNameProxy = Branch::User; // for `NamedKey`
    QString RegNameProxy;               // a whole path

    QString RegName() const { return m_regName; }
    /// The product that is served: its settings count, and its name goes to the servers and into every link.
    void SetRegName(const QString &name);
    /// Asks all feeds at once and shows what has come as it comes. A fetch that still runs is given up.
    void FetchNews();

    void AboutBox();
    QSize sizeHint() const override { return {560, 280}; }

signals:
    /// Every feed has answered or failed.
    void fetched();

protected:
    void paintEvent(QPaintEvent *) override;

private:
    void LoadNewsList();
    ConnectionSettings connection() const;
    void showNews();

    QString m_regName, m_newsFolder;
    std::optional<QList<NewsFeed>> m_feeds; // the list is read once
    std::vector<std::unique_ptr<FeedHttpClient>> m_downloads;
    int m_awaited = 0;
    qdHtmlView *m_view;
};
