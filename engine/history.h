#pragma once
// The undo history, and the one door through which the values of a scene are changed.

#include "engine/files.h"
#include "engine/scenedata.h"

#include <deque>
#include <functional>
#include <map>
#include <tuple>

/// What a record touched, with the value from before it and, when it has ended, the one after it.
template <class T> struct Touched {
    Ref<T> before, after;
};
template <class T> using Changes = std::map<int, Touched<T>>;

struct UndoStep {
    int id = 0;
    OperationTag tag;
    std::tuple<Changes<PartData>, Changes<ModelData>, Changes<AttributeData>, Changes<ColorData>, Changes<TextureData>,
               Changes<LightData>, Changes<CameraData>, Changes<LeadData>>
        changes;
    Touched<DocumentData> document;
    std::map<int, std::pair<QByteArray, QByteArray>> appStates;
};

class History
{
public:
    explicit History(SceneData &scene) : m_scene(scene) {}

    /// Puts a value (null: nothing) in the place of the old one and notes the old one in the open record.
    template <class T> void set(Table<T> SceneData::*table, int index, Ref<T> value)
    {
        if (m_open && m_enabled)
            std::get<Changes<T>>(m_open->changes).try_emplace(index, Touched<T>{(m_scene.*table).ref(index), {}});
        (m_scene.*table).set(index, std::move(value));
        ++m_revision;
    }
    void setDocument(Ref<DocumentData> document);

    /// Rises with every change of the scene.
    quint64 revision() const { return m_revision; }

    int begin(int type, const QString &caption);
    int end();
    int cancel();
    void enable(bool on) { m_enabled = on; }
    void setDepth(int steps);
    void clear();
    int undo(int steps);
    int redo(int steps);
    int operation(int level) const;
    bool tag(int id, OperationTag &tag) const;
    void registerAppState(int state, std::function<QByteArray()> get, std::function<void(const QByteArray &)> set);

private:
    struct AppState {
        std::function<QByteArray()> get;
        std::function<void(const QByteArray &)> set;
    };
    SceneData &m_scene;
    std::unique_ptr<UndoStep> m_open;
    std::deque<std::unique_ptr<UndoStep>> m_done, m_undone; // newest last
    std::map<int, AppState> m_appStates;
    bool m_enabled = true;
    int m_depth = 32, m_lastId = 0;
    quint64 m_revision = 0;
};
