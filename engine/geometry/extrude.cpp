/*
 * Pushes a flat outline with holes along a direction and returns the closed body, or just the flat
 * area if the length is 0. The points are laid onto a whole-number grid in the plane of the
 * outline, areasOf() cuts out the holes there, and the contours go back into space as vertices.
 * Each area then gets a top, a bottom and a wall along every contour. Input that spans no area or
 * is not finite gives an empty mesh.
 */
#include "engine/geometry/areas.h"
#include "engine/geometry/polygons.h"

#include <algorithm>
#include <cmath>
#include <map>

using namespace engine;

namespace
{
/// Brings the points of a plane onto Clipper's whole numbers, and back to exactly what they were.
class Grid
{
public:
    Grid(std::span<const Vec3> outline, const Vec3 &normal) : m_origin(outline[0])
    {
        // The normal must have length 1. If it is nearly upright, x replaces z as the helper,
        // since the cross product with z would almost vanish.
        m_across = glm::normalize(glm::cross(std::abs(normal.z) < 0.9 ? Vec3(0, 0, 1) : Vec3(1, 0, 0), normal));
        // In this order the two axes and the normal form a right-handed system, so anticlockwise
        // on the grid is anticlockwise seen from the tip of the normal.
        m_up = glm::cross(normal, m_across);
        double extent = 0;
        for (const Vec3 &point : outline)
            extent = std::max(extent, glm::distance(point, m_origin));
        // The farthest corner lies 1e8 steps from the first: for an extent of 10 a step is 1e-7.
        m_step = extent / 1e8;
    }
    ClipperLib::Path toPath(std::span<const Vec3> points)
    {
        constexpr double Farthest = 1e9; // nothing so far off can touch the outline
        ClipperLib::Path path;
        for (const Vec3 &point : points) {
            const Vec3 from = (point - m_origin) / m_step;
            const double x = glm::dot(from, m_across), y = glm::dot(from, m_up);
            if (!std::isfinite(x + y))
                continue;
            path.emplace_back(std::llround(std::clamp(x, -Farthest, Farthest)),
                              std::llround(std::clamp(y, -Farthest, Farthest)));
            // The first point on a grid place wins. The outline is converted before the holes, so
            // its corners take precedence.
            m_exact.try_emplace({path.back().X, path.back().Y}, point);
        }
        return path;
    }
    Vec3 toPoint(const ClipperLib::IntPoint &p) const
    {
        const auto found = m_exact.find({p.X, p.Y});
        // Points that Clipper made itself, such as crossings, have no original and are computed
        // from the grid.
        return found != m_exact.end() ? found->second
                                      : m_origin + m_step * (double(p.X) * m_across + double(p.Y) * m_up);
    }

private:
    Vec3 m_origin, m_across, m_up;
    double m_step;
    std::map<std::pair<ClipperLib::cInt, ClipperLib::cInt>, Vec3> m_exact;
};
} // namespace

PolygonMesh Qmi_ExtrudeOutline(std::span<const Vec3> outline, const std::vector<std::vector<Vec3>> &holes,
                               const Vec3 &direction, double length)
{
    PolygonMesh mesh;
    std::vector<int> order(outline.size());
    for (size_t i = 0; i < order.size(); ++i)
        order[i] = int(i);
    if (outline.size() < 3)
        return mesh;
    // The side towards which the outline is pushed is its upper one.
    const Vec3 push = direction * length;
    Vec3 normal = areaVector(outline, order);
    const double area = glm::length(normal);
    // Written as a negation so that an area that is not a number is refused too.
    if (!(area > 1e-9) || !std::isfinite(area) || !std::isfinite(glm::dot(push, push)))
        return mesh;
    // Makes the normal a unit vector on the side of the push. A negative length turns the push
    // round and the normal with it; with length 0 the direction decides.
    normal /= glm::dot(normal, length == 0 ? direction : push) < 0 ? -area : area;
    const bool flat = length == 0;
    // A push within the plane would give a body without thickness.
    if (!flat && glm::dot(normal, push) < 1e-9)
        return mesh;

    Grid grid(outline, normal);
    const ClipperLib::Path path = grid.toPath(outline);
    ClipperLib::Paths cut;
    for (const std::vector<Vec3> &hole : holes)
        cut.push_back(grid.toPath(hole));
    for (const ClipperLib::Paths &contours : areasOf({path}, cut)) {
        const int bottom = int(mesh.vertices.size());
        for (const ClipperLib::Path &contour : contours)
            for (const ClipperLib::IntPoint &point : contour)
                mesh.vertices.push_back(grid.toPoint(point));
        // With 4 points from vertex 0 on, the bottom has 0 to 3 and the top 4 to 7. A flat area
        // has its single face on the vertices of the outline itself.
        const int count = int(mesh.vertices.size()) - bottom, top = flat ? bottom : bottom + count;
        addArea(mesh, contours, top, false);
        if (flat)
            continue;
        // The top face above already refers to these vertices, so they must follow directly and in
        // the same order.
        for (int i = 0; i < count; ++i)
            mesh.vertices.push_back(mesh.vertices[bottom + i] + push);
        // Reversed, so that the bottom faces away from the body.
        addArea(mesh, contours, bottom, true);
        int begin = 0;
        for (const ClipperLib::Path &contour : contours) {
            const int corners = int(contour.size());
            for (int i = 0; i < corners; ++i) {
                // The last corner joins up with the first of its own contour: in a square at 0 the
                // fourth wall is 3, 0, 4, 7. Holes run the other way round, which turns their
                // walls towards the opening.
                const int a = begin + i, b = begin + (i + 1) % corners;
                mesh.faces.push_back({{bottom + a, bottom + b, top + b, top + a}, {true, true, true, true}, 0});
            }
            begin += corners;
        }
    }
    return mesh;
}
