#pragma once
// Angles in degrees, exact where it is seen: a view from the front looks exactly along an axis.

#include <cmath>
#include <glm/glm.hpp>

inline double sinDegrees(double degrees)
{
    const double turn = std::remainder(degrees, 360); // -180 to 180
    if (std::remainder(turn, 90) == 0)
        return turn == 90 ? 1 : turn == -90 ? -1 : 0;
    return std::sin(glm::radians(turn));
}
inline double cosDegrees(double degrees) { return sinDegrees(std::remainder(degrees, 360) + 90); }

/// An angle that comes out of a calculation, without the dirt behind the ninth decimal.
inline double cleanAngle(double degrees)
{
    const double clean = std::round(degrees * 1e9) / 1e9;
    return clean == 0 ? 0 : clean;
}
inline double atan2Degrees(double y, double x) { return cleanAngle(glm::degrees(std::atan2(y, x))); }

/// The unit vector with this height above the XY plane and this angle in it, from +X towards +Y.
inline glm::dvec3 unitVector(double elevation, double azimuth)
{
    return {cosDegrees(elevation) * cosDegrees(azimuth), cosDegrees(elevation) * sinDegrees(azimuth),
            sinDegrees(elevation)};
}
