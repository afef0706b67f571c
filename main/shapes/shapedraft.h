#pragma once
// A shape while it is being dragged into being: a base on a plane, a height over it. It tells its outline and its
// measures, and in the end becomes a shape of the scene.

#include "engine/shapes.h"

#include <optional>
#include <span>
#include <vector>

/// What one of the commands ModelCreate(0), (1) … draws.
struct CreationKind {
    static constexpr int Slab = 99; // a floor or ceiling: a box with a name and a thickness of its own

    int command; // 11 belongs to the plug-ins
    int number;  // a ShapeKind, or Slab
    const char *guide;
    int corners = 0; // of a round outline; 0: the dragged rectangle or the band of a wall
    bool hasTopRatio = false;

    ShapeKind shape() const { return number == Slab ? ShapeKind::Box : ShapeKind(number); }
};
std::span<const CreationKind> creationKinds();

/// The axes along which an orthographic pane looks to the right, up, and into the picture.
struct PaneAxes {
    int first, second, across;
};
PaneAxes paneAxes(int pane);

/// All points are in the coordinates of the views.
struct ShapeDraft {
    const CreationKind *kind = nullptr;
    int plane = 2;              // the orthographic pane that shows the base in its true form
    bool inPerspective = false; // there the height is dragged too
    Vec3 start{0, 0, 0}, end{0, 0, 0};
    double draggedHeight = 0;           // negative below the plane
    std::optional<double> wallHeight{}; // where the house tells it
    double topRatio = 1;

    bool hasBase() const;
    bool needsHeight() const;
    /// Dragged or by the defaults; negative where the shape lies on the lower side of its plane.
    double height() const;

    /// The corners of the base, or of the top.
    std::vector<Vec3> outline(bool top) const;
    /// Place, sides, area and diagonal of the base, for the status bar.
    QString measures() const;
    /// The sides alone, or a wall's length.
    QString sides() const;
};

namespace MDL_MAIN
{
/// The end, moved so that the shorter side of the base grows to the longer one.
Vec3 ConstrainToSquare(int pane, const Vec3 &start, Vec3 end);

/// The point on the three base planes. A floor that receives new shapes carries the planes with it.
Vec3 basePoint();

/// One step of undo; the new shape is selected. False, and nothing happens, for a draft without volume.
bool createShape(const ShapeDraft &draft);
} // namespace MDL_MAIN
