/*
 * Moves through the undo history and tells the program about it. An open recording is ended first,
 * and the selection is taken down before the move, since its objects may vanish.
 */
#include "main/core/undocommand.h"

#include "engine/files.h"
#include "engine/session.h"
#include "engine/undocommand.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "platform/log.h"

using namespace Qt::StringLiterals;

static bool travel(int (*move)(int), int steps, const QString &what)
{
    g_UndoInfo.EndRecording();
    std::vector<SceneObject> selected = PRT_ALOC::Selected();
    const int level = EditSelection.CurrentParts;
    PRT_ALOC::EndAllocation();
    move(steps);
    DBG_UTIL::PutLog(u"UndoInfo - "_s + what);
    emit events().sceneChanged();
    emit events().historyChanged();
    std::erase_if(selected, [](const SceneObject &object) { return !object.exists(); });
    // What survived is selected again only if the current part is the same as before, as the
    // selection was made at that level.
    if (level == EditSelection.CurrentParts && !selected.empty())
        PRT_ALOC::Select(selected);
    return true;
}

bool undoSteps(int steps) { return Qmi_GetLastOperationID(1) > 0 && travel(Qmi_Undo, steps, u"アンドゥ"_s); }

bool redoSteps(int steps) { return Qmi_GetLastOperationID(-1) > 0 && travel(Qmi_Redo, steps, u"リドゥ"_s); }
