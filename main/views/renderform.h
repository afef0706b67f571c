#pragma once
// The full screen: a window without a frame that is lent to the engine for the perspective. It is shown once. Its owner
// gives the engine `view()` as draw area in `OnCreate`, listens to mouse and keys there, and gives the pane its own
// widget back in `OnClose`.

#include "panes/paneview.h"

#include <QDialog>

class QLabel;

enum class RenderPlacement { AsGiven, OnScreen, OverReference, AsReference, WholeScreen };

class RenderForm : public QDialog
{
public:
    /// Without a reference the owner serves as one, and without both the screen.
    RenderForm(const QRect &area, RenderPlacement placement, bool topmost, QWidget *owner,
               QWidget *reference = nullptr);

    /// False ends the display.
    std::function<bool()> OnCreate;
    std::function<void()> OnClose;

    enum Result { Ended = 1, Escaped = 2 };
    /// Returns when the display has ended.
    Result ShowForFullScreen();

    PaneView &view() { return *m_view; }
    /// A line over the picture; an empty one goes away.
    void showMessage(const QString &text);

    void done(int result) override;

protected:
    void keyPressEvent(QKeyEvent *) override {} // a dialog would close at the press of Esc
    void keyReleaseEvent(QKeyEvent *event) override;

private:
    PaneView *m_view;
    QLabel *m_message;
    bool m_closed = false;
};
