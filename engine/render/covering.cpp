#include "engine/render/covering.h"

#include "engine/scene.h"
#include "engine/scene/tree.h"

namespace engine
{

namespace
{
/// Whatever a floor plan has built, and the doors and windows that someone has put in.
bool isOfHouse(const SceneData &scene, int part)
{
    const PartData *data = scene.parts.get(part);
    const bool isBuilt = data && data->workId != -1;
    while (data && !(data->workFlags != -1 && data->workFlags & FittingFlag)) // a leaf belongs to its door
        data = scene.parts.get(data->parent);
    return isBuilt || data;
}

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
    m_mask = mask;
    m_across = size_t(size.width() + Side - 1) / Side;
    const size_t blocks = m_across * (size_t(size.height() + Side - 1) / Side);
    if (blocks != m_known.size())
        m_depths = std::make_unique_for_overwrite<float[]>(blocks * RayBundle::Size);
    m_known.assign(blocks, false);
    m_kinds.assign(blocks, 0);
    m_plants.assign(rays.parts.size(), 0);
    m_ofHouse.clear();
    for (size_t i = 0; which == OfHouses && i < rays.parts.size(); ++i)
        m_ofHouse.push_back(isOfHouse(rays.source, rays.parts[i].part));

    RTCBounds all;
    rtcGetSceneBounds(rays.tree.get(), &all);
    const Box3 box{{all.lower_x, all.lower_y, all.lower_z}, {all.upper_x, all.upper_y, all.upper_z}};
    const double nearest = transformed(toPixels, box).min.z - 10;
    m_start = float(std::max(from, nearest));
    m_cuts = from > nearest;
    const glm::dmat4 toScene = glm::inverse(toPixels);
    m_origin = toScene * glm::dvec4(0.5, 0.5, m_start, 1);
    m_right = toScene[0];
    m_down = toScene[1];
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
    const std::atomic_ref known(m_plants[hit.part]);
    if (const uchar kind = known.load(std::memory_order_relaxed))
        return Kind(kind);
    const Kind kind = isPlant(m_rays->parts[hit.part]) ? Plant : Other;
    known.store(kind, std::memory_order_relaxed);
    return kind;
}

/// Those of the rays that begin within a wall: the first face of walls before them shows its inner side.
unsigned Covering::cutWalls(const RayBundle &rays) const
{
    unsigned within = 0;
    RayBundle back(*m_rays, m_mask);
    rays.forEach([&](int i) { back.add(i, rays.origin(i), -m_ahead); });
    for (back.advanceRoughly(); !back.isEmpty(); back.advanceRoughly())
        back.forEach([&](int i) {
            const RayHit hit = back.hit(i);
            back.drop(i);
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
        depths[i] = Infinite;
        rays.add(i, m_origin + m_right * float(left + i % Side) + m_down * float(top + i / Side), m_ahead);
    }
    quint32 kinds = 0;
    const unsigned cut = m_cuts ? cutWalls(rays) : 0;
    for (int i = 0; i < RayBundle::Size; ++i)
        if (cut >> i & 1) {
            rays.drop(i);
            depths[i] = m_start;
            kinds |= quint32(Wall) << 2 * i;
        }
    for (rays.advanceRoughly(); !rays.isEmpty(); rays.advanceRoughly())
        rays.forEach([&](int i) {
            const RayHit hit = rays.hit(i);
            rays.drop(i);
            if (isUnseenSide(*m_rays, hit, m_ahead) || !counts(hit)) {
                rays.add(i, rays.origin(i), m_ahead, endOfPlane(hit.distance));
                return;
            }
            depths[i] = m_start + hit.distance;
            kinds |= quint32(kindOf(hit)) << 2 * i;
        });
    for (int i = 0; i < RayBundle::Size; ++i)
        std::atomic_ref(m_depths[block * RayBundle::Size + i]).store(depths[i], std::memory_order_relaxed);
    std::atomic_ref(m_kinds[block]).store(kinds, std::memory_order_relaxed);
    std::atomic_ref(m_known[block]).store(true, std::memory_order_release);
}

} // namespace engine
