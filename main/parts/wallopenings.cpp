#include "main/parts/wallopenings.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/placement.h"

#include <set>

bool g_OpenWindowMode = false;

/// The part's box in fractions of the wall's length, thickness and height.
static Box3 boxInWall(const SceneObject &part, const SceneObject &wall)
{
    const glm::dmat4 toWall = glm::inverse(placementMatrix(wall.placement()));
    const Box3 whole = wall.ownBox();
    Box3 box{Vec3(INFINITY), Vec3(-INFINITY)};
    for (const Vec3 &corner : part.corners()) {
        const Vec3 point = (transformed(toWall, wall.fromView(corner)) - whole.min) / (whole.max - whole.min);
        box = {glm::min(box.min, point), glm::max(box.max, point)};
    }
    return box;
}

/// A thin door need not hit a thin wall exactly: half a thickness beside it is near enough.
static bool standsIn(const Box3 &box)
{
    const Vec3 middle = (box.min + box.max) / 2.0;
    return middle.x > 0 && middle.x < 1 && middle.y >= -0.5 && middle.y <= 1.5 && middle.z > 0 && middle.z < 1;
}

static bool fillsOpening(const Box3 &box, const WallParameter &wall)
{
    const Vec3 middle = (box.min + box.max) / 2.0;
    const double sill = wall.opening == 2 ? wall.openingSill : 0;
    return standsIn(box) && middle.x >= wall.openingLeft && middle.x <= wall.openingLeft + wall.openingWidth &&
           middle.z >= sill && middle.z <= sill + wall.openingHeight;
}

WallOpenings::WallOpenings(const SceneObject &moving) : m_part(moving)
{
    if (!g_OpenWindowMode || moving.isShape())
        return;
    // The part may belong to a room, while the walls that the user draws go to the chosen storey.
    const std::set models{Qmi_GetPartsModelIndex(moving.frame()), Qmi_GetPartsModelIndex(MDL_MAIN::GetAllocateParts())};
    for (const int model : models)
        for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
            Wall wall{SceneObject::Shape(model, shape), {}};
            if (Qmi_GetWallParameter(model, shape, wall.withoutPart) < 0)
                continue;
            if (fillsOpening(boxInWall(moving, wall.shape), wall.withoutPart))
                wall.withoutPart.opening = 0;
            m_walls.push_back(wall);
        }
}

void WallOpenings::AdjustWallShapesForPart() const
{
    for (const auto &[wall, withoutPart] : m_walls) {
        WallParameter parameter = withoutPart;
        if (standsIn(boxInWall(m_part, wall))) {
            Placement placement = m_part.placement();
            placement.rotation.z -= std::remainder(placement.rotation.z - wall.placement().rotation.z, 180);
            m_part.setPlacement(placement);

            const Box3 box = boxInWall(m_part, wall);
            const Vec3 low = glm::clamp(box.min, 0.0, 1.0), high = glm::clamp(box.max, 0.0, 1.0);
            parameter.opening = low.z < 1e-6 ? 1 : 2;
            parameter.openingLeft = low.x;
            parameter.openingWidth = high.x - low.x;
            parameter.openingSill = low.z;
            parameter.openingHeight = high.z - low.z;
        }
        WallParameter now;
        Qmi_GetWallParameter(wall.model, wall.shape, now);
        if (now != parameter)
            Qmi_SetWallParameter(wall.model, wall.shape, parameter);
    }
}
