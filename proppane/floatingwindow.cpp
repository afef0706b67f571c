#include "proppane/floatingwindow.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPushButton>
#include <QScreen>

namespace proppane
{

FloatingWindow::FloatingWindow(const QString &title, QWidget *parent)
    : QWidget(parent, Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus)
{
    setWindowTitle(title);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_AlwaysShowToolTips);
}

QPushButton *FloatingWindow::newButton(const QString &caption, const std::function<void()> &command)
{
    auto *button = new QPushButton(caption, this);
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QPushButton::clicked, this, command);
    return button;
}

void FloatingWindow::place(QPoint corner, QSize size)
{
    QList<QRect> screens;
    for (const QScreen *screen : QGuiApplication::screens())
        screens += screen->geometry();
    setGeometry(FitToMonitors({corner - QPoint(0, size.height()), size}, screens));
}

void FloatingWindow::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), palette().dark());
    painter.fillRect(rect().adjusted(1, 1, -1, -1), palette().base());
}

QRect FitToMonitors(QRect window, const QList<QRect> &screens)
{
    auto screen = std::ranges::find_if(screens, [&](QRect s) { return s.contains(window.bottomLeft()); });
    if (screen == screens.end())
        screen = std::ranges::find_if(screens, [&](QRect s) { return s.intersects(window); });
    if (screen == screens.end()) {
        window.moveCenter(screens.value(0).center());
        return window;
    }
    window.moveRight(std::min(window.right(), screen->right()));
    window.moveBottom(std::min(window.bottom(), screen->bottom()));
    window.moveTo(std::max(window.left(), screen->left()), std::max(window.top(), screen->top()));
    return window;
}

} // namespace proppane
