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

/// Drawn by hand.
bool isWallOrRoof(const ShapeData &shape)
{
    const ShapeKind kind = shape.body->kind;
    return kind == ShapeKind::Wall || kind == ShapeKind::Roof || shape.name.endsWith(u'壁') ||
           shape.name.endsWith(u"屋根");
}
} // namespace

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
    m_ofHouse.clear();
    for (size_t i = 0; which == OfHouses && i < rays.parts.size(); ++i)
        m_ofHouse.push_back(isOfHouse(rays.source, rays.parts[i].part));

    RTCBounds all;
    rtcGetSceneBounds(rays.tree.get(), &all);
    const Box3 box{{all.lower_x, all.lower_y, all.lower_z}, {all.upper_x, all.upper_y, all.upper_z}};
    m_start = float(std::max(from, transformed(toPixels, box).min.z - 10));
    const glm::dmat4 toScene = glm::inverse(toPixels);
    m_origin = toScene * glm::dvec4(0.5, 0.5, m_start, 1);
    m_right = toScene[0];
    m_down = toScene[1];
    m_ahead = toScene[2];
}

bool Covering::counts(const RayHit &hit) const
{
    return m_ofHouse.empty() || m_ofHouse[hit.part] ||
           isWallOrRoof(*m_rays->parts[hit.part].shapes->shapes[hit.shape].data);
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
    for (rays.advanceRoughly(); !rays.isEmpty(); rays.advanceRoughly())
        rays.forEach([&](int i) {
            const RayHit hit = rays.hit(i);
            rays.drop(i);
            if (isUnseenSide(*m_rays, hit, m_ahead) || !counts(hit))
                rays.add(i, rays.origin(i), m_ahead, endOfPlane(hit.distance));
            else
                depths[i] = m_start + hit.distance;
        });
    for (int i = 0; i < RayBundle::Size; ++i)
        std::atomic_ref(m_depths[block * RayBundle::Size + i]).store(depths[i], std::memory_order_relaxed);
    std::atomic_ref(m_known[block]).store(true, std::memory_order_release);
}

} // namespace engine
