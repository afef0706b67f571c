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

/// A manual with its headings at the left and a search field. It stands beside the work: a window of its own, which the
/// work may cover, and which opens again as it was left.
class ManualWindow : public QDialog
{
public:
    explicit ManualWindow(const QString &path)
        : QDialog(nullptr, Qt::Window), m_contents(new QListWidget), m_text(new QTextBrowser)
    {
        setObjectName(QFileInfo(path).baseName());
        m_text->document()->setDocumentMargin(20);
        m_text->setSource(QUrl::fromLocalFile(path), QTextDocument::MarkdownResource);
        setWindowTitle(m_text->document()->firstBlock().text());
        setWindowIcon(MainWindow::instance()->windowIcon());

        m_contents->setAccessibleName(u"目次"_s);
        m_contents->setFixedWidth(210);
        m_contents->setSpacing(2);
        for (QTextBlock block = m_text->document()->begin(); block.isValid(); block = block.next()) {
            QTextBlockFormat format = block.blockFormat();
            if (format.headingLevel() != 2)
                continue;
            format.setTopMargin(22);
            QTextCursor(block).setBlockFormat(format);
            (new QListWidgetItem(block.text(), m_contents))->setData(Qt::UserRole, block.blockNumber());
        }
        connect(m_contents, &QListWidget::currentItemChanged, this,
                [this](const QListWidgetItem *item) { scrollTo(item->data(Qt::UserRole).toInt()); });
        auto *search = new QLineEdit;
        search->setPlaceholderText(u"検索"_s);
        connect(search, &QLineEdit::returnPressed, this, [this, search] {
            if (m_text->find(search->text()))
                return;
            m_text->moveCursor(QTextCursor::Start);
            m_text->find(search->text());
        });

        m_columns = new QBoxLayout(QBoxLayout::LeftToRight, this);
        auto *side = new QVBoxLayout;
        side->addWidget(search);
        side->addWidget(m_contents);
        m_columns->addLayout(side);
        m_columns->addWidget(m_text, 1);

        m_text->setFocus();

        const QRect room = MainWindow::instance()->screen()->availableGeometry();
        const bool besidePlan = path.endsWith(u"firststeps.md"); // which is where its steps are done
        resize(QSize(besidePlan ? 440 : 900, 680).boundedTo(room.size() * 0.9));
        if (besidePlan)
            move(room.right() - width() - 8, room.top() + 40);
        restoreGeometry(QByteArray::fromBase64(storedText("Environment", place()).toLatin1()));
    }
    ~ManualWindow() override { keepPlace(); }

    void done(int result) override
    {
        keepPlace();
        QDialog::done(result);
    }

protected:
    /// A narrow one leaves its room to the text.
    void resizeEvent(QResizeEvent *) override
    {
        const bool wide = width() >= 640;
        m_contents->setVisible(wide);
        m_columns->setDirection(wide ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    }

    void showEvent(QShowEvent *event) override
    {
        if (!event->spontaneous()) // the text has its lines only then
            QTimer::singleShot(0, this, [this] { scrollTo(storedNumber("Environment", line()).value_or(0)); });
    }

private:
    QString place() const { return objectName() + u"Place"_s; }
    QString line() const { return objectName() + u"Line"_s; }

    void scrollTo(int block)
    {
        const QTextDocument &text = *m_text->document();
        const QRectF at = text.documentLayout()->blockBoundingRect(text.findBlockByNumber(block));
        m_text->verticalScrollBar()->setValue(int(at.top()));
    }

    /// The block at the top. The one that lies under the first pixel may end there.
    int firstBlock() const
    {
        const QTextDocument &text = *m_text->document();
        const int top = m_text->verticalScrollBar()->value();
        QTextBlock block = text.begin();
        while (block.next().isValid() && int(text.documentLayout()->blockBoundingRect(block.next()).top()) <= top)
            block = block.next();
        return block.blockNumber();
    }

    void keepPlace()
    {
        if (!isVisible())
            return;
        const SettingsTogether together;
        setSetting("Environment", place(), QString::fromLatin1(saveGeometry().toBase64()));
        setSetting("Environment", line(), firstBlock());
    }

    QBoxLayout *m_columns;
    QListWidget *m_contents;
    QTextBrowser *m_text;
};

/// The open manuals go with the main window, though it does not own them on the screen.
class Manuals : public QObject
{
public:
    using QObject::QObject;
    void show(const QString &path)
    {
        std::unique_ptr<ManualWindow> &manual = m_windows[path];
        if (!manual)
            manual = std::make_unique<ManualWindow>(path);
        manual->setWindowState(manual->windowState() & ~Qt::WindowMinimized);
        manual->show();
        manual->raise();
        manual->activateWindow();
    }

private:
    std::map<QString, std::unique_ptr<ManualWindow>> m_windows;
};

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
    auto *shelf = new Manuals(&window);
    for (int entry = 0; const char *name : manuals) {
        const QString path = dataFolder() + "/help/"_L1 + QLatin1StringView(name);
        actions.on({"HelpHLPMenu", entry}, [shelf, path] { shelf->show(path); });
        actions.show({"HelpHLPMenu", entry++}, QFile::exists(path));
    }
    for (int entry = 0; entry < int(std::size(webPages)); ++entry) {
        actions.on({"OpenWebPageMenu", entry}, [&window, entry] { OpenWebPage(window, entry); });
        actions.enable({"OpenWebPageMenu", entry}, !webPage(webPages[entry]).isEmpty());
    }
    actions.on("VersionInfo", showVersion);
});
} // namespace
