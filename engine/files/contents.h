#pragma once
// Which objects of a scene go into a file of one part, and the places that they get there.

#include "engine/data/scenedata.h"

namespace engine
{

class Places
{
public:
    /// The place of the object, which gets the next one when it has none yet. -1 for -1.
    int add(int index);
    /// -1 for objects left out.
    int of(int index) const { return index >= 0 && index < int(m_places.size()) ? m_places[index] : -1; }
    const std::vector<int> &indices() const { return m_indices; }

private:
    std::vector<int> m_indices, m_places;
};

struct SceneContents {
    bool whole = false; // with lights, views, paths and background
    Places parts;       // the part itself, then everything below it, depth first
    Places models, colors, textures;
};
SceneContents contentsOf(const SceneData &scene, int part);

} // namespace engine
