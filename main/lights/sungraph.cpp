/*
 * Draws the course of a day as a bar, one column of pixels at a time, with the hours above it. A
 * new course replaces the old one and asks for a repaint.
 */
#include "main/lights/sungraph.h"

#include <QPainter>
#include <cmath>

static QColor colourOf(double share)
{
    // Below zero is night; from zero up to the threshold is shade.
    if (share <= WeakestSunshine)
        return share < 0 ? QColor(40, 50, 60) : QColor(160, 160, 140);
    // The logarithm spreads the weak shares: 0.1 already gives about 0.28, and 1 gives exactly 1.
    const double felt = std::log10(9 * share + 1);
    return {240 + qRound(15 * felt), 100 + qRound(120 * felt), qRound(20 * felt)};
}

void SunGraph::setCourse(SunCourse course)
{
    m_course = std::move(course);
    update();
}

void SunGraph::paintEvent(QPaintEvent *)
{
    constexpr int Hours = LastHour - FirstHour;
    const QRect bar(8, 16, width() - 16, 20);
    const QColor idle(173, 172, 172);
    QPainter painter(this);
    QFont small = font();
    small.setPixelSize(11);
    painter.setFont(small);
    painter.setPen(m_course.empty() ? idle : palette().color(QPalette::WindowText));
    for (int i = 0; i <= Hours; ++i)
        painter.drawText(QRect(bar.left() + i * bar.width() / Hours - 10, 0, 20, bar.top()), Qt::AlignCenter,
                         QString::number(FirstHour + i));
    for (int x = 0; x < bar.width(); ++x)
        painter.fillRect(bar.left() + x, bar.top(), 1, bar.height(),
                         m_course.empty() ? idle
                                          : colourOf(m_course[size_t(FirstHour * 60 + x * Hours * 60 / bar.width())]));
    painter.drawRect(bar.adjusted(-1, -1, 0, 0));
}
