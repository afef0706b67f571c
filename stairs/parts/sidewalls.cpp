// The walls that stand on the stringers, and the cornice where a building's wall meets the ceiling.

#include "stairs/parts/parts.h"

namespace stairs
{
namespace
{
struct Range {
    double from, to;
};

/// Where the top of a flight's wall, or the line that it lies on, reaches the ceiling.
double ceilingCrossing(const qdStairs &s, const Flight &f)
{
    return XOnLineAtY({0, f.top(0) + WallHeight}, f.slope, s.options.wallHeight);
}

/// Nothing where the wall of low stairs ends below the ceiling.
std::optional<Range> straightCornice(const qdStairs &s)
{
    const Flight &lower = s.flights.front(), &upper = s.flights.back();
    if (upper.top(upper.end()) + WallHeight <= s.options.wallHeight)
        return {};
    const Flight &crossing = lower.top(lower.run()) + WallHeight > s.options.wallHeight ? lower : upper;
    return Range{crossing.lines[Left].origin.y + ceilingCrossing(s, crossing),
                 upper.lines[Left].origin.y + upper.end()};
}

/// The far side of U stairs has a cornice when its wall would reach the ceiling from the stringer's foot.
bool hasFarCornice(const qdStairs &s)
{
    const Turn &turn = s.turns[0];
    return s.options.wallHeight < turn.base - TreadThickness - turn.clearance + WallHeight;
}

/// After a turn, when the wall's top is at the ceiling from its start on.
double corniceStart(const qdStairs &s, const Flight &f, Hand hand)
{
    const double ceiling = s.options.wallHeight, start = f.start[hand], overhang = s.sides[hand].overhang();
    const bool inner = f.innerBelow == hand, whollyAbove = f.top(start) > ceiling;
    const double outerCorner = whollyAbove ? -s.width : -s.width - overhang;
    switch (s.type) {
    case LShaped:
        return inner ? overhang : outerCorner;
    case UShaped:
        return hasFarCornice(s) ? s.zone.onSecondFlight(s.zone.landingEndY + overhang) : start;
    case KOShaped:
        if (!f.last || whollyAbove)
            return start;
        return inner ? 0 : ceilingCrossing(s, f);
    default:
        if (!f.last)
            return inner ? overhang : ceiling >= f.top(f.end()) ? start : outerCorner;
        return !inner ? -s.width - overhang : whollyAbove ? -overhang : 2 - overhang;
    }
}

std::optional<Range> flightCornice(const qdStairs &s, const Flight &f, Hand hand)
{
    const double ceiling = s.options.wallHeight, topAtStart = f.top(f.start[hand]) + WallHeight;
    if (f.top(f.end()) + WallHeight <= ceiling || (s.type == UShaped && f.innerBelow == hand))
        return {};
    const bool beginsAtCeiling = s.type >= KOShaped ? topAtStart >= ceiling : topAtStart > ceiling;
    Range range{!f.first && beginsAtCeiling ? corniceStart(s, f, hand) : ceilingCrossing(s, f), f.end()};
    // On the outer side it runs on along the next turn, unless that has a cornice of its own.
    if (f.innerAbove == other(hand) && (f.first || s.type == SShaped))
        range.to = (s.type == UShaped ? s.zone.landingEndY : f.run() + s.width) + s.sides[hand].overhang();
    return range;
}

/// Only the turns of KO stairs have these.
std::optional<Range> turnCornice(const qdStairs &s, const Turn &turn, const Stretch &stretch, bool entry)
{
    const double ceiling = s.options.wallHeight, overhang = s.sides[turn.outer].overhang();
    const bool landing = turn.risers == 0, whollyAbove = stretch.level > ceiling;
    if (stretch.endLevel + WallHeight <= ceiling || (whollyAbove && (!landing || (entry && turn.index == 0))))
        return {};
    Range range{stretch.start, entry ? s.width + overhang : stretch.end};
    if (landing)
        return entry ? range : Range{-overhang - TrimThickness, stretch.end + overhang};
    if (stretch.level + WallHeight <= ceiling)
        range.from = XOnLineAtY({stretch.start, stretch.level + WallHeight},
                                (stretch.endLevel - stretch.level) / (stretch.end - stretch.start), ceiling);
    if (!stretch.breaks.empty() && ceiling < stretch.level + stretch.rise)
        range.to = stretch.breaks[0];
    return range;
}
} // namespace

void BuildSideWalls(const qdStairs &s, Emitter &out)
{
    const double ceiling = s.options.wallHeight;
    const auto wall = [&](const SideLine &line, const Side &side, const Outline &outline) {
        out.AddSideBoard(line, side, side.lowWall ? outline : partBelow(outline, ceiling));
    };
    const auto cornice = [&](const SideLine &line, const Side &side, std::optional<Range> range) {
        if (range && s.options.corniceOn && side.againstWall)
            out.AddOuterTrim(line, side, rectangle(range->from, range->to, ceiling - s.options.corniceHeight, ceiling),
                             Part::Cornice);
    };

    for (const Flight &f : s.flights)
        for (Hand hand : BothHands) {
            const Side &side = s.sides[hand];
            if (!side.sideWallOn)
                continue;
            if (!s.straight()) {
                wall(f.lines[hand], side, band(f.topEdge(f.start[hand], f.end()), 0, WallHeight));
                cornice(f.lines[hand], side, flightCornice(s, f, hand));
            } else if (f.first) {
                wall(f.lines[hand], side, band(s.straightTop(s.flights.back().end()), 0, WallHeight));
                cornice(f.lines[hand], side, straightCornice(s));
            }
        }

    for (const Turn &turn : s.turns) {
        const Side &side = s.sides[turn.outer];
        if (!side.sideWallOn)
            continue;
        const std::vector<Stretch> stretches = s.outerStretches(turn, side);
        for (const Stretch &stretch : stretches) {
            wall(stretch.line, side, stretch.wall());
            if (s.type == KOShaped)
                cornice(stretch.line, side, turnCornice(s, turn, stretch, &stretch == &stretches[0]));
        }
        if (s.type == UShaped && hasFarCornice(s))
            cornice(s.zone.farSide, side, Range{-side.overhang() - TrimThickness, 2 * s.width + side.overhang()});
        // It guards the well, so it is never cut.
        if (const auto well = s.wellStretch(); well && (side.lowWall || well->level <= ceiling))
            out.AddSideBoard(well->line, side, well->wall());
    }
}
} // namespace stairs
