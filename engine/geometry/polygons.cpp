/*
 * Cuts polygons into triangles, as a fan when the outline is convex and with the GLU tessellator
 * otherwise. Both versions of cut() fill m_outline with plane points first, and triangles are
 * numbers into it; numbers from its length on mean entries of m_blends, which GLU's combine
 * callback adds at crossings. Afterwards, triangles without area are mended. The results live in
 * members, so a returned reference shows the new result after the next cut().
 */
#include "engine/geometry/polygons.h"

#include <GL/glu.h>
#include <QtGlobal>
#include <algorithm>
#include <cmath>

namespace engine
{

// Adds up a fan from the first corner; in a concave polygon the parts outside count negative and
// cancel. At least one corner is required.
Vec3 areaVector(std::span<const Vec3> vertices, std::span<const int> polygon)
{
    Vec3 sum(0);
    const Vec3 &first = vertices[polygon[0]];
    for (size_t i = 2; i < polygon.size(); ++i)
        sum += glm::cross(vertices[polygon[i - 1]] - first, vertices[polygon[i]] - first);
    return sum;
}

// Keeps the GLU object together with pointers to the vectors of the current run. The callbacks are
// static and reach them through the object passed as polygon data.
struct Triangulator::Tessellator {
    GLUtesselator *glu = gluNewTess();
    std::vector<int> *triangles = nullptr;
    std::vector<Blend> *blends = nullptr;
    const std::vector<Vec2> *outline = nullptr;

    Tessellator()
    {
        using Callback = _GLUfuncptr;
        gluTessCallback(glu, GLU_TESS_VERTEX_DATA, Callback(&vertex));
        gluTessCallback(glu, GLU_TESS_COMBINE_DATA, Callback(&combine));
        gluTessCallback(glu, GLU_TESS_EDGE_FLAG, Callback(&edge)); // makes it give single triangles
        // What is enclosed twice stays empty, so holes are cut out whichever way they run.
        gluTessProperty(glu, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_ODD);
        gluTessNormal(glu, 0, 0, 1);
    }
    ~Tessellator() { gluDeleteTess(glu); }

    // GLU hands back only a pointer for each vertex, so the number itself travels in it. Number 0
    // is thus a null pointer.
    static void *number(int i) { return reinterpret_cast<void *>(qintptr(i)); }
    static int number(void *data) { return int(reinterpret_cast<qintptr>(data)); }
    static void edge(GLboolean) {}
    static void vertex(void *data, Tessellator *self) { self->triangles->push_back(number(data)); }
    /// Called where edges cross, and where corners lie at one place.
    static void combine(const GLdouble point[3], void *data[4], const GLfloat weights[4], void **result,
                        Tessellator *self)
    {
        const int corners = int(self->outline->size());
        // Corners that share a place become one of them instead of a blend. The first comparison
        // matters because the number may already be that of a blend, beyond the end of the
        // outline.
        if (const int first = number(data[0]); first < corners && (*self->outline)[first] == Vec2{point[0], point[1]}) {
            *result = data[0];
            return;
        }
        Blend blend;
        // An unused slot can hold null, which would read as corner 0; its weight of 0 keeps it
        // out.
        for (int i = 0; i < 4; ++i)
            if (weights[i] > 0) {
                blend.from[i] = number(data[i]);
                blend.weight[i] = weights[i];
            }
        *result = number(corners + int(self->blends->size()));
        self->blends->push_back(blend);
    }
};

Triangulator::Triangulator() = default;
Triangulator::~Triangulator() = default;

const std::vector<int> &Triangulator::cut(std::span<const Vec3> vertices, std::span<const int> polygon)
{
    m_triangles.clear();
    m_blends.clear();
    const int count = int(polygon.size());
    if (count < 3)
        return m_triangles;
    if (count == 3)
        return m_triangles = {0, 1, 2};

    // Seen from outside, in the plane of the axes that the polygon lies in most.
    const Vec3 normal = areaVector(vertices, polygon), size = glm::abs(normal);
    // Dropping the axis with the largest part of the normal keeps the projection from collapsing
    // into a line.
    const int axis = size.z >= size.x && size.z >= size.y ? 2 : size.y >= size.x ? 1 : 0;
    int across = (axis + 1) % 3, up = (axis + 2) % 3;
    // Swapping the axes mirrors the view, so the outline is anticlockwise for GLU's fixed normal
    // and the triangles keep the polygon's sense.
    if (normal[axis] < 0)
        std::swap(across, up);
    m_outline.clear();
    for (int corner : polygon)
        m_outline.push_back({vertices[corner][across], vertices[corner][up]});

    if (isStrictlyConvex())
        for (int i = 2; i < count; ++i)
            m_triangles.insert(m_triangles.end(), {0, i - 1, i});
    else
        tessellate({&count, 1});
    return m_triangles;
}

const std::vector<int> &Triangulator::cut(const std::vector<std::vector<Vec2>> &contours)
{
    m_triangles.clear();
    m_blends.clear();
    m_outline.clear();
    std::vector<int> ends;
    for (const std::vector<Vec2> &contour : contours) {
        m_outline.insert(m_outline.end(), contour.begin(), contour.end());
        ends.push_back(int(m_outline.size()));
    }
    tessellate(ends);
    return m_triangles;
}

bool Triangulator::isStrictlyConvex() const
{
    const size_t count = m_outline.size();
    int turns = 0; // changes of direction along x: a convex outline has two
    bool right = false;
    // One step more than there are corners, so that the last direction is compared with the first;
    // step 0 only sets the starting direction.
    for (size_t i = 0; i <= count; ++i) {
        const Vec2 &a = m_outline[i % count], &b = m_outline[(i + 1) % count], &c = m_outline[(i + 2) % count];
        const double x1 = b.x - a.x, y1 = b.y - a.y, x2 = c.x - b.x, y2 = c.y - b.y;
        // Straight corners fail as well as right turns, since a fan could make triangles without
        // area from them.
        if (x1 * y2 - y1 * x2 <= 1e-9 * (std::abs(x1 * x2) + std::abs(y1 * y2)))
            return false;
        const bool now = x1 > 0 || (x1 == 0 && y1 < 0);
        // A five-pointed star drawn in one line turns left at every corner but goes round twice;
        // it gives four changes and is refused.
        turns += i > 0 && now != right;
        right = now;
    }
    return turns <= 2;
}

/// `ends` tells where each contour ends in the outline.
void Triangulator::tessellate(std::span<const int> ends)
{
    if (!m_tessellator)
        m_tessellator = std::make_unique<Tessellator>();
    m_tessellator->triangles = &m_triangles;
    m_tessellator->blends = &m_blends;
    m_tessellator->outline = &m_outline;
    GLUtesselator *glu = m_tessellator->glu;
    gluTessBeginPolygon(glu, m_tessellator.get());
    int i = 0;
    for (int end : ends) {
        gluTessBeginContour(glu);
        for (; i < end; ++i) {
            GLdouble point[3] = {m_outline[i].x, m_outline[i].y, 0};
            gluTessVertex(glu, point, Tessellator::number(i));
        }
        gluTessEndContour(glu);
    }
    gluTessEndPolygon(glu);
    m_triangles.resize(m_triangles.size() / 3 * 3);
    mendFlatTriangles();
}

/// Corners on one line can give a triangle without area. Its long edge is then cut at the corner in the
/// middle, on the other side too.
void Triangulator::mendFlatTriangles()
{
    if (!m_blends.empty())
        return; // crossing edges: those points have no place of their own here
    const auto isFlat = [&](size_t triangle) {
        const Vec2 &a = m_outline[m_triangles[triangle]], &b = m_outline[m_triangles[triangle + 1]],
                   &c = m_outline[m_triangles[triangle + 2]];
        const double x1 = b.x - a.x, y1 = b.y - a.y, x2 = c.x - a.x, y2 = c.y - a.y;
        // Relative to the edge lengths, so the size of the polygon does not matter.
        return std::abs(x1 * y2 - y1 * x2) <= 1e-12 * (x1 * x1 + y1 * y1 + x2 * x2 + y2 * y2);
    };
    const auto length = [&](int from, int to) {
        return std::hypot(m_outline[to].x - m_outline[from].x, m_outline[to].y - m_outline[from].y);
    };
    for (size_t i = 0, flips = 0; i < m_triangles.size(); i += 3) {
        if (!isFlat(i))
            continue;
        int *t = &m_triangles[i];
        // Brings the longest edge to the front, which leaves the corner in the middle as t[2].
        // Rotating keeps the triangle's sense.
        while (length(t[0], t[1]) < std::max(length(t[1], t[2]), length(t[2], t[0])))
            std::rotate(t, t + 1, t + 3);
        const int from = t[0], to = t[1], middle = t[2];
        size_t other = 0;
        int edge = 3;
        // Looks for the neighbour, which runs along the same edge the other way. The loop steps on
        // once after finding it, hence the step back below.
        for (; other < m_triangles.size() && edge == 3; other += 3)
            for (edge = 0; edge < 3; ++edge)
                if (m_triangles[other + edge] == to && m_triangles[other + (edge + 1) % 3] == from)
                    break;
        // Without a neighbour the triangle covers nothing and can go. The limit on flips ends a
        // search in which flat triangles keep producing each other.
        if (edge == 3 || ++flips > m_triangles.size()) {
            m_triangles.erase(m_triangles.begin() + i, m_triangles.begin() + i + 3);
            // At i = 0 this wraps round, and the loop's i += 3 brings it back to 0.
            i -= 3;
            continue;
        }
        other -= 3;
        const int opposite = m_triangles[other + (edge + 2) % 3];
        // With from 0, to 1, middle 2 and opposite 3, the triangles 0 1 2 and 1 0 3 become 0 3 2
        // and 3 1 2: the same area, now with corner 2 on the shared edge.
        const int mended[2][3] = {{from, opposite, middle}, {opposite, to, middle}};
        std::copy_n(mended[0], 3, &m_triangles[i]);
        std::copy_n(mended[1], 3, &m_triangles[other]);
        i = std::min(i, other) - 3; // either may be flat again
    }
}

} // namespace engine
