#include "main/walk/footway.h"

#include "main/core/house.h"
#include "main/core/partqueries.h"

#include <algorithm>

namespace Walk
{
namespace
{

constexpr double Stride = 100, Climb = 300; // mm; the second in one step

/// The highest floor onto which one steps from this height: that of a tread, not that of the hollow below it.
std::optional<double> nextStep(const Vec3 &foot)
{
    std::optional<double> step;
    for (const Space &space : spacesAt(foot))
        if (std::abs(space.floor - foot.z) <= Climb)
            step = space.floor;
    return step;
}

/// Every place on the way. Gaps, such as that between two flights, are crossed at the same height.
std::vector<Vec3> strides(const Vec3 &from, const Vec3 &to)
{
    const Vec3 way = (to - from) * Vec3(1, 1, 0);
    const int count = std::max(int(std::ceil(glm::length(way) / Stride)), 1);
    std::vector<Vec3> feet{from};
    for (int i = 1; i <= count; ++i) {
        Vec3 foot = from + way * (double(i) / count);
        foot.z = feet.back().z;
        foot.z = nextStep(foot).value_or(foot.z);
        feet.push_back(foot);
    }
    return feet;
}

/// Leaves out what lies nearly in line between the two, the ends excluded.
void addBends(std::vector<Vec3> &bends, const std::vector<Vec3> &feet, size_t first, size_t last)
{
    constexpr double Tread = 220; // so much steps lie off the line of their stairs
    size_t farthest = first;
    double most = Tread;
    for (size_t i = first + 1; i < last; ++i) {
        const double line = std::lerp(feet[first].z, feet[last].z, double(i - first) / double(last - first));
        if (const double off = std::abs(feet[i].z - line); off > most) {
            most = off;
            farthest = i;
        }
    }
    if (farthest == first)
        return;
    addBends(bends, feet, first, farthest);
    bends.push_back(feet[farthest]);
    addBends(bends, feet, farthest, last);
}

} // namespace

Vec3 footAt(const Vec3 &from, const Vec3 &clicked)
{
    Vec3 foot(clicked.x, clicked.y, strides(from, clicked).back().z);
    std::vector<Space> spaces = spacesAt(foot), treads = spaces;
    std::erase_if(treads, [](const Space &space) { return !liesIn(space.bearer, isStairs); });
    // Who clicks on stairs means them, wherever he comes from, and not what lies under them.
    foot.z = std::ranges::min(treads.empty() ? spaces : treads, {}, [&foot](const Space &space) {
                 return std::abs(space.floor - foot.z);
             }).floor;
    return foot;
}

std::vector<Vec3> footWay(const Vec3 &from, const Vec3 &to)
{
    std::vector<Vec3> bends;
    const std::vector<Vec3> feet = strides(from, to);
    if (std::abs(feet.back().z - to.z) <= Climb)
        addBends(bends, feet, 0, feet.size() - 1);
    bends.push_back(to);
    return bends;
}

} // namespace Walk
