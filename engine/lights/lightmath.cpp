/*
 * Converts between the angles and the direction of a light and carries light records through
 * matrices. The angles lead: moved() starts from them and not from the stored direction, and
 * withDirection() brings the direction back in line with them. setDirection() goes the other way,
 * for callers that start from a vector. movedInto() is the way into an owner's coordinates and
 * rests on moved() and isSound(). Nothing is kept between calls.
 */
#include "engine/lights/lightmath.h"

#include "engine/angles.h"

#include <algorithm>

namespace engine
{

// The angles say where the light comes from, hence the minus: at elevation 90 it shines straight
// down.
Vec3 lightDirection(double elevation, double azimuth) { return -unitVector(elevation, azimuth); }

// The vector is stored as given, whatever its length. For (-1, 0, -1), across is 1, so the
// elevation is 45 and the azimuth 0. A vector of almost no length sets both angles to 0.
void setDirection(LightRecord &light, const Vec3 &direction)
{
    light.direction = direction;
    if (glm::length(direction) < 0.0001) {
        light.elevation = light.azimuth = 0;
        return;
    }
    const double across = std::hypot(direction.x, direction.y);
    light.elevation = atan2Degrees(-direction.z, across);
    // The azimuth that the record already had stays, so a light that is tilted upright does not
    // jump to another one.
    if (across > 1e-9 * std::abs(direction.z)) // from straight above every azimuth is right
        light.azimuth = atan2Degrees(-direction.y, -direction.x);
}

LightRecord withDirection(LightRecord light)
{
    light.direction = lightDirection(light.elevation, light.azimuth);
    return light;
}

// One sum is enough, because an infinite or NaN term makes the whole sum infinite or NaN.
bool isSound(const LightRecord &l)
{
    const Attenuation &a = l.attenuation;
    return std::isfinite(l.diffuse.r + l.diffuse.g + l.diffuse.b + l.ambient.r + l.ambient.g + l.ambient.b +
                         l.location.x + l.location.y + l.location.z + l.ambientRatio + l.elevation + l.azimuth +
                         l.reserved + l.spotAngle + a.constant + a.linear + a.quadratic);
}

LightRecord moved(const LightRecord &light, const glm::dmat4 &matrix)
{
    LightRecord result = light;
    if (matrix == glm::dmat4(1.0))
        return result;
    result.location = Vec3(matrix * glm::dvec4(light.location, 1));
    // The 3 × 3 part leaves out the shift, which must not affect a direction. Scaling changes the
    // length, so it is normalised below.
    const Vec3 direction = glm::dmat3(matrix) * lightDirection(light.elevation, light.azimuth);
    const double length = glm::length(direction);
    // A mere shift leaves the angles untouched: an azimuth of 370 stays 370 and does not come back
    // as 10. The comparison also fails for NaN, so a matrix that cannot be inverted leaves the
    // angles alone.
    if (length > 0 && glm::distance(direction / length, lightDirection(light.elevation, light.azimuth)) > 1e-12)
        setDirection(result, direction / length);
    return result;
}

LightRecord movedInto(const glm::dmat4 &owner, const LightRecord &light, const Vec3 &otherwise)
{
    LightRecord result = moved(light, glm::inverse(owner));
    // The inverse of a flat owner holds infinite or NaN numbers, which reach the location; the
    // caller's place then replaces it.
    if (!isSound(result))
        result.location = otherwise;
    return result;
}

// Scales the diffuse colour until its strongest channel equals the ratio; the record's own ambient
// colour is not used. Diffuse (0.8, 0.4, 0.4) at 0.2 gives the share 0.25 and so (0.2, 0.1, 0.1).
// Black stays black.
Color3 ambientPart(const LightRecord &light)
{
    const double largest = std::max({light.diffuse.r, light.diffuse.g, light.diffuse.b});
    const double share = largest > 0 ? light.ambientRatio / largest : 0;
    return {light.diffuse.r * share, light.diffuse.g * share, light.diffuse.b * share};
}

} // namespace engine
