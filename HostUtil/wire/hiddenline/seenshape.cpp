/*
 * Prepares one shape for the hiding step: points in eye space, the edges worth drawing, and a tree
 * of the triangles that can hide. Polygons are cut into triangular pieces over welded points, so
 * that neighbours name the same ones; sides with the same two points are then grouped, and each
 * group decides whether its edge is drawn. Edges come from the uncut pieces and are clipped on
 * their own, while the hiding triangles are cut to the view separately, so a cut adds no line. The
 * steps share m_pieces and the growing m_seen.points, and refer to points by number.
 */
#include "HostUtil/wire/hiddenline/seenshape.h"

#include "engine/data/scenedata.h"
#include "engine/geometry/polygons.h"
#include "engine/geometry/welding.h"
#include "engine/placement.h"

#include <numeric>

namespace hle
{
namespace
{
constexpr double Farthest = 1e10;   // mm; what lies beyond is a damaged number
constexpr double EdgeOn = 1e-6;     // sine of the angle between a face and the line of sight
constexpr double OnePlane = 1e-4;   // sine of the angle between two faces
// About 0.06 degrees between the two normals.
constexpr float SameNormal = 1e-3f; // distance of two unit vectors

/// A triangle of the mesh. Side i runs from corner i to the next.
struct Piece {
    int points[3];
    // Needed to look up normals, which belong to corners and not to welded points.
    int corners[3]; // in the mesh's list; -1 for a point that the cutting has made
    int polygon, material;
    // With sides 0 and 2 real and side 1 inner the value is 5.
    quint8 realSides; // a bit for each
    bool hides;
};

class Seer
{
public:
    // Follows shape.surface and its mesh at once, so both must be there. Only references are kept,
    // and the shape, the eye and the work have to outlive the Seer.
    Seer(const HleShape &shape, const EyeSpace &eye, const Work &work)
        : m_shape(shape), m_mesh(*shape.surface->mesh), m_normals(shape.surface->normals), m_eye(eye), m_work(work)
    {
    }

    SeenShape see()
    {
        placePoints();
        cutPolygons();
        findEdges();
        makeTree();
        return std::move(m_seen);
    }

private:
    // Adds exactly one point for each vertex, in order, so that a vertex number is also a point
    // number. A damaged vertex gets NaN to hold its place, and cutPolygons() leaves out the
    // polygons that use it.
    void placePoints()
    {
        Bounds box;
        m_seen.points.reserve(m_mesh.vertices.size());
        for (const Vec3 &vertex : m_mesh.vertices) {
            m_work.check();
            const Vec3 inScene = transformed(m_shape.toScene, vertex), size = glm::abs(inScene);
            // NaN and infinity fail this comparison as well and take the other branch.
            if (size.x + size.y + size.z < Farthest) {
                m_seen.points.push_back(transformed(m_eye.fromScene(), inScene));
                // Measured in the scene, before the change to eye space, so the slack derived from
                // it does not vary with the view.
                m_seen.reach = std::max({m_seen.reach, size.x, size.y, size.z});
                box.add(glm::vec3(inScene));
            } else {
                m_seen.points.emplace_back(std::numeric_limits<double>::quiet_NaN());
            }
        }
        // Rounding makes small differences vanish: 2499.8 and 2500.1 both become 2500, and
        // isSeam() then goes by the shape number.
        m_seen.size = std::round(glm::distance(box.min, box.max));
    }

    void cutPolygons()
    {
        const std::vector<int> places = engine::welded(m_mesh), whole{0, 1, 2};
        std::optional<engine::Triangulator> triangulator;
        std::vector<int> points;
        m_pieces.reserve(size_t(m_mesh.polygons()));
        for (int i = 0; i < m_mesh.polygons(); ++i) {
            m_work.check();
            // A face's own look replaces the look of the shape entirely. A face can therefore show
            // although the rest of its shape is absent.
            const auto own = m_shape.faceLooks.find(m_mesh.groups[i]);
            const HleShape::Look &look = own == m_shape.faceLooks.end() ? m_shape.look : own->second;
            const std::span<const int> polygon = m_mesh.polygon(i);
            if (look.absent || std::ranges::any_of(polygon, [&](int p) { return std::isnan(m_seen.points[p].x); }))
                continue;
            points.clear();
            for (const int vertex : polygon)
                points.push_back(places[vertex]);
            if (polygon.size() == 3) {
                addPieces(i, whole, points, look);
                continue;
            }
            if (!triangulator)
                triangulator.emplace();
            const std::vector<int> &cut = triangulator->cut(m_mesh.vertices, polygon);
            // Points made by the cutting go behind the polygon's own, where the numbers in `cut`
            // from polygon.size() on find them.
            for (const engine::Triangulator::Blend &blend : triangulator->blends())
                points.push_back(addPoint(blended(blend, points)));
            addPieces(i, cut, points, look);
        }
    }

    Vec3 blended(const engine::Triangulator::Blend &blend, const std::vector<int> &points) const
    {
        Vec3 sum(0);
        double weights = 0;
        for (int i = 0; i < 4; ++i) {
            sum += m_seen.points[points[blend.from[i]]] * double(blend.weight[i]);
            weights += blend.weight[i];
        }
        // Dividing by the sum means the weights need not add up to 1: weights 1, 1, 0, 0 give the
        // midpoint of the first two points.
        return sum / weights;
    }

    int addPoint(const Vec3 &point)
    {
        m_seen.points.push_back(point);
        return int(m_seen.points.size()) - 1;
    }

    void addPieces(int polygon, const std::vector<int> &cut, const std::vector<int> &points, const HleShape::Look &look)
    {
        const int begin = m_mesh.begin(polygon), count = m_mesh.ends[polygon] - begin;
        for (size_t first = 0; first < cut.size(); first += 3) {
            Piece piece{{}, {}, polygon, look.material, 0, !look.seeThrough};
            for (int i = 0; i < 3; ++i) {
                const int place = cut[first + i], next = cut[first + (i + 1) % 3];
                piece.points[i] = points[place];
                piece.corners[i] = place < count ? begin + place : -1;
                // A diagonal is known later, by having the same polygon on both sides.
                const bool inner = place < count && next == (place + 1) % count && !m_mesh.inner.empty() &&
                                   m_mesh.inner[begin + place] && !m_shape.allEdgesReal;
                piece.realSides |= quint8(!inner << i);
            }
            if (hasArea(piece))
                m_pieces.push_back(piece);
        }
    }

    const Vec3 &point(const Piece &piece, int corner) const { return m_seen.points[piece.points[corner % 3]]; }
    Vec3 across(const Piece &piece) const
    {
        return glm::cross(point(piece, 1) - point(piece, 0), point(piece, 2) - point(piece, 0));
    }
    // Compares squares, so the limit is a sine of 1e-10 whatever the size of the triangle. Pieces
    // with two corners welded into one fail, as do those with NaN, which spares inwards() a
    // division by zero.
    bool hasArea(const Piece &piece) const
    {
        const Vec3 normal = across(piece), a = point(piece, 1) - point(piece, 0), b = point(piece, 2) - point(piece, 0);
        return glm::dot(normal, normal) > 1e-20 * glm::dot(a, a) * glm::dot(b, b);
    }

    /// Sides are numbered three for each piece. This gives the two points of one, the lower number first.
    std::pair<int, int> endsOf(int side) const
    {
        const Piece &piece = m_pieces[side / 3];
        return std::minmax(piece.points[side % 3], piece.points[(side + 1) % 3]);
    }

    /// Brings together the sides that lie between the same two points.
    void findEdges()
    {
        // A counting sort by the lower point number, followed by a sort of each bucket by the
        // higher one. It puts all sides of one edge next to each other.
        const int count = 3 * int(m_pieces.size());
        std::vector<int> starts(m_seen.points.size() + 1), sides(count);
        for (int side = 0; side < count; ++side) {
            m_work.check();
            ++starts[endsOf(side).first];
        }
        // Each entry now holds the end of its bucket, and placing the sides counts it down to the
        // beginning. Counts 2, 1, 0 become 2, 3, 3 and finally 0, 2, 3. The extra last entry keeps
        // the total and closes the last bucket.
        std::partial_sum(starts.begin(), starts.end(), starts.begin());
        for (int side = 0; side < count; ++side) {
            m_work.check();
            sides[--starts[endsOf(side).first]] = side;
        }
        const auto farEnd = [this](int side) { return endsOf(side).second; };
        for (size_t from = 0; from + 1 < starts.size(); ++from) {
            m_work.check();
            const auto end = sides.begin() + starts[from + 1];
            auto first = sides.begin() + starts[from];
            std::ranges::sort(first, end, {}, farEnd);
            while (first != end) {
                const int to = farEnd(*first);
                const auto last = std::find_if(first, end, [&](int side) { return farEnd(side) != to; });
                const Segment edge{m_seen.points[from], m_seen.points[to]};
                if (isDrawn(edge, {first, last}))
                    addEdge(edge);
                first = last;
            }
        }
    }

    bool isReal(int side) const { return m_pieces[side / 3].realSides >> side % 3 & 1; }
    /// From the edge into the side's triangle, a unit vector at a right angle to the edge.
    Vec3 inwards(const Segment &edge, int side) const
    {
        // Two past the side's first corner is the corner opposite, and point() wraps the number
        // round: for side 2 it is 4, thus corner 1. Taking off the part along the edge leaves the
        // right angle.
        const Vec3 along = edge.to - edge.from, toCorner = point(m_pieces[side / 3], side % 3 + 2) - edge.from;
        return glm::normalize(toCorner - along * (glm::dot(toCorner, along) / glm::dot(along, along)));
    }

    bool isDrawn(const Segment &edge, std::span<const int> sides) const
    {
        // An open border has no second side to compare with, so its own mark decides.
        if (sides.size() == 1)
            return isReal(sides[0]);
        const bool marked = std::ranges::any_of(sides.subspan(1), [&](int side) { return isMarked(sides[0], side); });
        // In a flat joint the two inward vectors cancel out, while at a right-angled fold their
        // sum is about 1.4 long. A change of material is drawn even where the joint is flat.
        if (marked && sides.size() == 2 && m_pieces[sides[0] / 3].material == m_pieces[sides[1] / 3].material)
            return glm::length(inwards(edge, sides[0]) + inwards(edge, sides[1])) > OnePlane;
        return marked || isOutline(edge, sides);
    }

    /// Whether the edge between two sides is meant to show from wherever it is seen.
    bool isMarked(int one, int other) const
    {
        const Piece &a = m_pieces[one / 3], &b = m_pieces[other / 3];
        if (a.material != b.material)
            return true;
        // One real side is enough to go on. Two sides of the same polygon are a diagonal and never
        // marked.
        if ((!isReal(one) && !isReal(other)) || a.polygon == b.polygon)
            return false;
        if (m_normals.empty())
            return !m_shape.smooth;
        // One end is enough: at the tip of a cone each polygon has a normal of its own.
        for (const int i : {one % 3, (one + 1) % 3})
            for (const int k : {other % 3, (other + 1) % 3})
                if (a.points[i] == b.points[k] && a.corners[i] >= 0 && b.corners[k] >= 0 &&
                    glm::distance(m_normals[a.corners[i]], m_normals[b.corners[k]]) < SameNormal)
                    return false;
        return true;
    }

    /// Whether the surface lies to one side of the edge only, however its polygons are wound.
    bool isOutline(const Segment &edge, std::span<const int> sides) const
    {
        // An edge exactly along the line of sight gives NaN here; both comparisons then fail and
        // it is no outline.
        const Vec3 aside = glm::normalize(glm::cross(edge.to - edge.from, m_eye.sight(edge.from)));
        bool left = false, right = false;
        for (const int side : sides) {
            const double lean = glm::dot(aside, inwards(edge, side));
            left |= lean > EdgeOn;
            right |= lean < -EdgeOn;
        }
        // Leans of 0.3 and 0.1 lie on one side and make an outline; 0.3 and -0.4 do not.
        return left != right;
    }

    void addEdge(const Segment &edge)
    {
        Span within;
        for (const glm::dvec4 &limit : m_eye.limits())
            within.keep(height(limit, edge.from), height(limit, edge.to));
        if (!within.isEmpty())
            m_seen.edges.push_back({edge.at(within.from), edge.at(within.to)});
    }

    /// Cuts a convex polygon down to the limits of the view.
    void cutToLimits(std::vector<int> &polygon)
    {
        // One limit after the other, each working on what the last has left. A polygon wholly
        // outside ends up empty, and makeTree() then gets no triangle from it.
        for (const glm::dvec4 &limit : m_eye.limits()) {
            const auto heightOf = [&](int point) { return height(limit, m_seen.points[point]); };
            if (std::ranges::all_of(polygon, [&](int point) { return heightOf(point) >= 0; }))
                continue;
            std::vector<int> rest;
            for (size_t i = 0; i < polygon.size(); ++i) {
                const int from = polygon[i], to = polygon[(i + 1) % polygon.size()];
                const double a = heightOf(from), b = heightOf(to);
                if (a >= 0)
                    rest.push_back(from);
                // The heights have different signs, so a - b is not zero. Heights 3 and -1 put the
                // new point at 0.75 of the way.
                if ((a >= 0) != (b >= 0))
                    rest.push_back(addPoint(glm::mix(m_seen.points[from], m_seen.points[to], a / (a - b))));
            }
            polygon = std::move(rest);
        }
    }

    void makeTree()
    {
        std::vector<BoxTree::Item> items;
        items.reserve(m_pieces.size());
        m_seen.triangles.reserve(m_pieces.size());
        std::vector<int> polygon;
        for (const Piece &piece : m_pieces) {
            m_work.check();
            const Vec3 normal = across(piece), sight = m_eye.sight(point(piece, 0));
            const double facing = glm::dot(normal, sight);
            // Squared on both sides to do without roots. A face seen edge-on covers nothing in the
            // picture, and its normal could not be told to point towards or away from the eye.
            if (!piece.hides || facing * facing <= EdgeOn * EdgeOn * glm::dot(normal, normal) * glm::dot(sight, sight))
                continue;
            polygon.assign(piece.points, piece.points + 3);
            cutToLimits(polygon);
            // A fan from the first corner, which works because cutting a triangle by planes leaves
            // it convex. Four corners give two triangles.
            for (size_t i = 2; i < polygon.size(); ++i) {
                const int number = int(m_seen.triangles.size());
                m_seen.triangles.push_back({{polygon[0], polygon[i - 1], polygon[i]}, piece.material});
                // The item carries the triangle's index in m_seen.triangles, which the search
                // hands to EdgeCutter::meet().
                items.push_back({boundsOf(m_seen.corners(number), m_eye), number});
            }
        }
        m_seen.tree = BoxTree(std::move(items), m_work);
    }

    const HleShape &m_shape;
    const engine::SurfaceMesh &m_mesh;
    const std::vector<glm::vec3> &m_normals;
    const EyeSpace &m_eye;
    const Work &m_work;
    std::vector<Piece> m_pieces;
    SeenShape m_seen;
};
} // namespace

// Makes a new Seer for each call, because Seer::see() moves its result out and cannot be run
// twice.
SeenShape see(const HleShape &shape, const EyeSpace &eye, const Work &work) { return Seer(shape, eye, work).see(); }

} // namespace hle
