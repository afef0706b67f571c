/*
 * Gives parts and single shapes one interface by choosing the matching engine call for each
 * question. A wall that has been divided is the exception: its placement and box come from the
 * whole wall, and moving it goes through placeWholeWall. Placements are in the coordinates of
 * frame(), while shift, corners and viewBox work in those of the level being edited, with toView
 * and fromView leading between them.
 */
#include "main/core/sceneobject.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/coordinates.h"
#include "main/core/dividedwall.h"
#include "main/foundation/state.h"

bool SceneObject::exists() const { return isShape() ? shape >= 0 : Qmi_CheckPartsIndex(part) == 0; }

QString SceneObject::name() const { return isShape() ? Qmi_GetShapeName(model, shape) : Qmi_GetPartsName(part); }

Placement SceneObject::placement() const
{
    if (const auto wall = dividedWall(*this))
        return wall->placement;
    Placement placement;
    isShape() ? Qmi_GetShapeOffset(model, shape, placement) : Qmi_GetPartsOffset(part, placement);
    return placement;
}

void SceneObject::setPlacement(const Placement &to) const
{
    // An equal placement isn't written, so the engine sees no change where there is none.
    if (to == placement())
        return;
    if (const auto wall = dividedWall(*this))
        placeWholeWall(*wall, to);
    else
        isShape() ? Qmi_SetShapeOffset(model, shape, to) : Qmi_SetPartsOffset(part, to);
}

void SceneObject::shift(const Vec3 &way) const
{
    Placement to = placement();
    // The way is given in pane coordinates, which may be turned or scaled against the frame, so it
    // can't be added to the position directly.
    to.position = fromView(toView(to.position) + way);
    if (way != Vec3(0)) // the way there and back isn't exact
        setPlacement(to);
}

Placement SceneObject::realPlacement() const { return placementIn(placement(), frame(), asLevel(frame())); }

/// What has not changed stays to the last digit.
Placement SceneObject::fromReal(const Placement &to) const
{
    return to == realPlacement() ? placement() : placementIn(to, asLevel(frame()), frame());
}

Vec3 SceneObject::positionAt(const Placement &placement) const
{
    ShapeParameters parameters;
    if (isShape())
        Qmi_GetShapeParameters(model, shape, parameters);
    // For a part the parameters keep their default value, and positionPoint gets that.
    return transformed(placementMatrix(placement), positionPoint(parameters));
}

Box3 SceneObject::ownBox() const
{
    if (const auto wall = dividedWall(*this))
        return wall->box;
    Box3 box;
    isShape() ? Qmi_GetShapeBoundary(model, shape, BoxFrame::Own, box) : Qmi_GetPartsDefBoundary(part, box);
    return box;
}

HandleSwitches SceneObject::handles() const
{
    HandleSwitches on{7, 7, 7};
    if (isShape())
        Qmi_GetShapeHandleControlSW(model, shape, on[0], on[1], on[2]);
    else
        Qmi_GetPartsHandleControlSW(part, on[0], on[1], on[2]);
    return on;
}

void SceneObject::setLocked(bool locked) const
{
    // Unlocking switches on all axes. A mask that allowed some of them before isn't brought back.
    const int on = locked ? 0 : 7;
    for (const SceneObject &piece : withAllPieces({*this}))
        isShape() ? Qmi_SetShapeHandleControlSW(model, piece.shape, on, on, on)
                  : Qmi_SetPartsHandleControlSW(part, on, on, on);
}

int SceneObject::frame() const
{
    // A negative answer, for a part without a parent, becomes part 0.
    if (!isShape())
        return std::max(0, Qmi_GetParentPartsIndex(part));
    const int level = EditSelection.CurrentParts;
    // Several parts can show the same model. The one being edited goes first, since its
    // coordinates are the ones on screen; otherwise the first parent of the model serves.
    return Qmi_GetPartsModelIndex(level) == model ? level : Qmi_GetModelParentPartsIndex(model, 0);
}

Vec3 SceneObject::toView(Vec3 point) const
{
    Qmi_TransferPoints({&point, 1}, frame(), asLevel(EditSelection.CurrentParts));
    return point;
}

Vec3 SceneObject::fromView(Vec3 point) const
{
    Qmi_TransferPoints({&point, 1}, asLevel(EditSelection.CurrentParts), frame());
    return point;
}

std::array<Vec3, 8> SceneObject::corners() const
{
    const Box3 box = ownBox();
    const glm::dmat4 matrix = placementMatrix(placement());
    std::array<Vec3, 8> corners;
    // Number 5 is binary 101 and takes the upper X, the lower Y and the upper Z.
    for (int i = 0; i < 8; ++i)
        corners[i] = transformed(matrix, glm::mix(box.min, box.max, glm::bvec3(i & 1, i & 2, i & 4)));
    Qmi_TransferPoints(corners, frame(), asLevel(EditSelection.CurrentParts));
    return corners;
}

Box3 SceneObject::viewBox() const
{
    const auto points = corners();
    // Starts from a real corner; an empty box at zero would draw the origin in.
    Box3 box{points[0], points[0]};
    for (const Vec3 &point : points)
        box = {glm::min(box.min, point), glm::max(box.max, point)};
    return box;
}

bool isPartWithin(int part, int top)
{
    // Climbs until it meets `top` or runs out of parents, which leaves a negative number. A
    // negative `part` therefore lies within nothing.
    while (part >= 0 && part != top)
        part = Qmi_GetParentPartsIndex(part);
    return part >= 0;
}
