/*
 * Works out from a stored record where the flights, turns and side lines of stairs lie, and gives
 * the outlines along them. ComputeSteps() checks the numbers, counts the risers into flights and
 * turns, then places these in walking order, since a turn starts where the flight before it ends.
 * In a plan the even entries are flights and the odd ones landings or turns. Outlines are pairs of
 * distance along a side line and height. The layout itself is unmirrored; the mirror only changes
 * which options go to which side.
 */
#include "stairs/core/layout.h"

#include <algorithm>
#include <cmath>

namespace stairs
{
namespace
{
using Plan = std::vector<StairsPlanSegment>;

constexpr double LeastGoing = 100, LeastClearance = 50;
// Far beyond any building; damaged records must not take all memory.
constexpr double LongestLength = 1e6;
constexpr int MostRisers = 1000;
constexpr int LastTurnCode = 10;

Plan usualPlan(StairType type, double width)
{
    // For a flight `length` is the going of one tread, for a landing its depth. An empty entry is
    // a quarter turn without risers. Each of these plans has 14 risers in all.
    const auto flight = [](int risers) { return StairsPlanSegment{.steps = risers, .length = 250}; };
    switch (type) {
    case Straight:
        return {flight(14)};
    case StraightWithLanding:
        return {flight(5), {.length = 1000}, flight(9)};
    case LShaped:
        return {flight(5), {}, flight(9)};
    case UShaped:
        return {flight(7), {.length = width}, flight(7)};
    default:
        return {flight(5), {}, flight(4), {}, flight(5)};
    }
}

std::vector<WinderLine> winderLinesOf(int turnCode)
{
    using enum WinderLine::Place;
    // A line is the riser between two neighbouring treads, in walking order, so three treads of
    // 60° need two lines. The number is the tangent of the line's angle, which winderEnd()
    // multiplies by the depth of the landing.
    const WinderLine middle{FarSide}, before{FarSide, -Tan30}, after{FarSide, Tan30};
    const std::vector<WinderLine> patterns[LastTurnCode + 1] = {
        {},                                                                             // landing
        {middle},                                                                       // two half landings
        {before, after},                                                                // 3 × 60°
        {before, middle, after},                                                        // 60°, 30°, 30°, 60°
        {{FirstCorner}, middle, {SecondCorner}},                                        // 4 × 45°
        {{FirstSide, Tan36}, {FarSide, -Tan18}, {FarSide, Tan18}, {SecondSide, Tan36}}, // 5 × 36°
        {{FirstSide, Tan30}, before, middle, after, {SecondSide, Tan30}},               // 6 × 30°
        {middle, {SecondCorner}},                                                       // landing, 2 × 45°
        {middle, after, {SecondSide, Tan30}},                                           // landing, 3 × 30°
        {{FirstCorner}, middle},                                                        // 2 × 45°, landing
        {{FirstSide, Tan30}, before, middle},                                           // 3 × 30°, landing
    };
    // Not checked here: CanBuild() must have limited the code to the table before.
    return patterns[turnCode];
}

std::array<Side, 2> sidesOf(const StairsOptions &o, StairType type, bool mirrored)
{
    Side left{o.side1Thickness, o.side1AgainstWall, o.stringer1On, o.sideWall1On, o.underWall1On, o.handrail1On,
              o.frame1On,       o.panel1On,         o.lowWall1,    o.coping1On,   o.endCoping1On, o.handrail1Height};
    Side right{o.side2Thickness, o.side2AgainstWall, o.stringer2On, o.sideWall2On, o.underWall2On, o.handrail2On,
               o.frame2On,       o.panel2On,         o.lowWall2,    o.coping2On,   o.endCoping2On, o.handrail2Height};
    // Stored plans rely on which of the options stay with the walker's hand, and which go with the mirror
    // image.
    if (mirrored && type <= StraightWithLanding) {
        std::swap(left.sideWallOn, right.sideWallOn);
    } else if (mirrored) {
        // Swapping all and then two back leaves frame and panel where they were: the left side
        // gets the second side's thickness and handrail but keeps the first side's frame and
        // panel.
        std::swap(left, right);
        std::swap(left.frameOn, right.frameOn);
        std::swap(left.panelOn, right.panelOn);
    }
    return {left, right};
}

bool CanBuild(const qdStairs &s, const Plan &plan, double height)
{
    // NaN fails both comparisons and so counts as unusable.
    const auto above = [](double length, double least) { return length > least && length <= LongestLength; };
    if (!(s.sides[Left].thickness >= 0 && s.sides[Right].thickness >= 0) || !above(height, 0) ||
        !above(s.width, s.sides[Left].inset() + s.sides[Right].inset()) || !above(s.nosing, -LongestLength))
        return false;
    // A single flight needs two risers, as with one and no full top tread it would have no tread
    // at all. Goings that are too short are not refused; countSteps() raises them.
    for (size_t i = 0; i < plan.size(); i += 2)
        if (plan[i].steps < (s.type == Straight ? 2 : 1) || plan[i].steps > MostRisers ||
            plan[i].length > LongestLength)
            return false;
    if (s.type == StraightWithLanding)
        return above(plan[1].length, 0);
    for (size_t i = 1; i < plan.size(); i += 2)
        if (plan[i].steps < 0 || plan[i].steps > (s.type == UShaped ? LastTurnCode : 2))
            return false;
    // The landing must be deeper than the board at its far side, or the winder lines would have no
    // depth left.
    return s.type != UShaped || above(plan[1].length, s.sides[Left].inset());
}

/// Flights and turns with their heights, but no places in the plan yet.
void countSteps(qdStairs &s, const Plan &plan, double height)
{
    // For a half turn `steps` is a code, not a number of risers, so the lines count instead and
    // must be set before. Code 6 has 5 lines: flights of 7 and 7 make 19 risers, and a height of
    // 2850 gives a rise of 150.
    const auto risersOf = [&](size_t i) {
        if (i == 1 && s.type == StraightWithLanding)
            return 0;
        if (i == 1 && s.type == UShaped)
            return int(s.zone.winderLines.size());
        return plan[i].steps;
    };
    int total = 0;
    for (size_t i = 0; i < plan.size(); ++i)
        total += risersOf(i);
    // The total is at least 1, because CanBuild() wants a riser in every flight.
    const double rise = height / total;
    const bool oneGoing = s.type == StraightWithLanding || s.type == UShaped;

    for (size_t i = 0, below = 0; i < plan.size(); below += risersOf(i++)) {
        if (i % 2 == 0) {
            Flight &f = s.flights.emplace_back();
            f.first = i == 0;
            f.last = i + 1 == plan.size();
            f.risers = risersOf(i);
            // The last riser of a flight leads onto the landing, turn or floor above, so there is
            // one tread fewer than risers unless the top flight gets its own.
            f.covered = f.last && s.options.fullTopTread ? f.risers : f.risers - 1;
            // The order of the arguments matters: for a length that is not a number max returns
            // the first, LeastGoing.
            f.going = std::max(LeastGoing, plan[oneGoing ? 0 : i].length);
            f.rise = rise;
            f.slope = rise / f.going;
            f.cosine = f.going / std::hypot(f.going, rise);
            f.base = below * rise;
            f.lead = s.nosing + 30;
            f.start = {-f.lead, -f.lead};
        } else if (s.type != StraightWithLanding) {
            Turn &turn = s.turns.emplace_back();
            turn.index = int(i / 2);
            turn.risers = risersOf(i);
            // Turns go to the right, with the left side outside; only the second turn of S-shaped
            // stairs goes back to the left.
            turn.outer = s.type == SShaped && turn.index == 1 ? Right : Left;
            turn.inner = other(turn.outer);
            turn.base = below * rise;
            turn.rise = rise;
            // As much as the entering flight climbs over its lead. With a lead of 50, a rise of
            // 180 and a going of 250 that is 36, so the least value of 50 holds; a lead of 100
            // gives 72.
            turn.clearance = std::max(LeastClearance, s.flights.back().lead * s.flights.back().slope);
        }
    }
}

void placeQuarterTurn(qdStairs &s, Turn &turn)
{
    const Flight &in = s.entering(turn);
    Flight &out = s.flights[turn.index + 1];
    turn.entryOuter = in.lines[turn.outer].from(in.run());
    turn.entryInner = in.lines[turn.inner].from(in.run());
    const Point2D ahead = turn.entryOuter.along, across = turn.entryOuter.inward;
    // The exit lines run across the entry direction: walking along y, the way out is along x. The
    // turn is a square with the width as its side, so the next flight begins one width along them.
    turn.exitOuter = {turn.plan({0, s.width}), across, {-ahead.x, -ahead.y}};
    turn.exitInner = {turn.plan({0, 0}), across, ahead};
    out.lines[turn.outer] = turn.exitOuter.from(s.width);
    out.lines[turn.inner] = turn.exitInner.from(s.width);
    // Replaces the usual lead: the inner edge of the next flight begins at the inner face of the
    // board it meets in the corner.
    out.start[turn.inner] = -s.sides[turn.inner].inset();
}

void placeHalfTurn(qdStairs &s, const StairsPlanSegment &segment)
{
    TurnZone &zone = s.zone;
    Flight &second = s.flights[1];
    zone.firstFlightLength = s.flights[0].run();
    // Without the flag the second flight is placed as if it were as long as the first. The landing
    // starts beyond the longer one: lengths of 1500 and 2000 put it at 2000 and leave a gap of 500
    // beside the first flight, which wellStretch() fills.
    zone.secondFlightLength = segment.flags & 1 ? second.run() : zone.firstFlightLength;
    zone.landingStartY = std::max(zone.firstFlightLength, zone.secondFlightLength);
    zone.landingEndY = zone.landingStartY + segment.length;
    zone.farSide = {{0, zone.landingEndY}, {1, 0}, {0, -1}};
    second.lines[Left] = {{2 * s.width, zone.secondFlightLength}, {0, -1}, {-1, 0}};
    second.lines[Right] = {{s.width, zone.secondFlightLength}, {0, -1}, {1, 0}};
    second.start[Right] = 0;
}

/// A stretch that begins beside the turn's tread number `step`.
Stretch stretchOf(const Turn &turn, const SideLine &line, double start, double end, int step,
                  std::vector<double> breaks = {})
{
    // The end level needs the number of breaks before they are moved away below. With a tread at
    // 900, a clearance of 50, a rise of 180 and two breaks, it goes from 950 to 1310.
    const double level = turn.tread(step) + turn.clearance, endLevel = level + breaks.size() * turn.rise;
    const double foot = turn.tread(step) - turn.clearance - TreadThickness;
    return {line, start, end, level, turn.rise, std::move(breaks), endLevel, foot};
}

std::vector<Stretch> quarterTurnStretches(const qdStairs &s, const Turn &turn, const Side &side)
{
    const double width = s.width, lead = s.entering(turn).lead, clear = width - side.inset();
    // The corner belongs to the exit board at the first turn, to the entry board at the second and in a wall.
    const bool second = turn.index == 1;
    const double entryEnd = second || side.againstWall ? width + side.overhang() : clear;
    std::vector<double> entryBreaks, exitBreaks;
    // One riser runs into the corner, two split the turn into three of 30°. A width of 1000 with
    // an inset of 40 gives 960 for one; for two it gives 554 here and 446 on the exit line, each
    // less the lead.
    if (turn.risers > 0)
        entryBreaks = {(turn.risers == 1 ? clear : clear * Tan30) - lead};
    if (turn.risers == 2)
        exitBreaks = {width - clear * Tan30 - lead};

    Stretch exit =
        stretchOf(turn, turn.exitOuter, second ? side.inset() : 0, width - lead, std::min(turn.risers, 1), exitBreaks);
    // Without the clearance, at the height of the tread after the turn. Only the top of wall()
    // follows this; steppedEdge() climbs by its own breaks.
    if (turn.risers > 0)
        exit.endLevel = turn.tread(turn.risers + 1);
    return {stretchOf(turn, turn.entryOuter, 0, entryEnd, 0, entryBreaks), exit};
}

std::vector<Stretch> halfTurnStretches(const qdStairs &s, const Turn &turn, const Side &side)
{
    const TurnZone &zone = s.zone;
    const double lead = s.flights[0].lead, inset = side.inset();
    const double farEnd = zone.landingEndY + (side.againstWall ? side.overhang() : -inset);
    std::vector<double> breaks[3];
    // Sorts the lines by the board they end on and turns each end into a distance along that
    // board. For the first flight this is y, for the far side x; the second flight runs back, so
    // onSecondFlight() converts y.
    for (const WinderLine &line : zone.winderLines) {
        const Point2D end = s.winderEnd(line, inset);
        if (line.place == WinderLine::FirstSide)
            breaks[0].push_back(end.y - inset - lead);
        else if (line.place == WinderLine::FirstCorner)
            breaks[0].push_back((zone.turnCode == 4 ? farEnd : end.y) - lead);
        else if (line.place == WinderLine::SecondSide)
            breaks[2].push_back(zone.onSecondFlight(end.y));
        else
            breaks[1].push_back(end.x - lead);
    }
    // Each board begins on the tread that the one before it reached. Code 6 has breaks of 1, 3 and
    // 1, so the far board starts on tread 1 and the second on tread 4.
    const int farStep = int(breaks[0].size()), secondStep = farStep + int(breaks[1].size());
    Stretch first = stretchOf(turn, s.flights[0].lines[Left], zone.firstFlightLength, farEnd, 0, breaks[0]);
    Stretch far = stretchOf(turn, zone.farSide, 0, 2 * s.width, farStep, breaks[1]);
    Stretch second =
        stretchOf(turn, s.flights[1].lines[Left], zone.onSecondFlight(farEnd), -lead, secondStep, breaks[2]);
    if (zone.turnCode == 10)
        far.foot = first.foot;
    if (!second.breaks.empty())
        second.endLevel = turn.tread(turn.risers + 1);
    return {first, far, second};
}
} // namespace

Outline Stretch::steppedEdge() const
{
    // Each break adds two points, one before and one after the riser. From 0 to 1000 at level 950,
    // a break at 554 with a rise of 180 gives (0, 950), (554, 950), (554, 1130), (1000, 1130). The
    // breaks must ascend.
    Outline edge{{start, level}};
    for (double u : breaks) {
        edge.push_back({u, edge.back().y});
        edge.push_back({u, edge.back().y + rise});
    }
    edge.push_back({end, edge.back().y});
    return edge;
}

// The top runs backwards so that the two edges form one closed loop.
Outline Stretch::board() const { return joined({{start, foot}, {end, foot}}, reversed(steppedEdge())); }

Outline Stretch::wall() const
{
    return joined(steppedEdge(), {{end, endLevel + WallHeight}, {start, level + WallHeight}});
}

TurnEdges qdStairs::edges(const Turn &turn) const
{
    const double inner = sides[turn.inner].inset(), outer = sides[turn.outer].inset();
    const double ai = inner * Tan30, ao = (width - outer) * Tan30;
    return {width - inner, outer, inner, width - outer, ai, ao, width - ai, width - ao};
}

Point2D qdStairs::winderEnd(const WinderLine &line, double inset) const
{
    // With a width of 1000, an inset of 40 and a landing 1000 deep, the depth is 960, and the line
    // at 30° ends 554 beyond the middle, at x = 1554. The array follows the order of
    // WinderLine::Place.
    const double far = zone.landingEndY - inset, offset = (far - zone.landingStartY) * line.tangent;
    const Point2D ends[] = {{inset, zone.landingStartY + offset},
                            {inset, far},
                            {width + offset, far},
                            {2 * width - inset, far},
                            {2 * width - inset, zone.landingStartY + offset}};
    return ends[line.place];
}

std::vector<Stretch> qdStairs::outerStretches(const Turn &turn, const Side &side) const
{
    return type == UShaped ? halfTurnStretches(*this, turn, side) : quarterTurnStretches(*this, turn, side);
}

std::optional<Stretch> qdStairs::wellStretch() const
{
    // Fills the inner side between the shorter flight and the landing: at the turn's lowest level
    // beside the first flight, at its highest beside the second. Flights of equal length need
    // none.
    if (zone.firstFlightShorter())
        return stretchOf(turns[0], flights[0].lines[Right], zone.firstFlightLength, zone.landingStartY, 0);
    if (zone.firstFlightLonger())
        return stretchOf(turns[0], flights[1].lines[Right], zone.onSecondFlight(zone.landingStartY), 0,
                         turns[0].risers);
    return {};
}

Outline qdStairs::straightTop(double end) const
{
    const Flight &lower = flights.front(), &upper = flights.back();
    if (lower.last)
        return lower.topEdge(-lower.lead, end);
    // The landing stays level until one going before the upper flight, where that flight's slope
    // is one rise lower. `end` counts from the start of the last flight, hence the added y.
    const double y = lower.run() + landingLength;
    return joined(lower.topEdge(-lower.lead, lower.run()),
                  {{y - upper.going, lower.top(lower.run())}, {y + end, upper.top(end)}});
}

Outline qdStairs::straightBottom(double end) const
{
    const Flight &lower = flights.front(), &upper = flights.back();
    if (lower.last)
        return {{lower.foot(), 0}, {end, lower.bottom(end)}};
    const double y = lower.run() + landingLength, level = lower.bottom(lower.run());
    return {{lower.foot(), 0}, {lower.run(), level}, {y - upper.going, level}, {y + end, upper.bottom(end)}};
}

std::optional<qdStairs> ComputeSteps(const StairsRecord &record, Plan plan, const StairsOptions &options)
{
    if (record.stairType < Straight || record.stairType > SShaped)
        return {};
    // One NaN or infinity makes the whole sum unusable, so a single test covers all four.
    if (!std::isfinite(record.positionX + record.positionY + record.baseElevation + record.rotation))
        return {};
    qdStairs s;
    s.type = StairType(record.stairType);
    s.width = record.width;
    s.nosing = record.nosing;
    s.options = options;
    s.sides = sidesOf(options, s.type, record.direction != 1);
    // A plan with the wrong number of entries is replaced as a whole, so the code below can rely
    // on plan[1] wherever the type has one. Wrong values in a plan of the right size are left to
    // CanBuild().
    if (const Plan usual = usualPlan(s.type, s.width); plan.size() != usual.size())
        plan = usual;
    if (!CanBuild(s, plan, record.totalHeight))
        return {};

    if (s.type == UShaped) {
        s.zone.turnCode = plan[1].steps;
        s.zone.winderLines = winderLinesOf(s.zone.turnCode);
    }
    countSteps(s, plan, record.totalHeight);
    // The flights are all there after countSteps(), so references to them stay valid from here on.
    Flight &first = s.flights[0];
    first.lines = {SideLine{{0, 0}, {0, 1}, {1, 0}}, SideLine{{s.width, 0}, {0, 1}, {-1, 0}}};
    if (s.type == StraightWithLanding) {
        s.landingLength = plan[1].length;
        for (Hand hand : BothHands)
            s.flights[1].lines[hand] = first.lines[hand].from(first.run() + s.landingLength);
    }
    // In walking order, since placing a turn reads the lines of the flight before it, which the
    // previous turn has set.
    for (Turn &turn : s.turns) {
        s.flights[turn.index].innerAbove = s.flights[turn.index + 1].innerBelow = turn.inner;
        if (s.type == UShaped)
            placeHalfTurn(s, plan[1]);
        else
            placeQuarterTurn(s, turn);
    }
    return s;
}
} // namespace stairs
