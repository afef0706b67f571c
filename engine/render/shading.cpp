/*
 * Works out the colours of lines of sight in two stages, for bundles of up to sixteen. look()
 * follows them through glass and mirrors and separates light that is settled from the light of one
 * main surface, which shadows may still reduce. explore() or findSun() then measures how much of
 * the latter arrives, and colour() joins both. Arrivals from several directions can be averaged in
 * between, and the weights in tryLamps() count on that. The object keeps references to its order
 * and to parts of the scene, which must outlive it.
 */
#include "engine/render/shading.h"

#include "engine/render/tones.h"

#include <glm/gtc/constants.hpp>

namespace engine
{

namespace
{
// Both bound the work in follow(): mirrors within mirrors, and surfaces along one ray. Weight that
// is left after the last layer counts as background.
constexpr int Reflections = 3, Layers = 24;
constexpr float Faint = 0.01f;      // a share of a pixel that no one sees
constexpr float Dim = 0.003f;       // lamplight that shows nowhere, whatever keeps it away
constexpr float CornerReach = 1000; // mm
constexpr float SunSpread = 0.025f; // largest radius of the sun at distance 1
constexpr float OverlayCover = 0.5f;
constexpr float SameLight = 30;  // mm within which a quick picture takes the light on a flat surface to be the same
constexpr float LampRadius = 60; // mm, at the softest
constexpr float Clear = 0.25f;   // surfaces that keep back less of the light cast no shadow
constexpr float Before = 100;    // mm from a surface that looks away from the lamp to the air that lights it

/// What a surface must keep back to stop a ray of this direction; neighbours together find how much it lets through.
float thresholdOf(int direction) { return Clear + (1 - Clear) * (float(direction * 7 % 16) + 0.5f) / 16; }

/// Whether the ray comes from within a wall, a door or a thing that this picture leaves out. The floor that shows in
/// its place is as bright as between the rooms beside it. Ceilings keep the light in.
bool leavesUnseen(const RayScene &scene, const RayHit &hit, const glm::vec3 &direction, quint32 seen)
{
    const RayPart &part = scene.parts[hit.part];
    const bool isSeen = (part.mask() & seen) && (part.shapes->shapes[hit.shape].mask & seen);
    if (isSeen || !isFromBehind(scene, hit, direction))
        return false;
    const glm::vec3 normal = part.normalsToScene * hit.normal;
    // Surfaces within about 6 degrees of upright pass, floors and ceilings do not. The normal is
    // compared with its own length because the matrix may have changed that.
    return std::abs(normal.z) < 0.1f * glm::length(normal);
}

/// Two unit vectors across the normal and the normal itself.
glm::mat3 frameOf(const glm::vec3 &n)
{
    // The normal must have unit length. Choosing the sign by n.z keeps sign + n.z at 0.5 or more,
    // or at -1.5 or less, so the division stays harmless for a normal that points straight down.
    const float sign = n.z < -0.5f ? -1.0f : 1.0f, a = -1 / (sign + n.z), b = n.x * n.y * a;
    return {glm::vec3(1 + sign * n.x * n.x * a, sign * b, -sign * n.x), glm::vec3(b, sign + n.y * n.y * a, -n.y), n};
}

/// Point `i` of a spiral that fills the unit disc up to the share given.
glm::vec2 spiral(int i, float share)
{
    // The root spreads the points evenly over the area: a quarter of them belongs within half the
    // radius.
    const float angle = float(i) * 2.39996323f;
    return std::sqrt(share) * glm::vec2(std::cos(angle), std::sin(angle));
}

/// So far off the surface that a ray from there does not meet it again.
glm::vec3 lifted(const glm::vec3 &point, const glm::vec3 &plane, float distance)
{
    // The second term grows with the coordinates because the steps between floats do. At (10000,
    // 5000, 2000) it is 0.017 mm.
    return point + plane * (2 * samePlace(distance) + 1e-6f * glm::dot(glm::abs(point), glm::vec3(1)));
}

// Multiplying the old value makes the order of the surfaces count, not just their set. The sum
// wraps around, which is harmless for a value that is only compared. The 1 keeps the first shape
// of part 0 from adding nothing.
void sign(Sample &sample, const RayHit &hit, const SurfacePoint &surface)
{
    sample.signature =
        sample.signature * 31 + quint32(hit.part * 7919 + hit.shape + 1) * 2654435761u + quint32(surface.texture);
}

// Treats the picture as a panorama: the angle around the vertical gives x, the height gives y.
// Direction (1, 0, 0) falls on the centre, straight up on y = 1. The clamp is needed because
// rounding can push z past 1, where asin gives no number.
glm::vec3 mirroredPicture(const TexturePicture &picture, const glm::vec3 &direction)
{
    const glm::vec2 place(0.5f - std::atan2(direction.y, direction.x) / glm::two_pi<float>(),
                          0.5f + std::asin(std::clamp(direction.z, -1.0f, 1.0f)) / glm::pi<float>());
    return glm::vec3(picture.at(place, 0.002f));
}
} // namespace

// Darkness first takes the sun and then the sky: at 0.3 a shadow takes 0.6 of the sun and nothing
// of the sky, at 0.75 all of the sun and half of the sky. The flags switch off whole kinds of
// rays, and explores() reports whether one is left.
Shading::Shading(const LitScene &scene, const TraceOrder &order)
    : m_scene(*scene.rays), m_looks(scene.looks), m_lighting(scene.lighting), m_order(order),
      m_pixels(order.projection, order.size), m_shadows(order.lit && m_lighting.toSun() && order.shadowDarkness > 0),
      m_lampsStopped(order.lit && m_lighting.hasStoppedLamps()), m_corners(order.lit && order.corners),
      m_sunTaken(std::min(2 * order.shadowDarkness, 1.0f)), m_skyTaken(std::max(2 * order.shadowDarkness - 1, 0.0f)),
      m_lampsTaken(std::min(2.2f * order.shadowDarkness, 1.0f)), m_sky(lightOf(order.sky))
{
    const glm::mat3 sun = frameOf(m_lighting.toSun().value_or(glm::vec3(0, 0, 1)));
    for (int i = 0; i < Directions; ++i) {
        // Sixteen points on the sun's disc, repeated for the four groups of directions. The lamp
        // offsets are the same points scaled to at most 60 mm times the softness, in a horizontal
        // plane.
        const glm::vec2 onSun = spiral(i % 16, (float(i % 16) + 0.5f) / 16) * (SunSpread * order.shadowSoftness);
        m_toSun[i] = sun * glm::vec3(onSun, 1);
        m_onLamp[i] = glm::vec3(onSun * (LampRadius / SunSpread), 0);
        // Reorders the 64 points so that sixteen consecutive directions take one from each four
        // neighbours on the spiral: 0 to 15 give 0, 4, 8 up to 60, and 16 goes on with 1.
        const int turn = i % 16 * 4 + i / 16;
        const glm::vec2 across = spiral(turn, 0.95f * (float(turn) + 0.5f) / Directions);
        // Raising evenly spread points of the disc to the hemisphere favours directions near the
        // normal, as diffuse light does. The share of 0.95 keeps z above 0.2, so no ray grazes its
        // own surface.
        m_around[i] = {across, std::sqrt(1 - glm::dot(across, across))};
    }
}

void Shading::addSight(RayBundle &rays, std::span<const glm::vec2> places) const
{
    // The lane of a ray is the index of its place, and thus of its sample and path. The other
    // methods depend on that.
    for (size_t i = 0; i < places.size(); ++i)
        rays.add(int(i), m_pixels.originAt(places[i].x, places[i].y), m_pixels.directionAt(places[i].x, places[i].y),
                 m_order.near, m_order.far);
}

// Samples are reset here, so the caller need not clear them. Overlays come last, since they dim
// what follow() has found, including the share of background set just before.
void Shading::look(std::span<const glm::vec2> places, Sample *samples) const
{
    std::fill_n(samples, places.size(), Sample{});
    RayBundle rays(m_scene, m_order.seen);
    Path paths[RayBundle::Size];
    addSight(rays, places);
    follow(rays, paths, samples, 0);
    for (size_t i = 0; i < places.size(); ++i)
        samples[i].through = paths[i].weight;
    if (m_scene.masks & asOverlays(m_order.seen)) {
        RayBundle overlays(m_scene, (m_order.seen & ~AnyGroup) | asOverlays(m_order.seen));
        addSight(overlays, places);
        lookAtOverlays(overlays, samples);
    }
}

/// Leaves in each path the weight of what lies behind all surfaces.
void Shading::follow(RayBundle &rays, Path *paths, Sample *samples, int reflections) const
{
    // Each round handles the next surface on every ray that is left. A surface takes its share of
    // the path's weight, and the rest goes on to the one behind. Rays to the sun, to lamps and
    // into mirrors are collected during the round and sent after it, in bundles.
    for (int layer = 0; layer < Layers && !rays.isEmpty(); ++layer) {
        std::optional<RayBundle> mirrored, toSun;
        std::vector<std::pair<int, Sample>> underLamps; // behind the main surface or in a mirror
        Path mirroredPaths[RayBundle::Size];
        glm::vec3 sunlight[RayBundle::Size];
        unsigned mirroredLanes = 0;
        // Shared by the lanes, so that a quick picture can use one result for several. Part -1
        // matches no hit, which forces the first calculation.
        Illumination light;
        struct {
            int part = -1, shape = -1;
            glm::vec3 point, normal;
        } lit; // where that light falls
        rays.advance();
        // The surfaces come first, in a short loop: the processor then works on several look-ups at once.
        SurfacePoint surfaces[RayBundle::Size];
        glm::vec3 units[RayBundle::Size];
        SurfaceLooks::Facet facet;
        unsigned drawn = 0;
        const auto widthAt = [&](float travelled) { return m_pixels.width + m_pixels.spread * travelled; };
        rays.forEach([&](int i) { units[i] = glm::normalize(rays.direction(i)); });
        rays.forEach([&](int i) {
            const RayHit hit = rays.hit(i);
            drawn |= unsigned(m_looks.at(hit, units[i], widthAt(paths[i].travelled + hit.distance), facet, surfaces[i]))
                     << i;
        });
        // A lane whose surface is not drawn keeps its weight and meets the next surface in the
        // next round.
        rays.forEach([&](int i) {
            if (!(drawn >> i & 1))
                return;
            Sample &sample = samples[i];
            Path &path = paths[i];
            const RayHit hit = rays.hit(i);
            const glm::vec3 &unit = units[i];
            const SurfacePoint &surface = surfaces[i];
            // The distance of a hit counts from the start of this bundle, and path.travelled is
            // what lay before it, up to the mirror. It must not be increased from layer to layer.
            const float travelled = path.travelled + hit.distance;
            sign(sample, hit, surface);
            const Material &material = surface.material;
            const glm::vec3 point =
                lifted(rays.origin(i) + rays.direction(i) * hit.distance, surface.plane, hit.distance);

            // The mirror takes its share first and opacity works on the rest: with weight 1,
            // mirror 0.2 and opacity 0.5, the reflection gets 0.2, the surface 0.4, and 0.4 passes
            // on.
            const float mirror = m_order.mirrors && reflections < Reflections ? path.weight * material.mirror : 0;
            if (mirror > Faint) {
                const glm::vec3 direction = glm::reflect(unit, surface.normal);
                if (const TexturePicture *picture = m_looks.picture(m_scene.parts[hit.part].reflection)) {
                    const glm::vec3 seenBy = m_order.lit ? m_lighting.daylight(hit.part) : glm::vec3(1);
                    sample.light += mirror * seenBy * mirroredPicture(*picture, direction);
                } else {
                    (mirrored ? *mirrored : mirrored.emplace(m_scene, m_order.seen)).add(i, point, direction);
                    // The mirrored path starts with the mirror's share, so what it finds is
                    // already weighted and can be added to the same sample.
                    mirroredPaths[i] = {mirror, travelled};
                    mirroredLanes |= 1u << i;
                }
                path.weight -= mirror;
            }
            const float own = path.weight * material.opacity;
            path.weight -= own;
            // The depth is that of the first surface behind which less than half of the weight is
            // left. Later layers meet the condition too, but min() keeps the nearest. Mirrored
            // surfaces do not count.
            if (reflections == 0 && path.weight < 0.5f)
                sample.depth = std::min(sample.depth, hit.distance);
            // The exact zero matters: it makes the cover in colour() exactly 1. Dropping the ray
            // ends only later rounds; the surface just met is still lit below.
            if (path.weight < Faint) {
                path.weight = 0;
                rays.drop(i);
            }

            // The first surface with more than 0.3 of the colour, and a width of 0 means none was
            // found yet. Behind a pane that takes 0.2 this is the wall. It may also lie in a
            // mirror, as mirrored rays write to the same samples.
            const bool isMain = own > 0.3f && sample.width == 0;
            if (isMain) {
                sample.width = widthAt(travelled);
                sample.part = hit.part;
                sample.point = point;
                sample.normal = surface.normal;
            }
            // colour() exposes the whole sum of a lit picture, so a colour that is to stay as it
            // is must be unexposed here. Such a surface can still be the main one, with no light
            // for shadows to reduce.
            if (!m_order.lit || !material.lit) {
                sample.light += own * (m_order.lit ? unexposed(material.colour) + material.emission : material.colour);
                return;
            }
            // The distance is measured to the point where the light was last calculated, not to
            // the previous lane, so small steps cannot add up to more than 30 mm.
            const glm::vec3 aside = point - lit.point;
            if (!m_order.quick || hit.part != lit.part || hit.shape != lit.shape || surface.normal != lit.normal ||
                glm::dot(aside, aside) > SameLight * SameLight) {
                light = m_lighting.at(hit.part, point, surface.normal, -unit, material.gloss);
                lit = {hit.part, hit.shape, point, surface.normal};
            }
            glm::vec3 soft = own * (material.darkColour * light.ambient + material.colour * light.diffuse);
            glm::vec3 lamps(0), rooms(0);
            if (m_lampsStopped) {
                lamps = own * (material.colour * light.lamps + material.specular * light.lampHighlight);
                rooms = own * material.darkColour * light.rooms;
            }
            if (isMain) {
                sample.lamps = lamps;
                sample.rooms = rooms;
                sample.lampsAsked = light.lampsAsked;
            } else if (const glm::vec3 both = lamps + rooms; std::max({both.r, both.g, both.b}) > Dim) {
                underLamps.reserve(RayBundle::Size);
                Sample &aside = underLamps.emplace_back(i, Sample{}).second;
                aside.lamps = lamps;
                aside.rooms = rooms;
                aside.part = hit.part;
                aside.point = point;
                aside.normal = surface.normal;
            } else {
                soft += lamps + rooms;
            }
            const glm::vec3 sun = own * (material.colour * light.sun + material.specular * light.sunHighlight);
            sample.light += own * (material.emission + material.specular * light.highlight);
            if (isMain) {
                sample.soft = soft;
                sample.sun = sun;
            } else if (m_shadows && sun != glm::vec3(0)) {
                sample.light += soft * skyShare(0) + sun * sunShare(0);
                sunlight[i] = soft * m_skyTaken + sun * m_sunTaken;
                (toSun ? *toSun : toSun.emplace(m_scene, m_order.shading)).add(i, point, *m_lighting.toSun());
            } else {
                // With shadows on, a surface that gets no sun counts as shaded, just as explore()
                // leaves its sun at 0. Otherwise the soft light stays whole.
                sample.light += soft * skyShare(!m_shadows) + sun;
            }
        });
        if (toSun) {
            dropShaded(*toSun, 0.5f);
            toSun->forEach([&](int i) {
                samples[i].light += sunlight[i];
                // Sunlit and shaded places get different signatures, and areJoined() is then
                // stricter with them.
                ++samples[i].signature;
            });
        }
        if (!underLamps.empty())
            addLamplight(underLamps, samples);
        if (mirrored) {
            follow(*mirrored, mirroredPaths, samples, reflections + 1);
            // What passes all surfaces in the mirror shows the sky. The loop clears the lowest set
            // bit each time, so it visits just the lanes that have a mirrored path.
            for (; mirroredLanes; mirroredLanes &= mirroredLanes - 1) {
                const int i = std::countr_zero(mirroredLanes);
                samples[i].light += mirroredPaths[i].weight * m_sky;
            }
        }
    }
}

// Lanes in tryLamps() are positions in this list, not pixels; the first of each pair leads back to
// the sample. There are no neighbours to average with, so one direction must do and weak lamps go
// untested.
void Shading::addLamplight(const std::vector<std::pair<int, Sample>> &surfaces, Sample *samples) const
{
    const Sample *from[RayBundle::Size];
    Arrival arrivals[RayBundle::Size], *to[RayBundle::Size];
    for (size_t i = 0; i < surfaces.size(); ++i) {
        from[i] = &surfaces[i].second;
        to[i] = &arrivals[i];
    }
    tryLamps({from, surfaces.size()}, 0, to, None);
    for (size_t i = 0; i < surfaces.size(); ++i)
        samples[surfaces[i].first].light += lamplight(surfaces[i].second, arrivals[i]);
}

void Shading::lookAtOverlays(RayBundle &rays, Sample *samples) const
{
    SurfaceLooks::Facet facet;
    // Each ray takes the first overlay that is drawn and is then dropped. Surfaces in front of it
    // are not considered, so overlays show through walls.
    for (rays.advance(); !rays.isEmpty(); rays.advance())
        rays.forEach([&](int i) {
            const RayHit hit = rays.hit(i);
            SurfacePoint surface;
            if (!m_looks.at(hit, glm::normalize(rays.direction(i)), m_pixels.width + m_pixels.spread * hit.distance,
                            facet, surface))
                return;
            Sample &sample = samples[i];
            sign(sample, hit, surface);
            // Light that is added later must be dimmed by the same share as the settled light. An
            // overlay of opacity 0.8 covers 0.5, and over bare background it leaves through at
            // 0.5.
            const float cover = std::min(surface.material.opacity, OverlayCover);
            sample.light = glm::mix(sample.light, surface.material.colour, cover);
            sample.soft *= 1 - cover;
            sample.sun *= 1 - cover;
            sample.lamps *= 1 - cover;
            sample.rooms *= 1 - cover;
            sample.through *= 1 - cover;
            rays.drop(i);
        });
}

/// Light passes through surfaces that keep back less of it than the threshold: glass, curtains, gaps of
/// leaves.
void Shading::dropShaded(RayBundle &rays, float threshold) const
{
    if (m_looks.hasSeeThrough())
        rays.dropStopped([this, threshold](int, const RayHit &hit) { return m_looks.shade(hit) > threshold; });
    else
        rays.dropStopped({});
}

// Overwrites the arrivals with the result for one direction; averaging over directions is up to
// the caller. Rays are spared where the sample has no light that they could reduce. tryLamps()
// adds to the arrivals, so it has to follow the reset.
void Shading::explore(std::span<const Sample *const> samples, int direction, Arrival *const *arrivals) const
{
    RayBundle toSun(m_scene, m_order.shading), around(m_scene, m_order.solid);
    for (int i = 0; i < int(samples.size()); ++i) {
        const Sample &sample = *samples[i];
        *arrivals[i] = {glm::vec3(1), m_shadows ? 0.0f : 1.0f};
        if (m_shadows && sample.sun != glm::vec3(0))
            toSun.add(i, sample.point, m_toSun[direction]);
        if (m_corners &&
            (sample.soft != glm::vec3(0) || (m_lampsStopped && sample.lamps + sample.rooms != glm::vec3(0))))
            around.add(i, sample.point, frameOf(sample.normal) * m_around[direction], 0, CornerReach);
    }
    if (m_lampsStopped)
        tryLamps(samples, direction, arrivals);
    // Sixteen consecutive directions have sixteen different thresholds, from 0.27 to 0.98. A
    // curtain that keeps back 0.6 stops seven of them, so the mean lets 9/16 through.
    dropShaded(toSun, thresholdOf(direction));
    toSun.forEach([&](int i) { arrivals[i]->sun = 1; });
    around.advanceRoughly();
    around.forEach([&](int i) {
        const RayHit hit = around.hit(i);
        const float far = hit.distance / CornerReach;
        // Near surfaces replace the surroundings by their own bounce. At 500 mm the weight of open
        // surroundings is 0.5 * (0.3 + 0.35) = 0.325, and at full reach it is 1, so no edge shows
        // where the rays end.
        arrivals[i]->around = glm::mix(m_looks.bounce(hit), glm::vec3(1), far * (0.3f + 0.7f * far));
    });
}

/// A lamp that gives much of a pixel's light gets rays from there, a weaker one from every fourth or sixteenth pixel.
/// So a hundred lamps take hardly more rays than five, and by day they take few.
void Shading::tryLamps(std::span<const Sample *const> samples, int direction, Arrival *const *arrivals,
                       Neighbours neighbours) const
{
    // Kept per thread so that the lists retain their memory between calls. Entries beyond
    // samples.size() may be left from earlier calls and must not be read.
    thread_local std::vector<Lighting::LampLight> lists[RayBundle::Size];
    thread_local Lighting::LampsAtPoint found;
    const std::span trials(lists);
    const auto brightness = [](const auto &light) { return light[0] + light[1] + light[2]; };
    size_t rounds = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const Sample &sample = *samples[i];
        trials[i].clear();
        if (sample.lamps + sample.rooms == glm::vec3(0))
            continue;
        m_lighting.listLamps(sample.part, sample.point, sample.normal, found);
        const auto &[all, reaching, lights] = found;
        // Light in the total that is not among the reaching lamps counts as tried and stopped,
        // without a ray.
        arrivals[i]->lampsTried = {(all.direct - reaching.direct) / all.direct,
                                   brightness((all.around - reaching.around) / all.around)};
        // Converts the soft light to the units of the lamps. Strong daylight makes `whole` large
        // and so the lamps weak, which saves rays.
        const float others = brightness(sample.soft) / brightness(sample.lamps + sample.rooms);
        const float whole = brightness(reaching.direct + reaching.around + others * (all.direct + all.around));
        for (const auto &[direct, around, lamps] : lights) {
            const Lighting::Four own = brightness(direct) + brightness(around);
            for (int four = 0; four < 4; ++four) {
                if (!(own[four] > 0))
                    continue;
                const int lamp = lamps[four], turn = (direction + lamp * 5) % 16;
                // If whole is 60, a lamp of 12 is tried by each pixel, one of 5 by every fourth
                // and one of 1 by every sixteenth.
                const int pixels = own[four] * 6 > whole ? 1 : own[four] * 30 > whole ? 4 : 16;
                // Lamp 1 in the middle class is tried in directions 4 to 7 of sixteen, lamp 3 in
                // the weakest class in direction 1. The lamp's number shifts the turn, so that
                // weak lamps do not all fall to the same pixel.
                if (pixels > 1 && (neighbours == None || (pixels == 4 ? direction % 16 / 4 != lamp % 4 : turn != 0)))
                    continue;
                const auto shareOf = [&](const Lighting::Four(&light)[3], const glm::vec3 &whole) {
                    // Multiplied by the number of pixels that share the lamp, so the mean over
                    // them has its proper weight.
                    return glm::vec3(light[0][four], light[1][four], light[2][four]) / whole * float(pixels);
                };
                trials[i].push_back({lamp, shareOf(direct, all.direct), shareOf(around, all.around)});
                arrivals[i]->lampsTried += glm::vec4(trials[i].back().direct, brightness(trials[i].back().around));
            }
        }
        rounds = std::max(rounds, trials[i].size());
    }

    const float threshold = thresholdOf(direction);
    // Round n tests the nth lamp of each sample, so one bundle serves samples with different
    // lamps. The bit masks below have one bit per sample and start anew each round.
    for (size_t round = 0; round < rounds; ++round) {
        RayBundle toLamps(m_scene, LampShading);
        const Lighting::Lamp *lamps[RayBundle::Size];
        unsigned inRoom = 0, unsure = 0;
        unsigned shaded = 0; // by furniture, which leaves what the room gives back
        unsigned aside = 0;  // lit around an edge, but not around that of a window
        unsigned inUnseen = 0;
        const auto share = [&](int lane) { return inUnseen >> lane & 1 ? 0.5f : 1.0f; };
        const auto isWindowBeforeLamp = [&](const Lighting::Lamp &lamp, const RayHit &hit) { // one in the open air
            return lamp.room && !lamp.room->isIndoors() && isOfHouse(m_scene.source, m_scene.parts[hit.part].part);
        };
        // Returns true only for what ends the ray. Hits that merely weaken the light are noted in
        // shaded or inUnseen and the ray goes on, so a wall behind a chair still stops it.
        const auto stops = [&](const RayBundle &rays, int lane, const RayHit &hit) {
            if (lamps[lane]->fixture.holds(hit.part))
                return false;
            if (leavesUnseen(m_scene, hit, rays.direction(lane), m_order.seen)) {
                inUnseen |= 1u << lane;
                return false;
            }
            if (m_looks.shade(hit) <= threshold)
                return (aside >> lane & 1) != 0 || isWindowBeforeLamp(*lamps[lane], hit);
            if (isBuilt(m_scene, hit))
                return true;
            shaded |= 1u << lane;
            return false;
        };
        for (size_t i = 0; i < samples.size(); ++i) {
            if (round >= trials[i].size())
                continue;
            const Lighting::Lamp &lamp = *(lamps[i] = &m_lighting.lamp(trials[i][round].lamp));
            const glm::vec3 &point = samples[i]->point, way = lamp.place + m_onLamp[direction] - point;
            // The lower limit avoids a division by zero at the lamp itself and keeps the length of
            // the ray from turning negative.
            const float length = std::max(glm::length(way), LampClearance);
            if (trials[i][round].direct != glm::vec3(0))
                toLamps.add(int(i), point, way / length, 0, length - LampClearance);
            // Light from the room needs no test if the lamp has no room or the surface belongs to
            // its fixture. The others get it through a free ray to the lamp, or else through a
            // second ray into the room.
            if (!lamp.room || lamp.fixture.holds(samples[i]->part))
                inRoom |= 1u << i;
            else if (trials[i][round].around != glm::vec3(0))
                unsure |= 1u << i;
        }
        toLamps.dropStopped([&](int lane, const RayHit &hit) { return stops(toLamps, lane, hit); });
        toLamps.forEach([&](int i) {
            const bool shadow = lamps[i]->castsShadows && (shaded >> i & 1);
            arrivals[i]->lamps += glm::vec4(trials[i][round].direct * (share(i) * (shadow ? 1 - m_lampsTaken : 1)), 0);
            inRoom |= 1u << i;
        });
        // Lanes whose ray reached the lamp are removed first, so the second ray is sent just where
        // it can change something.
        if (unsure &= ~inRoom) {
            RayBundle toRooms(m_scene, LampShading);
            for (; unsure; unsure &= unsure - 1) {
                const int i = std::countr_zero(unsure);
                const glm::vec3 &normal = samples[i]->normal, place = lamps[i]->room->place(direction);
                glm::vec3 point = samples[i]->point;
                // The place lies behind the surface. An open room then gives it nothing; for a
                // closed one the ray starts 100 mm in front of the surface instead, and `aside`
                // makes glass stop it.
                if (glm::dot(place - point, normal) <= 0) {
                    if (!lamps[i]->room->isClosed())
                        continue;
                    point += normal * Before;
                    aside |= 1u << i;
                }
                // The direction is not normalised, so distance 1 is exactly the place in the room.
                toRooms.add(i, point, place - point, 0, 1);
            }
            toRooms.dropStopped([&](int lane, const RayHit &hit) { return stops(toRooms, lane, hit); });
            toRooms.forEach([&](int i) { inRoom |= 1u << i; });
        }
        for (; inRoom; inRoom &= inRoom - 1) {
            const int i = std::countr_zero(inRoom);
            arrivals[i]->lamps.a += share(i) * brightness(trials[i][round].around);
        }
    }
}

glm::vec3 Shading::lamplight(const Sample &sample, const Arrival &arrival)
{
    // Expressed as what was lost, so that a sample without a tried lamp keeps its full light. With
    // 0.8 tried and 0.6 arrived the share is 0.75. The floor of 0.01 keeps tiny trials from
    // darkening much: 0.002 tried and lost still leaves 0.8.
    const glm::vec4 share = 1.0f - (arrival.lampsTried - arrival.lamps) / glm::max(arrival.lampsTried, 0.01f);
    return sample.lamps * glm::vec3(share) + sample.rooms * share.a;
}

void Shading::findSun(const Sample *samples, unsigned lanes, Arrival *arrivals) const
{
    // Without shadows the arrivals stay untouched, and their default of 1 means full sun.
    if (!m_shadows || !lanes)
        return;
    RayBundle rays(m_scene, m_order.shading);
    float passing[RayBundle::Size];
    for (; lanes; lanes &= lanes - 1) {
        const int i = std::countr_zero(lanes);
        arrivals[i].sun = 0;
        passing[i] = 1;
        if (samples[i].sun != glm::vec3(0))
            rays.add(i, samples[i].point, *m_lighting.toSun());
    }
    const auto stops = [&](int lane, const RayHit &hit) {
        // The densest surface decides, they are not multiplied: keeping back 0.25 or less passes
        // everything, 0.625 passes half, and 1 ends the ray. This matches the mean that explore()
        // gets from its thresholds.
        passing[lane] = std::min(passing[lane], (1 - m_looks.shade(hit)) / (1 - Clear));
        return passing[lane] <= 0;
    };
    rays.dropStopped(m_looks.hasSeeThrough() ? RayBundle::Obstacle(std::cref(stops)) : nullptr);
    rays.forEach([&](int i) { arrivals[i].sun = passing[i]; });
}

glm::vec4 Shading::colour(const Sample &sample, const Arrival &arrival) const
{
    const float cover = 1 - sample.through;
    if (cover <= 0)
        return glm::vec4(0);
    const glm::vec3 soft = sample.soft + (m_lampsStopped ? lamplight(sample, arrival) : glm::vec3(0));
    const glm::vec3 light =
        sample.light + soft * arrival.around * skyShare(arrival.sun) + sample.sun * sunShare(arrival.sun);
    if (!m_order.lit)
        return {light, cover};
    // Exposure is not linear, so the light is divided by its cover before and multiplied again
    // after. The early return above rules out a division by zero.
    return {cover == 1 ? exposed(light) : exposed(light / cover) * cover, cover};
}

} // namespace engine
