#pragma once
// The pictures that go beside an exported model.

#include "converters/model/model.h"

namespace converters
{

struct Texture {
    QString path;       // empty: none
    bool clear = false; // its alpha channel tells how much of the surface is seen
};

/// Adds the material's picture as JPEG or PNG. The name comes from the content, so several models may share a folder.
Texture addTexture(Files &files, const engine::RenderScene &scene, const engine::RenderMaterial &material);

} // namespace converters
