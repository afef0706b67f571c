#pragma once
// A change that is only shown while something hangs on the pointer, and becomes a step of undo if it is dropped.

#include "main/core/camera.h"
#include "main/core/changes.h"
#include "main/foundation/events.h"

namespace Furnishing
{

/// Where undo is switched off, cancelling does nothing: so the owner takes its changes back first.
class Trial
{
public:
    Trial(UndoType type, const QString &caption) : m_record(type, caption) {}
    ~Trial()
    {
        if (m_kept)
            return;
        const PaneViews views = PaneViews::now(); // the user may have looked around meanwhile
        m_record.cancel();
        if (views != PaneViews::now())
            views.apply();
        if (!m_wasModified)
            markDocumentSaved();
        RX_MAIN::RedrawAllPanes();
    }
    void keep()
    {
        m_kept = true;
        m_record.keep();
    }

private:
    const bool m_wasModified = isDocumentModified();
    UndoRecord m_record;
    bool m_kept = false;
};

} // namespace Furnishing
