// Extension blocks of colours and textures.

#include "engine/materials.h"

#include "engine/core/state.h"
#include "engine/materialblock.h"

using namespace engine;

namespace
{
template <class T> int getBlock(Table<T> SceneData::*table, int index, int id, QByteArray &data)
{
    const T *value = (scene().*table).get(index);
    if (!value || !value->blocks.contains(id))
        return -1;
    data = value->blocks.at(id);
    return int(data.size());
}

template <class T> int setBlock(Table<T> SceneData::*table, int index, int id, const QByteArray &data)
{
    const T *old = (scene().*table).get(index);
    if (!old || (data.isEmpty() && !old->blocks.contains(id)))
        return -1;
    edit(table, index, [&](T &value) {
        if (data.isEmpty())
            value.blocks.erase(id);
        else
            value.blocks[id] = data;
    });
    return 0;
}

} // namespace

int Qmi_GetColorExtendBlockData(int color, int id, QByteArray &data)
{
    return getBlock(&SceneData::colors, color, id, data);
}
int Qmi_SetColorExtendBlockData(int color, int id, const QByteArray &data)
{
    return setBlock(&SceneData::colors, color, id, data);
}

int Qmi_GetTextureExtendBlockData(int texture, int id, QByteArray &data)
{
    return getBlock(&SceneData::textures, texture, id, data);
}
int Qmi_SetTextureExtendBlockData(int texture, int id, const QByteArray &data)
{
    return setBlock(&SceneData::textures, texture, id, data);
}

QByteArray UpdateQtmTextureData(int texture, const QByteArray &old)
{
    const TextureData *value = scene().textures.get(texture);
    std::optional<MaterialBlock> block = MaterialBlock::read(old);
    if (!value || !block)
        return {};
    TextureFileMapping mapping = block->mapping().value_or(TextureFileMapping());
    mapping.method = value->mapping.method & 3;
    mapping.realSize = value->mapping.method >= ByRealSize;
    mapping.direction = value->mapping.direction;
    mapping.width = value->mapping.a;
    mapping.height = value->mapping.b;
    mapping.flags = value->mapping.flags;
    mapping.reverse = value->mapping.reverse;
    mapping.rotation = value->mapping.rotation;
    mapping.bumpKind = value->bumpKind;
    mapping.bumpValue = value->bumpValue;
    block->setMapping(mapping);
    block->setSurface(value->surface);
    block->setHighlight(value->specular, value->emission, value->highlight);
    return block->bytes();
}
