/*
 * Works out how much light the lamps and far lights of a scene send to a point on a part. The
 * constructor prepares everything: it fades lamps by daylight, gives them rooms, and sorts parts
 * into groups that share the same lights. Lamps that shine everywhere and have a room go into a
 * grid of cubes instead, whose lists are filled when a point first asks for them. Queries then run
 * through lamps four at a time, with at() summing them without shadow tests and listLamps also
 * asking the rooms. Lamps must have their final strength and room before they are copied into
 * groups or grid.
 */
#include "engine/render/lighting.h"

#include "engine/angles.h"
#include "engine/lights/scenelights.h"
#include "engine/placement.h"
#include "engine/render/parallel.h"
#include "engine/render/tones.h"

#include <unordered_map>
#include <xmmintrin.h>

namespace engine
{

namespace
{
/// The eye gets used to the light of a new scene: a white wall in the shade is nearly white.
constexpr float Exposure = 1.25f;

// Eyes are used to the light of the day: from dusk on they see a lamp as it is, at noon just that it is on.
constexpr float Dusk = 0.5f, Day = 0.75f, SeenByDay = 0.05f;

constexpr float Cube = 1000;             // mm
constexpr float Margin = 10, Most = 100; // cubes beyond the lamps, and along each side at most

/// The light with the hue that the user chose and the strength of its largest component.
glm::vec3 lightOfLamp(const Color3 &colour)
{
    // Only the hue is bent by the power, so brightness stays proportional: (2, 1, 0) has the hue
    // (1, 0.5, 0), which becomes (1, 0.38, 0) and then about (2.5, 0.95, 0). Black and NaN give no
    // light, and negative components are cut off because their power would be NaN.
    const double largest = std::max({colour.r, colour.g, colour.b});
    if (!(largest > 0))
        return glm::vec3(0);
    const glm::vec3 hue = glm::max(glm::vec3(colour.r, colour.g, colour.b) / float(largest), glm::vec3(0));
    return glm::pow(hue, glm::vec3(1.4f)) * float(largest) * Exposure; // less than the screen's 2.2: eyes adapt
}

std::vector<bool> reachedParts(const RayScene &rays, const LightReach &reach)
{
    // Indexed by the position in rays.parts, not by part number. Numbers that the rays don't know
    // are passed over.
    std::vector<bool> reached(rays.parts.size(), reach.everything);
    for (const int part : reach.parts)
        if (const RayPart *found = rays.find(part))
            reached[found - rays.parts.data()] = true;
    return reached;
}

/// The distance at which a lamp's light becomes less than the darkest level of a picture.
float rangeOf(const Lighting::Lamp &lamp)
{
    constexpr float Unseen = 0.0003f;
    const glm::vec3 all = lamp.light + lamp.ambient;
    // Solves constant + linear * d + quadratic * d² = brightness / Unseen for d. This form of the
    // root also holds when quadratic is 0. With brightness 3, quadratic 0.01 and no other terms,
    // rest is 10000 and the range 1000 mm. A lamp that doesn't weaken with distance has no limit.
    const float rest = std::max({all.r, all.g, all.b}) / Unseen - lamp.weakening[0];
    const float linear = lamp.weakening[1], quadratic = lamp.weakening[2];
    if (linear < 0 || quadratic < 0 || linear + quadratic == 0)
        return Farthest;
    return rest > 0 ? 2 * rest / (linear + std::sqrt(linear * linear + 4 * quadratic * rest)) : 0;
}

/// A ball around a part.
struct Ball {
    glm::vec3 middle;
    float radius;

    explicit Ball(const RayPart &part)
    {
        const Box3 box = transformed(part.toScene, part.shapes->box.value_or(Box3()));
        middle = (box.min + box.max) / 2.0;
        radius = float(glm::distance(box.min, box.max) / 2);
    }
    // May say yes for a part that gets no light, but must not say no for one that does, since the
    // lamp is then left out of the part's group.
    bool isReachedBy(const Lighting::Lamp &lamp) const
    {
        const glm::vec3 way = middle - lamp.place;
        const float square = glm::dot(way, way);
        if (square > (lamp.range + radius) * (lamp.range + radius))
            return false;
        // Ambient light isn't bound to the cone, so the distance alone decides for such lamps, as
        // it does for cones of a half space or more.
        if (lamp.cosNone <= 0 || lamp.ambient != glm::vec3(0))
            return true;
        const float along = glm::dot(way, lamp.direction), aside = std::sqrt(std::max(square - along * along, 0.0f));
        // How far the middle lies outside the cone's surface. With cosNone 0.8, a middle 1000 mm
        // along and 1000 mm aside gives 800 - 600 = 200, so a radius of 200 mm or more is reached.
        // This needs a direction of length 1.
        return aside * lamp.cosNone - along * std::sqrt(1 - lamp.cosNone * lamp.cosNone) <= radius;
    }
};
} // namespace

void Lighting::Lamp::fadeIn(const glm::vec3 &daylight)
{
    if (isAfar())
        return;
    const float bright = std::max({daylight.r, daylight.g, daylight.b});
    // Daylight of 0.5 or less leaves the lamp as it is, 0.625 leaves 0.525 of it, and 0.75 or more
    // leaves 0.05.
    const float seen = glm::mix(1.0f, SeenByDay, glm::smoothstep(Dusk, Day, bright));
    light *= seen;
    ambient *= seen;
    // Weaker light ends sooner, and both the sorting of parts and the squared range in FourLamps
    // build on this value.
    range = rangeOf(*this);
}

FarLight farLightOf(const LightRecord &record, bool isSun)
{
    constexpr float Horizon = -0.001f;
    const glm::vec3 toLight = -record.direction;
    // A sun below the horizon loses its direct light but keeps its ambient part. Other far lights
    // may shine from below.
    return {toLight, isSun && toLight.z < Horizon ? glm::vec3(0) : lightOfLamp(record.diffuse),
            lightOfLamp(ambientPart(record)), isSun};
}

Lighting::Lamp lampOf(const LightRecord &record, const LightModes &modes)
{
    Lighting::Lamp lamp;
    lamp.place = record.location;
    lamp.direction = record.direction;
    lamp.light = lightOfLamp(record.diffuse);
    lamp.ambient = lightOfLamp(ambientPart(record));
    lamp.weakening = Vec3(record.attenuation.constant, record.attenuation.linear, record.attenuation.quadratic);
    lamp.range = rangeOf(lamp);
    if (record.kind == LightKind::Spot) {
        const auto cosine = [&](double share) {
            return float(cosDegrees(std::clamp(record.spotAngle * share, 0.0, 180.0)));
        };
        // Three cases: a cone fades between its inner and outer share of the angle; without a cone
        // a share of 0 makes cosFull 1, so the light fades from the axis on; with spots off both
        // cosines are equal and the rim is sharp.
        const bool cone = modes.spots.on && modes.library > 1;
        lamp.cosFull = cosine(cone ? modes.spots.inner : modes.spots.on ? 0 : 1);
        lamp.cosNone = cosine(cone ? modes.spots.outer : 1);
    }
    return lamp;
}

Lighting::Lighting(const RayScene &rays, const SurfaceLooks &looks, const SceneData &scene, const LightModes &modes,
                   const Lighting *sameHouse)
    : m_cone(modes.library > 1), m_exponent(float(modes.spots.exponents[m_cone ? 2 : 1]))
{
    // Has either a lamp, as an index into m_lamps, or a far light with `lamp` left at -1.
    // `reached` holds one entry for each of rays.parts.
    struct Source {
        std::vector<bool> reached;
        bool everywhere;
        int lamp = -1; // or else:
        FarLight far{};
    };
    std::vector<Source> sources;
    for (int i = scene.lights.next(0); i >= 0; i = scene.lights.next(i + 1)) {
        const LightData &light = *scene.lights.get(i);
        const RayScene::Branch owner = rays.branch(light.part);
        // Lights in a hidden part stay dark, while those that belong to no part need no shown
        // owner.
        if (!light.on || (light.part >= 0 && !owner.shown))
            continue;
        const LightRecord record = withDirection(moved(light.record, owner.toScene));
        Source &source = sources.emplace_back();
        const LightReach reach = lightReach(scene, light, modes.followLayers);
        source.reached = reachedParts(rays, reach);
        source.everywhere = reach.everything;
        if (record.kind == LightKind::Parallel) {
            source.far = farLightOf(record, i == 0);
            if (source.far.isSun && source.far.light != glm::vec3(0))
                m_toSun = source.far.toLight;
        } else {
            source.lamp = int(m_lamps.size());
            Lamp &lamp = m_lamps.emplace_back(lampOf(record, modes));
            lamp.castsShadows = light.shadowMode == 0;
            lamp.part = light.part;
            lamp.fixture = owner;
        }
    }
    // Must be known before the lamps are faded. Only the sun counts here, so other far lights
    // don't dim a lamp.
    glm::vec3 daylight(0);
    for (const Source &source : sources)
        if (source.lamp < 0 && source.far.isSun)
            daylight = source.far.sentDown();
    tbb::parallel_for(size_t(0), m_lamps.size(), [&](size_t i) {
        const FastFloats fast;
        Lamp &lamp = m_lamps[i];
        const auto isSame = [&](const Lamp &old) { return old.part == lamp.part && old.place == lamp.place; };
        lamp.fadeIn(daylight);
        if (!lamp.fixture.shown)
            return;
        // Rays for a room are costly, so it is shared with the old lighting when part and place
        // agree. Neither tells whether walls have moved, so the caller must pass only a lighting
        // of the same house.
        if (sameHouse)
            if (const auto old = std::ranges::find_if(sameHouse->m_lamps, isSame); old != sameHouse->m_lamps.end())
                lamp.room = old->room;
        if (!lamp.room)
            lamp.room = std::make_shared<LampRoom>(rays, looks, lamp.place, lamp.fixture);
    });

    std::vector<int> inRooms;
    // These lamps come from the grid from now on. Clearing `reached` keeps them out of the groups;
    // otherwise they would count twice, as queries add up both lists.
    for (Source &source : sources)
        if (source.lamp >= 0 && source.everywhere && m_lamps[source.lamp].room) {
            inRooms.push_back(source.lamp);
            source.reached.assign(rays.parts.size(), false);
        }
    // Comes after the rooms are made, because the grid asks them. It is made even without lamps,
    // since queries use it unconditionally.
    m_nearby.emplace(m_lamps, inRooms);

    std::unordered_map<std::vector<bool>, int> known;
    std::vector<bool> lit(sources.size());
    for (size_t place = 0; place < rays.parts.size(); ++place) {
        const Ball ball(rays.parts[place]);
        for (size_t i = 0; i < sources.size(); ++i)
            lit[i] = sources[i].reached[place] && (sources[i].lamp < 0 || ball.isReachedBy(m_lamps[sources[i].lamp]));
        // Parts with the same set of lights share one group. The number offered is the index that
        // the group added below will get, and m_groupOf gets an entry for every part, in the order
        // of rays.parts.
        const auto [found, isNew] = known.try_emplace(lit, int(m_groups.size()));
        m_groupOf.push_back(found->second);
        if (!isNew)
            continue;
        Group &group = m_groups.emplace_back();
        for (size_t i = 0; i < sources.size(); ++i)
            if (const int lamp = sources[i].lamp; lit[i] && lamp >= 0)
                addLamp(m_lamps, lamp, m_lamps[lamp].isStopped() ? group.stopped : group.plain);
            else if (lit[i])
                group.ambient += group.far.emplace_back(sources[i].far).ambient;
    }
}

Lighting::Grid::Grid(const std::vector<Lamp> &lamps, const std::vector<int> &numbers)
    : m_lamps(lamps), m_numbers(numbers)
{
    glm::vec3 low(Farthest), high(-Farthest);
    for (const int number : numbers) {
        addLamp(lamps, number, m_all);
        low = glm::min(low, lamps[number].place);
        high = glm::max(high, lamps[number].place);
    }
    // A single lamp needs no choosing, so no cells are made.
    if (numbers.size() < 2)
        return;
    // Lamps 5000 mm apart along an axis get 5 + 20 = 25 cubes there. Beyond 100 cubes the grid
    // stays centred between the outermost lamps and no longer covers the rest.
    const glm::vec3 size = glm::min((high - low) / Cube + 2.0f * Margin, glm::vec3(Most));
    m_origin = (low + high - size * Cube) / 2.0f;
    m_size = glm::ivec3(size);
    // Each cell starts as null, which means not asked yet. The grid owns the lists that are put in
    // later.
    m_cells = std::vector<std::atomic<const Lamps *>>(size_t(m_size.x) * m_size.y * m_size.z);
}

Lighting::Grid::~Grid()
{
    for (const auto &cell : m_cells)
        delete cell.load();
}

const Lighting::Grid::Lamps &Lighting::Grid::cellAt(const glm::vec3 &point) const
{
    const glm::vec3 place = (point - m_origin) / Cube;
    // Outside the grid every lamp of it is offered, which costs time but loses no light.
    if (glm::any(glm::lessThan(place, glm::vec3(0))) || glm::any(glm::greaterThanEqual(place, glm::vec3(m_size))))
        return m_all;
    const glm::ivec3 cube(place);
    std::atomic<const Lamps *> &cell = m_cells[(size_t(cube.z) * m_size.y + cube.y) * m_size.x + cube.x];
    // Threads share the cells without a lock. Acquire makes the list's contents visible along with
    // its pointer, and a list that is once set stays until the grid is destroyed, so returned
    // references hold that long.
    if (const Lamps *known = cell.load(std::memory_order_acquire))
        return *known;
    const Lamps *found = find(m_origin + glm::vec3(cube) * Cube), *other = nullptr;
    // If another thread has set the cell meanwhile, this fails and puts that thread's list into
    // `other`.
    if (cell.compare_exchange_strong(other, found))
        return *found;
    delete found; // another thread was quicker
    return *other;
}

const Lighting::Grid::Lamps *Lighting::Grid::find(const glm::vec3 &corner) const
{
    auto found = std::make_unique<Lamps>();
    // Tries 27 points at 0, 500 and 1000 mm along each axis; number 14, for instance, is (1000,
    // 500, 500). One point with light given back is enough, and the break keeps a lamp from being
    // listed twice.
    for (const int number : m_numbers)
        for (int i = 0; i < 27; ++i)
            if (m_lamps[number].room->reachOf(corner + glm::vec3(i % 3, i / 3 % 3, i / 9) * (Cube / 2)).givenBack) {
                addLamp(m_lamps, number, *found);
                break;
            }
    return found.release();
}

void Lighting::addLamp(const std::vector<Lamp> &all, int number, std::vector<FourLamps> &group)
{
    const Lamp &lamp = all[number];
    FourLamps &lamps = group.empty() || group.back().count == 4 ? group.emplace_back() : group.back();
    const int i = lamps.count++;
    for (int axis = 0; axis < 3; ++axis) {
        lamps.position[axis][i] = lamp.place[axis];
        lamps.direction[axis][i] = lamp.direction[axis];
        lamps.light[axis][i] = lamp.light[axis];
        lamps.ambient[axis][i] = lamp.ambient[axis];
    }
    lamps.constant[i] = lamp.weakening[0];
    lamps.linear[i] = lamp.weakening[1];
    lamps.quadratic[i] = lamp.weakening[2];
    lamps.squareRange[i] = lamp.range * lamp.range;
    lamps.cosFull[i] = lamp.cosFull;
    lamps.cosNone[i] = lamp.cosNone;
    lamps.numbers[i] = number;
    // Only borrowed: the lamp's shared pointer keeps the room alive.
    lamps.rooms[i] = lamp.room.get();
    // A sum doesn't depend on the order of the lamps. The + 1 lets lamp 0 count as well.
    lamps.marks += quint32(number + 1) * 2654435761u;
}

/// Weakened by distance (made at most ten times as strong) and towards the rim of a cone. False when the point is out
/// of range for all four.
[[gnu::always_inline]] inline bool Lighting::shine(const FourLamps &lamps, const glm::vec3 &point,
                                                   const glm::vec3 &normal, FourRays &rays) const
{
    Four x = lamps.position[0] - point.x, y = lamps.position[1] - point.y, z = lamps.position[2] - point.z;
    // The small addend avoids dividing by zero when the point is at the lamp itself.
    const Four square = x * x + y * y + z * z + 1e-6f, inRange = _mm_cmplt_ps(square, lamps.squareRange);
    if (!_mm_movemask_ps(inRange))
        return false;
    const Four inverse = 1 / _mm_sqrt_ps(square);
    x *= inverse;
    y *= inverse;
    z *= inverse;
    // With d² in `square` this is constant + linear * d + quadratic * d², without another root.
    const Four weakening = lamps.constant + (lamps.linear * inverse + lamps.quadratic) * square;
    const Four weakened = _mm_and_ps(inRange, 1 / _mm_max_ps(weakening, _mm_set1_ps(0.1f)));
    const Four slope = x * normal.x + y * normal.y + z * normal.z;
    // x, y and z point to the lamp but its direction points away from it, hence the minus.
    const Four cosine = -(x * lamps.direction[0] + y * lamps.direction[1] + z * lamps.direction[2]);
    const Four lit = _mm_and_ps(_mm_cmpgt_ps(cosine, lamps.cosNone), _mm_cmpgt_ps(slope, _mm_setzero_ps()));
    // Slope isn't in here yet: diffuse light needs it as a factor, highlights don't.
    Four strength = _mm_and_ps(lit, weakened);
    if (const int fading = _mm_movemask_ps(_mm_and_ps(lit, _mm_cmplt_ps(cosine, lamps.cosFull)))) {
        // Halfway between cosNone 0.7 and cosFull 0.9, a cosine of 0.8 gives 0.5. Where both are
        // equal the division is meaningless, but no lamp can then be fading, so its result isn't
        // used.
        const Four rim = m_cone ? (cosine - lamps.cosNone) / (lamps.cosFull - lamps.cosNone) : cosine;
        for (int i = 0; i < 4; ++i)
            if (const float share = std::max(rim[i], 0.0f); fading >> i & 1)
                strength[i] *= m_exponent == 0.5f ? std::sqrt(share) : std::pow(share, m_exponent);
    }
    rays = {x, y, z, weakened, strength, slope};
    return true;
}

namespace
{
/// The sum over four lamps of each component.
template <class Four> glm::vec3 total(const Four (&v)[3])
{
    const auto sum = [](const Four &four) { return four[0] + four[1] + four[2] + four[3]; };
    return glm::vec3(sum(v[0]), sum(v[1]), sum(v[2]));
}
} // namespace

/// Gives only ambient, diffuse and highlight.
Illumination Lighting::lampsAt(const std::vector<FourLamps> &all, const glm::vec3 &point, const glm::vec3 &normal,
                               const glm::vec3 &mirrored, float root) const
{
    Four ambient[3] = {}, diffuse[3] = {}, highlight[3] = {};
    for (const FourLamps &lamps : all) {
        FourRays rays;
        if (!shine(lamps, point, normal, rays))
            continue;
        const Four direct = rays.strength * rays.slope;
        const Four gleam =
            rays.strength * highlightAt(rays.x * mirrored.x + rays.y * mirrored.y + rays.z * mirrored.z, root);
        for (int c = 0; c < 3; ++c) {
            // Uses `weakened`, not `strength`, so ambient light also reaches surfaces outside the
            // cone or turned away from the lamp.
            ambient[c] += lamps.ambient[c] * rays.weakened;
            diffuse[c] += lamps.light[c] * direct;
            highlight[c] += lamps.light[c] * gleam;
        }
    }
    return {.ambient = total(ambient), .diffuse = total(diffuse), .highlight = total(highlight)};
}

void Lighting::listLamps(int part, const glm::vec3 &point, const glm::vec3 &normal, LampsAtPoint &found) const
{
    Four allDirect[3] = {}, allAround[3] = {}, direct[3] = {}, around[3] = {};
    found.lights.clear();
    for (const std::vector<FourLamps> *stopped : {&m_groups[m_groupOf[part]].stopped, &m_nearby->at(point)})
        for (const FourLamps &lamps : *stopped) {
            FourRays rays;
            if (!shine(lamps, point, normal, rays))
                continue;
            // Comparing zero with zero sets all bits, a mask that lets everything through. Writing
            // 0 to one place shuts out that lamp alone; lamps without a room stay let through.
            Four reaching = _mm_cmpeq_ps(_mm_setzero_ps(), _mm_setzero_ps()), givenBack = reaching;
            for (int i = 0; i < lamps.count; ++i)
                if (lamps.rooms[i] && rays.weakened[i] > 0) {
                    const LampRoom::Reach reach = lamps.rooms[i]->reachOf(point, normal);
                    if (!reach.straight)
                        reaching[i] = 0;
                    if (!reach.givenBack)
                        givenBack[i] = 0;
                }
            LampsAtPoint::FourLights &lights = found.lights.emplace_back();
            lights.lamps = lamps.numbers;
            const Four slope = rays.strength * rays.slope;
            for (int c = 0; c < 3; ++c) {
                const Four straight = lamps.light[c] * slope, back = lamps.ambient[c] * rays.weakened;
                allDirect[c] += straight;
                allAround[c] += back;
                // Keeps each lamp's own share for the caller and adds it to the sum in one go.
                direct[c] += lights.direct[c] = _mm_and_ps(straight, reaching);
                around[c] += lights.around[c] = _mm_and_ps(back, givenBack);
            }
        }
    found.all = found.reaching = {};
    found.all.direct += total(allDirect);
    found.all.around += total(allAround);
    found.reaching.direct += total(direct);
    found.reaching.around += total(around);
}

glm::vec3 Lighting::daylight(int part) const
{
    const Group &group = m_groups[m_groupOf[part]];
    glm::vec3 sum(0);
    for (const FarLight &far : group.far)
        sum += far.sentDown();
    // Capped for each component, so several strong lights count as no more than full daylight.
    return glm::min(sum, 1.0f);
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
        // Below a slope of 0.125 the highlight fades, to 0.4 at 0.05, so that it doesn't end
        // abruptly where the surface turns away.
        const float shine = highlightAt(glm::dot(mirrored, far.toLight), root) * std::min(1.0f, 8 * slope);
        (far.isSun ? sum.sun : sum.diffuse) += far.light * slope;
        (far.isSun ? sum.sunHighlight : sum.highlight) += far.light * shine;
    }
    if (!group.plain.empty()) {
        const Illumination lamps = lampsAt(group.plain, point, normal, mirrored, root);
        sum.ambient += lamps.ambient;
        sum.diffuse += lamps.diffuse;
        sum.highlight += lamps.highlight;
    }
    // Kept apart from the plain lamps, because walls may stop this light and nothing here has
    // tested that.
    for (const std::vector<FourLamps> *stopped : {&group.stopped, &m_nearby->at(point)}) {
        if (stopped->empty())
            continue;
        const Illumination lamps = lampsAt(*stopped, point, normal, mirrored, root);
        sum.rooms += lamps.ambient;
        sum.lamps += lamps.diffuse;
        sum.lampHighlight += lamps.highlight * root;
        for (const FourLamps &four : *stopped)
            sum.lampsAsked += four.marks;
    }
    // As under a sky, what faces up gets more: this tells the sides of a box apart, and makes sunny floors
    // glow.
    const float up = std::max(normal.z, 0.0f);
    // Gives 1.15 for floors, 0.9 for walls and 0.8 for ceilings.
    const float ambience = 0.9f + 0.25f * up + 0.1f * std::min(normal.z, 0.0f);
    sum.ambient *= ambience;
    sum.rooms *= ambience;
    sum.sun *= glm::vec3(0.85f, 0.81f, 0.74f) * (1 + 0.7f * up);
    sum.highlight *= root; // a smaller highlight holds the same light
    sum.sunHighlight *= root;
    return sum;
}

} // namespace engine
