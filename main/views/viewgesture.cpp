#include "main/views/viewgesture.h"

#include "main/foundation/events.h"
#include "main/foundation/state.h"

ViewGesture::ViewGesture(QObject *parent) : QObject(parent)
{
    m_rest.setSingleShot(true);
    m_rest.setInterval(350);
    connect(&m_rest, &QTimer::timeout, this, &ViewGesture::finish);
    connect(&events(), &ProgramEvents::documentReplaced, this, [this] {
        if (m_type != QME_UNDO_NONE)
            m_before = PaneViews::now(); // the former design's view is no step of this one
        finish();
    });
}

void ViewGesture::begin(UndoType type, const QString &caption)
{
    m_rest.stop();
    if (type == m_type)
        return;
    finish();
    m_type = type;
    m_caption = caption;
    m_before = PaneViews::now();
}

void ViewGesture::moved(int pane)
{
    Qmi_SetDragMode(true);
    emit events().viewChanged();
    emit events().redraw(m_type == QME_UNDO_VIEW_ORTHO ? 0b0111 : 1 << pane | 1 << PanePerspective);
}

void ViewGesture::finish()
{
    m_rest.stop();
    const UndoType type = std::exchange(m_type, QME_UNDO_NONE);
    if (type == QME_UNDO_NONE)
        return;
    Qmi_SetDragMode(false);
    recordViewChange(type, m_before, m_caption);
    showViewChange();
}

void ViewGesture::finishSoon() { m_rest.start(); }

void ViewGesture::cancel()
{
    if (m_type != QME_UNDO_NONE)
        m_before.apply();
    finish();
}
