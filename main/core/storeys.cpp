#include "main/core/storeys.h"

#include "engine/session.h"
#include "main/core/house.h"
#include "main/core/networkids.h"
#include "main/uistate/layers.h"

#include <algorithm>

bool hasReadyHouse() { return Qmi_GetWizardPartsNumEx(FloorPlanWizard) > 0; }

std::vector<Storey> storeys()
{
    const bool isReady = hasReadyHouse();
    std::vector<Storey> all;
    for (const RX_UICTL::Layer &layer : RX_UICTL::placementLayers()) {
        if (layer.part == 0 || (isReady && !layer.role))
            continue;
        const QString name = isReady ? layer.storey : layer.caption.trimmed();
        auto storey = isReady ? std::ranges::find(all, name, &Storey::name) : all.end();
        if (storey == all.end())
            storey = all.insert(storey, {.name = name});
        (*storey).*(isReady ? layer.role : &Storey::part) = layer.part;
    }
    std::erase_if(all, [](const Storey &storey) { return storey.part < 0; });
    for (Storey &storey : all)
        storey.base = std::round(heightOf({}, storey.part));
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
    return isPartWithin(storey->part, storey->walls) ? std::vector{storey->walls}
                                                     : std::vector{storey->walls, storey->part};
}

std::optional<Storey> storeyAt(double height)
{
    std::optional<Storey> found;
    for (const Storey &storey : storeys())
        if (!found || storey.base < height)
            found = storey;
    return found;
}

std::optional<Storey> groundFloor() { return storeyAt(HeadRoom); }

std::vector<int> layersAbove(double height)
{
    std::vector<int> above;
    for (const Storey &storey : storeys())
        if (storey.base > height + 1)
            above.insert(above.end(), {storey.part, storey.walls, storey.roof});
    std::erase(above, -1);
    return above;
}
