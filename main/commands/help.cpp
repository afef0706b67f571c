// The help menu: the installed manuals, the maker's pages, the about box.

#include "dialogs/kvzdlg.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/uictl.h"
#include "platform/folders.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
constexpr const char *manuals[] = {"manual.md", "firststeps.md", "glossary.md"};
constexpr const char *webPages[] = {"SupportPage", "ProductPage"};

/// A manual with its headings at the left and a search field; it stays open beside the work.
class ManualWindow : public QDialog
{
public:
    ManualWindow(const QString &path, QWidget *parent) : QDialog(parent), m_text(new QTextBrowser)
    {
        setObjectName(path);
        setAttribute(Qt::WA_DeleteOnClose);
        m_text->document()->setDocumentMargin(20);
        m_text->setSource(QUrl::fromLocalFile(path), QTextDocument::MarkdownResource);
        setWindowTitle(m_text->document()->firstBlock().text());

        auto *contents = new QListWidget;
        contents->setAccessibleName(u"目次"_s);
        contents->setFixedWidth(210);
        contents->setSpacing(2);
        for (QTextBlock block = m_text->document()->begin(); block.isValid(); block = block.next()) {
            QTextBlockFormat format = block.blockFormat();
            if (format.headingLevel() != 2)
                continue;
            format.setTopMargin(22);
            QTextCursor(block).setBlockFormat(format);
            (new QListWidgetItem(block.text(), contents))->setData(Qt::UserRole, block.blockNumber());
        }
        connect(contents, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem *item) {
            const QTextBlock heading = m_text->document()->findBlockByNumber(item->data(Qt::UserRole).toInt());
            m_text->verticalScrollBar()->setValue(
                int(m_text->document()->documentLayout()->blockBoundingRect(heading).top()));
        });
        auto *search = new QLineEdit;
        search->setPlaceholderText(u"検索"_s);
        search->setFixedWidth(contents->width());
        connect(search, &QLineEdit::returnPressed, this, [this, search] {
            if (m_text->find(search->text()))
                return;
            m_text->moveCursor(QTextCursor::Start);
            m_text->find(search->text());
        });

        auto *grid = new QGridLayout(this);
        grid->addWidget(search, 0, 0);
        grid->addWidget(contents, 1, 0);
        grid->addWidget(m_text, 0, 1, 2, 1);
        resize(QSize(900, 680).boundedTo(screen()->availableSize() * 0.9));
    }

private:
    QTextBrowser *m_text;
};

void showManual(MainWindow &window, const QString &path)
{
    QDialog *manual = window.findChild<QDialog *>(path);
    if (!manual)
        manual = new ManualWindow(path, &window);
    manual->show();
    manual->raise();
    manual->activateWindow();
}

/// The installation names the pages under the key "WebPages"; empty where it has none.
QUrl webPage(const char *name)
{
    const QUrl address(storedText("WebPages", name, Branch::Machine).trimmed());
    return address.scheme() == "https"_L1 || address.scheme() == "http"_L1 ? address : QUrl();
}

void OpenWebPage(MainWindow &window, int entry)
{
    const QUrl address = webPage(webPages[entry]);
    if (!QDesktopServices::openUrl(address))
        QMessageBox::warning(&window, u"エラー"_s, u"ブラウザーを起動できません。\n"_s + address.toString());
}

void showVersion()
{
    if (QGuiApplication::keyboardModifiers() != (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier)) {
        DomivaAboutDialogEx(u"Embree"_s, DesignerRegKey, u"265"_s, ProductTitle);
        return;
    }
    g_DevMode = !g_DevMode;
    RX_UICTL::UpdateMenus();
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    for (int entry = 0; const char *name : manuals) {
        const QString path = dataFolder() + "/help/"_L1 + QLatin1StringView(name);
        actions.on({"HelpHLPMenu", entry}, [&window, path] { showManual(window, path); });
        actions.show({"HelpHLPMenu", entry++}, QFile::exists(path));
    }
    for (int entry = 0; entry < int(std::size(webPages)); ++entry) {
        actions.on({"OpenWebPageMenu", entry}, [&window, entry] { OpenWebPage(window, entry); });
        actions.enable({"OpenWebPageMenu", entry}, !webPage(webPages[entry]).isEmpty());
    }
    actions.on("VersionInfo", showVersion);
});
} // namespace
