#pragma once
// Small questions about the part that the pointer has met.

#include "engine/scene.h"

namespace Furnishing
{

/// Whether the test holds for the part or for one above it.
template <class Test> bool liesIn(int part, Test test)
{
    for (; part > 0; part = Qmi_GetParentPartsIndex(part))
        if (test(part))
            return true;
    return false;
}

/// A door, a window or another fixture that the floor plan has put in.
inline bool isFitting(int part)
{
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    return flags != -1 && flags & 8;
}

/// A wall, floor or roof of the floor plan.
inline bool isBuildingElement(int part)
{
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    return id != -1 && !isFitting(part);
}

} // namespace Furnishing
