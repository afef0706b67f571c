/*
 * Looks at a scene through a grid of pixels along parallel rays and finds at which depth the first
 * surface that counts lies and of what kind it is. `begin` has to come first: it fixes the view
 * and forgets earlier results. `find` then fills one block of pixels with a bundle of rays,
 * leading them on through unseen sides, through what doesn't count and down to the cut of walls.
 * `counts`, `kindOf` and `cutOf` judge the hits for it.
 */
#include "engine/render/covering.h"

#include "engine/scene/tree.h"
#include "engine/views.h"

namespace engine
{

namespace
{
bool isRoof(const ShapeData &shape) { return shape.body->kind == ShapeKind::Roof || shape.name.endsWith(u"屋根"); }
} // namespace

bool isPlant(const RayPart &part)
{
    return std::ranges::any_of(part.shapes->shapes, [](const RayShape &shape) { return shape.edges->areLeaves(); });
}

void Covering::begin(const RayScene &rays, const glm::dmat4 &toPixels, QSize size, quint32 mask, double from,
                     Surfaces which)
{
    m_rays = &rays;
    m_toPixels = toPixels;
    m_mask = mask;
    m_which = which;
    m_across = size_t(size.width() + Side - 1) / Side;
    const size_t blocks = m_across * (size_t(size.height() + Side - 1) / Side);
    // Left unfilled: no depth counts before `m_known` says so.
    if (blocks != m_known.size())
        m_depths = std::make_unique_for_overwrite<float[]>(blocks * RayBundle::Size);
    m_known.assign(blocks, false);
    m_kinds.assign(blocks, 0);
    m_plants.assign(rays.parts.size(), 0);
    m_ofHouse.clear();
    // Stays empty in the other modes, which `counts` takes as everything counting.
    for (size_t i = 0; which == OfHouses && i < rays.parts.size(); ++i)
        m_ofHouse.push_back(isOfHouse(rays.source, rays.parts[i].part));

    RTCBounds all;
    rtcGetSceneBounds(rays.tree.get(), &all);
    const Box3 box{{all.lower_x, all.lower_y, all.lower_z}, {all.upper_x, all.upper_y, all.upper_z}};
    // 10 before the whole scene, so that the rays start outside it. With `nearest` 490, `from` 0
    // starts at 490 uncut, and `from` 600 cuts there.
    const double nearest = transformed(toPixels, box).min.z - 10;
    m_start = float(std::max(from, nearest));
    m_cuts = from > nearest;
    const glm::dmat4 toScene = glm::inverse(toPixels);
    m_origin = toScene * glm::dvec4(0.5, 0.5, m_start, 1);
    m_right = toScene[0];
    m_down = toScene[1];
    // Not normalised, so a hit's distance along it is a difference in depth.
    m_ahead = toScene[2];
}

bool Covering::counts(const RayHit &hit) const
{
    return m_ofHouse.empty() || m_ofHouse[hit.part] || isWall(*shapeOf(hit).data) || isRoof(*shapeOf(hit).data);
}

Covering::Kind Covering::kindOf(const RayHit &hit) const
{
    if (isWall(*shapeOf(hit).data))
        return Wall;
    // 0 means not asked yet. Two threads may both find the kind; it is the same, so relaxed order
    // does.
    const std::atomic_ref known(m_plants[hit.part]);
    if (const uchar kind = known.load(std::memory_order_relaxed))
        return Kind(kind);
    const Kind kind = isPlant(m_rays->parts[hit.part]) ? Plant : Other;
    known.store(kind, std::memory_order_relaxed);
    return kind;
}

/// At which depth a plan looks into what was hit; before all depths where it doesn't.
float Covering::cutOf(const RayHit &hit, Kind kind) const
{
    if (m_which != CutWalls || kind != Wall)
        return -Infinite;
    // The largest z is the wall's foot in a plan, as depth grows away from the eye.
    return float(transformed(m_toPixels * m_rays->parts[hit.part].toScene, shapeOf(hit).box).max.z - PlanEyeHeight);
}

/// Those of the rays that are within a wall at these depths: the first face of walls before them shows its inner side.
unsigned Covering::withinWalls(const RayBundle &rays, unsigned lanes, const float *depths) const
{
    unsigned within = 0;
    RayBundle back(*m_rays, m_mask);
    rays.forEach([&](int i) {
        if (lanes >> i & 1)
            back.add(i, rays.origin(i) + m_ahead * (depths[i] - m_start), -m_ahead);
    });
    for (back.advanceRoughly(); !back.isEmpty(); back.advanceRoughly())
        back.forEach([&](int i) {
            const RayHit hit = back.hit(i);
            back.drop(i);
            // Other things don't tell whether the point is in a wall: the ray goes on behind them
            // from the same origin.
            if (!isWall(*shapeOf(hit).data))
                back.add(i, back.origin(i), -m_ahead, endOfPlane(hit.distance));
            else if (isFromBehind(*m_rays, hit, -m_ahead))
                within |= 1u << i;
        });
    return within;
}

// Two threads may do this for one block at once; they find the same.
void Covering::find(size_t block) const
{
    const FastFloats fast;
    const int left = int(block % m_across) * Side, top = int(block / m_across) * Side;
    float depths[RayBundle::Size];
    RayBundle rays(*m_rays, m_mask);
    for (int i = 0; i < RayBundle::Size; ++i) {
        depths[i] = m_start;
        rays.add(i, m_origin + m_right * float(left + i % Side) + m_down * float(top + i / Side), m_ahead);
    }
    quint64 kinds = 0;
    const auto end = [&](int i, float depth, Kind kind) {
        depths[i] = depth;
        // Four bits a ray: ray 3 has bits 12 to 15. So a bundle must not exceed 16 rays.
        kinds |= quint64(kind) << 4 * i;
        rays.drop(i);
    };
    constexpr unsigned AllLanes = (1u << RayBundle::Size) - 1;
    unsigned cut = m_cuts ? AllLanes : 0, entering = cut; // the rays that a cut has led on, and those just now
    for (;;) {
        // Asked before the rays go on: one that starts in a wall ends there, at the depth of the
        // cut.
        for (unsigned within = entering ? withinWalls(rays, entering, depths) : 0; within; within &= within - 1)
            end(std::countr_zero(within), depths[std::countr_zero(within)], CutWall);
        entering = 0;
        rays.advanceRoughly();
        if (rays.isEmpty())
            break;
        rays.forEach([&](int i) {
            const RayHit hit = rays.hit(i);
            if (isUnseenSide(*m_rays, hit, m_ahead) || !counts(hit)) {
                rays.add(i, rays.origin(i), m_ahead, endOfPlane(hit.distance));
                return;
            }
            const float depth = m_start + hit.distance;
            const Kind kind = kindOf(hit);
            // Only a wall that reaches above its cut is cut. The ray goes on from there; a wall it
            // then ends on is a `WallBelowCut`.
            if (const float below = cutOf(hit, kind); below > depth + samePlace(hit.distance)) {
                depths[i] = below;
                entering |= 1u << i;
                rays.add(i, rays.origin(i), m_ahead, below - m_start);
            } else {
                end(i, depth, kind == Wall && cut >> i & 1 ? WallBelowCut : kind);
            }
        });
        cut |= entering;
    }
    // The kind decides: a ray led on to a cut without a later hit still has that depth, but counts
    // as empty.
    for (int i = 0; i < RayBundle::Size; ++i)
        std::atomic_ref(m_depths[block * RayBundle::Size + i])
            .store(kinds >> 4 * i & 15 ? depths[i] : Infinite, std::memory_order_relaxed);
    std::atomic_ref(m_kinds[block]).store(kinds, std::memory_order_relaxed);
    // Last, with release order: who reads it with acquire order sees depths and kinds too.
    std::atomic_ref(m_known[block]).store(true, std::memory_order_release);
}

} // namespace engine
