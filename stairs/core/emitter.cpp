/*
 * Builds each piece by sweeping an outline. An Add method places the outline in space and hands it
 * to the shared SolidBuilder, and add() then extrudes it, tests it and passes it to the receiver;
 * the contours must therefore be set directly before add(). The pieces are laid out unmirrored and
 * only the finished mesh is flipped, so the methods for the parts need not care. A sweep of length
 * 0 stands for a single face.
 */
#include "stairs/core/emitter.h"

#include <algorithm>
#include <numbers>

namespace stairs
{
namespace
{
constexpr double Nothing = 1e-6;
constexpr Vec3 Up(0, 0, 1);

Vec3 at(Point2D plan, double z) { return {plan.x, plan.y, z}; }

std::vector<Vec3> upright(const SideLine &line, double w, const Outline &outline)
{
    std::vector<Vec3> points;
    points.reserve(outline.size());
    for (const Point2D &point : outline)
        points.push_back(at(line.plan(point.x, w), point.y));
    return points;
}

/// An octagon around the origin, standing on a corner.
Outline railSection()
{
    // The first corner is the lowest, RailRadius below the axis; AddRail() counts on this when it
    // lifts the axis above the starting edge.
    Outline section{{0, -RailRadius}};
    while (section.size() < 8)
        section.push_back(RotatedAbout(section.back(), std::numbers::pi / 4, {}));
    return section;
}

/// In quarter turns, by the axis that the edge is nearest to; it is the same in the mirror image.
double grainAngle(Point2D from, Point2D to)
{
    const double across = to.x - from.x, along = std::abs(to.y - from.y);
    if (std::hypot(across, along) < Nothing)
        return 0;
    // An edge (3, 1) gives 90, (1, -3) gives 180 and (-3, 1) gives 270. The small tolerance gives
    // exact diagonals one steady answer.
    return across > along + Nothing ? 90 : across > -along + Nothing ? 180 : 270;
}

void mirror(PolygonMesh &mesh)
{
    for (Vec3 &vertex : mesh.vertices)
        vertex.x = -vertex.x;
    for (PolygonFace &face : mesh.faces) {
        // The flip turns the winding round, so corners 0 1 2 3 become 0 3 2 1. With edge i running
        // from corner i to the next, the edge flags must be reversed as a whole.
        std::reverse(face.corners.begin() + 1, face.corners.end());
        std::reverse(face.realEdge.begin(), face.realEdge.end());
    }
}

/// Damaged options can put a piece anywhere.
bool isWithinReach(const Vec3 &vertex) { return glm::length(vertex) < 1e10; }
} // namespace

void Emitter::AddPrismZ(const Outline &outline, double bottom, double top, Part part)
{
    bottom = std::max(bottom, 0.0);
    if (top - bottom < Nothing)
        return;
    std::vector<Vec3> points;
    for (const Point2D &point : outline)
        points.push_back(at(point, bottom));
    m_solid.SetProfile(points);
    add(part, Up, top - bottom, part == Part::Riser ? 90 : grainAngle(outline[0], outline[1]));
}

void Emitter::AddPrism(const SideLine &line, double from, double to, const Outline &outline, Part part,
                       const std::vector<Outline> &holes)
{
    if (std::abs(to - from) < Nothing)
        return;
    m_solid.BeginContour(upright(line, from, partAbove(outline, 0)));
    for (const Outline &hole : holes)
        m_solid.AddContour(upright(line, from, hole));
    add(part, at(line.inward, 0), to - from);
}

void Emitter::AddSideBoard(const SideLine &line, const Side &side, const Outline &outline)
{
    AddPrism(line, -side.overhang(), side.inset(), outline, side.againstWall ? Part::Wall : Part::SideBoard);
}

void Emitter::AddOuterTrim(const SideLine &line, const Side &side, const Outline &outline, Part part)
{
    AddPrism(line, -side.overhang() - TrimThickness, -side.overhang(), outline, part);
}

void Emitter::AddRail(const SideLine &line, double w, Point2D start, double run, double climb, Part part)
{
    // A sweep without length could not be normalized below.
    if (climb == 0)
        run = std::max(run, 1.0);
    std::vector<Vec3> points;
    for (const Point2D &point : railSection())
        points.push_back(at(line.plan(start.x, w + point.x), start.y + RailRadius + point.y));
    m_solid.SetProfile(points);
    const Vec3 sweep = at(line.along, 0) * run + Up * climb;
    add(part, glm::normalize(sweep), glm::length(sweep));
}

void Emitter::AddPost(Point2D axis, double bottom, double top, Part part)
{
    std::vector<Vec3> points;
    for (const Point2D &point : railSection())
        points.push_back(at(axis, bottom) + at(point, 0));
    m_solid.SetProfile(points);
    add(part, Up, std::max(top - bottom, 1.0));
}

void Emitter::AddSlopedFace(const Outline &outline, double firstHeight, double otherHeight)
{
    // Left out as a whole if either height is below the floor, whereas AddRiserBack() cuts its
    // face off there.
    if (std::min(firstHeight, otherHeight) < 0)
        return;
    std::vector<Vec3> points;
    // points.size() is the number already placed, so it picks out the first two.
    for (const Point2D &point : outline)
        points.push_back(at(point, points.size() < 2 ? firstHeight : otherHeight));
    m_solid.SetProfile(points);
    add(Part::Underside, -Up, 0);
}

void Emitter::AddRiserBack(Point2D left, Point2D right, double bottom, double top)
{
    bottom = std::max(bottom, 0.0);
    if (top <= bottom)
        return;
    const Vec3 points[] = {at(left, bottom), at(right, bottom), at(right, top), at(left, top)};
    m_solid.SetProfile(points);
    // With left to right along x, up cross x is y, the walking direction. The two points must
    // differ in plan.
    add(Part::Underside, glm::normalize(glm::cross(Up, points[1] - points[0])), 0);
}

void Emitter::add(Part part, const Vec3 &direction, double length, double textureAngle)
{
    m_solid.Extrude(direction, length);
    PolygonMesh mesh = m_solid.FinishSolid();
    // A NaN coordinate fails the comparison in isWithinReach(), so it drops the piece too.
    if (mesh.faces.empty() || !std::ranges::all_of(mesh.vertices, isWithinReach))
        return;
    if (m_mirrored)
        mirror(mesh);
    m_receiver(part, std::move(mesh), textureAngle);
}
} // namespace stairs
