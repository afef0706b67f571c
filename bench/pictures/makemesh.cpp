// Writes one mesh of a million triangles as a design file, as a binary scene script, and as a binary PLY file for
// other viewers.

#include "engine/files.h"
#include "engine/packed.h"
#include "engine/scene.h"
#include "engine/script/scenescript.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "platform/files.h"

#include <QCoreApplication>
#include <numbers>

namespace
{
/// A ring with ripples.
PolygonMesh ring(int around, int across)
{
    PolygonMesh mesh;
    // Indices wrap in both directions, so the last row and column join the first and the surface
    // closes without doubled vertices. With 1000 around and 500 across, vertex(1000, 3) is 3 and
    // vertex(999, 500) is 499500. The formula relies on the vertices being pushed row by row, as
    // the loops below do.
    const auto vertex = [&](int i, int j) { return i % around * across + j % across; };
    for (int i = 0; i < around; ++i)
        for (int j = 0; j < across; ++j) {
            const double u = 2 * std::numbers::pi * i / around, v = 2 * std::numbers::pi * j / across;
            // The tube varies between 920 and 1080, so the radius stays between 1420 and 3580 and
            // the hole in the middle remains open.
            const double tube = 1000 + 80 * std::sin(24 * u) * std::sin(12 * v), radius = 2500 + tube * std::cos(v);
            mesh.vertices.push_back(glm::vec3(radius * std::cos(u), radius * std::sin(u), tube * std::sin(v)));
            // Each cell gives two triangles along a shared diagonal, hence 1000 × 500 × 2 =
            // 1,000,000. Faces may name vertices that later turns of the loops add.
            mesh.faces.push_back({{vertex(i, j), vertex(i + 1, j), vertex(i + 1, j + 1)}, {}, 0});
            mesh.faces.push_back({{vertex(i, j), vertex(i + 1, j + 1), vertex(i, j + 1)}, {}, 0});
        }
    return mesh;
}

QByteArray plyFile(const PolygonMesh &mesh)
{
    PackedWriter file;
    file.bytes = QString::asprintf("ply\nformat binary_little_endian 1.0\nelement vertex %zu\nproperty float x\n"
                                   "property float y\nproperty float z\nelement face %zu\n"
                                   "property list uchar int vertex_indices\nend_header\n",
                                   mesh.vertices.size(), mesh.faces.size())
                     .toLatin1();
    for (const Vec3 &vertex : mesh.vertices)
        file.float32(vertex);
    for (const PolygonFace &face : mesh.faces) {
        // The header declares the corner count as one byte and the indices as 32-bit integers, so
        // a face may have at most 255 corners.
        file.bytes += char(face.corners.size());
        for (const int corner : face.corners)
            file.int32(corner);
    }
    return file.bytes;
}
} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() != 4) {
        fputs("usage: make-mesh DESIGN PLY SCRIPT\n", stderr);
        return 2;
    }
    const Engine own;
    const PolygonMesh mesh = ring(1000, 500);
    const int model = Qmi_CreateModel();
    Qmi_AddModel(0, model);
    Qmi_AddPolyhedron(model, mesh, {}, 0, -1);
    RXPrimitiveShape shape;
    shape.parameters = PolyhedronParameter{{}, std::make_shared<engine::SurfaceMesh>(engine::surfaceMesh(mesh))};
    RXFrame part;
    part.AddShape(shape);
    RXScene script;
    script.unit = 0;
    script.SetRoot(part);
    // The first failure ends the chain and the remaining files are not written. The result
    // converts to 0 when all three were saved and to 1 otherwise.
    return Qmi_SaveFile(0, arguments[1], {}) < 0 || !script.Save(arguments[3], true) ||
           replaceFile(arguments[2], plyFile(mesh)) != WriteResult::Done;
}
