#include "main/core/undocommand.h"

#include "engine/data/scenedata.h"
#include "engine/files.h"
#include "engine/session.h"
#include "engine/undocommand.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "platform/log.h"

using namespace Qt::StringLiterals;

/// The same thing after a step. Parts keep their numbers; those of shapes change with what comes and goes in their
/// model.
static SceneObject afterStep(const SceneObject &object, const SceneData &before)
{
    const auto now = Qmi_Snapshot();
    const engine::ModelData *model = object.isShape() ? now->models.get(object.model) : nullptr;
    if (!model)
        return object;
    const auto &former = before.models.get(object.model)->shapes;
    const auto untouched = std::ranges::find(model->shapes, former[object.shape]);
    if (untouched != model->shapes.end())
        return SceneObject::Shape(object.model, int(untouched - model->shapes.begin()));
    return model->shapes.size() == former.size() ? object : SceneObject();
}

static bool travel(int (*move)(int), int steps, const QString &what)
{
    g_UndoInfo.EndRecording();
    std::vector<SceneObject> selected = PRT_ALOC::Selected();
    const int level = EditSelection.CurrentParts;
    const auto before = Qmi_Snapshot();
    PRT_ALOC::EndAllocation();
    move(steps);
    DBG_UTIL::PutLog(u"UndoInfo - "_s + what);
    emit events().sceneChanged();
    emit events().historyChanged();
    for (SceneObject &object : selected)
        object = afterStep(object, *before);
    std::erase_if(selected, [](const SceneObject &object) { return !object.exists(); });
    if (level == EditSelection.CurrentParts && !selected.empty())
        PRT_ALOC::Select(selected);
    return true;
}

bool undoSteps(int steps) { return Qmi_GetLastOperationID(1) > 0 && travel(Qmi_Undo, steps, u"アンドゥ"_s); }

bool redoSteps(int steps) { return Qmi_GetLastOperationID(-1) > 0 && travel(Qmi_Redo, steps, u"リドゥ"_s); }
