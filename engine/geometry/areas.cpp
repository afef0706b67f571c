/*
 * Cuts holes out of outlines and turns the areas that remain into faces of a mesh. areasOf() lets
 * Clipper do the cutting and groups the resulting contours by area; addArea() takes one such
 * group. It adds faces but no vertices, so the caller has to supply the vertices in the order of
 * the contours.
 */
#include "engine/geometry/areas.h"

#include "engine/geometry/polygons.h"

#include <algorithm>

namespace engine
{

std::vector<ClipperLib::Paths> areasOf(const ClipperLib::Paths &outlines, const ClipperLib::Paths &holes)
{
    ClipperLib::Clipper clipper;
    clipper.AddPaths(outlines, ClipperLib::ptSubject, true);
    clipper.AddPaths(holes, ClipperLib::ptClip, true);
    ClipperLib::PolyTree tree;
    clipper.Execute(ClipperLib::ctDifference, tree, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    std::vector<ClipperLib::Paths> areas;
    // GetNext() visits the whole tree. An island within a hole is again no hole, so it becomes an
    // area of its own.
    for (const ClipperLib::PolyNode *node = tree.GetFirst(); node; node = node->GetNext())
        if (!node->IsHole()) {
            areas.push_back({node->Contour});
            for (const ClipperLib::PolyNode *hole : node->Childs)
                areas.back().push_back(hole->Contour);
        }
    return areas;
}

void addArea(PolygonMesh &mesh, const ClipperLib::Paths &contours, int firstVertex, bool reversed, int face)
{
    std::vector<std::vector<int>> faces;
    // A contour without holes needs no cutting and stays one polygon, even if it is concave.
    if (contours.size() == 1) {
        faces.emplace_back(contours[0].size());
        for (size_t i = 0; i < contours[0].size(); ++i)
            faces[0][i] = int(i);
    } else {
        std::vector<std::vector<Vec2>> points;
        for (const ClipperLib::Path &contour : contours) {
            points.emplace_back();
            for (const ClipperLib::IntPoint &p : contour)
                points.back().push_back({double(p.X), double(p.Y)});
        }
        Triangulator triangulator;
        const std::vector<int> &triangles = triangulator.cut(points);
        // Rounding to the grid can make edges cross just beside a corner, which then stands for the crossing.
        std::vector<int> corners;
        // At first each point stands for itself. Points that the triangulator adds are numbered
        // after them: with two contours of 4 points, the first blend is number 8 and is replaced
        // by the corner that weighs most in it.
        for (const ClipperLib::Path &contour : contours)
            for (size_t i = 0; i < contour.size(); ++i)
                corners.push_back(int(corners.size()));
        for (const Triangulator::Blend &blend : triangulator.blends())
            corners.push_back(corners[blend.from[std::ranges::max_element(blend.weight) - blend.weight]]);
        for (size_t i = 0; i < triangles.size(); i += 3) {
            const int a = corners[triangles[i]], b = corners[triangles[i + 1]], c = corners[triangles[i + 2]];
            // Replacing a crossing by a corner can make two corners of a triangle equal, and
            // nothing is left of it.
            if (a != b && b != c && c != a)
                faces.push_back({a, b, c});
        }
    }

    // Contours of 4 and 3 points give 1, 2, 3, 0, 5, 6, 4.
    std::vector<int> next; // along the contours
    for (const ClipperLib::Path &contour : contours) {
        const int begin = int(next.size()), count = int(contour.size());
        for (int i = 0; i < count; ++i)
            next.push_back(begin + (i + 1) % count);
    }
    for (std::vector<int> &polygon : faces) {
        if (reversed)
            std::reverse(polygon.begin(), polygon.end());
        PolygonFace made;
        made.group = face;
        for (size_t i = 0; i < polygon.size(); ++i) {
            const int from = polygon[i], to = polygon[(i + 1) % polygon.size()];
            made.corners.push_back(firstVertex + from);
            // An edge is real if it runs along a contour in either direction, as `reversed` turns
            // the direction round. Cuts between triangles are not.
            made.realEdge.push_back(next[from] == to || next[to] == from);
        }
        mesh.faces.push_back(std::move(made));
    }
}

} // namespace engine
