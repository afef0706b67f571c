#pragma once
// A polygon mesh as the bytes of a model file's MESH section, and back.

#include "engine/files/records.h"
#include "engine/shapes.h"

/// Polygons without three sound corners are left out, numbers that are not finite become 0: what was
/// written can always be read.
QByteArray packMesh(const PolygonMesh &mesh);

/// Throws a FileFault when the bytes are no sound mesh.
PolygonMesh unpackMesh(QByteArrayView bytes);
