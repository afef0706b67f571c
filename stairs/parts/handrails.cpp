// Handrails along the flights and around the turns, and what joins them at the inner corners.

#include "stairs/parts/parts.h"

namespace stairs
{
namespace
{
constexpr double Gap = 40; // between a rail and the side's boards

/// Adds the pieces of the rail on one side. Heights are told without the rail's own height.
class Rail
{
public:
    // Members are filled in the order of their declaration, so m_side must stay declared above
    // m_part, which reads it. The rail keeps references to a side of the stairs and to the
    // emitter, so both must outlive it.
    Rail(const qdStairs &s, Hand hand, Emitter &out)
        : axis(s.sides[hand].inset() + Gap + RailRadius), m_side(s.sides[hand]), m_hand(hand), m_out(out),
          m_part(!m_side.againstWall  ? Part::Handrail
                 : s.type == Straight ? Part::StraightWallHandrail
                                      : Part::WallHandrail)
    {
    }
    const double axis; // its distance from the side line

    // The switch and the handrail's height are applied here and in post(), so callers neither test
    // handrailOn nor add the height. The climb is the whole rise over the piece, not a slope.
    void add(const SideLine &line, double from, double to, double z, double climb = 0, double shift = 0) const
    {
        if (m_side.handrailOn)
            m_out.AddRail(line, axis + shift, {from, z + m_side.handrailHeight}, to - from, climb, m_part);
    }
    /// Parallel to the pitch line.
    void along(const Flight &f, double from, double to, double lowered = 0, double shift = 0) const
    {
        // A piece without length is left out. With a slope of 0.7, a piece from 0 to 1000 climbs
        // 700.
        if (to != from)
            add(f.lines[m_hand], from, to, f.pitch(from) - lowered, (to - from) * f.slope, shift);
    }
    void post(Point2D place, double bottom, double top) const
    {
        if (m_side.handrailOn)
            m_out.AddPost(place, bottom + m_side.handrailHeight, top + m_side.handrailHeight, m_part);
    }

private:
    const Side &m_side;
    const Hand m_hand;
    Emitter &m_out;
    const Part m_part;
};
using Rails = std::array<Rail, 2>;

void addStraightRails(const qdStairs &s, const Rails &rails)
{
    const Flight &lower = s.flights.front(), &upper = s.flights.back();
    for (Hand hand : BothHands) {
        rails[hand].along(lower, 0, lower.end());
        // With a single flight, lower and upper are the same one, and its rail is already done.
        if (lower.last)
            continue;
        // The level piece ends a going before the upper flight, whose rail is drawn back to the
        // same point. With a run of 2000, a landing of 1000 and a going of 250 it goes from 2000
        // to 2750, which is -250 on the upper flight.
        rails[hand].add(lower.lines[hand], lower.run(), lower.run() + s.landingLength - lower.going, upper.base);
        rails[hand].along(upper, -upper.going, upper.end());
    }
}

/// How the rails get from a quarter turn onto the flight that leaves it.
struct Handover {
    std::array<double, 2> start{}; // on that flight
    double lowered = 0;            // below its pitch line
    double innerShift = 0;         // of its inner rail, further inwards
};

Handover handoverOf(const qdStairs &s, const Turn &turn)
{
    const Flight &next = s.leaving(turn);
    const Side &inner = s.sides[turn.inner], &outer = s.sides[turn.outer];
    const bool second = turn.index == 1, landing = turn.risers == 0, railBelow = s.entering(turn).risers > 1;
    // Lowering a sloping rail by lag * slope is the same as moving it along by lag, so the outer
    // start after a landing moves too. With a going of 250 it is -210, and the rail still begins
    // at the height that the pitch line has at -250.
    const double lag = s.type == LShaped ? Gap : 0;
    // The first turn of KO and S stairs measures with the outer side's inset, even for the inner
    // rail.
    const double inset = (s.type == LShaped || second ? inner : outer).inset();

    Handover handover;
    handover.lowered = lag * next.slope;
    handover.innerShift = s.type == KOShaped && second ? inner.overhang() : 0;
    const double edge = second ? 0 : -inset;
    // After a flight with a rail, the start lies back by a rail's axis distance plus its radius.
    // With an inset of 10 and a radius of 20 that is -(10 + 40 + 40) = -90.
    handover.start[turn.inner] = railBelow ? -inset - Gap - 2 * RailRadius : edge;
    if (landing && next.covered > 0) // the level rail meets the sloping one
        handover.start[turn.outer] = lag - next.going;
    else
        handover.start[turn.outer] = landing && !next.last ? edge - Gap : edge;
    return handover;
}

void addQuarterTurnRails(const qdStairs &s, const Rails &rails)
{
    // Holds what the previous turn decided for the flight now being drawn. No turn comes before
    // the first flight, so the defaults start its rails at 0, on the pitch line.
    Handover below;
    for (size_t index = 0; index < s.flights.size(); ++index) {
        const Flight &f = s.flights[index];
        const Handover above = f.last ? Handover() : handoverOf(s, s.turns[index]);
        // The inner rails of two flights run on until they cross.
        const bool crossing = !f.last && f.covered > 0 && s.flights[index + 1].covered > 0;
        std::array<double, 2> end{f.end(), f.end()};
        // The entering rail goes on to the axis of the next flight's inner rail, including that
        // rail's shift. Reading innerAbove relies on crossing, which rules out the last flight.
        if (crossing)
            end[*f.innerAbove] += rails[*f.innerAbove].axis + above.innerShift;
        for (Hand hand : BothHands)
            if (f.covered > 0)
                rails[hand].along(f, below.start[hand], end[hand], below.lowered,
                                  f.innerBelow == hand ? below.innerShift : 0);
        if (f.last)
            return;

        const Turn &turn = s.turns[index];
        const Flight &next = s.leaving(turn);
        const auto onNext = [&](Hand hand) { return next.pitch(above.start[hand]) - above.lowered; };
        const Rail &outer = rails[turn.outer], &inner = rails[turn.inner];
        // Over risers the outer rail reaches the corner at the level of tread 1, and the second
        // piece makes up the rest to the next flight's rail. Over a landing both stay level.
        const double corner = turn.tread(turn.risers > 0 ? 1 : 0);
        outer.add(turn.entryOuter, 0, s.width - outer.axis, turn.base, corner - turn.base);
        // It starts a radius early so that the two pieces overlap in the corner. The next flight
        // begins at s.width on this line, so with a width of 900 a start of -250 ends the piece at
        // 650.
        outer.add(turn.exitOuter, outer.axis - RailRadius, s.width + above.start[turn.outer], corner,
                  turn.risers > 0 ? onNext(turn.outer) - corner : 0);
        const double bottom = f.pitch(end[turn.inner]), top = onNext(turn.inner) + 2 * RailRadius;
        if (crossing && bottom < top)
            inner.post(f.lines[turn.inner].plan(end[turn.inner], inner.axis), bottom, top);
        below = above;
    }
}

void addOuterRailOfU(const qdStairs &s, const Rail &rail)
{
    const TurnZone &zone = s.zone;
    const Flight &first = s.flights[0], &second = s.flights[1];
    const std::vector<Stretch> stretches = s.outerStretches(s.turns[0], s.sides[Left]);
    const double farAxis = zone.landingEndY - rail.axis, nearFace = rail.axis - RailRadius;

    rail.along(first, 0, first.run());
    double z = s.turns[0].base;
    // Each piece starts at the height where the one before it ended, so the calls must stay in
    // walking order.
    const auto piece = [&](const Stretch &stretch, double from, double to, size_t steps) {
        rail.add(stretch.line, from, to, z, steps * first.rise);
        z += steps * first.rise;
    };
    piece(stretches[0], first.run(), farAxis, stretches[0].breaks.size());
    piece(stretches[1], nearFace, 2 * s.width - nearFace, stretches[1].breaks.size());
    // A level rail meets the sloping one a going before the flight; over winders it climbs up to the flight.
    const bool level = stretches[2].breaks.empty(), goesOn = second.covered > 0;
    const double start = level && goesOn ? -second.going : 0;
    // This climb is not counted from the breaks: over winders it is two rises if the second flight
    // covers treads, otherwise one.
    piece(stretches[2], zone.onSecondFlight(farAxis), start, level ? 0 : goesOn ? 2 : 1);
    rail.along(second, start, second.end());
}

void addInnerRailOfU(const qdStairs &s, const Rail &rail)
{
    const TurnZone &zone = s.zone;
    const Flight &first = s.flights[0], &second = s.flights[1];
    const SideLine &up = first.lines[Right], &back = second.lines[Right];
    const bool shorter = zone.firstFlightShorter(), longer = zone.firstFlightLonger(), goesOn = second.covered > 0;
    const double wellEnd = zone.landingStartY, stub = Gap + 2 * RailRadius;
    const double link = wellEnd + (!goesOn ? 0 : longer ? stub : rail.axis);
    const double firstEnd = shorter || longer ? first.run() : link;
    const double secondStart = !goesOn ? 0 : longer ? -second.going : -rail.axis;

    if (first.risers > 1)
        rail.along(first, 0, firstEnd);
    if (shorter)
        rail.add(up, firstEnd, link, s.turns[0].base);
    if (longer && first.risers != second.covered + 2)
        rail.add(back, zone.onSecondFlight(wellEnd), secondStart, second.base);
    if (!goesOn)
        return;
    rail.along(second, secondStart, second.end());

    // Across the well: up one post, along a bar at half the height, and up the other.
    const double low = first.pitch(firstEnd), high = second.pitch(secondStart), middle = (low + high) / 2;
    if (longer) {
        rail.add(up, wellEnd, link, low);
        rail.add(back, zone.onSecondFlight(link), zone.onSecondFlight(wellEnd), high);
    }
    // The rail is set off from its line by the axis distance, so the line is laid that much before
    // link and the bar itself comes to lie at link.
    const SideLine across{{s.width, link - rail.axis}, {1, 0}, {0, 1}};
    rail.add(across, -rail.axis - RailRadius, rail.axis + RailRadius, middle);
    // Where the flights are level with each other, the first post is needed only if the bar's top
    // lies above the end of the first rail; otherwise it would have no height.
    if (longer ? zone.turnCode != 0 : shorter || middle + RailRadius > low) {
        // With low at 1000, high at 1400 and a radius of 20, the bar lies at 1200, this post goes
        // from 1000 to 1220 and the other from 1220 to 1440.
        rail.post(up.plan(link, rail.axis), low, middle + RailRadius);
        rail.post(up.plan(link, -rail.axis), middle + RailRadius, high + 2 * RailRadius);
    }
}
} // namespace

void BuildHandrails(const qdStairs &s, Emitter &out)
{
    // The array is indexed by Hand, so its order must follow the values of Left and Right.
    const Rails rails{Rail(s, Left, out), Rail(s, Right, out)};
    if (s.straight()) {
        addStraightRails(s, rails);
    } else if (s.type == UShaped) {
        addOuterRailOfU(s, rails[Left]);
        addInnerRailOfU(s, rails[Right]);
    } else {
        addQuarterTurnRails(s, rails);
    }
}
} // namespace stairs
