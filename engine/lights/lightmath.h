#pragma once
// Angles, directions and strength of lights. Pure functions.

#include "engine/lights.h"

namespace engine
{

/// The direction in which a light shines that comes from these angles.
Vec3 lightDirection(double elevation, double azimuth);
/// Takes elevation and azimuth from a direction.
void setDirection(LightRecord &light, const Vec3 &direction);

/// The light with the direction that its angles mean.
LightRecord withDirection(LightRecord light);
/// Whether all numbers are finite.
bool isSound(const LightRecord &light);

/// The light as it stands after the matrix. Angles that stay the same keep their numbers.
LightRecord moved(const LightRecord &light, const glm::dmat4 &matrix);
/// The light as its owner sees it. No place can be found in an owner without height: there it is the one given.
LightRecord movedInto(const glm::dmat4 &owner, const LightRecord &light, const Vec3 &otherwise);

/// How spot lights fall off towards the rim of their cone.
struct SpotFallOff {
    bool on = true;
    double exponents[3] = {0, 12.0, 0.5}; // 1 for library 1, 2 for the others
    double inner = 0.5, outer = 1.1;      // where the cone begins to fade and ends, in shares of the spot angle
    bool operator==(const SpotFallOff &) const = default;
};

/// The light that a light adds to its surroundings, before attenuation.
Color3 ambientPart(const LightRecord &light);

} // namespace engine
