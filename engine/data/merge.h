#pragma once
// Carries the difference between two states of a value over to a third one. Undo uses it where a value was
// changed outside the history: only what the step changed goes back, and the rest stays as it is now.

#include "engine/data/fields.h"

#include <algorithm>
#include <unordered_map>

namespace engine
{

inline int listKey(int index) { return index; }
inline quint64 listKey(const Ref<ShapeData> &shape) { return shape->id; }

/// What went from the list goes, what came is put behind the entry that it follows in `to`, and when the
/// order changed, the entries take the new one.
template <class T> void mergeList(std::vector<T> &now, const std::vector<T> &from, const std::vector<T> &to)
{
    std::unordered_map<decltype(listKey(now[0])), int> inFrom, inTo;
    for (const T &entry : from)
        inFrom.emplace(listKey(entry), int(inFrom.size()));
    for (const T &entry : to)
        inTo.emplace(listKey(entry), int(inTo.size()));
    std::erase_if(now, [&](const T &entry) { return inFrom.count(listKey(entry)) && !inTo.count(listKey(entry)); });

    const auto find = [&](const T &entry) {
        return std::find_if(now.begin(), now.end(), [&](const T &n) { return listKey(n) == listKey(entry); });
    };
    for (size_t i = 0; i < to.size(); ++i) {
        if (inFrom.count(listKey(to[i])) || find(to[i]) != now.end())
            continue;
        auto place = now.begin();
        for (size_t before = i; before-- > 0;) {
            if (const auto at = find(to[before]); at != now.end()) {
                place = at + 1;
                break;
            }
        }
        now.insert(place, to[i]);
    }

    int last = -1;
    bool ordered = true;
    for (const T &entry : from)
        if (const auto at = inTo.find(listKey(entry)); at != inTo.end()) {
            ordered = ordered && at->second > last;
            last = at->second;
        }
    if (ordered)
        return;
    std::vector<size_t> places;
    std::vector<T> known;
    for (size_t i = 0; i < now.size(); ++i)
        if (inTo.count(listKey(now[i]))) {
            places.push_back(i);
            known.push_back(now[i]);
        }
    std::stable_sort(known.begin(), known.end(),
                     [&](const T &a, const T &b) { return inTo[listKey(a)] < inTo[listKey(b)]; });
    for (size_t i = 0; i < places.size(); ++i)
        now[places[i]] = known[i];
}

template <class T> void merge(T &now, const T &from, const T &to);

/// The value that a table gets when `from` becomes `to` there but something else stands there now.
template <class T> Ref<T> merged(const Ref<T> &now, const Ref<T> &from, const Ref<T> &to)
{
    if (now == from)
        return to;
    if (!now || !to || !from) // gone meanwhile, to be taken out, or there already
        return from && !to ? nullptr : now;
    if (from == to)
        return now;
    auto value = std::make_shared<T>(*now);
    merge(*value, *from, *to);
    return value;
}

inline void merge(std::vector<int> &now, const std::vector<int> &from, const std::vector<int> &to)
{
    mergeList(now, from, to);
}
inline void merge(std::vector<Ref<ShapeData>> &now, const std::vector<Ref<ShapeData>> &from,
                  const std::vector<Ref<ShapeData>> &to)
{
    mergeList(now, from, to);
    std::unordered_map<quint64, Ref<ShapeData>> before, after;
    for (const auto &shape : from)
        before[shape->id] = shape;
    for (const auto &shape : to)
        after[shape->id] = shape;
    for (auto &shape : now)
        if (before.count(shape->id) && after.count(shape->id))
            shape = merged(shape, before[shape->id], after[shape->id]);
}
template <class K, class V> void merge(std::map<K, V> &now, const std::map<K, V> &from, const std::map<K, V> &to)
{
    const auto take = [&](const std::map<K, V> &keys) {
        for (const auto &[key, unused] : keys) {
            const auto n = now.find(key);
            const auto f = from.find(key), t = to.find(key);
            const bool left = n == now.end() ? f == from.end() : f != from.end() && same(n->second, f->second);
            if (!left)
                continue;
            if (t != to.end())
                now.insert_or_assign(key, t->second);
            else if (n != now.end())
                now.erase(n);
        }
    };
    take(from);
    take(to);
}
template <class T> void merge(T &now, const T &from, const T &to)
{
    if constexpr (HasFields<T> && !std::same_as<T, CameraData> && !std::same_as<T, ColorRecord>) {
        std::apply(
            [&](auto &...n) {
                std::apply([&](auto &...f) { std::apply([&](auto &...t) { (merge(n, f, t), ...); }, fields(to)); },
                           fields(from));
            },
            fields(now));
    } else if constexpr (std::is_array_v<T>) {
        for (size_t i = 0; i < std::size(now); ++i)
            merge(now[i], from[i], to[i]);
    } else if (same(now, from)) {
        now = to;
    }
}

} // namespace engine
