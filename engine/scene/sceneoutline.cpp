/*
 * Computes the outline of a part and everything below it as seen from above, in millimetres of the
 * part's own coordinates. The meshes are first flattened into integer polygons that all wind the
 * same way, then united by halves with Clipper, then rid of slivers and turned back into Qt
 * polygons. Holes come out as contours of their own beside the outer ones.
 */
#include "engine/scene.h"

#include "engine/core/state.h"
#include "engine/placement.h"

#include <clipper.hpp>

using namespace engine;

namespace
{
// Clipper works on integers, so a unit is a thousandth of a millimetre. The limit of 1e12 mm
// becomes 1e15 units, which still fits a 64-bit integer.
constexpr double unitsOfMillimetre = 1000, farthest = 1e12;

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
                const Vec3 point = glm::clamp(transformed(toPart, vertex), -farthest, farthest) * unitsOfMillimetre;
                // After the clamp no infinities are left, so the sum is NaN only if a coordinate
                // is. Such a point goes to the origin, because rounding NaN to an integer has no
                // defined result.
                const bool known = !std::isnan(point.x + point.y);
                points.emplace_back(known ? std::llround(point.x) : 0, known ? std::llround(point.y) : 0);
            }
            for (int i = 0; i < mesh.polygons(); ++i) {
                ClipperLib::Path path;
                for (const int corner : mesh.polygon(i))
                    path.push_back(points[size_t(corner)]);
                const double area = ClipperLib::Area(path);
                // Faces seen from behind wind the other way. Left so, they would cancel those in
                // front under the non-zero rule and tear holes into the outline; faces seen
                // edge-on have no area and are dropped.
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

/// Neighbours are united first: all at once, Clipper would cross every edge with every other.
ClipperLib::Paths united(std::span<const ClipperLib::Path> paths)
{
    constexpr size_t few = 32;
    ClipperLib::Clipper clipper;
    // A hundred paths are split into 50 and 50, then into four groups of 25, which are united
    // directly.
    if (paths.size() <= few) {
        for (const ClipperLib::Path &path : paths)
            clipper.AddPath(path, ClipperLib::ptSubject, true);
    } else {
        clipper.AddPaths(united(paths.first(paths.size() / 2)), ClipperLib::ptSubject, true);
        clipper.AddPaths(united(paths.subspan(paths.size() / 2)), ClipperLib::ptSubject, true);
    }
    ClipperLib::Paths outline;
    // Holes found in the halves are wound against their outer contours, so they stay open when the
    // halves are joined by this rule.
    clipper.Execute(ClipperLib::ctUnion, outline, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    return outline;
}
} // namespace

QList<QPolygonF> Qmi_GetPartsOutline(int part)
{
    ClipperLib::Paths paths;
    project(part, glm::dmat4(1.0), paths);
    ClipperLib::Paths outline = united(paths);
    ClipperLib::CleanPolygons(outline, 2); // rounding at crossings leaves slivers
    std::erase_if(outline, [](const ClipperLib::Path &contour) {
        // The limit is 10000 square units, or 0.01 square millimetres. The absolute value is
        // needed because holes have negative areas.
        return std::abs(ClipperLib::Area(contour)) < unitsOfMillimetre * unitsOfMillimetre / 100;
    });
    QList<QPolygonF> polygons;
    for (const auto &contour : outline) {
        QPolygonF polygon;
        for (const auto &point : contour)
            polygon << QPointF(double(point.X), double(point.Y)) / unitsOfMillimetre;
        polygons << polygon;
    }
    return polygons;
}
