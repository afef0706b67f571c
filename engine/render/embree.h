#pragma once
// Embree in its versions 3 and 4. How they differ is known only here and in embree.cpp.

#if __has_include(<embree4/rtcore.h>)
#include <embree4/rtcore.h>
#else
#include <embree3/rtcore.h>
#endif

#include <memory>

namespace engine
{

/// What geometries and trees are made on.
RTCDevice rayDevice();
/// A tree for queries with filters.
std::shared_ptr<RTCSceneTy> newRayTree();

#if RTC_VERSION_MAJOR >= 4
struct RayContext : RTCRayQueryContext {
    RTCRayQueryFlags flags;
    RTCFilterFunctionN filter;
};
#else
using RayContext = RTCIntersectContext;
#endif

/// A question to a tree. It may refuse each surface that a ray meets: `accept` finds this query, and what a
/// derived one holds, as `*arguments->context`.
struct RayQuery : RayContext {
    enum Rays { Scattered, SideBySide };
    explicit RayQuery(RTCFilterFunctionN accept = nullptr, Rays rays = Scattered);

    /// Takes the ray to the nearest surface. Without one, its `hit.geomID` is invalid.
    void intersect(RTCScene tree, RTCRayHit &ray);
    void intersect(RTCScene tree, const int *valid, RTCRayHit16 &rays);
    /// Makes `tfar` negative when there is any surface.
    void occlude(RTCScene tree, RTCRay &ray);
    void occlude(RTCScene tree, const int *valid, RTCRay16 &rays);
};

} // namespace engine
