#pragma once
// Lights of the scene and of parts, their shadows, light files.

#include "engine/basics.h"
#include "engine/views.h"
#include <QString>
#include <vector>

enum class LightKind { Parallel = 0, Point = 1, Spot = 2 };
struct Attenuation {
    double constant = 1, linear = 0, quadratic = 0;
    bool operator==(const Attenuation &) const = default;
};
struct LightRecord {
    Color3 diffuse, ambient;
    Vec3 direction;                    // in which the light shines
    Vec3 location;                     // mm
    double ambientRatio = 0;           // 0 to 1
    double elevation = 0, azimuth = 0; // where the light comes from, degrees
    double reserved = 0;               // carried unchanged
    double spotAngle = 30;             // 0 to 90, from the axis to the edge of the cone
    Attenuation attenuation;
    LightKind kind = LightKind::Parallel;
    bool operator==(const LightRecord &) const = default;
};
struct PartsLightInfo {
    LightRecord light;
    int effectLayer = 0;
    bool on = false, castsShadow = false;
};
struct PartsRenderInfo {
    bool noShadowOnOthers = false, noShadowOnSelf = false;
    bool operator==(const PartsRenderInfo &) const = default;
};

// How a light shines
void Qmi_SetForceFallOff(bool on);
void Qmi_SetFallOff(int slot, double value);
void Qmi_SetSpotLightCone(double inner, double outer);

// Lights
int Qmi_CreateLight();
int Qmi_DelLight(int light);
int Qmi_GetTopLightIndex(QString *name = nullptr);
int Qmi_GetNextLightIndex(int light, QString *name = nullptr);
int Qmi_GetLight(int light, LightRecord &record, QString *name = nullptr);
int Qmi_SetLight(int light, const LightRecord &record, const QString &name);
QString Qmi_GetLightName(int light);
int Qmi_SetLightName(int light, const QString &name);
bool Qmi_GetLightSwitch(int light);
int Qmi_SetLightSwitch(int light, bool on);
void Qmi_OffAllLights();
int Qmi_GetCurrentLight();
int Qmi_SetCurrentLight(int light);
int Qmi_MoveLight(int pane, int light, const Vec3 &point, const Vec3 &from);
int Qmi_GetLightView(int light, View &view);

// Lights of parts
int Qmi_GetLightParts(int light);
int Qmi_GetPartsLightIndex(int part);
int Qmi_SetLightParts(int light, int part);
int Qmi_SetPartsLightIndex(int part, int light);
int Qmi_SetPartsLightDirection(int part, double elevation, double azimuth, Vec3 &direction);
int Qmi_GetPartsLightDirection(int part, Vec3 &direction);
int Qmi_SetPartsLightLocation(int part, const Vec3 &location);
int Qmi_GetPartsLightLocation(int part, Vec3 &location);
int Qmi_GetLightPartsSwitch(int part);
int Qmi_SetLightPartsSwitch(int part, bool on);
int Qmi_GetExtendLightInfoEx(int part, PartsLightInfo &info);
int Qmi_SetExtendLightInfoEx(int part, const PartsLightInfo &info);
bool Qmi_GetPartsLightStatus();
void Qmi_SetPartsLightStatus(bool active);
int Qmi_SetPartsLightEffectLayer(int part, int layer);
int Qmi_AddEffectiveLightParts(int litPart, int lightPart);
int Qmi_AddLightRefParts(int lightPart, int litPart);
int Qmi_ClearLightPartsLink(int lightPart);
int Qmi_ClearLightRefParts(int lightPart);
std::vector<int> Qmi_GetLinkedPartsLightList(int litPart);

// Shadows
int Qmi_GetShadeModeForRayTrace(int light);
int Qmi_SetShadeModeForRayTrace(int light, int mode);
int Qmi_GetExtendRenderInfoEx(int part, PartsRenderInfo &info);
int Qmi_SetExtendRenderInfoEx(int part, const PartsRenderInfo &info);
int Qmi_SetShapeNoLightShield(int model, int shape, bool on);
int Qmi_SetShapeNoDiffuse(int model, int shape, bool on);

// Light files
int Qmi_SaveLightFile(const QString &path);
int Qmi_LoadLightFile(const QString &path);
