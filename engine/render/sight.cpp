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

void keepNearest(std::vector<RayHit> &hits)
{
    const auto shapeOf = [](const RayHit &hit) { return std::pair(hit.part, hit.shape); };
    std::ranges::sort(hits, {}, [](const RayHit &h) { return std::tuple(h.part, h.shape, h.distance, h.triangle); });
    hits.erase(std::ranges::unique(hits, {}, shapeOf).begin(), hits.end());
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
    m_hits[lane] = {};
    m_behind[lane].clear();
    m_lanes |= 1u << lane;
}

void RayBundle::prepare(unsigned lanes)
{
    for (int i = 0; i < Size; ++i) {
        m_valid[i] = lanes >> i & 1 ? -1 : 0;
        m_rays.ray.tfar[i] = m_valid[i] ? m_ends[i] : -Infinite; // some processors go by this alone
        m_rays.hit.geomID[i] = m_rays.hit.instID[0][i] = RTC_INVALID_GEOMETRY_ID;
    }
}

/// Notes all that may lie in the next plane: a nearer surface, found later, can leave some of it behind.
void RayBundle::findPlane(const RTCFilterFunctionNArguments *arguments)
{
    RayBundle &bundle = static_cast<const Query *>(arguments->context)->bundle;
    for (unsigned i = 0; i < arguments->N; ++i) {
        if (!arguments->valid[i])
            continue;
        const RayHit hit = filteredHit(*arguments, i);
        const int lane = int(RTCRayN_id(arguments->ray, arguments->N, i));
        if (!(hit.distance >= bundle.m_rays.ray.tnear[lane] && hit.distance < Farthest)) {
            arguments->valid[i] = 0;
            continue;
        }
        RayHit &first = bundle.m_hits[lane];
        float &end = bundle.m_planeEnds[lane];
        const bool isSame = hit.part == first.part && hit.shape == first.shape;
        if (isSame ? hit.distance < first.distance : endOfPlane(hit.distance) < first.distance)
            first = hit;
        else if (!isSame)
            bundle.m_behind[lane].push_back(hit);
        end = std::min(end, endOfPlane(hit.distance));
        RTCRayN_tfar(arguments->ray, arguments->N, i) = end; // the search goes on to the others in this plane
    }
}

void RayBundle::sortPlane(int lane)
{
    std::vector<RayHit> &plane = m_behind[lane];
    plane.push_back(m_hits[lane]);
    std::erase_if(plane, [&](const RayHit &hit) { return hit.distance > m_planeEnds[lane]; });
    keepNearest(plane);
    std::ranges::sort(plane, [&](const RayHit &one, const RayHit &other) { return liesOver(m_scene, other, one); });
    m_hits[lane] = plane.back();
    plane.pop_back();
}

void RayBundle::advance()
{
    unsigned searching = 0;
    forEach([&](int i) {
        if (!m_behind[i].empty()) {
            m_hits[i] = m_behind[i].back();
            m_behind[i].pop_back();
            return;
        }
        searching |= 1u << i;
        if (m_hits[i].part >= 0)
            m_rays.ray.tnear[i] = std::nextafter(m_planeEnds[i], Infinite);
        m_hits[i] = {};
        m_planeEnds[i] = m_ends[i];
    });
    if (!searching)
        return;
    prepare(searching);
    Query(*this, findPlane).intersect(m_scene.tree.get(), m_valid, m_rays);
    for (; searching; searching &= searching - 1) {
        const int i = std::countr_zero(searching);
        if (m_hits[i].part < 0)
            drop(i);
        else if (!m_behind[i].empty())
            sortPlane(i);
    }
}

void RayBundle::advanceRoughly()
{
    if (isEmpty())
        return;
    prepare(m_lanes);
    Query(*this, nullptr).intersect(m_scene.tree.get(), m_valid, m_rays);
    const RTCHit16 &h = m_rays.hit;
    forEach([&](int i) {
        if (h.geomID[i] == RTC_INVALID_GEOMETRY_ID)
            drop(i);
        m_hits[i] = {int(h.instID[0][i]),
                     int(h.geomID[i]),
                     int(h.primID[i]),
                     h.u[i],
                     h.v[i],
                     m_rays.ray.tfar[i],
                     {h.Ng_x[i], h.Ng_y[i], h.Ng_z[i]}};
    });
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
    prepare(m_lanes);
    Query query(*this, stops ? askObstacle : nullptr);
    query.stops = &stops;
    query.occlude(m_scene.tree.get(), m_valid, m_rays.ray);
    forEach([&](int i) {
        if (m_rays.ray.tfar[i] < 0)
            drop(i);
    });
}

} // namespace engine
