#pragma once
// A round dial on which angles are set with the mouse.

#include <QWidget>

/// Angles are degrees: 0 points to the right, 90 upwards. A full circle gives -180 to 180, the half circle (for an
/// elevation) -90 to 90. With two hands the dial shows the arc from the first to the second, and a drag takes the
/// hand that is nearer. The arrow keys turn the hand by one degree.
class AngleDial : public QWidget
{
    Q_OBJECT
public:
    enum class Form { Circle, HalfCircle };

    explicit AngleDial(Form form, int hands = 1, QWidget *parent = nullptr);

    double angle(int hand = 0) const { return m_angles[hand == 1]; }
    void setAngle(double degrees, int hand = 0); ///< raises no signal

    /// How the ends of a divided arc are joined.
    enum class Closing { None, ToCentre, Chord };
    /// With two hands: the arc is drawn as this many straight pieces, as a shape is built; 0 draws it round.
    void setPieces(int pieces, Closing closing = Closing::None);

    QSize sizeHint() const override { return {84, 84}; }
    QSize minimumSizeHint() const override { return {48, 48}; }

signals:
    void dragStarted();
    void angleEdited(double degrees, int hand); ///< the user turned a hand
    void dragEnded();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QPointF centre() const;
    double radius() const;
    void turnTo(QPointF point);
    void edit(double degrees);

    Form m_form;
    int m_hands;
    int m_hand = 0; ///< the one that is turned
    bool m_drag = false;
    int m_pieces = 0;
    Closing m_closing = Closing::None;
    double m_angles[2] = {0, 0};
};
