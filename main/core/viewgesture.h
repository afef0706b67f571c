#pragma once
// A stretch of time in which a view moves: a drag, some notches of the wheel, a key that is held. Meanwhile only the
// panes concerned are drawn, and quickly; its end makes one step of undo and brings the fine picture in all panes.
//
// A move only asks for a picture. When drawing is slower than the mouse, moves in between are never drawn, so the
// picture is at most one drawing behind.

#include "main/core/camera.h"

#include <QTimer>
#include <QVariantAnimation>

class MainWindow;

class ViewGesture : public QObject
{
public:
    explicit ViewGesture(MainWindow &window);

    /// `type` tells whether the camera or the orthographic panes will move. Goes on with a gesture of the same type.
    void begin(UndoType type, const QString &caption = ViewChangeCaption);
    /// Shows a move in the panes that it changes, and in the one that the mouse is in.
    void moved(int pane);
    void finish();
    /// For wheel and keys, which have no end of their own: finishes unless another move comes soon.
    void finishSoon();
    void cancel();

    /// Takes the camera there smoothly. Whatever else begins meanwhile finds it arrived.
    void glideTo(const View &view, const QString &caption = ViewChangeCaption);

private:
    UndoType m_type = QME_UNDO_NONE;
    QString m_caption;
    PaneViews m_before;
    QTimer m_rest;
    QVariantAnimation m_glide;
    std::optional<View> m_goal;
};

/// That of the main window.
ViewGesture &viewGesture();

/// A moment of a glide. The head turns the shorter way and evenly, also by half a turn.
View viewBetween(const View &from, const View &to, double share);
