/*
 * Asks Embree trees for the nearest surface or for any surface, with one ray or sixteen, and hides
 * how versions 3 and 4 want to be asked. A query is itself the context that Embree passes to the
 * filter, so it carries the flags and the filter along with whatever a derived query adds. Trees
 * come from newRayTree() on the one device, with the scene flag that lets such filters be called;
 * the caller still has to attach geometries and commit the tree before a query.
 */
#include "engine/render/embree.h"

#include <algorithm>
#include <cstring>
#include <functional>

namespace engine
{

#if RTC_VERSION_MAJOR >= 4

namespace
{
constexpr auto WithFilters = RTC_SCENE_FLAG_FILTER_FUNCTION_IN_ARGUMENTS;

template <class Arguments> Arguments argumentsOf(RayQuery &query)
{
    // The fields not named here stay null. The feature mask must be set, as zero would declare
    // that the tree uses no features at all.
    Arguments arguments{};
    arguments.flags = query.flags;
    arguments.feature_mask = RTC_FEATURE_FLAG_ALL;
    arguments.context = &query;
    arguments.filter = query.filter;
    return arguments;
}

/// Calls ask(valid, half) for each half of sixteen rays. AVX2 takes eight at once; of a larger number Embree 4 would
/// trace each ray by itself.
template <class Half, class Whole> void inHalves(const int *valid, Whole &rays, auto &&ask)
{
    // For example, RTCRay16 has twelve fields of 64 bytes, 768 in all, which gives 12 rows. The
    // assertion below fails if the two layouts ever differ.
    constexpr size_t RowOfHalf = 8 * sizeof(float), Rows = sizeof(Whole) / (2 * RowOfHalf); // a row for each field
    static_assert(sizeof(Half) == Rows * RowOfHalf);
    for (const size_t first : {0, 8}) {
        // A half without active rays is skipped, and its rays stay as they were.
        if (std::none_of(valid + first, valid + first + 8, std::identity()))
            continue;
        Half half;
        char *const own = reinterpret_cast<char *>(&half);
        // Points at the half's first lane in the first field. The second half starts 32 bytes into
        // each row of 64.
        char *const all = reinterpret_cast<char *>(&rays) + first * sizeof(float);
        for (size_t row = 0; row < Rows; ++row)
            std::memcpy(own + row * RowOfHalf, all + row * 2 * RowOfHalf, RowOfHalf);
        ask(valid + first, half);
        for (size_t row = 0; row < Rows; ++row)
            std::memcpy(all + row * 2 * RowOfHalf, own + row * RowOfHalf, RowOfHalf);
    }
}
} // namespace

RayQuery::RayQuery(RTCFilterFunctionN accept, Rays rays)
{
    rtcInitRayQueryContext(this);
    // Embree 4 calls a filter from the arguments for every geometry only with this flag; otherwise
    // each geometry would have to allow it.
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
    inHalves<RTCRayHit8>(valid, rays,
                         [&](const int *which, RTCRayHit8 &half) { rtcIntersect8(which, tree, &half, &arguments); });
}

void RayQuery::occlude(RTCScene tree, RTCRay &ray)
{
    auto arguments = argumentsOf<RTCOccludedArguments>(*this);
    rtcOccluded1(tree, &ray, &arguments);
}

void RayQuery::occlude(RTCScene tree, const int *valid, RTCRay16 &rays)
{
    auto arguments = argumentsOf<RTCOccludedArguments>(*this);
    inHalves<RTCRay8>(valid, rays,
                      [&](const int *which, RTCRay8 &half) { rtcOccluded8(which, tree, &half, &arguments); });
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
// Here the sixteen go to Embree undivided.
void RayQuery::intersect(RTCScene tree, const int *valid, RTCRayHit16 &rays)
{
    rtcIntersect16(valid, tree, this, &rays);
}
void RayQuery::occlude(RTCScene tree, RTCRay &ray) { rtcOccluded1(tree, this, &ray); }
void RayQuery::occlude(RTCScene tree, const int *valid, RTCRay16 &rays) { rtcOccluded16(valid, tree, this, &rays); }

#endif

// Made by the first call, once even among threads, and never released. Geometries and trees must
// share it to be used together.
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
    // The robust mode keeps rays from slipping through between neighbouring triangles, at some
    // cost in speed.
    rtcSetSceneFlags(tree, RTCSceneFlags(WithFilters | RTC_SCENE_FLAG_ROBUST));
    // The pointer takes over the reference that rtcNewScene gave, and releases it with the last
    // user.
    return {tree, rtcReleaseScene};
}

} // namespace engine
