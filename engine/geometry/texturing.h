#pragma once
// How pictures lie on surfaces. TextureCoordinates (scenedata.h) say how; everything here follows from them:
//
//   computing for a shape or face   TextureUse{texture, coordinates with the texture's mapping and offset}
//   computing over a part           the same with `part` set
//   holding what a shape shows      held = true, own = textureCoordinates(shape)
//   a mesh that brings coordinates  held = true, own empty
//   other size of the picture       factor
//
// When the size or the parameters of a shape change, nothing needs to be done.

#include "engine/data/scenedata.h"

namespace engine
{

/// The texture coordinates of a shape as it is drawn: one for each corner of its surface, polygon after
/// polygon. Faces with a texture of their own follow that one, the others the shape's.
std::vector<Vec2> textureCoordinates(const ShapeData &shape);

/// What a picture is fitted to: a part as a whole, else the shape, or the face that uses it.
PartTarget targetOf(const TextureCoordinates &how, const ShapeData &shape, int face);
/// After the shape was made larger or smaller or was cut: its pictures lie where they did, and go on from there.
void keepPictures(ShapeData &shape, const ShapeData &before);

/// Whether the shape shows coordinates of its own: they are marked so and fit the surface as it is now.
bool holdsCoordinates(const ShapeData &shape);

} // namespace engine
