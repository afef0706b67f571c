#include "engine/render/sight.h"

namespace engine
{

RayHit filteredHit(const RTCFilterFunctionNArguments &arguments, unsigned i)
{
    RTCHitN *hit = arguments.hit;
    const unsigned n = arguments.N;
    return {int(RTCHitN_instID(hit, n, i, 0)),
            int(RTCHitN_geomID(hit, n, i)),
            int(RTCHitN_primID(hit, n, i)),
            RTCHitN_u(hit, n, i),
            RTCHitN_v(hit, n, i),
            RTCRayN_tfar(arguments.ray, n, i),
            {RTCHitN_Ng_x(hit, n, i), RTCHitN_Ng_y(hit, n, i), RTCHitN_Ng_z(hit, n, i)}};
}

bool liesOver(const RayScene &scene, const RayHit &one, const RayHit &other)
{
    const auto rank = [&](const RayHit &hit) {
        const RayPart &part = scene.parts[hit.part];
        const RayShape &shape = part.shapes->shapes[hit.shape];
        const double size = glm::length(glm::dmat3(part.toScene) * (shape.box.max - shape.box.min));
        const bool isFoot = hit.triangle >= 0 && isFootOfWall(*shape.data, (*shape.faces)[hit.triangle]);
        return std::tuple(!isFoot, -std::round(size), hit.part, hit.shape);
    };
    return rank(one) > rank(other);
}

bool isFromBehind(const RayScene &scene, const RayHit &hit, const glm::vec3 &direction)
{
    const RayPart &part = scene.parts[hit.part];
    return (glm::dot(part.normalsToScene * hit.normal, direction) > 0) != part.shapes->shapes[hit.shape].mirrored;
}

bool isUnseenSide(const RayScene &scene, const RayHit &hit, const glm::vec3 &direction)
{
    return scene.parts[hit.part].shapes->shapes[hit.shape].mesh->hideBackFaces && isFromBehind(scene, hit, direction);
}

glm::vec2 texturePlace(const DrawMesh &mesh, const RayHit &hit)
{
    const auto at = [&](int corner) {
        const float *place = mesh.vertices[mesh.triangles[size_t(hit.triangle) * 3 + corner]].texture;
        return glm::vec2(place[0], place[1]);
    };
    return at(0) * (1 - hit.u - hit.v) + at(1) * hit.u + at(2) * hit.v;
}

RayBundle::RayBundle(const RayScene &scene, quint32 mask) : m_scene(scene)
{
    for (int i = 0; i < Size; ++i) {
        m_rays.ray.mask[i] = mask;
        m_rays.ray.id[i] = unsigned(i);
    }
}

void RayBundle::add(int lane, const glm::vec3 &from, const glm::vec3 &direction, float start, float end)
{
    if (!(glm::dot(glm::abs(from) + glm::abs(direction), glm::vec3(1)) < Farthest))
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
    m_found[lane] = {-1, -1, -1, -Infinite};
    m_lanes |= 1u << lane;
}

void RayBundle::prepare()
{
    for (int i = 0; i < Size; ++i) {
        m_valid[i] = m_lanes >> i & 1 ? -1 : 0;
        m_rays.ray.tfar[i] = m_valid[i] ? m_ends[i] : -Infinite; // some processors go by this alone
        m_rays.hit.geomID[i] = m_rays.hit.instID[0][i] = RTC_INVALID_GEOMETRY_ID;
    }
}

void RayBundle::dropMissed()
{
    forEach([&](int i) {
        if (m_rays.hit.geomID[i] == RTC_INVALID_GEOMETRY_ID)
            drop(i);
    });
}

/// Whether a surface comes after the one that the ray has passed and before the nearest one found so far.
bool RayBundle::isNext(int lane, const Mark &mark) const
{
    const auto over = [&](const Mark &one, const Mark &other) {
        return liesOver(m_scene, {.part = one.part, .shape = one.shape, .triangle = one.triangle},
                        {.part = other.part, .shape = other.shape, .triangle = other.triangle});
    };
    const auto isSame = [&](const Mark &other) { return mark.part == other.part && mark.shape == other.shape; };
    const Mark &passed = m_passed[lane], &found = m_found[lane];
    const float tolerance = samePlace(mark.distance);
    if (mark.distance < passed.distance + tolerance && (isSame(passed) || over(mark, passed)))
        return false;
    if (mark.distance < found.distance - tolerance)
        return true;
    return isSame(found) ? mark.distance < found.distance : over(mark, found);
}

void RayBundle::keepOrder(const RTCFilterFunctionNArguments *arguments)
{
    RayBundle &bundle = static_cast<const Query *>(arguments->context)->bundle;
    const unsigned n = arguments->N;
    for (unsigned i = 0; i < n; ++i) {
        if (!arguments->valid[i])
            continue;
        const int lane = int(RTCRayN_id(arguments->ray, n, i));
        float &end = RTCRayN_tfar(arguments->ray, n, i);
        const Mark mark{int(RTCHitN_instID(arguments->hit, n, i, 0)), int(RTCHitN_geomID(arguments->hit, n, i)),
                        int(RTCHitN_primID(arguments->hit, n, i)), end};
        if (mark.distance < Farthest && bundle.isNext(lane, mark)) {
            bundle.m_found[lane] = mark;
            end += samePlace(end); // the search goes on to the others in this plane
        } else {
            arguments->valid[i] = 0;
        }
    }
}

void RayBundle::advance()
{
    if (isEmpty())
        return;
    forEach([&](int i) {
        m_passed[i] = std::exchange(m_found[i], {-1, -1, -1, Infinite});
        if (m_passed[i].part >= 0)
            m_rays.ray.tnear[i] = std::max(m_rays.ray.tnear[i], m_passed[i].distance - samePlace(m_passed[i].distance));
    });
    prepare();
    Query(*this, keepOrder).intersect(m_scene.tree.get(), m_valid, m_rays);
    dropMissed();
}

void RayBundle::advanceRoughly()
{
    if (isEmpty())
        return;
    prepare();
    Query(*this, nullptr).intersect(m_scene.tree.get(), m_valid, m_rays);
    dropMissed();
    forEach([&](int i) { m_found[i].distance = m_rays.ray.tfar[i]; });
}

void RayBundle::askObstacle(const RTCFilterFunctionNArguments *arguments)
{
    const Obstacle &stops = *static_cast<const Query *>(arguments->context)->stops;
    for (unsigned i = 0; i < arguments->N; ++i)
        if (arguments->valid[i] && !stops(int(RTCRayN_id(arguments->ray, arguments->N, i)), filteredHit(*arguments, i)))
            arguments->valid[i] = 0;
}

void RayBundle::dropStopped(const Obstacle &stops)
{
    if (isEmpty())
        return;
    prepare();
    Query query(*this, stops ? askObstacle : nullptr);
    query.stops = &stops;
    query.occlude(m_scene.tree.get(), m_valid, m_rays.ray);
    forEach([&](int i) {
        if (m_rays.ray.tfar[i] < 0)
            drop(i);
    });
}

} // namespace engine
