#pragma once
// Every window fits its screen, also a small one and with large text.

#include <QObject>
#include <QSize>

class QScreen;
class QWidget;

/// What the inside of a window may take of a screen, beside its title and the desktop's panels.
QSize roomForWindow(const QScreen &screen);

/// A window that needs more room than its screen has gets scroll bars; the buttons that close it stay in sight below.
class KeepOnScreen : public QObject
{
public:
    /// For every widget, before it is shown.
    void follow(QWidget *widget);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
};
