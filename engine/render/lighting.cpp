#include "engine/render/lighting.h"

#include "engine/angles.h"
#include "engine/lights/scenelights.h"
#include "engine/render/tones.h"

#include <xmmintrin.h>

namespace engine
{

namespace
{
/// The eye gets used to the light of a new scene: a white wall in the shade is nearly white.
constexpr float Exposure = 1.25f;

/// The light with the hue that the user chose and the strength of its largest component.
glm::vec3 lightOfLamp(const Color3 &colour)
{
    const double largest = std::max({colour.r, colour.g, colour.b});
    if (!(largest > 0))
        return glm::vec3(0);
    const glm::vec3 hue = glm::max(glm::vec3(colour.r, colour.g, colour.b) / float(largest), glm::vec3(0));
    return glm::pow(hue, glm::vec3(1.4f)) * float(largest) * Exposure; // less than the screen's 2.2: eyes adapt
}

std::vector<bool> reachedParts(const RayScene &rays, const LightReach &reach)
{
    std::vector<bool> reached(rays.parts.size(), reach.everything);
    for (const int tree : reach.trees)
        std::fill(reached.begin() + rays.branch(tree).first, reached.begin() + rays.branch(tree).end, true);
    for (const int part : reach.parts)
        if (const RayPart *found = rays.find(part))
            reached[found - rays.parts.data()] = true;
    return reached;
}
} // namespace

Lighting::Lighting(const RayScene &rays, const SceneData &scene, const LightModes &modes) : m_modes(modes)
{
    struct Source {
        LightRecord record;
        std::vector<bool> reached;
        bool sun;
    };
    std::vector<Source> sources;
    for (int i = scene.lights.next(0); i >= 0; i = scene.lights.next(i + 1)) {
        const LightData &light = *scene.lights.get(i);
        const RayScene::Branch owner = rays.branch(light.part);
        if (!light.on || (light.part >= 0 && !owner.shown))
            continue;
        const bool sun = i == 0 && light.record.kind == LightKind::Parallel;
        sources.push_back({withDirection(moved(light.record, owner.toScene)),
                           reachedParts(rays, lightReach(scene, light, modes.followLayers)), sun});
        if (sun)
            m_toSun = -sources.back().record.direction;
    }

    std::map<std::vector<bool>, int> known;
    std::vector<bool> lit(sources.size());
    for (size_t place = 0; place < rays.parts.size(); ++place) {
        for (size_t i = 0; i < sources.size(); ++i)
            lit[i] = sources[i].reached[place];
        const auto [found, isNew] = known.try_emplace(lit, int(m_groups.size()));
        m_groupOf.push_back(found->second);
        if (!isNew)
            continue;
        Group &group = m_groups.emplace_back();
        for (size_t i = 0; i < sources.size(); ++i)
            if (lit[i])
                add(group, sources[i].record, sources[i].sun);
    }
}

void Lighting::add(Group &group, const LightRecord &record, bool sun) const
{
    const glm::vec3 light = lightOfLamp(record.diffuse), ambient = lightOfLamp(ambientPart(record));
    if (record.kind == LightKind::Parallel) {
        group.ambient += ambient;
        group.far.push_back({-record.direction, light, sun});
        return;
    }
    const int i = group.lampCount++ % 4;
    FourLamps &lamps = i == 0 ? group.lamps.emplace_back() : group.lamps.back();
    for (int axis = 0; axis < 3; ++axis) {
        lamps.position[axis][i] = float(record.location[axis]);
        lamps.direction[axis][i] = float(record.direction[axis]);
        lamps.light[axis][i] = light[axis];
        lamps.ambient[axis][i] = ambient[axis];
    }
    lamps.constant[i] = float(record.attenuation.constant);
    lamps.linear[i] = float(record.attenuation.linear);
    lamps.quadratic[i] = float(record.attenuation.quadratic);
    if (record.kind == LightKind::Spot) {
        const SpotFallOff &spots = m_modes.spots;
        const auto cosine = [&](double share) {
            return float(cosDegrees(std::clamp(record.spotAngle * share, 0.0, 180.0)));
        };
        const bool cone = spots.on && m_modes.library > 1;
        lamps.cosFull[i] = cosine(cone ? spots.inner : spots.on ? 0 : 1);
        lamps.cosNone[i] = cosine(cone ? spots.outer : 1);
    }
}

/// The same strengths as attenuation() and spotStrength() give, for four lamps at once.
void Lighting::addLamps(Illumination &sum, const Group &group, const glm::vec3 &point, const glm::vec3 &normal,
                        const glm::vec3 &mirrored, float root) const
{
    const bool cone = m_modes.library > 1;
    const float exponent = float(m_modes.spots.exponents[cone ? 2 : 1]);
    Four ambient[3] = {}, diffuse[3] = {}, highlight[3] = {};
    for (const FourLamps &lamps : group.lamps) {
        Four x = lamps.position[0] - point.x, y = lamps.position[1] - point.y, z = lamps.position[2] - point.z;
        const Four square = x * x + y * y + z * z + 1e-6f, inverse = 1 / _mm_sqrt_ps(square);
        x *= inverse;
        y *= inverse;
        z *= inverse;
        Four strength =
            1 / _mm_max_ps(lamps.constant + (lamps.linear * inverse + lamps.quadratic) * square, _mm_set1_ps(0.1f));
        for (int c = 0; c < 3; ++c)
            ambient[c] += lamps.ambient[c] * strength;
        const Four cosine = -(x * lamps.direction[0] + y * lamps.direction[1] + z * lamps.direction[2]);
        strength = cosine > lamps.cosNone ? strength : 0;
        const int fading =
            _mm_movemask_ps(_mm_and_ps(_mm_cmpgt_ps(cosine, lamps.cosNone), _mm_cmplt_ps(cosine, lamps.cosFull)));
        if (fading) {
            const Four rim = cone ? (cosine - lamps.cosNone) / (lamps.cosFull - lamps.cosNone) : cosine;
            for (int i = 0; i < 4; ++i)
                if (const float share = std::max(rim[i], 0.0f); fading >> i & 1)
                    strength[i] *= exponent == 0.5f ? std::sqrt(share) : std::pow(share, exponent);
        }
        const Four slope = x * normal.x + y * normal.y + z * normal.z;
        const Four facing = slope > 0 ? strength : 0, direct = facing * slope;
        const Four shine = facing * highlightAt(x * mirrored.x + y * mirrored.y + z * mirrored.z, root);
        for (int c = 0; c < 3; ++c) {
            diffuse[c] += lamps.light[c] * direct;
            highlight[c] += lamps.light[c] * shine;
        }
    }
    const auto total = [](const Four &v) { return v[0] + v[1] + v[2] + v[3]; };
    for (int c = 0; c < 3; ++c) {
        sum.ambient[c] += total(ambient[c]);
        sum.diffuse[c] += total(diffuse[c]);
        sum.highlight[c] += total(highlight[c]);
    }
}

Illumination Lighting::at(int part, const glm::vec3 &point, const glm::vec3 &normal, const glm::vec3 &toEye,
                          float gloss) const
{
    const Group &group = m_groups[m_groupOf[part]];
    const float root = highlightRoot(gloss);
    const glm::vec3 mirrored = glm::reflect(-toEye, normal);
    Illumination sum;
    sum.ambient = group.ambient;
    for (const FarLight &far : group.far) {
        const float slope = glm::dot(normal, far.toLight);
        if (slope <= 0)
            continue;
        const float shine = highlightAt(glm::dot(mirrored, far.toLight), root) * std::min(1.0f, 8 * slope);
        (far.sun ? sum.sun : sum.diffuse) += far.light * slope;
        (far.sun ? sum.sunHighlight : sum.highlight) += far.light * shine;
    }
    if (!group.lamps.empty())
        addLamps(sum, group, point, normal, mirrored, root);
    // As under a sky, what faces up gets more: this tells the sides of a box apart, and makes sunny floors
    // glow.
    const float up = std::max(normal.z, 0.0f);
    sum.ambient *= 0.9f + 0.25f * up + 0.1f * std::min(normal.z, 0.0f);
    sum.sun *= glm::vec3(0.85f, 0.81f, 0.74f) * (1 + 0.7f * up);
    sum.highlight *= root; // a smaller highlight holds the same light
    sum.sunHighlight *= root;
    return sum;
}

} // namespace engine
