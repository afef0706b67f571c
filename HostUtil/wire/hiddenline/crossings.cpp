/*
 * Finds the segments in which the triangles of one shape pass through those of others. Box trees
 * narrow the choice from shapes to pairs of triangles. Each triangle of a pair is then cut with
 * the other's plane, and what the two cuts have in common is the edge.
 */
#include "HostUtil/wire/hiddenline/crossings.h"

#include <optional>

namespace hle
{
namespace
{
using Corners = std::array<Vec3, 3>;

/// Where the triangle comes up to the plane of the other one from below. What lies in the plane counts as above it.
std::optional<Segment> section(const Corners &triangle, const Corners &other, double slack)
{
    // A triangle without area yields a normal that is no number. The comparisons below are then
    // false and no section comes out.
    const Vec3 normal = glm::normalize(glm::cross(other[1] - other[0], other[2] - other[0]));
    double heights[3];
    for (int i = 0; i < 3; ++i) {
        heights[i] = glm::dot(normal, triangle[i] - other[0]);
        if (std::abs(heights[i]) <= slack)
            heights[i] = 0;
    }
    Vec3 ends[2];
    int count = 0;
    // Going round three corners, the side changes twice or not at all, so two ends are enough.
    // Heights of -2 and 6 put the end at a quarter of the way.
    for (int i = 0; i < 3; ++i)
        if (const int next = (i + 1) % 3; (heights[i] < 0) != (heights[next] < 0))
            ends[count++] = glm::mix(triangle[i], triangle[next], heights[i] / (heights[i] - heights[next]));
    if (count == 0 || !(glm::distance(ends[0], ends[1]) > slack))
        return {};
    return Segment{ends[0], ends[1]};
}

std::optional<Segment> crossing(const Corners &a, const Corners &b, double slack)
{
    const std::optional<Segment> ofB = section(b, a, slack), ofA = ofB ? section(a, b, slack) : std::nullopt;
    if (!ofA)
        return {};
    const Vec3 along = ofA->to - ofA->from;
    const auto share = [&](const Vec3 &point) { return glm::dot(point - ofA->from, along) / glm::dot(along, along); };
    // Both cuts lie on one line, so the ends of B are measured in shares of A's. With A 100 long
    // and B from 40 to 130, the shares 0.4 to 1 remain.
    const auto [from, to] = std::minmax({share(ofB->from), share(ofB->to)});
    const Span both{std::max(from, 0.0), std::min(to, 1.0)};
    if (both.length() * glm::length(along) <= slack)
        return {};
    return Segment{ofA->at(both.from), ofA->at(both.to)};
}
} // namespace

std::vector<Segment> crossings(const Screens &screens, int shape, const Work &work)
{
    std::vector<Segment> found;
    const SeenShape &own = screens.shapes[shape];
    if (own.tree.isEmpty())
        return found;
    screens.tree.search(own.tree.bounds(), [&](int number) {
        const SeenShape &other = screens.shapes[number];
        // The number settles a draw between equal counts, and the shape itself drops out too.
        // Answering true goes on to the next shape.
        if (std::pair(other.triangles.size(), number) <= std::pair(own.triangles.size(), shape))
            return true;
        return own.tree.search(other.tree.bounds(), [&](int one) {
            work.check();
            const Corners corners = own.corners(one);
            return other.tree.search(boundsOf(corners, screens.eye), [&](int another) {
                if (const auto edge = crossing(corners, other.corners(another), screens.slack))
                    found.push_back(*edge);
                return true;
            });
        });
    });
    return found;
}

} // namespace hle
