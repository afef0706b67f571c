#pragma once
// A mesh as the bytes of a model file's MESH section, and back.

#include "engine/data/surfacemesh.h"
#include "engine/files/records.h"

namespace engine
{

/// What was written can always be read: a mesh with faults is mended first.
QByteArray packMesh(const SurfaceMesh &mesh);

/// Throws a FileFault when the bytes are no sound mesh.
SurfaceMesh unpackMesh(QByteArrayView bytes);

} // namespace engine
