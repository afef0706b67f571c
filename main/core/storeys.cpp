/*
 * Works out the storeys anew from the placement layers at each call; nothing is kept between
 * calls. In a ready house, layers of the same house and name are gathered into one storey by their
 * roles, while elsewhere each layer becomes a storey of its own. The result is sorted by height,
 * and the other queries search that list: which storey a layer belongs to, what moves with it,
 * what lies above, and which storey a place is in.
 */
#include "main/core/storeys.h"

#include "engine/session.h"
#include "main/core/house.h"
#include "main/core/networkids.h"
#include "main/core/partqueries.h"
#include "main/uistate/layers.h"

#include <algorithm>
#include <set>

bool hasReadyHouse() { return Qmi_GetWizardPartsNumEx(FloorPlanWizard) > 0; }

bool holdsStoreys(int part)
{
    return Qmi_GetPartsLayerDispSW(part) || std::ranges::any_of(childrenOf(part), holdsStoreys);
}

// Climbs at least once, then past parents that are layers themselves: from layer 12 in layer 9 in
// house 4 it returns 4. A layer with no part above it gives 0.
int houseOf(int layer)
{
    do
        layer = Qmi_GetParentPartsIndex(layer);
    while (layer > 0 && Qmi_GetPartsLayerDispSW(layer));
    return std::max(layer, 0);
}

std::vector<Storey> storeys()
{
    // Filled before the storeys are gathered, because a layer without a role may come before the
    // one that marks its house as ready.
    std::set<int> ready;
    for (const RX_UICTL::Layer &layer : RX_UICTL::placementLayers())
        if (layer.role && hasReadyHouse())
            ready.insert({0, houseOf(layer.part)}); // what the user adds to the design is none
    std::vector<Storey> all;
    for (const RX_UICTL::Layer &layer : RX_UICTL::placementLayers()) {
        const int house = houseOf(layer.part);
        const bool isReady = ready.contains(house);
        if (layer.part == 0 || (isReady && !layer.role))
            continue;
        const auto role = isReady ? layer.role : &Storey::part;
        // The slot must still be free: after rooms 5 and walls 6 of one name, rooms 9 of the same
        // name and house open a second storey, and walls 10 then go to that.
        const auto begun = std::ranges::find_if(all, [&](const Storey &storey) { // a copy of it begins another one
            return isReady && storey.house == house && storey.name == layer.storey && storey.*role < 0;
        });
        Storey &storey = begun != all.end() ? *begun : all.emplace_back(Storey{.name = layer.storey, .house = house});
        storey.*role = layer.part;
    }
    // Walls or a roof that found no rooms make no storey. They must go before the loop below,
    // which looks up the rooms.
    std::erase_if(all, [](const Storey &storey) { return storey.part < 0; });
    for (Storey &storey : all) {
        // The name has served as the key for gathering until here, so the title may replace it
        // only now.
        storey.name = RX_UICTL::layerAround(storey.part)->title();
        storey.base = std::round(heightOf({}, storey.part));
    }
    // Bases are whole numbers by now, so 2899.9 and 2900.1 count as equal and keep the order of
    // their layers.
    std::ranges::stable_sort(all, {}, &Storey::base);
    return all;
}

std::optional<Storey> storeyWith(int layer)
{
    for (const Storey &storey : storeys())
        if (layer > 0 && (layer == storey.part || layer == storey.walls || layer == storey.roof))
            return storey;
    return {};
}

std::vector<int> layersMovingWith(int layer)
{
    const auto storey = storeyWith(layer);
    if (!storey || layer == storey->roof || storey->walls < 0)
        return {layer};
    // Rooms that lie within the walls are carried along by them; listed as well, they would move
    // twice.
    return isPartWithin(storey->part, storey->walls) ? std::vector{storey->walls}
                                                     : std::vector{storey->walls, storey->part};
}

bool isReadyRoof(int layer)
{
    const auto storey = storeyWith(layer);
    return storey && layer == storey->roof;
}

/// Over the plan, from the place to its rooms.
static double wayTo(const Storey &storey, const Vec3 &place)
{
    const Box3 box = SceneObject::Part(storey.part).viewBox();
    // Clamping gives the nearest point of the box, so the way is 0 for a place inside it.
    return glm::distance(glm::dvec2(place), glm::clamp(glm::dvec2(place), glm::dvec2(box.min), glm::dvec2(box.max)));
}

std::optional<Storey> storeyAt(const Vec3 &place)
{
    std::vector<Storey> all = storeys();
    if (all.empty())
        return {};
    if (!std::ranges::all_of(all, [&](const Storey &storey) { return storey.house == all[0].house; })) {
        const int house = std::ranges::min(all, {}, [&](const Storey &storey) { return wayTo(storey, place); }).house;
        std::erase_if(all, [house](const Storey &storey) { return storey.house != house; });
    }
    // With bases 0 and 2900, z = 3000 gives the upper storey, but 2900 gives the lower one, as a
    // base must lie below the place. Anything under the lowest base gives the lowest storey.
    const auto above = std::ranges::find_if(all, [&](const Storey &storey) { return storey.base >= place.z; });
    return above == all.begin() ? all.front() : *(above - 1);
}

// Takes the highest storey that begins below HeadRoom, so a floor raised a little above zero is
// preferred to a cellar.
std::optional<Storey> groundFloor(const Vec3 &place) { return storeyAt({place.x, place.y, HeadRoom}); }

std::vector<int> layersAbove(double height, std::optional<int> house)
{
    std::vector<int> above;
    // Bases are rounded, so the margin of 1 keeps a storey at 2899.6, whose base reads 2900, from
    // counting as above itself.
    for (const Storey &storey : storeys())
        if (storey.base > height + 1 && house.value_or(storey.house) == storey.house)
            above.insert(above.end(), {storey.part, storey.walls, storey.roof});
    std::erase(above, -1);
    return above;
}
