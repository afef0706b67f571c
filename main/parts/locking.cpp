#include "main/parts/locking.h"

#include "controls/maylose.h"
#include "engine/files.h"
#include "engine/packed.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/mainwindow/mainwindow.h"

using namespace Qt::StringLiterals;

/// The engine's steps don't hold locks, so those that were switched last undo as a state beside the scene.
static void undoLocksWithScene(const std::vector<SceneObject> &objects)
{
    constexpr int LockState = 10;
    static std::vector<SceneObject> switched;
    switched = objects;
    const auto get = [] {
        PackedWriter state;
        for (const SceneObject &object : switched)
            if (object.exists())
                state.number(object.part).number(object.model).number(object.shape).number(object.isLocked());
        return state.bytes;
    };
    Qmi_RegisterAppState(LockState, get, [](const QByteArray &bytes) {
        PackedReader state(bytes);
        switched.clear();
        for (qsizetype left = bytes.size() / qsizetype(4 * sizeof(qint32)); left > 0; --left) {
            const int part = state.number(), model = state.number(), shape = state.number();
            const SceneObject object{part, model, shape};
            if (const bool locked = state.number(); object.exists())
                object.setLocked(locked);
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
    undoLocksWithScene(objects);
    UndoRecord record(QME_UNDO_PARTS_PROPERTY, u"ロック"_s);
    for (const SceneObject &object : objects)
        object.setLocked(locked);
    record.keep();
    RX_MAIN::SetHandleControl();
}
