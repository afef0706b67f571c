/*
 * Answers what a ray meets in a scene, how much light gets through, and how the surface there
 * looks. The constructor puts the meshes into one Embree tree and prepares a look for each
 * material; after that the methods only read. The queries give a Hit or a share of light, and
 * surface() makes point, normal and material from a Hit. For light, Embree calls back for surfaces
 * on the way, and cover() decides how much each keeps back.
 */
#include "qmrender/tracer/stage.h"

#include "engine/render/parallel.h"
#include "qmrender/tracer/sampler.h"

using namespace engine;

namespace qmrender
{

namespace
{
constexpr float Clear = 0.25f; // as in the panes, what keeps back less of the light casts no shadow
enum MappingFlag { Lit = 1, BlackIsTransparent = 2, Sticker = 4 };

glm::vec3 vectorOf(const float *v) { return {v[0], v[1], v[2]}; }
float largest(const glm::vec3 &v) { return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}); }

/// Embree ends the program on a ray that is not a number, so such a ray becomes one that meets nothing.
RTCRay rayOf(const glm::vec3 &o, const glm::vec3 &d, float near, float far)
{
    // The test is negated so that a NaN, for which every comparison is false, lands here too. The
    // replacement starts at 1 and ends at 0, an empty stretch.
    if (!(glm::dot(o, o) + glm::dot(d, d) + near < 1e30f && far >= near))
        return {0, 0, 0, 1, 0, 0, 1, 0, 0, ~0u, 0, 0};
    return {o.x, o.y, o.z, std::max(near, 0.0f), d.x, d.y, d.z, 0, far, ~0u, 0, 0};
}

/// Asks `stops(hit)` for every surface on the way.
template <class F> struct Query : RayQuery {
    explicit Query(const F &decide) : RayQuery(accept), stops(decide) {}
    // Embree calls this for a candidate, whose distance then stands in the ray's tfar. Clearing
    // valid[0] rejects it and the search goes on. Only entry 0 is read, so rays must come singly.
    static void accept(const RTCFilterFunctionNArguments *a)
    {
        const Hit hit{int(RTCHitN_geomID(a->hit, a->N, 0)), int(RTCHitN_primID(a->hit, a->N, 0)),
                      RTCRayN_tfar(a->ray, a->N, 0), RTCHitN_u(a->hit, a->N, 0), RTCHitN_v(a->hit, a->N, 0)};
        if (!static_cast<const Query *>(a->context)->stops(hit))
            a->valid[0] = 0;
    }
    const F &stops;
};

Hit intersect(RTCScene tree, RayQuery &query, const RTCRay &ray)
{
    RTCRayHit both{ray, {}};
    both.hit.geomID = both.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
    query.intersect(tree, both);
    if (both.hit.geomID == RTC_INVALID_GEOMETRY_ID)
        return {};
    return {int(both.hit.geomID), int(both.hit.primID), both.ray.tfar, both.hit.u, both.hit.v};
}

std::shared_ptr<RTCSceneTy> treeOf(const std::vector<RenderMesh> &meshes)
{
    const std::shared_ptr<RTCSceneTy> tree = newRayTree();
    for (unsigned i = 0; i < meshes.size(); ++i) {
        const RenderMesh &mesh = meshes[i];
        // The index still counts on, so a geometry ID is also the mesh index: with mesh 1 of three
        // empty, the IDs are 0 and 2.
        if (mesh.triangles.empty())
            continue;
        const RTCGeometry geometry = rtcNewGeometry(rayDevice(), RTC_GEOMETRY_TYPE_TRIANGLE);
        // The tree reads vertices and triangles in place instead of copying them. Offset 0 needs
        // the position to come first in a Vertex.
        rtcSetSharedGeometryBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, mesh.vertices.data(), 0,
                                   sizeof(DrawMesh::Vertex), mesh.vertices.size());
        rtcSetSharedGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, mesh.triangles.data(), 0,
                                   3 * sizeof(quint32), mesh.triangles.size() / 3);
        rtcCommitGeometry(geometry);
        rtcAttachGeometryByID(tree.get(), geometry, i);
        rtcReleaseGeometry(geometry);
    }
    rtcCommitScene(tree.get());
    if (rtcGetDeviceError(rayDevice()) != RTC_ERROR_NONE)
        throw std::bad_alloc();
    return tree;
}
} // namespace

Stage::Stage(const RenderScene &scene)
    : m_meshes(scene.meshes), m_looks(scene.materials.size()), m_tree(treeOf(scene.meshes))
{
    std::vector<QSize> sizes(scene.pictures.size());
    tbb::parallel_for(size_t(0), sizes.size(), [&](size_t i) { sizes[i] = scene.pictures[i]->size(); });
    const int side = largestTextureSide(sizes);
    tbb::parallel_for(size_t(0), m_looks.size(), [&](size_t i) {
        const RenderMaterial &material = scene.materials[i];
        Look &look = m_looks[i];
        look.material = materialOf(material.color);
        look.drawnAs = material.drawnAs;
        if (material.picture < 0)
            return;
        look.material.lit = material.flags & Lit;
        const bool holes = material.flags & BlackIsTransparent;
        look.once = holes && (material.flags & Sticker);
        look.opacityBeneath = material.opacityBeneath > 0 ? float(std::min(material.opacityBeneath, 1.0)) : 0;
        look.picture = texturePicture(scene.pictures[material.picture], holes, side);
        look.cutOut = look.picture->hasClearParts();
    });
}

std::array<glm::vec3, 3> Stage::corners(const Hit &hit) const
{
    const RenderMesh &mesh = m_meshes[hit.mesh];
    const auto corner = [&](int i) {
        return vectorOf(mesh.vertices[mesh.triangles[size_t(hit.triangle) * 3 + i]].position);
    };
    return {corner(0), corner(1), corner(2)};
}

Hit Stage::first(const glm::vec3 &origin, const glm::vec3 &direction, float near, float far) const
{
    RayQuery query;
    return intersect(m_tree.get(), query, rayOf(origin, direction, near, far));
}

Hit Stage::seen(const glm::vec3 &origin, const glm::vec3 &direction, float near, float far, Hit &beneath) const
{
    beneath = {};
    Hit best = first(origin, direction, near, far);
    if (!best)
        return best;
    const auto rank = [&](const Hit &hit) { // backs come last
        const auto [a, b, c] = corners(hit);
        const glm::vec3 plane = glm::cross(b - a, c - a);
        // Tuples compare from the left: front before back, then the smaller squared cross product,
        // then the lower mesh index to settle ties. Right-angled legs of 2 and 3 give 36 and win
        // against 10 and 10 with 10000.
        return std::tuple(glm::dot(plane, direction) > 0, glm::dot(plane, plane), hit.mesh);
    };
    const auto compare = [&](Hit hit) {
        if (hit.mesh == best.mesh)
            return false;
        // After the swap `hit` is the loser of the two, so an opaque former best can also become
        // `beneath`.
        if (rank(hit) < rank(best))
            std::swap(hit, best);
        if (lookAt(hit).isOpaque())
            beneath = hit;
        // Never accepting makes occlude() go through all candidates in the narrow stretch.
        return false;
    };
    // The tolerance grows with the numbers, as float errors do: at a distance of 5000 with 5000 as
    // the largest coordinate it is 0.05 + 0.1 = 0.15 mm.
    const float slack = 0.05f + 1e-5f * (best.distance + largest(origin));
    RTCRay ray = rayOf(origin, direction, best.distance - slack, best.distance + slack);
    Query(compare).occlude(m_tree.get(), ray);
    return best;
}

glm::vec4 Stage::textureAt(const Hit &hit, float blur) const
{
    const RenderMesh &mesh = m_meshes[hit.mesh];
    const auto corner = [&](int i) {
        const float *place = mesh.vertices[mesh.triangles[size_t(hit.triangle) * 3 + i]].texture;
        return glm::vec2(place[0], place[1]);
    };
    const glm::vec2 a = corner(0), b = corner(1) - a, c = corner(2) - a, place = a + b * hit.u + c * hit.v;
    const Look &look = lookAt(hit);
    if (look.once && (place.x < 0 || place.x > 1 || place.y < 0 || place.y > 1))
        return glm::vec4(0);
    return look.picture->at(place, blur * std::sqrt(std::abs(b.x * c.y - b.y * c.x)));
}

/// The share of light that the surface keeps back.
float Stage::cover(const Hit &hit, Panes &panes) const
{
    const Look &look = lookAt(hit);
    if (look.isOpaque())
        return 1;
    float opacity = look.material.opacity;
    // Cut-outs take their opacity from the texture at the point and are not noted as panes. Once
    // the list is full, further panes still dim the light but are not noted.
    if (look.cutOut)
        opacity = glm::mix(look.opacityBeneath, opacity, textureAt(hit, 0).a);
    else if (panes.count < int(std::size(panes.hits)))
        panes.hits[panes.count++] = hit;
    // Stretches what lies above Clear to the full range: 0.25 gives 0, 0.625 gives 0.5 and 1 gives
    // 1.
    return std::max(opacity - Clear, 0.0f) / (1 - Clear);
}

Hit Stage::stop(const glm::vec3 &origin, const glm::vec3 &direction, quint32 chance, Panes &panes) const
{
    // Mixing triangle and mesh into `chance` gives a surface the same draw in whatever order
    // Embree offers it. That order is not by distance, so `panes` may also hold some from behind
    // the final hit.
    const auto stops = [&](const Hit &hit) {
        const float kept = cover(hit, panes);
        return kept >= 1 || fraction(hashed(chance + quint32(hit.triangle) * 977 + quint32(hit.mesh))) < kept;
    };
    Query query(stops);
    return intersect(m_tree.get(), query, rayOf(origin, direction, 0, Endless));
}

float Stage::passing(const glm::vec3 &origin, const glm::vec3 &direction, float distance, Panes &panes,
                     bool throughThings) const
{
    float left = 1;
    const auto stops = [&](const Hit &hit) {
        if (const RenderMesh &mesh = m_meshes[hit.mesh];
            !mesh.shadows.noShadowOnOthers && (mesh.built || !throughThings))
            left *= 1 - cover(hit, panes);
        return left < 0.002f;
    };
    RTCRay ray = rayOf(origin, direction, 0, distance);
    Query(stops).occlude(m_tree.get(), ray);
    return left < 0.002f ? 0 : left;
}

Surface Stage::surface(const Hit &hit, const glm::vec3 &direction, float width) const
{
    const RenderMesh &mesh = m_meshes[hit.mesh];
    const Look &look = lookAt(hit);
    const auto [a, b, c] = corners(hit);
    const glm::vec3 across = glm::cross(b - a, c - a);
    // The cosine between the ray and the triangle's own normal, above 0 from behind. A triangle
    // without area gets -1 and a plane that faces the ray, so nothing is divided by 0.
    const float area = glm::length(across), slope = area > 0 ? glm::dot(across, direction) / area : -1;

    Surface surface;
    surface.outside = slope <= 0;
    surface.plane = area > 0 ? across * ((surface.outside ? 1 : -1) / area) : -direction;
    // Keeps the next ray from meeting this triangle again. Far coordinates are coarser and need
    // more: at 50000 mm it is 0.1 + 0.1 = 0.2.
    surface.lift = 0.1f + 2e-6f * std::max({largest(a), largest(b), largest(c)});
    surface.point = a + (b - a) * hit.u + (c - a) * hit.v + surface.plane * surface.lift;
    const auto normalAt = [&](int i) {
        return vectorOf(mesh.vertices[mesh.triangles[size_t(hit.triangle) * 3 + i]].normal);
    };
    glm::vec3 normal = normalAt(0) * (1 - hit.u - hit.v) + normalAt(1) * hit.u + normalAt(2) * hit.v;
    normal *= (glm::dot(normal, surface.plane) < 0 ? -1 : 1) / glm::length(normal);
    // Falls back to the flat plane when the smoothed normal turns away from the ray, and also when
    // it has no length, since NaN fails the comparison.
    surface.normal = glm::dot(normal, direction) < 0 ? normal : surface.plane;

    surface.material = look.material;
    surface.takesShadows = !mesh.shadows.noShadowOnSelf;
    if (look.picture && area > 0) {
        const glm::vec4 shown = textureAt(hit, width / std::sqrt(area * std::max(std::abs(slope), 0.2f)));
        Material &material = surface.material;
        // `share` is the picture's part in what is visible. With a material opacity of 1 and a
        // texture alpha of 0.25 in a cut-out, 1 beneath gives opacity 1 and share 0.25, the rest
        // being the material's own colour; 0 beneath gives opacity 0.25 and share 1.
        const float own = shown.a * material.opacity;
        material.opacity = look.cutOut ? glm::mix(look.opacityBeneath, material.opacity, shown.a) : material.opacity;
        const float share = material.opacity > 0 ? own / material.opacity : 0;
        material.colour = glm::mix(material.colour, glm::vec3(shown), share);
        material.emission *= share;
        material.mirror *= share;
        material.lit |= share < 0.5f;
    }
    drawAs(look.drawnAs, surface.material);
    return surface;
}

} // namespace qmrender
