#pragma once
// Marks on the shapes for the ray tracer's scene. They are neither recorded nor saved.

#include "engine/lights.h"

enum ElementCode : quint32 {
    NoElement = 0,
    ElementOfKind7 = 101,
    RoofElement = 102,
    RoomElement = 103,
    BelowHouseElement = 104,
    HouseElement = 105,
    InteriorElement = 300,
    CeilingElement = 303,
    FittingElement = 501,
};
constexpr quint32 NotShownMark = 0x20000000, NoWorkPartMark = 0x80000000;

/// Gives every shape of the part and below it its element's code and the two marks.
void SetCeilingRenderFlags(int part, ElementCode inherited = NoElement, bool parentShown = true);
/// Hands the shadow switches of parts down to the shapes, as far as the next part that has its own.
void SetNoLightShield(int part, PartsRenderInfo inherited = {});

namespace RX_MAIN
{
/// Asks the engine to divide the faces of the rooms for its lighting, or to make them whole again.
void FindHouseStructureParts(bool divide);
} // namespace RX_MAIN
