#include "main/core/partqueries.h"

#include "engine/shapes.h"
#include "main/foundation/state.h"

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

std::vector<PickHit> pickEverywhere(const Ray &ray, int pane)
{
    Qmi_SetAllocateLayer(0);
    std::vector<PickHit> hits = Qmi_Select(EditSelection.CurrentParts, ray, pane);
    Qmi_SetAllocateLayer(g_PlacementLayer);
    return hits;
}

bool isFitting(int part)
{
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    return flags != -1 && flags & FittingFlag;
}

bool isBuildingElement(int part)
{
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    return id != -1 && !isFitting(part);
}

bool isTopOfWall(const PickHit &hit)
{
    return hit.normal.z > 0.5 && (Qmi_GetShapeType(hit.model, hit.shape) == int(ShapeKind::Wall) ||
                                  Qmi_GetShapeName(hit.model, hit.shape).endsWith(u'壁'));
}

bool isOnDrawnRoof(const PickHit &hit)
{
    return hit.normal.z >= -0.5 && Qmi_GetShapeType(hit.model, hit.shape) == int(ShapeKind::Roof);
}
