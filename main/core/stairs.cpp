// What one can climb is known by its treads: each leads on to a higher one beside it.

#include "engine/data/scenedata.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"

#include <algorithm>
#include <map>

namespace
{
// A level face reduced to its height, its size, the average of its corners and its bounding
// rectangle in plan; the outline itself isn't kept.
struct Tread {
    double height, area;
    glm::dvec2 middle, min, max;
    // Only the middle of the lower one has to lie inside this one's bounding rectangle, so a tread
    // that juts a little over the next lower one doesn't cover it. Faces at the same height don't
    // cover each other.
    bool covers(const Tread &lower) const
    {
        const double above = height - lower.height;
        return above > 0 && above < HeadRoom && glm::all(glm::lessThan(min, lower.middle)) &&
               glm::all(glm::lessThan(lower.middle, max));
    }
};

constexpr double LowestStep = 80, HighestStep = 260, Shallowest = 100; // mm
constexpr double SmallestTread = 5e4, SmallestEdge = 1e4;              // mm²

/// All level areas that face up.
std::vector<Tread> levelAreasOf(int model)
{
    std::vector<Tread> areas;
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
        PolygonMesh mesh;
        Qmi_GetPrimitivePolygon(model, shape, -1, mesh);
        for (const PolygonFace &face : mesh.faces) {
            Vec3 area(0), middle(0), min(HUGE_VAL), max(-HUGE_VAL);
            for (size_t i = 0; i < face.corners.size(); ++i) {
                const Vec3 &a = mesh.vertices[face.corners[i]];
                // Half the cross products of neighbouring corners add up to a normal as long as
                // the face is large. A tread of 1000 by 300 gives z = 3e5 when its corners run
                // counterclockwise seen from above, and -3e5 when they run clockwise.
                area += glm::cross(a, mesh.vertices[face.corners[(i + 1) % face.corners.size()]]) / 2.0;
                middle += a / double(face.corners.size());
                min = glm::min(min, a);
                max = glm::max(max, a);
            }
            // The normal may lean about 2.6 degrees from upright. Undersides have a negative z and
            // a face without corners has 0, so both drop out here.
            if (area.z > SmallestEdge && area.z > 0.999 * glm::length(area))
                areas.push_back({middle.z, area.z, glm::dvec2(middle), glm::dvec2(min), glm::dvec2(max)});
        }
    }
    return areas;
}

/// On which one can stand, from the lowest up: no shelf lies above them.
std::vector<Tread> treadsAmong(const std::vector<Tread> &areas)
{
    std::vector<Tread> treads = areas;
    std::erase_if(treads, [](const Tread &area) { return area.area <= SmallestTread; });
    // The comparison needs a copy, because erase_if moves elements while it asks. A tread that is
    // itself covered also still covers what lies below it.
    const std::vector<Tread> all = treads;
    std::erase_if(treads, [&](const Tread &lower) {
        return std::ranges::any_of(all, [&](const Tread &upper) { return upper.covers(lower); });
    });
    std::ranges::sort(treads, {}, &Tread::height);
    return treads;
}

bool isStep(double rise) { return rise > LowestStep && rise < HighestStep; }

// Finds the longest climb. The treads come sorted by height, so the count of a lower one is final
// before a higher one builds on it. Treads at 200, 400, 600, 800 and 1000 with middles 250 apart
// count 1 to 5, which just suffices.
std::optional<Vec3> findHead(int model)
{
    constexpr int Fewest = 5;
    const std::vector<Tread> areas = levelAreasOf(model), treads = treadsAmong(areas);
    std::vector<int> steps(treads.size(), 1); // that lead up to each
    std::vector<size_t> before(treads.size());
    for (size_t to = 0; to < treads.size(); ++to)
        for (size_t from = 0; from < to; ++from)
            if (isStep(treads[to].height - treads[from].height) && steps[from] >= steps[to] &&
                glm::distance(treads[to].middle, treads[from].middle) > Shallowest) {
                steps[to] = steps[from] + 1;
                before[to] = from;
            }
    const auto most = std::ranges::max_element(steps);
    if (most == steps.end() || *most < Fewest)
        return {};
    // With at least five treads in the climb, the last one has had its predecessor set, so the
    // initial 0 isn't mistaken for one.
    const Tread &last = treads[most - steps.begin()], &previous = treads[before[most - steps.begin()]];
    double height = HUGE_VAL; // of the edge that lies against the floor above; else the last tread is level with that
    for (const Tread &area : areas)
        if (isStep(area.height - last.height))
            height = std::min(height, area.height);
    // Two goings beyond the last middle: with middles at x = 1000 and 1250 this gives 1750.
    return Vec3(last.middle + 2.0 * (last.middle - previous.middle), std::isinf(height) ? last.height : height);
}
} // namespace

std::optional<Vec3> headOfStairs(int part)
{
    constexpr size_t Many = 10000;
    // Ordered by owner, a key stays valid after its model is gone, and a new model at the same
    // address doesn't match it. Models without stairs are remembered too, with an empty value.
    static std::map<std::weak_ptr<const engine::ModelData>, std::optional<Vec3>, std::owner_less<>>
        known; // a change makes a new one
    const int number = Qmi_GetPartsModelIndex(part);
    const auto scene = Qmi_Snapshot();
    if (!scene->models.get(number))
        return {};
    if (known.size() > Many)
        known.clear();
    const auto [entry, isNew] = known.try_emplace(scene->models.ref(number));
    if (isNew)
        entry->second = findHead(number);
    return entry->second;
}

bool isStairs(int part) { return headOfStairs(part).has_value(); }
