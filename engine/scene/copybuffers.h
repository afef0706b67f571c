#pragma once
// What was copied or cut last, as it was then. Nothing that happens to its design later makes a difference, not even
// another design in its place. Each holds an excerpt, which shares its values with the scene and costs next to nothing.

#include "engine/data/scenedata.h"

#include <functional>

namespace engine
{

struct CopyBuffers {
    struct Parts {
        std::shared_ptr<const SceneData> scene;
        int part = -1;
        bool link = false; // pasted parts share the models of the original
    } parts;
    std::function<int(int model)> shape; // adds another copy
};

} // namespace engine
