/*
 * Builds the frame of the main window, gives the areas their places in it, and decides when a
 * delayed warning appears and when the window may close. The constructor creates the actions
 * first, then the bars and panes that use them, and lets the areas connect last. Closing takes two
 * passes: the close box is refused and only asks through closeAsked, while end() sets m_ended,
 * after which a close event is accepted. A warning rests in m_warning until the window is visible
 * and its box has been dismissed.
 */
#include "main/mainwindow/mainwindow.h"

#include "controls/onscreen.h"
#include "controls/tabstrip.h"
#include "main/core/commandform.h"
#include "main/core/naviinfo.h"
#include "main/foundation/product.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/panearea.h"
#include "main/mainwindow/statusbar.h"
#include "main/mainwindow/toolbars.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"

#include <QCloseEvent>
#include <QGridLayout>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMenuBar>
#include <QMessageBox>
#include <QScreen>
#include <QTimer>

static MainWindow *theWindow = nullptr;

/// White panes would run into the bars around them without a line.
static QWidget *outlined(QWidget *content)
{
    auto *frame = new QWidget(content->parentWidget());
    frame->setAutoFillBackground(true);
    frame->setBackgroundRole(QPalette::Mid);
    auto *layout = new QGridLayout(frame);
    // The Mid colour of the frame shows through these margins as a line of one pixel at the top,
    // right and bottom. The left side gets none.
    layout->setContentsMargins(0, 1, 1, 1);
    layout->addWidget(content);
    content->setBackgroundRole(QPalette::Window);
    return frame;
}

MainWindow *MainWindow::instance() { return theWindow; }

MainWindow::MainWindow()
{
    // Set first, so that instance() already answers while the areas connect below.
    theWindow = this;
    // A full-HD screen at 200 % is lower than that, and one with large text.
    const auto setLeastSize = [this] { setMinimumSize(QSize(800, 576).boundedTo(roomForWindow(*screen()))); };
    setLeastSize();
    connect(screen(), &QScreen::availableGeometryChanged, this, setLeastSize);
    // Otherwise QMainWindow offers its own context menu, in which the toolbar can be switched off.
    setContextMenuPolicy(Qt::PreventContextMenu);
    m_actions = std::make_unique<Actions>(*menuBar(), *this);
    addFrames();
    // These come first, so that the areas find layers and menus up to date when they hear of a change.
    connectNaviInfo(*this);
    connectLayers(*this);
    connectLayouts(*this);
    connectUiState(*this);
    AreaCommands::connectAll(*m_actions, *this);
}

/// What is under way ends when the window disappears, and asks it for its panes then.
MainWindow::~MainWindow()
{
    // Hiding comes while the members still exist, and the pointer is cleared only afterwards, so
    // that whoever reacts can still find the window through instance().
    hide();
    theWindow = nullptr;
}

bool MainWindow::mayClose() const
{
    // A disabled file menu forbids closing, except in ModeDragCreate. A busy link forbids it in
    // either case.
    return !g_LinkBusy && ((*m_actions)["FileMenu"]->isEnabled() || g_MainMode == ModeDragCreate);
}

/// Only what no command and no pane has taken comes here.
void MainWindow::keyPressEvent(QKeyEvent *event)
{
    if (const QString reason = m_actions->whyOff(event->keyCombination()); !reason.isEmpty())
        RX_UICTL::ShowStatusMessage(reason);
    QMainWindow::keyPressEvent(event);
}

void MainWindow::closeEvent(QCloseEvent *event)
{
    event->setAccepted(m_ended);
    if (m_ended)
        return;
    if (!mayClose())
        return RX_UICTL::ShowStatusMessage(QStringLiteral("実行中の操作を完了してから終了してください"));
    emit m_actions->starting(QStringLiteral("QuitMenu"));
    emit closeAsked();
}

void MainWindow::end()
{
    // Set before hide() and ended(), so that whoever reacts to them finds hasEnded() true.
    m_ended = true;
    hide();
    emit ended();
}

void MainWindow::showEvent(QShowEvent *) { showWarningSoon(); }

void MainWindow::paintEvent(QPaintEvent *)
{
    // The exchange returns the former value, so only the first paint gets past it. The timer puts
    // the signal off until this paint event is over.
    if (!std::exchange(m_appeared, true))
        QTimer::singleShot(0, this, &MainWindow::appeared);
}

void MainWindow::DelayDispMessage(const QString &text)
{
    // Later texts are dropped, not queued, until DelayDispMessageClear() has emptied the first
    // one.
    if (!m_warning.isEmpty())
        return;
    m_warning = text;
    showWarningSoon();
}

void MainWindow::showWarningSoon()
{
    // The conditions are tested when the timer fires, not when it is set. Several timers can be
    // pending, from showEvent() and DelayDispMessage(), and the name of the box keeps a second one
    // from opening.
    QTimer::singleShot(0, this, [this] {
        if (!isVisible() || m_warning.isEmpty() || findChild<QMessageBox *>(QStringLiteral("warning")))
            return;
        auto *box = new QMessageBox(QMessageBox::Warning, ProductTitle, m_warning, QMessageBox::Ok, this);
        box->setObjectName(QStringLiteral("warning"));
        box->setAttribute(Qt::WA_DeleteOnClose);
        connect(box, &QDialog::finished, this, &MainWindow::DelayDispMessageClear);
        box->open();
    });
}

//  navigation | its switch | floor tabs | shapes
//             | panes                   |
//  ----------------------------------
//  palette
void MainWindow::addFrames()
{
    m_toolBar = makeToolbar(ToolbarId::Main, *m_actions, this);
    addToolBar(Qt::TopToolBarArea, m_toolBar);
    m_status = new MainStatusBar(this);
    setStatusBar(m_status);

    auto *centre = new QWidget(this);
    setCentralWidget(centre);
    m_grid = new QGridLayout(centre);
    m_grid->setContentsMargins(0, 0, 0, 0);
    m_grid->setSpacing(0);
    m_floorTab = new Tab3DKV3(Tab3DKV3::Look::Floors, centre);
    m_panes = new PaneArea(*m_actions, centre);
    m_modelingToolBar = makeToolbar(ToolbarId::Modeling, *m_actions, centre);
    m_modelingToolBar->setOrientation(Qt::Vertical);
    m_grid->addWidget(m_floorTab, 0, 2);
    m_grid->addWidget(outlined(m_panes), 1, 1, 1, 2);
    m_grid->addWidget(m_modelingToolBar, 0, 3, 2, 1);
    // Spare room goes to column 2 and row 1, and thus to the panes. The bars and panels around
    // them keep the size they ask for.
    m_grid->setColumnStretch(2, 1);
    m_grid->setRowStretch(1, 1);
}

// The grid makes the central widget the parent of the content, so the window owns it from then on.
void MainWindow::setPanel(PanelPlace place, QWidget *content)
{
    if (place == PanelPlace::Navigation)
        m_grid->addWidget(content, 0, 0, 2, 1);
    else if (place == PanelPlace::NavigationSwitch)
        m_grid->addWidget(content, 0, 1);
    else
        m_grid->addWidget(content, 2, 0, 1, 4);
}
