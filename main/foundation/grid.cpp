#include "main/foundation/grid.h"

#include "engine/views.h"

int g_GridDivision = 10;
Vec3 g_BasePlane{0, 0, 0};
glm::ivec3 g_BaseDir{1, -1, 1};
AllocateType g_AllocateType = OnObjects;
int PersAxis = 0;
bool g_DragSizeTilt = false;

double snapStep() { return Qmi_GetGridMode() & GridSnaps ? Qmi_GetGridInterval() / std::max(1, g_GridDivision) : 0; }

Vec3 RX_MAIN::SnapToGrid(const Vec3 &point, Snap which, int axis)
{
    const double step = snapStep();
    Vec3 snapped = step > 0 ? Qmi_AdjustToGrid(point, step) : point;
    for (int i = 0; i < 3; ++i)
        if (which != Snap::All && (i == axis) != (which == Snap::OnlyAxis))
            snapped[i] = point[i];
    return snapped;
}
