#pragma once
// The lights of a light file or a scene preset as values, without an engine.

#include "engine/lights.h"

class IniFile;

struct StoredLight {
    QString name;
    LightRecord record;
    bool on = true;
    int shadeMode = 0;
};

/// Up to the first section that is missing.
std::vector<StoredLight> readLights(const IniFile &file);
IniFile writeLights(const std::vector<StoredLight> &lights);
