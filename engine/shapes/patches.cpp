// A floor may run on through several rooms, each with its own covering: its top is cut into patches.

#include "engine/geometry/polygons.h"
#include "engine/geometry/texturing.h"
#include "engine/placement.h"
#include "engine/shapes.h"
#include "engine/shapes/shapeedit.h"

#include <algorithm>
#include <set>

using namespace engine;

namespace
{
// Serves as the width of a cutting line: a corner this close to it counts as lying on it, and a
// stretch of outline no longer than this makes no cut.
constexpr double Near = 0.01; // mm

// Above 0 when b points to the left of a. With a unit vector as a, it is the signed distance of
// b's tip from the line through a.
double cross(const glm::dvec2 &a, const glm::dvec2 &b) { return a.x * b.y - a.y * b.x; }

struct Polygon {
    std::vector<int> corners;
    // inner[i] belongs to the edge from corners[i] to the next corner, so both lists must grow
    // together.
    std::vector<bool> inner; // edges, as in the mesh
    int group;
};

// The constructor sorts the polygons and cuts the flat ones along the outline, gather() gives
// those inside one face number, and mesh() puts all together again. gather() has to run before
// isChanged, source and mesh() are read.
class Patches
{
public:
    Patches(const ShapeData &shape, bool top, std::span<const Vec3> outline)
        : m_mesh(*shape.body->surface().mesh), m_toPart(placementMatrix(shape.placement))
    {
        for (const Vec3 &point : outline)
            m_outline.emplace_back(point.x, point.y);
        // Runs parallel to m_mesh.vertices; vertexBetween adds to both, so that one number fits
        // either list.
        for (const Vec3 &vertex : m_mesh.vertices)
            m_places.emplace_back(transformed(m_toPart, vertex));
        for (int i = 0; i < m_mesh.polygons(); ++i) {
            const std::span<const int> corners = m_mesh.polygon(i);
            Polygon polygon{{corners.begin(), corners.end()}, std::vector<bool>(corners.size()), m_mesh.groups[i]};
            for (size_t corner = 0; corner < corners.size() && !m_mesh.inner.empty(); ++corner)
                polygon.inner[corner] = m_mesh.inner[m_mesh.begin(i) + corner];
            // A mirrored placement turns the direction of the corners round; the sign turns the
            // area vector back.
            const Vec3 area = areaVector(m_places, corners) * (glm::determinant(glm::dmat3(m_toPart)) < 0 ? -1.0 : 1.0);
            // 0.999 is the cosine of about 2.6 degrees, the slope that still passes as flat. A
            // polygon without area fails the strict comparison and stays uncut.
            const bool isFlat = std::abs(area.z) > 0.999 * glm::length(area) && (area.z > 0) == top;
            (isFlat ? m_cut : m_others).push_back(polygon);
        }
        // Each line cuts what the earlier ones have left. Once all have run, isWithin can judge a
        // polygon by its middle alone.
        for (size_t i = 0; i < m_outline.size(); ++i)
            cutAlong(m_outline[i], m_outline[(i + 1) % m_outline.size()]);
    }

    /// The face within the outline, -1 when nothing of the slab is there. All else keeps its own.
    int gather()
    {
        std::set<int> within, around;
        for (const Polygon &polygon : m_cut)
            (isWithin(polygon) ? within : around).insert(polygon.group);
        if (within.empty())
            return -1;
        source = *within.begin();
        // Starts as one past the highest number in use. With faces 0 to 5 and an outline over part
        // of face 1, the patch becomes 6; if the outline holds all of face 1, that number is kept.
        int face = 0;
        for (const std::vector<Polygon> *polygons : {&m_others, &m_cut})
            for (const Polygon &polygon : *polygons)
                face = std::max(face, polygon.group + 1);
        for (const int group : within)
            if (!around.contains(group))
                face = std::min(face, group);
        for (Polygon &polygon : m_cut)
            if (isWithin(polygon))
                isChanged |= std::exchange(polygon.group, face) != face;
        // A cut adds polygons even where the numbers stay, and then the mesh has to be stored too.
        isChanged |= m_mesh.polygons() != int(m_cut.size() + m_others.size());
        return face;
    }
    SurfaceMesh mesh() const
    {
        SurfaceMesh mesh;
        mesh.vertices = m_mesh.vertices;
        for (const std::vector<Polygon> *polygons : {&m_others, &m_cut})
            for (const Polygon &polygon : *polygons) {
                mesh.add(polygon.corners, polygon.group);
                mesh.inner.insert(mesh.inner.end(), polygon.inner.begin(), polygon.inner.end());
            }
        return mesh;
    }
    bool isChanged = false;
    int source = 0; // a face of which the new one was part

private:
    glm::dvec2 at(int vertex) const { return {m_places[vertex].x, m_places[vertex].y}; }

    // Counts how often a ray from the middle towards greater x crosses the outline; an odd count
    // means inside. The middle of a convex polygon lies within it, so it can stand for the whole.
    bool isWithin(const Polygon &polygon) const
    {
        glm::dvec2 middle(0);
        for (const int corner : polygon.corners)
            middle += at(corner) / double(polygon.corners.size());
        bool within = false;
        for (size_t i = 0; i < m_outline.size(); ++i) {
            const glm::dvec2 &a = m_outline[i], &b = m_outline[(i + 1) % m_outline.size()];
            // The first test also rules out level lines, which would divide by 0.
            if ((a.y > middle.y) != (b.y > middle.y) && middle.x < a.x + (b.x - a.x) * (middle.y - a.y) / (b.y - a.y))
                within = !within;
        }
        return within;
    }

    /// Whether this piece of the outline runs through the inside of a polygon, which is convex.
    bool passes(const Polygon &polygon, const glm::dvec2 &from, const glm::dvec2 &to) const
    {
        // Shares of the way between the two points. Each edge of the polygon narrows this stretch,
        // and what remains at the end runs inside.
        double enters = 0, leaves = 1;
        double turn = 0;
        // Twice the signed area: its sign tells which way round the corners run, so that the
        // inside can be put on the left of each edge.
        for (size_t i = 0; i < polygon.corners.size(); ++i)
            turn += cross(at(polygon.corners[i]), at(polygon.corners[(i + 1) % polygon.corners.size()]));
        for (size_t i = 0; i < polygon.corners.size(); ++i) {
            const glm::dvec2 a = at(polygon.corners[i]),
                             way = at(polygon.corners[(i + 1) % polygon.corners.size()]) - a;
            if (glm::length(way) < Near)
                continue;
            const glm::dvec2 along = way / glm::length(way) * (turn > 0 ? 1.0 : -1.0);
            // Taking Near off moves the edges inwards, so that a line running along an edge does
            // not count as passing through.
            const double start = cross(along, from - a) - Near, end = cross(along, to - a) - Near; // above 0 inside
            if (start <= 0 && end <= 0)
                return false;
            // With start -2 and end 6 the line enters at -2 / -8, a quarter of its way.
            if (start < 0)
                enters = std::max(enters, start / (start - end));
            else if (end < 0)
                leaves = std::min(leaves, start / (start - end));
        }
        return (leaves - enters) * glm::distance(from, to) > Near;
    }

    void cutAlong(const glm::dvec2 &from, const glm::dvec2 &to)
    {
        std::vector<Polygon> pieces;
        for (const Polygon &polygon : m_cut)
            if (passes(polygon, from, to))
                split(polygon, from, to, pieces);
            else
                pieces.push_back(polygon);
        m_cut = std::move(pieces);
    }

    // Cuts along the whole endless line, not only between the two points, so both halves stay
    // convex. Half 0 lies to the left of the direction, half 1 to the right. The points must
    // differ; passes() has seen to that.
    void split(const Polygon &polygon, const glm::dvec2 &from, const glm::dvec2 &to, std::vector<Polygon> &pieces)
    {
        const glm::dvec2 along = glm::normalize(to - from);
        Polygon halves[2] = {{{}, {}, polygon.group}, {{}, {}, polygon.group}};
        const size_t count = polygon.corners.size();
        for (size_t i = 0; i < count; ++i) {
            const int corner = polygon.corners[i], next = polygon.corners[(i + 1) % count];
            const double here = cross(along, at(corner) - from), there = cross(along, at(next) - from);
            for (const int side : {0, 1}) {
                const double own = side ? -here : here, other = side ? -there : there;
                // A corner within Near of the line goes to both halves.
                if (own < -Near)
                    continue;
                halves[side].corners.push_back(corner);
                // Where the next corner lies beyond the line, the edge that leaves this corner in
                // this half is the cut itself, hence an inner one.
                halves[side].inner.push_back(own <= Near && other < -Near ? true : polygon.inner[i]);
            }
            if ((here > Near && there < -Near) || (here < -Near && there > Near)) {
                // With 3 mm on one side and -1 on the other, the share is 3 / 4 of the edge.
                const int middle = vertexBetween(corner, next, here / (here - there));
                for (const int side : {0, 1}) {
                    halves[side].corners.push_back(middle);
                    // The half being left goes on along the cut; the half being entered takes the
                    // rest of the old edge with its flag.
                    halves[side].inner.push_back((side ? -here : here) > 0 ? true : polygon.inner[i]);
                }
            }
        }
        for (const Polygon &half : halves)
            if (half.corners.size() >= 3)
                pieces.push_back(half);
    }
    int vertexBetween(int from, int to, double share)
    {
        m_mesh.vertices.push_back(glm::mix(m_mesh.vertices[from], m_mesh.vertices[to], share));
        m_places.push_back(transformed(m_toPart, m_mesh.vertices.back()));
        return int(m_places.size()) - 1;
    }

    SurfaceMesh m_mesh;
    const glm::dmat4 m_toPart;
    std::vector<Vec3> m_places; // of the vertices, in the part
    std::vector<glm::dvec2> m_outline;
    std::vector<Polygon> m_cut, m_others;
};
} // namespace

int Qmi_CutPatch(int model, int shape, bool top, std::span<const Vec3> outline)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value || outline.size() < 3)
        return -1;
    Patches patches(*value, top, outline);
    const int face = patches.gather();
    // A patch that already has its own number and needs no cut leaves the shape unedited.
    if (face < 0 || face > SurfaceMesh::LastGroup || !patches.isChanged)
        return face;
    editShape(model, shape, [&](ShapeData &slab) {
        auto mesh = std::make_shared<SurfaceMesh>(patches.mesh());
        slab.body = std::make_shared<ShapeBody>(ShapeKind::Polyhedron, PolyhedronParameter{{}, std::move(mesh)});
        // The former shape is still in place here: editShape runs the change on a copy and stores
        // it afterwards.
        keepPictures(slab, *value);
        // The new face starts with the look of the face it was cut from. Without an entry there,
        // none is made.
        for (auto *looks : {&slab.faceLooks, &slab.solidLooks})
            if (const auto look = looks->find(patches.source); look != looks->end())
                (*looks)[face] = look->second;
    });
    return face;
}
