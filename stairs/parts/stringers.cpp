// The boards that carry the steps: along the flights, around the turns, and the posts at their inner corners.

#include "stairs/parts/parts.h"

namespace stairs
{
namespace
{
/// Beside a flight that is only one riser. Empty where there is none.
Outline stub(const qdStairs &s, const Flight &f, Hand hand)
{
    const double start = f.start[hand], step = f.base + f.rise;
    const bool inner = f.innerBelow == hand;
    // All outlines here are (u, height). This one has a level lower edge, is plumb at u = 0 and
    // rises from the step's height at the start to the flight's upper edge.
    const auto upFrom = [&](double bottom) -> Outline {
        return {{start, bottom}, {0, bottom}, {0, f.top(0)}, {start, step}};
    };
    if (f.first)
        return s.type == LShaped && hand == Right ? Outline() : upFrom(0);
    if (s.type == LShaped)
        return rectangle(start, 0, f.bottom(0), f.top(0));
    if (s.type == UShaped)
        return inner ? rectangle(0, -1, f.base, step) : upFrom(f.base - s.turns[0].clearance - TreadThickness);
    // A flight between two turns keeps its slope even in this short piece: with the foot 10 beyond
    // the start and a slope of 0.7, the far end is 7 higher.
    if (!f.last)
        return {{start, f.base}, {f.foot(), f.base}, {f.foot(), step + (f.foot() - start) * f.slope}, {start, step}};
    if (!inner)
        return upFrom(f.base);
    // The upper edge is given at the start and carried on to u = 0. With start = -4 and a slope of
    // 0.5, it is 2 higher there than at the start.
    const double top = step + (s.type == KOShaped ? TreadThickness : -start);
    return {{start, f.base}, {0, f.base}, {0, top - start * f.slope}, {start, top}};
}

Outline flightStringer(const qdStairs &s, const Flight &f, Hand hand)
{
    if (f.covered == 0)
        return stub(s, f, hand);
    const double start = f.start[hand], end = f.end();
    const Outline rest{{end, f.bottom(end)}, {end, f.top(end)}, {start, f.top(start)}};
    // The lower edge slopes over its full length here. Otherwise it stays level at the base as far
    // as the foot and slopes from there.
    if (s.type == LShaped && !f.first)
        return joined({{start, f.bottom(start)}}, rest);
    return joined({{start, f.base}, {f.foot(), f.base}}, rest);
}

void addOuterBoards(const qdStairs &s, const Turn &turn, Emitter &out)
{
    const Side &side = s.sides[turn.outer];
    const Flight &in = s.entering(turn);
    std::vector<Stretch> stretches = s.outerStretches(turn, side);
    if (s.type == KOShaped && in.first && turn.risers == 0) {
        stretches[0].end = s.width - side.inset();
        stretches[1].start = -side.overhang();
    }
    for (Stretch &stretch : stretches) {
        // Each board keeps its distance from the first: with the stringer's lower edge at 100 and
        // levels of 120 and 138, the feet are at 100 and 118. The foot must be set before board()
        // is called below.
        if (s.type == LShaped) // they go on from the lower edge of the flight's stringer
            stretch.foot = in.bottom(in.run()) + stretch.level - stretches[0].level;
        else if (in.first && in.risers == 1)
            stretch.foot = 0;
        out.AddSideBoard(stretch.line, side, stretch.board());
    }
    if (s.type != UShaped)
        return;
    if (in.risers == 1)
        out.AddSideBoard(in.lines[Right], side, rectangle(0, side.inset(), 0, in.rise - TreadThickness));
    if (const auto well = s.wellStretch())
        out.AddSideBoard(well->line, side, well->board());
}

void addCornerPosts(const qdStairs &s, const Turn &turn, Emitter &out)
{
    const Side &side = s.sides[turn.inner];
    const Flight &in = s.entering(turn), &next = s.leaving(turn);
    const auto post = [&](double bottom, double top) {
        out.AddSideBoard(turn.entryInner, side, rectangle(0, side.inset(), bottom, top));
    };
    const bool onFloor = in.first && in.risers == 1;
    if (s.type == LShaped) {
        if (onFloor || turn.risers > 0)
            post(in.bottom(in.run()), turn.tread(turn.risers) + turn.clearance);
        return;
    }
    if (s.type == KOShaped && onFloor && turn.risers == 2)
        return;
    if (onFloor)
        post(0, turn.base + turn.clearance);
    // On the floor this comes on top of the post above, and the two overlap around turn.base. A
    // last flight of one riser has little stringer of its own, so the post goes one step higher.
    if (turn.risers > 0)
        post(turn.base - TreadThickness, turn.tread(turn.risers + (next.last && next.risers == 1 ? 1 : 0)));
}
} // namespace

void BuildStringers(const qdStairs &s, Emitter &out)
{
    for (const Flight &f : s.flights)
        for (Hand hand : BothHands) {
            if (!s.sides[hand].stringerOn)
                continue;
            if (!s.straight()) {
                // Straight stairs get one board for each side instead, added at the first flight.
                // Its outline runs up the lower edge of all flights and back down the upper one,
                // hence the reversal.
                out.AddSideBoard(f.lines[hand], s.sides[hand], flightStringer(s, f, hand));
            } else if (f.first) {
                const double end = s.flights.back().end();
                const Outline bottom = joined({{-f.lead, 0}}, s.straightBottom(end));
                out.AddSideBoard(f.lines[hand], s.sides[hand], joined(bottom, reversed(s.straightTop(end))));
            }
        }
    for (const Turn &turn : s.turns) {
        if (s.sides[turn.outer].stringerOn)
            addOuterBoards(s, turn, out);
        if (s.sides[turn.inner].stringerOn && s.type != UShaped)
            addCornerPosts(s, turn, out);
    }
}
} // namespace stairs
