// What one can climb is known by its treads: each leads on to a higher one beside it.

#include "engine/data/scenedata.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"

#include <algorithm>
#include <map>

namespace
{
struct Tread {
    double height;
    glm::dvec2 middle, min, max;
    bool covers(const Tread &lower) const
    {
        const double above = height - lower.height;
        return above > 0 && above < HeadRoom && glm::all(glm::lessThan(min, lower.middle)) &&
               glm::all(glm::lessThan(lower.middle, max));
    }
};

/// All level areas on which one can stand, from the lowest up: no shelf lies above them.
std::vector<Tread> treadsOf(int model)
{
    constexpr double Smallest = 5e4; // mm²
    std::vector<Tread> treads;
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
        PolygonMesh mesh;
        Qmi_GetPrimitivePolygon(model, shape, -1, mesh);
        for (const PolygonFace &face : mesh.faces) {
            Vec3 area(0), middle(0), min(HUGE_VAL), max(-HUGE_VAL);
            for (size_t i = 0; i < face.corners.size(); ++i) {
                const Vec3 &a = mesh.vertices[face.corners[i]];
                area += glm::cross(a, mesh.vertices[face.corners[(i + 1) % face.corners.size()]]) / 2.0;
                middle += a / double(face.corners.size());
                min = glm::min(min, a);
                max = glm::max(max, a);
            }
            if (area.z > Smallest && area.z > 0.999 * glm::length(area))
                treads.push_back({middle.z, glm::dvec2(middle), glm::dvec2(min), glm::dvec2(max)});
        }
    }
    const std::vector<Tread> all = treads;
    std::erase_if(treads, [&](const Tread &lower) {
        return std::ranges::any_of(all, [&](const Tread &upper) { return upper.covers(lower); });
    });
    std::ranges::sort(treads, {}, &Tread::height);
    return treads;
}

bool climbs(int model)
{
    constexpr double LowestStep = 80, HighestStep = 260, Shallowest = 100; // mm
    constexpr int Fewest = 5;
    const std::vector<Tread> treads = treadsOf(model);
    std::vector<int> steps(treads.size(), 1); // that lead up to each
    for (size_t to = 0; to < treads.size(); ++to)
        for (size_t from = 0; from < to; ++from)
            if (const double rise = treads[to].height - treads[from].height;
                rise > LowestStep && rise < HighestStep &&
                glm::distance(treads[to].middle, treads[from].middle) > Shallowest)
                steps[to] = std::max(steps[to], steps[from] + 1);
    return !steps.empty() && std::ranges::max(steps) >= Fewest;
}
} // namespace

bool isStairs(int part)
{
    constexpr size_t Many = 10000;
    static std::map<std::weak_ptr<const engine::ModelData>, bool, std::owner_less<>> known; // a change makes a new one
    const int number = Qmi_GetPartsModelIndex(part);
    const auto scene = Qmi_Snapshot();
    if (!scene->models.get(number))
        return false;
    if (known.size() > Many)
        known.clear();
    const auto [entry, isNew] = known.try_emplace(scene->models.ref(number), false);
    if (isNew)
        entry->second = climbs(number);
    return entry->second;
}
