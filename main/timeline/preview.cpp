// Plays what is being edited, by the engine's clock.
#include "engine/motionclock.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/foundation/events.h"
#include "main/timeline/editor.h"
#include "main/timeline/trackview.h"
#include "main/walk/floors.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"

#include <cmath>

namespace Timeline
{

// Does nothing unless the numbers hold and the first track lasts longer than 0; previewTime takes
// remainders by the sheet's length, which is then above 0 too.
void Editor::startPreview()
{
    if (!checkNumbers(this) || m_sheet.tracks.front().keys.back().time <= 0)
        return;
    m_playStart = Qmi_GetCurrentTime();
    if (onMotionPage()) {
        m_playsBack = m_options.end == MotionEnd::Stay && Qmi_GetActionStatus(part()) == 2; // an open door closes
        if (!m_playsBack)
            Qmi_StopAction(0);
        m_sheet.cursor = {};
        pose(m_base);
        Qmi_SetCurrentTime();
        Qmi_QueAction(part());
        Qmi_SelectParts(-1); // its frame would stay behind
    } else {
        // Backdating the start lets play go on from the cursor: with the cursor at 3 s,
        // previewTime gives 3 at once. From the path's end or beyond, it begins at 0.
        if (m_sheet.cursorTime() < Walk::pathTime(m_lead))
            m_playStart -= m_sheet.cursorTime();
        Walk::applyPathTime(m_lead, previewTime(), true);
    }
    m_playTimer.start(16);
    showSheet();
}

/// The place on the track: a motion goes over it again and again, or there and back.
double Editor::previewTime() const
{
    const double time = Qmi_GetCurrentTime() - m_playStart, length = m_sheet.length();
    if (!onMotionPage())
        return time;
    // runningTime reads the motion from the engine, not from the sheet. Endless motions give
    // infinity, so they are never over.
    const bool over = time >= runningTime(part());
    switch (m_options.end) {
    case MotionEnd::BackToStart:
        return over ? 0 : std::fmod(time, length);
    case MotionEnd::ThereAndBack:
        // With a length of 4, times 1, 5 and 8 give 1, 3 and 0.
        return over ? 0 : length - std::abs(std::fmod(time, 2 * length) - length);
    default:
        return std::clamp(m_playsBack ? length - time : time, 0.0, length);
    }
}

// One tick of the timer. A motion runs until the engine's clock moves no part, a path until its
// time is used up.
void Editor::previewStep()
{
    const double time = previewTime();
    m_view->showPlayTime(time);
    if (onMotionPage()) {
        Qmi_SetCurrentTime();
        RX_MAIN::RedrawAllPanes();
        if (!clockMovesParts())
            stopPreview();
    } else {
        Walk::applyPathTime(m_lead, time, false);
        Walk::Ply_SelectFloorByHeight(currentView().eye.z);
        showViewChange();
        if (time >= Walk::pathTime(m_lead))
            stopPreview();
    }
}

void Editor::stopPreview()
{
    // Without a running preview nothing may change here, as the cursor or camera would be
    // overwritten.
    if (!m_playTimer.isActive())
        return;
    m_playTimer.stop();
    // A negative time takes the play line away.
    m_view->showPlayTime(-1);
    if (onMotionPage()) {
        Qmi_SelectParts(part());
        m_sheet.cursor = {0, columnOf(previewTime(), m_sheet.rate)};
        showMoment();
    } else {
        Qmi_StopAction(0);
        Qmi_SetPartsDisp(-1, -1);
        m_camera = cameraOf();
    }
    showSheet();
}

} // namespace Timeline
