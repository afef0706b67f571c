#include "library/solids.h"

#include <glm/gtc/constants.hpp>
#include <numeric>

namespace workshop::solids
{
namespace
{
using Ring = std::vector<Vec3>;
constexpr double Pi = glm::pi<double>(), GoldenAngle = 2.39996;

void addFace(PolygonMesh &mesh, std::vector<int> corners) { mesh.faces.push_back({std::move(corners), {}, 0}); }

/// Joins rows of equally many points; closed rows are rings, anticlockwise seen from the last one.
PolygonMesh skin(const std::vector<Ring> &rows, bool closed, bool capped)
{
    PolygonMesh mesh;
    const int count = int(rows.front().size()), last = int(rows.size()) - 1;
    for (const Ring &row : rows)
        mesh.vertices.insert(mesh.vertices.end(), row.begin(), row.end());
    for (int row = 0; row < last; ++row)
        for (int i = 0; i < count - !closed; ++i) {
            const int a = row * count + i, b = row * count + (i + 1) % count;
            addFace(mesh, {a, b, b + count, a + count});
        }
    if (capped) {
        std::vector<int> bottom, top;
        for (int i = 0; i < count; ++i) {
            bottom.push_back(count - 1 - i);
            top.push_back(last * count + i);
        }
        addFace(mesh, bottom);
        addFace(mesh, top);
    }
    return mesh;
}

/// With corners of its own, so that it stays flat beside its neighbours.
void addPolygon(PolygonMesh &mesh, const Ring &corners)
{
    std::vector<int> indices(corners.size());
    std::iota(indices.begin(), indices.end(), int(mesh.vertices.size()));
    mesh.vertices.insert(mesh.vertices.end(), corners.begin(), corners.end());
    addFace(mesh, std::move(indices));
}

struct Seat {
    Vec3 place, outwards;
};
std::vector<Seat> spread(const Vec3 &size, int count, double low)
{
    std::vector<Seat> seats;
    Dice dice(count); // of its own: what has the same count has the same places
    const double stray = 0.28 * std::sqrt(2 * Pi * (1 - low) / count);
    for (int i = 0; i < count; ++i) {
        const double even = 1 - (1 - low) * (i + 0.5) / count, width = std::sqrt(1 - even * even),
                     z = even + stray * width * dice.between(-1, 1), level = std::sqrt(std::max(1 - z * z, 0.0)),
                     angle = i * GoldenAngle + stray / std::max(width, 0.2) * dice.between(-1, 1);
        const Vec3 outwards(level * std::cos(angle), level * std::sin(angle), z);
        seats.push_back({outwards * size / 2.0, glm::normalize(outwards / size)});
    }
    return seats;
}

Vec3 normalOf(const PolygonMesh &mesh, const PolygonFace &face)
{
    Vec3 sum(0);
    const Vec3 &first = mesh.vertices[face.corners[0]];
    for (size_t i = 2; i < face.corners.size(); ++i)
        sum += glm::cross(mesh.vertices[face.corners[i - 1]] - first, mesh.vertices[face.corners[i]] - first);
    return glm::length(sum) > 1e-9 ? glm::normalize(sum) : Vec3(0, 0, 1);
}

int stepsFor(double radius) { return radius <= 0 ? 0 : radius < 9 ? 1 : radius < 26 ? 2 : radius < 90 ? 3 : 4; }

/// Calls `add(inset, z)` for the rings of a slab with rounded edges, from the bottom up.
void roundEdges(double height, double radius, auto &&add)
{
    const int steps = stepsFor(radius);
    for (const bool top : {false, true})
        for (int i = 0; i <= steps; ++i) {
            const double angle = steps ? Pi / 2 * (top ? steps - i : i) / steps : 0;
            const double z = radius * (1 - std::cos(angle));
            add(radius * (1 - std::sin(angle)), top ? height - z : z);
        }
}

/// From `from` to `to`, bent by the corner between them.
Vec3 bend(const Vec3 &from, const Vec3 &corner, const Vec3 &to, double t)
{
    return glm::mix(glm::mix(from, corner, t), glm::mix(corner, to, t), t);
}

Ring rounded(const Ring &below, const Ring &ring, const Ring &above, double radius, double t)
{
    Ring result;
    for (size_t i = 0; i < ring.size(); ++i) {
        const auto towards = [&](const Vec3 &other) {
            return glm::mix(ring[i], other, std::min(radius / glm::distance(ring[i], other), 0.48));
        };
        result.push_back(bend(towards(below[i]), ring[i], towards(above[i]), t));
    }
    return result;
}

/// One side from the middle of the front to that of the rear, and its mirror image back.
Ring ringOf(const HullCut &cut, double bulge)
{
    constexpr int Across = 3, Corner = 4, Along = 11;
    constexpr double Belly = 0.035; // the ends are narrower by it
    const double half = cut.width / 2, radius = std::min(cut.radius, 0.9 * half);
    const double middle = (cut.front + cut.rear) / 2, reach = (cut.rear - cut.front) / 2;
    const auto end = [&](double x, double side) {
        return Vec3(x, middle + side * (reach - bulge * x * x / (half * half)), 0);
    };
    const auto flank = [&](double y) {
        const double off = (y - middle) / reach;
        return Vec3(half * (1 - Belly * off * off), y, 0);
    };
    const Vec3 first = flank(cut.front + bulge + radius), last = flank(cut.rear - bulge - radius * 0.8);
    Ring ring;
    const auto corner = [&](const Vec3 &from, const Vec3 &to, const Vec3 &tip) {
        for (int i = 0; i < Corner; ++i)
            ring.push_back(bend(from, tip, to, double(i) / Corner));
    };
    for (int i = 0; i < Across; ++i)
        ring.push_back(end((half - radius) * i / Across, -1));
    corner(end(half - radius, -1), first, {first.x, end(half * 0.9, -1).y, 0});
    for (int i = 0; i < Along; ++i)
        ring.push_back(flank(glm::mix(first.y, last.y, double(i) / Along)));
    corner(last, end(half - radius, 1), {last.x, end(half * 0.9, 1).y, 0});
    for (int i = Across; i >= 0; --i)
        ring.push_back(end((half - radius) * i / Across, 1));
    for (size_t i = ring.size() - 2; i > 0; --i)
        ring.push_back(ring[i] * Vec3(-1, 1, 1));
    for (Vec3 &point : ring) {
        const double t = (point.y - cut.front) / (cut.rear - cut.front);
        point.z = cut.zFront * (1 - t) * (1 - 2 * t) + cut.zMiddle * 4 * t * (1 - t) + cut.zRear * t * (2 * t - 1);
    }
    return ring;
}
} // namespace

PolygonMesh loft(const std::vector<Cut> &cuts, int cornerSteps, bool capped)
{
    std::vector<Ring> rings;
    for (const Cut &cut : cuts) {
        const double radius = std::min(std::max(cut.radius, 0.2), 0.499 * std::min(cut.width, cut.depth));
        Ring &ring = rings.emplace_back();
        for (int corner = 0; corner < 4; ++corner) {
            const Vec3 sign(corner % 3 ? -1 : 1, corner < 2 ? 1 : -1, 0);
            const Vec3 outer = Vec3(cut.x, cut.y, cut.z) + sign * Vec3(cut.width, cut.depth, 0) / 2.0;
            for (int i = 0; i <= cornerSteps; ++i) {
                const double angle = Pi / 2 * (corner + double(i) / std::max(cornerSteps, 1));
                ring.push_back(cornerSteps ? outer + radius * (Vec3(std::cos(angle), std::sin(angle), 0) - sign)
                                           : outer);
            }
        }
    }
    return skin(rings, true, capped);
}

PolygonMesh hull(const std::vector<HullCut> &cuts, double bulgeOfWidth)
{
    std::vector<Ring> sharp, rings;
    for (const HullCut &cut : cuts)
        sharp.push_back(ringOf(cut, bulgeOfWidth * cut.width));
    for (size_t at = 0; at < cuts.size(); ++at)
        if (at == 0 || at + 1 == cuts.size() || cuts[at].soft <= 0)
            rings.push_back(sharp[at]);
        else
            for (const double t : {0.0, 0.5, 1.0})
                rings.push_back(rounded(sharp[at - 1], sharp[at], sharp[at + 1], cuts[at].soft, t));
    return skin(rings, true, true);
}

PolygonMesh box(const Vec3 &size, double radius, double puff)
{
    radius = std::min(radius, 0.49 * std::min({size.x, size.y, size.z - 2 * puff}));
    std::vector<Cut> cuts;
    roundEdges(size.z - 2 * puff, radius, [&](double inset, double z) {
        cuts.push_back({size.x - 2 * inset, size.y - 2 * inset, radius - inset * 0.8, z + puff});
    });
    const Cut rim = cuts.front();
    if (puff > 0)
        for (const double share : {0.72, 0.3}) {
            const double sunk = puff * share * share;
            const Cut cut{rim.width * share, rim.depth * share, std::min(rim.width, rim.depth) * share / 4, sunk};
            cuts.insert(cuts.begin(), cut);
            cuts.push_back({cut.width, cut.depth, cut.radius, size.z - sunk});
        }
    return loft(cuts, stepsFor(radius));
}

PolygonMesh pillow(const Vec3 &size)
{
    constexpr int Steps = 8;
    std::vector<Ring> rings;
    for (int row = 0; row <= Steps; ++row) {
        Ring &ring = rings.emplace_back();
        for (int i = 0; i < 2 * Steps; ++i) {
            const double u = std::cos(Pi * i / Steps), v = -std::cos(Pi * row / Steps);
            const double thick = std::pow(std::max((1 - u * u) * (1 - v * v), 1e-4), 0.42) * (i < Steps ? 1 : -1);
            ring.push_back(size / 2.0 * Vec3(u * (0.93 + 0.07 * v * v), thick, v * (0.93 + 0.07 * u * u)));
        }
    }
    return skin(rings, true, false);
}

PolygonMesh lathe(const std::vector<Vec3> &profile, int sides, bool capped)
{
    std::vector<Ring> rings;
    for (const Vec3 &point : profile) {
        Ring &ring = rings.emplace_back();
        const double radius = std::max(point.x, 0.2);
        for (int i = 0; i < sides; ++i) {
            const double angle = 2 * Pi * (i + 0.5 * (sides < 8)) / sides;
            ring.emplace_back(radius * std::cos(angle), radius * std::sin(angle), point.y);
        }
    }
    return skin(rings, true, capped);
}

PolygonMesh ball(const Vec3 &size, int sides)
{
    std::vector<Vec3> profile;
    for (int i = 0, rows = sides / 2; i <= rows; ++i)
        profile.emplace_back(500 * std::sin(Pi * i / rows), -500 * std::cos(Pi * i / rows), 0);
    PolygonMesh mesh = lathe(profile, sides);
    for (Vec3 &vertex : mesh.vertices)
        vertex *= size / 1000.0;
    return mesh;
}

PolygonMesh tube(const std::vector<Vec3> &path, const std::vector<double> &diameters, int sides)
{
    std::vector<Ring> rings;
    const int last = int(path.size()) - 1;
    Vec3 across(0.01, 0.02, 1);
    for (int at = 0; at <= last; ++at) {
        const Vec3 along = glm::normalize(path[std::min(at + 1, last)] - path[std::max(at - 1, 0)]);
        if (at == 0 && std::abs(along.z) > 0.9)
            across = {1, 0, 0};
        across = glm::normalize(across - along * glm::dot(across, along));
        const double place = double(at) / last * double(diameters.size() - 1);
        const size_t from = size_t(place), to = std::min(from + 1, diameters.size() - 1);
        const double radius = glm::mix(diameters[from], diameters[to], place - double(from)) / 2;
        Ring &ring = rings.emplace_back();
        for (int i = 0; i < sides; ++i) {
            const double angle = 2 * Pi * (i + 0.5) / sides;
            ring.push_back(path[at] +
                           radius * (across * std::cos(angle) + glm::cross(along, across) * std::sin(angle)));
        }
    }
    return skin(rings, true, true);
}

PolygonMesh plate(std::vector<Vec3> outline, double thickness, double radius)
{
    const size_t count = outline.size();
    double area = 0;
    for (size_t i = 0; i < count; ++i)
        area += glm::cross(outline[i], outline[(i + 1) % count]).z;
    if (area < 0)
        std::reverse(outline.begin(), outline.end());
    std::vector<Ring> rings;
    roundEdges(thickness, std::min(radius, 0.49 * thickness), [&](double inset, double z) {
        Ring &ring = rings.emplace_back();
        for (size_t i = 0; i < count; ++i) {
            const Vec3 in = glm::normalize(outline[i] - outline[(i + count - 1) % count]),
                       out = glm::normalize(outline[(i + 1) % count] - outline[i]);
            const Vec3 mitre = glm::cross(Vec3(0, 0, 1), in + out) / std::max(1 + glm::dot(in, out), 0.4);
            ring.push_back(outline[i] + mitre * inset + Vec3(0, 0, z - thickness / 2));
        }
    });
    return skin(rings, true, true);
}

PolygonMesh face(const std::vector<Vec3> &corners)
{
    PolygonMesh mesh{corners, {{}}, {}};
    for (int i = 0; i < int(corners.size()); ++i)
        mesh.faces[0].corners.push_back(i);
    const Vec3 along = glm::normalize(corners[1] - corners[0]), up = glm::cross(normalOf(mesh, mesh.faces[0]), along);
    for (const Vec3 &corner : corners)
        mesh.textureCoordinates.push_back({glm::dot(corner - corners[0], along), glm::dot(corner - corners[0], up)});
    return mesh;
}

PolygonMesh drape(const Vec3 &size, int folds, double gather)
{
    constexpr int PerFold = 8;
    constexpr double Tie = 0.4;
    const std::vector<double> heights =
        gather > 0 ? std::vector{0.0, 0.2, 0.34, Tie, 0.46, 0.55, 0.68, 0.84, 1.0} : std::vector{0.0, 0.5, 0.9, 1.0};
    const int columns = folds * PerFold + 1;
    std::vector<Ring> rows;
    for (const double v : heights) {
        const double tied = v < Tie ? 1 - 0.2 * std::sqrt(1 - v / Tie) : std::pow((1 - v) / (1 - Tie), 2.2);
        Ring &row = rows.emplace_back();
        for (int i = 0; i < columns; ++i) {
            const double u = double(i) / (columns - 1), phase = 2 * Pi * u * folds;
            const double wave = std::sin(phase + 0.7 * (1 - v) * std::sin(phase * 0.37));
            row.push_back(size * Vec3(0.5 - (1 - u) * (1 - gather * tied), wave * (0.5 - 0.2 * v * v), v));
        }
    }
    PolygonMesh mesh = skin(rows, false, false);
    for (const PolygonFace &quad : mesh.faces)
        for (const int corner : quad.corners)
            mesh.textureCoordinates.push_back({1.3 * size.x * (corner % columns) / columns, mesh.vertices[corner].z});
    return mesh;
}

PolygonMesh foliage(const Vec3 &size, int count, double leaf, Dice &dice)
{
    const auto anyWay = [&] {
        const double z = dice.between(-1, 1), angle = dice.between(0, 2 * Pi), level = std::sqrt(1 - z * z);
        return Vec3(level * std::cos(angle), level * std::sin(angle), z);
    };
    const std::vector<Vec2> outline =
        count > 120 ? std::vector<Vec2>{{-0.5, 0}, {-0.1, -0.26}, {0.5, 0}, {-0.1, 0.26}}
                    : std::vector<Vec2>{{-0.5, 0}, {-0.3, -0.26}, {0.1, -0.28}, {0.5, 0}, {0.1, 0.28}, {-0.3, 0.26}};
    PolygonMesh mesh;
    for (int i = 0; i < count; ++i) {
        const Vec3 outwards = anyWay(), middle = outwards * size / 2.0 * std::sqrt(dice.between(0.3, 1));
        const Vec3 normal = glm::normalize(outwards + anyWay() * 0.6 + Vec3(0, 0, 0.5));
        const Vec3 along = glm::normalize(glm::cross(normal, anyWay())), across = glm::cross(normal, along);
        const double length = leaf * dice.between(0.7, 1.2);
        std::vector<int> corners;
        for (const Vec2 &point : outline) {
            corners.push_back(int(mesh.vertices.size()));
            mesh.vertices.push_back(middle + length * (along * point.x + across * point.y));
        }
        addFace(mesh, corners);
    }
    return mesh;
}

PolygonMesh leaves(const Vec3 &size, int count, double leaf, double low, Dice &dice)
{
    PolygonMesh mesh;
    for (const auto &[place, outwards] : spread(size, count, low)) {
        const Vec3 side = glm::normalize(glm::cross(outwards, Vec3(0.001, 0, 1))), down = glm::cross(outwards, side);
        const Vec3 along = glm::normalize(-down + side * dice.between(-1, 1) + outwards * dice.between(0.15, 0.7));
        const Vec3 across = glm::normalize(glm::cross(along, outwards)), over = glm::cross(across, along);
        const double length = leaf * dice.between(0.75, 1.2);
        const Vec3 base = place - along * length * 0.4 - outwards * length * dice.between(0, 0.15),
                   tip = base + along * length - over * length * 0.12;
        for (const double half : {-0.3, 0.3}) {
            const Vec3 edge = (across * half + over * 0.1) * length, wide = base + along * length * 0.36 + edge,
                       narrow = base + along * length * 0.74 + edge * 0.72;
            const Vec3 apart = across * half * 0.2; // plans draw loose faces pale, and a bush would else be a blot
            addPolygon(mesh, leaf < 100 ? Ring{base + apart, wide, tip + apart}
                                        : Ring{base + apart, wide, narrow, tip + apart});
        }
    }
    return mesh;
}

PolygonMesh flowers(const Vec3 &size, int count, double flower, int petals, double cup, double low)
{
    const double rise = std::sin(glm::radians(cup)), reach = std::cos(glm::radians(cup));
    PolygonMesh mesh;
    for (const auto &[place, outwards] : spread(size, count, low)) {
        const Vec3 x = glm::normalize(glm::cross(outwards, Vec3(0.31, 0.17, 0.2))), y = glm::cross(outwards, x);
        const auto at = [&](double angle, double far) {
            return place +
                   flower / 2 * far * (reach * (x * std::cos(angle) + y * std::sin(angle)) + outwards * rise * far);
        };
        for (int petal = 0; petal < petals; ++petal) {
            const double middle = 2 * Pi * petal / petals, half = Pi / petals;
            addPolygon(mesh, {place, at(middle - half * 0.9, 0.72), at(middle - half * 0.35, 1),
                              at(middle + half * 0.35, 1), at(middle + half * 0.9, 0.72)});
        }
    }
    return mesh;
}

PolygonMesh needles(const Vec3 &size, int count, const Vec2 &needle, int each, double open, double low)
{
    PolygonMesh mesh;
    for (const auto &[place, outwards] : spread(size, count, low)) {
        const Vec3 x = glm::normalize(glm::cross(outwards, Vec3(0.31, 0.17, 0.2))), y = glm::cross(outwards, x);
        for (int i = 0; i < each; ++i) {
            const double angle = i * GoldenAngle + place.x + place.y,
                         tilt = glm::radians(open) * std::sqrt((i + 0.5) / each);
            const Vec3 aside = x * std::cos(angle) + y * std::sin(angle),
                       along = outwards * std::cos(tilt) + aside * std::sin(tilt),
                       half = glm::cross(outwards, aside) * needle.y / 2.0, root = place + aside * needle.y;
            addPolygon(mesh, {root - half, root + half, root + along * needle.x});
        }
    }
    return mesh;
}

PolygonMesh frond(double length, double width, double rise, double droop)
{
    constexpr int Steps = 7;
    std::vector<Ring> rows;
    Vec3 rib(0);
    for (int i = 0; i <= Steps; ++i) {
        const double t = double(i) / Steps, angle = glm::radians(rise - droop * t);
        const double half = width / 2 * std::max(std::sin(Pi * std::pow(t, 0.7)), 0.03);
        const Vec3 lift = Vec3(0, std::sin(angle), std::cos(angle)) * half * 0.3;
        rows.push_back({rib + lift + Vec3(half, 0, 0), rib, rib + lift - Vec3(half, 0, 0)});
        rib += Vec3(0, -std::cos(angle), std::sin(angle)) * length / double(Steps);
    }
    return skin(rows, false, false);
}

std::vector<Vec3> curved(const std::vector<Vec3> &points, int steps, bool closed)
{
    const int count = int(points.size());
    const auto at = [&](int i) { return points[closed ? (i + count) % count : std::clamp(i, 0, count - 1)]; };
    std::vector<Vec3> curve;
    for (int i = 0; i < count - !closed; ++i)
        for (int step = 0; step < steps; ++step)
            curve.push_back(Qmi_Complete(at(i - 1), at(i), at(i + 1), at(i + 2), double(step) / steps));
    if (!closed)
        curve.push_back(points.back());
    return curve;
}

std::vector<Vec3> bent(const std::vector<Vec3> &points, double radius, bool closed)
{
    const size_t count = points.size();
    std::vector<Vec3> line;
    for (size_t i = 0; i < count; ++i) {
        const Vec3 &corner = points[i];
        if (!closed && (i == 0 || i + 1 == count)) {
            line.push_back(corner);
            continue;
        }
        const auto towards = [&](const Vec3 &other) {
            return glm::mix(corner, other, std::min(radius / glm::distance(corner, other), 0.48));
        };
        const Vec3 from = towards(points[(i + count - 1) % count]), to = towards(points[(i + 1) % count]);
        for (const double t : {0.0, 0.25, 0.5, 0.75, 1.0})
            line.push_back(glm::mix(glm::mix(from, corner, t), glm::mix(corner, to, t), t));
    }
    return line;
}

bool crease(PolygonMesh &mesh)
{
    constexpr double Round = 0.56, Flat = 0.9999; // cosines between neighbours
    constexpr double Apart = 0.02;                // mm; the engine joins vertices that lie at the same place
    struct Fan {
        std::vector<Vec3> normals;
        int vertex;
    };
    PolygonMesh parted = mesh;
    std::vector<std::vector<Fan>> fans(mesh.vertices.size());
    bool round = false;
    for (PolygonFace &polygon : parted.faces) {
        const Vec3 normal = normalOf(mesh, polygon);
        for (int &corner : polygon.corners) {
            std::vector<Fan> &here = fans[corner];
            auto fan = std::find_if(here.begin(), here.end(), [&](const Fan &other) {
                return std::any_of(other.normals.begin(), other.normals.end(),
                                   [&](const Vec3 &n) { return glm::dot(n, normal) > Round; });
            });
            if (fan != here.end()) {
                round |= glm::dot(fan->normals.front(), normal) < Flat;
            } else if (here.empty()) {
                fan = here.insert(here.end(), {{}, corner});
            } else {
                fan = here.insert(here.end(), {{}, int(parted.vertices.size())});
                parted.vertices.push_back(mesh.vertices[corner] - normal * Apart);
            }
            fan->normals.push_back(normal);
            corner = fan->vertex;
        }
    }
    if (round)
        mesh = std::move(parted);
    return round;
}

void wrap(PolygonMesh &mesh, bool grain)
{
    Vec3 low(HUGE_VAL), high(-HUGE_VAL);
    for (const Vec3 &vertex : mesh.vertices) {
        low = glm::min(low, vertex);
        high = glm::max(high, vertex);
    }
    for (const PolygonFace &polygon : mesh.faces) {
        const Vec3 n = glm::abs(normalOf(mesh, polygon)) * Vec3(1, 1.001, 1.002), size = high - low;
        const int axis = n.z >= n.x && n.z >= n.y ? 2 : n.y >= n.x ? 1 : 0;
        int across = axis == 0 ? 1 : 0, up = axis == 2 ? 1 : 2;
        if (grain && size[up] > size[across])
            std::swap(across, up);
        for (const int corner : polygon.corners) {
            const Vec3 from = mesh.vertices[corner] - low;
            mesh.textureCoordinates.push_back({from[across], from[up]});
        }
    }
}
} // namespace workshop::solids
