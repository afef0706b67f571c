#pragma once
// What a click in the perspective does during a walk: it walks there, works a door, or opens the documents of a part.

#include <QPointF>

class QWidget;

namespace Walk
{

/// The user's choice in the settings.
enum class Operation {
    Standard,        // the left button walks there, the right one looks there
    ClickActs,       // a click works a part, a double click walks there
    DoubleClickActs, // no click walks
};
Operation operation();

/// As a click does it; a recording keeps it.
void startMotion(int part);

void Ply_ActOnClickedParts(QPointF pixel, Qt::MouseButton button);
void Ply_WalkToClickedPoint(QPointF pixel);

/// How near a click brings the walker to what it hits.
struct Approach {
    enum Rule { Fixed, ByLens, ByEyeHeight };
    int rule = Fixed;
    double fixed = 600, byLens = 500; // mm; the second is divided by the tangent of half the field of view
};
inline Approach g_WalkApproach;
void ShowWalkRangeDialog(QWidget *owner);

} // namespace Walk
