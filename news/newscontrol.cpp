#include "news/newscontrol.h"

#include "controls/pictures.h"
#include "news/htmlview.h"
#include "news/newspage.h"
#include "platform/codepage.h"
#include "platform/filecontent.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/productkey.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

QString keyOf(const QString &product, const QString &name) { return storedKey(SuiteRegKey + product + u'\\' + name); }

/// An office's common data may bring news of their own.
QString newsFolder(Branch branch, const QString &product)
{
    const QString common = storedText(keyOf(product, u"Directories"_s), "CommonDataDir", branch);
    const QString own = common.isEmpty() ? QString() : findFile(common + u"/news"_s);
    return own.isEmpty() ? dataFolder() + u"/news"_s : own;
}

/// The news folder is common to all users and seldom open to them.
void keepPage(const QByteArray &page)
{
    const QString folder = userDataFolder() + u"/news"_s;
    if (QDir().mkpath(folder))
        replaceFile(folder + u"/info.html"_s, page);
}
} // namespace

CQxRSSOcxCtrl::CQxRSSOcxCtrl(QWidget *parent) : QWidget(parent), m_view(new qdHtmlView(this))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
    m_view->hide();
}

CQxRSSOcxCtrl::~CQxRSSOcxCtrl() = default;

void CQxRSSOcxCtrl::SetRegName(const QString &name)
{
    m_regName = name;
    FetchNews();
}

void CQxRSSOcxCtrl::LoadNewsList()
{
    m_feeds.emplace();
    for (const QString &line : fromStoredText(contentOf(findFile(m_newsFolder + u"/newslist.dat"_s))).split(u'\n'))
        if (!line.trimmed().isEmpty())
            m_feeds->emplaceBack().address = line.trimmed();
}

ConnectionSettings CQxRSSOcxCtrl::connection() const
{
    switch (ProxyMode) {
    case UpdaterKey:
        return ConnectionSettings::Load(Branch::Machine, keyOf(m_regName, u"Updater"_s));
    case RssProxyKey:
        return ConnectionSettings::Load(KeyName, keyOf(m_regName, u"RssProxy"_s));
    case NamedKey:
        return ConnectionSettings::Load(KeyNameProxy, storedKey(RegNameProxy));
    case OwnProperties:
        return {ConnectionSettings::NamedProxy, {ProxyServer, ProxyPort, ProxyUser, ProxyPassword}};
    default:
        return ConnectionSettings::Load(Branch::Machine, keyOf(m_regName, u"RssProxy"_s));
    }
}

void CQxRSSOcxCtrl::FetchNews()
{
    m_downloads.clear();
    m_newsFolder = newsFolder(KeyName, m_regName);
    if (!m_feeds)
        LoadNewsList();
    m_awaited = int(m_feeds->size());
    const ConnectionSettings settings = connection();
    const QString parameter = u"pg="_s + QString(m_regName).replace(u' ', "%20"_L1);
    for (NewsFeed &feed : *m_feeds) {
        feed.items.clear();
        const auto take = [this, &feed, parameter](const QByteArray &document) {
            feed.Parse(document, parameter);
            --m_awaited;
            showNews();
        };
        m_downloads.push_back(std::make_unique<FeedHttpClient>(feed.address, m_regName, settings, take));
    }
    if (m_feeds->isEmpty())
        showNews();
}

void CQxRSSOcxCtrl::showNews()
{
    QByteArray page = newsPage(*m_feeds, Lang == 1);
    if (!page.isEmpty())
        keepPage(page);
    else if (m_awaited > 0)
        return;
    else
        page = contentOf(findFile(m_newsFolder + u"/noinfo.html"_s));
    m_view->showPage(page, m_newsFolder);
    m_view->show();
    if (m_awaited == 0) // later, so that whoever listens may fetch again or delete the panel
        QMetaObject::invokeMethod(this, &CQxRSSOcxCtrl::fetched, Qt::QueuedConnection);
}

void CQxRSSOcxCtrl::paintEvent(QPaintEvent *)
{
    if (!m_view->isHidden())
        return;
    QPainter painter(this);
    painter.fillRect(rect(), palette().base());
    painter.drawText(rect().adjusted(10, 10, 0, 0), Lang == 1 ? u"Reading RSS …"_s : u"お知らせを読み込み中…"_s);
}

void CQxRSSOcxCtrl::AboutBox()
{
    QMessageBox box(QMessageBox::NoIcon, u"About QxRSSOcx Control"_s, u"QxRSSOcx Control, Version 1.0"_s,
                    QMessageBox::Ok, this);
    box.setIconPixmap(Pictures::icon(u"program"_s).pixmap(32));
    box.exec();
}
