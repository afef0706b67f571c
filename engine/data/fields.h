/*
 * Unpacks each value by structured binding and ties its members into a tuple, which same() here
 * and merge() in merge.h walk in step. HasFields tells such types from the rest. same() picks its
 * way of comparing by type and calls itself for members, entries and what references point to,
 * until it reaches types that it compares with their own operator.
 */
#pragma once
// The fields of the scene's values as tuples of references, so that code which treats all fields alike
// (comparing, merging) needs no list of its own. A field that is missing here does not compile.

#include "engine/data/scenedata.h"

#include <concepts>
#include <tuple>

namespace engine
{

// Ignores const, so one overload serves both: a const value gives const references, a changeable
// one gives references through which merge() writes.
template <class V, class T>
concept Is = std::same_as<std::remove_const_t<V>, T>;

// The names bind by position, so they must follow the order of declaration in PartData, whatever
// they are called: `group` is visibleGroup, `symbol` is planSymbol. The compiler checks only how
// many are bound; a name left out of std::tie would silently escape comparing and merging.
auto fields(Is<PartData> auto &value)
{
    auto &[parent, children, name, placement, model, group, layer, workId, workFlags, environmentMap, route, sensors,
           poseTime, poseShown, litParts, effectLayer, wizard, anchorUrl, anchorText, inlineUrl, inlineNumber, symbol,
           gridLines, tcdn, ptpl, lists, blocks, headerBlocks] = value;
    return std::tie(parent, children, name, placement, model, group, layer, workId, workFlags, environmentMap, route,
                    sensors, poseTime, poseShown, litParts, effectLayer, wizard, anchorUrl, anchorText, inlineUrl,
                    inlineNumber, symbol, gridLines, tcdn, ptpl, lists, blocks, headerBlocks);
}
// The id takes part, so two shapes with different ids are never the same. keptMesh and joined
// always compare equal, so they never make a difference in same().
auto fields(Is<ShapeData> auto &value)
{
    auto &[id, name, placement, body, option, color, texture, faceLooks, solidLooks, locks, plugin, anchorUrl,
           anchorText, inlineUrl, inlineNumber, blocks, keptMesh, joined] = value;
    return std::tie(id, name, placement, body, option, color, texture, faceLooks, solidLooks, locks, plugin, anchorUrl,
                    anchorText, inlineUrl, inlineNumber, blocks, keptMesh, joined);
}
auto fields(Is<ModelData> auto &value)
{
    auto &[name, shapes, motion, attribute] = value;
    return std::tie(name, shapes, motion, attribute);
}
auto fields(Is<AttributeData> auto &value)
{
    auto &[hasTexts, text, counted, maker, files] = value;
    return std::tie(hasTexts, text, counted, maker, files);
}
auto fields(Is<ColorData> auto &value)
{
    auto &[name, record, blocks] = value;
    return std::tie(name, record, blocks);
}
auto fields(Is<ColorRecord> auto &value) // its operator== compares in the precision of files
{
    auto &[dark, base, specular, emission, opacity, refraction, mirror, highlight, mirrorFlag] = value;
    return std::tie(dark, base, specular, emission, opacity, refraction, mirror, highlight, mirrorFlag);
}
auto fields(Is<TextureData> auto &value)
{
    auto &[name, path, pathSize, picture, mapping, offset, surface, specular, emission, highlight, bumpKind, bumpValue,
           blocks] = value;
    return std::tie(name, path, pathSize, picture, mapping, offset, surface, specular, emission, highlight, bumpKind,
                    bumpValue, blocks);
}
auto fields(Is<LightData> auto &value)
{
    auto &[name, record, on, shadowMode, part] = value;
    return std::tie(name, record, on, shadowMode, part);
}
// merge() leaves this overload aside and replaces a camera as a whole, so that view and angles
// stay together; same() does use it.
auto fields(Is<CameraData> auto &value)
{
    auto &[view, angles, anglesKnown, projection, width, height] = value;
    return std::tie(view, angles, anglesKnown, projection, width, height);
}
auto fields(Is<LeadData> auto &value)
{
    auto &[type, keys, actions, begun, stops] = value;
    return std::tie(type, keys, actions, begun, stops);
}
auto fields(Is<DocumentData> auto &value)
{
    auto &[camera, center, unitFactor, drawOptions, background, backPicture, backColors, gridLines, gridInterval,
           thicknesses, currentColor] = value;
    return std::tie(camera, center, unitFactor, drawOptions, background, backPicture, backColors, gridLines,
                    gridInterval, thicknesses, currentColor);
}

// True just for types with an overload above. A type without one, such as MotionData, is compared
// by its operator== and merged as one piece.
template <class T>
concept HasFields = requires(const T &value) { fields(value); };

template <class T> constexpr bool isRef = false;
template <class T> constexpr bool isRef<Ref<T>> = true;
template <class T> constexpr bool isVector = false;
template <class T> constexpr bool isVector<std::vector<T>> = true;
template <class T> constexpr bool isMap = false;
template <class K, class V> constexpr bool isMap<std::map<K, V>> = true;

/// Whether two values are the same, number for number, whether they are shared or not.
template <class T> bool same(const T &a, const T &b)
{
    const auto sameEntry = [](const auto &x, const auto &y) { return same(x, y); };
    // The order of the branches matters: special types come before the general tests that would
    // also accept them or fail to compile. A body is compared by what it was made from, not by the
    // surface and mesh computed later.
    if constexpr (std::same_as<T, ShapeBody>) {
        return a.kind == b.kind && a.parameters == b.parameters && a.size == b.size;
    } else if constexpr (std::same_as<T, TextureUse>) {
        return a.texture == b.texture && same(a.coordinates, b.coordinates);
    } else if constexpr (std::same_as<T, LeadKey>) {
        return a.duration == b.duration && same(a.camera, b.camera);
    } else if constexpr (HasFields<T>) {
        // Compares the tuples pair by pair and stops at the first difference. Coming before the
        // last branch, it also bypasses the operator== of ColorRecord, so colours are compared
        // exactly.
        return std::apply(
            [&](auto &...x) { return std::apply([&](auto &...y) { return (same(x, y) && ...); }, fields(b)); },
            fields(a));
    } else if constexpr (std::is_array_v<T>) {
        // Both have the same type and so the same length; a plain == would compare addresses.
        return std::equal(std::begin(a), std::end(a), std::begin(b));
    } else if constexpr (std::same_as<T, Ref<Picture>>) {
        // Name and digest stand for the bytes, which need not be read again.
        return a == b || (a && b && a->name == b->name && a->digest == b->digest);
    } else if constexpr (isRef<T>) {
        // Shared values are settled by the pointer alone. Otherwise both must exist and have the
        // same content; null equals only null.
        return a == b || (a && b && same(*a, *b));
    } else if constexpr (isVector<T>) {
        // Lengths count as well, and so does the order: the same shapes in another order make a
        // different model.
        return std::equal(a.begin(), a.end(), b.begin(), b.end(), sameEntry);
    } else if constexpr (isMap<T>) {
        return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                          [&](auto &x, auto &y) { return x.first == y.first && sameEntry(x.second, y.second); });
    } else {
        return a == b;
    }
}

} // namespace engine
