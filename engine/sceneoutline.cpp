/*
 * Gives the outline of a part as seen from above. project() collects the faces of its shapes and
 * of everything below it as flat integer polygons, and Qmi_GetPartsOutline() unites them with
 * Clipper and converts the result back to millimetres. Coordinates are the part's own, so its own
 * placement is not applied.
 */
#include "engine/scene.h"

#include "engine/placement.h"
#include "engine/state.h"

#include <clipper.hpp>

namespace
{
// Clipper works on integers, so this sets the precision: 12.3456 mm becomes 12346 and comes back
// as 12.346.
constexpr double unitsOfMillimetre = 1000;

/// The polygons of everything in the part, seen from above, all winding the same way.
void project(int part, const glm::dmat4 &matrix, ClipperLib::Paths &paths)
{
    const PartData *value = scene().parts.get(part);
    if (!value)
        return;
    if (const ModelData *model = scene().models.get(value->model))
        for (const auto &shape : model->shapes) {
            const SurfaceMesh &mesh = *shape->body->surface().mesh;
            const glm::dmat4 toPart = matrix * placementMatrix(shape->placement);
            std::vector<ClipperLib::IntPoint> points;
            points.reserve(mesh.vertices.size());
            for (const Vec3 &vertex : mesh.vertices) {
                const Vec3 point = transformed(toPart, vertex) * unitsOfMillimetre;
                points.emplace_back(std::llround(point.x), std::llround(point.y));
            }
            for (int i = 0; i < mesh.polygons(); ++i) {
                ClipperLib::Path path;
                for (const int corner : mesh.polygon(i))
                    path.push_back(points[size_t(corner)]);
                // Faces turned away wind the other way. Under the nonzero rule +1 and -1 over the
                // same spot would cancel and leave a gap, so they are reversed. Upright faces have
                // no area from above and add nothing.
                const double area = ClipperLib::Area(path);
                if (area < 0)
                    ClipperLib::ReversePath(path);
                if (area != 0)
                    paths.push_back(std::move(path));
            }
        }
    for (const int child : value->children)
        if (const PartData *below = scene().parts.get(child))
            project(child, matrix * placementMatrix(below->placement), paths);
}
} // namespace

QList<QPolygonF> Qmi_GetPartsOutline(int part)
{
    ClipperLib::Paths paths, outline;
    project(part, glm::dmat4(1.0), paths);
    ClipperLib::Clipper clipper;
    clipper.AddPaths(paths, ClipperLib::ptSubject, true);
    // Holes come out as contours of their own, next to the outer ones.
    clipper.Execute(ClipperLib::ctUnion, outline, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    QList<QPolygonF> polygons;
    for (const auto &contour : outline) {
        QPolygonF polygon;
        for (const auto &point : contour)
            polygon << QPointF(double(point.X), double(point.Y)) / unitsOfMillimetre;
        polygons << polygon;
    }
    return polygons;
}
