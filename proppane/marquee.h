#pragma once
#include <QBasicTimer>
#include <QElapsedTimer>
#include <QWidget>

namespace proppane
{

/// One line of text that runs from right to left, again and again while it is shown.
class CMarqueeCtrl : public QWidget
{
public:
    /// The text comes in anew from the right edge.
    void Restart(const QString &text);
    QSize sizeHint() const override { return {0, fontMetrics().height()}; }

protected:
    void paintEvent(QPaintEvent *) override;
    void timerEvent(QTimerEvent *) override { update(); }
    void showEvent(QShowEvent *) override;
    void hideEvent(QHideEvent *) override { m_frames.stop(); }

private:
    QString m_text;
    QBasicTimer m_frames;
    QElapsedTimer m_clock;
};

} // namespace proppane
