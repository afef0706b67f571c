/*
 * Writes the triangles of a model as DXF faces, each mesh on a layer numbered after its material
 * and in one indexed colour. writeDxf() picks that colour, lets addFaces() collect the faces and
 * hide the edges between coplanar neighbours, and replaces the target only once everything is
 * written.
 */
#include "HostUtil/cad/dxffile.h"
#include "HostUtil/cad/styles.h"
#include "converters/model/model.h"
#include "platform/replacedfile.h"

#include <QFile>

using namespace engine;
using namespace Qt::StringLiterals;

namespace converters
{

namespace
{
/// DXF has no pictures: a texture is shown by its mean colour.
QColor colourOf(const RenderScene &scene, const RenderMaterial &material)
{
    const QImage picture = material.picture < 0 ? QImage() : scene.pictures[material.picture]->image();
    const Color3 &base = material.color.base;
    return picture.isNull() ? QColor::fromRgbF(float(base.r), float(base.g), float(base.b))
                            : picture.scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixelColor(0, 0);
}

// Compares plain RGB distances over the numbers 1 to 255; of equally near ones the lowest wins.
quint8 nearestNumber(const QColor &colour)
{
    constexpr quint8 BlackOnPaper = 7; // and white on a dark screen
    const auto distance = [&](quint8 number) {
        const QRgb other = IndexedColor(number);
        // An infinite distance keeps 7 from being chosen, since its look depends on the
        // background.
        if (number == BlackOnPaper)
            return HUGE_VAL;
        return glm::length(
            Vec3(qRed(other) - colour.red(), qGreen(other) - colour.green(), qBlue(other) - colour.blue()));
    };
    std::array<quint8, 255> numbers;
    std::iota(numbers.begin(), numbers.end(), quint8(1));
    return std::ranges::min(numbers, {}, distance);
}

/// The edges inside a flat face are hidden, or CAD programs would show every wall with a diagonal.
void addFaces(CDxfPrimitiveArray &faces, const RenderMesh &mesh, const CDxfPrimitive &attributes)
{
    struct Edge {
        qsizetype face;
        int number;
        Vec3 normal;
    };
    // Edges by direction. Neighbours with the same winding run along a shared edge in opposite
    // ways, so the partner of from-to is found under to-from.
    QHash<std::pair<quint32, quint32>, Edge> open;
    for (size_t first = 0; first < mesh.triangles.size(); first += 3) {
        const quint32 *corners = &mesh.triangles[first];
        auto face = cad::like<CDxfFace>(attributes);
        auto &points = face.m_corners;
        for (int i = 0; i < 4; ++i) {
            const float *p = mesh.vertices[corners[std::min(i, 2)]].position;
            points[i] = {p[0], p[1], p[2]};
        }
        // A triangle without area gives NaN here, which fails the comparison below, so its edges
        // stay visible.
        const Vec3 normal = glm::normalize(glm::cross(points[1] - points[0], points[2] - points[0]));
        for (int i = 0; i < 3; ++i) {
            const quint32 from = corners[i], to = corners[(i + 1) % 3];
            const int number = i == 2 ? 3 : i; // the fourth corner repeats the third
            const auto other = open.constFind({to, from});
            // The current face is not appended yet, so its index equals faces.size() and it cannot
            // pair with itself. The limit allows about a quarter of a degree.
            if (other != open.cend() && other->face < faces.size() && glm::dot(other->normal, normal) > 0.99999) {
                // For a wall of triangles 0-1-2 and 0-2-3, the second's side 0 meets the first's
                // side 3: the masks become 1 and 8.
                face.m_hiddenEdges |= 1 << number;
                std::get<CDxfFace>(faces[other->face]).m_hiddenEdges |= 1 << other->number;
            } else {
                open.insert({from, to}, {faces.size(), number, normal});
            }
        }
        faces.append(face);
    }
}
} // namespace

bool writeDxf(const Model &model, const QString &path)
{
    CDxfFile drawing;
    for (const RenderMesh &mesh : model.scene.meshes)
        addFaces(drawing.GetEntities(), mesh,
                 {.m_layer = u"MATERIAL%1"_s.arg(mesh.material + 1),
                  .m_color = nearestNumber(colourOf(model.scene, model.scene.materials[mesh.material]))});
    ReplacedFile file(path);
    QFile content(file.name());
    // A drawing without faces counts as failure. The flush brings out write errors still held in
    // the buffer before the file is put in place.
    if (drawing.GetEntities().isEmpty() || !content.open(QIODevice::WriteOnly) ||
        drawing.SaveDxf(content) != CadSaveResult::Written || !content.flush())
        return false;
    return file.putInPlace() == WriteResult::Done;
}

} // namespace converters
