#pragma once
// The undo history, and the one door through which the values of a scene are changed.
//
// A step keeps, for each value that it touched, the one before and the one after it. Undo puts the old ones
// back; where a value was changed outside the history since, only the difference that the step made goes back.
// Each way notes what it really changed, so that the other way leads back to exactly the same scene.
//
// All looking around between two edits is one step. It counts for no depth and leaves alone what can be redone.

#include "engine/data/merge.h"
#include "engine/files.h"
#include "engine/scene/scenecache.h"

#include <deque>
#include <functional>
#include <map>
#include <set>
#include <tuple>

namespace engine
{

template <class T> struct Touched {
    Ref<T> before, after;
};
template <class T> using Changes = std::map<int, Touched<T>>;

struct UndoStep {
    int id = 0;
    OperationTag tag;
    int level = 0; // the part in whose coordinates its views are given
    std::tuple<Changes<PartData>, Changes<ModelData>, Changes<AttributeData>, Changes<ColorData>, Changes<TextureData>,
               Changes<LightData>, Changes<CameraData>, Changes<LeadData>>
        changes;
    Touched<DocumentData> document;
    std::map<int, std::pair<QByteArray, QByteArray>> appStates;
};

/// Those of a table that can be given to new values.
template <class T> struct Indices {
    int top = 0;           // higher ones were never given out
    std::vector<int> free; // lower ones that nothing names any more
    int search = 4096;     // when top reaches this, the lower ones are looked through
};

class History
{
public:
    /// `settled` is called when undo, redo or cancel have put the scene back.
    explicit History(SceneData &scene, std::function<void()> settled = {});

    const SceneData &scene() const { return m_scene; }
    SceneCache &cache() { return m_cache; }

    /// Puts a value (null: nothing) in the place of the old one and notes the old one in the open record.
    template <class T> void set(Table<T> SceneData::*table, int index, Ref<T> value)
    {
        Table<T> &values = m_scene.*table;
        const Ref<T> old = values.ref(index);
        if (m_open)
            note(std::get<Changes<T>>(m_open->changes), index, old, value);
        noteTextures(old.get(), value.get());
        values.set(index, value);
        m_cache.changed(index, old.get(), value.get());
        auto &top = std::get<Indices<T>>(m_indices).top;
        top = std::max(top, index + 1);
    }
    void setDocument(Ref<DocumentData> document);
    /// Display and handle switches belong to no record.
    void setSwitches(int part, const PartSwitches &switches);

    /// An index that nothing has and that undo cannot bring back. -1 when there is no room.
    template <class T> int freeIndex();
    /// Puts a value at a free index.
    template <class T> int add(Table<T> SceneData::*table, Ref<T> value)
    {
        const int index = freeIndex<T>();
        if (index >= 0)
            set(table, index, std::move(value));
        return index;
    }
    /// All indices of the table that were ever given out lie below this number.
    template <class T> int top() const { return std::get<Indices<T>>(m_indices).top; }

    /// Takes another scene in the place of this one; the history is then empty.
    void replace(SceneData scene);

    /// `level` is the part that the views show.
    int begin(int type, const QString &caption, int level = 0);
    int end(bool apart = false);
    int cancel();
    /// Makes the newest step and the one before it one, if that is the `former`, and gives its id.
    int join(int former);
    /// Takes the open record back until `takeUp`. With a `change` it stays, and only that change is taken back then.
    void setAside(const std::function<void()> &change);
    void takeUp();
    void enable(bool on) { m_enabled = on; }
    bool enabled() const { return m_enabled; }
    void setDepth(int steps);
    void clear();
    int undo(int steps, int level = 0);
    int redo(int steps, int level = 0);
    int operation(int level) const;
    bool tag(int id, OperationTag &tag) const;
    void registerAppState(int state, std::function<QByteArray()> get, std::function<void(const QByteArray &)> set);
    void dropAppStates() { m_appStates.clear(); }

    /// Textures that nothing shows any more are freed, unless one of these says that it still needs them.
    void keepTextures(std::function<bool(int texture)> needed) { m_textureKeepers.push_back(std::move(needed)); }
    /// Happens at the end of every record. Not to be called while an index is on its way into a shape.
    void freeTextures();

private:
    struct AppState {
        std::function<QByteArray()> get;
        std::function<void(const QByteArray &)> set;
    };

    template <class T> void note(Changes<T> &changes, int index, const Ref<T> &old, const Ref<T> &value)
    {
        if (m_enabled)
            changes.try_emplace(index, Touched<T>{old, {}});
        else if (const auto touched = changes.find(index); touched != changes.end())
            touched->second.before = merged(touched->second.before, old, value);
    }
    template <class T> void noteTextures(const T *, const T *) {}
    void noteTextures(const PartData *old, const PartData *now);
    void noteTextures(const ModelData *old, const ModelData *now);
    template <class T> void searchFree();
    void countIndices();

    using Steps = std::deque<std::unique_ptr<UndoStep>>; // newest last

    std::unique_ptr<UndoStep> newStep(int id, const OperationTag &tag, int level) const;
    void close(UndoStep &step);
    void closeRecord();
    void addLooking(std::unique_ptr<UndoStep> step);
    void reachBack(UndoStep &step, const UndoStep &former);
    int travel(int steps, bool back, int level);
    void apply(std::unique_ptr<UndoStep> &step, bool back);
    void mendTree(const UndoStep &step);
    void drop(Steps &steps, size_t edits);
    void forget(const UndoStep &step);
    bool namesTexture(int texture) const;

    SceneData &m_scene;
    SceneCache m_cache{m_scene};
    std::function<void()> m_settled;
    std::unique_ptr<UndoStep> m_open, m_aside;
    bool m_asideTakenBack = false;
    Steps m_done, m_undone;
    std::map<int, AppState> m_appStates;
    std::tuple<Indices<PartData>, Indices<ModelData>, Indices<AttributeData>, Indices<ColorData>, Indices<TextureData>,
               Indices<LightData>, Indices<CameraData>, Indices<LeadData>>
        m_indices;
    std::vector<std::function<bool(int)>> m_textureKeepers;
    std::set<int> m_looseTextures; // something stopped showing them
    bool m_enabled = true;
    int m_depth = 32, m_lastId = 0;
};

} // namespace engine
