#include "engine/geometry/surfaces.h"

#include <array>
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
    bool smooth;            // no edge shows here
    bool isBetween = false; // two points of the path, on the curve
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

/// Those of the path in mm. Two in one place are one.
std::vector<Station> pointsOf(const SweepPath &path, const Vec3 &size)
{
    constexpr double Apart = 1e-3;
    std::vector<Station> points;
    for (const PathPoint &next : path)
        if (const Vec3 place = next.point * size; !(glm::length(place) < 1e12))
            continue;
        else if (!points.empty() && glm::distance(points.back().point, place) < Apart)
            points.back().smooth &= next.smooth;
        else
            points.push_back({place, next.smooth});
    return points;
}

/// Follows the curve between the path's points closely enough that it looks round: each piece turns as far as the next,
/// since most of a curve's turn lies near its points.
std::vector<Station> stationsOf(const std::vector<Station> &path)
{
    constexpr double Step = 7.5; // degrees between neighbouring pieces of a curve
    constexpr int Samples = 64, MostPieces = 48;
    std::vector<Station> stations;
    const auto add = [&](const Station &station) {
        if (stations.empty() || glm::distance(stations.back().point, station.point) > 1e-6)
            stations.push_back(station);
    };
    for (size_t i = 0; i < path.size(); ++i) {
        const Vec3 b = path[i].point;
        add(path[i]);
        if (i + 1 == path.size())
            break;
        const Vec3 c = path[i + 1].point;
        const Vec3 a = i > 0 && path[i].smooth ? path[i - 1].point : b;
        const Vec3 d = i + 2 < path.size() && path[i + 1].smooth ? path[i + 2].point : c;
        if (a == b && c == d)
            continue;
        const auto at = [&](int sample) { return Qmi_Complete(a, b, c, d, double(sample) / Samples); };
        std::array<double, Samples> turned{}; // on the way to each sample
        Vec3 last = at(1) - b;
        for (int k = 1; k < Samples; ++k) {
            const Vec3 next = at(k + 1) - at(k);
            turned[k] = turned[k - 1] + angleBetween(last, next);
            last = next;
        }
        const double whole = turned.back();
        const int pieces = std::clamp(int(std::ceil(glm::degrees(whole) / Step)), 1, MostPieces);
        for (int k = 1, piece = 1; k < Samples && piece < pieces; ++k)
            if (turned[k] * pieces >= whole * piece) {
                add({at(k), true, true});
                piece = int(turned[k] * pieces / whole) + 1;
            }
    }
    return stations;
}

/// Where a bend is tighter than the section is wide, short pieces would fold into each other.
void keepFromFolding(std::vector<Station> &stations, double reach)
{
    const auto way = [&](size_t i) { return stations[i + 1].point - stations[i].point; };
    const auto needed = [&](size_t i) { // on both sides of a station, for the mitre
        return i == 0 || i + 1 == stations.size() ? 0 : reach * std::tan(angleBetween(way(i - 1), way(i)) / 2);
    };
    for (size_t before = 0; before != stations.size();) {
        before = stations.size();
        std::vector<Station> kept{stations[0]};
        for (size_t i = 1; i < stations.size(); ++i) {
            const bool folds = glm::length(way(i - 1)) < needed(i - 1) + needed(i);
            if (folds && stations[i].isBetween && i + 1 < stations.size())
                kept.push_back(stations[++i]);
            else if (folds && kept.back().isBetween)
                kept.back() = stations[i];
            else
                kept.push_back(stations[i]);
        }
        stations = std::move(kept);
    }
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

/// How far a section is turned about its path from one piece to the next, against being carried on, in radians.
struct Twist {
    double toCorner = 0, fromCorner = 0;
    double whole() const { return toCorner + fromCorner; }
};

/// A flat handrail that is level across stays so where its path turns and climbs, and at the corner, too. Carried on,
/// it would lean from there. Upright pieces have no level line across, and a path that turns back on itself takes the
/// section over the top.
Twist levelling(const Vec3 &before, const Vec3 &after, const Vec3 &up)
{
    constexpr double Upright = 0.2, TurnsBack = -0.9; // sine of the angle to `up`; cosine of the turn in the plan
    const Vec3 across = glm::cross(before, up), next = glm::cross(after, up);
    if (!(glm::length(across) > Upright && glm::length(next) > Upright))
        return {};
    const auto angle = [](const Vec3 &axis, const Vec3 &from, const Vec3 &to) {
        return std::atan2(glm::dot(glm::cross(from, to), axis), glm::dot(from, to));
    };
    const Vec3 carried = between(before, after) * across;
    const bool turnsBack = glm::dot(glm::normalize(across), glm::normalize(next)) < TurnsBack;
    const double whole = angle(after, carried, turnsBack ? -next : next);
    if (std::abs(whole) < 1e-9)
        return {};
    const double toCorner = turnsBack ? whole / 2 : angle(before, across, across + next);
    return {toCorner, whole - toCorner};
}

/// The section twists only near a corner, so that a straight piece stays as straight as it is.
std::vector<Station> withTwistsAtCorners(const std::vector<Station> &stations, const Vec3 &up, double reach)
{
    std::vector<Station> all;
    for (size_t i = 0; i < stations.size(); ++i) {
        const Vec3 corner = stations[i].point;
        const bool isEnd = i == 0 || i + 1 == stations.size();
        const Vec3 back = isEnd ? Vec3(0) : stations[i - 1].point - corner;
        const Vec3 on = isEnd ? Vec3(0) : stations[i + 1].point - corner;
        const bool twists =
            !isEnd && !stations[i].smooth && levelling(-glm::normalize(back), glm::normalize(on), up).whole() != 0;
        const auto beside = [&](const Vec3 &way) {
            return Station{corner + way * std::min(reach / glm::length(way), 0.4), true};
        };
        if (twists)
            all.push_back(beside(back));
        all.push_back(stations[i]);
        if (twists)
            all.push_back(beside(on));
    }
    return all;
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
    std::vector<Station> stations = stationsOf(pointsOf(p.path, scale));
    if (stations.size() < 2)
        return;
    Outline outline = outlineOf(p.section, p.closed);
    if (outline.walls.empty())
        return;
    double reach = 0, length = 0;
    for (const Vec2 &corner : outline.points)
        reach = std::max(reach, std::hypot(corner.x * scale.x, corner.y * scale.y));
    keepFromFolding(stations, reach);
    for (size_t i = 1; i < stations.size(); ++i)
        length += glm::distance(stations[i].point, stations[i - 1].point);
    const bool ring =
        stations.size() > 3 && glm::distance(stations.front().point, stations.back().point) < 1e-6 * length;
    const bool staysLevel = !ring && p.standsUpright();
    const Vec3 up = staysLevel ? glm::normalize(p.up) : Vec3(0);
    if (staysLevel)
        stations = withTwistsAtCorners(stations, up, 3 * reach);
    // A long path with a rich section, both small in a file, would fill the memory: it keeps every n-th station.
    constexpr size_t MostVertices = 2'000'000;
    if (const size_t most = std::max<size_t>(MostVertices / outline.points.size(), 2); stations.size() > most) {
        for (size_t i = 1; i < most; ++i)
            stations[i] = stations[i * (stations.size() - 1) / (most - 1)];
        stations.resize(most);
    }
    if (ring)
        stations.pop_back();
    const int count = int(stations.size()), pieces = ring ? count : count - 1;
    const Stand stand = standOn(p, glm::normalize(stations[1].point - stations[0].point));
    if (stand.mirrored)
        outline = outlineOf(mirroredX(p.section), p.closed);

    // Each piece has a frame, carried from one to the next, and twists at its ends.
    std::vector<Vec3> directions(pieces);
    std::vector<glm::dquat> frames(pieces);
    std::vector<Twist> twists(pieces + 1); // at the start of each piece
    for (int i = 0; i < pieces; ++i) {
        directions[i] = glm::normalize(stations[(i + 1) % count].point - stations[i].point);
        if (i && staysLevel)
            twists[i] = levelling(directions[i - 1], directions[i], up);
        frames[i] = i ? glm::angleAxis(twists[i].whole(), directions[i]) * between(directions[i - 1], directions[i]) *
                            frames[i - 1]
                      : stand.frame;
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
    const auto frameAt = [&](int piece, bool end) {
        const double twist = end ? twists[piece + 1].toCorner : -twists[piece].fromCorner;
        return twist == 0 ? frames[piece] : glm::angleAxis(twist, directions[piece]) * frames[piece];
    };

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
        const glm::dquat frame = frameAt(after, after != i);
        for (int k = 0; k < points; ++k) {
            const Vec3 offset = placed(frame, outline.points[k]);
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
        Vec3 sum = frameAt(piece, station != piece) * flat;
        const int other = station == piece ? piece - 1 : piece + 1;
        if (stations[station].smooth && (ring || (other >= 0 && other < pieces)))
            sum += frameAt((other + pieces) % pieces, station == piece) * flat;
        return sum * scale; // into the frame that the size stretches
    };
    for (int i = 0; i < pieces; ++i) {
        const int next = (i + 1) % count;
        const bool isTwisted = twists[i].whole() != 0 || twists[i + 1].whole() != 0;
        for (const Outline::Wall &wall : outline.walls) {
            const SurfaceBuilder::Corner a{rings[i] + wall.from, normal(i, i, wall.normalFrom)},
                b{rings[i] + wall.to, normal(i, i, wall.normalTo)},
                c{rings[next] + wall.to, normal(i, next, wall.normalTo), isTwisted},
                d{rings[next] + wall.from, normal(i, next, wall.normalFrom)};
            if (!isTwisted) {
                surface.polygon({a, b, c, d}, Side);
                continue;
            }
            surface.polygon({a, b, c}, Side);
            surface.polygon({{a.vertex, a.normal, true}, {c.vertex, c.normal}, d}, Side);
        }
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
