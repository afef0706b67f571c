/*
 * Carries stored lights into scene or view coordinates, works out what the lamp of a part reaches
 * and where a light's symbol stands, and turns light descriptions into byte blocks and back. The
 * record of an owned light is relative to its part, so both ways of reading it go through moved()
 * with the part's matrix. Packing and unpacking a light share one layout function, which keeps
 * their field order the same. Unpacking hands a result to the caller after all reads have
 * succeeded.
 */
#include "engine/lights/scenelights.h"

#include "engine/angles.h"
#include "engine/core/state.h"
#include "engine/packed.h"
#include "engine/scene/handles.h"
#include "engine/scene/tree.h"
#include "engine/views/panes.h"

#include <algorithm>

namespace engine
{

// A light without owner is already in scene coordinates and is returned as it is.
LightRecord lightInScene(const SceneData &scene, const LightData &light)
{
    return light.part < 0 ? light.record : moved(light.record, worldMatrix(scene, light.part));
}

// A light without owner has part -1, which counts here as part 0.
glm::dmat4 partToViews(int part, std::optional<int> level) { return viewMatrix(std::max(part, 0), level); }

LightRecord lightInViews(const LightData &light, std::optional<int> level)
{
    return moved(light.record, partToViews(light.part, level));
}

// All is lit if the light has no owner, if its layer is 1, or if layers are not followed and the
// lamp is for at least one part that still exists. Deleted parts in the list do not count.
LightReach lightReach(const SceneData &scene, const LightData &light, bool followLayers)
{
    const PartData *owner = scene.parts.get(light.part);
    const auto exists = [&](int part) { return scene.parts.get(part) != nullptr; };
    if (!owner || owner->lightEffectLayer == 1 || (!followLayers && std::ranges::any_of(owner->litParts, exists)))
        return {.everything = true, .parts = {}};
    const int level = std::max(owner->parent, 0);
    // The lamp's parent and that parent's children, the lamp itself among them: if lamp 7 and part
    // 5 are the children of part 3, the list is 5, 7, 3.
    LightReach reach{.everything = false, .parts = scene.parts.get(level)->children};
    reach.parts.push_back(level);
    return reach;
}

// Where no box is shown, a default one takes its place, here as in lightSymbolPlace().
Vec3 shownMiddle()
{
    const Box3 box = shownBox().value_or(Box3());
    return (box.min + box.max) * 0.5;
}

Vec3 lightSymbolPlace(const LightRecord &light)
{
    if (light.kind != LightKind::Parallel)
        return light.location;
    const Box3 box = shownBox().value_or(Box3());
    // Half the diagonal reaches the corners of the box, so 0.6 of it puts the symbol just outside.
    // A diagonal of 5000 gives 3000; small scenes get at least 1000 mm.
    const double radius = std::max(glm::distance(box.min, box.max) * 0.6, 1000.0);
    // Steps back from the middle against the light. Qmi_MoveLight() reverses this when it aims
    // from the symbol at the middle.
    return shownMiddle() - lightDirection(light.elevation, light.azimuth) * radius;
}

namespace
{
// Serves reader and writer alike. The order of the calls is the stored format, so a change here
// makes existing blocks unreadable. Numbers are stored in single precision, so a double such as
// 0.1 comes back slightly changed.
template <class IO, class T> void lightLayout(IO &io, T &light, int &kind)
{
    io.float32(light.diffuse);
    io.float32(light.ambient);
    io.float32(light.direction);
    io.float32(light.location);
    io.float32(light.ambientRatio);
    io.float32(light.elevation);
    io.float32(light.azimuth);
    io.float32(light.reserved);
    io.float32(light.spotAngle);
    io.float32(light.attenuation.constant);
    io.float32(light.attenuation.linear);
    io.float32(light.attenuation.quadratic);
    io.int32(kind);
}

// Leaves the reader just behind the light, so that unpackPartsLight() can go on with its own
// fields.
bool readLight(PackedReader &reader, LightRecord &light)
{
    LightRecord stored;
    int kind = 0;
    lightLayout(reader, stored, kind);
    // The kind is checked as a number before it becomes an enum value.
    if (!reader.ok() || kind < 0 || kind > int(LightKind::Spot))
        return false;
    stored.kind = LightKind(kind);
    light = stored;
    return true;
}
} // namespace

QByteArray packLight(const LightRecord &light)
{
    PackedWriter writer;
    // The kind is passed on its own because the layout handles it as a number.
    int kind = int(light.kind);
    lightLayout(writer, light, kind);
    return writer.bytes;
}

bool unpackLight(const QByteArray &bytes, LightRecord &light)
{
    PackedReader reader(bytes);
    return readLight(reader, light);
}

QByteArray packPartsLight(const PartsLightInfo &info)
{
    PackedWriter writer;
    // The version leads, and unpackPartsLight() accepts no other. The order after it must match
    // the reads there.
    writer.int32(2);
    writer.bytes += packLight(info.light);
    for (int value : {info.effectLayer, int(info.on), int(info.castsShadow)})
        writer.int32(value);
    return writer.bytes;
}

bool unpackPartsLight(const QByteArray &block, PartsLightInfo &info)
{
    PackedReader reader(block);
    int version = 0, layer = 0, on = 0, shadow = 0;
    LightRecord light;
    reader.int32(version);
    // The version is tested before the light is read, since another version may be laid out
    // differently.
    if (version != 2 || !readLight(reader, light))
        return false;
    reader.int32(layer);
    reader.int32(on);
    reader.int32(shadow);
    // A block that ends early leaves info unchanged.
    if (reader.ok())
        info = {light, layer, on != 0, shadow != 0};
    return reader.ok();
}

QByteArray packPartsShadows(const PartsRenderInfo &info)
{
    PackedWriter writer;
    // The leading 1 is the version of this block, counted apart from that of the light
    // description.
    for (int value : {1, int(info.noShadowOnOthers), int(info.noShadowOnSelf)})
        writer.int32(value);
    return writer.bytes;
}

bool unpackPartsShadows(const QByteArray &block, PartsRenderInfo &info)
{
    PackedReader reader(block);
    int version = 0, others = 0, self = 0;
    reader.int32(version);
    reader.int32(others);
    reader.int32(self);
    // A short block or a different version counts as having no switches, and info stays as it was.
    if (!reader.ok() || version != 1)
        return false;
    info = {others != 0, self != 0};
    return true;
}

} // namespace engine
