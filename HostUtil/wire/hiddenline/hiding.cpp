/*
 * Finds which pieces of an edge stay in sight behind the triangles of all shapes and appends them
 * as drawing lines. Screens is built once, with a tree over the shapes' own trees and a common
 * slack; it only refers to the shapes and the eye, so both must outlive it. For each edge, cut()
 * starts from one fully visible span and searches both levels of trees, while meet() either takes
 * a hidden span away or notes a neighbour in the edge's plane. hideSeams() judges the neighbours
 * last, once they are all known.
 */
#include "HostUtil/wire/hiddenline/hiding.h"

namespace hle
{
namespace
{
// In multiples of the slack.
constexpr double SamePlane = 4; // an edge less deep behind a face lies on it
// Must stay above 1: a Shaft is one slack wider than its triangle, so an edge moved by less would
// still lie within a triangle that is on its other side only.
constexpr double Beside = 3;    // how far from an edge we look for what lies next to it
constexpr double Speck = 12;

constexpr double SameLean = 1e-3; // radians
constexpr double FloatRounding = 2e-7;

/// The room before and behind a triangle, as the eye sees it.
class Shaft
{
public:
    Shaft(const std::array<Vec3, 3> &corners, bool anticlockwise, const EyeSpace &eye, double slack)
        : m_eye(eye), m_slack(slack)
    {
        m_low = m_high = eye.place(corners[0]);
        for (int i = 0; i < 3; ++i) {
            // Each wall holds one side and the line of sight through that side's first corner. The
            // cross product turns over with the winding, and the sign makes the normals point
            // inwards again.
            const Vec3 inwards = glm::normalize(glm::cross(eye.sight(corners[i]), corners[(i + 1) % 3] - corners[i])) *
                                 (anticlockwise ? 1.0 : -1.0);
            m_walls[i] = {inwards, slack - glm::dot(inwards, corners[i])};
            m_low = glm::min(m_low, eye.place(corners[i]));
            m_high = glm::max(m_high, eye.place(corners[i]));
        }
    }

    Span within(const Segment &segment) const
    {
        Span span;
        for (const glm::dvec4 &wall : m_walls)
            span.keep(height(wall, segment.from), height(wall, segment.to));
        // The slack would draw out the tip of a thin triangle without end.
        const double a = m_eye.spread(segment.from), b = m_eye.spread(segment.to);
        // The limits are multiplied by the spread, instead of dividing the point by it, to keep
        // the values linear between the two ends.
        for (int axis = 0; axis < 2 && !span.isEmpty(); ++axis) {
            span.keep(segment.from[axis] - m_low[axis] * a + m_slack, segment.to[axis] - m_low[axis] * b + m_slack);
            span.keep(m_high[axis] * a - segment.from[axis] + m_slack, m_high[axis] * b - segment.to[axis] + m_slack);
        }
        return span;
    }

private:
    const EyeSpace &m_eye;
    const double m_slack;
    glm::dvec4 m_walls[3];
    glm::dvec2 m_low, m_high;
};
} // namespace

Screens::Screens(std::span<const SeenShape> seen, const EyeSpace &eye, const Work &work) : shapes(seen), eye(eye)
{
    std::vector<BoxTree::Item> items;
    double reach = 0;
    for (size_t i = 0; i < shapes.size(); ++i) {
        reach = std::max(reach, shapes[i].reach);
        if (!shapes[i].tree.isEmpty())
            items.push_back({shapes[i].tree.bounds(), int(i)});
    }
    tree = BoxTree(std::move(items), work);
    // A reach of 10000 mm gives a slack of 0.005 mm; from 40000 mm on the upper bound holds.
    slack = std::clamp(5e-7 * reach, 1e-7, 0.02); // files keep their numbers in single precision
}

EdgeCutter::EdgeCutter(const Screens &screens)
    : m_screens(screens), m_slack(screens.slack), m_samePlane(SamePlane * screens.slack)
{
}

void EdgeCutter::cut(const Segment &edge, std::vector<HleLine> &lines)
{
    const Vec3 along = edge.to - edge.from, sight = glm::normalize(m_screens.eye.sight(edge.at(0.5)));
    // Length of the edge across the line of sight. An edge that points at the eye has next to none
    // and is dropped. The negated comparison drops NaN too, so the divisions below get a positive
    // length.
    const double seenLength = glm::length(glm::cross(sight, along));
    if (!(seenLength > m_slack))
        return;
    m_edge = edge;
    m_left = glm::cross(sight, along) / seenLength;
    m_away = glm::normalize(glm::cross(along, m_left));
    m_speck = std::min(Speck * m_slack / seenLength, 0.5);
    m_visible.assign(1, Span());
    m_neighbours.clear();
    aim();
    m_screens.tree.search(m_probe, [&](int number) {
        const SeenShape &shape = m_screens.shapes[number];
        return shape.tree.search(m_probe, [&](int triangle) {
            meet(number, triangle);
            return !m_visible.empty();
        });
    });
    if (!m_visible.empty())
        hideSeams();

    // What only the slack has taken is given back, so that lines meet at corners.
    for (size_t i = 0; i < m_visible.size(); ++i) {
        Span piece = m_visible[i];
        // With a speck of 0.01, the pieces 0.004 to 0.5 and 0.505 to 1 become one, whose ends then
        // move to the ends of the edge.
        while (i + 1 < m_visible.size() && m_visible[i + 1].from - piece.to < m_speck)
            piece.to = m_visible[++i].to;
        lines.push_back(m_screens.eye.drawn({piece.from < m_speck ? edge.from : edge.at(piece.from),
                                             piece.to > 1 - m_speck ? edge.to : edge.at(piece.to)}));
    }
}

// Narrows the search to the stretch from the first visible piece to the last, so m_visible must
// not be empty. The smaller spread gives the larger radius, which then suffices at both ends.
void EdgeCutter::aim()
{
    const EyeSpace &eye = m_screens.eye;
    const Vec3 from = m_edge.at(m_visible.front().from), to = m_edge.at(m_visible.back().to);
    const Vec3 a = eye.placeAndDepth(from), b = eye.placeAndDepth(to);
    m_probe = Probe(a, b,
                    m_samePlane / std::min(eye.spread(from), eye.spread(to)) +
                        FloatRounding * std::max(glm::length(a), glm::length(b)));
}

void EdgeCutter::meet(int number, int triangle)
{
    const SeenShape &shape = m_screens.shapes[number];
    const std::array<Vec3, 3> corners = shape.corners(triangle);
    const Vec3 across = glm::cross(corners[1] - corners[0], corners[2] - corners[0]);
    const double facing = glm::dot(across, m_screens.eye.sight(corners[0]));
    if (facing == 0)
        return;
    // Unit normal turned away from the eye: distances along it are positive behind the triangle
    // and negative before it.
    const Vec3 back = across / std::copysign(glm::length(across), facing);
    const double atStart = glm::dot(back, m_edge.from - corners[0]), atEnd = glm::dot(back, m_edge.to - corners[0]);
    if (std::max(atStart, atEnd) < -m_samePlane)
        return;

    const Shaft shaft(corners, facing > 0, m_screens.eye, m_slack);
    Span covered = shaft.within(m_edge);
    if (covered.isEmpty())
        return;
    const auto [least, most] =
        std::minmax({std::lerp(atStart, atEnd, covered.from), std::lerp(atStart, atEnd, covered.to)});
    // An edge that runs from 10 before the plane to 30 behind it crosses at 0.25. If the triangle
    // covers 0.1 to 0.9 of it, 0.25 to 0.9 is hidden.
    if (most > m_samePlane) {
        covered.keep(atStart, atEnd);
        hide(covered);
    } else if (least >= -m_samePlane && std::abs(atEnd - atStart) < SameLean * glm::distance(m_edge.from, m_edge.to)) {
        for (const int side : {0, 1}) {
            const Vec3 aside = side == 0 ? m_left : -m_left, step = aside * (Beside * m_slack);
            if (const Span span = shaft.within({m_edge.from + step, m_edge.to + step}); !span.isEmpty())
                m_neighbours.push_back({span, side, std::atan2(-glm::dot(back, aside), glm::dot(back, m_away)),
                                        shape.size, number, shape.triangles[triangle].material});
        }
    }
}

void EdgeCutter::hide(Span hidden)
{
    const auto first = std::ranges::upper_bound(m_visible, hidden.from, {}, &Span::to);
    const auto end = std::ranges::lower_bound(m_visible, hidden.to, {}, &Span::from);
    if (hidden.isEmpty() || first >= end)
        return;
    // Taken before the erase, which makes both iterators invalid.
    const Span rests[] = {{first->from, hidden.from}, {hidden.to, std::prev(end)->to}};
    const bool shortens = first == m_visible.begin() || end == m_visible.end();
    auto place = m_visible.erase(first, end);
    for (const Span &rest : rests)
        if (rest.length() > m_speck)
            place = std::next(m_visible.insert(place, rest));
    if (shortens && !m_visible.empty())
        aim();
}

/// A seam has one plane of one material on both sides, as where two walls are joined: nobody sees an edge there.
void EdgeCutter::hideSeams()
{
    m_marks.clear();
    for (const Neighbour &neighbour : m_neighbours)
        m_marks.insert(m_marks.end(), {neighbour.span.from, neighbour.span.to});
    std::ranges::sort(m_marks);
    // No span begins or ends between two marks in a row, so the middle speaks for the whole
    // stretch: spans 0 to 0.6 and 0.4 to 1 are judged at 0.2, 0.5 and 0.8.
    for (size_t i = 1; i < m_marks.size(); ++i)
        if (m_marks[i] > m_marks[i - 1] && isSeam((m_marks[i - 1] + m_marks[i]) / 2))
            hide({m_marks[i - 1], m_marks[i]});
}

bool EdgeCutter::isSeam(double share) const
{
    const auto liesOver = [](const Neighbour &a, const Neighbour &b) {
        if (std::abs(a.lean - b.lean) > SameLean)
            return a.lean < b.lean;
        // In one plane the smaller shape wins, 300 over 5000, and at equal size the one with the
        // higher number.
        return std::pair(-a.shapeSize, a.shape) > std::pair(-b.shapeSize, b.shape);
    };
    const Neighbour *seen[2] = {};
    for (const Neighbour &neighbour : m_neighbours) {
        const Neighbour *&best = seen[neighbour.side];
        if (neighbour.span.from < share && share < neighbour.span.to && (!best || liesOver(neighbour, *best)))
            best = &neighbour;
    }
    // Seen from the two sides, one plane has opposite leans, such as 30 and -30 degrees, so their
    // sum is about zero.
    return seen[0] && seen[1] && seen[0]->material == seen[1]->material &&
           std::abs(seen[0]->lean + seen[1]->lean) < SameLean;
}

} // namespace hle
