/*
 * Moves the camera along a path by adding up clock time between timer calls. StartPlay sets the
 * starting point of the clock, and TimerProc adds what has passed since, as long as the state is
 * Running.
 */
#include "main/output/playctrl.h"

#include "engine/motion.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"

void PlayCtrl::StartPlay(int lead)
{
    Qmi_SetPanning(0, 0);
    m_lead = lead;
    m_elapsed = 0;
    m_lastTick = Qmi_GetCurrentTime();
    m_state = lead >= 0 && Walk::applyPathTime(lead, 0, true) ? Running : Stopped;
}

void PlayCtrl::togglePause()
{
    if (m_state == Stopped)
        return StartPlay(m_lead);
    m_state = m_state == Running ? Paused : Running;
    // Taken anew, so that the next TimerProc does not add the time spent in the pause.
    m_lastTick = Qmi_GetCurrentTime();
}

void PlayCtrl::StopPlay()
{
    if (std::exchange(m_state, Stopped) != Stopped)
        Qmi_StopAction(0);
}

void PlayCtrl::TimerProc()
{
    if (m_state != Running)
        return;
    const double now = Qmi_GetCurrentTime(), duration = Walk::pathTime(m_lead);
    m_elapsed += (now - std::exchange(m_lastTick, now)) * Speed;
    if (m_elapsed > duration && RepeatFlag && duration > 0)
        return StartPlay(m_lead);
    Walk::applyPathTime(m_lead, std::min(m_elapsed, duration), false);
    if (m_elapsed > duration)
        StopPlay();
}
