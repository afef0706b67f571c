/*
 * Prepares the scene's lights for path tracing and picks where samples go. The constructor of
 * Lights sorts them into suns, fills without shadows and lamps with a place; fills and ambient
 * light are simply added up in everywhere and sky, while chooseLamp draws one lamp by its likely
 * share. Windows does the same for panes: a tally of light by triangle becomes chances,
 * choosePoint draws a point by them, and density tells how likely a direction was to be drawn.
 */
#include "qmrender/tracer/lights.h"

#include "qmrender/tracer/sampler.h"

using namespace engine;

namespace qmrender
{

float Lights::Lamp::weakened(float distance) const
{
    // The floor of 0.1 limits the factor to 10 and keeps coefficients of zero from dividing by
    // zero.
    return 1 / std::max(weakening[0] + (weakening[1] + weakening[2] * distance) * distance, 0.1f);
}

float Lights::Lamp::beam(const glm::vec3 &toLamp) const
{
    const float cosine = -glm::dot(toLamp, direction);
    // The two comparisons come first, so equal limits never reach the division. Halfway between
    // them faded is 0.5, and 0.75 of the light remains.
    const float faded = cosine >= cosFull ? 0 : cosine <= cosNone ? 1 : (cosFull - cosine) / (cosFull - cosNone);
    return 1 - faded * faded;
}

Lights::Lights(const std::vector<LightData> &lights)
{
    glm::vec3 daylight(0);
    for (size_t i = 0; i < lights.size(); ++i) {
        const LightData &light = lights[i];
        if (!light.on || !isSound(light.record))
            continue;
        const LightRecord record = withDirection(light.record);
        const Lamp lamp{lampOf(record, {.spots = {}, .library = 2})};
        const bool shadows = light.shadowMode == 0, parallel = record.kind == LightKind::Parallel;
        if (parallel) {
            const FarLight far = farLightOf(record, i == 0);
            (shadows ? suns : m_fills).push_back(far);
            m_ambient += far.ambient;
            if (far.isSun)
                daylight = far.sentDown();
        } else if (record.kind == LightKind::Point && lamp.isAfar() && !shadows) {
            // Treated as parallel light: direction and strength are taken once, as seen from the
            // origin, instead of for each surface.
            m_fills.push_back(
                {glm::normalize(lamp.place), lamp.light * lamp.weakened(0), lamp.ambient * lamp.weakened(0), false});
            m_ambient += m_fills.back().ambient;
        } else {
            Lamp &own = lamps.emplace_back(lamp);
            own.castsShadows = shadows;
            own.inHouse = light.part >= 0;
        }
    }
    // Needs a loop of its own, as the sun may stand behind a lamp in the list. With several suns
    // the last one counts.
    for (Lamp &lamp : lamps)
        lamp.fadeIn(daylight);
    m_sky = m_ambient;
    // Half of all normals face away, and the others get half the light on average: a fill of 0.8
    // adds 0.2.
    for (const FarLight &fill : m_fills)
        m_sky += fill.light / 4.0f; // its mean over all normals
    for (FarLight &sun : suns)
        sun.light *= glm::vec3(1.45f, 1.36f, 1.2f); // as on a floor in the panes
}

glm::vec3 Lights::sky(const glm::vec3 &direction) const
{
    // Below the horizon lies ground that the design does not have.
    return m_sky * (direction.z < 0 ? glm::vec3(0.55f) : glm::vec3(0.95f, 1, 1.08f));
}

glm::vec3 Lights::everywhere(const glm::vec3 &normal) const
{
    // Ambient light counts 1.15 times on a face turned up, 0.9 on a wall and 0.8 on a face turned
    // down.
    glm::vec3 light = m_ambient * (0.9f + normal.z * (normal.z > 0 ? 0.25f : 0.1f));
    for (const FarLight &fill : m_fills)
        light += fill.light * std::max(glm::dot(normal, fill.toLight), 0.0f);
    return light;
}

Lights::Choice Lights::chooseLamp(const Surface &surface, float random) const
{
    // Kept for each thread, so that threads don't disturb each other and the memory is reused.
    thread_local std::vector<float> sums;
    sums.resize(lamps.size());
    float sum = 0;
    for (size_t i = 0; i < lamps.size(); ++i) {
        const Lamp &lamp = lamps[i];
        const glm::vec3 way = lamp.place - surface.point;
        if (const float height = glm::dot(way, surface.normal); height > 0) {
            const float distance = glm::length(way);
            const float direct = brightness(lamp.light) * lamp.beam(way / distance) * height / distance;
            // The ambient share keeps a lamp in the draw even where its beam misses the point.
            sum += lamp.seen * lamp.weakened(distance) * (direct + 0.3f * brightness(lamp.ambient));
        }
        // Written also for a lamp behind the surface: it repeats the former sum and so can't be
        // drawn, and no old value stays in the reused vector.
        sums[i] = sum;
    }
    // With sums of 1, 1 and 4, a random 0.5 looks for the first sum above 2 and finds lamp 2, with
    // a chance of (4 - 1) / 4. If no lamp reaches the point, all sums are 0 and nothing is found.
    const auto found = std::ranges::upper_bound(sums, random * sum);
    if (found == sums.end())
        return {};
    return {int(found - sums.begin()), (*found - (found == sums.begin() ? 0 : found[-1])) / sum};
}

Windows::Windows(const Stage &stage, const Tally &tally)
{
    float sum = 0;
    for (const auto &[name, light] : tally) {
        const auto corners = stage.corners({.mesh = name.first, .triangle = name.second});
        const glm::vec3 area = glm::cross(corners[1] - corners[0], corners[2] - corners[0]) / 2.0f;
        // Triangles without light or area would have no chance or no density. The tally's order is
        // kept, and density's binary search needs it ascending by name.
        if (light > 0 && glm::dot(area, area) > 0)
            m_triangles.push_back({name, corners, area, light, sum += light});
    }
    for (Triangle &triangle : m_triangles) {
        triangle.chance /= sum;
        triangle.chanceUpToHere /= sum;
    }
}

glm::vec3 Windows::choosePoint(float which, glm::vec2 where) const
{
    const auto found =
        std::ranges::upper_bound(m_triangles.begin(), m_triangles.end() - 1, which, {}, &Triangle::chanceUpToHere);
    const auto &[a, b, c] = found->corners;
    // The root spreads the points evenly over the area: the quarter of draws below 0.25 fills the
    // half next to a, which is a quarter of the triangle.
    return glm::mix(a, glm::mix(b, c, where.y), std::sqrt(where.x));
}

float Windows::density(const Panes &crossed, const glm::vec3 &direction) const
{
    float sum = 0;
    for (const Hit &hit : std::span(crossed.hits, size_t(crossed.count))) {
        const std::pair name(hit.mesh, hit.triangle);
        const auto found = std::ranges::lower_bound(m_triangles, name, {}, &Triangle::name);
        // Turns chance per area into chance per solid angle. The product of area and direction
        // already holds the slant, and the small addend keeps a grazing view finite. A chance of
        // 0.5 on 1,000,000 mm² seen squarely from 2000 mm gives 2.
        if (found != m_triangles.end() && found->name == name)
            sum += found->chance * hit.distance * hit.distance / (std::abs(glm::dot(found->area, direction)) + 1e-3f);
    }
    return sum;
}

} // namespace qmrender
