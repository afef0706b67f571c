// The caps on top of the side walls, and down their lower ends.

#include "stairs/parts/parts.h"

namespace stairs
{
namespace
{
constexpr double Cap = 25;

/// The well side of the first flight of U stairs is capped only as far as it lies open beside the second one.
double endBesideWell(const qdStairs &s)
{
    const Flight &first = s.flights[0], &second = s.flights[1];
    const double secondStart = s.zone.secondFlightLength, secondEnd = secondStart - second.end();
    if (s.sides[Right].lowWall)
        return secondEnd;
    const Outline cap = band(first.topEdge(-first.lead, first.run()), WallHeight, WallHeight);
    return IntersectSegments(cap[0], cap[1], {secondStart, second.base}, {secondEnd, second.bottom(second.end())})
        .value_or(cap[1])
        .x;
}

bool isCapped(const qdStairs &s, const Flight &f, Hand hand)
{
    if (hand == Left || s.straight())
        return true;
    if (s.type == UShaped)
        return !f.first || f.risers > s.flights[1].covered + 1;
    return f.risers > 1 || (s.type != LShaped && f.innerAbove != hand);
}

/// The stringer's upper edge below the coping of a flight.
Outline flightEdge(const qdStairs &s, const Flight &f, Hand hand)
{
    if (s.straight())
        return s.straightTop(s.flights.back().end());
    if (f.innerAbove != hand)
        return f.topEdge(f.start[hand], f.end());
    return f.topEdge(f.start[hand], s.type == UShaped ? endBesideWell(s) : f.end() - s.sides[hand].inset());
}

Outline endCoping(const Flight &f)
{
    const double top = f.rise + WallHeight + Cap;
    return {{-f.lead - Cap, 0}, {-f.lead, 0}, {-f.lead, top}, {-f.lead - Cap, top - Cap * f.slope}};
}
} // namespace

void BuildCoping(const qdStairs &s, Emitter &out)
{
    const double ceiling = s.options.wallHeight;
    const auto add = [&](const SideLine &line, const Side &side, const Outline &outline, bool cut) {
        out.AddPrism(line, -side.overhang(), side.inset(), cut && !side.lowWall ? partBelow(outline, ceiling) : outline,
                     Part::Coping);
    };
    const auto cap = [&](const SideLine &line, const Side &side, const Outline &edge) {
        // U, KO and S stairs keep the whole cap of a wall that itself stays below the ceiling.
        const bool cut = s.type <= LShaped || std::max(edge[0].y, edge[1].y) + WallHeight > ceiling;
        if (side.copingOn)
            add(line, side, band(edge, WallHeight, WallHeight + Cap), cut);
    };

    for (const Flight &f : s.flights)
        for (Hand hand : BothHands) {
            if (!isCapped(s, f, hand) || (s.straight() && !f.first))
                continue;
            cap(f.lines[hand], s.sides[hand], flightEdge(s, f, hand));
            if (f.first && s.sides[hand].endCopingOn)
                add(f.lines[hand], s.sides[hand], endCoping(f), s.type == LShaped);
        }

    for (const Turn &turn : s.turns) {
        const Side &side = s.sides[turn.outer];
        std::vector<Stretch> stretches = s.outerStretches(turn, side);
        if (turn.outer == Right)
            stretches[0].end = s.width + side.inset();
        const int code = s.zone.turnCode;
        if (const auto well = s.wellStretch(); well && code != 1 && !(code == 10 && s.zone.firstFlightLonger()))
            stretches.push_back(*well);
        for (const Stretch &stretch : stretches)
            cap(stretch.line, side, stretch.straightEdge());
    }
}
} // namespace stairs
