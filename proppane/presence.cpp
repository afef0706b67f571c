/*
 * Works out how visible the window is from pointer positions and elapsed milliseconds. show()
 * notes where the pointer was and whether it was pressed. pass() first checks whether the window
 * must go at once, then lets watch() choose the phase and last lets fade() move the opacity by it.
 * touch() tells from outside that the pointer reached the window, which turns a fade back and
 * restarts the waiting time.
 */
#include "proppane/presence.h"

#include <QRect>
#include <cmath>

namespace proppane
{
namespace
{
constexpr int Trembling = 5, ButtonBarHeight = 26;
constexpr double FadeStep = 40; // milliseconds in which the opacity doubles, or falls by a tenth
} // namespace

void Presence::show(const Pointer &pointer, QSize window)
{
    if (m_phase == Hidden)
        m_alpha = 0;
    m_phase = m_alpha < Opaque ? Appearing : Standing;
    m_window = window;
    m_atShow = pointer.position;
    m_held = pointer.pressed;
    m_touched = false;
    m_away = 0;
}

void Presence::touch()
{
    m_touched = true;
    m_away = 0;
    if (m_phase == Leaving)
        m_phase = Returning;
}

void Presence::pass(int milliseconds, const Pointer &pointer, bool enlarged)
{
    m_held = m_held && pointer.pressed;
    if (isInTheWay(pointer))
        hide();
    if (m_phase == Hidden)
        return;
    watch(milliseconds, pointer.position, enlarged);
    fade(milliseconds);
}

bool Presence::isAtHeightOfTexts(QPoint position) const
{
    return position.y() > 0 && position.y() < m_window.height() - ButtonBarHeight;
}

/// The user drags the item away, or has gone on to something else before the window is there.
bool Presence::isInTheWay(const Pointer &pointer) const
{
    const QPoint way = pointer.position - m_atShow;
    const bool moved = std::max(std::abs(way.x()), std::abs(way.y())) > Trembling;
    if (m_held && moved)
        return true;
    if (m_phase != Appearing)
        return false;
    if (isAtHeightOfTexts(m_atShow))
        return moved && !m_touched;
    return !m_setting.IgnoreCursor && isAtHeightOfTexts(pointer.position);
}

void Presence::watch(int milliseconds, QPoint position, bool enlarged)
{
    // Where the pointer was beside the window from the beginning, it has not left it.
    if (isAtHeightOfTexts(m_atShow) && !m_touched && !m_setting.IgnoreCursor)
        return;
    if (m_setting.PropPaneAutoClose) {
        const bool away = !enlarged && position.x() > 0 && !QRect({}, m_window).contains(position);
        // Once begun, the count runs on even when the pointer comes back; touch() or show() sets
        // it to 0.
        if (away || m_away > 0)
            m_away += milliseconds;
        // The test for m_away > 0 matters with a closing time of 0, which would otherwise start
        // the fade while the pointer is still inside.
        if (m_away > 0 && m_away >= m_setting.PropPaneAutoCloseTime && !enlarged)
            m_phase = Leaving;
    } else if (!m_setting.IgnoreCursor) {
        const bool beside = !enlarged && position.y() < m_window.height() && position.x() > m_window.width();
        if (position.y() < 0 || beside)
            m_phase = Leaving;
        else if (m_phase == Leaving)
            m_phase = Returning;
    }
}

void Presence::fade(int milliseconds)
{
    const double steps = milliseconds / FadeStep;
    if (m_phase == Leaving) {
        // 25 per step takes 255 to 0 in 11 steps, 440 ms.
        m_alpha = std::max(0.0, m_alpha - 25 * steps);
        if (m_alpha == 0)
            hide();
    } else if (m_phase != Standing) {
        // Doubling needs a start above 0, hence the 0.5: passes of 40 ms give 1, 2, 4 up to 128,
        // then 256 capped to 255, so 360 ms in all.
        m_alpha = std::min(Opaque, std::max(m_alpha, 0.5) * std::exp2(steps));
        if (m_alpha == Opaque)
            m_phase = Standing;
    }
}

} // namespace proppane
