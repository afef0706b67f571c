#pragma once
// What the sources about colours and textures share.

#include "engine/core/state.h"

namespace engine
{

/// A picture of these bytes, the one that the scene already holds if there is one. Null when they are no picture.
Ref<Picture> sharedPicture(const QString &name, const QByteArray &file);

/// A texture with the mapping and the surface values of its material data, if there are any.
TextureData textureOf(Ref<Picture> picture, const QByteArray &materialData);
/// Nothing when the file cannot be read or is a colour.
std::optional<TextureData> readTexture(const QString &path);

/// Coordinates that follow the mapping which the texture has now.
Ref<TextureCoordinates> coordinatesFor(int texture);
/// In degrees; see Qmi_GetGrainTurn.
int grainTurn(const ShapeData &shape, const TextureData &texture);
/// Coordinates of the shape's own that no longer fit its surface give way to computed ones.
void refitCoordinates(ShapeData &shape);

/// The face shows its colour, if it has one, or what the shape wears.
void removeTexture(ShapeData &shape, int face);

/// Colours, textures and their coordinates.
void takeLooks(ShapeData &shape, const ShapeData &from);

/// The index of an equal colour or texture of the scene, else of a new one.
template <class T> int placeOf(Table<T> SceneData::*table, const T &value)
{
    const Table<T> &values = scene().*table;
    for (int i = values.next(0); i >= 0; i = values.next(i + 1))
        if (same(*values.get(i), value))
            return i;
    return create(table, value);
}

} // namespace engine
