#include "main/commands/manualpanel.h"

#include "controls/picturebutton.h"
#include "controls/sidebutton.h"
#include "main/commands/manuallook.h"
#include "main/commands/manualtext.h"
#include "main/core/panetool.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "platform/folders.h"
#include "platform/usersettings.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QFileInfo>
#include <QGridLayout>
#include <QLineEdit>
#include <QScreen>
#include <QSignalBlocker>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace
{

constexpr const char *key = "Environment";

/// Each manual has its own place.
QString placeName(const QString &path) { return QFileInfo(path).baseName() + u"Line"_s; }

/// Has the width that the reader left, for a window that isn't laid out yet.
class Page : public QWidget
{
public:
    explicit Page(int width) : m_width(width) {}
    QSize sizeHint() const override { return {m_width, 0}; }

private:
    const int m_width;
};

/// Esc closes the manual that is read, once no tool of the panes has a use for the key.
class ManualKeys : public PaneTool
{
public:
    ManualKeys(QWidget &reader, std::function<void()> close) : m_reader(reader), m_close(std::move(close)) {}
    bool escape() override
    {
        const bool reads = m_reader.hasFocus();
        if (reads)
            m_close();
        return reads;
    }

private:
    QWidget &m_reader;
    std::function<void()> m_close;
};

} // namespace

ManualPanel::ManualPanel(MainWindow &window)
    : QDockWidget(&window), m_window(window), m_text(new ManualText), m_contents(new QComboBox)
{
    setObjectName(u"manual"_s);
    setAccessibleName(u"マニュアル"_s);
    setFeatures(DockWidgetClosable);
    setAllowedAreas(Qt::LeftDockWidgetArea);
    setTitleBarWidget(new QWidget); // its own line holds more than a title
    setWidget(makePage());
    widget()->setMinimumWidth(qRound(18 * letterWidth(font())));
    window.addDockWidget(Qt::LeftDockWidgetArea, this);
    hide();

    connect(m_text, &ManualText::opened, this, [this] {
        const QSignalBlocker blocker(m_contents);
        m_contents->clear();
        for (const ManualText::Section &section : m_text->sections())
            m_contents->addItem(section.heading, section.block);
    });
    connect(m_text, &ManualText::scrolled, this, [this] {
        const QSignalBlocker blocker(m_contents);
        int section = m_contents->count() - 1;
        while (section >= 0 && m_contents->itemData(section).toInt() > m_text->topBlock())
            --section;
        m_contents->setCurrentIndex(section);
    });
    addPaneTool(window, PaneTool::Camera, std::make_unique<ManualKeys>(*m_text, [this] { shut(); }));
    connect(&events(), &ProgramEvents::ending, this, &ManualPanel::keepPlace);
    auto *rest = new QTimer(this); // the program may end without a word
    rest->setSingleShot(true);
    rest->setInterval(1000);
    rest->callOnTimeout(this, &ManualPanel::keepPlace);
    connect(m_text, &ManualText::scrolled, rest, qOverload<>(&QTimer::start));

    const QString last = dataFolder() + u"/help/"_s + storedText(key, "HelpPage");
    if (storedNumber(key, "HelpShown") == 1 && QFileInfo(last).isFile())
        open(last);
}

QWidget *ManualPanel::makePage()
{
    m_contents->setAccessibleName(u"目次"_s);
    m_contents->setPlaceholderText(u"目次"_s);
    m_contents->setMinimumContentsLength(4);
    m_contents->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    connect(m_contents, &QComboBox::activated, this,
            [this](int section) { m_text->scrollTo(m_contents->itemData(section).toInt()); });

    auto *search = new QLineEdit;
    search->setAccessibleName(u"検索"_s);
    search->setPlaceholderText(u"検索"_s);
    search->setClearButtonEnabled(true);
    connect(search, &QLineEdit::returnPressed, this, [this, search] { m_text->search(search->text()); });

    auto *close = new PictureButton(u"arrow/close"_s, u"閉じる"_s);
    close->setIconSize({16, 16});
    connect(close, &PictureButton::Click, this, &ManualPanel::shut);

    auto *head = new QHBoxLayout;
    head->setContentsMargins(6, 5, 4, 5);
    head->setSpacing(4);
    head->addWidget(m_contents, 3);
    head->addWidget(search, 2);
    head->addWidget(close);

    auto *page = new Page(storedNumber(key, "HelpWidth").value_or(0));
    auto *grid = new QGridLayout(page);
    grid->setContentsMargins({});
    grid->setSpacing(0);
    grid->addLayout(head, 0, 0);
    grid->addWidget(dividingLine(Qt::Horizontal), 1, 0);
    grid->addWidget(m_text, 2, 0);
    grid->addWidget(dividingLine(Qt::Vertical), 0, 1, 3, 1);
    return page;
}

void ManualPanel::toggle(const QString &path)
{
    if (isVisible() && m_text->path() == path)
        return shut();
    keepPlace();
    open(path);
    m_text->setFocus(); // Esc closes it again, and the keys turn its pages until a pane is clicked
}

void ManualPanel::open(const QString &path)
{
    if (isHidden()) {
        show();
        qApp->installEventFilter(this);
        const int letter = qRound(letterWidth(font()));
        const int comfortable = std::clamp(m_window.width() / 4, 20 * letter, 34 * letter);
        const int width = std::min(storedNumber(key, "HelpWidth").value_or(comfortable), m_window.width() / 2);
        if (m_window.isVisible())
            m_window.resizeDocks({this}, {width}, Qt::Horizontal);
    }
    m_text->open(path, storedNumber(key, placeName(path)).value_or(0));
}

void ManualPanel::shut()
{
    keepPlace();
    hide();
    keepPlace(); // that it is closed
    qApp->removeEventFilter(this);
    m_window.panes().focusPane();
}

bool ManualPanel::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Show && !event->spontaneous())
        if (auto *dialog = qobject_cast<QDialog *>(watched); dialog && dialog->isWindow())
            leaveInSight(*dialog);
    return QDockWidget::eventFilter(watched, event);
}

/// A dialog opens beside the step that explains it, as far as the screen has room there.
void ManualPanel::leaveInSight(QDialog &dialog) const
{
    constexpr int Title = 30;
    const QRect screen = dialog.screen()->availableGeometry();
    QRect place(dialog.pos(), dialog.size());
    if (!dialog.testAttribute(Qt::WA_Moved)) // Qt would put it there
        place.moveCenter(m_window.geometry().center() - QPoint(0, Title / 2));
    const int edge = mapToGlobal(rect().topRight()).x() + 1;
    if (place.left() < edge)
        dialog.move(std::clamp(screen.right() + 1 - place.width(), screen.left(), edge),
                    std::max(place.top(), screen.top()));
}

void ManualPanel::keepPlace() const
{
    const SettingsTogether together;
    setSetting(key, "HelpShown", isHidden() ? 0 : 1);
    if (isHidden())
        return;
    setSetting(key, "HelpPage", QFileInfo(m_text->path()).fileName());
    setSetting(key, "HelpWidth", width());
    setSetting(key, placeName(m_text->path()), m_text->topBlock());
}
