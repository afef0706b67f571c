#pragma once
// The frame around the selected object and the handles on it. Drawing and picking take them from here.

#include "engine/core/state.h"

namespace engine
{

/// From a part's own coordinates into those of the views on the current level, or on another.
glm::dmat4 viewMatrix(int part, std::optional<int> level = {});

struct SelectionFrame {
    Box3 box;               // before the object's scale or size
    glm::dmat4 matrix{1.0}; // from there into the coordinates of the views
    Vec3 axes[3];           // its axes in the coordinates of the views, unit vectors
};
/// The selected part, shape or sensor; nothing when none is selected.
std::optional<SelectionFrame> selectionFrame();

struct SelectionHandle {
    HandleHit hit;
    Vec3 point;                        // its middle
    Vec3 direction;                    // outwards; for turning the axis
    double pixel = 1;                  // mm of a pane pixel at this place
    static constexpr double reach = 8; // pixels around the middle in which the mouse takes it
};
/// The handles that are shown at the moment, for a pane. Their size on the screen is always the same.
std::vector<SelectionHandle> selectionHandles(const SelectionFrame &frame, int pane);

/// The pane that a ray of the mouse comes from.
int paneOfRay(const Ray &ray);
/// The side of a box that the ray meets first: 0 and 1 lower and upper X, 2 and 3 Y, 4 and 5 Z; -1 none.
int boxSide(const Box3 &box, const glm::dmat4 &matrix, const Ray &ray);

} // namespace engine
