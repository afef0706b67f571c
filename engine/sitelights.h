#pragma once
#include "engine/lights.h"

/// The same as Qmi_GetLight and Qmi_SetLight in the coordinates of the whole design, whatever level the views show: for
/// the sun, and for lights that go from one design into another.
int Qmi_GetSiteLight(int light, LightRecord &record, QString *name = nullptr);
int Qmi_SetSiteLight(int light, const LightRecord &record, const QString &name);
