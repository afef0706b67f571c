// The walls between the floor and the stringers, and the skirting at the foot of a building's wall.

#include "stairs/parts/parts.h"

namespace stairs
{
namespace
{
// Points are distance along the flight and height. Straight stairs take one outline for the whole
// run: the underside up to the last flight's end, then a point at height 0 below its last one.
// Other flights rise from 0 at their end and slope down to their foot; a later flight goes on at
// its base height to its start on this hand and drops to 0 there.
Outline flightWall(const qdStairs &s, const Flight &f, Hand hand)
{
    if (s.straight()) {
        const Outline top = s.straightBottom(s.flights.back().end());
        return joined(top, {{top.back().x, 0}});
    }
    const Outline wall{{f.end(), 0}, {f.end(), f.bottom(f.end())}, {f.foot(), f.base}};
    return f.first ? wall : joined(wall, {{f.start[hand], f.base}, {f.start[hand], 0}});
}

void addTurnWalls(const qdStairs &s, const Turn &turn, Emitter &out)
{
    const Side &side = s.sides[turn.outer];
    std::vector<Stretch> stretches = s.outerStretches(turn, side);
    // The well's stretch goes to the back of the list, so index 1 below still means the second
    // outer stretch; turn 9 must have at least two.
    if (const auto well = s.wellStretch())
        stretches.push_back(*well);
    for (const Stretch &stretch : stretches)
        out.AddSideBoard(stretch.line, side, rectangle(stretch.start, stretch.end, 0, stretch.foot));
    if (s.zone.turnCode == 9) // its far side is closed up to the top of the stringer
        out.AddSideBoard(stretches[1].line, side, stretches[1].board());
}

void addSkirting(const qdStairs &s, Hand hand, Emitter &out)
{
    const Side &side = s.sides[hand];
    const double overhang = side.overhang(), outerFace = overhang + TrimThickness;
    const auto outline = [&](double from, double to) { return rectangle(from, to, 0, s.options.underSkirtingHeight); };
    const auto add = [&](const SideLine &line, double from, double to) {
        out.AddOuterTrim(line, side, outline(from, to), Part::UnderSkirting);
    };
    const Flight &first = s.flights.front(), &last = s.flights.back();

    // One strip serves the whole run, so the last flight's end is moved into the coordinates of
    // the first line by adding its origin's y.
    if (s.straight()) {
        if (side.underWallOn)
            add(first.lines[hand], -first.lead, last.lines[hand].origin.y + last.end());
    } else if (s.type == UShaped && hand == Left) {
        if (side.underWallOn) {
            add(first.lines[hand], -first.lead, s.zone.landingEndY + overhang);
            // Reaches past both corners by the outer face: with a width of 900 and an outerFace of
            // 20 it runs from -20 to 1820.
            add(s.zone.farSide, -outerFace, 2 * s.width + outerFace);
        }
        // Unlike the two strips above, this one doesn't depend on the under wall.
        add(last.lines[hand], s.zone.onSecondFlight(s.zone.landingEndY + outerFace), last.end());
    } else if (s.type == UShaped) {
        if (first.risers <= last.covered) // where the second flight's wall reaches beyond the start line
            out.AddPrism(first.lines[hand], side.inset(), side.inset() + TrimThickness,
                         outline(0, s.zone.secondFlightLength - last.end()), Part::UnderSkirting);
    } else if (side.underWallOn || s.type != KOShaped) {
        for (const Flight &f : s.flights) {
            // Starts as the flight's own extent and is then fitted to the corners. Where the turn
            // below has its inner side on the other hand, the strip starts a width and an
            // outerFace earlier, at -920 for 900 and 20.
            double from = -f.lead, to = f.end();
            if (f.innerBelow == hand)
                from = s.type == KOShaped && f.last ? 0 : overhang;
            else if (f.innerBelow)
                from = -s.width - outerFace;
            if (f.innerAbove == other(hand))
                to += s.width + (s.type == KOShaped && !f.first ? outerFace : overhang);
            else if (s.type == SShaped && f.first)
                to -= overhang;
            add(f.lines[hand], from, to);
        }
    }
}
} // namespace

void BuildUnderWalls(const qdStairs &s, Emitter &out)
{
    // With both under walls off, the skirting is left out too.
    if (!s.sides[Left].underWallOn && !s.sides[Right].underWallOn)
        return;
    // The outline of a straight run already reaches the last flight's end, so later flights must
    // not add a second board over it.
    for (const Flight &f : s.flights)
        for (Hand hand : BothHands)
            if (s.sides[hand].underWallOn && (f.first || !s.straight()))
                out.AddSideBoard(f.lines[hand], s.sides[hand], flightWall(s, f, hand));
    for (const Turn &turn : s.turns)
        if (s.sides[turn.outer].underWallOn)
            addTurnWalls(s, turn, out);
    for (Hand hand : BothHands)
        if (s.options.underSkirtingOn && s.sides[hand].againstWall)
            addSkirting(s, hand, out);
}
} // namespace stairs
