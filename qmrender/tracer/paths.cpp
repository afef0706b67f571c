/*
 * A sample begins at the eye: its line of sight is followed through glass and mirrors along all
 * branches, and the lit surfaces it meets add their sun, glow and colour at once. One of them,
 * picked at random by its weight, then stands for the rest while lamps, windows and bounced light
 * are gathered. What is found is sorted by source into the parts of a Sample, so that a caller can
 * balance them afterwards. A Walk holds the state of one sample and serves once. Following a path
 * leaves Paths unchanged, so threads may share it; learn and changes to sunBehindGlass belong
 * between such runs.
 */
#include "qmrender/tracer/paths.h"

#include "engine/render/tones.h"

using namespace engine;

namespace qmrender
{

namespace
{
constexpr int Layers = 24, Reflections = 4, Bounces = 7;
constexpr float Faint = 0.01f;       // a share of a pixel that no one sees
constexpr float SunRadius = 0.012f;  // at the distance 1
constexpr float LampRadius = 70;     // mm
constexpr float LampClearance = 70;  // mm before a lamp in which nothing shades it: it may sit in a ceiling
constexpr float CornerReach = 1000;  // mm
constexpr float ThickestGlass = 700; // mm; what has no far side within it is a sheet, and bends no ray
constexpr float BouncedWidth = 60;   // mm of a texture that are averaged for bounced light
constexpr float Whitest = 0.85f;     // no real surface gives back more
constexpr float Sheer = 0.8f;        // less opaque surfaces are looked through
constexpr float WindowGleam = 0.3f;  // the strengthened windows would turn a varnished table white
constexpr float Pi = glm::pi<float>();

// Nearly 0 when looking straight at the surface and 1 when looking along it. The direction runs
// towards the surface, so its product with the normal is negative: at 60 degrees it is -0.5, which
// leaves 0.5 and gives 0.5^5, about 0.03.
float grazing(const Surface &surface, const glm::vec3 &direction)
{
    const float rest = std::clamp(1 + glm::dot(surface.normal, direction), 0.0f, 1.0f);
    return rest * rest * rest * rest * rest;
}

// A refraction of 1.5 gives a ratio of 0.2 and so mirrors 0.04 of the light seen head on, rising
// to about 0.07 at 60 degrees and to 1 at the edge. A stronger mirror set in the material replaces
// the 0.04.
float glassMirror(const Surface &surface, const glm::vec3 &direction)
{
    const float ratio = (surface.material.refraction - 1) / (surface.material.refraction + 1);
    return glm::mix(std::max(surface.material.mirror, ratio * ratio), 1.0f, grazing(surface, direction));
}

/// The share of light that the varnish of a glossy surface mirrors, more or less blurred.
float varnish(const Surface &surface, const glm::vec3 &direction)
{
    // A gloss up to 0.15 has no varnish at all. From 0.7 on it mirrors 0.035 head on and 0.485 at
    // the edge.
    return glm::smoothstep(0.15f, 0.7f, surface.material.gloss) * (0.035f + 0.45f * grazing(surface, direction));
}

// Mirrors at a normal that is tilted at random. The root in the divisor stretches the rare large
// tilts up to sevenfold, which puts a wide, faint halo around a fairly sharp core. The result may
// point into the surface, so it has to go through leaving.
glm::vec3 offVarnish(const Surface &surface, const glm::vec3 &direction, glm::vec2 random)
{
    const float dull = 1 - surface.material.gloss, roughness = 0.015f + 0.3f * dull * dull;
    const glm::vec2 tilt = onDisc(random) * (roughness / std::sqrt(1 - 0.98f * random.x));
    return glm::reflect(direction, glm::normalize(around(surface.normal, tilt, 1)));
}

/// A direction that points into the surface is folded out of it.
glm::vec3 leaving(const Surface &surface, const glm::vec3 &direction)
{
    // The test uses the plane and not the normal, because directions are built around the normal,
    // and where the two differ such a direction can dip below the real surface and hit it from
    // behind.
    return glm::dot(direction, surface.plane) < 0 ? glm::reflect(direction, surface.plane) : direction;
}

glm::vec3 highlight(const Surface &surface, const glm::vec3 &direction, const glm::vec3 &toLight)
{
    const float root = highlightRoot(surface.material.gloss);
    return surface.material.specular * root *
           highlightAt(glm::dot(glm::reflect(direction, surface.normal), toLight), root);
}
} // namespace

// The point on the sun is drawn once and used for all surfaces of the walk, seen or bounced upon;
// the variation comes from one sample to the next.
class Paths::Walk
{
public:
    // Distances count from the origin; `travelled` is the way that already lies behind it, and
    // `share` the part of the sample that this branch still carries.
    struct Sight {
        glm::vec3 origin, direction;
        float near = 0, far = Endless;
        float share = 1, travelled = 0;
        int reflections = 0;
        bool inGlass = false;
    };

    // Members are set in the order of their declaration, so the point on the sun takes the first
    // pair of random numbers and the choice the one after it. Reordering the fields would reorder
    // the draws.
    Walk(const Paths &paths, Sampler &sampler, Findings *findings, float width, float spread)
        : m_paths(paths), m_stage(paths.m_stage), m_lights(paths.m_lights), m_sampler(sampler), m_findings(findings),
          m_width(width), m_spread(spread), m_onSun(onDisc(sampler.pair())), m_choice(sampler.one())
    {
    }

    Sample along(const Sight &sight)
    {
        see(sight);
        // Dividing by the chance of having been chosen keeps the mean right. With weights 0.3 and
        // 0.1 the first surface is chosen three times out of four, and its share then counts 4/3.
        // Without a lit surface nothing was chosen, and m_chosen must not be read.
        if (m_allWeights > 0)
            gather(m_chosen.surface, m_chosen.direction, m_chosen.share * m_allWeights / m_chosen.weight);
        return m_sample;
    }

private:
    /// Takes every way through glass and mirrors, so that what is seen has no noise.
    void see(Sight sight)
    {
        // A second hit that the stage may report along with the first. It is used on the next turn
        // instead of a new search, and until then the origin must stay put, since its distance
        // counts from there.
        Hit beneath;
        for (int layer = 0; layer < Layers && sight.share > Faint; ++layer) {
            const Hit hit = beneath ? std::exchange(beneath, {})
                                    : m_stage.seen(sight.origin, sight.direction, sight.near, sight.far, beneath);
            if (!hit) {
                // Only an unreflected sight leaves room for the background, so here the open share
                // is merely counted. A mirror shows the plain back colour instead.
                if (sight.reflections == 0)
                    m_sample.through += sight.share;
                else
                    m_sample.plain += sight.share * m_paths.m_backColour;
                return;
            }
            const float travelled = sight.travelled + hit.distance;
            const Surface surface = m_stage.surface(hit, sight.direction, m_width + m_spread * travelled);
            const Material &material = surface.material;
            const bool glass = material.opacity < 1 && surface.material.refraction > 1;
            // The mirroring that grows towards the edge applies where the sight meets glass from
            // outside; on the inner side just the material's own mirror counts.
            const float mirror = glass && surface.outside ? glassMirror(surface, sight.direction) : material.mirror;
            // When the reflection is too faint or too deep, the share is not reduced either, so
            // that its light goes to the surface and what lies behind instead of being lost.
            if (sight.share * mirror > Faint && sight.reflections < Reflections) {
                // The branch starts with the default near and far, so the camera's clipping does
                // not apply to what a mirror shows.
                see({.origin = surface.point,
                     .direction = leaving(surface, glm::reflect(sight.direction, surface.normal)),
                     .share = sight.share * mirror,
                     .travelled = travelled,
                     .reflections = sight.reflections + 1,
                     .inGlass = sight.inGlass});
                sight.share *= 1 - mirror;
            }
            // What the mirror left is split by opacity: of a share of 0.96, an opacity of 0.25
            // shows 0.24 here and lets 0.72 go on.
            if (material.opacity > 0)
                show(surface, sight.direction, sight.share * material.opacity, travelled);
            sight.share *= 1 - material.opacity;
            if (!beneath && sight.share > Faint)
                passThrough(sight, hit, surface, glass);
        }
    }

    void passThrough(Sight &sight, const Hit &hit, const Surface &surface, bool glass) const
    {
        // The surface's point is lifted to the viewer's side, so twice the lift puts the new
        // origin just as far behind it, where the next search does not find the same surface
        // again.
        sight.origin = surface.point - surface.plane * (2 * surface.lift);
        sight.travelled += hit.distance;
        // The far limit shrinks by the way covered, so that it still ends at the same place.
        sight.far -= hit.distance;
        sight.near = 0;
        // Without a change between air and glass the sight goes straight on. This also covers
        // sides that do not fit the state, such as the back of a sheet that was never entered.
        if (!glass || surface.outside == sight.inGlass)
            return;
        const float ratio = surface.outside ? 1 / surface.material.refraction : surface.material.refraction;
        const glm::vec3 bent = glm::refract(sight.direction, surface.normal, ratio);
        // The bent direction has length 1, or is zero when the angle is too flat to get out. The
        // negated test also catches a result that is not a number. The sight then stays on this
        // side and is mirrored inwards.
        if (!(glm::dot(bent, bent) > 0.5f)) { // it cannot leave the glass here
            sight.origin = surface.point;
            sight.direction = leaving(surface, glm::reflect(sight.direction, surface.normal));
        } else if (sight.inGlass || m_stage.first(sight.origin, bent, 0, ThickestGlass)) {
            sight.direction = bent;
            sight.inGlass = !sight.inGlass;
        }
    }

    void show(const Surface &surface, const glm::vec3 &direction, float share, float travelled)
    {
        const Material &material = surface.material;
        m_sample.normal += share * surface.normal;
        m_sample.depth += share * travelled;
        m_sample.plain += share * material.emission;
        // An unlit surface has a fixed look: it goes into the plain part, and neither its colour
        // nor its weight is recorded, so it can never be the one that light is gathered for.
        if (!material.lit) {
            m_sample.plain += share * unexposed(material.colour);
            return;
        }
        const glm::vec3 colour = share * glm::mix(material.colour, glm::vec3(1), varnish(surface, direction));
        m_sample.colour += colour;
        m_sample.plain += share * sunlight(surface, direction, m_onSun);

        // One of the surfaces stands for all. The rest of the random number serves the next choice.
        const float weight = brightness(colour) + 1e-6f, chance = weight / (m_allWeights += weight);
        // Weights of 0.3 and 0.1 with a random 0.5: the first has chance 1 and is taken; the
        // second has 0.25, so the first stays and the number becomes 0.25 / 0.75 = 0.33, again
        // even between 0 and 1. The test for 1 always accepts the first surface and avoids
        // dividing by zero.
        if (m_choice < chance || chance >= 1) {
            m_chosen = {surface, direction, share, weight};
            m_choice /= chance;
        } else {
            m_choice = (m_choice - chance) / (1 - chance);
        }
    }

    glm::vec3 sunlight(const Surface &surface, const glm::vec3 &direction, glm::vec2 onSun) const
    {
        glm::vec3 sum(0);
        for (const FarLight &sun : m_lights.suns) {
            const glm::vec3 toSun = around(sun.toLight, onSun * SunRadius, 1);
            const float slope = glm::dot(surface.normal, toSun);
            if (slope <= 0)
                continue;
            Panes panes;
            const float passing = surface.takesShadows ? m_stage.passing(surface.point, toSun, Endless, panes) : 1;
            // Panes are counted by the shadow test, so a surface that takes no shadows never gets
            // the factor for sun behind glass. Thin surfaces such as curtains are left out of it
            // too.
            const bool indoors = panes.count > 0 && surface.material.opacity >= Sheer;
            if (passing > 0)
                sum += sun.light * (passing * slope * (indoors ? m_paths.sunBehindGlass : 1)) *
                       (surface.material.colour + highlight(surface, direction, toSun));
        }
        return sum;
    }

    struct LampLight {
        glm::vec3 direct{0}, ambient{0}; // as the surface gives them back
    };
    // One lamp stands for all of them: `which` picks it, and dividing by its chance makes up for
    // the others. A lamp chosen with chance 0.25 counts fourfold. `where` picks the point on it
    // that the shadow test aims at.
    LampLight lamplight(const Surface &surface, const glm::vec3 &direction, float which, glm::vec2 where) const
    {
        const auto [number, chance] = m_lights.chooseLamp(surface, which);
        if (number < 0)
            return {};
        const Lights::Lamp &lamp = m_lights.lamps[number];
        const glm::vec3 way = lamp.place - surface.point;
        // At least 1 mm, so that a surface right at the lamp does not divide by zero.
        const float distance = std::max(glm::length(way), 1.0f);
        const glm::vec3 toLamp = way / distance;
        float passing = 1;
        // The minimum of 140 mm also keeps the tested length positive: aiming up to 70 mm aside
        // leaves more than 70, from which the clearance is then taken. Nearer lamps shine
        // unshaded.
        if ((lamp.castsShadows || lamp.inHouse) && surface.takesShadows && distance > 2 * LampClearance) {
            // A level disc, which does not reach into the ceiling.
            const glm::vec3 aimed = way + glm::vec3(onDisc(where) * LampRadius, 0);
            const float length = glm::length(aimed);
            Panes panes;
            passing = m_stage.passing(surface.point, aimed / length, length - LampClearance, panes, !lamp.castsShadows);
        }
        // Adds the part that arrived and one attempt; learn turns the two sums into the lamp's
        // rate of success.
        if (m_findings)
            m_findings->lamps[number] += glm::vec2(passing, 1);
        const float strength = passing * lamp.weakened(distance) / chance;
        const glm::vec3 direct = lamp.light * (strength * lamp.beam(toLamp) * glm::dot(surface.normal, toLamp));
        return {direct * (surface.material.colour + highlight(surface, direction, toLamp)),
                lamp.ambient * strength * surface.material.colour};
    }

    /// The sky is found in two ways, by aiming at windows and by bouncing. Each counts by how likely it is.
    glm::vec3 windowLight(const Surface &surface)
    {
        const Windows &windows = m_paths.m_windows;
        if (windows.isEmpty())
            return glm::vec3(0);
        const float which = m_sampler.one();
        const glm::vec3 direction = glm::normalize(windows.choosePoint(which, m_sampler.pair()) - surface.point);
        // The density with which scattered would have picked this direction: the cosine over pi.
        // It must match what bounce hands to addSky, or the two ways would no longer add up to the
        // whole sky.
        const float byBouncing = glm::dot(direction, surface.normal) / Pi;
        // Windows behind the surface give nothing, nor does a direction that is not a number.
        if (!(byBouncing > 0))
            return glm::vec3(0);
        Panes panes;
        const float passing = m_stage.passing(surface.point, direction, Endless, panes);
        // Sky that is reached without crossing glass is left to the bounces.
        if (passing == 0 || panes.count == 0)
            return glm::vec3(0);
        // The density of aiming has cancelled out. If bouncing has density 0.2 and aiming 0.6, a
        // bounce that finds this sky counts 0.25 of it in addSky, and aiming supplies the other
        // 0.75 on average.
        return m_lights.sky(direction) * (passing * byBouncing / (byBouncing + windows.density(panes, direction)));
    }

    /// Adds the light of lamps and windows that the surface gives back.
    LampLight addDirect(const Surface &surface, const glm::vec3 &direction, const glm::vec3 &weight, int lampTries)
    {
        // The colour is applied here for the window, while lamplight has applied it already, so
        // callers pass a weight without this surface's colour.
        m_sample.windows += weight * surface.material.colour * windowLight(surface);
        LampLight sum;
        if (m_lights.lamps.empty())
            return sum;
        // One number is spread evenly over the tries: 0.6 with three tries becomes 0.2, 0.53 and
        // 0.87. Each try gets its own third of the lamps' chances, which is less noisy than three
        // free draws.
        const float which = m_sampler.one();
        for (int i = 0; i < lampTries; ++i) {
            const float share = 1 / float(lampTries);
            const LampLight one = lamplight(surface, direction, (float(i) + which) * share, m_sampler.pair());
            sum = {sum.direct + one.direct * share, sum.ambient + one.ambient * share};
        }
        m_sample.steady += weight * sum.direct;
        return sum;
    }

    void addSky(const glm::vec3 &direction, const glm::vec3 &weight, float byBouncing, const Panes &panes, bool indoors)
    {
        glm::vec3 light = weight * m_lights.sky(direction);
        if (m_findings && panes.count > 0) {
            // The farthest pane on the way is credited, and so becomes one to aim at later.
            const Hit *last = std::ranges::max_element(panes.hits, panes.hits + panes.count, {}, &Hit::distance);
            m_findings->windows[{last->mesh, last->triangle}] += brightness(light);
        }
        // A density of 0 marks a mirrored direction. Its light is kept whole, because aiming at
        // windows does not supply that part.
        if (byBouncing > 0)
            light *= byBouncing / (byBouncing + m_paths.m_windows.density(panes, direction));
        (indoors ? m_sample.windows : m_sample.steady) += light;
    }

    void gather(Surface surface, glm::vec3 direction, float share)
    {
        const float coat = varnish(surface, direction);
        const glm::vec3 colour = surface.material.colour;
        const LampLight lamps = addDirect(surface, direction, glm::vec3(share * (1 - coat)), 3);
        const glm::vec3 fill = share * (colour * m_lights.everywhere(surface.normal) + lamps.ambient);

        // The chance of following the varnish instead of the colour beneath. A coat of 0.035 over
        // a brightness of 0.3 gives about 0.21; the limits keep either way from being so rare that
        // its divisor makes bright specks.
        const float glossy = coat > 0 ? std::clamp(2 * coat / (coat + brightness(colour)), 0.1f, 0.6f) : 0;
        const glm::vec2 random = m_sampler.pair();
        // Only scattering measures openness, so its result is stretched to make the mean right
        // despite the 1 that varnish leaves here. With glossy 0.2 and a true 0.6 it gives 1 - 0.4
        // / 0.8 = 0.5, and 0.2 * 1 + 0.8 * 0.5 is 0.6 again. Single values can fall below 0;
        // clamping them would shift the mean.
        float open = 1;
        if (m_sampler.one() < glossy)
            bounce(surface, leaving(surface, offVarnish(surface, direction, random)), glm::vec3(share * coat / glossy),
                   0);
        else
            open = 1 - (1 - scatter(surface, random, colour * (share * (1 - coat) / (1 - glossy)))) / (1 - glossy);
        // Nothing has written to the sheer part before, so the swap moves the window light there
        // and leaves zero behind.
        if (surface.material.opacity < Sheer)
            std::swap(m_sample.windows, m_sample.sheer);
        m_sample.fill = fill * glm::mix(0.15f, 1.0f, open);
        m_sample.inPane = (fill + share * lamps.direct) * glm::mix(0.45f, 1.0f, open);
    }

    // A point on the disc is raised to the half sphere above it, which favours directions near the
    // normal by their cosine. That cosine is the root of 1 - random.x, which callers reuse for the
    // density.
    static glm::vec3 scattered(const Surface &surface, glm::vec2 random)
    {
        return leaving(surface, around(surface.normal, onDisc(random), std::sqrt(1 - random.x)));
    }
    /// Gives how open the way was, from 0 in a corner to 1.
    float scatter(const Surface &surface, glm::vec2 random, const glm::vec3 &weight)
    {
        const float distance = bounce(surface, scattered(surface, random), weight, std::sqrt(1 - random.x) / Pi);
        // Something 500 mm away gives 0.5 * (0.3 + 0.35), about 0.33; from a metre on the way
        // counts as fully open.
        const float far = std::min(distance / CornerReach, 1.0f);
        return far * (0.3f + 0.7f * far);
    }

    /// Follows the light back through the room, and gives the length of the first step. `density` is that of the
    /// direction, 0 for a mirrored one.
    float bounce(Surface surface, glm::vec3 direction, glm::vec3 weight, float density)
    {
        float firstStep = Endless;
        bool indoors = false;
        for (int step = 0; step < Bounces; ++step) {
            Panes panes;
            const Hit hit = m_stage.stop(surface.point, direction, m_sampler.bits(), panes);
            firstStep = step == 0 ? hit.distance : firstStep;
            // Stays set once a pane was crossed, so sky found after a further bounce outside still
            // counts as window light.
            indoors |= panes.anyBefore(hit.distance);
            if (!hit) {
                const bool gleam = indoors && step == 0 && density == 0;
                addSky(direction, gleam ? weight * WindowGleam : weight, density, panes, indoors);
                break;
            }
            surface = m_stage.surface(hit, direction, BouncedWidth);
            Material &material = surface.material;
            m_sample.steady += weight * (material.lit ? material.emission : material.colour);
            if (!material.lit)
                break;
            const glm::vec2 choice = m_sampler.pair(), random = m_sampler.pair();
            // The mirror is taken as often as its share says, so the weight needs no correction on
            // either way. No direct light is added at a mirrored step.
            if (choice.x < material.mirror) {
                direction = leaving(surface, glm::reflect(direction, surface.normal));
                density = 0;
                continue;
            }
            // This and the next line change the surface itself, and so must come before the sun,
            // lamps and windows read its material.
            material.colour *= Whitest;
            material.specular = glm::vec3(0); // highlights seen by a bounce would be bright specks
            m_sample.steady += weight * sunlight(surface, direction, m_onSun);
            addDirect(surface, direction, weight, 1);

            // Dark surfaces mostly end the path, and survivors are raised to make up for it. A
            // brightness of 0.5 goes on with 0.75 at the first step and 0.55 later. Black gives 0,
            // which always ends here, before the division.
            const float goingOn = std::min(brightness(material.colour) * (step == 0 ? 1.5f : 1.1f), 1.0f);
            if (choice.y >= goingOn)
                break;
            weight *= material.colour / goingOn;
            direction = scattered(surface, random);
            density = std::sqrt(1 - random.x) / Pi;
        }
        return firstStep;
    }

    const Paths &m_paths;
    const Stage &m_stage;
    const Lights &m_lights;
    Sampler &m_sampler;
    Findings *const m_findings;
    const float m_width, m_spread; // of the area that the sample stands for: at the eye, and more with each mm
    const glm::vec2 m_onSun;
    float m_choice, m_allWeights = 0;
    // Filled by show, and meaningful only once m_allWeights is above 0.
    struct {
        Surface surface;
        glm::vec3 direction;
        float share = 0, weight = 0;
    } m_chosen;
    Sample m_sample;
};

Projection projectionOf(const RenderScene &scene, double proportions)
{
    const CameraData camera = refitted(scene.camera, double(scene.width) / scene.height, proportions);
    return cameraProjection(camera, proportions, {}, scene.upright);
}

Paths::Paths(const RenderScene &scene, double proportions)
    : m_scene(scene), m_stage(scene), m_lights(scene.lights), m_backColour(lightOf(scene.backColor))
{
    const Projection projection = projectionOf(scene, proportions);
    const Vec3 forward = -Vec3(glm::transpose(projection.view)[2]);
    // Scaled to advance by 1 along the view's forward axis. In this form direction and origin
    // change evenly across the picture, so the middle and two edges are enough to build matrices
    // that give the sight of each place.
    const auto sightAt = [&](Vec2 place) {
        const Ray ray = projection.ray(place);
        return Ray{ray.origin, ray.direction / glm::dot(ray.direction, forward)};
    };
    const Ray middle = sightAt({0, 0}), right = sightAt({1, 0}), top = sightAt({0, 1});
    m_origin = glm::dmat3(right.origin - middle.origin, top.origin - middle.origin, middle.origin);
    m_direction = glm::dmat3(right.direction - middle.direction, top.direction - middle.direction, middle.direction);
}

LandShadow Paths::shadowOn(const Land &land) const
{
    // Starts inside out so that the first vertex sets both corners. If there is none it stays so,
    // and an empty box is used instead.
    Box3 all{Vec3(HUGE_VAL), Vec3(-HUGE_VAL)};
    for (const RenderMesh &mesh : m_scene.meshes)
        for (const DrawMesh::Vertex &vertex : mesh.vertices) {
            const Vec3 place(vertex.position[0], vertex.position[1], vertex.position[2]);
            all = {glm::min(all.min, place), glm::max(all.max, place)};
        }
    if (all.min.x > all.max.x)
        all = {};
    // The function keeps a pointer to these Paths, which must outlive the shadow. It answers with
    // one bit for each place, the first in the lowest, so it can take no more places than an
    // unsigned has bits.
    return {land, all, [this](std::span<const glm::vec3> places, const glm::vec3 &toSun) {
                unsigned sunny = 0;
                for (size_t i = 0; i < places.size(); ++i) {
                    Panes panes;
                    sunny |= unsigned(m_stage.passing(places[i], toSun, Endless, panes) > 0.5f) << i;
                }
                return sunny;
            }};
}

Sample Paths::follow(glm::vec2 place, float pixel, Sampler &sampler, Findings *findings) const
{
    constexpr float Sharpness = 0.4f; // the passes average over the pixel already
    const glm::vec3 direction = m_direction * glm::vec3(place, 1);
    const float length = glm::length(direction);
    Walk walk(*this, sampler, findings, glm::length(m_origin[0]) * pixel * Sharpness,
              glm::length(m_direction[0]) * pixel * Sharpness / length);
    // Clipping is measured along the forward axis but a Sight runs along its own slanted line,
    // hence the factor: with a length of 1.25, a near clip of 100 begins at 125. A far clip of 0
    // means none.
    return walk.along({.origin = m_origin * glm::vec3(place, 1),
                       .direction = direction / length,
                       .near = float(m_scene.nearClip) * length,
                       .far = m_scene.farClip > 0 ? std::min(float(m_scene.farClip) * length, Endless) : Endless});
}

// Replaces the windows, while a lamp without findings keeps its old value. The added ones and the
// lower limit keep a lamp from being ruled out: no success in 99 tries still gives 0.01, and 30 in
// 60 about 0.51.
void Paths::learn(const Findings &findings)
{
    m_windows = Windows(m_stage, findings.windows);
    for (const auto &[lamp, light] : findings.lamps)
        m_lights.lamps[lamp].seen = std::max((light.x + 1) / (light.y + 1), 0.01f);
}

} // namespace qmrender
