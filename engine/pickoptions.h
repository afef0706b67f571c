#pragma once
#include "engine/views.h"

/// What a ray may meet, where that isn't just what the pane shows.
struct PickOptions {
    int pane = 3;                      // whose display groups and left out parts count
    std::optional<int> hiddenLevels{}; // another `HiddenLevelsMode` than the chosen one
    bool allLayers = false;            // whatever the placement layer is
    bool wholeDesign = false;          // all that stands there, whatever any pane shows of it: none of the above counts
    std::optional<int> level{};        // another level than the current one, and the ray in its coordinates
};
std::vector<PickHit> Qmi_Select(int part, const Ray &ray, const PickOptions &options);
