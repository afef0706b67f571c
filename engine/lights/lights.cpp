// The lights of the scene: records, names, switches, and moving them in the views.

#include "engine/core/state.h"
#include "engine/lights/scenelights.h"
#include "engine/sitelights.h"

using namespace engine;

namespace
{
// Null for an index without a light; the functions below use this as their test for existence.
const LightData *light(int index) { return scene().lights.get(index); }

// Both walking functions end up here. Negative starts count as 0, so asking for the one after -1
// gives the first light. At the end of the walk the name is left untouched.
int next(int index, QString *name)
{
    const int found = scene().lights.next(std::max(index, 0));
    if (found >= 0 && name)
        *name = light(found)->name;
    return found;
}
} // namespace

void Qmi_SetForceFallOff(bool on) { state().view.spotFallOff.on = on; }

void Qmi_SetFallOff(int slot, double value)
{
    // Other slots and values that are not finite are ignored without a word to the caller.
    if ((slot == 1 || slot == 2) && std::isfinite(value))
        state().view.spotFallOff.exponents[slot] = value;
}

void Qmi_SetSpotLightCone(double inner, double outer)
{
    // Checked together, so that the pair is changed as a whole or not at all.
    if (!std::isfinite(inner) || !std::isfinite(outer))
        return;
    state().view.spotFallOff.inner = inner;
    state().view.spotFallOff.outer = outer;
}

int Qmi_CreateLight()
{
    LightData added;
    // Gives the new record a direction that agrees with its angles.
    added.record = withDirection({});
    return create(&SceneData::lights, std::move(added));
}

int Qmi_DelLight(int index)
{
    if (index <= 0 || !light(index))
        return -1;
    erase(&SceneData::lights, index);
    return 0;
}

int Qmi_GetTopLightIndex(QString *name) { return next(0, name); }
int Qmi_GetNextLightIndex(int index, QString *name) { return next(index + 1, name); }

// The level chooses the coordinates: the current part for Qmi_GetLight(), 0 for
// Qmi_GetSiteLight(). On failure neither record nor name is touched.
static int get(int index, LightRecord &record, QString *name, int level)
{
    const LightData *found = light(index);
    if (!found)
        return -1;
    record = lightInViews(*found, level);
    if (name)
        *name = found->name;
    return 0;
}

// The way back from get(), and it needs the same level: a record read at one level and set at
// another would move the light.
static int set(int index, const LightRecord &record, const QString &name, int level)
{
    const LightData *found = light(index);
    if (!found || !isSound(record))
        return -1;
    const glm::dmat4 owner = partToViews(found->part, level);
    edit(&SceneData::lights, index, [&](LightData &changed) {
        // The direction in the given record is overwritten from its angles before the matrix is
        // applied. If the owner is flat and no place can be found, the light keeps its old
        // location.
        changed.record = movedInto(owner, withDirection(record), changed.record.location);
        changed.name = name;
    });
    return 0;
}

int Qmi_GetLight(int index, LightRecord &record, QString *name)
{
    return get(index, record, name, state().selection.currentPart);
}
int Qmi_SetLight(int index, const LightRecord &record, const QString &name)
{
    return set(index, record, name, state().selection.currentPart);
}
int Qmi_GetSiteLight(int index, LightRecord &record, QString *name) { return get(index, record, name, 0); }
int Qmi_SetSiteLight(int index, const LightRecord &record, const QString &name) { return set(index, record, name, 0); }

QString Qmi_GetLightName(int index) { return light(index) ? light(index)->name : QString(); }

int Qmi_SetLightName(int index, const QString &name)
{
    return edit(&SceneData::lights, index, [&](LightData &changed) { changed.name = name; }) ? 0 : -1;
}

bool Qmi_GetLightSwitch(int index) { return light(index) && light(index)->on; }

// A switch that already stands right makes no edit. For a missing light the test fails, and edit()
// then leads to -1.
int Qmi_SetLightSwitch(int index, bool on)
{
    if (light(index) && light(index)->on == on)
        return 0;
    return edit(&SceneData::lights, index, [&](LightData &changed) { changed.on = on; }) ? 0 : -1;
}

void Qmi_OffAllLights()
{
    for (int i = scene().lights.next(0); i >= 0; i = scene().lights.next(i + 1))
        if (light(i)->part < 0)
            Qmi_SetLightSwitch(i, false);
}

// The mark may outlast its light, since deleting does not clear it; so it is checked at each
// query.
int Qmi_GetCurrentLight()
{
    const int current = state().view.currentLight;
    return light(current) ? current : -1;
}

int Qmi_SetCurrentLight(int index)
{
    // -1 is let through, as it takes the mark away.
    if (index != -1 && !light(index))
        return -1;
    state().view.currentLight = index;
    return 0;
}

// Reads and writes through the view coordinates, so the step applies there even when the light
// belongs to a part.
int Qmi_MoveLight(int, int index, const Vec3 &point, const Vec3 &from)
{
    LightRecord record;
    QString name;
    if (Qmi_GetLight(index, record, &name) < 0)
        return -1;
    if (record.kind == LightKind::Parallel) {
        // A parallel light has no place of its own, so its symbol is moved and the light aimed
        // from there at the middle. With the middle at 0, a symbol at (0, 0, 1000) and a step of
        // (1000, 0, 0), the direction is (-1000, 0, -1000), which means elevation 45. Setting the
        // light brings the direction back to unit length.
        setDirection(record, shownMiddle() - (lightSymbolPlace(record) + point - from));
    } else {
        record.location += point - from;
    }
    return Qmi_SetLight(index, record, name);
}

// A point light shines all round and so has no view. A parallel light is looked along from its
// symbol.
int Qmi_GetLightView(int index, View &view)
{
    LightRecord record;
    if (Qmi_GetLight(index, record) < 0 || record.kind == LightKind::Point)
        return -1;
    view.eye = lightSymbolPlace(record);
    view.direction = record.direction;
    view.bank = 0;
    // At least 1 mm, so that the distance does not become 0 when the light stands in the middle of
    // what is shown.
    view.distance = std::max(glm::distance(view.eye, shownMiddle()), 1.0);
    return 0;
}

// A missing light gives -1, which a caller cannot tell from a stored mode of -1.
int Qmi_GetShadeModeForRayTrace(int index) { return light(index) ? light(index)->shadowMode : -1; }

int Qmi_SetShadeModeForRayTrace(int index, int mode)
{
    return edit(&SceneData::lights, index, [&](LightData &changed) { changed.shadowMode = mode; }) ? 0 : -1;
}
