#pragma once
// Stairs of every kind as flights that are joined by turns or a landing, with a left and a right side.
//
// The stairs' own frame has x across the first flight, y along it from its first riser, z up from the floor;
// the left side is at x = 0. Everything is laid out unmirrored. A piece on a side is told in the terms of a
// SideLine, so that one description serves whichever way the flight runs.

#include "stairs/core/plane.h"
#include "stairs/records.h"

#include <array>

namespace stairs
{
constexpr double TreadThickness = 36, RiserThickness = 5.5;
constexpr double WallHeight = 850;   // of side walls and frames, above the stringers
constexpr double TrimThickness = 10; // of skirting and cornice
constexpr double Tan18 = 0.32492, Tan30 = 0.57735, Tan36 = 0.72654;

/// As seen by someone who walks up.
enum Hand { Left, Right };
constexpr Hand BothHands[] = {Left, Right};
constexpr Hand other(Hand hand) { return hand == Left ? Right : Left; }

/// What stands on one side, all the way up.
struct Side {
    double thickness = 0;
    bool againstWall = false;
    bool stringerOn = false, sideWallOn = false, underWallOn = false, handrailOn = false;
    bool frameOn = false, panelOn = false, lowWall = false, copingOn = false, endCopingOn = false;
    double handrailHeight = 0;

    /// How far the boards reach beyond the side line, into a wall.
    double overhang() const { return againstWall ? thickness / 2 : 0; }
    /// How far they reach inwards: there the treads begin.
    double inset() const { return thickness - overhang(); }
};

/// An edge of the stairs in the plan. Places are given by u along it and w inwards from it.
struct SideLine {
    Point2D origin, along, inward;

    Point2D plan(double u, double w) const
    {
        return {origin.x + u * along.x + w * inward.x, origin.y + u * along.y + w * inward.y};
    }
    /// The same line with its origin at u.
    SideLine from(double u) const { return {plan(u, 0), along, inward}; }
};

/// Its u runs in the climbing direction from the first riser; the last riser leads onto what follows.
struct Flight {
    int risers = 0;
    int covered = 0; // goings along which the sides run: a whole top tread is one more
    double going = 0, rise = 0, slope = 0, cosine = 0;
    double base = 0; // height of the floor, landing or winder before it
    double lead = 0; // how far the sides begin before the first riser
    bool first = false, last = false;
    std::array<SideLine, 2> lines;
    std::array<double, 2> start{};              // of the boards on each side
    std::optional<Hand> innerBelow, innerAbove; // the inner sides of the turns before and after it

    double run() const { return (risers - 1) * going; }
    double end() const { return covered * going; }
    /// The line through the upper ends of the risers.
    double pitch(double u) const { return base + rise + u * slope; }
    /// The edges of the stringers, and where the lower one leaves the base.
    double top(double u) const { return pitch(u + lead); }
    double bottom(double u) const { return base + (u - 20) * slope - TreadThickness; }
    double foot() const { return 20 + TreadThickness / slope; }
    Outline topEdge(double from, double to) const { return {{from, top(from)}, {to, top(to)}}; }
};

/// What lies between two flights of L, U, KO and S stairs.
struct Turn {
    int index = 0;  // also that of the flight which leads into it
    int risers = 0; // within it: 0 for a landing
    Hand outer = Left, inner = Right;
    double base = 0, rise = 0; // height of its first tread, and of a step
    double clearance = 0;      // how far its boards stand above the treads

    /// The sides of a quarter turn's square. Along the entering flight u counts from the entry edge; along
    /// the leaving flight it counts from the outer corner, so that the exit edge is at the stairs' width.
    SideLine entryOuter, entryInner, exitOuter, exitInner;

    double tread(int step) const { return base + step * rise; }
    /// A point of the square: x as on the exit lines, y as on the entry lines.
    Point2D plan(Point2D point) const { return entryOuter.plan(point.y, point.x); }
};

/// Where the treads of a quarter turn end (Turn::plan), on the inner and the outer side.
struct TurnEdges {
    double xi, xo; // beside the entering flight
    double yi, yo; // beside the leaving one
    double ai, ao; // y of the first of two winder lines
    double bi, bo; // x of the second
};

/// A line between two winders of U stairs, from the middle of the well to the outer side.
struct WinderLine {
    enum Place { FirstSide, FirstCorner, FarSide, SecondCorner, SecondSide } place;
    double tangent = 0; // of its angle against the side's normal; negative towards the first flight
};

/// The half turn of U stairs, in the stairs' own frame.
struct TurnZone {
    int turnCode = 0;
    std::vector<WinderLine> winderLines;
    double firstFlightLength = 0, secondFlightLength = 0; // y at which each flight meets the zone
    double landingStartY = 0, landingEndY = 0;
    SideLine farSide; // u is x

    bool firstFlightShorter() const { return firstFlightLength < secondFlightLength; }
    bool firstFlightLonger() const { return firstFlightLength > secondFlightLength; }
    /// A y of the plan as a u of the second flight.
    double onSecondFlight(double y) const { return secondFlightLength - y; }
};

/// A straight piece of a turn's side. It follows the treads, a little above them.
struct Stretch {
    SideLine line;
    double start = 0, end = 0;
    double level = 0, rise = 0; // its height at the start, and what it gains at each break
    std::vector<double> breaks;
    double endLevel = 0; // what stands on it has a straight top, as if it ended at this height
    double foot = 0;     // lower edge of the stringer, upper edge of the wall below

    Outline steppedEdge() const;
    Outline straightEdge() const { return {{start, level}, {end, endLevel}}; }
    /// The outlines of the stringer below it, and of a wall or frame that stands on it.
    Outline board() const;
    Outline wall() const;
};

/// Stairs that are laid out, ready for the builders of their parts.
struct qdStairs {
    StairType type = Straight;
    double width = 0, nosing = 0;
    StairsOptions options;
    std::array<Side, 2> sides;
    std::vector<Flight> flights;
    std::vector<Turn> turns;
    double landingLength = 0; // straight stairs with a landing
    TurnZone zone;            // U stairs

    bool straight() const { return turns.empty(); }
    const Flight &entering(const Turn &turn) const { return flights[turn.index]; }
    const Flight &leaving(const Turn &turn) const { return flights[turn.index + 1]; }
    /// The point of a flight where its treads end on one side.
    Point2D treadEdge(const Flight &flight, Hand hand, double u) const
    {
        return flight.lines[hand].plan(u, sides[hand].inset());
    }
    TurnEdges edges(const Turn &turn) const;
    /// Where a winder line of U stairs meets a side that reaches so far inwards.
    Point2D winderEnd(const WinderLine &line, double inset) const;

    /// The outer side of a turn for boards like those of `side`: two stretches, or three for U stairs.
    std::vector<Stretch> outerStretches(const Turn &turn, const Side &side) const;
    /// Beside the well of U stairs, where one flight is shorter than the other.
    std::optional<Stretch> wellStretch() const;

    /// The stringers of straight stairs are one board with a level piece at the landing. Its upper edge, and
    /// its lower edge from the floor on, as far as `end` of the last flight.
    Outline straightTop(double end) const;
    Outline straightBottom(double end) const;
};

/// Nothing when such stairs cannot be built. A plan whose number of segments doesn't fit the kind counts as
/// the kind's usual one.
std::optional<qdStairs> ComputeSteps(const StairsRecord &record, std::vector<StairsPlanSegment> plan,
                                     const StairsOptions &options);
} // namespace stairs
