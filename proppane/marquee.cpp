#include "proppane/marquee.h"

#include <QPainter>

namespace proppane
{
namespace
{
constexpr int MillisecondsPerPixel = 25;
}

void CMarqueeCtrl::Restart(const QString &text)
{
    m_text = text.simplified();
    setAccessibleName(m_text);
    m_clock.start();
    update();
}

void CMarqueeCtrl::showEvent(QShowEvent *) { m_frames.start(MillisecondsPerPixel, Qt::PreciseTimer, this); }

void CMarqueeCtrl::paintEvent(QPaintEvent *)
{
    const int length = fontMetrics().horizontalAdvance(m_text);
    const int offset = int(m_clock.elapsed() / MillisecondsPerPixel % (width() + length + 1));
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Highlight));
    painter.drawText(QRect(width() - offset, 0, length, height()), Qt::AlignVCenter | Qt::TextDontClip, m_text);
}

} // namespace proppane
