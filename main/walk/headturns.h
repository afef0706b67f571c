#pragma once
// A view from the same eye that looks elsewhere. Angles are degrees; a pitch above 0 looks up.

#include "engine/angles.h"
#include "engine/viewmath.h"

namespace Walk
{

inline double pitchOf(const View &view) { return -toAngles(view).elevation; }

inline Vec3 levelAhead(const View &view) { return -unitVector(0, toAngles(view).direction); }

inline View withPitch(View view, double pitch)
{
    view.heading = toAngles(view).direction;
    view.direction = -unitVector(-pitch, view.heading);
    return view;
}

inline View turnedLeft(View view, double angle)
{
    const ViewAngles angles = toAngles(view);
    view.heading = angles.direction + angle;
    view.direction = -unitVector(angles.elevation, view.heading);
    return view;
}

inline View lookingAt(View view, const Vec3 &point)
{
    if (glm::distance(point, view.eye) > 1e-6)
        view.direction = glm::normalize(point - view.eye);
    return view;
}

} // namespace Walk
