// Treads, landings, winders and risers. An outline begins with its front edge, from left to right.

#include "stairs/parts/parts.h"

#include <algorithm>

namespace stairs
{
namespace
{
// Turns every step into a flat outline and hands it to the emitter as an upright prism, with one
// builder for treads and landings and one for risers. Both walk the flights in order, each
// followed by its turn, and the height comes from a single running step number. The helpers for
// the turns must therefore return their outlines in climbing order and in the right number, or all
// the steps above would shift. Quarter turns are drawn once, for a turn to the right, and mirrored
// where needed.
Outline across(const qdStairs &s, const Flight &f, double from, double to)
{
    return {s.treadEdge(f, Left, from), s.treadEdge(f, Right, from), s.treadEdge(f, Right, to),
            s.treadEdge(f, Left, to)};
}

/// Outlines of a quarter turn, which are written for a turn to the right, in the plan.
std::vector<Outline> placed(const Turn &turn, std::vector<Outline> outlines)
{
    for (Outline &outline : outlines) {
        for (Point2D &point : outline)
            point = turn.plan(point);
        // A turn to the left is a mirror image, in which the front edge would run from right to
        // left. {A, B, C, D} becomes {B, A, D, C}: the same polygon walked the other way round,
        // still with its front edge first.
        if (turn.outer == Right) {
            std::swap(outline[0], outline[1]);
            std::reverse(outline.begin() + 2, outline.end());
        }
    }
    return outlines;
}

// Cuts the turn at its winder lines, which run from the outer to the inner side, into one, two or
// three outlines. A positive nosing moves each front edge over the step below, so neighbours
// overlap.
std::vector<Outline> quarterTurnTreads(const qdStairs &s, const Turn &turn)
{
    const auto [xi, xo, yi, yo, ai, ao, bi, bo] = s.edges(turn);
    const double w = s.width, n = s.nosing;
    if (turn.risers == 0)
        return placed(turn, {{{xo, -n}, {xi, -n}, {xi, yi}, {w, yi}, {w, yo}, {xo, yo}}});
    if (turn.risers == 1) {
        // A negative nosing counts as zero: with n = 2 the upper tread starts 2 before the corner
        // line, with n = -1 on it, so no gap opens between the two.
        const double over = std::max(n, 0.0);
        return placed(turn, {{{xo, -n}, {xi, -n}, {xi, yi}, {xo, yo}},
                             {{xo, yo - over}, {xi, yi - over}, {xi, yi}, {w, yi}, {w, yo}, {xo, yo}}});
    }
    return placed(turn, {{{xo, -n}, {xi, -n}, {xi, ai}, {xo, ao}},
                         {{xo, ao - n}, {xi, ai - n}, {xi, yi}, {bi, yi}, {bo, yo}, {xo, yo}},
                         {{bo - n, yo}, {bi - n, yi}, {w, yi}, {w, yo}}});
}

// The front of a riser lies on the winder line itself, without nosing, and its thickness behind
// it. A landing gets none, as the flights bring their own risers.
std::vector<Outline> quarterTurnRisers(const qdStairs &s, const Turn &turn)
{
    const auto [xi, xo, yi, yo, ai, ao, bi, bo] = s.edges(turn);
    const double t = RiserThickness;
    if (turn.risers == 0)
        return {};
    if (turn.risers == 1)
        return placed(turn, {{{xo, yo}, {xi, yi}, {xi + t, yi}, {xo + t, yo}}});
    return placed(turn,
                  {{{xo, ao}, {xi, ai}, {xi, ai + t}, {xo, ao + t}}, {{bo, yo}, {bi, yi}, {bi + t, yi}, {bo + t, yo}}});
}

/// Each tread is its front edge, the way along the well, its back edge, and the outer corners that it holds.
std::vector<Outline> halfTurnTreads(const qdStairs &s)
{
    using enum WinderLine::Place;
    const TurnZone &zone = s.zone;
    const Flight &first = s.flights[0], &second = s.flights[1];
    const double n = s.nosing, inset = s.sides[Left].inset(), start = zone.landingStartY;
    const Point2D centre{s.width, start}, beforeCentre{s.width - n, start};
    const Point2D firstCorner = s.winderEnd({FirstCorner}, inset), secondCorner = s.winderEnd({SecondCorner}, inset);

    std::vector<Outline> treads;
    Outline tread{s.treadEdge(first, Left, first.run() - n), s.treadEdge(first, Right, first.run() - n),
                  s.treadEdge(first, Right, start)};
    WinderLine::Place front = FirstSide;
    for (const WinderLine &line : zone.winderLines) {
        const Point2D end = s.winderEnd(line, inset);
        // Both ends of the line close the tread under way. The corners follow in the order of the
        // way back along the outer edge, the second before the first.
        tread = joined(tread, {centre, end});
        if (line.place == SecondSide)
            tread.push_back(secondCorner);
        if (front < FarSide && line.place == FarSide)
            tread.push_back(firstCorner);
        treads.push_back(tread);

        front = line.place;
        if (front == FirstSide)
            tread = {{end.x, end.y - n}, beforeCentre};
        else if (front == FirstCorner)
            tread = {{end.x, end.y - (n != 0 ? RiserThickness : 0)}, beforeCentre};
        else if (front == SecondSide)
            tread = {end, zone.firstFlightLonger() ? beforeCentre : centre};
        else
            tread = {{end.x - n, end.y}, beforeCentre};
    }
    // No line ends the last tread, so it takes the edge of the second flight. Without winder lines
    // it is the whole landing: three points from the first flight, three from the second, then
    // both corners.
    tread = joined(tread, {s.treadEdge(second, Right, zone.onSecondFlight(start)), s.treadEdge(second, Right, 0),
                           s.treadEdge(second, Left, 0)});
    if (front != SecondSide)
        tread.push_back(secondCorner);
    if (front < FarSide)
        tread.push_back(firstCorner);
    treads.push_back(tread);
    return treads;
}

std::vector<Outline> halfTurnRisers(const qdStairs &s)
{
    const double t = RiserThickness, x = s.width, y = s.zone.landingStartY;
    std::vector<Outline> risers;
    for (const WinderLine &line : s.zone.winderLines) {
        const Point2D end = s.winderEnd(line, s.sides[Left].inset());
        if (line.place == WinderLine::FirstSide)
            risers.push_back({end, {x, y}, {x, y + t}, {end.x, end.y + t}});
        else if (line.place <= WinderLine::FarSide)
            risers.push_back({end, {x, y}, {x + t, y}, {end.x + t, end.y}});
        else
            risers.push_back({end, {x, y}, {x + t, y}, {end.x, end.y - t}});
    }
    return risers;
}
} // namespace

void BuildTreads(const qdStairs &s, Emitter &out)
{
    int step = 0;
    const auto add = [&](const Outline &outline) {
        // Counted up before use: with a rise of 18 the first tread has its top at 18 and the
        // second at 36.
        const double top = ++step * s.flights[0].rise;
        out.AddPrismZ(outline, top - TreadThickness, top, Part::Tread);
    };
    for (size_t index = 0; index < s.flights.size(); ++index) {
        const Flight &f = s.flights[index];
        for (int i = 0; i < f.covered; ++i)
            add(across(s, f, i * f.going - s.nosing, (i + 1) * f.going));
        if (f.last) {
            if (!s.options.fullTopTread && s.nosing > 0)
                add(across(s, f, f.run() - s.nosing, f.run()));
        } else if (s.straight()) {
            add(across(s, f, f.run() - s.nosing, f.run() + s.landingLength));
        } else {
            std::ranges::for_each(s.type == UShaped ? halfTurnTreads(s) : quarterTurnTreads(s, s.turns[index]), add);
        }
    }
}

void BuildRisers(const qdStairs &s, Emitter &out)
{
    if (!s.options.risersOn)
        return;
    int step = 0;
    const auto add = [&](const Outline &outline) {
        // Counted up after use: with a rise of 18 the third riser stands on 36 and ends at 54 less
        // TreadThickness, right under the third tread.
        const double rise = s.flights[0].rise, bottom = step++ * rise;
        out.AddPrismZ(outline, bottom, bottom + rise - TreadThickness, Part::Riser);
    };
    for (size_t index = 0; index < s.flights.size(); ++index) {
        const Flight &f = s.flights[index];
        for (int i = 0; i < f.risers; ++i) {
            // The top riser would vanish in the edge of the upper floor.
            const bool forward = f.last && i == f.risers - 1 && s.nosing >= 3;
            const double u = i * f.going - (forward ? 3 : 0);
            add(across(s, f, u, u + RiserThickness));
        }
        if (index < s.turns.size())
            std::ranges::for_each(s.type == UShaped ? halfTurnRisers(s) : quarterTurnRisers(s, s.turns[index]), add);
    }
}
} // namespace stairs
