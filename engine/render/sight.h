#pragma once
// Rays through a RayScene, sixteen at a time, and the surfaces that they meet one after the other.
//
// Houses are full of faces that lie in one plane: a rug on the floor, walls that overlap. Rounding would mix them
// like noise, so such faces count as equally far and the smaller shape lies on top, but the foot of a wall below all.
// Where rooms stand wall in wall, each sees its own, whichever wall is smaller.
//
// A plane begins with the nearest surface that no former plane holds, and ends `samePlace` behind it. So every surface
// belongs to one plane, and whoever asks for the next surface gets further, however the distances are rounded.

#include "engine/render/rayscene.h"

#include <bit>

namespace engine
{

constexpr float Infinite = std::numeric_limits<float>::infinity();

/// Where a ray met something.
struct RayHit {
    int part = -1; // place in RayScene::parts
    int shape = -1, triangle = -1;
    float u = 0, v = 0;
    float distance = Infinite; // in lengths of the ray's direction
    glm::vec3 normal{0, 0, 0}; // of the triangle in its model, twice as long as its area
};

/// Hit number `i` of those that Embree hands to a filter.
RayHit filteredHit(const RTCFilterFunctionNArguments &arguments, unsigned i);
/// Whether the ray runs within the triangle's plane. It meets the faces beside that; here Embree gives any distance.
bool runsAlong(const RTCFilterFunctionNArguments &arguments, unsigned i);
/// For a query that wants no such hit.
void refuseAlong(const RTCFilterFunctionNArguments *arguments);
/// Distances that differ by less are the same.
inline float samePlace(float distance) { return 0.02f + 1e-5f * distance; }
inline float endOfPlane(float nearest) { return nearest + samePlace(nearest); }
/// Leaves the nearest hit of each shape.
void keepNearest(std::vector<RayHit> &hits);
/// Of hits at the same place, one for each shape: first the one that is seen.
void sortPlane(const RayScene &scene, std::span<RayHit> hits);
/// Whether the ray comes from within the shape.
bool isFromBehind(const RayScene &scene, const RayHit &hit, const glm::vec3 &direction);
/// The same of a face that is not drawn from there.
bool isUnseenSide(const RayScene &scene, const RayHit &hit, const glm::vec3 &direction);
/// The place in the texture's picture: 0, 0 lower left, 1, 1 upper right, repeated.
glm::vec2 texturePlace(const DrawMesh &mesh, const RayHit &hit);

class RayBundle
{
public:
    static constexpr int Size = 16;

    RayBundle(const RayScene &scene, quint32 mask);

    void add(int lane, const glm::vec3 &from, const glm::vec3 &direction, float start = 0, float end = Infinite);
    void drop(int lane) { m_lanes &= ~(1u << lane); }
    bool isEmpty() const { return m_lanes == 0; }
    glm::vec3 origin(int i) const { return {m_rays.ray.org_x[i], m_rays.ray.org_y[i], m_rays.ray.org_z[i]}; }
    glm::vec3 direction(int i) const { return {m_rays.ray.dir_x[i], m_rays.ray.dir_y[i], m_rays.ray.dir_z[i]}; }
    /// Calls `work` with the lane of each ray that is on its way.
    template <class F> void forEach(F &&work) const
    {
        for (unsigned left = m_lanes; left; left &= left - 1)
            work(std::countr_zero(left));
    }

    /// Takes every ray to its next surface; those that meet none are dropped.
    void advance();
    /// Quicker, where only the first surface counts and it does not matter which of several in one plane.
    void advanceRoughly();
    RayHit hit(int i) const
    {
        const RTCHit16 &h = m_rays.hit;
        return {int(h.instID[0][i]),
                int(h.geomID[i]),
                int(h.primID[i]),
                h.u[i],
                h.v[i],
                m_found[i].distance,
                {h.Ng_x[i], h.Ng_y[i], h.Ng_z[i]}};
    }

    /// Drops the rays that something stops. With a test, only the surfaces do for which it says so.
    using Obstacle = std::function<bool(int lane, const RayHit &hit)>;
    void dropStopped(const Obstacle &stops);

private:
    struct Query : RayQuery {
        Query(RayBundle &rays, RTCFilterFunctionN accept) : RayQuery(accept, SideBySide), bundle(rays) {}
        RayBundle &bundle;
        const Obstacle *stops = nullptr;
    };
    static void findPlane(const RTCFilterFunctionNArguments *arguments);
    static void askObstacle(const RTCFilterFunctionNArguments *arguments);
    void prepare(unsigned lanes);
    void sortPlane(int lane);
    void takeFromPlane(int lane);

    RTCRayHit16 m_rays{};
    alignas(64) int m_valid[Size];
    const RayScene &m_scene;
    unsigned m_lanes = 0;
    float m_ends[Size], m_planeEnds[Size];
    struct Mark {
        int part, shape;
        float distance;
    } m_found[Size];                             // where the rays are, once they have met something
    using Plane = std::vector<RayHit>;           // the next one last
    std::unique_ptr<Plane[]> m_behind = nullptr; // what else lies in the planes; null: nothing
};

inline void RayBundle::add(int lane, const glm::vec3 &from, const glm::vec3 &direction, float start, float end)
{
    // The sum is not a number when one of them isn't.
    if (!(std::abs(from.x) + std::abs(from.y) + std::abs(from.z) + std::abs(direction.x) + std::abs(direction.y) +
              std::abs(direction.z) <
          Farthest))
        return;
    RTCRay16 &ray = m_rays.ray;
    ray.org_x[lane] = from.x;
    ray.org_y[lane] = from.y;
    ray.org_z[lane] = from.z;
    ray.dir_x[lane] = direction.x;
    ray.dir_y[lane] = direction.y;
    ray.dir_z[lane] = direction.z;
    ray.tnear[lane] = start;
    m_ends[lane] = end;
    m_found[lane].part = -1;
    if (m_behind)
        m_behind[lane].clear();
    m_lanes |= 1u << lane;
}

} // namespace engine
