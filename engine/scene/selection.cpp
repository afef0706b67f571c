/*
 * Keeps the selection of the scene in `state().selection` and answers what a ray hits of it.
 * Selecting a part clears the shape and selecting a shape clears the part, so at most one of them
 * is set. The handle functions derive their geometry from selectionFrame() at each call and fail
 * with -1 where it gives none.
 */
#include "engine/scene.h"

#include "engine/placement.h"
#include "engine/scene/handles.h"
#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"

using namespace engine;

// --- What is selected

int Qmi_SelectParts(int part)
{
    if (part != -1 && !scene().parts.get(part))
        return -1;
    SelectionState &selection = state().selection;
    selection.part = part;
    selection.shape = {};
    return 0;
}

int Qmi_SelectShape(int model, int shape)
{
    if (shape != -1 && !shapeOf(model, shape))
        return -1;
    SelectionState &selection = state().selection;
    selection.part = -1;
    selection.model = model;
    selection.shape = HeldShape(model, shape);
    return 0;
}

void Qmi_SetHandleControlSW(int move, int rotate, int scale)
{
    int *handles = state().selection.handles;
    handles[0] = move & 7;
    handles[1] = rotate & 7;
    handles[2] = scale & 7;
}

void Qmi_SetHandleSW(bool on) { state().selection.handlesShown = on; }

// --- Handles

int Qmi_GetHandleInfo(HandleInfo &info)
{
    const auto frame = selectionFrame();
    if (!frame)
        return -1;
    info.frame = frame->box;
    for (int axis = 0; axis < 3; ++axis)
        info.axes[axis] = frame->axes[axis];
    return 0;
}

// The handle closest to the ray wins, not the one nearest to the viewer. Handles behind the ray's
// origin are left out.
int Qmi_SelectHandle(const Ray &ray, HandleHit &hit)
{
    const auto frame = selectionFrame();
    const double length = glm::length(ray.direction);
    if (!frame || length == 0)
        return -1;
    const Vec3 direction = ray.direction / length;
    double nearest = std::numeric_limits<double>::max();
    bool found = false;
    for (const SelectionHandle &handle : selectionHandles(*frame, paneOfRay(ray))) {
        const double ahead = glm::dot(handle.point - ray.origin, direction);
        // Divided by `pixel` to be comparable with `reach`.
        const double aside = glm::length(handle.point - ray.origin - ahead * direction) / handle.pixel;
        if (ahead > 0 && aside <= SelectionHandle::reach && aside < nearest) {
            nearest = aside;
            hit = handle.hit;
            found = true;
        }
    }
    if (found)
        return 0;
    if (boxSide(frame->box, frame->matrix, ray) < 0)
        return -1;
    // The box was hit but no handle: success with an empty hit.
    hit = {};
    return 0;
}

// `axis` must have length 1. With a frame from -50 to 50, size 1 and number 1, a target 80 along
// the axis gives way 30, size 1.3 and a position moved by 15: the far side stays at -50.
void Qmi_RelocateBySize(const Vec3 &position, const Vec3 &size, const Vec3 &axis, const Box3 &frame, int number,
                        const Vec3 &target, double step, Vec3 &newPosition, Vec3 &newSize)
{
    newPosition = position;
    newSize = size;
    const int k = std::abs(number) - 1;
    if (k < 0 || k > 2)
        return;
    const double grabbed = number > 0 ? frame.max[k] : frame.min[k], fixed = number > 0 ? frame.min[k] : frame.max[k];
    const double extent = grabbed - fixed;
    if (extent == 0)
        return;
    double way = glm::dot(target - position, axis) - size[k] * grabbed;
    if (step > 0)
        way = std::round(way / step) * step;
    // Keeps an extent of at least 0.1 and the sign of the size, so dragging past the fixed side
    // neither flattens nor mirrors.
    const double wanted = size[k] + way / extent, least = 0.1 / std::abs(extent);
    newSize[k] = size[k] < 0 ? std::min(wanted, -least) : std::max(wanted, least);
    newPosition = position + axis * fixed * (size[k] - newSize[k]);
}

int Qmi_GetSelectBoundary(int part, const Ray &ray)
{
    Box3 box;
    if (Qmi_GetPartsDefBoundary(part, box) < 0)
        return -1;
    static constexpr int sides[] = {4, 5, 0, 1, 2, 3}; // -X, +X, -Y, +Y, bottom, top
    const int side = boxSide(box, viewMatrix(part), ray);
    return side < 0 ? -1 : sides[side];
}
