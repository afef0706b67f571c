#include "main/lights/defaultlights.h"

#include "engine/data/scenedata.h"
#include "engine/lights.h"

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
LightRecord fillLight(double diffuse, double ambientRatio, const Vec3 &location, LightKind kind)
{
    LightRecord record;
    record.diffuse = {diffuse, diffuse, diffuse};
    record.ambient = {0.235, 0.235, 0.235};
    record.location = location;
    record.ambientRatio = ambientRatio;
    record.elevation = -65;
    record.azimuth = 150;
    record.kind = kind;
    return record;
}

int setLight(int light, const LightRecord &record, const QString &name, int shadeMode)
{
    light = light < 0 ? Qmi_CreateLight() : light;
    Qmi_SetLight(light, record, name);
    Qmi_SetShadeModeForRayTrace(light, shadeMode);
    return light;
}
} // namespace

void LIT_MAIN::SetDefaultLight()
{
    const LightData sun = *newScene().lights.get(0);
    Qmi_SetLight(0, sun.record, sun.name);
}

int LIT_MAIN::SetFillLightDefaults(int light)
{
    SetDefaultLight();
    return setLight(light, fillLight(0.4, 0.07, {-0.40558, -0.579228, 0.707107}, LightKind::Parallel), u"補助光源"_s,
                    3);
}

int LIT_MAIN::SetFillLight2Defaults(int light)
{
    return setLight(light, fillLight(0.12, 0.05, {315000, -66000, 298700}, LightKind::Point), u"補助光源2"_s, 1);
}

void LIT_MAIN::ResetLights()
{
    for (int light = Qmi_GetNextLightIndex(0); light > 0; light = Qmi_GetNextLightIndex(light))
        if (Qmi_GetLightParts(light) < 0)
            Qmi_DelLight(light);
    for (const int light : {0, SetFillLightDefaults(), SetFillLight2Defaults()})
        Qmi_SetLightSwitch(light, true);
    Qmi_SetCurrentLight(-1);
}
