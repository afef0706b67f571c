/*
 * Makes windows fit their screens: one that is merely too large is made smaller, and one whose
 * least size is too large gets its content moved into a scroll area. An event filter on the
 * followed dialogs starts this when they are shown, and again when their minimum outgrows the
 * screen. The window's own layout moves to an inner page, while the closing buttons are taken out
 * of it and put below.
 */
#include "controls/onscreen.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QEvent>
#include <QGuiApplication>
#include <QLayout>
#include <QMessageBox>
#include <QPointer>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>

namespace
{

// One side is enough: 900x500 in a room of 800x600 is bounded to 800x500, which differs.
bool exceeds(QSize size, QSize room) { return size.boundedTo(room) != size; }

QDialogButtonBox *closingButtons(const QWidget &window)
{
    QDialogButtonBox *last = nullptr;
    for (QDialogButtonBox *box : window.findChildren<QDialogButtonBox *>())
        if (box->window() == &window && !box->isHidden())
            last = box;
    return last;
}

void makeScrollable(QWidget &window, QSize room)
{
    // Changing a widget's parent costs it the focus, so it is given back at the end.
    const QPointer<QWidget> focus = window.focusWidget();
    QDialogButtonBox *buttons = closingButtons(window);
    const QSize former = window.size().expandedTo(window.minimumSizeHint());
    QLayout *content = window.layout();
    const QMargins margins = content->contentsMargins();
    content->setSizeConstraint(QLayout::SetDefaultConstraint);

    auto *page = new QWidget;
    page->setLayout(content); // which takes it from the window, and its widgets along
    auto *scroll = new QScrollArea;
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setWidget(page);
    auto *outer = new QVBoxLayout(&window);
    outer->setContentsMargins({});
    outer->addWidget(scroll);
    if (buttons) {
        auto *row = new QVBoxLayout;
        row->setContentsMargins(margins.left(), 6, margins.right(), margins.bottom());
        outer->addLayout(row);
        row->addWidget(buttons);
        buttons->show();
    }
    scroll->show();

    // A former minimum, or the equal bounds of a fixed size, would keep the window from shrinking
    // to the screen.
    window.setMinimumSize(0, 0);
    window.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    // Leaves room for both bars, so that one doesn't bring the other: 700x1000 with bars of 16 in
    // a room of 1200x700 becomes 716x700.
    const int bar = scroll->verticalScrollBar()->sizeHint().width();
    window.resize((former + QSize(bar, bar)).boundedTo(room));
    if (focus)
        focus->setFocus();
}

void fit(QWidget &window)
{
    if (window.windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen) ||
        window.windowFlags() & Qt::FramelessWindowHint)
        return;
    const QSize room = roomForWindow(*window.screen());
    const QSize least = window.minimumSizeHint().expandedTo(window.minimumSize());
    if (window.layout() && exceeds(least, room))
        makeScrollable(window, room);
    else if (exceeds(window.size(), room))
        window.resize(window.size().boundedTo(room));
}

} // namespace

QSize roomForWindow(const QScreen &screen)
{
    // A screen of 1920x1080 that reports all of it as available leaves 1920x1000, and so does one
    // that reports 1920x1040.
    constexpr int title = 40, panel = 40;
    // Wayland tells nothing of panels.
    const bool panelsCounted = screen.availableSize() != screen.size();
    return screen.availableSize() - QSize(0, panelsCounted ? title : title + panel);
}

void KeepOnScreen::follow(QWidget *widget)
{
    if (qobject_cast<QDialog *>(widget) && !qobject_cast<QMessageBox *>(widget)) // which wraps its text by itself
        widget->installEventFilter(this);
}

bool KeepOnScreen::eventFilter(QObject *watched, QEvent *event)
{
    // The cast holds because follow() installs the filter on dialogs alone.
    auto *window = static_cast<QWidget *>(watched);
    if (event->type() == QEvent::Show)
        fit(*window);
    else if (event->type() == QEvent::Resize && window->isVisible() &&
             exceeds(window->minimumSize(), roomForWindow(*window->screen())))
        QTimer::singleShot(0, window, [window] { fit(*window); }); // its content has grown, and is just being laid out
    return false;
}
