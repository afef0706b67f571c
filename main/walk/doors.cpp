#include "main/walk/doors.h"

#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"
#include "main/core/partqueries.h"
#include "main/walk/methods.h"

#include <algorithm>

namespace Walk
{
namespace
{

constexpr double Near = 1500; // mm before it a door opens

/// That have a motion of their own.
std::vector<int> leavesOf(int fitting)
{
    std::vector<int> leaves, open{fitting};
    while (!open.empty()) {
        const int part = open.back();
        open.pop_back();
        if (Qmi_GetActionStatus(part) >= 0)
            leaves.push_back(part);
        std::ranges::copy(childrenOf(part), std::back_inserter(open));
    }
    return leaves;
}

bool isShut(int leaf) { return Qmi_GetActionStatus(leaf) == 0; }

/// The door or window there that can be opened, if no wall comes first.
std::optional<int> shutOnWay(const Vec3 &from, const Vec3 &to)
{
    const double way = glm::distance(from, to);
    for (const PickHit &hit : way > 0 ? wholeHouseAlong({from, (to - from) / way}) : std::vector<PickHit>()) {
        if (hit.distance > way)
            break;
        if (const auto fitting = fittingOf(hit))
            return std::ranges::any_of(leavesOf(fitting->part), isShut) ? std::optional(fitting->part) : std::nullopt;
        if (isWall(hit))
            break;
    }
    return {};
}

double secondsToOpen(int fitting)
{
    double longest = 0;
    for (const int leaf : leavesOf(fitting))
        if (MotionKey end; Qmi_GetActionOffset(Qmi_GetPartsModelIndex(leaf), 1, end) >= 0)
            longest = std::max(longest, end.time);
    return longest;
}

bool opensIn(int lead, int fitting, double from, double to)
{
    double time = 0;
    for (int id = 0, part = -1; id < Qmi_GetPathActionNum(lead); ++id)
        if (Qmi_GetPathAction(lead, id, time, part) >= 0 && time >= from && time <= to && isPartWithin(part, fitting))
            return true;
    return false;
}

} // namespace

std::vector<int> startsThatOpen(int fitting)
{
    std::vector<int> leaves = leavesOf(fitting);
    const size_t all = leaves.size();
    std::erase_if(leaves, std::not_fn(isShut));
    const bool together = leaves.size() > 1 && leaves.size() == all && !Qmi_GetActionRoute(fitting).empty();
    return together ? std::vector{fitting} : leaves;
}

std::vector<int> startsAhead(const Vec3 &eye, const Vec3 &direction)
{
    constexpr double Shin = 250; // above the floor; windows begin higher
    const Vec3 from = walksOnFloors() ? eye - Vec3(0, 0, Qmi_GetTall() - Shin) : eye;
    const auto fitting = shutOnWay(from, from + direction * Near);
    return fitting ? startsThatOpen(*fitting) : std::vector<int>();
}

std::vector<Opening> openingsOn(int lead)
{
    constexpr double Stride = 0.1, Spare = 0.4; // seconds
    const Vec3 belt(0, 0, -400);
    std::vector<Opening> openings;
    std::vector<Vec3> eyes;
    double length = 0;
    Qmi_GetPathTime(lead, length);
    View view;
    for (int i = 0; i * Stride <= length + Stride && Qmi_GetViewByTime(lead, i * Stride, view) >= 0; ++i) {
        eyes.push_back(view.eye);
        const auto door = i > 0 ? shutOnWay(eyes[size_t(i) - 1] + belt, view.eye + belt) : std::nullopt;
        if (!door || std::ranges::count(openings, *door, &Opening::fitting))
            continue;
        const double passes = i * Stride, inTime = passes - secondsToOpen(*door) - Spare;
        size_t near = size_t(i);
        while (near > 0 && (near * Stride > inTime || glm::distance(eyes[near - 1], view.eye) < Near))
            --near;
        if (!opensIn(lead, *door, near * Stride, passes))
            openings.push_back({near * Stride, *door});
    }
    std::ranges::sort(openings, {}, &Opening::time);
    return openings;
}

} // namespace Walk
