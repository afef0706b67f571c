#include "engine/geometry/surfaces.h"

#include <cmath>
#include <glm/gtc/quaternion.hpp>

namespace engine
{

namespace
{
enum { Side, Start, End };

/// The path as it is built: straight pieces between its stations.
struct Station {
    Vec3 point;
    bool smooth; // no edge shows here
};

/// The rotation that takes one direction the shortest way into another.
glm::dquat between(const Vec3 &from, const Vec3 &to)
{
    const double along = glm::dot(from, to);
    if (along < -1 + 1e-12) { // straight back: about any axis across
        const Vec3 across = std::abs(from.x) < 0.9 ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
        return glm::angleAxis(glm::radians(180.0), glm::normalize(across - from * glm::dot(from, across)));
    }
    const Vec3 axis = glm::cross(from, to);
    return glm::normalize(glm::dquat(1 + along, axis.x, axis.y, axis.z));
}

double angleBetween(const Vec3 &a, const Vec3 &b)
{
    const double lengths = glm::length(a) * glm::length(b);
    return lengths > 0 ? std::acos(std::clamp(glm::dot(a, b) / lengths, -1.0, 1.0)) : 0;
}

/// Follows the curve between the path's points closely enough that it looks round.
std::vector<Station> stationsOf(const SweepPath &path, const Vec3 &size)
{
    constexpr double Step = 7.5; // degrees between neighbouring pieces of a curve
    std::vector<Station> stations;
    const auto add = [&](const Vec3 &point, bool smooth) {
        if (!(glm::length(point) < 1e12))
            return;
        if (stations.empty() || glm::distance(stations.back().point, point) > 1e-6)
            stations.push_back({point, smooth});
    };
    for (size_t i = 0; i < path.size(); ++i) {
        const Vec3 b = path[i].point * size;
        add(b, path[i].smooth);
        if (i + 1 == path.size())
            break;
        const Vec3 c = path[i + 1].point * size;
        const Vec3 a = i > 0 && path[i].smooth ? path[i - 1].point * size : b;
        const Vec3 d = i + 2 < path.size() && path[i + 1].smooth ? path[i + 2].point * size : c;
        double turn = 0;
        constexpr int Samples = 8;
        Vec3 former(0), last = b;
        for (int k = 1; k <= Samples; ++k) {
            const Vec3 point = Qmi_Complete(a, b, c, d, double(k) / Samples);
            turn += angleBetween(former, point - last);
            former = point - last;
            last = point;
        }
        const int pieces = std::clamp(int(std::ceil(glm::degrees(turn) / Step)), 1, 48);
        for (int k = 1; k < pieces; ++k)
            add(Qmi_Complete(a, b, c, d, double(k) / pieces), true);
    }
    return stations;
}

/// The section on the path's first piece: what turns it there from the XY plane, and whether it is mirrored, since its
/// x and y needn't turn the same way round as the path.
struct Stand {
    glm::dquat frame;
    bool mirrored = false;
};

Stand standOn(const SweepParameter &p, const Vec3 &direction)
{
    constexpr double Leaning = 1e-4; // less counts as upright
    if (!(glm::length(p.up) > 0))
        return {between({0, 0, 1}, direction)};
    const Vec3 up = glm::normalize(p.up);
    Vec3 x = glm::cross(direction, up), y;
    if (glm::length(x) > Leaning) {
        x = glm::normalize(x);
        y = glm::cross(x, direction);
    } else {
        const Vec3 right = p.right - direction * glm::dot(p.right, direction);
        x = glm::length(right) > Leaning ? glm::normalize(right) : between({0, 0, 1}, direction) * Vec3(1, 0, 0);
        y = glm::cross(up, x);
    }
    const bool mirrored = glm::dot(glm::cross(x, y), direction) < 0;
    if (mirrored)
        x = -x;
    return {glm::normalize(glm::quat_cast(glm::dmat3(x, glm::cross(direction, x), direction))), mirrored};
}

Section mirroredX(Section section)
{
    for (SectionPoint &corner : section)
        corner.point.x = -corner.point.x;
    return section;
}
} // namespace

void build(SurfaceBuilder &surface, const SweepParameter &p, const Vec3 &size)
{
    Vec3 scale = glm::abs(size); // a mirrored shape is mirrored by its placement
    for (int axis = 0; axis < 3; ++axis)
        if (!(scale[axis] > 1e-9 && scale[axis] < 1e15))
            scale[axis] = 1e-9;
    std::vector<Station> stations = stationsOf(p.path, scale);
    if (stations.size() < 2)
        return;
    const Stand stand = standOn(p, glm::normalize(stations[1].point - stations[0].point));
    const Outline outline = outlineOf(stand.mirrored ? mirroredX(p.section) : p.section, p.closed);
    if (outline.walls.empty())
        return;
    // A long path with a rich section, both small in a file, would fill the memory: it keeps every n-th station.
    constexpr size_t MostVertices = 2'000'000;
    if (const size_t most = std::max<size_t>(MostVertices / outline.points.size(), 2); stations.size() > most) {
        for (size_t i = 1; i < most; ++i)
            stations[i] = stations[i * (stations.size() - 1) / (most - 1)];
        stations.resize(most);
    }

    double length = 0;
    for (size_t i = 1; i < stations.size(); ++i)
        length += glm::distance(stations[i].point, stations[i - 1].point);
    const bool ring =
        stations.size() > 3 && glm::distance(stations.front().point, stations.back().point) < 1e-6 * length;
    if (ring)
        stations.pop_back();
    const int count = int(stations.size()), pieces = ring ? count : count - 1;

    // Each piece has a frame, carried from one to the next without twisting.
    std::vector<Vec3> directions(pieces);
    std::vector<glm::dquat> frames(pieces);
    for (int i = 0; i < pieces; ++i) {
        directions[i] = glm::normalize(stations[(i + 1) % count].point - stations[i].point);
        frames[i] = i ? between(directions[i - 1], directions[i]) * frames[i - 1] : stand.frame;
    }
    if (ring) {
        // A ring that does not lie in a plane comes back turned; the rest is spread over its length.
        const Vec3 x = between(directions[pieces - 1], directions[0]) * frames[pieces - 1] * Vec3(1, 0, 0);
        const double rest = std::atan2(glm::dot(glm::cross(x, frames[0] * Vec3(1, 0, 0)), directions[0]),
                                       glm::dot(x, frames[0] * Vec3(1, 0, 0)));
        if (std::abs(rest) > 1e-9)
            for (int i = 0; i < pieces; ++i)
                frames[i] = glm::angleAxis(rest * i / pieces, directions[i]) * frames[i];
    }

    const int points = int(outline.points.size());
    const auto placed = [&](const glm::dquat &frame, const Vec2 &p) {
        return frame * Vec3(p.x * scale.x, p.y * scale.y, 0);
    };
    std::vector<int> rings; // first vertex of each station's ring
    for (int i = 0; i < count; ++i) {
        const int after = ring || i < pieces ? i : pieces - 1, before = i ? i - 1 : ring ? pieces - 1 : 0;
        const Vec3 &direction = directions[after];
        // The plane half way between both directions; where the path turns back sharply the corner is cut
        // off.
        Vec3 mitre = directions[before] + direction;
        mitre = glm::length(mitre) > 0.2 ? glm::normalize(mitre) : direction;
        for (int k = 0; k < points; ++k) {
            const Vec3 offset = placed(frames[after], outline.points[k]);
            const Vec3 point =
                stations[i].point + offset - direction * (glm::dot(offset, mitre) / glm::dot(direction, mitre));
            const int vertex = surface.vertex(point / scale);
            if (k == 0)
                rings.push_back(vertex);
        }
    }

    const auto normal = [&](int piece, int station, const Vec2 &own) {
        // Across the section as it is in millimetres; what is smooth takes the middle of both pieces.
        const Vec3 flat = glm::normalize(Vec3(own.x / scale.x, own.y / scale.y, 0));
        Vec3 sum = frames[piece] * flat;
        const int other = station == piece ? piece - 1 : piece + 1;
        if (stations[station].smooth && (ring || (other >= 0 && other < pieces)))
            sum += frames[(other + pieces) % pieces] * flat;
        return sum * scale; // into the frame that the size stretches
    };
    for (int i = 0; i < pieces; ++i) {
        const int next = (i + 1) % count;
        for (const Outline::Wall &wall : outline.walls)
            surface.polygon({{rings[i] + wall.from, normal(i, i, wall.normalFrom)},
                             {rings[i] + wall.to, normal(i, i, wall.normalTo)},
                             {rings[next] + wall.to, normal(i, next, wall.normalTo)},
                             {rings[next] + wall.from, normal(i, next, wall.normalFrom)}},
                            Side);
    }
    if (p.closed && !ring)
        for (bool end : {false, true}) {
            std::vector<int> vertices;
            for (int k = 0; k < points; ++k)
                vertices.push_back(rings[end ? count - 1 : 0] + k);
            surface.cap(outline, vertices, !end, end ? End : Start);
        }
}

} // namespace engine
