#pragma once
// The lights as the palette lists them: those of the scene, and the lamps by storey and room.

#include <QString>
#include <vector>

struct LightGroup {
    QString caption;
    std::vector<int> lights; // all that lie below it
    std::vector<LightGroup> below;
    bool isLight = false;
    bool operator==(const LightGroup &) const = default;
};

/// Without empty ones.
std::vector<LightGroup> lightGroups();
