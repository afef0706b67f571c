#pragma once
// The control pad on the screen: three by three arrows that walk while the mouse is held on them, and a button for a
// side step at the left and at the right. The pointer may slide from one to the other.

#include "main/walk/steps.h"

#include <QWidget>

class WalkPad : public QWidget
{
public:
    explicit WalkPad(QWidget *parent = nullptr);
    QRect areaOf(Walk::WalkActionCode action) const;

protected:
    void paintEvent(QPaintEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void hideEvent(QHideEvent *) override { hold({}); }
    void changeEvent(QEvent *event) override;

private:
    void hold(std::optional<Walk::WalkActionCode> action);

    std::optional<Walk::WalkActionCode> m_held;
};
