#pragma once
// What new shapes get that is not dragged: heights, thicknesses, the plane they stand on, the part they go into.

#include <QString>

/// How high a shape becomes that is dragged in an orthographic pane. The numbers are stored.
enum class HeightRule { Fixed, AsWalls, LongerSide, ShorterSide, MeanOfSides };

/// Millimetres; the settings keep them in metres.
struct ShapeCreationDefaults {
    HeightRule ModelDefaultHeightSW = HeightRule::MeanOfSides;
    double ModelDefaultHeight = 1000;
    double WallDefaultHeight = 2700, WallDefaultThickness = 100;
    double FloorDefaultHeight = 100;
    bool UseDefaultOnPerse[2] = {true, true}; // walls, slabs: no height is dragged in the perspective pane either
    bool operator==(const ShapeCreationDefaults &) const = default;
};
extern ShapeCreationDefaults g_CreationDefaults;

namespace MDL_MAIN
{
void LoadCreationDefaults();
void SaveCreationDefaults();
/// The base planes, their sides and the way of placing, which stand in foundation/grid.h.
void LoadAllocateBase();
void SaveAllocateBase();

/// A stored number, always with a decimal point. What is no number is logged and gives the fallback.
double StringToFloat(const QString &text, double fallback);
} // namespace MDL_MAIN
