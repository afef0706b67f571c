/*
 * Splits the faces of a mesh along an outline and sorts the pieces into what remains and what is
 * taken out. Faces are carried into the plane of the outline, where Clipper cuts their flat
 * projection in whole units. A facet then gives the cut corners their depth back from its own
 * plane, and they return to the scene. Two joiners gather the pieces, one for the remaining mesh
 * and one for the inlay, and merge corners that rounding has set apart.
 */
#include "library/inlay.h"

#include <array>
#include <clipper.hpp>
#include <functional>

namespace workshop
{
namespace
{
using namespace ClipperLib;
constexpr double Units = 1000;  // of Clipper in a millimetre
// The lift divides by this part of the normal, so at the limit an error in the plane grows about
// 25 times in depth.
constexpr double Facing = 0.04; // less of it turned to the eye counts as the other side

IntPoint toUnits(const Vec3 &point) { return {std::llround(point.x * Units), std::llround(point.y * Units)}; }

Paths areaOf(const std::vector<Vec3> &outline, double lineWidth)
{
    Path path;
    for (const Vec3 &point : outline)
        path.push_back(toUnits(point));
    Paths area;
    // A line is widened by half its width to either side and ends flush at its end points: a width
    // of 6 mm gives an offset of 3000 units.
    if (lineWidth > 0) {
        ClipperOffset line;
        line.AddPath(path, jtMiter, etOpenButt);
        line.Execute(area, lineWidth / 2 * Units);
    } else {
        // With the non-zero rule the outline may be drawn in either direction.
        SimplifyPolygon(path, area, pftNonZero);
    }
    return area;
}

// The result is a flat list in which a hole is a path of its own, told from an outer edge by its
// orientation.
Paths clipped(ClipType how, const Path &polygon, const Paths &area)
{
    Clipper clipper;
    clipper.AddPath(polygon, ptSubject, true);
    clipper.AddPaths(area, ptClip, true);
    Paths result;
    clipper.Execute(how, result, pftNonZero, pftNonZero);
    return result;
}

/// Adds polygons to a mesh whose vertices meet, although each cut rounds a little.
class Joiner
{
public:
    explicit Joiner(PolygonMesh &mesh) : m_mesh(mesh) {}
    void add(const std::vector<Vec3> &polygon)
    {
        std::vector<int> corners;
        // A corner that merges with the one before it or with the first is dropped, so a sliver
        // falls below three corners and leaves no face.
        for (const Vec3 &point : polygon)
            if (const int corner = at(point); corners.empty() || (corner != corners.back() && corner != corners[0]))
                corners.push_back(corner);
        if (corners.size() > 2)
            m_mesh.faces.push_back({std::move(corners), {}, 0});
    }

private:
    int at(const Vec3 &point)
    {
        // Well above the 0.001 mm grid of the cuts, so the same cut corner reached from two
        // neighbouring faces gets one index.
        constexpr double Same = 0.012;
        const auto found = std::ranges::find_if(m_mesh.vertices,
                                                [&](const Vec3 &other) { return glm::distance(point, other) < Same; });
        if (found != m_mesh.vertices.end())
            return int(found - m_mesh.vertices.begin());
        m_mesh.vertices.push_back(glm::vec3(point));
        return int(m_mesh.vertices.size()) - 1;
    }
    PolygonMesh &m_mesh;
};

/// One flat polygon of the mesh, as the eye sees it.
class Facet
{
public:
    Facet(std::vector<Vec3> corners) : m_corners(std::move(corners))
    {
        // The sum over the fan also gives the right direction for a polygon with an inward corner,
        // where single triangles may point the other way.
        for (size_t i = 2; i < m_corners.size(); ++i)
            m_normal += glm::cross(m_corners[i - 1] - m_corners[0], m_corners[i] - m_corners[0]);
        // A polygon without area keeps a zero normal, so it counts as not seen and is never
        // divided by.
        m_normal = glm::length(m_normal) > 1e-9 ? glm::normalize(m_normal) : Vec3(0);
        // Runs parallel to the corners; the lift finds a corner by its index here.
        for (const Vec3 &corner : m_corners)
            m_path.push_back(toUnits(corner));
    }
    bool seen() const { return m_normal.z > Facing; }
    bool flat() const
    {
        return std::ranges::all_of(
            m_corners, [&](const Vec3 &corner) { return std::abs(glm::dot(corner - m_corners[0], m_normal)) < 0.002; });
    }
    const Path &path() const { return m_path; }
    // Original corners come back exactly; new ones get the depth at which they lie in the plane.
    // With the normal (0.6, 0, 0.8) and the first corner at the origin, a point at x = 4 gets z =
    // -2.4 / 0.8 = -3. The facet must be seen, or the division fails.
    std::vector<Vec3> lifted(const Path &part) const
    {
        std::vector<Vec3> polygon;
        for (const IntPoint &point : part) {
            const auto corner = std::ranges::find(m_path, point);
            const Vec3 at(double(point.X) / Units, double(point.Y) / Units, 0), off = at - m_corners[0];
            polygon.push_back(corner != m_path.end() ? m_corners[corner - m_path.begin()]
                                                     : at - Vec3(0, 0, glm::dot(off, m_normal) / m_normal.z));
        }
        return polygon;
    }
    /// For an area that would leave a hole in the middle of it.
    std::array<Path, 2> halves() const
    {
        Clipper bounds;
        bounds.AddPath(m_path, ptSubject, true);
        const IntRect box = bounds.GetBounds();
        const cInt middle = (box.left + box.right) / 2;
        const auto half = [&](cInt from, cInt to) {
            const Paths cut = clipped(ctIntersection, m_path,
                                      {{{from, box.top}, {to, box.top}, {to, box.bottom}, {from, box.bottom}}});
            return cut.empty() ? Path() : cut.front();
        };
        // Both halves use the same middle, so their corners along the cut meet again in the
        // joiner.
        return {half(box.left, middle), half(middle, box.right)};
    }

private:
    std::vector<Vec3> m_corners;
    Vec3 m_normal{0};
    Path m_path;
};
} // namespace

PolygonMesh cutInlay(PolygonMesh &mesh, const std::vector<Vec3> &outline, double lineWidth, const glm::dmat4 &view)
{
    const Paths area = areaOf(outline, lineWidth);
    const glm::dmat4 toView = glm::inverse(view);
    const bool mirrored = glm::determinant(view) < 0;
    // The rest starts with all the old vertices, so faces passed on unchanged keep valid corner
    // numbers.
    PolygonMesh rest{mesh.vertices, {}, {}}, inlay;
    Joiner toRest(rest), toInlay(inlay);
    const auto inScene = [&](std::vector<Vec3> polygon) {
        for (Vec3 &point : polygon)
            point = Vec3(view * glm::dvec4(point, 1));
        if (mirrored)
            std::ranges::reverse(polygon);
        return polygon;
    };
    // The facet stays the whole one while the path shrinks, so pieces of pieces still get their
    // depth from the same plane.
    const std::function<void(const Facet &, const Path &)> share = [&](const Facet &facet, const Path &path) {
        const Paths outside = clipped(ctDifference, path, area);
        // A face is a single ring of corners and can't hold a hole. Halving goes on until a cut
        // runs through it: in a facet from 0 to 100 with a hole from 10 to 20, the cuts fall at
        // 50, 25 and 12.5.
        if (!std::ranges::all_of(outside, Orientation)) {
            for (const Path &half : Facet(facet.lifted(path)).halves())
                share(facet, half);
            return;
        }
        for (const Path &part : outside)
            toRest.add(inScene(facet.lifted(part)));
        for (const Path &part : clipped(ctIntersection, path, area))
            toInlay.add(inScene(facet.lifted(part)));
    };
    for (const PolygonFace &face : mesh.faces) {
        std::vector<Vec3> corners;
        for (const int corner : face.corners)
            corners.push_back(Vec3(toView * glm::dvec4(mesh.vertices[corner], 1)));
        // A mirroring view turns the winding round, which would make front faces look away; the
        // way back to the scene reverses it again.
        if (mirrored)
            std::ranges::reverse(corners);
        const Facet whole(corners);
        if (!whole.seen() || clipped(ctIntersection, whole.path(), area).empty()) {
            rest.faces.push_back(face);
        } else if (corners.size() == 4 && !whole.flat()) {
            for (const auto &triangle :
                 {std::vector{corners[0], corners[1], corners[2]}, {corners[0], corners[2], corners[3]}})
                if (const Facet facet(triangle); facet.seen())
                    share(facet, facet.path());
                else
                    toRest.add(inScene(triangle));
        } else {
            share(whole, whole.path());
        }
    }
    mesh = std::move(rest);
    return inlay;
}
} // namespace workshop
