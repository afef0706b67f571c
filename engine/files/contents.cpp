/*
 * Gathers what a file of one part has to hold and gives the objects consecutive places in it.
 * contentsOf walks the parts first, since they name the models and environment maps, and then the
 * links of those models, which name textures and colours. Places keeps both directions in step:
 * from scene index to place, and from place back to index.
 */
#include "engine/files/contents.h"

#include "engine/blocks.h"
#include "engine/data/links.h"

#include <set>

namespace engine
{

int Places::add(int index)
{
    if (index < 0)
        return -1;
    // The table has a slot for each index up to the highest one added. Adding 5 and then 2 leaves
    // -1, -1, 1, -1, -1, 0 here and 5, 2 in m_indices.
    if (index >= int(m_places.size()))
        m_places.resize(index + 1, -1);
    if (m_places[index] < 0) {
        m_places[index] = int(m_indices.size());
        m_indices.push_back(index);
    }
    return m_places[index];
}

SceneContents contentsOf(const SceneData &scene, int part)
{
    SceneContents contents;
    contents.whole = part == 0;
    contents.colors.add(0); // the default colour, also for shapes without one
    const auto addTexture = [&](int texture) {
        if (scene.textures.get(texture))
            contents.textures.add(texture);
    };

    std::vector<int> open{part};
    while (!open.empty()) {
        const int index = open.back();
        open.pop_back();
        const PartData *data = scene.parts.get(index);
        // A part met for the second time is skipped, so a loop among the children cannot keep this
        // going.
        if (!data || contents.parts.of(index) >= 0)
            continue;
        contents.parts.add(index);
        addTexture(data->environmentMap);
        if (scene.models.get(data->model))
            contents.models.add(data->model);
        // Reversed, so that the first child ends on top of the stack and is taken next.
        open.insert(open.end(), data->children.rbegin(), data->children.rend());
    }
    std::set<int> listed; // a whole scene keeps the order of its colours, but not those of copies that are gone
    for (const int model : contents.models.indices())
        visitLinks(*scene.models.get(model), [&](Link kind, int index) {
            if (kind == Link::Texture)
                addTexture(index);
            else if (kind == Link::Color && scene.colors.get(index))
                contents.whole ? void(listed.insert(index)) : void(contents.colors.add(index));
        });
    // Colours with this block belong to a whole scene even when no shape uses them.
    for (int color = scene.colors.next(0); contents.whole && color >= 0; color = scene.colors.next(color + 1))
        if (scene.colors.get(color)->blocks.contains(AddedColorBlock))
            listed.insert(color);
    for (const int color : listed)
        contents.colors.add(color);
    return contents;
}

} // namespace engine
