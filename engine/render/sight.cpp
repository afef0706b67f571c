/*
 * Follows up to sixteen rays through a scene and orders the surfaces that share a plane. advance()
 * first hands out what is left of a ray's present plane; rays with nothing left search the tree
 * together. During that search findPlane() accepts one surface and notes its neighbours, which
 * sortPlane() then puts in order for takeFromPlane(). The marks and plane ends of the lanes carry
 * the progress from one call to the next, and prepare() has to come before each query.
 */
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

bool runsAlong(const RTCFilterFunctionNArguments &arguments, unsigned i)
{
    constexpr float Flattest = 1e-5f; // a camera over a floor sees it so beyond 100 km
    RTCRayN *const ray = arguments.ray;
    const unsigned n = arguments.N;
    const glm::vec3 direction(RTCRayN_dir_x(ray, n, i), RTCRayN_dir_y(ray, n, i), RTCRayN_dir_z(ray, n, i));
    const glm::vec3 normal = filteredHit(arguments, i).normal;
    // Negated so that doubtful cases count as along: a triangle without area has a normal of
    // length 0, and 0 > 0 fails, as does a comparison with something that is not a number.
    return !(std::abs(glm::dot(normal, direction)) > Flattest * glm::length(normal) * glm::length(direction));
}

void refuseAlong(const RTCFilterFunctionNArguments *arguments)
{
    for (unsigned i = 0; i < arguments->N; ++i)
        if (arguments->valid[i] && runsAlong(*arguments, i))
            arguments->valid[i] = 0;
}

static bool looksIntoItsRoom(const RayScene &scene, const RayHit &hit)
{
    const RayModel &room = *scene.parts[hit.part].shapes;
    const RayShape &wall = room.shapes[hit.shape];
    // Mirroring turns the normals round, so they are turned back before the test.
    return looksIntoItsRoom(*room.box, wall.box, wall.mirrored ? -hit.normal : hit.normal);
}

static bool liesOver(const RayScene &scene, const RayHit &one, const RayHit &other)
{
    // Compared from left to right: no foot of a wall before a foot, then the smaller diagonal,
    // then the higher numbers. Diagonals of 283.4 and 721.1 give -283 and -721, so the first lies
    // on top. 283.2 and 283.4 round alike, and the part number decides, so that rounding errors
    // cannot make the order flicker.
    const auto rank = [&](const RayHit &hit) {
        const RayPart &part = scene.parts[hit.part];
        const RayShape &shape = part.shapes->shapes[hit.shape];
        const double size = glm::length(glm::dmat3(part.toScene) * (shape.box.max - shape.box.min));
        const bool isFoot = hit.triangle >= 0 && isFootOfWall(*shape.data, (*shape.faces)[hit.triangle]);
        return std::tuple(!isFoot, -std::round(size), hit.part, hit.shape);
    };
    return rank(one) > rank(other);
}

void sortPlane(const RayScene &scene, std::span<RayHit> hits)
{
    std::ranges::sort(hits, [&](const RayHit &one, const RayHit &other) { return liesOver(scene, one, other); });
    const auto isWall = [&](const RayHit &hit) {
        return scene.parts[hit.part].shapes->shapes[hit.shape].data->body->kind == ShapeKind::Wall;
    };
    // They change places among themselves: what lies on or below both stays there.
    const auto wall = std::ranges::find_if(hits, isWall);
    // If the topmost wall faces its own room, the order stands. Otherwise rug, foreign wall, own
    // wall becomes rug, own wall, foreign wall.
    if (wall == hits.end() || looksIntoItsRoom(scene, *wall))
        return;
    const auto own = std::find_if(wall + 1, hits.end(),
                                  [&](const RayHit &hit) { return isWall(hit) && looksIntoItsRoom(scene, hit); });
    if (own != hits.end())
        std::swap(*wall, *own);
}

void keepNearest(std::vector<RayHit> &hits)
{
    const auto shapeOf = [](const RayHit &hit) { return std::pair(hit.part, hit.shape); };
    // The nearest hit of a shape comes first in its run, and that is the one `unique` leaves. The
    // triangle number settles equal distances, so the result does not depend on the order in which
    // hits were found.
    std::ranges::sort(hits, {}, [](const RayHit &h) { return std::tuple(h.part, h.shape, h.distance, h.triangle); });
    hits.erase(std::ranges::unique(hits, {}, shapeOf).begin(), hits.end());
}

bool isFromBehind(const RayScene &scene, const RayHit &hit, const glm::vec3 &direction)
{
    const RayPart &part = scene.parts[hit.part];
    // A ray that goes the same way as the outward normal is leaving the shape. For a mirrored
    // shape the sign means the opposite.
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
    // The three weights add up to 1: with u and v both 0.25, corner 0 counts half and the others a
    // quarter each.
    return at(0) * (1 - hit.u - hit.v) + at(1) * hit.u + at(2) * hit.v;
}

RayBundle::RayBundle(const RayScene &scene, quint32 mask) : m_scene(scene)
{
    for (int i = 0; i < Size; ++i) {
        m_rays.ray.mask[i] = mask;
        // The filters read the lane from this number, because their own index need not be the
        // lane.
        m_rays.ray.id[i] = unsigned(i);
    }
}

void RayBundle::prepare(unsigned lanes)
{
    for (int i = 0; i < Size; i += 4) { // four lanes at a time
        // One bit for each of the four lanes. With `lanes` 5, the first round gives -1, 0, -1, 0,
        // which marks lanes 0 and 2 as asked.
        const __m128i bits = _mm_set_epi32(8 << i, 4 << i, 2 << i, 1 << i);
        const __m128i valid = _mm_cmpeq_epi32(_mm_and_si128(_mm_set1_epi32(int(lanes)), bits), bits);
        const __m128 asked = _mm_castsi128_ps(valid);
        _mm_store_si128(reinterpret_cast<__m128i *>(m_valid + i), valid);
        // Some processors go by the end alone.
        _mm_store_ps(m_rays.ray.tfar + i, _mm_or_ps(_mm_and_ps(asked, _mm_loadu_ps(m_ends + i)),
                                                    _mm_andnot_ps(asked, _mm_set1_ps(-Infinite))));
        // Or-ing with all ones makes the ids of asked lanes invalid, while the others keep the hit
        // at which they stand. Their `tfar` is overwritten above, though, which is why hit() takes
        // the distance from m_found.
        for (unsigned *const id : {m_rays.hit.geomID + i, m_rays.hit.instID[0] + i}) {
            static_assert(RTC_INVALID_GEOMETRY_ID == ~0u);
            auto *const ids = reinterpret_cast<__m128i *>(id);
            _mm_store_si128(ids, _mm_or_si128(_mm_load_si128(ids), valid));
        }
    }
}

/// Accepts one surface of the next plane and notes the others there. One that is nearer, found later, can leave some of
/// them behind.
void RayBundle::findPlane(const RTCFilterFunctionNArguments *arguments)
{
    RayBundle &bundle = static_cast<const Query *>(arguments->context)->bundle;
    const unsigned n = arguments->N;
    for (unsigned i = 0; i < n; ++i) {
        if (!arguments->valid[i])
            continue;
        const int lane = int(RTCRayN_id(arguments->ray, n, i));
        float &end = RTCRayN_tfar(arguments->ray, n, i);
        const float distance = end;
        // Written as a negation so that a distance that is not a number is refused too.
        if (!(distance >= bundle.m_rays.ray.tnear[lane] && distance < Farthest) || runsAlong(*arguments, i)) {
            arguments->valid[i] = 0;
            continue;
        }
        Mark &first = bundle.m_found[lane];
        float &planeEnd = bundle.m_planeEnds[lane];
        const int part = int(RTCHitN_instID(arguments->hit, n, i, 0)),
                  shape = int(RTCHitN_geomID(arguments->hit, n, i));
        const bool isSame = part == first.part && shape == first.shape;
        planeEnd = std::min(planeEnd, endOfPlane(distance));
        // A different shape takes over only if its plane ends before the present mark. With the
        // mark at 100, a hit at 99 ends its plane at about 99.021 and becomes the mark; one at
        // 99.99 ends at about 100.011 and is merely noted.
        if (isSame ? distance < first.distance : endOfPlane(distance) < first.distance) {
            first = {part, shape, distance};
            end = planeEnd; // the search goes on to the others in this plane
            continue;
        }
        arguments->valid[i] = 0;
        if (isSame)
            continue;
        if (!bundle.m_behind)
            bundle.m_behind = std::make_unique<Plane[]>(Size);
        // `tfar` still holds the distance of this hit, since it is changed only where a hit is
        // accepted.
        bundle.m_behind[lane].push_back(filteredHit(*arguments, i));
    }
}

void RayBundle::sortPlane(int lane)
{
    Plane &plane = m_behind[lane];
    plane.push_back(hit(lane));
    // The plane may have become shorter after a hit was noted, so those now beyond its end go. A
    // later search finds them again.
    std::erase_if(plane, [&](const RayHit &hit) { return hit.distance > m_planeEnds[lane]; });
    keepNearest(plane);
    engine::sortPlane(m_scene, plane);
    // The topmost surface goes to the back, where takeFromPlane() removes it.
    std::ranges::reverse(plane);
}

// Needs a plane that is not empty. It writes the surface where a search would have left it, so
// that hit() reads both alike.
void RayBundle::takeFromPlane(int i)
{
    const RayHit next = m_behind[i].back();
    m_behind[i].pop_back();
    m_found[i] = {next.part, next.shape, next.distance};
    RTCHit16 &hit = m_rays.hit;
    hit.instID[0][i] = unsigned(next.part);
    hit.geomID[i] = unsigned(next.shape);
    hit.primID[i] = unsigned(next.triangle);
    hit.u[i] = next.u;
    hit.v[i] = next.v;
    hit.Ng_x[i] = next.normal.x;
    hit.Ng_y[i] = next.normal.y;
    hit.Ng_z[i] = next.normal.z;
}

void RayBundle::advance()
{
    const auto isInPlane = [&](int i) { return m_behind && !m_behind[i].empty(); };
    unsigned searching = 0;
    forEach([&](int i) {
        if (isInPlane(i))
            return takeFromPlane(i);
        searching |= 1u << i;
        // The end itself still belongs to the old plane, so the search resumes at the next larger
        // number: nothing is met twice or skipped. A ray just added has no mark and keeps its
        // start.
        if (m_found[i].part >= 0)
            m_rays.ray.tnear[i] = std::nextafter(m_planeEnds[i], Infinite);
        m_found[i] = {-1, -1, Infinite};
        m_planeEnds[i] = m_ends[i];
    });
    if (!searching)
        return;
    prepare(searching);
    Query(*this, findPlane).intersect(m_scene.tree.get(), m_valid, m_rays);
    // Clears the lowest bit each round. Lanes served from their plane are not among these.
    for (; searching; searching &= searching - 1) {
        const int i = std::countr_zero(searching);
        if (m_found[i].part < 0) {
            drop(i);
        } else if (isInPlane(i)) {
            sortPlane(i);
            takeFromPlane(i);
        }
    }
}

void RayBundle::advanceRoughly()
{
    if (isEmpty())
        return;
    prepare(m_lanes);
    Query(*this, nullptr).intersect(m_scene.tree.get(), m_valid, m_rays);
    forEach([&](int i) {
        // The part is not noted, so an advance() on a fresh ray after this would search from its
        // start again.
        m_found[i].distance = m_rays.ray.tfar[i];
        if (m_rays.hit.geomID[i] == RTC_INVALID_GEOMETRY_ID)
            drop(i);
    });
}

void RayBundle::askObstacle(const RTCFilterFunctionNArguments *arguments)
{
    const Obstacle &stops = *static_cast<const Query *>(arguments->context)->stops;
    // A refused surface does not end the search; the ray goes on to the next one.
    for (unsigned i = 0; i < arguments->N; ++i)
        if (arguments->valid[i] && !stops(int(RTCRayN_id(arguments->ray, arguments->N, i)), filteredHit(*arguments, i)))
            arguments->valid[i] = 0;
}

// prepare() makes the hit ids of the asked lanes invalid, so whoever needs hit() has to read it
// before this call.
void RayBundle::dropStopped(const Obstacle &stops)
{
    if (isEmpty())
        return;
    prepare(m_lanes);
    Query query(*this, stops ? askObstacle : nullptr);
    query.stops = &stops;
    query.occlude(m_scene.tree.get(), m_valid, m_rays.ray);
    forEach([&](int i) {
        // Embree sets the end of a stopped ray to minus infinity.
        if (m_rays.ray.tfar[i] < 0)
            drop(i);
    });
}

} // namespace engine
