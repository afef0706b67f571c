/*
 * Reads a level slab into a plan, changes it there and builds a shape from it again. The plan
 * holds the height of top and underside, the outline, the areas of the coverings and the lines of
 * the upright sides. slabPlan only reads it, moveSlabLines shifts its lines by a rule, and
 * ceilingUnder cuts openings and lowers its heights. Areas are computed by Clipper on whole
 * numbers, and one Grid per slab turns these back into the exact points. The result stays a box or
 * a drawn section where it can, and otherwise becomes a polyhedron.
 */
#include "engine/asbuilt.h"

#include "engine/geometry/areas.h"
#include "engine/geometry/polygons.h"
#include "engine/geometry/texturing.h"
#include "engine/placement.h"
#include "engine/shapes/shapeedit.h"

#include <algorithm>
#include <set>

using namespace engine;
using ClipperLib::Path;
using ClipperLib::Paths;

namespace
{
constexpr double Near = 0.01; // mm
// Used as indices into the pairs of covering lists.
enum { Top, Underside };

double cross(const glm::dvec2 &a, const glm::dvec2 &b) { return a.x * b.y - a.y * b.x; }
bool isNear(const glm::dvec2 &a, const glm::dvec2 &b) { return glm::distance(a, b) < Near; }
glm::dvec2 wayOf(const PlanLine &line) { return line.to - line.from; }

/// Between its ends.
bool isOn(const PlanLine &line, const glm::dvec2 &point)
{
    // The cross product below is the distance from the line times this length, so Near is
    // multiplied by it as well.
    const double length = glm::length(wayOf(line));
    const glm::dvec2 from = point - line.from;
    const double along = glm::dot(wayOf(line), from) / length;
    return std::abs(cross(wayOf(line), from)) < Near * length && along > -Near && along < length + Near;
}

// The limits are shares of the line. For a line from (0, 0) to (10, 0) and the point (14, 3), the
// share is 1.4: without limits the result is (14, 0), with 0 and 1 it is the end (10, 0). The line
// must have a length.
glm::dvec2 nearestOn(const PlanLine &line, const glm::dvec2 &point, double least = -HUGE_VAL, double most = HUGE_VAL)
{
    const glm::dvec2 way = wayOf(line);
    return line.from + way * std::clamp(glm::dot(point - line.from, way) / glm::dot(way, way), least, most);
}

// One unit is a micrometre: 12.3456 mm becomes 12346.
constexpr double UnitsInMm = 1000;

/// Points on Clipper's whole numbers, and back to exactly what they were.
class Grid
{
public:
    Path toPath(std::span<const glm::dvec2> points)
    {
        Path path;
        for (const glm::dvec2 &point : points) {
            path.emplace_back(std::llround(point.x * UnitsInMm), std::llround(point.y * UnitsInMm));
            // The first point on a unit stays. Later ones that round to the same unit come back as
            // that first one, so lines that meet there share exactly equal ends.
            m_exact.try_emplace({path.back().X, path.back().Y}, point);
        }
        return path;
    }
    glm::dvec2 toPoint(const ClipperLib::IntPoint &point) const
    {
        const auto known = m_exact.find({point.X, point.Y});
        // Corners that Clipper has made itself, where two lines cross, are not known here and are
        // only divided back.
        return known != m_exact.end() ? known->second : glm::dvec2(double(point.X), double(point.Y)) / UnitsInMm;
    }
    // The contour is closed: the last line leads back to the first point.
    std::vector<PlanLine> linesOf(const Path &path) const
    {
        std::vector<PlanLine> lines;
        for (size_t i = 0; i < path.size(); ++i)
            lines.push_back({toPoint(path[i]), toPoint(path[(i + 1) % path.size()])});
        return lines;
    }

private:
    std::map<std::pair<ClipperLib::cInt, ClipperLib::cInt>, glm::dvec2> m_exact;
};

/// The area within contours that run anticlockwise. Where a line has overtaken others, they run the wrong way round.
Paths within(const Paths &contours)
{
    ClipperLib::Clipper clipper;
    clipper.AddPaths(contours, ClipperLib::ptSubject, true);
    Paths area;
    // Only what is enclosed more often anticlockwise than clockwise counts. Overlapping contours
    // melt into one, and a contour that has turned round vanishes.
    clipper.Execute(ClipperLib::ctUnion, area, ClipperLib::pftPositive, ClipperLib::pftPositive);
    return area;
}

// areasOf gives what is left piece by piece; here the contours go into one list. Called twice, as
// A without (A without B), it gives what A and B have in common.
Paths without(const Paths &area, const Paths &other)
{
    Paths left;
    for (const Paths &piece : areasOf(area, other))
        left.insert(left.end(), piece.begin(), piece.end());
    return left;
}

// Part of a line of a contour, or all of it, at its old and its new place.
struct Stretch {
    PlanLine before, now;
    bool hasMoved() const { return now.from != before.from || now.to != before.to; }
};

/// The contour whose lines have moved: each reaches to where it meets the next one. Where they lie beside each other,
/// there is a step at the end of the one that has moved.
std::vector<glm::dvec2> joined(std::span<const Stretch> stretches)
{
    constexpr double Straight = 0.02; // the sine of the angle between two lines that don't meet
    std::vector<glm::dvec2> contour;
    for (size_t i = 0; i < stretches.size(); ++i) {
        const Stretch &one = stretches[i], &next = stretches[(i + 1) % stretches.size()];
        const glm::dvec2 way = wayOf(one.now), nextWay = wayOf(next.now);
        const double turn = cross(way, nextWay);
        if (isNear(one.now.to, next.now.from)) {
            // Ends that still meet give a single point.
            contour.push_back(one.now.to);
        } else if (std::abs(turn) > Straight * glm::length(way) * glm::length(nextWay)) {
            // Where the two endless lines cross. A line from (0, 0) to (10, 0) and one from (12,
            // 5) to (12, 9) give the share 48 / 40, so the first is lengthened to (12, 0).
            contour.push_back(one.now.from + way * (cross(next.now.from - one.now.from, nextWay) / turn));
        } else {
            // A moved line keeps its own end, and an unmoved one is cut or lengthened to the point
            // opposite. If (0, 1) to (4, 1) has moved and (4, 0) to (10, 0) has not, the step runs
            // from (4, 1) to (4, 0).
            contour.push_back(one.hasMoved() ? one.now.to : nearestOn(one.now, next.now.from));
            contour.push_back(next.hasMoved() ? next.now.from : nearestOn(next.now, one.now.to));
        }
    }
    return contour;
}

/// A placement for the stretch of its frame between these corners, which lies where it did.
Placement withFrame(const Placement &placement, const Vec3 &low, const Vec3 &high)
{
    // Rounds away what the matrices add, and takes the old number where the difference is below a
    // millionth, so that an axis on which nothing has changed stays exactly as it was.
    const auto cleaned = [](const Vec3 &to, const Vec3 &from) {
        return glm::mix(glm::round(to * 1e6) / 1e6, from, glm::lessThan(glm::abs(to - from), Vec3(1e-6)));
    };
    // The corners are in the shape's own coordinates, where the frame reaches from -0.5 to 0.5.
    // With x from -0.5 to 0 the middle is -0.25 and the size 0.5: a scale of 4000 becomes 2000.
    const Vec3 middle((low.x + high.x) / 2, (low.y + high.y) / 2, 0), size(high.x - low.x, high.y - low.y, 1);
    return {cleaned(transformed(placementMatrix(placement), middle), placement.position), placement.rotation,
            cleaned(placement.scale * size, placement.scale)};
}

// The constructor fills the plan, moveLines and hangUnder change it, and giveTo writes it into a
// shape. Faces are looked up in m_sides throughout, so that list must not be empty when faceAt is
// called.
class Slab
{
public:
    Slab(const ShapeData &shape, const glm::dmat4 &fromPart);
    bool isLevel() const { return m_isLevel; }
    SlabPlan plan() const;

    /// False when no line moves, or nothing would be left.
    bool moveLines(const LineRule &where);
    void hangUnder(std::span<const SlabPlan> floors, std::span<const PlanOutline> ways);
    void giveTo(ShapeData &shape) const;

private:
    struct Covering {
        int face;
        Paths area;
    };
    // Its line is an upright polygon seen from above; the face is the one that polygon had.
    struct Side {
        PlanLine line;
        int face;
    };
    bool add(std::span<const int> polygon, int face, const std::vector<Vec3> &places, std::map<int, Paths> *coverings);
    bool isAtSide(const PlanLine &line) const;
    int faceAt(const PlanLine &edge) const;
    std::vector<Stretch> moved(const Path &path, SlabLine kind, const LineRule &where) const;
    Paths movedArea(const Paths &area, SlabLine kind, const LineRule &where);

    bool isSheet() const { return m_top - m_bottom < Near; } // perhaps with one side only
    bool isPlain() const;                                    // one outline, and nothing cut
    Vec3 own(const glm::dvec2 &point, double height) const { return transformed(m_toOwn, Vec3(point, height)); }
    bool giveBoxTo(ShapeData &shape) const;
    bool giveSectionTo(ShapeData &shape) const;
    SurfaceMesh mesh() const;

    // Only a reference: the shape has to outlive the slab, since giveTo still reads its body and
    // placement.
    const ShapeData &m_before;
    const glm::dmat4 m_fromOwn, m_toOwn; // between the plan and the shape's own coordinates
    Grid m_grid;
    double m_bottom = HUGE_VAL, m_top = -HUGE_VAL;
    // Outer contours run anticlockwise and holes clockwise. The areas of the coverings follow the
    // same rule.
    Paths m_outline;
    std::vector<Covering> m_coverings[2]; // of the top and of the underside
    std::vector<Side> m_sides;
    bool m_isLevel = true;
};

Slab::Slab(const ShapeData &shape, const glm::dmat4 &fromPart)
    : m_before(shape), m_fromOwn(fromPart * placementMatrix(shape.placement)), m_toOwn(glm::inverse(m_fromOwn))
{
    const SurfaceMesh &mesh = *shape.body->surface().mesh;
    std::vector<Vec3> places;
    for (const Vec3 &vertex : mesh.vertices)
        places.push_back(transformed(m_fromOwn, vertex));
    // Goes by the corners of polygons, so vertices that none uses don't count. The heights have to
    // be complete before add() compares with them.
    for (const int corner : mesh.corners) {
        m_bottom = std::min(m_bottom, places[corner].z);
        m_top = std::max(m_top, places[corner].z);
    }
    std::map<int, Paths> coverings[2]; // by their faces
    // Stops at the first polygon that does not fit; the slab then counts as not level.
    for (int i = 0; i < mesh.polygons() && m_isLevel; ++i)
        m_isLevel = add(mesh.polygon(i), mesh.groups[i], places, coverings);
    Paths whole;
    for (const int side : {Top, Underside})
        for (const auto &[face, paths] : coverings[side]) {
            m_coverings[side].push_back({face, within(paths)});
            // The top alone gives the outline. A sheet may have only an underside, so there both
            // are taken.
            if (side == Top || isSheet())
                whole.insert(whole.end(), paths.begin(), paths.end());
        }
    m_outline = within(whole);
    // A sheet has no upright polygons. Its outline takes their place, with face 0, so that
    // isAtSide and faceAt work for it too.
    if (isSheet())
        for (const PlanLine &edge : plan().edges)
            m_sides.push_back({edge, 0});
    m_isLevel &= !m_outline.empty() && !m_sides.empty();
}

/// False for what slopes, or lies between the top and the underside.
bool Slab::add(std::span<const int> polygon, int face, const std::vector<Vec3> &places, std::map<int, Paths> *coverings)
{
    // A mirrored matrix turns the area vectors round; this turns them back.
    const double facing = glm::determinant(glm::dmat3(m_fromOwn)) < 0 ? -1 : 1;
    const Vec3 area = areaVector(places, polygon) * facing;
    const double rise = area.z / glm::length(area);
    std::vector<glm::dvec2> points;
    for (const int corner : polygon)
        points.emplace_back(places[corner]);
    // Upright: seen from above, only lines remain. Edges that run straight up shrink to a point
    // and are left out.
    if (std::abs(rise) < 0.001) {
        for (size_t i = 0; i < points.size(); ++i)
            if (const glm::dvec2 next = points[(i + 1) % points.size()]; !isNear(points[i], next))
                m_sides.push_back({{points[i], next}, face});
        return true;
    }
    // What faces up must lie at the top, what faces down at the underside, with all its corners.
    const auto isThere = [&](int corner) { return std::abs(places[corner].z - (rise > 0 ? m_top : m_bottom)) < Near; };
    if (std::abs(rise) < 0.999 || !std::ranges::all_of(polygon, isThere))
        return false;
    Path path = m_grid.toPath(points);
    // Polygons of the underside run clockwise when seen from above; within() would drop them.
    if (!ClipperLib::Orientation(path))
        ClipperLib::ReversePath(path);
    coverings[rise > 0 ? Top : Underside][face].push_back(std::move(path));
    return true;
}

// The edges follow each other contour by contour, holes included. hangUnder relies on this order
// to find where a contour ends.
SlabPlan Slab::plan() const
{
    SlabPlan plan{m_bottom, m_top, {}};
    for (const Path &path : m_outline)
        std::ranges::copy(m_grid.linesOf(path), std::back_inserter(plan.edges));
    return plan;
}

bool Slab::isAtSide(const PlanLine &line) const
{
    // Both ends have to lie on one and the same side.
    return std::ranges::any_of(
        m_sides, [&](const Side &side) { return isOn(side.line, line.from) && isOn(side.line, line.to); });
}

/// Of the nearest side: a new step in the edge looks like what is beside it.
int Slab::faceAt(const PlanLine &edge) const
{
    const glm::dvec2 middle = (edge.from + edge.to) / 2.0;
    const auto distance = [&](const Side &side) {
        // The sine of the angle between the two, from 0 to 1, added as if it were millimetres: of
        // two sides equally near, the one that runs in the same direction wins.
        const double turn = std::abs(cross(glm::normalize(wayOf(side.line)), glm::normalize(wayOf(edge))));
        return glm::distance(middle, nearestOn(side.line, middle, 0, 1)) + turn;
    };
    return std::ranges::min(m_sides, {}, distance).face;
}

std::vector<Stretch> Slab::moved(const Path &path, SlabLine kind, const LineRule &where) const
{
    std::vector<Stretch> stretches;
    for (const PlanLine &line : m_grid.linesOf(path))
        for (double from = 0; const auto &[until, now] : where(isAtSide(line) ? SlabLine::Edge : kind, line)) {
            // The rule may split a line, naming for each stretch the share at which it ends. For
            // 0.3 and then 1 on a line of 10, the stretches are 0 to 3 and 3 to 10. A line at a
            // side is put to the rule as an edge whatever its kind, so that coverings move along
            // with the outline.
            stretches.push_back({{glm::mix(line.from, line.to, from), glm::mix(line.from, line.to, until)}, now});
            from = until;
        }
    return stretches;
}

Paths Slab::movedArea(const Paths &area, SlabLine kind, const LineRule &where)
{
    Paths outer, holes;
    for (const Path &path : area) {
        Path now = m_grid.toPath(joined(moved(path, kind, where)));
        // Judged by the path before the move, since the moved one may have turned round.
        const bool isHole = !ClipperLib::Orientation(path);
        // Turned anticlockwise like the outer ones, because within() keeps nothing else; the holes
        // are taken off as areas below.
        if (isHole)
            ClipperLib::ReversePath(now);
        (isHole ? holes : outer).push_back(std::move(now));
    }
    Paths result = without(within(outer), within(holes));
    ClipperLib::CleanPolygons(result);
    // Cleaning can leave paths with fewer than three points, which enclose nothing.
    std::erase_if(result, [](const Path &path) { return path.size() < 3; });
    return result;
}

// Looks first whether a line moves at all, then builds the new outline, and changes the slab only
// after that. When it returns false, the plan is as it was.
bool Slab::moveLines(const LineRule &where)
{
    bool haveMoved = false;
    std::vector<Side> sides;
    const auto look = [&](const Paths &area, SlabLine kind) {
        for (const Path &path : area)
            for (const Stretch &stretch : moved(path, kind, where)) {
                haveMoved |= stretch.hasMoved();
                // The face is sought at the old place, where the sides still are.
                if (kind == SlabLine::Edge)
                    sides.push_back({stretch.now, faceAt(stretch.before)});
            }
    };
    look(m_outline, SlabLine::Edge);
    for (const int side : {Top, Underside})
        for (const Covering &covering : m_coverings[side])
            look(covering.area, side == Top ? SlabLine::OnTop : SlabLine::Below);
    const Paths outline = haveMoved ? movedArea(m_outline, SlabLine::Edge, where) : Paths();
    if (outline.empty())
        return false;

    // How much of a covering's border runs along the sides of the slab. The one with the most goes
    // to the end of the list.
    const auto lengthAtSides = [this](const Covering &covering) {
        double length = 0;
        for (const Path &path : covering.area)
            for (const PlanLine &line : m_grid.linesOf(path))
                length += isAtSide(line) ? glm::length(wayOf(line)) : 0;
        return length;
    };
    for (const int side : {Top, Underside}) {
        std::vector<Covering> &coverings = m_coverings[side];
        if (coverings.empty())
            continue;
        // The last one gets what is left: it is what no room has covered yet.
        std::iter_swap(coverings.end() - 1, std::ranges::max_element(coverings, {}, lengthAtSides));
        // Handing out the new outline piece by piece keeps the coverings from overlapping, and
        // together they fill it.
        Paths left = outline;
        for (Covering &covering : std::span(coverings).first(coverings.size() - 1)) {
            const Paths area = movedArea(covering.area, side == Top ? SlabLine::OnTop : SlabLine::Below, where);
            const Paths rest = without(left, area);
            // What the moved area and the free area have in common. If 10 square metres are free
            // and 2 of them lie in the moved area, the rest is 8 and the covering gets 10 without
            // 8.
            covering.area = without(left, rest);
            left = rest;
        }
        coverings.back().area = left;
    }
    // Set last: movedArea and lengthAtSides ask isAtSide, which has to see the former sides until
    // then.
    m_outline = outline;
    m_sides = std::move(sides);
    return true;
}

// Where no floor lies above, the slab gets an opening, but only if one of the ways leads through
// it. m_sides stays as it is, so the edges of an opening take the face of the nearest former side.
void Slab::hangUnder(std::span<const SlabPlan> floors, std::span<const PlanOutline> ways)
{
    constexpr double Clear = 1; // mm, or both would show in one plane
    // 0.3 square metres in the square units of the grid; a way has to share more than this with an
    // opening.
    constexpr double Passage = 0.3e6 * UnitsInMm * UnitsInMm;
    Paths contours;
    // Starting from the own top means that the slab is never raised.
    double lowest = m_top;
    for (const SlabPlan &floor : floors) {
        lowest = std::min(lowest, floor.bottom);
        std::vector<glm::dvec2> contour;
        for (const PlanLine &edge : floor.edges) {
            contour.push_back(edge.from);
            // An edge that returns to the first point closes the contour. The exact comparison
            // holds because the plan's points come from a Grid, and the exchange leaves an empty
            // contour for the next one.
            if (edge.to == contour.front())
                contours.push_back(m_grid.toPath(std::exchange(contour, {})));
        }
    }
    const auto leadsThrough = [&](const Paths &opening) {
        return std::ranges::any_of(ways, [&](const PlanOutline &way) {
            Path outline = m_grid.toPath(way);
            if (!ClipperLib::Orientation(outline))
                ClipperLib::ReversePath(outline);
            double area = 0;
            for (const Path &path : without({outline}, without({outline}, opening)))
                area += ClipperLib::Area(path);
            // Holes run clockwise and have negative areas, so the sum is the true size of the
            // common part.
            return area > Passage;
        });
    };
    // The contours keep their direction here, so a hole in a floor above counts as an opening too.
    for (const Paths &opening : areasOf(m_outline, within(contours)))
        if (leadsThrough(opening)) {
            m_outline = without(m_outline, opening);
            for (std::vector<Covering> &coverings : m_coverings)
                for (Covering &covering : coverings)
                    covering.area = without(covering.area, opening);
        }
    // With the own top at 2800 and the lowest floor beginning at 2750, this is -51, which puts the
    // top at 2749.
    const double way = lowest - Clear - m_top;
    m_bottom += way;
    m_top += way;
}

bool Slab::isPlain() const
{
    return !isSheet() && m_outline.size() == 1 && m_coverings[Top].size() == 1 && m_coverings[Underside].size() == 1;
}

/// A box stays one while it is a rectangle, and becomes one again.
bool Slab::giveBoxTo(ShapeData &shape) const
{
    // Nothing is written to the shape before all tests have passed, so that giveTo can go on to
    // the next form.
    if (!isPlain() || m_outline[0].size() != 4)
        return false;
    Box3 box{Vec3(HUGE_VAL), Vec3(-HUGE_VAL)};
    std::vector<Vec3> corners;
    // Collects the face numbers in use. Another kind of shape may turn into a box only if they are
    // exactly 0 to 5, or looks would end up on faces that a box lacks.
    std::set<int> faces{m_coverings[Top][0].face, m_coverings[Underside][0].face};
    for (const PlanLine &edge : m_grid.linesOf(m_outline[0])) {
        faces.insert(faceAt(edge));
        for (const double height : {m_bottom, m_top}) {
            corners.push_back(own(edge.from, height));
            box = {glm::min(box.min, corners.back()), glm::max(box.max, corners.back())};
        }
    }
    const auto isCorner = [&](const Vec3 &corner) {
        // The distance from the nearest border of the frame on each axis, times the scale and so
        // in millimetres. Both have to be tiny: a rectangle set askew in the frame fails.
        const Vec3 inside = glm::min(corner - box.min, box.max - corner) * glm::abs(m_before.placement.scale);
        return std::max(inside.x, inside.y) < 2 * Near;
    };
    // In its own coordinates a box reaches from height 0 to 1.
    const bool fillsHeight = std::abs(box.min.z) + std::abs(box.max.z - 1) < 1e-6,
               isBox = m_before.body->kind == ShapeKind::Box, hasItsFaces = faces == std::set{0, 1, 2, 3, 4, 5};
    if (!std::ranges::all_of(corners, isCorner) || !(isBox || (hasItsFaces && fillsHeight)))
        return false;
    shape.placement = withFrame(m_before.placement, box.min, box.max);
    // What was a box already keeps its body; only the placement changes.
    shape.body = isBox ? m_before.body : std::make_shared<const ShapeBody>(ShapeKind::Box, BoxParameter());
    return true;
}

/// A drawn section gets its points there, and fills its frame if it did.
bool Slab::giveSectionTo(ShapeData &shape) const
{
    const auto *pull = std::get_if<PullParameter>(&m_before.body->parameters);
    if (!pull || !isPlain())
        return false;
    constexpr double Half = 0.5, Same = 1e-6;
    std::vector<Vec3> points;
    Vec3 low(HUGE_VAL), high(-HUGE_VAL);
    for (const PlanLine &edge : m_grid.linesOf(m_outline[0])) {
        points.push_back(own(edge.from, m_bottom));
        low = glm::min(low, points.back());
        high = glm::max(high, points.back());
    }
    const Box3 &former = m_before.body->surface().box;
    // A section that left room in its frame on an axis keeps the old frame there. Otherwise the
    // frame shrinks or grows with the points.
    for (const int axis : {0, 1})
        if (std::abs(former.min[axis] + Half) + std::abs(former.max[axis] - Half) > Same) {
            low[axis] = -Half;
            high[axis] = Half;
        }
    PullParameter drawn{pull->closed, {}};
    for (const Vec3 &point : points) {
        const auto isIt = [&](const SectionPoint &known) {
            // Sections are drawn from -1 to 1 and the shape's own coordinates run from -0.5 to
            // 0.5, hence the half. A point found again keeps its smoothness; a new one is a sharp
            // corner.
            return std::hypot(known.point.x / 2 - point.x, known.point.y / 2 - point.y) < Same;
        };
        const auto known = std::ranges::find_if(pull->section, isIt);
        // From the new frame to -1 to 1: with a frame from -0.5 to 0.5, the point 0.25 becomes
        // 0.75 * 2 - 1 = 0.5.
        const glm::dvec2 place = glm::dvec2(point - low) / glm::dvec2(high - low) * 2.0 - 1.0;
        drawn.section.push_back({{place.x, place.y}, known != pull->section.end() && known->smooth});
    }
    shape.placement = withFrame(m_before.placement, low, high);
    shape.body = std::make_shared<const ShapeBody>(ShapeKind::Pull, std::move(drawn));
    return true;
}

SurfaceMesh Slab::mesh() const
{
    PolygonMesh mesh;
    const std::vector<PlanLine> edges = plan().edges;
    const auto isEdge = [&](const glm::dvec2 &from, const glm::dvec2 &to) { // and no border between two coverings
        return std::ranges::any_of(edges, [&](const PlanLine &edge) { return isOn(edge, from) && isOn(edge, to); });
    };
    for (const int side : {Top, Underside})
        for (const auto &[face, paths] : m_coverings[side])
            for (const Paths &area : areasOf(paths, {})) {
                // Corners in the mesh count from its first vertex, those in points from 0; the
                // difference is this number.
                const int first = int(mesh.vertices.size());
                const size_t faces = mesh.faces.size();
                std::vector<glm::dvec2> points;
                for (const Path &contour : area)
                    for (const ClipperLib::IntPoint &point : contour)
                        points.push_back(m_grid.toPoint(point));
                // Added in the order of the contours, the same in which the area is handed to
                // addArea.
                for (const glm::dvec2 &point : points)
                    mesh.vertices.push_back(own(point, side == Top ? m_top : m_bottom));
                addArea(mesh, area, first, side == Underside, face);
                // Only the polygons just added are gone through. An edge stays real only where it
                // lies on the outline.
                for (PolygonFace &polygon : std::span(mesh.faces).subspan(faces))
                    for (size_t i = 0; i < polygon.corners.size(); ++i)
                        if (const int next = polygon.corners[(i + 1) % polygon.corners.size()]; polygon.realEdge[i])
                            polygon.realEdge[i] = isEdge(points[polygon.corners[i] - first], points[next - first]);
            }
    for (const PlanLine &edge : isSheet() ? std::vector<PlanLine>() : edges) {
        const int first = int(mesh.vertices.size());
        for (const double height : {m_bottom, m_top})
            for (const glm::dvec2 &point : {edge.from, edge.to})
                mesh.vertices.push_back(own(point, height));
        // The vertices are the two ends below, then the two above. Taken as 0, 1, 3, 2 they run
        // round the side and face outwards, since the slab lies to the left of its edges.
        mesh.faces.push_back({{first, first + 1, first + 3, first + 2}, {true, true, true, true}, faceAt(edge)});
    }
    if (glm::determinant(glm::dmat3(m_toOwn)) < 0)
        for (PolygonFace &face : mesh.faces) {
            std::ranges::reverse(face.corners);
            // Flag i belongs to the edge after corner i. With the corners reversed, the last edge
            // still joins the same two and keeps its place, while the others change order: e0 e1
            // e2 e3 becomes e2 e1 e0 e3.
            std::reverse(face.realEdge.begin(), face.realEdge.end() - 1);
        }
    SurfaceMesh sound = surfaceMesh(mesh);
    makeSound(sound);
    return sound;
}

void Slab::giveTo(ShapeData &shape) const
{
    // The simplest form is tried first. A polyhedron is the last resort: its mesh is made in the
    // shape's own coordinates and needs no new placement.
    if (!giveBoxTo(shape) && !giveSectionTo(shape)) {
        const auto *former = std::get_if<PolyhedronParameter>(&m_before.body->parameters);
        const PolyhedronParameter cut{former ? former->flags : PolygonParameter(),
                                      std::make_shared<const SurfaceMesh>(mesh())};
        shape.body = std::make_shared<const ShapeBody>(ShapeKind::Polyhedron, cut);
    }
    keepPictures(shape, m_before);
}
} // namespace

bool SlabPlan::covers(const glm::dvec2 &place) const
{
    // Each edge crossed on the way towards greater x changes the answer. Holes are among the
    // edges, so a place in a hole is not covered.
    bool isCovered = false;
    for (const auto &[a, b] : edges)
        if ((a.y > place.y) != (b.y > place.y) && place.x < a.x + (b.x - a.x) * (place.y - a.y) / (b.y - a.y))
            isCovered = !isCovered;
    return isCovered;
}

std::optional<SlabPlan> slabPlan(const ShapeData &shape, const glm::dmat4 &fromPart)
{
    const Slab slab(shape, fromPart);
    // What slopes or has no closed outline has no plan.
    return slab.isLevel() ? std::optional(slab.plan()) : std::nullopt;
}

std::shared_ptr<const ShapeData> ceilingUnder(const ShapeData &ceiling, const glm::dmat4 &fromPart,
                                              std::span<const SlabPlan> floors, std::span<const PlanOutline> ways)
{
    Slab slab(ceiling, fromPart);
    slab.hangUnder(floors, ways);
    // A copy of the ceiling, so what giveTo does not touch stays as it was; the given shape is not
    // changed.
    auto built = std::make_shared<ShapeData>(ceiling);
    slab.giveTo(*built);
    return built;
}

// Works from the shape as it was before, not as it is now, so that repeated calls with new rules
// don't add up.
void moveSlabLines(int model, int shape, const ShapeData &before, const glm::dmat4 &fromPart, const LineRule &where)
{
    Slab slab(before, fromPart);
    const bool hasMoved = slab.isLevel() && slab.moveLines(where);
    const ShapeData *now = shapeOf(model, shape);
    // Without a move there is still work to do if the shape differs from its former state: it is
    // then put back.
    if (!now || (!hasMoved && now->body == before.body && now->placement == before.placement))
        return;
    editShape(model, shape, [&](ShapeData &value) {
        // The former state comes first, as giveTo replaces only part of it; a polyhedron, for one,
        // relies on the old placement.
        value.placement = before.placement;
        value.body = before.body;
        value.texture = before.texture;
        value.faceLooks = before.faceLooks;
        if (hasMoved)
            slab.giveTo(value);
    });
}
