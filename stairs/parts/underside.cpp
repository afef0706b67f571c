// The underside of the flights, stepped or as one sloping face.

#include "stairs/parts/parts.h"
#include "stairs/parts/soffit.h"

namespace stairs
{
namespace
{
/// Builds the faces under one flight, and keeps the line that they follow for the linings.
class FlightSoffit
{
public:
    // n risers have n - 1 goings between them, and the face behind the last riser belongs to the
    // turn or the floor above. U stairs count the goings that the flight covers itself.
    FlightSoffit(const qdStairs &stairs, const Flight &flight, Emitter &out)
        : s(stairs), f(flight), m_out(out), m_goings(s.type == UShaped ? f.covered : f.risers - 1)
    {
    }

    Outline stepped() const
    {
        Outline profile{{BehindRiser, level(0)}};
        for (int i = 0; i < f.risers; ++i) {
            const double back = i * f.going + BehindRiser, z = level(i + 1);
            riserBack(back, i);
            // The last riser gets its back but no face. With three risers there are backs from
            // levels 0, 1 and 2 and faces at levels 1 and 2. A single riser leaves the profile
            // with one point, which addFlightSoffit() checks for.
            if (i == m_goings)
                break;
            face({f.first ? i * f.going : back, z}, {back + f.going, z});
            profile = joined(std::move(profile), {{back, z}, {back + f.going, z}});
        }
        if (s.straight() && !f.last)
            face({f.run() + BehindRiser, level(f.risers)}, {f.run() + s.landingLength + BehindRiser, level(f.risers)});
        return profile;
    }

    Outline sloped() const
    {
        const Point2D start = f.first ? Point2D{BelowTread, 0} : Point2D{0, level(0)};
        const Point2D end{m_goings * f.going + beyondLastRiser(), level(m_goings)};
        face(start, end);
        if (f.last)
            return {start, end};
        if (s.straight()) {
            face(end, {end.x + s.landingLength, level(f.risers)});
            return {start, end};
        }
        // The slope ends one step below the faces of the turn, and this upright piece closes the
        // gap. The first flight's lining follows it up, hence the third point.
        const Point2D top{f.run() + BehindRiser, level(f.risers)};
        riserBack(top.x, f.risers - 1);
        return f.first ? Outline{start, end, top} : Outline{start, end};
    }

    /// For a flight beside a turn.
    Outline lining(Outline profile, Hand hand) const
    {
        const bool toFloor = s.sides[hand].underWallOn;
        const double run = m_goings * f.going;
        if (f.first)
            return joined(profile,
                          {toFloor ? Point2D{run + BehindRiser, 0} : Point2D{run, f.bottom(run)}, {f.foot(), 0}});
        // Moves the start down to the flight's base. `start` below is read from the profile, so
        // this has to come first.
        if (s.options.undersideMode == SteppedUnderside && s.type == UShaped)
            profile[0] = {toFloor && hand == Right ? 0 : BehindRiser, f.base};
        const double start = profile.front().x, end = profile.back().x;
        if (toFloor)
            return joined(profile, {{end, 0}, {start, 0}});
        // Left without lower points: the outline closes straight from its end to its start.
        if (!f.last && hand == Right)
            return profile;
        profile.push_back({end, f.bottom(run)});
        if (s.type == LShaped)
            return joined(profile, {{start, f.bottom(-f.lead)}});
        if (s.type == UShaped || !f.last)
            profile.push_back({f.foot(), f.base});
        if (s.type != UShaped)
            profile.push_back({start, f.base});
        return profile;
    }

private:
    // Step 0 is the underside at the flight's base: with base 0 and a rise of 18, level(2) is 36
    // less BelowTread.
    double level(int step) const { return f.base + step * f.rise - BelowTread; }

    /// How far the sloping face runs on.
    double beyondLastRiser() const
    {
        if (s.straight() || (f.last && s.type >= KOShaped))
            return 0;
        return f.first || s.type == UShaped ? RiserThickness : BehindRiser;
    }

    /// Across the flight, between two points of (u, z).
    void face(Point2D from, Point2D to) const
    {
        // Cuts off what would lie below the floor: from (0, -4) to (8, 4) the face starts at (4,
        // 0) instead. Level faces are not affected.
        if (from.y < 0 && to.y > 0)
            from = {XOnLineAtY(from, (to.y - from.y) / (to.x - from.x), 0), 0};
        m_out.AddSlopedFace({s.treadEdge(f, Left, from.x), s.treadEdge(f, Right, from.x), s.treadEdge(f, Right, to.x),
                             s.treadEdge(f, Left, to.x)},
                            from.y, to.y);
    }

    void riserBack(double u, int step) const
    {
        if (s.options.risersOn)
            m_out.AddRiserBack(s.treadEdge(f, Left, u), s.treadEdge(f, Right, u), level(step), level(step + 1));
    }

    const qdStairs &s;
    const Flight &f;
    Emitter &m_out;
    const int m_goings;
};

void addLining(const qdStairs &s, const SideLine &line, Hand hand, const Outline &outline, Emitter &out)
{
    const Side &side = s.sides[hand];
    if (side.stringerOn)
        out.AddPrism(line, side.inset(), side.inset() + LiningThickness, outline, Part::Underside);
}

/// Each side has one lining from the floor to the top.
void addStraightSoffit(const qdStairs &s, bool stepped, Emitter &out)
{
    Outline profile;
    for (const Flight &f : s.flights) {
        const FlightSoffit soffit(s, f, out);
        Outline part = stepped ? soffit.stepped() : soffit.sloped();
        // Adds the rise behind the last riser up to the landing. The next flight's profile starts
        // at that same height, so the line between them is level. A single riser needs just this
        // one point.
        if (stepped && !f.last) {
            if (f.risers == 1)
                part.clear();
            part.push_back({f.run() + BehindRiser, s.flights[1].base - BelowTread});
        }
        // Brings each flight's u to one common measure along the stairs, as the whole profile is
        // laid along the line of the first flight.
        for (const Point2D &point : part)
            profile.push_back({point.x + f.lines[Left].origin.y, point.y});
    }
    const Outline bottom = s.straightBottom(s.flights.back().run());
    for (Hand hand : BothHands) {
        const Outline back =
            s.sides[hand].underWallOn ? Outline{{bottom.back().x, 0}, bottom.front()} : reversed(bottom);
        addLining(s, s.flights[0].lines[hand], hand, joined(profile, back), out);
    }
}

void addFlightSoffit(const qdStairs &s, const Flight &f, bool stepped, Emitter &out)
{
    if (f.risers == 1 && ((s.type == LShaped && !stepped) || (s.type == KOShaped && f.last)))
        return;
    const FlightSoffit soffit(s, f, out);
    const Outline profile = stepped ? soffit.stepped() : soffit.sloped();
    // The faces are already emitted by now, as stepped() and sloped() do that while they work out
    // the profile. Only the linings are left out here.
    if (profile.size() < 2 || (f.first && f.risers == 1))
        return;
    for (Hand hand : BothHands)
        addLining(s, f.lines[hand], hand, soffit.lining(profile, hand), out);
}
} // namespace

double TurnSoffit::foot(Hand hand, int step) const
{
    if (m_stairs.sides[hand].underWallOn)
        return 0;
    const Flight &in = m_stairs.entering(m_turn);
    // Follows the lower edge of the boards beside the step: the slope's drop over the lead after a
    // first flight, the turn's clearance after a later one.
    return m_turn.tread(step) - (in.first ? in.lead * in.slope : m_turn.clearance) - TreadThickness;
}

void TurnSoffit::face(int step, const Outline &outline) const
{
    Outline placed;
    for (const Point2D &point : outline)
        placed.push_back(plan(point));
    m_out.AddSlopedFace(placed, level(step), level(step));
}

void TurnSoffit::riserBack(int step, Point2D outer, Point2D inner) const
{
    // The emitter gets the left end first, as from the flights. The outer end is the left one
    // except in a turn to the left.
    if (m_turn.outer == Right)
        std::swap(outer, inner);
    if (m_stairs.options.risersOn)
        m_out.AddRiserBack(plan(outer), plan(inner), level(step), level(step + 1));
}

void TurnSoffit::lining(Hand hand, const SideLine &line, const Outline &top, int footStep, double shift,
                        double thickness) const
{
    const Side &side = m_stairs.sides[hand];
    if (!side.stringerOn)
        return;
    Outline outline;
    // y is a step number here, not a height, and must be whole because it is cut to an int: {5,
    // 0}, {5, 1} becomes a plumb edge one rise high.
    for (const Point2D &point : top)
        outline.push_back({point.x, level(int(point.y))});
    const double bottom = foot(hand, footStep), from = side.inset() + shift;
    m_out.AddPrism(line, from, from + thickness, joined(outline, {{top.back().x, bottom}, {top.front().x, bottom}}),
                   Part::Underside);
}

void BuildUnderside(const qdStairs &s, Emitter &out)
{
    const bool stepped = s.options.undersideMode == SteppedUnderside;
    if (!stepped && s.options.undersideMode != SlopedUnderside)
        return;
    if (s.straight())
        return addStraightSoffit(s, stepped, out);
    // Each turn brings the flight that leads into it, so the last flight, which leads into none,
    // is added after the loop.
    for (const Turn &turn : s.turns) {
        addFlightSoffit(s, s.entering(turn), stepped, out);
        if (s.type == UShaped)
            addHalfTurnSoffit(s, out);
        else
            addQuarterTurnSoffit(s, turn, out);
    }
    addFlightSoffit(s, s.flights.back(), stepped, out);
}
} // namespace stairs
