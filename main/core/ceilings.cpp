// A ready room doesn't know what is built on it. Its ceiling has no thickness and is what one sees of the floor above:
// it lies under that floor, and is open with it where stairs lead up. When the storey or the stairs go it is as before,
// for nothing of this stands in the design.

#include "engine/asbuilt.h"
#include "engine/data/scenedata.h"
#include "engine/placement.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/core/perdesign.h"
#include "main/mainwindow/mainwindow.h"

#include <algorithm>

using engine::ModelData;
using engine::ModelsAsBuilt;
using engine::ShapeData;

namespace
{
constexpr double Touch = 20, NextFloor = 500; // mm from a ceiling up to the floor above

struct Ceiling {
    int part, shape;
    std::shared_ptr<const ModelData> model;
    glm::dmat4 toScene;
    double height;
};

std::vector<Ceiling> ceilingsOfRooms()
{
    std::vector<Ceiling> ceilings;
    const auto scene = Qmi_Snapshot();
    for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part)) {
        const int model = Qmi_GetPartsModelIndex(part);
        if (!scene->models.get(model) || !isHiddenLevel(part) || !isBuildingElement(part))
            continue;
        const glm::dmat4 toScene = matrixBetween(part, 0);
        const auto data = scene->models.ref(model);
        for (int shape = 0; shape < int(data->shapes.size()); ++shape)
            if (const auto plan = slabPlan(*data->shapes[shape], toScene); plan && plan->top - plan->bottom < 1)
                ceilings.push_back({part, shape, data, toScene, plan->bottom});
    }
    return ceilings;
}

/// What may lie on ceilings or lead through them.
struct House {
    struct Slab {
        int part;
        SlabPlan plan;
    };
    struct Thing {
        int part;
        Box3 box;
    };
    std::vector<Slab> slabs;
    std::vector<Thing> things;

    void list(int part)
    {
        const glm::dmat4 toScene = matrixBetween(part, 0);
        if (const ModelData *model = Qmi_Snapshot()->models.get(Qmi_GetPartsModelIndex(part)))
            for (const auto &shape : model->shapes)
                if (shape->body->kind != ShapeKind::Wall)
                    if (auto plan = slabPlan(*shape, toScene); plan && plan->top - plan->bottom > 1)
                        slabs.push_back({part, std::move(*plan)});
        for (const int child : childrenOf(part))
            if (isPiece(SceneObject::Part(child)))
                list(child);
            else if (!isFitting(child))
                things.push_back({child, transformed(matrixBetween(child, 0), SceneObject::Part(child).ownBox())});
    }
};

/// The floor of a ready room reaches a little into the one below. A beam or a panel under the ceiling does so too, but
/// is in that room.
bool isBuiltOn(const Ceiling &ceiling, const House::Slab &slab)
{
    if (slab.plan.bottom > ceiling.height + NextFloor || slab.plan.top < ceiling.height - Touch)
        return false;
    if (slab.plan.bottom > ceiling.height - 1)
        return true;
    int piece = slab.part;
    while (piece > 0 && !isPartWithin(ceiling.part, Qmi_GetParentPartsIndex(piece)))
        piece = Qmi_GetParentPartsIndex(piece);
    return !isPartWithin(ceiling.part, piece) && hasInside(SceneObject::Part(piece)) &&
           matrixBetween(piece, 0)[3].z > ceiling.height - Touch;
}

std::optional<PlanOutline> wayThrough(const Ceiling &ceiling, const House::Thing &thing)
{
    if (thing.box.min.z > ceiling.height - HeadRoom || thing.box.max.z < ceiling.height - Touch)
        return {};
    const auto head = headOfStairs(thing.part);
    const glm::dmat4 toScene = matrixBetween(thing.part, 0);
    if (!head || transformed(toScene, *head).z < ceiling.height - Touch)
        return {};
    const Box3 box = SceneObject::Part(thing.part).ownBox();
    PlanOutline outline;
    for (const auto &[x, y] :
         {std::pair(box.min.x, box.min.y), {box.max.x, box.min.y}, {box.max.x, box.max.y}, {box.min.x, box.max.y}})
        outline.emplace_back(transformed(toScene, Vec3(x, y, box.min.z)));
    return outline;
}

/// What was found last. While nothing around a ceiling changes it stays the same for whoever draws it.
struct Known {
    struct Built {
        std::shared_ptr<const ShapeData> from;
        std::vector<double> around;
        std::shared_ptr<const ShapeData> to;
    };
    std::vector<Built> ceilings;
    ModelsAsBuilt models;
};

ModelsAsBuilt ceilingsAsBuilt(Known &known)
{
    ModelsAsBuilt models;
    const std::vector<Ceiling> ceilings = ceilingsOfRooms();
    House house;
    if (!ceilings.empty())
        house.list(0);
    std::vector<Known::Built> now;
    for (const Ceiling &ceiling : ceilings) {
        std::vector<SlabPlan> floors;
        std::vector<PlanOutline> ways;
        Known::Built built{ceiling.model->shapes[ceiling.shape], {}, {}};
        const auto note = [&built](std::initializer_list<double> numbers) {
            built.around.insert(built.around.end(), numbers);
        };
        for (int i = 0; i < 4; ++i)
            note({ceiling.toScene[i].x, ceiling.toScene[i].y, ceiling.toScene[i].z});
        for (const House::Slab &slab : house.slabs)
            if (isBuiltOn(ceiling, slab)) {
                floors.push_back(slab.plan);
                note({slab.plan.bottom});
                for (const PlanLine &edge : slab.plan.edges)
                    note({edge.from.x, edge.from.y});
            }
        if (floors.empty())
            continue;
        for (const House::Thing &thing : house.things)
            if (const auto way = wayThrough(ceiling, thing)) {
                ways.push_back(*way);
                for (const glm::dvec2 &corner : *way)
                    note({corner.x, corner.y});
            }
        const auto same = std::ranges::find_if(known.ceilings, [&](const Known::Built &other) {
            return other.from == built.from && other.around == built.around;
        });
        built.to = same != known.ceilings.end() ? same->to : ceilingUnder(*built.from, ceiling.toScene, floors, ways);
        now.push_back(built);
        const auto [entry, isNew] = models.try_emplace(ceiling.part, ceiling.model);
        auto model = std::make_shared<ModelData>(*entry->second);
        model->shapes[ceiling.shape] = built.to;
        entry->second = model;
    }
    for (auto &[part, model] : models)
        if (const auto before = known.models.find(part);
            before != known.models.end() && before->second->shapes == model->shapes)
            model = before->second;
    known = {std::move(now), models};
    return models;
}

const AreaCommands commands([](Actions &, MainWindow &) {
    Qmi_SetRuleOfBuilding([] {
        static thread_local PerDesign<ModelsAsBuilt> found;
        static thread_local Known known;
        return found.get([] { return ceilingsAsBuilt(known); });
    });
});
} // namespace
