#pragma once
// Textures of the scene, made and changed so that the data of their material files stay in step.

#include "engine/materials.h"

/// Why the file can't be a texture, in the user's words: it is gone, damaged, or too large. Empty when it can.
QString textureFault(const QString &path);

namespace RX_UTIL
{
/// Negative, and no message, for a file with a `textureFault`.
int CreateTextureFromFile(const QString &path);
int SetTextureInfo(int texture, const TextureMapping &mapping);
} // namespace RX_UTIL

namespace RX_MAIN
{
/// With `a` and `b` as the picture's own width and height, which at 90 and 270 degrees are not those on the surface.
int GetTextureInfoRotated(int texture, TextureMapping &mapping);
int SetTextureInfoRotated(int texture, const TextureMapping &mapping);

struct UsedTexture {
    int texture;
    QString path;
};
/// The picture files that the scene shows, each once.
std::vector<UsedTexture> CollectUsedTextures();
} // namespace RX_MAIN
