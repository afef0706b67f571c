#pragma once
// Where the sun stands, and when it reaches a point of the design. Times are seconds after midnight in Japan.

#include "engine/basics.h"
#include "main/lights/locations.h"

#include <vector>

/// Half-months from the spring equinox, of the three that the user chooses from: spring and autumn, summer, winter.
constexpr int Seasons[] = {0, 6, 18};
/// The nearest of those three, as an index.
int seasonChoice(int season);

struct SunDay {
    LocationRecord place;
    int season = 0;
    double north = 0; // degrees
};

/// In degrees, as a light has them.
struct SunAngles {
    double elevation, azimuth;
};
SunAngles sunAngles(const SunDay &day, double time);
/// The same sun as it stands over a part that may be turned.
SunAngles seenFromPart(const SunAngles &sun, int part);

/// A value for each minute: -1 at night, else the share of direct light from 0 to 1.
using SunCourse = std::vector<double>;
constexpr double WeakestSunshine = 0.0001;
/// Under the open sky.
SunCourse openCourse(const SunDay &day);

namespace RX_MAIN
{
/// On a surface with this unit normal, or from all sides where it is zero, both in the coordinates of the whole design.
/// Hidden roofs give shade too.
SunCourse PickPartsAlongRay(const SunDay &day, const Vec3 &point, const Vec3 &normal);
} // namespace RX_MAIN

struct SunHours {
    int sunrise = 0, sunset = 0, sunshine = 0, shade = 0;
};
SunHours hoursOf(const SunCourse &course);
