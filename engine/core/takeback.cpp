/*
 * Takes earlier changes back out of the scene and keeps what was done between them. First it
 * gathers what the changes moved and what moved in the gaps between them; a part or shape found in
 * both makes it return false before anything is written. Then each table is rebuilt from `start`,
 * and only its differences from the present scene go into the history. The changes must come
 * oldest first, with `start` as the state reached after the last.
 */
#include "engine/takeback.h"

#include "engine/core/state.h"

#include <set>

using namespace engine;

namespace
{
/// Parts by their indices, shapes by their ids behind the index of their model.
using Things = std::set<std::pair<int, quint64>>;

/// Whether it came, went, moved or has another body.
template <class T> bool isElsewhere(const Ref<T> &a, const Ref<T> &b)
{
    if (a == b || !a || !b)
        return a != b;
    if constexpr (std::same_as<T, ShapeData>)
        if (a->body != b->body)
            return true;
    return a->placement != b->placement;
}

template <class T> void forEachChange(const Table<T> &before, const Table<T> &after, auto &&visit)
{
    for (int i = 0; !before.isSame(after) && i < std::max(before.size(), after.size()); ++i)
        if (before.ref(i) != after.ref(i))
            visit(i, before.ref(i), after.ref(i));
}

void addMoved(Things &things, const SceneData &before, const SceneData &after)
{
    // No model has the index -1, so part 4 as (-1, 4) never meets a shape of model 4.
    constexpr int Part = -1;
    forEachChange(before.parts, after.parts, [&](int part, const auto &was, const auto &is) {
        if (isElsewhere(was, is))
            things.emplace(Part, part);
    });
    forEachChange(before.models, after.models, [&](int model, const auto &was, const auto &is) {
        std::map<quint64, Ref<ShapeData>> shapes;
        for (const Ref<ShapeData> &shape : was ? was->shapes : std::vector<Ref<ShapeData>>())
            shapes[shape->id] = shape;
        for (const Ref<ShapeData> &shape : is ? is->shapes : std::vector<Ref<ShapeData>>()) {
            const auto former = shapes.find(shape->id);
            if (former == shapes.end() || isElsewhere(former->second, shape))
                things.emplace(model, shape->id);
            if (former != shapes.end())
                shapes.erase(former);
        }
        // Shapes found in the new value were erased above, so those left over are gone from the
        // model.
        for (const auto &[id, gone] : shapes)
            things.emplace(model, id);
    });
}
} // namespace

bool Qmi_TakeBack(std::span<const SceneChange> changes, const SceneData &start)
{
    const SceneData now = scene();
    Things own, others;
    // What was done since `start` counts as own: the rebuilt tables begin at `start`, so it is
    // dropped as well.
    addMoved(own, start, now);
    const SceneData *next = &start;
    // With changes A and B, the gaps are B.after to `start`, then A.after to B.before.
    for (size_t i = changes.size(); i-- > 0; next = changes[i].before.get()) {
        addMoved(own, *changes[i].before, *changes[i].after);
        addMoved(others, *changes[i].after, *next);
    }
    if (std::ranges::any_of(others, [&](const auto &thing) { return own.contains(thing); }))
        return false;
    const auto takeBack = [&]<class T>(Table<T> SceneData::*table) {
        Table<T> former = start.*table;
        for (size_t i = changes.size(); i-- > 0;)
            forEachChange((*changes[i].before).*table, (*changes[i].after).*table,
                          [&](int index, const Ref<T> &was, const Ref<T> &is) {
                              // The step runs backwards, from `is` to `was`; fields that the
                              // change left alone keep their later values.
                              former.set(index, merged(former.ref(index), is, was));
                          });
        forEachChange(now.*table, former, [&](int index, const Ref<T> &, const Ref<T> &value) {
            state().history.set(table, index, value);
        });
    };
    takeBack(&SceneData::textures); // which shapes are going to name
    takeBack(&SceneData::attributes);
    takeBack(&SceneData::models);
    takeBack(&SceneData::parts);
    takeBack(&SceneData::lights);
    return true;
}
