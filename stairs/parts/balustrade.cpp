// The open frame that stands on the stringers, and the panels in its bays. Both come from one list of plates.

#include "stairs/parts/parts.h"

#include <cmath>

namespace stairs
{
namespace
{
// The 50 left above a bay is the top rail, as high as a post is wide.
constexpr double FrameThickness = 30, Post = 50, BayHeight = WallHeight - Post;
constexpr double MidRailBottom = 225, MidRailTop = 275;
constexpr double PanelThickness = 10, PanelGap = 80;
constexpr int StepsPerBay = 3;

// Both outlines keep the same order of corners, which bayOf and the corrections by index rely on.
struct Bay {
    Outline opening; // lower start, lower end, upper end, upper start
    Outline panel;
};

// The outline is the solid board, from which the openings of the bays are cut. Mid rails are
// separate pieces that run on across the posts.
struct Plate {
    SideLine line;
    Hand hand;
    Outline outline;
    std::vector<Bay> bays;
    std::vector<Outline> midRails; // as the lines that they run above
};

// Moves the corners only up or down, so a panel is as wide as its opening and reaches the posts.
// With gaps of 80, an opening 800 high gets a panel of 640.
Bay bayOf(const Outline &opening, double gapBelow, double gapAbove)
{
    Bay bay{opening, opening};
    for (int i = 0; i < 4; ++i)
        bay.panel[i].y += i < 2 ? gapBelow : -gapAbove;
    return bay;
}

/// Bays between `from` and `to`, with a post at every third of so many goings after `origin`.
void addFlightBays(Plate &plate, const Flight &f, double from, double to, double origin, int goings, double shift = 0)
{
    // Runs once even without goings. With 7 goings of 250 from origin 0, the posts are centred on
    // 750 and 1500, so the bays are `from` to 725, 775 to 1475, and 1525 to `to`.
    for (int step = 0; step == 0 || step < goings; step += StepsPerBay) {
        const int next = step + StepsPerBay;
        Outline edge = f.topEdge(step == 0 ? from : origin + step * f.going + Post / 2,
                                 next >= goings ? to : origin + next * f.going - Post / 2);
        // Shifted only now, because topEdge needs the flight's own u to find the height.
        for (Point2D &point : edge)
            point.x += shift;
        // Dividing by the cosine makes the gap measure PanelGap square to the slope.
        plate.bays.push_back(bayOf(band(edge, 0, BayHeight), PanelGap / f.cosine, PanelGap / f.cosine));
    }
}

// One plate for the whole side, on the first flight's line. With a landing, points 1 and 2 of the
// edge bound its level piece; without one, `lower` and `upper` are the same flight.
Plate straightPlate(const qdStairs &s, Hand hand)
{
    const Flight &lower = s.flights.front(), &upper = s.flights.back();
    const Outline edge = s.straightTop(upper.run());
    Plate plate{lower.lines[hand], hand, band(edge, 0, WallHeight), {}, {edge}};
    addFlightBays(plate, lower, Post - lower.lead, lower.run() - (lower.last ? Post : 0), 0, lower.risers - 1);
    if (!lower.last) {
        const double level = edge[1].y;
        plate.bays.push_back(
            bayOf(rectangle(edge[1].x + Post, edge[2].x - Post, level, level + BayHeight), PanelGap, PanelGap));
        // Starts one going before the upper flight's first riser, so there are as many goings as
        // risers. The shift brings its u onto the lower flight's line.
        addFlightBays(plate, upper, -upper.going, upper.run() - Post, -upper.going, upper.risers,
                      lower.run() + s.landingLength);
    }
    return plate;
}

Plate flightPlate(const qdStairs &s, const Flight &f, Hand hand)
{
    const int goings = s.type == LShaped ? f.covered : f.risers - 1;
    const double end = goings * f.going;
    double start = -f.lead;
    // A first flight has no turn before it if innerBelow is empty, and an empty optional equals
    // neither hand.
    if (f.innerBelow == hand)
        start = s.type == UShaped ? 0 : -FrameThickness;
    else if (s.type == LShaped && !f.first && goings > 0)
        start -= Post;

    const Outline edge = f.topEdge(start, end);
    Plate plate{f.lines[hand], hand, band(edge, 0, WallHeight), {}, {}};
    if (goings > 0) {
        // The first turn's frame begins with a post, so the flight needs none there.
        const bool openEnd = f.first && hand == Left;
        // Posts of the first flight are counted from its first riser, those of later flights from
        // where their plate starts.
        addFlightBays(plate, f, start + Post, openEnd ? end : end - Post, f.first ? 0 : start, goings);
        plate.midRails = {edge};
    } else if (f.first && (s.type == LShaped || s.type == SShaped)) {
        // With a single riser there is no going to carry a frame, so these kinds get no board
        // here, and no bays or rails either.
        plate.outline.clear();
    }
    return plate;
}

/// The line from a stretch's start to its end level, which the top of the frame and the mid rail follow.
struct Slope {
    // The lower limit on the length keeps a very short or empty stretch from giving a huge slope
    // or a division by zero. A stretch shorter than a post therefore doesn't reach its end level.
    explicit Slope(const Stretch &stretch)
        : start{stretch.start, stretch.level},
          slope((stretch.endLevel - stretch.level) / std::max(Post, stretch.end - stretch.start))
    {
    }
    double at(double u) const { return YOnLineAtX(start, slope, u); }
    Outline edge(double from, double to) const { return {{from, at(from)}, {to, at(to)}}; }
    // The bottom is level, as the tread is, and only the top follows the slope.
    Outline opening(double from, double to, double bottom) const
    {
        return {{from, bottom}, {to, bottom}, {to, at(to) + BayHeight}, {from, at(from) + BayHeight}};
    }

    Point2D start;
    double slope;
};

/// Where the treads beside a stretch begin and end.
std::vector<double> boundaries(const Stretch &stretch)
{
    // One more place than there are treads, so each neighbouring pair bounds one bay.
    std::vector<double> places{stretch.start};
    places.insert(places.end(), stretch.breaks.begin(), stretch.breaks.end());
    places.push_back(stretch.end);
    return places;
}

/// The stretch as if it ended at its last break: beyond that, in the corner, there is no room for a bay.
Stretch withoutCorner(Stretch stretch)
{
    // Needs at least one break. The end level stays, so a Slope made from the result climbs to it
    // over the shorter length and is steeper.
    stretch.end = stretch.breaks.back();
    stretch.breaks.pop_back();
    return stretch;
}

Plate quarterTurnPlate(const Turn &turn, const Stretch &whole, bool entry)
{
    // The board keeps the full stretch, corner included; only bays and rails use the shortened
    // one.
    Plate plate{whole.line, turn.outer, whole.wall(), {}, {}};
    const Stretch stretch = entry && turn.risers == 1 ? withoutCorner(whole) : whole;
    const Slope slope(stretch);
    const std::vector<double> places = boundaries(stretch);
    for (size_t i = 0; i + 1 < places.size(); ++i) {
        // The entry stretch ends in the corner without a post, and the exit stretch begins with
        // one. Elsewhere a post stands just before each break.
        const bool openEnd = entry && i + 2 == places.size();
        const Outline opening = slope.opening(places[i] + (i == 0 ? Post : 0), places[i + 1] - (openEnd ? 0 : Post),
                                              stretch.level + i * stretch.rise);
        plate.bays.push_back(bayOf(opening, PanelGap, PanelGap));
        plate.midRails.push_back(slope.edge(places[i], places[i + 1]));
    }
    // Lowers the panel's upper start corner to the height it would have at the stretch's start
    // instead of one post further on. The opening keeps its slope.
    if (!entry && turn.index == 1 && turn.risers == 1)
        plate.bays[0].panel[3].y = stretch.level + BayHeight - PanelGap;
    return plate;
}

/// `place` counts the three outer stretches; the well's comes after them.
Plate halfTurnPlate(const qdStairs &s, const Stretch &stretch, int place)
{
    const int code = s.zone.turnCode;
    const bool firstCorner = place == 0 && (code == 4 || code == 9), secondCorner = place == 1 && code == 4;
    const bool solidCorner = firstCorner || secondCorner;
    // The top keeps the slope of the full stretch even where bays stop early; at the second corner
    // the rail alone climbs to the end level by the last break.
    const Slope top(stretch), rail(secondCorner ? withoutCorner(stretch) : stretch);
    const std::vector<double> places = boundaries(solidCorner ? withoutCorner(stretch) : stretch);

    Plate plate{stretch.line, place < 3 ? Left : Right, stretch.wall(), {}, {}};
    for (size_t i = 0; i + 1 < places.size(); ++i) {
        // Posts are centred on the breaks here, half on either side. At a solid corner the last
        // bay needs none, as the uncut board follows.
        const double postAfter = i + 2 < places.size() ? Post / 2 : solidCorner ? 0 : Post;
        Outline opening = top.opening(places[i] + (i == 0 ? Post : Post / 2), places[i + 1] - postAfter,
                                      stretch.level + i * stretch.rise);
        // Must precede bayOf, so that the panel takes over the changed corner as well.
        if (firstCorner)
            opening[3].y = stretch.level + BayHeight;
        // The lower edge is level and takes the plain gap. The factor above is one over the
        // cosine: at a slope of 0.75 it is 1.25, so 100 upright gives 80 square to the edge.
        plate.bays.push_back(bayOf(opening, PanelGap, PanelGap * std::hypot(1, top.slope)));
        plate.midRails.push_back(rail.edge(places[i], places[i + 1]));
    }
    return plate;
}

// Lists the plates of both sides whatever is switched on; the two builders pick by the plate's
// hand.
std::vector<Plate> platesOf(const qdStairs &s)
{
    if (s.straight())
        return {straightPlate(s, Left), straightPlate(s, Right)};
    std::vector<Plate> plates;
    for (const Flight &f : s.flights)
        for (Hand hand : BothHands)
            plates.push_back(flightPlate(s, f, hand));
    for (const Turn &turn : s.turns) {
        // The side given here has only a thickness and isn't against a wall, so its boards lie
        // wholly inwards of the line, whatever the real side is like.
        std::vector<Stretch> stretches = s.outerStretches(turn, {.thickness = FrameThickness});
        if (const auto well = s.wellStretch())
            stretches.push_back(*well);
        for (int i = 0; i < int(stretches.size()); ++i)
            plates.push_back(s.type == UShaped ? halfTurnPlate(s, stretches[i], i)
                                               : quarterTurnPlate(turn, stretches[i], i == 0));
    }
    return plates;
}
} // namespace

void BuildFrame(const qdStairs &s, Emitter &out)
{
    // A panel on either side drops the mid rails on both.
    const bool frameOnly = !s.sides[Left].panelOn && !s.sides[Right].panelOn;
    for (const Plate &plate : platesOf(s)) {
        if (!s.sides[plate.hand].frameOn)
            continue;
        std::vector<Outline> holes;
        for (const Bay &bay : plate.bays) {
            // Posts can use up a short bay entirely, which would turn its hole inside out.
            if (bay.opening[1].x <= bay.opening[0].x)
                continue;
            // Cut through the lower edge instead of along it, where rounding would leave a hair of frame.
            Outline &hole = holes.emplace_back(bay.opening);
            hole[0].y -= 1;
            hole[1].y -= 1;
        }
        out.AddPrism(plate.line, 0, FrameThickness, plate.outline, Part::Frame, holes);
        if (frameOnly)
            for (const Outline &edge : plate.midRails)
                out.AddPrism(plate.line, 0, FrameThickness, band(edge, MidRailBottom, MidRailTop), Part::Frame);
    }
}

void BuildPanel(const qdStairs &s, Emitter &out)
{
    // Centres the panel in the frame's depth: 10 to 20 of 30.
    constexpr double from = (FrameThickness - PanelThickness) / 2;
    for (const Plate &plate : platesOf(s))
        if (s.sides[plate.hand].panelOn)
            for (const Bay &bay : plate.bays)
                out.AddPrism(plate.line, from, from + PanelThickness, bay.panel, Part::Panel);
}
} // namespace stairs
