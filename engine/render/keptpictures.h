#pragma once
// Decoded pictures are kept for all scenes together, up to a budget of several hundred MiB that takes hours of work to
// fill. Whoever looks for growing memory has them forgotten first; what is in use stays with its users.

namespace engine
{
void forgetDecodedPictures();
void forgetTexturePictures();
} // namespace engine
