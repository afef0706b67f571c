#include "main/core/partqueries.h"

#include "engine/scene.h"

std::vector<int> childrenOf(int part)
{
    std::vector<int> children(std::max(Qmi_GetChildPartsNum(part), 0));
    for (int i = 0; int &child : children)
        child = Qmi_GetChildPartsIndex(part, i++);
    return children;
}

bool isHiddenLevel(int part)
{
    int display = 1;
    Qmi_GetPartsDisp(part, display);
    return display == 0;
}

std::optional<int> firstRoomOf(const std::vector<PickHit> &hits)
{
    for (const PickHit &hit : hits)
        for (int part = hit.part; part > 0; part = Qmi_GetParentPartsIndex(part))
            if (int id = -1, flags = 0; Qmi_GetWorkPartsID(part, id, flags) >= 0 && flagsTellRoom(flags))
                return part;
    return {};
}
