#include "main/core/undocommand.h"

#include "engine/files.h"
#include "engine/undocommand.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "platform/log.h"

using namespace Qt::StringLiterals;

static bool travel(int (*move)(int), int steps, const QString &what)
{
    g_UndoInfo.EndRecording();
    PRT_ALOC::EndAllocation();
    move(steps);
    DBG_UTIL::PutLog(u"UndoInfo - "_s + what);
    emit events().sceneChanged();
    emit events().historyChanged();
    return true;
}

bool undoSteps(int steps) { return Qmi_GetLastOperationID(1) > 0 && travel(Qmi_Undo, steps, u"アンドゥ"_s); }

bool redoSteps(int steps) { return Qmi_GetLastOperationID(-1) > 0 && travel(Qmi_Redo, steps, u"リドゥ"_s); }
