#include "main/core/floors.h"

#include "HostUtil/walldisplay.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/perdesign.h"

#include <algorithm>
#include <map>

namespace
{
constexpr double Thickest = 600; // else it is a pillar, or a counter
constexpr double Level = 0.5;    // mm between the tops of one floor
constexpr double Slit = 5;       // between slabs that touch
constexpr double Edge = 100;     // along which they do, at least

double widthOf(const Box3 &box) { return std::min(box.max.x - box.min.x, box.max.y - box.min.y); }

/// What the user draws lies in the level and its storeys.
bool isOfBuilding(int part)
{
    return part == EditSelection.CurrentParts || Qmi_GetPartsLayerDispSW(part) || isBuildingElement(part) ||
           hasWallsOfItsOwn(part);
}

std::vector<FloorPiece> findSlabs()
{
    std::vector<FloorPiece> slabs;
    forEachPart(EditSelection.CurrentParts, [&](int part, const glm::dmat4 &toPanes) {
        const int model = isOfBuilding(part) ? Qmi_GetPartsModelIndex(part) : -1;
        for (int shape = 0, count = Qmi_GetShapeNum(model); shape < count; ++shape) {
            const auto kind = ShapeKind(Qmi_GetShapeType(model, shape));
            Box3 box;
            if ((kind != ShapeKind::Box && kind != ShapeKind::Pole && kind != ShapeKind::Polyhedron) ||
                Qmi_GetShapeBoundary(model, shape, BoxFrame::Parent, box) < 0)
                continue;
            box = transformed(toPanes, box);
            if (box.max.z - box.min.z <= Thickest)
                slabs.push_back({part, shape, box});
        }
    });
    std::ranges::sort(slabs, {}, [](const FloorPiece &slab) { return slab.box.max.z; });
    return slabs;
}

double areaOf(const std::vector<FloorPiece> &floor)
{
    double area = 0;
    for (const FloorPiece &slab : floor)
        area += (slab.box.max.x - slab.box.min.x) * (slab.box.max.y - slab.box.min.y);
    return area;
}

bool touch(const Box3 &a, const Box3 &b)
{
    const glm::dvec2 shared =
        glm::min(glm::dvec2(a.max), glm::dvec2(b.max)) - glm::max(glm::dvec2(a.min), glm::dvec2(b.min));
    return std::min(shared.x, shared.y) > -Slit && std::max(shared.x, shared.y) > Edge;
}

/// Else it is a table, or the top of a kitchen that runs around a corner.
bool isFloor(const std::vector<FloorPiece> &slabs)
{
    Box3 around = slabs[0].box;
    double widest = 0;
    for (const auto &[part, shape, box] : slabs) {
        around = {glm::min(around.min, box.min), glm::max(around.max, box.max)};
        widest = std::max(widest, widthOf(box));
    }
    return widest >= FloorWidth ||
           (widest >= ClosetWidth && widthOf(around) >= FloorWidth && areaOf(slabs) >= FloorWidth * FloorWidth);
}

struct Floors {
    std::vector<std::vector<FloorPiece>> all;
    std::map<std::pair<int, int>, size_t> with; // of a part, and its shape
};

Floors findFloors()
{
    std::vector<FloorPiece> slabs = findSlabs();
    Floors floors;
    while (!slabs.empty()) {
        std::vector<FloorPiece> floor{slabs.back()};
        slabs.pop_back();
        for (size_t i = 0; i < floor.size(); ++i) {
            const Box3 box = floor[i].box;
            const auto isJoined = [&](const FloorPiece &slab) {
                return std::abs(slab.box.max.z - box.max.z) <= Level && touch(slab.box, box);
            };
            const auto low = std::ranges::lower_bound(slabs, box.max.z - Level, {},
                                                      [](const FloorPiece &slab) { return slab.box.max.z; });
            const auto joined = std::stable_partition(low, slabs.end(), std::not_fn(isJoined));
            floor.insert(floor.end(), joined, slabs.end());
            slabs.erase(joined, slabs.end());
        }
        if (!isFloor(floor))
            continue;
        for (const FloorPiece &slab : floor)
            floors.with[{slab.part, slab.shape}] = floors.all.size();
        floors.all.push_back(std::move(floor));
    }
    return floors;
}
} // namespace

static const Floors &floors()
{
    static PerDesign<Floors> known;
    return known.get(findFloors);
}

const std::vector<FloorPiece> &floorAround(int part, int shape)
{
    static const std::vector<FloorPiece> none;
    const Floors &all = floors();
    const auto found = all.with.find({part, shape});
    return found != all.with.end() ? all.all[found->second] : none;
}

const std::vector<FloorPiece> &widestFloor()
{
    static const std::vector<FloorPiece> none;
    const auto &all = floors().all;
    return all.empty() ? none : *std::ranges::max_element(all, {}, areaOf);
}
