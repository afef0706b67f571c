#pragma once
// What is done with whole trees of parts.

#include "engine/core/history.h"
#include "engine/placement.h"

#include <span>

namespace engine
{

/// From the part's own coordinates into those of the scene, which are the root part's own: its placement
/// counts only when the scene is loaded below another part.
glm::dmat4 worldMatrix(const SceneData &scene, int part);

// A part may be resized, and so may those around it. The views show its content in real millimetres all the same: their
// coordinates on a level have the axes of its part, without what stretches them.

/// From the coordinates of a level into those of the scene.
glm::dmat4 levelMatrix(const SceneData &scene, int part);
/// From the part's own coordinates into those of its level: exactly 1 unless something stretches it.
glm::dmat4 stretchMatrix(const SceneData &scene, int part);

/// How much longer than in the part's own coordinates something is along its axes that is turned so within the part.
Vec3 stretchAlong(const SceneData &scene, int part, const Vec3 &rotation);

/// Makes `box` reach around `other` too.
void unite(std::optional<Box3> &box, const std::optional<Box3> &other);

/// The part and everything below it, depth first in child order.
std::vector<int> subtree(const SceneData &scene, int part);
/// The models of the part and of everything below it, each once.
std::vector<int> modelsWithin(const SceneData &scene, int part);
/// Whether the part is `top` or lies below it.
bool isWithin(const SceneData &scene, int part, int top);

/// Appends a new part as the last child.
int addPart(History &history, int parent, PartData part = {});
/// Takes the part out with everything below it, its lights and the models that no other part uses.
void removeTree(History &history, int part);

enum class Copies {
    Own,        // colours, textures and models of their own
    LinkModels, // the models of the original where they still exist
    KeepColors, // the colours of the original where they are still the same
};
/// Appends a copy of a part of `source` with everything below it as the last child; gives its index. Lights are
/// not copied, the program makes them from the parts' descriptions. From another design, such as a file, nothing is
/// linked: equal colours and textures of this one are used again.
int copyTree(History &history, const SceneData &source, int part, int parent, Copies copies = Copies::Own);
/// Appends copies of shapes of `source` to a model, with their colours and textures of their own; gives the number of
/// the first.
int copyShapes(History &history, const SceneData &source, const std::vector<Ref<ShapeData>> &shapes, int model);

/// The scene with nothing but these parts, everything below them and what they look like: for copies that outlast it.
std::shared_ptr<const SceneData> excerpt(const SceneData &scene, std::span<const int> parts);
/// The same with nothing but what the shapes look like.
std::shared_ptr<const SceneData> excerpt(const SceneData &scene, const std::vector<Ref<ShapeData>> &shapes);

} // namespace engine
