#pragma once
// How deep the first surface lies behind each pixel of a parallel picture. Lines meet few of the pixels, so the rays
// are sent only when someone asks, for four by four pixels at a time.

#include "engine/render/sight.h"

#include <QSize>

namespace engine
{

/// Drawn by hand, or of a house that tells by its names. The foundation is one, too.
inline bool isWall(const ShapeData &shape)
{
    return shape.body->kind == ShapeKind::Wall || shape.name.endsWith(u'壁') || shape.name == u"基礎";
}

/// Some of its shapes are leaves. What fills its crown up counts like them.
bool isPlant(const RayPart &part);

class Covering
{
public:
    enum Surfaces {
        All,
        CutWalls, // a plan looks into every wall at eye height, or its lintels would cover doors and windows
        OfHouses
    };
    /// Forgets all that was found. `toPixels` leads to x, y and the depth in mm. Only surfaces of the mask count, and
    /// of them only what lies deeper than `from`. Walls that reach through `from` are cut there, and cover from there.
    void begin(const RayScene &rays, const glm::dmat4 &toPixels, QSize size, quint32 mask, double from,
               Surfaces which = All);

    /// Infinite where there is no surface. For any number of threads at once, while the scene lives.
    float at(int x, int y) const
    {
        return std::atomic_ref(m_depths[foundBlock(x, y) * RayBundle::Size + y % Side * Side + x % Side])
            .load(std::memory_order_relaxed);
    }
    /// What that surface is.
    enum Kind {
        Other = 1,
        Wall,
        Plant,
        CutWall,     // its inside
        WallBelowCut // as below a window
    };
    Kind kindAt(int x, int y) const
    {
        const quint64 kinds = std::atomic_ref(m_kinds[foundBlock(x, y)]).load(std::memory_order_relaxed);
        return Kind(kinds >> 4 * (y % Side * Side + x % Side) & 15);
    }

private:
    static constexpr int Side = 4;
    size_t foundBlock(int x, int y) const
    {
        const size_t block = size_t(y / Side) * m_across + x / Side;
        if (!std::atomic_ref(m_known[block]).load(std::memory_order_acquire))
            find(block);
        return block;
    }
    void find(size_t block) const;
    unsigned withinWalls(const RayBundle &rays, unsigned lanes, const float *depths) const;
    float cutOf(const RayHit &hit, Kind kind) const;
    const RayShape &shapeOf(const RayHit &hit) const { return m_rays->parts[hit.part].shapes->shapes[hit.shape]; }
    bool counts(const RayHit &hit) const;
    Kind kindOf(const RayHit &hit) const;

    const RayScene *m_rays = nullptr;
    glm::dmat4 m_toPixels;
    quint32 m_mask = 0;
    Surfaces m_which = All;
    std::vector<bool> m_ofHouse;                  // by place in RayScene::parts; empty: all surfaces count
    glm::vec3 m_origin, m_right, m_down, m_ahead; // of the ray through the first pixel, and the steps from it
    float m_start = 0;                            // depth at which the rays begin
    bool m_cuts = false;                          // something lies before that
    size_t m_across = 0;
    mutable std::vector<uchar> m_known;
    mutable std::vector<uchar> m_plants;  // by place in RayScene::parts, found on demand: a `Kind`, 0 not yet known
    mutable std::vector<quint64> m_kinds; // four bits for each pixel of a block
    std::unique_ptr<float[]> m_depths;    // block after block; most of this memory is never touched
};

} // namespace engine
