#include "main/parts/locking.h"

#include "controls/maylose.h"
#include "engine/files.h"
#include "engine/packed.h"
#include "engine/scene.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/mainwindow/mainwindow.h"

using namespace Qt::StringLiterals;

void undoSwitchesWithScene(const std::vector<SceneObject> &objects)
{
    constexpr int SwitchState = 10;
    static std::vector<SceneObject> switched;
    switched = objects;
    const auto get = [] {
        PackedWriter state;
        for (const SceneObject &object : switched)
            if (int shown = 1; object.exists()) {
                Qmi_GetPartsDisp(object.part, shown);
                state.number(object.part).number(object.model).number(object.shape);
                state.number(object.isLocked()).number(shown);
            }
        return state.bytes;
    };
    Qmi_RegisterAppState(SwitchState, get, [](const QByteArray &bytes) {
        PackedReader state(bytes);
        switched.clear();
        for (qsizetype left = bytes.size() / qsizetype(5 * sizeof(qint32)); left > 0; --left) {
            const int part = state.number(), model = state.number(), shape = state.number();
            const SceneObject object{part, model, {model, shape}};
            const int locked = state.number(), shown = state.number();
            if (object.exists())
                object.setLocked(locked);
            if (object.exists() && !object.isShape())
                Qmi_SetPartsDisp(object.part, shown);
            switched.push_back(object);
        }
    });
}

bool mayRemove(const std::vector<SceneObject> &objects, const QString &does)
{
    const auto asked =
        std::ranges::find_if(objects, [](const SceneObject &object) { return object.isLocked() || !isThing(object); });
    return asked == objects.end() ||
           mayLose(MainWindow::instance(), u"確認"_s, u"%1 を%2、よろしいですか？"_s.arg(asked->name(), does));
}

void lockObjects(const std::vector<SceneObject> &objects, bool locked)
{
    undoSwitchesWithScene(objects);
    UndoRecord record(QME_UNDO_PARTS_PROPERTY, u"ロック"_s);
    for (const SceneObject &object : objects)
        object.setLocked(locked);
    record.keep();
    RX_MAIN::SetHandleControl();
}
