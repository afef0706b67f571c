#pragma once
// The vertical scroll bar of the palettes.

#include <QScrollBar>

/// Tells what the user did and stays silent when the value is set from code.
class SCL3DKV : public QScrollBar
{
    Q_OBJECT
public:
    explicit SCL3DKV(QWidget *parent = nullptr) : QScrollBar(Qt::Vertical, parent)
    {
        // While the signal of an action is raised, the new value stands in sliderPosition() only.
        connect(this, &QAbstractSlider::actionTriggered, this, [this](int action) {
            const bool drag = action == SliderMove && isSliderDown();
            if (sliderPosition() == value())
                return;
            setValue(sliderPosition());
            if (drag)
                emit Scroll();
            else
                emit Change();
        });
        connect(this, &QAbstractSlider::sliderReleased, this, &SCL3DKV::Change);
    }

signals:
    void Scroll(); ///< while the thumb is dragged
    void Change(); ///< after any other change, and once at the end of a drag
};
