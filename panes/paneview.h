#pragma once
// A 3D pane: shows what the engine draws for it and tells what the mouse and the keys do in it.
// After any change `update()` is enough: a quick picture comes at once, and the sharp one follows by itself.
//
//   auto *view = new PaneView(3, parent);
//   Qmi_InitDrawEx(3, view, flags, library);
//   connect(view, &PaneView::pressed, this, [view](const PaneMouse &mouse) {
//       view->startDrag(std::make_unique<OrbitDrag>(mouse));
//   });

#include "engine/session.h"
#include "engine/views.h"

#include <QMouseEvent>
#include <QWidget>
#include <functional>

class QPainter;

/// The mouse in a pane, in pane pixels.
struct PaneMouse {
    QPointF position;
    QPointF fromPress;                     // the way since the button went down
    Qt::MouseButton button = Qt::NoButton; // that caused the event
    Qt::MouseButtons buttons;
    Qt::KeyboardModifiers modifiers;
    int slip = 0; // how far a click may, in this press

    /// Farther from the press than a click may slip: only now may it change what the user has made. What has begun
    /// then follows the pointer from the press, also back into this reach.
    bool hasLeftPress() const;
    /// Enough for what harms nothing: looking around and rubber bands follow the hand at once.
    bool isMoving() const { return fromPress.manhattanLength() > 4; }
};

/// What the mouse does between the press and the release of a button.
class PaneDrag
{
public:
    virtual ~PaneDrag() = default;
    virtual void move(const PaneMouse &mouse) = 0;
    virtual void release(const PaneMouse &mouse) { move(mouse); }
    /// Esc, another window or another drag ends it: everything is as before the press.
    virtual void cancel() = 0;
};

class PaneView : public QWidget, public DrawTarget
{
    Q_OBJECT
public:
    /// Shows a pane of the engine that is current when it paints, or always of the one given, which must live as long.
    explicit PaneView(int pane, QWidget *parent = nullptr, Engine *engine = nullptr);
    ~PaneView() override;
    int pane() const { return m_pane; }

    /// For the press that is being told: who presses what he has in hand already is about to drag it, so a click on
    /// that may hardly slip.
    void expectDrag();
    /// Gets the mouse from now until the button is released.
    void startDrag(std::unique_ptr<PaneDrag> drag);
    bool isDragging() const { return m_drag != nullptr; }
    void cancelDrag();

    /// Paints over the picture at every paint event, in pane pixels.
    void setOverlay(std::function<void(QPainter &painter)> paint);

    double devicePixelRatio() const override { return devicePixelRatioF(); }
    void repaint() override { update(); }
    void showPicture(const QImage &picture) override;

    /// The widget as it will look when its picture has become sharp; waits for that.
    QImage sharpPicture();

signals:
    void pressed(const PaneMouse &mouse);
    void moved(const PaneMouse &mouse); // without a drag, also with no button down
    void released(const PaneMouse &mouse);
    /// The left button came up where it went down; after `released`, or after the drag that the press started.
    void clicked(const PaneMouse &mouse);
    void doubleClicked(const PaneMouse &mouse);
    void wheelTurned(const PaneMouse &mouse, double steps); // away from the user: above 0
    void keyPressed(QKeyEvent *event);                      // ignore the event to hand it on
    void keyReleased(QKeyEvent *event);
    void left();

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    PaneMouse mouse(const QSinglePointEvent *event) const;
    std::unique_ptr<EngineScope> engineScope() const;

    const int m_pane;
    Engine *const m_engine;
    QPointF m_press;
    int m_slip = 0;                   // so far from there it is a drag
    bool m_mayClick = false;          // the mouse has stayed at the press
    std::shared_ptr<PaneDrag> m_drag; // its own move may end it, and then keeps it until it returns
    Qt::MouseButton m_dragButton = Qt::NoButton;
    std::function<void(QPainter &)> m_overlay;
    QPainter *m_painter = nullptr; // during a paint event, until the picture has come
};
