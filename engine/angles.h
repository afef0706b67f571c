#pragma once
// Angles in degrees, exact where it is seen: a view from the front looks exactly along an axis.

#include <cmath>
#include <glm/glm.hpp>
#include <utility>

/// Quarter turns are exact, so that what is parallel to an axis stays so.
inline std::pair<double, double> sineAndCosine(double degrees)
{
    const double quarters = degrees / 90;
    if (quarters == std::floor(quarters) && std::abs(quarters) < 1e9) {
        static constexpr double sines[] = {0, 1, 0, -1};
        return {sines[int(quarters) & 3], sines[(int(quarters) + 1) & 3]};
    }
    return {std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees))};
}
/// Angles that lie whole turns apart give the same numbers.
inline double sinDegrees(double degrees) { return sineAndCosine(std::remainder(degrees, 360)).first; }
inline double cosDegrees(double degrees) { return sineAndCosine(std::remainder(degrees, 360)).second; }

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
