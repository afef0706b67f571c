#include "converters/model/textures.h"
#include "engine/views/projection.h"

#include <QTextStream>
#include <glm/gtc/quaternion.hpp>

using namespace engine;
using namespace Qt::StringLiterals;

namespace converters
{

namespace
{
constexpr double Metres = 0.001;

QTextStream &operator<<(QTextStream &out, const Vec3 &v) { return out << v.x << ' ' << v.y << ' ' << v.z; }
QTextStream &operator<<(QTextStream &out, const Color3 &c) { return out << Vec3(c.r, c.g, c.b); }

QString quoted(QString text)
{
    text.removeIf([](QChar c) { return c < u' '; });
    return u'"' + text.replace(u'\\', u"\\\\"_s).replace(u'"', u"\\\""_s) + u'"';
}

void writeView(QTextStream &out, const CameraData &camera)
{
    const View &view = camera.view;
    const ViewAxes axes = viewAxes(view);
    const glm::dquat turn = glm::quat_cast(glm::dmat3(axes.right, axes.up, -axes.forward));
    // A view's angle is that of the width, VRML's that of the height. It knows no parallel views.
    const double half = camera.projection == ParallelView
                            ? camera.width / 2 / std::max(view.distance, 1.0)
                            : std::tan(glm::radians(std::clamp(view.fieldOfView, 1.0, 179.0)) / 2);
    const double angle = 2 * std::atan(half * camera.height / camera.width);
    out << "Viewpoint { description " << quoted(view.name) << " position " << view.eye * Metres << " orientation "
        << glm::axis(turn) << ' ' << glm::angle(turn) << " fieldOfView " << angle << " }\n";
}

void writeShape(QTextStream &out, const RenderMesh &mesh, const ColorRecord &colour, const QString &texture)
{
    out << "Shape {\nappearance Appearance { material Material { diffuseColor "
        << (texture.isEmpty() ? colour.base : Color3{1, 1, 1}) << " specularColor " << colour.specular
        << " emissiveColor " << colour.emission << " shininess " << colour.highlight << " transparency "
        << 1 - colour.opacity << " }";
    if (!texture.isEmpty())
        out << " texture ImageTexture { url " << quoted(texture) << " }";
    out << " }\ngeometry IndexedFaceSet { solid FALSE creaseAngle 0.8\ncoord Coordinate { point [\n";
    for (const auto &[p, normal, t] : mesh.vertices)
        out << Vec3(p[0], p[1], p[2]) * Metres << ",\n";
    if (!texture.isEmpty()) {
        out << "] }\ntexCoord TextureCoordinate { point [\n";
        for (const auto &[p, normal, t] : mesh.vertices)
            out << t[0] << ' ' << t[1] << ",\n";
    }
    out << "] }\ncoordIndex [\n";
    for (size_t i = 0; i < mesh.triangles.size(); ++i)
        out << mesh.triangles[i] << (i % 3 == 2 ? " -1\n" : " ");
    out << "] }\n}\n";
}
} // namespace

Files vrmlFiles(const Model &model, const QString &fileName)
{
    const RenderScene &scene = model.scene;
    if (scene.meshes.empty())
        return {};
    Files files{{fileName, {}}};
    QByteArray text;
    QTextStream out(&text);
    out << "#VRML V2.0 utf8\nWorldInfo { title " << quoted(model.name) << " }\nBackground { skyColor "
        << scene.backColor << " }\n";
    out << "Transform { rotation 1 0 0 -1.570796 children [\n"; // VRML's Y is up
    for (const CameraData &view : model.views)
        writeView(out, view);
    for (const RenderMesh &mesh : scene.meshes) {
        const RenderMaterial &material = scene.materials[mesh.material];
        writeShape(out, mesh, material.color, addTexture(files, scene, material).path);
    }
    out << "] }\n" << Qt::flush;
    files[0].second = text;
    return files;
}

} // namespace converters
