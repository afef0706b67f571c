#pragma once
// A horizontal slider with ticks and a text for each value.

#include <QAbstractSlider>
#include <QStringList>

/// The signals below tell only what the user did, so a host can preview while the thumb is held and do the full
/// work when it is released. The thumb snaps to the values; a press beside it makes a page step.
class SliderControl : public QAbstractSlider
{
    Q_OBJECT
public:
    explicit SliderControl(QWidget *parent = nullptr);

    /// Distance of the ticks in values; 0 draws none.
    void setTicks(int frequency, const QColor &colour = {});
    /// The text for each value from 0, such as "弱", "中", "強". Other values show their number.
    void setValueTexts(const QStringList &texts);
    QString textForValue(int value) const;

    int thumbLeft() const; ///< left edge of the thumb in pixels, from 0 to maxThumbLeft()
    int maxThumbLeft() const { return width() - thumbWidth; }
    static constexpr int thumbWidth = 14;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

signals:
    void Scroll(); ///< the user changed the value
    void MouseDown();
    void MouseUp();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    void changeByUser(int value);
    void showTip();

    int m_ticks = 0;
    QColor m_tickColour;
    QStringList m_texts;
    int m_grab = 0; ///< where inside the thumb it is held
};
