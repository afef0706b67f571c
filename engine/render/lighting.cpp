#include "engine/render/lighting.h"


namespace
{
constexpr float Nothing = 1 / 1024.0f; // light that no one sees

struct Ball {
    glm::vec3 middle{0, 0, 0};
    float radius = 0;
};
Ball ballAround(const RayPart &part)
{
    if (!part.shapes->tree)
        return {};
    RTCBounds b;
    rtcGetSceneBounds(part.shapes->tree.get(), &b);
    const glm::vec3 low(b.lower_x, b.lower_y, b.lower_z), high(b.upper_x, b.upper_y, b.upper_z);
    const glm::mat4 matrix(part.toScene);
    Ball ball{glm::vec3(matrix * glm::vec4((low + high) / 2.0f, 1)), 0};
    for (int i = 0; i < 8; ++i) {
        const glm::vec3 corner(i & 1 ? low.x : high.x, i & 2 ? low.y : high.y, i & 4 ? low.z : high.z);
        ball.radius = std::max(ball.radius, glm::distance(ball.middle, glm::vec3(matrix * glm::vec4(corner, 1))));
    }
    return ball;
}
/// The same as spotStrength(), from cosines.
float rimStrength(float cosine, float full, float none, float exponent)
{
    if (cosine <= none)
        return 0;
    if (full <= none) // no fading cone
        return exponent > 0 ? std::pow(std::max(cosine, 0.0f), exponent) : 1;
    return cosine >= full ? 1 : std::pow((cosine - none) / (full - none), exponent);
}
float largest(const glm::vec3 &v) { return std::max({v.x, v.y, v.z}); }
} // namespace

Lighting::Lighting(const RayScene &scene, const SpotFallOff &spots, int library, bool followLayers)
{
    const SceneData &data = scene.scene;
    for (int i = data.lights.next(0); i >= 0; i = data.lights.next(i + 1)) {
        const LightData &light = *data.lights.get(i);
        const LightRecord &record = light.record;
        if (!light.on)
            continue;
        Lamp lamp;
        glm::dmat4 place(1.0);
        if (light.part >= 0) {
            const auto owner = scene.lampOwners.find(light.part);
            if (owner == scene.lampOwners.end())
                continue;
            place = owner->second;
        }
        const Vec3 direction = glm::dmat3(place) * lightDirection(record.elevation, record.azimuth);
        const Color3 ambient = ambientPart(record);
        lamp.kind = record.kind;
        lamp.owner = light.part;
        lamp.position = glm::vec3(place * glm::dvec4(record.location, 1));
        lamp.direction = glm::length(direction) > 0 ? glm::vec3(glm::normalize(direction)) : glm::vec3(0, 0, -1);
        lamp.light = glm::max(glm::vec3(record.diffuse.r, record.diffuse.g, record.diffuse.b), glm::vec3(0));
        lamp.ambient = glm::max(glm::vec3(ambient.r, ambient.g, ambient.b), glm::vec3(0));
        lamp.attenuation = record.attenuation;
        const bool cone = spots.on && library > 1;
        const auto cosine = [&](double share) { return float(std::cos(glm::radians(std::clamp(record.spotAngle * share, 0.0, 180.0)))); };
        lamp.cosFull = cosine(cone ? spots.inner : 1);
        lamp.cosNone = cosine(cone ? spots.outer : 1);
        lamp.exponent = float(!spots.on ? 0 : spots.exponents[cone ? 2 : 1]);
        lamp.sun = i == 0 && record.kind == LightKind::Parallel;
        if (lamp.sun) {
            m_hasSun = true;
            m_toSun = -lamp.direction;
        }
        m_lamps.push_back(lamp);
    }

    for (int place = 0; place < int(scene.parts.size()); ++place) {
        std::vector<int> &lamps = m_byPart.emplace_back();
        const Ball ball = ballAround(scene.parts[place]);
        for (int i = 0; i < int(m_lamps.size()); ++i) {
            const Lamp &lamp = m_lamps[i];
            const float strength = std::max(largest(lamp.light), largest(lamp.ambient));
            if (lamp.kind != LightKind::Parallel) {
                const float nearest = std::max(0.0f, glm::distance(ball.middle, lamp.position) - ball.radius);
                if (attenuation(lamp.attenuation, nearest) * strength < Nothing)
                    continue;
            }
            if (strength > 0 && reaches(scene, place, lamp, followLayers))
                lamps.push_back(i);
        }
    }
}

bool Lighting::reaches(const RayScene &scene, int place, const Lamp &lamp, bool followLayers)
{
    const PartData *owner = scene.scene.parts.get(lamp.owner);
    if (!owner)
        return true;
    if (!followLayers && !owner->litParts.empty())
        return std::any_of(owner->litParts.begin(), owner->litParts.end(), [&](int part) { return scene.isBelow(place, part); });
    if (owner->lightEffectLayer != 0)
        return scene.isBelow(place, owner->parent);
    const int part = scene.parts[place].part;
    const PartData *data = scene.scene.parts.get(part);
    return part == owner->parent || (data && data->parent == owner->parent);
}

Illumination Lighting::at(int part, const glm::vec3 &point, const glm::vec3 &normal, const glm::vec3 &toEye, float gloss) const
{
    Illumination result;
    const float sharpness = std::exp2(2 + 8 * gloss);
    for (int i : m_byPart[part]) {
        const Lamp &lamp = m_lamps[i];
        glm::vec3 toLamp = -lamp.direction;
        float strength = 1;
        if (lamp.kind != LightKind::Parallel) {
            toLamp = lamp.position - point;
            const float distance = glm::length(toLamp);
            if (!(distance > 0))
                continue;
            toLamp /= distance;
            strength = float(attenuation(lamp.attenuation, distance));
            if (lamp.kind == LightKind::Spot)
                strength *= rimStrength(-glm::dot(toLamp, lamp.direction), lamp.cosFull, lamp.cosNone, lamp.exponent);
            if (strength <= 0)
                continue;
        }
        result.ambient += lamp.ambient * strength;
        const float slope = glm::dot(normal, toLamp);
        if (slope <= 0)
            continue;
        (lamp.sun ? result.sun : result.diffuse) += lamp.light * (strength * slope);
        if (gloss < 0)
            continue;
        const float mirrored = glm::dot(normal, glm::normalize(toLamp + toEye));
        if (mirrored > 0.5f)
            (lamp.sun ? result.sunHighlight : result.highlight) += lamp.light * (strength * std::pow(mirrored, sharpness));
    }
    return result;
}
