#pragma once
// How deep the first surface lies behind each pixel of a parallel picture. Lines meet few of the pixels, so the rays
// are sent only when someone asks, for four by four pixels at a time.

#include "engine/render/sight.h"

#include <QSize>

namespace engine
{

class Covering
{
public:
    enum Surfaces { All, OfHouses };
    /// Forgets all that was found. `toPixels` leads to x, y and the depth in mm. Only surfaces of the mask count, and
    /// of them only what lies deeper than `from`.
    void begin(const RayScene &rays, const glm::dmat4 &toPixels, QSize size, quint32 mask, double from,
               Surfaces which = All);

    /// Infinite where there is no surface. For any number of threads at once, while the scene lives.
    float at(int x, int y) const
    {
        const size_t block = size_t(y / Side) * m_across + x / Side;
        if (!std::atomic_ref(m_known[block]).load(std::memory_order_acquire))
            find(block);
        return std::atomic_ref(m_depths[block * RayBundle::Size + y % Side * Side + x % Side])
            .load(std::memory_order_relaxed);
    }

private:
    static constexpr int Side = 4;
    void find(size_t block) const;
    bool counts(const RayHit &hit) const;

    const RayScene *m_rays = nullptr;
    quint32 m_mask = 0;
    std::vector<bool> m_ofHouse;                  // by place in RayScene::parts; empty: all surfaces count
    glm::vec3 m_origin, m_right, m_down, m_ahead; // of the ray through the first pixel, and the steps from it
    float m_start = 0;                            // depth at which the rays begin
    size_t m_across = 0;
    mutable std::vector<uchar> m_known;
    std::unique_ptr<float[]> m_depths; // block after block; most of this memory is never touched
};

} // namespace engine
