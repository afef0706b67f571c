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

/// Off: a spot is even up to its angle.
void Qmi_SetForceFallOff(bool on);
/// The exponent with which a spot fades towards its rim: slot 1 for panes of library 1, slot 2 for the others.
void Qmi_SetFallOff(int slot, double value);
/// Full strength up to inner × its angle, none beyond outer × its angle.
void Qmi_SetSpotLightCone(double inner, double outer);

// Lights

/// Switched off and without owner; it comes last.
int Qmi_CreateLight();
/// Light 0, the sun, is refused.
int Qmi_DelLight(int light);
/// Walk over all lights, those of parts too; -1 behind the last. A walk may delete what it meets.
int Qmi_GetTopLightIndex(QString *name = nullptr);
int Qmi_GetNextLightIndex(int light, QString *name = nullptr);
/// In the coordinates of the views. Setting takes the angles and works out the direction from them.
int Qmi_GetLight(int light, LightRecord &record, QString *name = nullptr);
int Qmi_SetLight(int light, const LightRecord &record, const QString &name);
/// Names need not be unique; the program finds its fixed lights by them.
QString Qmi_GetLightName(int light);
int Qmi_SetLightName(int light, const QString &name);
/// For the light of a part this is the part's switch.
bool Qmi_GetLightSwitch(int light);
int Qmi_SetLightSwitch(int light, bool on);
/// Lights of parts keep their switches.
void Qmi_OffAllLights();
/// The one whose symbol is marked; -1 none. Not recorded.
int Qmi_GetCurrentLight();
int Qmi_SetCurrentLight(int light);
/// One step of a drag, by point - from. A parallel light then comes from its symbol's new place.
int Qmi_MoveLight(int pane, int light, const Vec3 &point, const Vec3 &from);
/// The view along a spot or a parallel light; negative for a point light.
int Qmi_GetLightView(int light, View &view);

// Lights of parts

/// The link between a light and its part, from either side; -1 none. The light then moves with the part; one that the
/// part had before is deleted.
int Qmi_GetLightParts(int light);
int Qmi_GetPartsLightIndex(int part);
int Qmi_SetLightParts(int light, int part);
/// Aim and place relative to the part; negative when it owns no light.
int Qmi_SetPartsLightDirection(int part, double elevation, double azimuth, Vec3 &direction);
int Qmi_GetPartsLightDirection(int part, Vec3 &direction);
int Qmi_SetPartsLightLocation(int part, const Vec3 &location);
int Qmi_GetPartsLightLocation(int part, Vec3 &location);
/// 1 on, 0 off, negative when the part owns no light.
int Qmi_GetLightPartsSwitch(int part);
int Qmi_SetLightPartsSwitch(int part, bool on);
/// The description that is saved with a lamp, from which the program makes its light; negative without one. Setting it
/// leaves the light itself alone.
int Qmi_GetExtendLightInfoEx(int part, PartsLightInfo &info);
int Qmi_SetExtendLightInfoEx(int part, const PartsLightInfo &info);
/// Not active: a lamp that is for some parts lights its room, whatever its effect layer.
bool Qmi_GetPartsLightStatus();
void Qmi_SetPartsLightStatus(bool active);
/// 1 lights all that the light reaches; 0 of that only the shapes of the lamp's parent and of its children.
int Qmi_SetPartsLightEffectLayer(int part, int layer);
/// Both add to the parts that a lamp is for, which tell its room; mind the order of their arguments.
int Qmi_AddEffectiveLightParts(int litPart, int lightPart);
int Qmi_AddLightRefParts(int lightPart, int litPart);
/// Empties that list.
int Qmi_ClearLightPartsLink(int lightPart);
/// The lights that are for this very part: the lamps of a room.
std::vector<int> Qmi_GetLinkedPartsLightList(int litPart);

// Shadows

/// 0 the light casts shadows; any other number, none.
int Qmi_GetShadeModeForRayTrace(int light);
int Qmi_SetShadeModeForRayTrace(int light, int mode);
/// Holds for all below the part, up to one with switches of its own. Negative for a part without any.
int Qmi_GetExtendRenderInfoEx(int part, PartsRenderInfo &info);
int Qmi_SetExtendRenderInfoEx(int part, const PartsRenderInfo &info);
/// For the ray tracer's scene: the shape casts no shadow, or takes none. Neither recorded nor saved.
int Qmi_SetShapeNoLightShield(int model, int shape, bool on);
int Qmi_SetShapeNoDiffuse(int model, int shape, bool on);

// Light files

/// All lights with names, switches and owners.
int Qmi_SaveLightFile(const QString &path);
/// Replaces the scene's lights, and those of the lamps that it names. A damaged file changes nothing.
int Qmi_LoadLightFile(const QString &path);
