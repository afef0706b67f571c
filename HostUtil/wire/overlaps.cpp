// Thins a drawing by comparing all its lines with each other.

#include "HostUtil/wire/wiredata.h"

namespace
{
constexpr double Tolerance = std::numeric_limits<float>::epsilon();

/// Marks the later lines that this one covers, or this one at the first that covers it.
void compare(const std::vector<WireLine> &lines, size_t i, std::vector<bool> &removed)
{
    const WirePoint start(lines[i].x1, lines[i].y1), whole = WirePoint(lines[i].x2, lines[i].y2) - start;
    const double length = glm::length(whole);
    if (length <= Tolerance) {
        removed[i] = true;
        return;
    }
    // With unit vectors the dot products below are plain distances: `along` from the start of line
    // i, `across` sideways from it.
    const WirePoint along = whole / length, across(-along.y, along.x);
    for (size_t j = i + 1; j < lines.size(); ++j) {
        const WirePoint from = WirePoint(lines[j].x1, lines[j].y1) - start,
                        to = WirePoint(lines[j].x2, lines[j].y2) - start;
        if (removed[j] || std::abs(glm::dot(across, from)) > Tolerance || std::abs(glm::dot(across, to)) > Tolerance)
            continue;
        const auto [low, high] = std::minmax({glm::dot(along, from), glm::dot(along, to)});
        // With i from 0 to 10, a line from 2 to 5 goes, and so does an equal or reversed one, so
        // the earlier of two equals stays. One from 5 to 15 sticks out, and both stay.
        if (high - low <= Tolerance || (low > -Tolerance && high < length + Tolerance)) {
            removed[j] = true;
        } else if (low < Tolerance && high > length - Tolerance) {
            // Line j takes over, as it also covers what i has covered so far.
            removed[i] = true;
            return;
        }
    }
}
} // namespace

WireResult RemoveOverlappedLines(int handle)
{
    WIREDATA *drawing = Qmc_Items::Find(handle);
    if (!drawing)
        return WireBadArgument;
    std::vector<WireLine> &lines = drawing->lines;
    if (lines.empty())
        return WireNothingToDraw;
    std::vector<bool> removed(lines.size());
    // The last line is compared only as j, so a dot there stays unless it lies in the direction of
    // an earlier line.
    for (size_t i = 0; i + 1 < lines.size(); ++i)
        compare(lines, i, removed);
    size_t kept = 0;
    for (size_t i = 0; i < lines.size(); ++i)
        if (!removed[i])
            lines[kept++] = lines[i];
    lines.resize(kept);
    return WireDone;
}
