#include "engine/render/embree.h"

namespace engine
{

#if RTC_VERSION_MAJOR >= 4

namespace
{
constexpr auto WithFilters = RTC_SCENE_FLAG_FILTER_FUNCTION_IN_ARGUMENTS;

template <class Arguments> Arguments argumentsOf(RayQuery &query)
{
    Arguments arguments{};
    arguments.flags = query.flags;
    arguments.feature_mask = RTC_FEATURE_FLAG_ALL;
    arguments.context = &query;
    arguments.filter = query.filter;
    return arguments;
}
} // namespace

RayQuery::RayQuery(RTCFilterFunctionN accept, Rays rays)
{
    rtcInitRayQueryContext(this);
    flags = RTCRayQueryFlags((rays == SideBySide ? RTC_RAY_QUERY_FLAG_COHERENT : RTC_RAY_QUERY_FLAG_INCOHERENT) |
                             (accept ? RTC_RAY_QUERY_FLAG_INVOKE_ARGUMENT_FILTER : 0));
    filter = accept;
}

void RayQuery::intersect(RTCScene tree, RTCRayHit &ray)
{
    auto arguments = argumentsOf<RTCIntersectArguments>(*this);
    rtcIntersect1(tree, &ray, &arguments);
}

void RayQuery::intersect(RTCScene tree, const int *valid, RTCRayHit16 &rays)
{
    auto arguments = argumentsOf<RTCIntersectArguments>(*this);
    rtcIntersect16(valid, tree, &rays, &arguments);
}

void RayQuery::occlude(RTCScene tree, RTCRay &ray)
{
    auto arguments = argumentsOf<RTCOccludedArguments>(*this);
    rtcOccluded1(tree, &ray, &arguments);
}

void RayQuery::occlude(RTCScene tree, const int *valid, RTCRay16 &rays)
{
    auto arguments = argumentsOf<RTCOccludedArguments>(*this);
    rtcOccluded16(valid, tree, &rays, &arguments);
}

#else

namespace
{
constexpr auto WithFilters = RTC_SCENE_FLAG_CONTEXT_FILTER_FUNCTION;
}

RayQuery::RayQuery(RTCFilterFunctionN accept, Rays rays)
{
    rtcInitIntersectContext(this);
    flags = rays == SideBySide ? RTC_INTERSECT_CONTEXT_FLAG_COHERENT : RTC_INTERSECT_CONTEXT_FLAG_INCOHERENT;
    filter = accept;
}

void RayQuery::intersect(RTCScene tree, RTCRayHit &ray) { rtcIntersect1(tree, this, &ray); }
void RayQuery::intersect(RTCScene tree, const int *valid, RTCRayHit16 &rays)
{
    rtcIntersect16(valid, tree, this, &rays);
}
void RayQuery::occlude(RTCScene tree, RTCRay &ray) { rtcOccluded1(tree, this, &ray); }
void RayQuery::occlude(RTCScene tree, const int *valid, RTCRay16 &rays) { rtcOccluded16(valid, tree, this, &rays); }

#endif

RTCDevice rayDevice()
{
    // Debian 12's compiler has miscompiled Embree's AVX-512 code: it reads a mask of 16 bits as 64, and may
    // hang.
    static const RTCDevice device = rtcNewDevice("max_isa=avx2");
    return device;
}

std::shared_ptr<RTCSceneTy> newRayTree()
{
    const RTCScene tree = rtcNewScene(rayDevice());
    rtcSetSceneFlags(tree, RTCSceneFlags(WithFilters | RTC_SCENE_FLAG_ROBUST));
    return {tree, rtcReleaseScene};
}

} // namespace engine
