#include "engine/geometry/surfaces.h"

namespace engine
{

enum { Planes, HipUnderside, HipEaves, GableEnd = 1, GableUnderside, GableEaves };

/// The share of the height that the upright edge of the eaves takes: as much as rafters with their tiles, and less on a
/// kennel.
static double eavesOf(const Vec3 &size)
{
    constexpr double Most = 150, OfWidth = 0.05; // mm
    const Vec3 real = glm::abs(size);
    return fraction(std::min(Most, OfWidth * std::min(real.x, real.y)) / real.z, 0.5);
}

/// Four planes from the eaves up to the ridge, which may be a point, a line or an area.
static void buildHip(SurfaceBuilder &surface, const RoofParameter &p, double eaves)
{
    const double x = fraction(p.ridgeX) / 2, y = fraction(p.ridgeY) / 2;
    int base[4], edge[4], ridge[4];
    for (int i = 0; i < 4; ++i) {
        const double right = i == 1 || i == 2 ? 1 : -1, back = i >= 2 ? 1 : -1;
        base[i] = surface.shared({right / 2, back / 2, 0});
        edge[i] = surface.shared({right / 2, back / 2, eaves});
        ridge[i] = surface.shared({right * x, back * y, 1});
    }
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        surface.flat({base[i], base[next], edge[next], edge[i]}, HipEaves);
        surface.flat({edge[i], edge[next], ridge[next], ridge[i]}, Planes);
    }
    surface.flat({ridge[0], ridge[1], ridge[2], ridge[3]}, Planes);
    surface.flat({base[3], base[2], base[1], base[0]}, HipUnderside);
}

/// A profile across the ridge, pushed along it. Its thickness is measured level.
static void buildGable(SurfaceBuilder &surface, const RoofParameter &p, double eaves)
{
    const double ridge = fraction(p.direction ? p.ridgeX : p.ridgeY) / 2, slope = 0.5 - ridge;
    const double thickness = slope > 0 ? fraction(p.thickness, slope) : 0;
    std::vector<Vec2> profile{{0.5, 0}, {ridge, 1}, {-ridge, 1}, {-0.5, 0}}; // across and up
    if (thickness > 0) {
        const bool isSolid = thickness > 0.99 * slope;       // half the width may have been rounded when it was typed
        const double edge = thickness / (slope + thickness); // of a thin board, which ends in nothing else
        const bool isThin = edge <= eaves;
        eaves = std::min(eaves, edge);
        const double inner = isSolid ? ridge : isThin ? 0.5 : 0.5 - thickness + eaves / (1 - eaves) * slope;
        const double low = isSolid ? 0 : 1 - thickness * (1 - eaves) / slope;
        profile = {{0.5, 0},  {0.5, eaves}, {ridge, 1},    {-ridge, 1},  {-0.5, eaves},
                   {-0.5, 0}, {-inner, 0},  {-ridge, low}, {ridge, low}, {inner, 0}};
    }
    std::vector<int> start, end;
    for (const Vec2 &point : profile) {
        start.push_back(surface.shared(p.direction ? Vec3(point.x, -0.5, point.y) : Vec3(-0.5, -point.x, point.y)));
        end.push_back(surface.shared(p.direction ? Vec3(point.x, 0.5, point.y) : Vec3(0.5, -point.x, point.y)));
    }
    const auto faceOf = [thickness](int piece) {
        constexpr int Eaves = 4; // the last piece that is seen from outside; the first is those of the other side
        if (thickness <= 0)
            return Planes;
        return piece > Eaves ? GableUnderside : piece == 0 || piece == Eaves ? GableEaves : Planes;
    };
    const int count = int(profile.size());
    for (int i = 0; i < (thickness > 0 ? count : 3); ++i) {
        const int next = (i + 1) % count;
        surface.flat({start[i], end[i], end[next], start[next]}, faceOf(i));
    }
    if (thickness > 0) {
        surface.flat(start, GableEnd);
        std::reverse(end.begin(), end.end());
        surface.flat(end, GableEnd);
    }
}

void build(SurfaceBuilder &surface, const RoofParameter &p, const Vec3 &size)
{
    p.type == 1 ? buildGable(surface, p, eavesOf(size)) : buildHip(surface, p, eavesOf(size));
}

} // namespace engine
