#pragma once
// Doors open for whoever comes to them: in the walk, in playback and in every piece of a film. A door is what gives
// way: a panel that stands in the way at one end of its motion and not at the other, in a wall, in a fence or alone.

#include "engine/views.h"
#include "main/core/sceneobject.h"

#include <optional>
#include <vector>

namespace Walk
{

struct Way {
    Vec3 from, to;
};

/// The motions to start so that no panel stands in the way; none where it is free, or none can help. Of two panels that
/// slide past each other each makes room on its own side, and between them the nearer side opens.
std::vector<int> startsOn(const Way &way);
/// The same for what lies before one who goes in this direction, so early that he needn't wait; `speed` in mm a second.
std::vector<int> startsAhead(const Vec3 &eye, const Vec3 &direction, double speed = 0);
/// Whether a panel is just leaving the next steps of one who goes in this direction. Who is waiting already lets it go
/// a little farther, or he would follow it by single steps.
bool hasToWait(const Vec3 &eye, const Vec3 &direction, bool isWaiting);
/// What is open or opens, and the curtains of doors and windows: nobody is stopped by them.
std::vector<int> givingWay();

/// The nearest panel through whose outline one looks there, also between its bars.
std::optional<PickHit> panelOn(const Ray &ray, double reach);
/// What is met first, also behind the curtain of a door or window.
const PickHit *behindCurtain(const std::vector<PickHit> &hits);
/// What may be a door: the door or window that was hit, or the whole thing to which that belongs.
SceneObject doorOf(const PickHit &hit);
/// Through the middle of what a door leaves free once its panels are out of the way, at this place or next to it.
std::optional<Way> doorwayAt(const SceneObject &door, const Vec3 &place);
/// The same from his side on, for one who goes straight at the frame or the panels of a door.
std::optional<Way> doorwayBefore(const Vec3 &eye, const Vec3 &direction);

/// Where a path leads through what no panel can leave free, as between two that slide past each other, the visitor
/// goes aside to the open part of the door. He also goes round a leaf that stands open across his way.
struct Detour {
    double time;
    Vec3 aside;
    double turn = 1.2; // seconds that he takes for it, and to come back
};
std::vector<Detour> detoursOn(int lead);
/// Negative when there is no such path.
int viewOnPath(int lead, const std::vector<Detour> &detours, double time, View &view);

struct Opening {
    double time; // before the path for a leaf that would come over him who begins it
    Way way;     // that is to be free
};
/// When to open what is shut on a path, but for what the path itself opens in time. In the order of the times.
std::vector<Opening> openingsOn(int lead, const std::vector<Detour> &detours = {});

} // namespace Walk
