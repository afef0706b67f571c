/*
 * Turns the surface of a shape's body into triangles, edges and shared vertices for drawing.
 * drawMesh() decides whether a kept mesh still fits; if not, a MeshMaker goes through the polygons
 * group by group, looks up or adds their vertices and edges, and cuts them into triangles. Without
 * textures the result belongs to the body and serves every shape that has it, whereas a textured
 * mesh is kept with the shape.
 */
#include "engine/data/drawmesh.h"
#include "engine/geometry/faces.h"
#include "engine/geometry/polygons.h"
#include "engine/geometry/texturing.h"
#include "engine/geometry/welding.h"
#include "platform/largememory.h"

#include <numeric>

namespace engine
{

/// A mesh with texture coordinates, and what it was made from.
struct TexturedMesh {
    using Uses = std::vector<std::pair<int, Ref<TextureCoordinates>>>;
    // Holding the body keeps its address from being used again, so comparing references is enough
    // to tell whether it is still the same one.
    Ref<ShapeBody> body;
    Vec3 scale;
    Uses uses;
    Ref<DrawMesh> mesh;
};

namespace
{
/// Collects vertices, edges and triangles; what lies at one place with the same normal and texture is one
/// vertex.
class MeshMaker
{
public:
    MeshMaker(const Surface &surface, int faces, std::span<const Vec2> texture)
        : m_surface(surface), m_mesh(*surface.mesh), m_texture(texture), m_places(welded(m_mesh)),
          m_firstVertex(m_mesh.vertices.size(), -1), m_firstEdge(m_mesh.vertices.size(), -1)
    {
        m_result.faces.resize(faces);
        m_result.hideBackFaces = surface.hideBackFaces;
        m_result.box = surface.box;
        constexpr int Large = 20'000; // polygons; with normals, the mesh would have six times the vertices
        // Such a mesh gets zero normals, so that neighbouring polygons can share their vertices.
        m_result.faceted = surface.normals.empty() && m_mesh.polygons() > Large;
        // A polygon with n corners gives n - 2 triangles: two quadrilaterals have 8 corners and
        // need 24 - 12 = 12 numbers. The minimum keeps the unsigned difference from falling below
        // zero when polygons have hardly any corners.
        reserveLarge(m_result.triangles,
                     3 * m_mesh.corners.size() - 6 * std::min(m_mesh.ends.size(), m_mesh.corners.size() / 2));
        reserveLarge(m_result.vertices, m_mesh.vertices.size());
        reserveLarge(m_result.edges, m_mesh.corners.size());
        reserveLarge(m_edges, m_mesh.corners.size() / 2);
        reserveLarge(m_nextVertex, m_mesh.vertices.size());
    }

    DrawMesh make()
    {
        // A face of the result is one unbroken run of triangles, so polygons of a group must
        // follow each other. The stable sort keeps their order within the group.
        std::vector<int> order(m_mesh.polygons());
        std::iota(order.begin(), order.end(), 0);
        if (!std::is_sorted(m_mesh.groups.begin(), m_mesh.groups.end()))
            std::stable_sort(order.begin(), order.end(),
                             [&](int a, int b) { return m_mesh.groups[a] < m_mesh.groups[b]; });
        for (int polygon : order) {
            DrawMesh::Face &face = m_result.faces[m_mesh.groups[polygon]];
            // As long as the face has no triangles its start may still move, which also covers
            // first polygons that yield none.
            if (face.triangles == 0)
                face.firstTriangle = int(m_result.triangles.size() / 3);
            addPolygon(polygon);
            face.triangles = int(m_result.triangles.size() / 3) - face.firstTriangle;
        }
        // The result is moved out, so a maker serves for one mesh.
        return std::move(m_result);
    }

private:
    void addPolygon(int polygon)
    {
        const auto corners = m_mesh.polygon(polygon);
        // Normals, texture coordinates and edge marks are stored by corner and not by vertex,
        // hence the offset.
        const int begin = m_mesh.begin(polygon);
        glm::vec3 flat(0);
        if (m_surface.normals.empty() && !m_result.faceted)
            flat = glm::normalize(areaVector(m_mesh.vertices, corners));

        m_corners.clear();
        for (size_t i = 0; i < corners.size(); ++i) {
            const Vec3 &p = m_mesh.vertices[corners[i]];
            const glm::vec3 &n = m_surface.normals.empty() ? flat : m_surface.normals[begin + i];
            const Vec2 t = m_texture.empty() ? Vec2{} : m_texture[begin + i];
            m_corners.push_back(
                vertexAt(m_places[corners[i]],
                         {{float(p.x), float(p.y), float(p.z)}, {n.x, n.y, n.z}, {float(t.x), float(t.y)}}));
        }
        // Edges marked as inner ones, such as the cuts within a flat area, are not drawn.
        for (size_t i = 0; i < corners.size(); ++i)
            if (m_mesh.inner.empty() || !m_mesh.inner[begin + i]) {
                const size_t next = (i + 1) % corners.size();
                addEdge(m_places[corners[i]], m_places[corners[next]], m_corners[i], m_corners[next]);
            }

        // The triangles number the polygon's corners first and the blended points after them. The
        // blends must therefore be appended to `m_corners`, in their order, before the triangles
        // are looked up.
        const std::vector<int> &triangles = m_triangulator.cut(m_mesh.vertices, corners);
        for (const Triangulator::Blend &blend : m_triangulator.blends())
            m_corners.push_back(blended(blend));
        for (size_t i = 0; i < triangles.size(); i += 3) {
            const quint32 a = m_corners[triangles[i]], b = m_corners[triangles[i + 1]], c = m_corners[triangles[i + 2]];
            // Corners that were welded together share a vertex, and a triangle with two of them
            // has no area.
            if (a != b && b != c && c != a)
                m_result.triangles.insert(m_result.triangles.end(), {a, b, c});
        }
    }

    // Searches the vertices already made at this place and adds one if none matches. In a box
    // without texture three sides with different normals meet at each of the 8 places, which makes
    // 24 vertices. The position is not compared, so welded corners take that of the first.
    quint32 vertexAt(int place, const DrawMesh::Vertex &vertex)
    {
        constexpr float Near = 1e-4f; // planes that only rounding tells apart
        const auto same = [](const float *a, const float *b, int count, float tolerance) {
            for (int i = 0; i < count; ++i)
                if (std::abs(a[i] - b[i]) > tolerance)
                    return false;
            return true;
        };
        for (int i = m_firstVertex[place]; i >= 0; i = m_nextVertex[i])
            if (const auto &old = m_result.vertices[i];
                same(old.normal, vertex.normal, 3, Near) && same(old.texture, vertex.texture, 2, 0))
                return i;
        // The new vertex becomes the head of its place's list. `m_nextVertex` must grow together
        // with the vertices, because both are reached by the same number.
        m_nextVertex.push_back(m_firstVertex[place]);
        m_result.vertices.push_back(vertex);
        return m_firstVertex[place] = int(m_result.vertices.size()) - 1;
    }

    // Adds an edge once, however many polygons share it and in whichever direction they run. It is
    // listed under the smaller of its two places, and the vertices are those of the first polygon
    // that brought it.
    void addEdge(int from, int to, quint32 fromVertex, quint32 toVertex)
    {
        // Both ends were welded into one place, so there is no line to draw.
        if (from == to)
            return;
        if (from > to)
            std::swap(from, to);
        for (int i = m_firstEdge[from]; i >= 0; i = m_edges[i].next)
            if (m_edges[i].to == to)
                return;
        m_edges.push_back({to, m_firstEdge[from]});
        m_firstEdge[from] = int(m_edges.size()) - 1;
        m_result.edges.insert(m_result.edges.end(), {fromVertex, toVertex});
    }

    // Mixes position, normal and texture of four vertices by weight. A source may itself be an
    // earlier blend, as those are already in `m_corners`.
    quint32 blended(const Triangulator::Blend &blend)
    {
        DrawMesh::Vertex vertex{};
        for (int i = 0; i < 4; ++i) {
            const DrawMesh::Vertex &from = m_result.vertices[m_corners[blend.from[i]]];
            const auto add = [&](float *sum, const float *part, int count) {
                for (int k = 0; k < count; ++k)
                    sum[k] += blend.weight[i] * part[k];
            };
            add(vertex.position, from.position, 3);
            add(vertex.normal, from.normal, 3);
            add(vertex.texture, from.texture, 2);
        }
        // Keeps the numbering in step. The vertex enters no place's list, so later corners cannot
        // find and share it.
        m_nextVertex.push_back(-1);
        m_result.vertices.push_back(vertex);
        return quint32(m_result.vertices.size()) - 1;
    }

    struct Edge {
        int to, next;
    };
    const Surface &m_surface;
    const SurfaceMesh &m_mesh;
    const std::span<const Vec2> m_texture;
    const std::vector<int> m_places;
    std::vector<int> m_firstVertex, m_nextVertex, m_firstEdge; // lists for each place
    std::vector<Edge> m_edges;
    std::vector<quint32> m_corners;
    Triangulator m_triangulator;
    DrawMesh m_result;
};

// Lists the coordinates in use, with -1 for the shape as a whole. The number of the texture is
// left out, so another picture with the same coordinates does not call for a new mesh.
TexturedMesh::Uses textureUses(const ShapeData &shape)
{
    TexturedMesh::Uses uses;
    if (shape.texture.texture >= 0)
        uses.emplace_back(-1, shape.texture.coordinates);
    for (const auto &[face, use] : shape.faceLooks)
        if (use.texture >= 0)
            uses.emplace_back(face, use.coordinates);
    return uses;
}
} // namespace

glm::vec3 DrawMesh::plane(size_t triangle) const
{
    const auto point = [&](int corner) {
        const float *p = vertices[triangles[3 * triangle + corner]].position;
        return glm::vec3(p[0], p[1], p[2]);
    };
    const glm::vec3 normal = glm::cross(point(1) - point(0), point(2) - point(0));
    const float length = glm::length(normal);
    // A triangle without area gives a zero vector instead of a division by zero.
    return length > 0 ? normal / length : normal;
}

Ref<DrawMesh> drawMesh(const ShapeData &shape)
{
    const ShapeBody &body = *shape.body;
    const auto make = [&](std::span<const Vec2> texture) {
        return std::make_shared<const DrawMesh>(MeshMaker(body.surface(), faceCount(body), texture).make());
    };
    auto uses = textureUses(shape);
    if (uses.empty()) {
        // The mesh depends on nothing but the body here, so it is built once, even if several
        // threads ask.
        std::call_once(body.m_meshOnce, [&] { body.m_mesh = make({}); });
        return body.m_mesh;
    }
    Ref<TexturedMesh> kept = shape.keptMesh.m_mesh.load();
    // The scale is compared because the same body with the same coordinates can need other texture
    // positions once it is stretched.
    if (!kept || kept->body != shape.body || kept->scale != shape.placement.scale || kept->uses != uses) {
        kept = std::make_shared<const TexturedMesh>(shape.body, shape.placement.scale, std::move(uses),
                                                    make(textureCoordinates(shape)));
        // Two callers may both build a mesh at the same time. The later one is kept, but each
        // returns the one it holds.
        shape.keptMesh.m_mesh.store(kept);
    }
    return kept->mesh;
}

} // namespace engine
