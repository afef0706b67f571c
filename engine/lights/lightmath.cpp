#include "engine/lights/lightmath.h"

#include "engine/angles.h"

#include <algorithm>

namespace engine
{

Vec3 lightDirection(double elevation, double azimuth) { return -unitVector(elevation, azimuth); }

void setDirection(LightRecord &light, const Vec3 &direction)
{
    light.direction = direction;
    if (glm::length(direction) < 0.0001) {
        light.elevation = light.azimuth = 0;
        return;
    }
    const double across = std::hypot(direction.x, direction.y);
    light.elevation = atan2Degrees(-direction.z, across);
    if (across > 1e-9 * std::abs(direction.z)) // from straight above every azimuth is right
        light.azimuth = atan2Degrees(-direction.y, -direction.x);
}

LightRecord withDirection(LightRecord light)
{
    light.direction = lightDirection(light.elevation, light.azimuth);
    return light;
}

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
    const Vec3 direction = glm::dmat3(matrix) * lightDirection(light.elevation, light.azimuth);
    const double length = glm::length(direction);
    if (length > 0 && glm::distance(direction / length, lightDirection(light.elevation, light.azimuth)) > 1e-12)
        setDirection(result, direction / length);
    return result;
}

double spotStrength(const SpotFallOff &fallOff, int library, double spotAngle, double angle)
{
    if (!fallOff.on)
        return angle <= spotAngle ? 1 : 0;
    if (library <= 1)
        return angle <= spotAngle ? std::pow(std::max(cosDegrees(angle), 0.0), fallOff.exponents[1]) : 0;
    const double inner = fallOff.inner * spotAngle, outer = std::min(fallOff.outer * spotAngle, 180.0);
    if (angle <= inner)
        return 1;
    if (angle >= outer)
        return 0;
    return std::pow((cosDegrees(angle) - cosDegrees(outer)) / (cosDegrees(inner) - cosDegrees(outer)),
                    fallOff.exponents[2]);
}

double attenuation(const Attenuation &a, double distance)
{
    const double weakening = a.constant + a.linear * distance + a.quadratic * distance * distance;
    return weakening > 0.1 ? 1 / weakening : 10;
}

Color3 ambientPart(const LightRecord &light)
{
    const double largest = std::max({light.diffuse.r, light.diffuse.g, light.diffuse.b});
    const double share = largest > 0 ? light.ambientRatio / largest : 0;
    return {light.diffuse.r * share, light.diffuse.g * share, light.diffuse.b * share};
}

} // namespace engine
