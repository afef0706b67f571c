/*
 * Wraps the engine's undo recording: one record is open at a time, and beginning another ends it.
 * Recording is on only while it is enabled and no suspension is pending. UndoRecord lets nested
 * code share a step, because whoever comes first owns it.
 */
#include "main/core/undoinfo.h"

#include "engine/files.h"
#include "main/core/camera.h"
#include "main/foundation/events.h"
#include "platform/log.h"

using namespace Qt::StringLiterals;

UndoInfo g_UndoInfo;

static bool isOfViews(int type)
{
    return type == QME_UNDO_VIEW_PERS || type == QME_UNDO_VIEW_ORTHO || type == QME_UNDO_VIEW_ALL ||
           type == QME_UNDO_NAVI_VIEW;
}

/// Who only looked around while a dialog was open has not done what the dialog is for.
static OperationTag tagOf(int level)
{
    // Positive levels look back to undo, negative ones ahead to redo.
    OperationTag tag;
    Qmi_GetOperationTag(Qmi_GetLastOperationID(level), tag);
    if (tag.onlyViews && !isOfViews(tag.type))
        return {QME_UNDO_VIEW_ALL, ViewChangeCaption};
    return tag;
}

static void log(const QString &what, const QString &text, int result)
{
    DBG_UTIL::PutLog(u"UndoInfo - %1 :%2(%3)"_s.arg(what, text).arg(result));
}

void UndoInfo::Initialize(bool enabled, int levels)
{
    Qmi_SetUndoLevel(levels < 0 ? 16 : levels);
    // Must precede SetEnabled(), which reads it; suspensions not yet left are forgotten.
    m_suspended = 0;
    SetEnabled(enabled);
    Clear();
}

void UndoInfo::Clear()
{
    Qmi_EndRecord();
    Qmi_ClearUndo();
    m_recording = false;
    DBG_UTIL::PutLog(u"UndoInfo - クリア"_s);
    emit events().historyChanged();
}

void UndoInfo::SetEnabled(bool enabled)
{
    m_enabled = enabled;
    Qmi_EnableUndo(m_enabled && m_suspended == 0);
}

bool UndoInfo::BeginRecording(::UndoType type, const QString &caption, const QString &logText)
{
    EndRecording();
    const int result = Qmi_BeginRecord(type, caption);
    ++m_begun;
    m_type = type;
    // A change of view with a caption of its own is marked here, and the mark goes to the engine
    // when the record ends.
    m_staysApart = isOfViews(type) && caption != ViewChangeCaption;
    m_logText = logText.isEmpty() ? caption : logText;
    log(u"記録開始"_s, m_logText, result);
    // A negative result leaves nothing open, so ending or cancelling afterwards returns false.
    return m_recording = result >= 0;
}

bool UndoInfo::EndRecording()
{
    if (!m_recording)
        return false;
    return close(Qmi_EndRecord(m_staysApart), u"記録終了"_s);
}

bool UndoInfo::CancelRecording()
{
    if (!m_recording)
        return false;
    // Taken before the cancelling, which may put the views back too.
    const PaneViews views = PaneViews::now();
    const int result = Qmi_CancelRecord();
    if (m_type == QME_UNDO_PARTS_PROPERTY || m_type == QME_UNDO_SHAPE_PROPERTY)
        views.apply(); // who looked around under such a dialog doesn't mean that by cancelling it
    return close(result, u"記録中止"_s);
}

bool UndoInfo::close(int result, const QString &what)
{
    // Cleared even when the engine reports failure, and before the signal, so that listeners find
    // no open record.
    m_recording = false;
    log(what, m_logText, result);
    emit events().historyChanged();
    return result >= 0;
}

int UndoInfo::EnterNoRecording()
{
    ++m_suspended;
    SetEnabled(m_enabled);
    return m_suspended;
}

int UndoInfo::ExitNoRecording()
{
    // Suspensions nest: after two entries and one exit recording is still off. A surplus exit
    // stays at 0 and can't cancel a later entry.
    m_suspended = std::max(0, m_suspended - 1);
    SetEnabled(m_enabled);
    return m_suspended;
}

UndoType UndoInfo::UndoType(int level) const { return ::UndoType(tagOf(level).type); }
UndoType UndoInfo::RedoType(int level) const { return ::UndoType(tagOf(-level).type); }
QString UndoInfo::UndoCaption(int level) const { return tagOf(level).caption; }
QString UndoInfo::RedoCaption(int level) const { return tagOf(-level).caption; }

UndoRecord::UndoRecord(UndoType type, const QString &caption, const QString &logText)
{
    // Within a record that is already open, m_own stays unset and the changes join the outer step.
    if (!g_UndoInfo.IsRecording() && g_UndoInfo.BeginRecording(type, caption, logText))
        m_own = g_UndoInfo.openRecord();
}

void UndoRecord::keep()
{
    if (isOpen())
        g_UndoInfo.EndRecording();
}

void UndoRecord::cancel()
{
    if (isOpen())
        g_UndoInfo.CancelRecording();
}
