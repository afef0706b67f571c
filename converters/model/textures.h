#pragma once
// The pictures that go beside an exported model.

#include "converters/model/model.h"

namespace converters
{

/// Whether one sees through the black of its picture.
bool isCutOut(const engine::RenderMaterial &material);

/// Adds the material's picture as JPEG or PNG, and gives its path; empty when it has none. The name comes from the
/// content, so several models may share a folder.
QString addTexture(Files &files, const engine::RenderScene &scene, const engine::RenderMaterial &material);

} // namespace converters
