// The skirting that stands on the treads, against both sides.

#include "stairs/parts/parts.h"

namespace stairs
{
namespace
{
void addBoard(Emitter &out, const SideLine &line, double inset, const Outline &outline)
{
    out.AddPrism(line, inset, inset + TrimThickness, outline, Part::Skirting);
}

/// How far back the skirting of a flight may reach before its first riser.
double backLimit(const qdStairs &s, const Flight &f, Hand hand)
{
    // Places before the riser are negative, so the greater of two limits is the shorter reach. A
    // full mitre at 45 degrees reaches back by the skirting's height.
    const double free = -s.options.skirtingHeight;
    if (f.first)
        return std::max(free, -f.lead - 25);
    if (f.innerBelow != hand)
        return free;
    // The inner min keeps the limit from passing the riser. With a height of 60, a first flight
    // that ends at -20 on this one gives -20, and one that ends at 100 gives 0.
    if (s.type == UShaped)
        return std::max(free, std::min(0.0, s.zone.onSecondFlight(s.zone.firstFlightLength)));
    const bool overSkirting = s.options.skirtingMode == SlopedSkirting || (s.type == SShaped && f.last);
    // With an inset of 10 and a trim thickness of 15 the corner is at -10, or at -25 where the
    // board goes on across the thickness of another.
    const double corner = -s.sides[hand].inset() - (overSkirting ? TrimThickness : 0);
    // L stairs take the corner even where it lies further back than a full mitre; the others stop
    // at whichever comes first.
    return s.type == LShaped ? corner : std::max(free, corner);
}

/// The boards of one side of a flight.
class FlightSkirting
{
public:
    // The order of the members matters: m_limit comes before m_cut, which compares it with
    // m_height. m_cut tells that the limit leaves less room than a full mitre. The stairs and the
    // flight are held by reference and must outlive this object.
    FlightSkirting(const qdStairs &stairs, const Flight &flight, Hand hand)
        : s(stairs), f(flight), m_inner(f.innerBelow == hand), m_height(s.options.skirtingHeight),
          m_limit(backLimit(s, f, hand)), m_cut(m_limit > -m_height)
    {
    }

    /// A strip for each riser and each tread, mitred where they meet.
    std::vector<Outline> stepped() const
    {
        std::vector<Outline> boards;
        // Three risers with two covered treads give riser 0, tread 0, riser 1, tread 1 and riser
        // 2, the last with a level top.
        for (int i = 0; i < f.risers; ++i) {
            boards.push_back(riserStrip(i, i == f.risers - 1));
            if (i < f.covered)
                boards.push_back(treadStrip(i));
        }
        return boards;
    }

    /// A board for each step, with one straight upper edge.
    std::vector<Outline> sloped() const
    {
        const bool beside = s.type == StraightWithLanding; // the landing's board comes to meet these
        std::vector<Outline> boards{riserStrip(0, f.risers == 1 && f.last && !beside)};
        for (int i = 1; i < f.risers; ++i)
            boards.push_back(stepBoard(i, i == f.risers - 1 && (f.last || !beside)));
        // No riser follows a covered last tread, so no step board runs along it and it gets a
        // rectangle of its own.
        if (f.covered == f.risers && s.type != LShaped)
            boards.push_back(rectangle(f.run(), f.end(), tread(f.risers), tread(f.risers) + m_height));
        return boards;
    }

private:
    double tread(int step) const { return f.base + step * f.rise; }

    Outline riserStrip(int i, bool levelTop) const
    {
        // The empty outline still goes into the list of boards and on to addBoard().
        if (i == 0 && m_inner && s.type == UShaped)
            return {};
        const double u = i * f.going, h = m_height;
        // With a height of 60 and riser 1 at 250 between treads at 180 and 360, the foot goes from
        // (250, 180) back to (190, 240) and the top from (250, 360) back to (190, 420).
        // treadStrip() draws the same slanting edges from its side.
        double back = i == 0 ? m_limit : u - h;
        // Here the limit holds for later risers too. With a going of 250, a height of 300 and a
        // limit of -25, riser 1 would reach back to -50 and is held at -25.
        if (m_inner && s.type == SShaped && f.last)
            back = std::max(back, m_limit);
        const bool levelFoot = i == 0 && (f.first || s.type == LShaped || s.type == UShaped);
        return {{back, tread(i) + (levelFoot ? 0 : h)},
                {u, tread(i)},
                {u, tread(i + 1) + (levelTop ? h : 0)},
                {back, tread(i + 1) + h}};
    }

    Outline treadStrip(int i) const
    {
        const double u = i * f.going, next = u + f.going, z = tread(i + 1), h = m_height;
        // The far end leans back to meet the next riser's strip, but stands upright after the last
        // riser.
        const Outline strip{{u, z}, {next, z}, {i == f.risers - 1 ? next : next - h, z + h}};
        if (i > 0 || !m_cut)
            return joined(strip, {{u - h, z + h}});
        // L stairs keep the 45 degree edge as far as the limit and go upright from there: with a
        // limit of -25 and a height of 60, through (-25, z + 25) and (-25, z + 60). The others go
        // straight from the riser to the upper point, as the top of riserStrip() does.
        if (s.type == LShaped)
            return joined(strip, {{m_limit, z + h}, {m_limit, z - m_limit}});
        return joined(strip, {{m_limit, z + h}});
    }

    /// Along the tread before riser i, and up that riser.
    Outline stepBoard(int i, bool levelTop) const
    {
        const double u = i * f.going, before = u - f.going, z = tread(i), h = m_height;
        // With a going of 250, a rise of 180 and a height of 60, board 1 has its upper edge from
        // (-60, z + 60) to (190, z + 240). The next board's edge begins at that same point, so
        // together they form one line.
        const Outline board{{before, z}, {u, z}, {u, z + f.rise + (levelTop ? h : 0)}, {u - h, z + f.rise + h}};
        if (i > 1 || !m_cut)
            return joined(board, {{before - h, z + h}});
        const double foot = m_inner && s.type == UShaped ? z : z - m_limit;
        // A shortened board keeps the sloping edge and is cut upright at the limit. With a height
        // of 60, a slope of 0.72 and a limit of -25 the cut's top is at z + 60 + 35 * 0.72 = z +
        // 85.2. Its foot follows the mitre, except on the inner side of U stairs, where riser 0
        // has no strip.
        return joined(board, {{m_limit, YOnLineAtX({-h, z + h}, f.slope, m_limit)}, {m_limit, foot}});
    }

    const qdStairs &s;
    const Flight &f;
    const bool m_inner;
    const double m_height, m_limit;
    const bool m_cut;
};

/// A rectangle on a side of a quarter turn.
struct Strip {
    // The values index the arrays of lines and insets in addQuarterTurn(), so all three must keep
    // the same order.
    enum Line { EntryOuter, ExitOuter, EntryInner, ExitInner, ExitInnerLine } line; // the last: without inset
    double from, to;
    int step;            // of the turn, on whose tread it stands
    bool climbs = false; // up the next riser
};
using Strips = std::vector<Strip>;
using enum Strip::Line;
constexpr bool Climbs = true;

/// The measures in which the tables of the strips are written.
struct Measures {
    // The tables unpack these fields by position, and the defaults use the fields above them, so a
    // field can't be added or moved here alone. With a width of 900, c is about 17.3 and m about
    // 502.3.
    double w, n, h;                              // width, nosing, height of the skirting
    double inner, outer;                         // how far the boards of the two sides reach into a wall
    double c = 30 * Tan30, m = (w - 30) * Tan30; // where winder lines cross the lines 30 inside the sides
    double v = w - (w - outer) * Tan30;
};

Strips stripsOfL(const Measures &measures, int risers)
{
    const auto [w, n, h, inner, outer, c, m, v] = measures;
    if (risers == 0)
        return {{EntryOuter, -n, w - 30, 0},
                {ExitOuter, 30, w, 0},
                {EntryInner, -n, inner, 0},
                {ExitInner, w - inner, w, 0}};
    if (risers == 1)
        return {{EntryOuter, -n, w - 30, 0},     {EntryInner, -n, inner, 0},          {EntryOuter, w - h, w, 0, Climbs},
                {EntryInner, -h, 10, 0, Climbs}, {EntryOuter, w - 60 - n, w - 30, 1}, {ExitOuter, 30, w, 1},
                {ExitInner, w - inner, w, 1}};
    // Any count but 0 and 1 comes here, to treads 0 to 2. A riser usually takes a level strip up
    // to it, a taller one over the last h before it, and the next level strip from a nosing before
    // it. With w 900, n 30 and h 60, the outer entry side has these from -30 to 502.3, from 442.3
    // to 502.3 and from 472.3 on.
    return {{EntryOuter, -n, m, 0},
            {EntryInner, -n, c, 0},
            {EntryOuter, m - h, m, 0, Climbs},
            {EntryInner, -h, 0, 0, Climbs},
            {EntryOuter, m - n, w - 30, 1},
            {ExitOuter, 30, w - m, 1},
            {EntryInner, c - n, 0, 1},
            {ExitInnerLine, w - 10, w - c, 1, Climbs},
            {ExitOuter, w - w * Tan30 - h, w - w * Tan30, 1, Climbs},
            {ExitOuter, w - m - n, w, 2},
            {ExitInnerLine, w - n, w, 2}};
}

/// The turns to the right of KO and S stairs.
Strips stripsOfRightTurn(const Measures &measures, int risers, const Flight &entering)
{
    const auto [w, n, h, inner, outer, c, m, v] = measures;
    if (risers == 0)
        return {{EntryOuter, -n, w - 30, 0},
                {ExitOuter, 30, w, 0},
                {EntryInner, -n, inner + 10, 0},
                {ExitInner, w - inner, w, 0}};
    const bool first = entering.first;
    const double corner = first ? w - 30 : w - outer;
    // Before a lone first riser the strip may not reach back beyond the nosing: with inner 20, h
    // 80 and n 30 it starts at -30 instead of -60.
    const double post = first && entering.risers == 1 ? std::max(inner - h, -n) : inner - h;
    Strips strips;
    if (risers == 1) {
        strips = {{EntryOuter, -n, corner, 0},
                  {EntryInner, -n, inner, 0},
                  {EntryOuter, w - outer - h, w - outer, 0, Climbs},
                  {EntryInner, post, inner + 10, 0, Climbs},
                  {EntryOuter, corner - n, corner, 1},
                  {ExitOuter, 30, w, 1},
                  {ExitInner, w - inner, w, 1}};
        if (!first)
            strips.push_back({EntryInner, 30 - n, inner, 1});
        return strips;
    }
    const double a = inner * Tan30;
    // Only these inner strips depend on the entering flight; the list after them is shared, and
    // there corner carries the other difference.
    if (first)
        strips = {{EntryInner, -n, c, 0},
                  {EntryInner, post, inner + 10, 0, Climbs},
                  {ExitInner, w - inner - 10, w - c, 1, Climbs}};
    else
        strips = {{EntryInner, -n, a, 0},
                  {EntryInner, a - h, a, 0, Climbs},
                  {ExitInner, w - c, w - inner, 1},
                  {ExitInner, w - std::min(inner + 10, c + h), w - c, 1, Climbs}};
    strips.insert(strips.end(), {{EntryInner, c - n, inner, 1},
                                 {ExitInner, w - a - n, w, 2},
                                 {EntryOuter, -n, m, 0},
                                 {EntryOuter, m - h, m, 0, Climbs},
                                 {EntryOuter, m - n, corner, 1},
                                 {ExitOuter, 30, w - m, 1},
                                 {ExitOuter, v - h, v, 1, Climbs},
                                 {ExitOuter, w - m - n, w, 2}});
    return strips;
}

/// The second turn of S stairs.
Strips stripsOfLeftTurn(const qdStairs &s, const Turn &turn)
{
    // The eight places are bound by position, so this line depends on the order in which s.edges()
    // gives them.
    const auto [xi, xo, yi, yo, ai, ao, bi, bo] = s.edges(turn);
    const double w = s.width, n = s.nosing, h = s.options.skirtingHeight;
    if (turn.risers == 0)
        return {{EntryOuter, -n, yo, 0}, {ExitOuter, xo, w, 0}, {ExitInner, xi, w, 0}, {EntryInner, -n, yi + 10, 0}};
    if (turn.risers == 1)
        return {{EntryOuter, -n, yo, 0},
                {EntryInner, -n, yi + 10, 0},
                {EntryOuter, yo - h, yo, 0, Climbs},
                {EntryInner, yi - h, yi, 0, Climbs},
                {ExitOuter, xo, w, 1},
                {ExitInner, xi - 10, w, 1}};
    // On tread 1 the strips of the entry side begin at the riser itself, while those on tread 2
    // begin a nosing before theirs.
    return {{EntryOuter, -n, ao, 0},
            {EntryInner, -n, ai, 0},
            {EntryOuter, ao - h, ao, 0, Climbs},
            {EntryInner, ai - h, ai, 0, Climbs},
            {EntryOuter, ao, yo, 1},
            {ExitOuter, xo, bo, 1},
            {ExitInner, bi, xi - 10, 1},
            {EntryInner, ai, yi, 1},
            {ExitOuter, bo - h, bo, 1, Climbs},
            {ExitInner, bi, std::max(bi - h, xi - 10), 1, Climbs},
            {ExitOuter, bo - n, w, 2},
            {ExitInner, bi - n, w, 2}};
}

Outline turnStrip(const qdStairs &s, const Turn &turn, double from, double to, int step, bool climbs)
{
    // The foot stays on the strip's own tread even when it climbs. With treads at 1000 and 1180
    // and a height of 60, a level strip spans 1000 to 1060 and a climbing one 1000 to 1240.
    return rectangle(from, to, turn.tread(step), turn.tread(climbs ? step + 1 : step) + s.options.skirtingHeight);
}

void addQuarterTurn(const qdStairs &s, const Turn &turn, Emitter &out)
{
    const Side &inner = s.sides[turn.inner], &outer = s.sides[turn.outer];
    const Measures measures{s.width, s.nosing, s.options.skirtingHeight, inner.overhang(), outer.overhang()};
    // L stairs use one table whichever way they turn. For the others the outer side tells the
    // direction: outer left means a turn to the right.
    const Strips strips = s.type == LShaped    ? stripsOfL(measures, turn.risers)
                          : turn.outer == Left ? stripsOfRightTurn(measures, turn.risers, s.entering(turn))
                                               : stripsOfLeftTurn(s, turn);
    // exitInner stands here twice because ExitInnerLine is the same line, used with an inset of 0.
    const SideLine lines[] = {turn.entryOuter, turn.exitOuter, turn.entryInner, turn.exitInner, turn.exitInner};
    const double insets[] = {outer.inset(), outer.inset(), inner.inset(), inner.inset(), 0};
    for (const Strip &strip : strips)
        addBoard(out, lines[strip.line], insets[strip.line],
                 turnStrip(s, turn, strip.from, strip.to, strip.step, strip.climbs));
}

/// Walks around the outer side: a level strip up to each winder line, and one up its riser.
void addHalfTurn(const qdStairs &s, Emitter &out)
{
    using enum WinderLine::Place;
    const TurnZone &zone = s.zone;
    const int code = zone.turnCode;
    const double inset = s.sides[Left].inset(), n = s.nosing, far = zone.landingEndY - inset;
    const double entry = zone.firstFlightLength - n;
    const double exit = zone.secondFlightLength - (code == 1 || code == 9 || code == 10 ? n : 0);
    const struct {
        const SideLine &line;
        double from, to;
        WinderLine::Place place, corner;
    } walls[] = {
        {s.flights[0].lines[Left], entry, far, FirstSide, FirstCorner},
        {zone.farSide, inset, 2 * s.width - inset, FarSide, SecondCorner},
        {s.flights[1].lines[Left], zone.onSecondFlight(far), zone.onSecondFlight(exit), SecondSide, SecondSide}};

    const Turn &turn = s.turns[0];
    // The count runs on from wall to wall, so the walls, and the winder lines within each, must
    // come in walking order.
    int step = 0;
    for (const auto &wall : walls) {
        const auto add = [&](double from, double to, bool climbs) {
            addBoard(out, wall.line, inset, turnStrip(s, turn, from, to, step, climbs));
        };
        double from = wall.from;
        for (const WinderLine &line : zone.winderLines) {
            // A wall takes the lines that end on it or in the corner at its far end, so a corner
            // line is counted once. The last wall has no corner ahead and repeats its own place.
            if (line.place != wall.place && line.place != wall.corner)
                continue;
            const Point2D end = s.winderEnd(line, inset);
            // The end is a point of the plan, while strips are measured along their wall, so each
            // wall picks its own coordinate.
            const double u = wall.place == FirstSide ? end.y
                             : wall.place == FarSide ? end.x
                                                     : zone.onSecondFlight(end.y);
            add(from, u, false);
            add(u - s.options.skirtingHeight, u, Climbs);
            ++step;
            const bool overNosing = line.place == FirstSide ||
                                    (line.place == FarSide && !((code == 2 || code == 3) && step == turn.risers));
            // A line into the corner uses up the wall, which leaves the closing strip without
            // length. Otherwise, with u at 500 and a nosing of 30, the next strip starts at 470 or
            // at 500.
            from = line.place != wall.place ? wall.to : overNosing ? u - n : u;
        }
        add(from, wall.to, false);
    }
    // The walk above covers the outer side; these codes also get a level strip on the inner side,
    // on tread 0.
    if (code <= 1)
        addBoard(out, s.flights[0].lines[Right], s.sides[Right].inset(),
                 turnStrip(s, turn, entry, zone.landingStartY, 0, false));
}

Outline landingBoard(const qdStairs &s)
{
    const double from = s.flights[0].run(), to = from + s.landingLength;
    const double z = s.flights[1].base, h = s.options.skirtingHeight;
    // Both ends lean back at 45 degrees, the far one to fit the foot of the upper flight's first
    // strip. From 2000 to 3000 with a height of 60, the upper edge goes from 1940 to 2940.
    return {{from, z}, {to, z}, {to - h, z + h}, {from - h, z + h}};
}
} // namespace

void BuildSkirting(const qdStairs &s, Emitter &out)
{
    const int mode = s.options.skirtingMode;
    if (mode == NoSkirting)
        return;
    if (s.type == StraightWithLanding)
        for (Hand hand : BothHands)
            addBoard(out, s.flights[0].lines[hand], s.sides[hand].inset(), landingBoard(s));
    for (const Flight &f : s.flights) {
        // The strips of a quarter turn include those before such a lone riser, so the flight adds
        // none. On U stairs the flight still draws its own.
        const bool onlyATurnsRiser = f.first && f.risers == 1 && !s.straight() && s.type != UShaped;
        // A mode that is neither of these two skips the flights, but still gets the boards of
        // landings and turns.
        if (onlyATurnsRiser || (mode != SteppedSkirting && mode != SlopedSkirting))
            continue;
        for (Hand hand : BothHands) {
            const FlightSkirting skirting(s, f, hand);
            for (const Outline &board : mode == SteppedSkirting ? skirting.stepped() : skirting.sloped())
                addBoard(out, f.lines[hand], s.sides[hand].inset(), board);
        }
    }
    for (const Turn &turn : s.turns) {
        // addHalfTurn() reads s.turns[0] itself, so this relies on U stairs having a single turn.
        if (s.type == UShaped)
            addHalfTurn(s, out);
        else
            addQuarterTurn(s, turn, out);
    }
}
} // namespace stairs
