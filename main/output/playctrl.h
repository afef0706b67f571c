#pragma once
// Plays a path by the engine's clock, for the full screen. The owner brings the timer and draws.

#include "engine/views.h"

class PlayCtrl
{
public:
    bool RepeatFlag = false;
    double Speed = 1;

    /// From the beginning of the path with this number.
    void StartPlay(int lead);
    /// Pauses, goes on, or begins anew when the path has ended.
    void togglePause();
    void StopPlay();
    /// Puts camera and motions where they are now; at the end of the path it stops or repeats.
    void TimerProc();

    bool isRunning() const { return m_state == Running; }
    /// Seconds on the path.
    double elapsed() const { return m_elapsed; }

private:
    enum { Stopped, Running, Paused } m_state = Stopped;
    int m_lead = -1;
    double m_elapsed = 0, m_lastTick = 0;
};
