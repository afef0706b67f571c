/*
 * Collects vertices and polygons into a flat mesh with one normal for each corner. Vertices come
 * first, since polygons refer to them by index; flat and cap work out a normal and hand over to
 * polygon, which keeps corners, inner flags and normals equally long. finish moves the result out,
 * so it comes last.
 */
#include "engine/geometry/polygons.h"
#include "engine/geometry/surfaces.h"

namespace engine
{

int SurfaceBuilder::vertex(const Vec3 &point)
{
    m_mesh.vertices.push_back(point);
    return int(m_mesh.vertices.size()) - 1;
}

int SurfaceBuilder::shared(const Vec3 &point)
{
    // Compares exactly and searches all vertices, so the cost grows with the mesh.
    const auto found = std::find(m_mesh.vertices.begin(), m_mesh.vertices.end(), point);
    return found == m_mesh.vertices.end() ? vertex(point) : int(found - m_mesh.vertices.begin());
}

void SurfaceBuilder::polygon(std::span<const Corner> corners, int face)
{
    const size_t begin = m_mesh.corners.size();
    for (size_t i = 0; i < corners.size(); ++i) {
        const Corner &corner = corners[i];
        // Of vertices 5, 5, 7, 8 the second 5 stays, because its inner flag describes the edge to
        // 7.
        if (corner.vertex == corners[(i + 1) % corners.size()].vertex)
            continue; // the next one takes its place
        m_mesh.corners.push_back(corner.vertex);
        m_mesh.inner.push_back(corner.inner);
        m_normals.push_back(glm::normalize(corner.normal));
    }
    const std::span<const int> kept(m_mesh.corners.data() + begin, m_mesh.corners.size() - begin);
    // The corners were appended before this test, so a rejected polygon is taken back from all
    // three lists.
    if (kept.size() >= 3 && glm::length(areaVector(m_mesh.vertices, kept)) > 1e-12) {
        m_mesh.ends.push_back(int(m_mesh.corners.size()));
        m_mesh.groups.push_back(face);
    } else {
        m_mesh.corners.resize(begin);
        m_mesh.inner.resize(begin);
        m_normals.resize(begin);
    }
}

void SurfaceBuilder::flat(std::span<const int> corners, int face)
{
    const Vec3 normal = areaVector(m_mesh.vertices, corners);
    std::vector<Corner> polygon;
    polygon.reserve(corners.size());
    for (int corner : corners)
        polygon.push_back({corner, normal});
    this->polygon(polygon, face);
}

void SurfaceBuilder::cap(const Outline &outline, std::span<const int> vertices, bool reversed, int face)
{
    const int count = int(outline.area.size());
    if (count < 3)
        return;
    std::vector<int> places;
    std::vector<bool> inner;
    for (int i = 0; i < count; ++i) {
        const int place = reversed ? count - 1 - i : i;
        places.push_back(vertices[outline.area[place]]);
        // A flag belongs to the edge from its point to the next. Backwards, with 4 points, the
        // edge from 3 to 2 is the one stored at 2: (3 + 3) % 4.
        inner.push_back(outline.slit[reversed ? (place + count - 1) % count : place]);
    }
    const Vec3 normal = areaVector(m_mesh.vertices, places);
    std::vector<Corner> corners;
    for (int i = 0; i < count; ++i)
        corners.push_back({places[i], normal, inner[i]});
    polygon(corners, face);
}

Surface SurfaceBuilder::finish()
{
    // An empty list means that no edge is inner, which spares readers the lookup.
    if (std::find(m_mesh.inner.begin(), m_mesh.inner.end(), true) == m_mesh.inner.end())
        m_mesh.inner.clear();
    return {std::make_shared<const SurfaceMesh>(std::move(m_mesh)), std::move(m_normals), {}, false};
}

} // namespace engine
