// What lies along a ray.

#include "engine/core/state.h"
#include "engine/pickoptions.h"
#include "engine/placement.h"
#include "engine/render/shownscene.h"
#include "engine/render/sight.h"

using namespace engine;

namespace
{
// A ray query that carries its own results: the filter gets it back as its context. It does not
// own `rays`, which must outlive the search.
struct Search : RayQuery {
    using RayQuery::RayQuery;
    const RayScene *rays = nullptr;
    RayScene::Branch within;
    glm::vec3 direction{0, 0, 0};
    std::vector<RayHit> hits;
};

/// Notes a hit and lets the ray go on.
void collect(const RTCFilterFunctionNArguments *arguments)
{
    Search &search = *static_cast<Search *>(arguments->context);
    const RayHit hit = filteredHit(*arguments, 0);
    // Refusing the hit keeps the ray at its full length, so that it goes on to what lies behind.
    arguments->valid[0] = 0;
    if (hit.distance < Farthest && !runsAlong(*arguments, 0) && search.within.holds(hit.part) &&
        !isUnseenSide(*search.rays, hit, search.direction))
        search.hits.push_back(hit);
}

/// Leaves the nearest hit of each shape, in the order in which they are seen.
void sortHits(const RayScene &rays, std::vector<RayHit> &hits)
{
    keepNearest(hits);
    // The grouping below relies on this order.
    std::ranges::sort(hits, {}, &RayHit::distance);
    // A group reaches as far as endOfPlane() allows from its first hit, not from the one before,
    // so a chain of close hits cannot stretch it. That end must not lie before the first hit, or
    // the loop would stand still.
    for (auto first = hits.begin(), last = first; first != hits.end(); first = last) {
        while (last != hits.end() && last->distance <= endOfPlane(first->distance))
            ++last;
        sortPlane(rays, {first, last});
    }
}

/// The pane shows what lies behind it.
bool isTranslucent(const RayPart &part, int hiddenLevels)
{
    return part.drawType == DrawnTranslucent || (part.hiddenLevel && hiddenLevels == HiddenLevelsTranslucent);
}

/// Measures the hit again in double precision: what is put on a floor shall stand exactly on it.
PickHit exactHit(const RayScene &rays, const RayHit &hit, const Ray &ray)
{
    const RayPart &part = rays.parts[hit.part];
    const RayShape &shape = part.shapes->shapes[hit.shape];
    const auto corner = [&](int i) {
        const DrawMesh::Vertex &vertex = shape.mesh->vertices[shape.mesh->triangles[size_t(hit.triangle) * 3 + i]];
        return transformed(part.toScene, transformed(shape.toModel, positionOf(vertex)));
    };
    // The ray meets the triangle's plane at n·(corner - origin) / n·direction. From a height of 5
    // straight down to the floor, with n = (0, 0, 2), that is -10 / -2 = 5.
    const Vec3 plane = glm::cross(corner(1) - corner(0), corner(2) - corner(0));
    const double slope = glm::dot(plane, ray.direction);
    const double exact = glm::dot(plane, corner(0) - ray.origin) / slope;
    // A ray along the plane, or a triangle without area, gives infinity or NaN. Both fail this
    // comparison, and the tracer's distance stands.
    const bool sound = std::abs(exact - hit.distance) < 10 * samePlace(hit.distance);
    const double distance = sound ? std::max(exact, 0.0) : hit.distance;
    // The normal is turned against the ray, whichever way the triangle winds. Without a sound
    // plane it simply points back along the ray.
    const Vec3 normal = sound ? glm::normalize(slope > 0 ? -plane : plane) : -ray.direction;
    const glm::vec2 place = texturePlace(*shape.mesh, hit);
    return {part.part, part.model,
            hit.shape, (*shape.faces)[hit.triangle],
            distance,  ray.origin + ray.direction * distance,
            normal,    {place.x, place.y}};
}
} // namespace

std::vector<PickHit> Qmi_Select(int part, const Ray &ray, int pane) { return Qmi_Select(part, ray, {.pane = pane}); }

std::vector<PickHit> Qmi_Select(int part, const Ray &given, const PickOptions &options)
{
    const SelectionState &selection = state().selection;
    const int pane = options.pane, hiddenLevels = options.hiddenLevels.value_or(selection.hiddenLevelsIn(pane));
    const double length = glm::length(given.direction);
    // Written as negations so that NaN is refused as well. Such a ray, an unknown pane or a
    // missing level finds nothing.
    if (!(length > 0) || !std::isfinite(length) || !(glm::length(given.origin) < Farthest) || pane < 0 || pane > 3 ||
        (options.level && !scene().parts.get(*options.level)))
        return {};
    // With a direction of length 1, the distances of the hits are lengths in the scene.
    const Ray ray{given.origin, given.direction / length};
    const int level = options.level.value_or(selection.currentPart);
    const auto rays = options.wholeDesign ? wholeRays(level) : paneRays(pane, level, hiddenLevels);
    const quint32 mask = options.wholeDesign ? WholeDesign : paneMask(pane, hiddenLevels);
    // The placement layer narrows the search only when no part was named and neither all layers
    // nor the whole design were asked for.
    const int layer = part == 0 && !options.allLayers && !options.wholeDesign ? selection.placementLayer : 0;
    const RayScene::Branch meant = rays->branch(layer > 0 ? layer : part);
    // What lies behind something visible is never meant; but line drawings show what is covered, too.
    const RayScene::Branch within = layer > 0 && pane == PanePerspective ? rays->branch(part) : meant;
    Search search(collect);
    search.rays = rays.get();
    search.within = within;
    search.direction = ray.direction;
    const glm::vec3 from = ray.origin, to = ray.direction;
    RTCRayHit query{{from.x, from.y, from.z, 0, to.x, to.y, to.z, 0, Infinite, inAnyForm(mask), 0, 0}, {}};
    // Embree expects these to be invalid before the search.
    query.hit.geomID = query.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
    search.intersect(rays->tree.get(), query);

    sortHits(*rays, search.hits);
    std::vector<PickHit> result;
    // Reaches the second branch only in the perspective, where other parts were collected too.
    // Behind a glass pane, a chair of the layer is found; behind an opaque wall, nothing more is.
    for (const RayHit &hit : search.hits) {
        if (meant.holds(hit.part))
            result.push_back(exactHit(*rays, hit, ray));
        else if (!isTranslucent(rays->parts[hit.part], hiddenLevels))
            break;
    }
    return result;
}
