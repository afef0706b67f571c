#include "engine/geometry/surfaces.h"

namespace engine
{

enum { Planes, HipUnderside, GableEnd = 1, GableUnderside };

/// Four planes from the outline up to the ridge, which may be a point, a line or an area.
static void buildHip(SurfaceBuilder &surface, const RoofParameter &p)
{
    const double x = fraction(p.ridgeX) / 2, y = fraction(p.ridgeY) / 2;
    int base[4], ridge[4];
    for (int i = 0; i < 4; ++i) {
        const double right = i == 1 || i == 2 ? 1 : -1, back = i >= 2 ? 1 : -1;
        base[i] = surface.vertex({right / 2, back / 2, 0});
        ridge[i] = surface.shared({right * x, back * y, 1});
    }
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        surface.flat({base[i], base[next], ridge[next], ridge[i]}, Planes);
    }
    surface.flat({ridge[0], ridge[1], ridge[2], ridge[3]}, Planes);
    surface.flat({base[3], base[2], base[1], base[0]}, HipUnderside);
}

/// A profile across the ridge, pushed along it.
static void buildGable(SurfaceBuilder &surface, const RoofParameter &p)
{
    const double ridge = fraction(p.direction ? p.ridgeX : p.ridgeY) / 2, slope = 0.5 - ridge;
    const double thickness = slope > 0 ? fraction(p.thickness, slope) : 0;
    std::vector<Vec2> profile{{0.5, 0}, {ridge, 1}, {-ridge, 1}, {-0.5, 0}}; // across and up
    if (thickness > 0) {
        const double low = 1 - thickness / slope;
        profile.insert(profile.end(), {{thickness - 0.5, 0}, {-ridge, low}, {ridge, low}, {0.5 - thickness, 0}});
    }
    std::vector<int> start, end;
    for (const Vec2 &point : profile) {
        start.push_back(surface.shared(p.direction ? Vec3(point.x, -0.5, point.y) : Vec3(-0.5, -point.x, point.y)));
        end.push_back(surface.shared(p.direction ? Vec3(point.x, 0.5, point.y) : Vec3(0.5, -point.x, point.y)));
    }
    const int count = int(profile.size());
    for (int i = 0; i < (thickness > 0 ? count : 3); ++i) {
        const int next = (i + 1) % count;
        surface.flat({start[i], end[i], end[next], start[next]}, i < 3 ? Planes : GableUnderside);
    }
    if (thickness > 0) {
        surface.flat(start, GableEnd);
        std::reverse(end.begin(), end.end());
        surface.flat(end, GableEnd);
    }
}

void build(SurfaceBuilder &surface, const RoofParameter &p)
{
    p.type == 1 ? buildGable(surface, p) : buildHip(surface, p);
}

} // namespace engine
