#include "HostUtil/wire/hiddenline/joining.h"

#include <algorithm>

namespace hle
{
namespace
{
constexpr double SameAngle = 2e-5; // radians

struct Stroke {
    glm::dvec2 from, to;
    double key; // what the strokes are sorted by at the moment
};

/// Sorts by `key`, and calls `visit` for each run of strokes that lie within the tolerance of its first.
void forEachRun(std::span<Stroke> strokes, auto &&key, double tolerance, auto &&visit)
{
    for (Stroke &stroke : strokes)
        stroke.key = key(stroke);
    std::ranges::sort(strokes, {}, &Stroke::key);
    for (auto first = strokes.begin(); first != strokes.end();) {
        const auto end =
            std::find_if(first, strokes.end(), [&](const Stroke &s) { return s.key > first->key + tolerance; });
        visit(std::span(first, end));
        first = end;
    }
}

void joinInLine(std::span<Stroke> strokes, const glm::dvec2 &along, double slack, std::vector<HleLine> &lines)
{
    std::ranges::sort(strokes, {}, [&](const Stroke &s) { return glm::dot(s.from, along); });
    for (size_t i = 0; i < strokes.size();) {
        const glm::dvec2 from = strokes[i].from;
        glm::dvec2 to = strokes[i].to;
        for (++i; i < strokes.size() && glm::dot(strokes[i].from - to, along) <= slack; ++i)
            if (glm::dot(strokes[i].to - to, along) > 0)
                to = strokes[i].to;
        lines.push_back({from.x, from.y, to.x, to.y});
    }
}
} // namespace

std::vector<HleLine> joined(const std::vector<HleLine> &lines, double slack, const Work &work)
{
    // All strokes run towards this side. The directions across it are parted, so they are ones that no house has.
    const glm::dvec2 onwards(0.8, 0.6123);
    std::vector<Stroke> strokes;
    strokes.reserve(lines.size());
    for (const HleLine &line : lines) {
        Stroke &stroke = strokes.emplace_back(Stroke{{line.x1, line.y1}, {line.x2, line.y2}, 0});
        if (glm::dot(stroke.to - stroke.from, onwards) < 0)
            std::swap(stroke.from, stroke.to);
    }

    const auto angle = [](const Stroke &s) { return std::atan2(s.to.y - s.from.y, s.to.x - s.from.x); };
    const auto length = [](const Stroke &s) { return glm::distance(s.from, s.to); };
    std::erase_if(strokes, [&](const Stroke &s) { return !(length(s) > 0); });
    std::vector<HleLine> result;
    forEachRun(strokes, angle, SameAngle, [&](std::span<Stroke> parallel) {
        work.check();
        const Stroke longest = std::ranges::max(parallel, {}, length);
        const glm::dvec2 along = glm::normalize(longest.to - longest.from), across(-along.y, along.x);
        forEachRun(
            parallel, [&](const Stroke &s) { return glm::dot(s.from + s.to, across) / 2; }, slack,
            [&](std::span<Stroke> inLine) { joinInLine(inLine, along, slack, result); });
    });
    return result;
}

} // namespace hle
