#pragma once
// The lights of the scene, and those that parts own. A lamp carries the description of its light; the light itself is
// made from it whenever the lamp is opened, placed or pasted, and every change goes back into the description.

#include "engine/lights.h"

#include <QObject>

namespace LIT_MAIN
{

/// In the engine's order, light 0 first.
std::vector<int> allLights();
/// As the user reads it: light 0 is "太陽光源".
QString shownName(int light);
/// Neither the sun, nor a fill light, nor that of a lamp.
bool isAddedByUser(int light);
/// The sun and the first fill light are neither deleted, renamed nor given another kind.
bool isProtected(int light);
/// A parallel one that is switched on.
int CreateNewLight(const QString &name);
/// A lamp remembers it.
void SetLightSwitch(int light, bool on);
void SetRayTraceShadeMode(int light, LightKind kind, bool castsShadow);
inline bool GetCastsShadow(int light) { return Qmi_GetShadeModeForRayTrace(light) == 0; }

/// In a house of the floor plan, lamps are for rooms.
void UpdatePartsLightStatus();
/// Makes the lights of the part and of all below it, in the place of those they had. A negative part is the root.
void UpdatePartsLights(int part, bool recurse = true);
int CreatePartsLight(int part, const PartsLightInfo &info);
/// The light of a lamp with place and aim relative to it.
LightRecord relativeRecord(int light);
/// Writes the light as it is now into its lamp. False for a light of the scene.
bool StorePartsLightInfo(int light);

/// The rooms of a storey's interior layer.
std::vector<int> roomsOf(int layer);
/// Names the lamp's light after its room, and notes that room; -1 for none.
void NamePartsLight(int room, int part);
void RecordLightRoom(int light, int room);
void ClearLightPartsTable();
/// The room that the floor plan has named, else the one in which the lamp is; -1 for none.
int GetLightRoom(int light);

} // namespace LIT_MAIN

class LightEvents : public QObject
{
    Q_OBJECT
signals:
    /// The user has changed values or switches of lights: whoever shows them reads them again.
    void edited();
    /// Among them the sun or a fill light.
    void sunEdited();
};
LightEvents &lightEvents();
