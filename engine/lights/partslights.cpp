// Lights that belong to parts: the link, the place relative to the part, what they light, their descriptions.

#include "engine/core/state.h"
#include "engine/lights/scenelights.h"
#include "engine/scene.h"
#include "engine/scene/tree.h"

#include <algorithm>

using namespace engine;

namespace
{

// Null when the part owns no light, which the getters below turn into -1.
const LightData *lightOf(int part)
{
    const int light = Qmi_GetPartsLightIndex(part);
    return light < 0 ? nullptr : scene().lights.get(light);
}

/// Changes the record of the part's light, which is relative to the part.
template <class F> int editRecord(int part, F &&change)
{
    // The change works on the stored record without any matrix, so its values must already be in
    // the part's coordinates.
    const int light = Qmi_GetPartsLightIndex(part);
    if (light < 0)
        return -1;
    edit(&SceneData::lights, light, [&](LightData &changed) { change(changed.record); });
    return 0;
}

// Both public functions for adding come here, each with its arguments put in this order. Both
// parts must exist. One that is already listed counts as success and makes no edit, so the list
// holds no duplicates from here.
int addLitPart(int lightPart, int litPart)
{
    const PartData *owner = scene().parts.get(lightPart);
    if (!owner || !scene().parts.get(litPart))
        return -1;
    if (std::find(owner->litParts.begin(), owner->litParts.end(), litPart) != owner->litParts.end())
        return 0;
    return editPart(lightPart, [&](PartData &part) { part.litParts.push_back(litPart); });
}

} // namespace

// -1 stands both for a missing light and for one without owner.
int Qmi_GetLightParts(int light)
{
    const LightData *found = scene().lights.get(light);
    return found ? found->part : -1;
}

// The link is stored in the light alone, so finding it from the part's side means a walk over the
// lights.
int Qmi_GetPartsLightIndex(int part)
{
    const auto &lights = scene().lights;
    // Lights of the scene carry a negative owner; without this test, asking for -1 would find one
    // of them.
    if (part >= 0)
        for (int i = lights.next(0); i >= 0; i = lights.next(i + 1))
            if (lights.get(i)->part == part)
                return i;
    return -1;
}

// Light 0 stays with the scene. Part -1 frees the light. The light does not move in the scene; its
// record is rewritten for the new owner.
int Qmi_SetLightParts(int light, int part)
{
    const LightData *found = scene().lights.get(light);
    if (!found || light == 0 || part < -1 || (part >= 0 && !scene().parts.get(part)))
        return -1;
    // Must come before the deletion below: the light found there would otherwise be this very one.
    if (found->part == part)
        return 0;
    if (const int former = Qmi_GetPartsLightIndex(part); former >= 0)
        erase(&SceneData::lights, former);
    // Taken while the old owner still holds, since the record is relative to it.
    const LightRecord inScene = lightInScene(scene(), *found);
    edit(&SceneData::lights, light, [&](LightData &changed) {
        // For an unrotated part at (1000, 0, 0), a light at (1000, 0, 2500) in the scene gets the
        // location (0, 0, 2500). In a flat part it goes to the part's origin.
        changed.record = part < 0 ? inScene : movedInto(worldMatrix(scene(), part), inScene, Vec3(0));
        changed.part = part;
    });
    return 0;
}

int Qmi_SetPartsLightDirection(int part, double elevation, double azimuth, Vec3 &direction)
{
    if (!std::isfinite(elevation) || !std::isfinite(azimuth))
        return -1;
    // Angles and direction are set together so that they agree. The caller's direction is filled
    // in the same step and stays untouched when the part owns no light.
    return editRecord(part, [&](LightRecord &record) {
        record.elevation = elevation;
        record.azimuth = azimuth;
        direction = record.direction = lightDirection(elevation, azimuth);
    });
}

int Qmi_GetPartsLightDirection(int part, Vec3 &direction)
{
    const LightData *light = lightOf(part);
    if (!light)
        return -1;
    // Worked out from the angles, which lead, and not taken from the stored direction.
    direction = lightDirection(light->record.elevation, light->record.azimuth);
    return 0;
}

int Qmi_SetPartsLightLocation(int part, const Vec3 &location)
{
    if (!std::isfinite(location.x + location.y + location.z))
        return -1;
    return editRecord(part, [&](LightRecord &record) { record.location = location; });
}

int Qmi_GetPartsLightLocation(int part, Vec3 &location)
{
    const LightData *light = lightOf(part);
    if (!light)
        return -1;
    location = light->record.location;
    return 0;
}

int Qmi_GetLightPartsSwitch(int part)
{
    const LightData *light = lightOf(part);
    return light ? int(light->on) : -1;
}

// Without a light the index is -1, which the called function answers with -1.
int Qmi_SetLightPartsSwitch(int part, bool on) { return Qmi_SetLightSwitch(Qmi_GetPartsLightIndex(part), on); }

// Info is left as it was when the part has no readable description.
int Qmi_GetExtendLightInfoEx(int part, PartsLightInfo &info)
{
    return unpackPartsLight(ReadPartsExtendBlock(part, PartLightBlock), info) ? 0 : -1;
}

int Qmi_SetExtendLightInfoEx(int part, const PartsLightInfo &info)
{
    // Numbers that are not finite must not get into the block that is saved with the part.
    if (!isSound(info.light))
        return -1;
    return editPart(part, [&](PartData &changed) { changed.blocks[PartLightBlock] = packPartsLight(info); });
}

bool Qmi_GetPartsLightStatus() { return state().view.lightsFollowLayers; }
void Qmi_SetPartsLightStatus(bool active) { state().view.lightsFollowLayers = active; }

// Kept in the part itself, where lightReach() looks it up; the effect layer in the part's light
// description is a separate value and does not change.
int Qmi_SetPartsLightEffectLayer(int part, int layer)
{
    if (layer != 0 && layer != 1)
        return -1;
    return editPart(part, [&](PartData &changed) { changed.lightEffectLayer = layer; });
}

int Qmi_AddEffectiveLightParts(int litPart, int lightPart) { return addLitPart(lightPart, litPart); }
int Qmi_AddLightRefParts(int lightPart, int litPart) { return addLitPart(lightPart, litPart); }
int Qmi_ClearLightPartsLink(int lightPart)
{
    return editPart(lightPart, [](PartData &part) { part.litParts.clear(); });
}

// The indices come in the order of the walk. The lists are kept at the lamps, so each light's
// owner has to be searched. A lamp that has no light at present does not appear.
std::vector<int> Qmi_GetLinkedPartsLightList(int litPart)
{
    const SceneData &s = scene();
    std::vector<int> lights;
    if (!s.parts.get(litPart))
        return lights;
    for (int i = s.lights.next(0); i >= 0; i = s.lights.next(i + 1))
        if (const PartData *owner = s.parts.get(s.lights.get(i)->part))
            if (std::find(owner->litParts.begin(), owner->litParts.end(), litPart) != owner->litParts.end())
                lights.push_back(i);
    return lights;
}

int Qmi_GetExtendRenderInfoEx(int part, PartsRenderInfo &info)
{
    // Cleared first, so a part without switches of its own leaves both off, not the caller's old
    // values.
    info = {};
    return unpackPartsShadows(ReadPartsExtendBlock(part, PartShadowBlock), info) ? 0 : -1;
}

// The block is written even when both switches are off. The part then has switches of its own and
// no longer takes those from above.
int Qmi_SetExtendRenderInfoEx(int part, const PartsRenderInfo &info)
{
    return editPart(part, [&](PartData &changed) { changed.blocks[PartShadowBlock] = packPartsShadows(info); });
}

namespace
{
// The member pointer picks the switch, so the other one for the same shape is left alone.
int setShapeShadow(int model, int shape, bool PartsRenderInfo::*which, bool on)
{
    const ModelData *data = scene().models.get(model);
    if (!data || shape < 0 || shape >= int(data->shapes.size()))
        return -1;
    // Stored under the shape's id, not its position in the model. It belongs to the view state and
    // bypasses editPart().
    state().view.shapeShadows[data->shapes[shape]->id].*which = on;
    return 0;
}
} // namespace

int Qmi_SetShapeNoLightShield(int model, int shape, bool on)
{
    return setShapeShadow(model, shape, &PartsRenderInfo::noShadowOnOthers, on);
}
int Qmi_SetShapeNoDiffuse(int model, int shape, bool on)
{
    return setShapeShadow(model, shape, &PartsRenderInfo::noShadowOnSelf, on);
}
