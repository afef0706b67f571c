// The underside of the turns, which is always stepped. Points of the linings are (u, number of the step).

#include "stairs/parts/soffit.h"

namespace stairs
{
namespace
{
// Covers the underside of a turn with level faces, one for each step, upright pieces that join
// their levels, and linings that hang from the faces down to a common foot. Outlines are the
// winder lines pushed on by these distances, so that the shell clears the risers. Quarter turns
// are written in the turn's own square and emitted as they are worked out. The half turn is first
// looked up as a whole in plan coordinates, then its open ends are fitted to the two flights and
// it is emitted from the lowest step to the highest.
constexpr double At = RiserThickness, Behind = BehindRiser, Twice = 2 * BehindRiser;

/// The pieces of a quarter turn, for each number of winders.
class QuarterTurnSoffit
{
public:
    // Holds references, so the stairs, the turn and the emitter must outlive it. m_soffit is built
    // from the members s and turn, which therefore have to be declared before it.
    QuarterTurnSoffit(const qdStairs &stairs, const Turn &theTurn, Emitter &out)
        : s(stairs), turn(theTurn), m_soffit(s, turn, out), m_out(out), m_second(turn.index == 1),
          m_leftTurn(turn.outer == Right), m_exit(s.width + Behind)
    {
    }

    void landing() const
    {
        const auto [xi, xo, yi, yo, ai, ao, bi, bo] = s.edges(turn);
        const bool secondOfKO = s.type == KOShaped && m_second;
        const double entry = m_second ? Behind : At;
        // How far the inner edge beside the leaving flight moves inwards. The face and the lining
        // along that edge must use the same value, or the lining would no longer hang from the
        // edge of the face.
        const double shift = secondOfKO ? Behind : s.type == KOShaped || m_second ? 0 : At;
        m_soffit.face(0, {{xo, entry}, {xi, entry}, {xi, yi + shift}, {m_exit, yi + shift}, {m_exit, yo}, {xo, yo}});
        entryLinings({{entry, 0}, {yo, 0}}, {{entry, 0}, {yi + shift, 0}});
        outerExitLining({{xo, 0}, {m_exit, 0}}, 0);
        m_soffit.lining(turn.inner, turn.exitInner, {{xi, 0}, {secondOfKO ? m_exit + Behind : m_exit, 0}}, 0, shift);
    }

    void twoWindersAtFirstTurn() const
    {
        const auto [xi, xo, yi, yo, ai, ao, bi, bo] = s.edges(turn);
        const bool l = s.type == LShaped;
        m_soffit.face(0, {{xo, At}, {xi, At}, {xi, yi + Behind}, {xo + Behind, yo}, {xo, yo}});
        // Closes the upright gap between the two faces, along the edge where the lower one ends.
        // For L stairs its inner end stays nearer to the corner than the face does.
        m_soffit.riserBack(0, {xo + Behind, yo}, {xi, yi + (l ? At : Behind)});
        m_soffit.face(1, {{xo + Behind, yo}, {xi, yi + Behind}, {m_exit, yi + Behind}, {m_exit, yo}});

        m_soffit.lining(turn.outer, turn.entryOuter, {{At, 0}, {yo, 0}});
        // TurnSoffit::lining() drops plumb from both ends of its upper edge, but for L stairs this
        // one is longer at the foot (yi + Behind) than at the top (yi). It is built directly, and
        // so has to check stringerOn itself.
        if (const Side &inner = s.sides[turn.inner]; inner.stringerOn) {
            const double top = m_soffit.level(0), foot = m_soffit.foot(turn.inner, 0);
            m_out.AddPrism(turn.entryInner, inner.inset(), inner.inset() + LiningThickness,
                           {{At, top}, {l ? yi : yi + Behind, top}, {yi + Behind, foot}, {At, foot}}, Part::Underside);
        }
        // Two points with the same u and different steps make a plumb edge: level 0 as far as xo +
        // Behind, then straight up to level 1.
        outerExitLining({{xo, 0}, {xo + Behind, 0}, {xo + Behind, 1}, {m_exit, 1}}, 0);
        m_soffit.lining(turn.inner, turn.exitInner, {{xi, 1}, {l ? m_exit : m_exit + Behind, 1}}, 0,
                        s.type == SShaped ? Behind : 0);
    }

    void twoWindersAtSecondTurn() const
    {
        const auto [xi, xo, yi, yo, ai, ao, bi, bo] = s.edges(turn);
        m_soffit.face(0, {{xo, Behind}, {xi, Behind}, {xi, yi + Behind}, {xo, yo + Behind}});
        m_soffit.riserBack(0, {xo, yo + Behind}, {xi, yi + Behind});
        m_soffit.face(1, {{xo, yo}, {xi, yi}, {m_exit, yi}, {m_exit, yo}});

        // The foot of both exit linings: one step higher at a turn to the right, unless a wall
        // below takes them to the floor.
        const int footStep = m_leftTurn ? 0 : 1;
        entryLinings({{Behind, 0}, {yo + Behind, 0}}, {{Behind, 0}, {yi + Behind, 0}});
        outerExitLining({{xo, 1}, {m_exit, 1}}, footStep);
        m_soffit.lining(turn.inner, turn.exitInner, {{xi, 1}, {m_exit, 1}}, footStep);
    }

    void threeWinders() const
    {
        const auto [xi, xo, yi, yo, ai, ao, bi, bo] = s.edges(turn);
        // The last face starts at Behind in either case. In a turn to the left the middle one
        // therefore runs on below it, and the exit linings slant from Twice at level 1 back to
        // Behind at level 2. In a turn to the right the two distances are equal and that edge is
        // plumb.
        const double back = m_leftTurn ? Twice : Behind; // of the middle winder, behind the second winder line
        m_soffit.face(0, {{xo, At}, {xi, At}, {xi, ai + Behind}, {xo, ao + Behind}});
        m_soffit.riserBack(0, {xo, ao + Behind}, {xi, ai + Behind});
        m_soffit.face(1, {{xo, m_second ? ao + Behind : ao},
                          {xi, ai + Behind},
                          {xi, yi},
                          {bi + back, yi},
                          {bo + back, yo},
                          {xo, yo}});
        m_soffit.riserBack(1, {bo + back, yo}, {bi + back, m_leftTurn ? yi + Behind : yi});
        m_soffit.face(2, {{bo + Behind, yo}, {bi + Behind, yi}, {m_exit, yi}, {m_exit, yo}});

        // Where slanted, the upper edge goes back while it climbs, on the outer side from ao +
        // Behind at level 0 to ao at level 1. Elsewhere both points share one u.
        const bool slanted = s.type == SShaped && !m_second;
        entryLinings({{At, 0}, {ao + Behind, 0}, {slanted ? ao : ao + Behind, 1}, {yo, 1}},
                     {{At, 0}, {ai + Behind, 0}, {slanted ? yi : ai + Behind, 1}, {yi, 1}});
        outerExitLining({{xo, 1}, {bo + back, 1}, {bo + Behind, 2}, {m_exit, 2}}, m_leftTurn ? 0 : 1);
        m_soffit.lining(turn.inner, turn.exitInner, {{xi, 1}, {bi + back, 1}, {bi + Behind, 2}, {m_exit, 2}});
    }

private:
    void entryLinings(const Outline &outer, const Outline &inner) const
    {
        m_soffit.lining(turn.outer, turn.entryOuter, outer);
        m_soffit.lining(turn.inner, turn.entryInner, inner);
    }
    /// At the turn to the left it reaches as far into the stringer as out of it.
    void outerExitLining(const Outline &top, int footStep) const
    {
        // With a lining thickness of 1, a turn to the left gives a piece from 1 outside the
        // stringer's inner face to 1 inside it, and a turn to the right one from 0 to 1.
        const double into = m_leftTurn ? LiningThickness : 0;
        m_soffit.lining(turn.outer, turn.exitOuter, top, footStep, -into, LiningThickness + into);
    }

    const qdStairs &s;
    const Turn &turn;
    const TurnSoffit m_soffit;
    Emitter &m_out;
    const bool m_second, m_leftTurn;
    const double m_exit; // behind the first riser of the leaving flight
};

/// The underside of the turn zone of U stairs, in the plan.
struct Shell {
    // In climbing order, and one more than the riser backs: addHalfTurnSoffit() takes both by step
    // number, so each turn code must yield turn.risers + 1 faces.
    std::vector<Outline> faces;      // under each step
    std::vector<Outline> riserBacks; // between them: the outer end, then the inner
    Outline far;                     // the linings: along x,
    Outline first = {}, second = {}; // and along y; empty where they are level
};

/// The shell takes the turn zone to be as deep as a flight is wide.
Shell shellOf(const qdStairs &s)
{
    // x3 mirrors x0 about the well: with W = 90 and an inset of 4 they are 4 and 176. The first
    // flight comes up to S and the second leaves from it, so the shell starts behind S at one end
    // (in) and before it at the other (out).
    const double W = s.width, x0 = s.sides[Left].inset(), x3 = 2 * W - x0;
    const double S = s.zone.landingStartY, F = S + W - x0, in = S + At, out = S - Behind;
    const double depth = s.zone.landingEndY - S - x0, d18 = depth * Tan18, d30 = depth * Tan30;
    const double y30 = S + (W - x0) * Tan30, y36 = S + depth * Tan36;
    const double mid = W + Behind, mid2 = W + Twice; // behind the riser in the middle
    // Where winder lines meet the far side, before and after the middle.
    const double b18 = mid - d18, b30 = mid - d30, bw30 = mid - (W - x0) * Tan30;
    // The b-variants lie one Behind further on. A lower face ends there while the next one starts
    // at the plain value, so the two overlap in the plan and the riser back stands at the end of
    // the lower one.
    const double a18 = mid + d18, a30 = mid + d30, a18b = a18 + Behind, a30b = a30 + Behind;

    const Outline firstHalf{{x0, in}, {mid, in}, {mid, F}, {x0, F}},
        secondHalf{{mid, F}, {mid, out}, {x3, out}, {x3, F}};
    const Outline middleBack{{mid, F}, {mid, S}};
    // The first half as two and as three winders, the second half as three.
    const Shell first45{
        {{{x0, in}, {W, in}, {x0 + Behind, F}, {x0, F}}, {{x0 + Behind, F}, {mid, in}, {mid2, in}, {mid, F}}},
        {{{x0 + Behind, F}, {W, in}}, {{mid2, F}, {mid2, in}}},
        {{x0, 0}, {x0 + Behind, 0}, {x0 + Behind, 1}, {mid, 1}}};
    const Shell first30{{{{x0, in}, {W, in}, {x0, y30 + Behind}},
                         {{x0, y30}, {W, in}, {bw30, F}, {x0, F}},
                         {{bw30, F}, {W + At, in}, {W + At, F}}},
                        {{{x0, y30 + Behind}, {W, in}}, {{bw30, F}, {W + At, in}}, middleBack},
                        {{x0, 1}, {bw30, 1}, {bw30, 2}, {W + At, 2}},
                        {{in, 0}, {y30 + Behind, 0}, {y30, 1}, {F, 1}}};
    const Shell firstLanding{{firstHalf}, {middleBack}, {{x0, 0}, {mid, 0}}};
    // `step` is the number of the first step in this half, and `firstY` the inner end of its first
    // face. After three winders it is called with 3, so its linings use steps 3, 4 and 5; after a
    // landing with 1.
    const auto second30 = [&](double step, double firstY) -> Shell {
        return {{{{mid, F}, {mid, firstY}, {a30b, F}},
                 {{mid, S}, {x3, y30 - Behind}, {x3, F}, {a30, F}},
                 {{mid, out}, {x3, out}, {x3, y30 - Behind}}},
                {{{a30b, F}, {mid, S}}, {{x3, y30 - Behind}, {mid, S}}},
                {{mid, step}, {a30b, step}, {a30, step + 1}, {x3, step + 1}},
                {},
                {{F, step + 1}, {y30 - Behind, step + 1}, {y30 - Behind, step + 2}, {out, step + 2}}};
    };
    const auto secondLanding = [&](double step) -> Shell { return {{secondHalf}, {}, {{mid, step}, {x3, step}}}; };
    // Only appends and renumbers nothing, so the second half must already carry its final step
    // numbers. Two landings give {x0, 0}, {mid, 0}, {mid, 1}, {x3, 1}: level, plumb at the middle,
    // level. The lining along the first flight stays that of `a`, the one along the second comes
    // from `b`.
    const auto halves = [](Shell a, const Shell &b) {
        a.faces.insert(a.faces.end(), b.faces.begin(), b.faces.end());
        a.riserBacks.insert(a.riserBacks.end(), b.riserBacks.begin(), b.riserBacks.end());
        a.far = joined(a.far, b.far);
        a.second = b.second;
        return a;
    };

    // The code has to agree with turn.risers: code 0 gives one face, code 5 five, and code 6 six
    // from two halves of three.
    switch (s.zone.turnCode) {
    case 0:
        return {{{{x0, in}, {W, in}, {W, out}, {x3, out}, {x3, F}, {x0, F}}}, {}, {{x0, 0}, {x3, 0}}};
    case 1:
        return halves(firstLanding, secondLanding(1));
    case 2:
        return {{{{x0, in}, {mid, in}, {b30, F}, {x0, F}},
                 {{b30, F}, {W, in}, {mid, in}, {a30, F}},
                 {{W, out}, {x3, out}, {x3, F}, {a30, F}}},
                {{{b30, F}, {mid, in}}, {{a30, F}, {W + 12, in}}},
                {{x0, 0}, {b30, 0}, {b30, 1}, {a30, 1}, {a30, 2}, {x3, 2}}};
    case 3:
        return {{{{x0, in}, {W, in}, {b30, F}, {x0, F}},
                 {{b30, F}, {mid, in}, {mid, F}},
                 {{mid2, F}, {mid2, in}, {a30b, F}},
                 {{mid2, out}, {x3, out}, {x3, F}, {a30, F}}},
                {{{b30, F}, {mid, in}}, {{mid, F}, {mid, in}}, {{a30b, F}, {mid2, in}}},
                {{x0, 0}, {b30, 0}, {b30, 1}, {mid, 1}, {mid2, 2}, {a30b, 2}, {a30, 3}, {x3, 3}}};
    case 4:
        return halves(first45, {{{{mid2, F}, {mid2, in}, {x3 + Behind, F}}, {{mid2, out}, {x3, out}, {x3, F}}},
                                {{{x3 + Behind, F}, {mid2, in}}},
                                {{mid2, 2}, {x3 + Behind, 2}}});
    case 5:
        return {{{{x0, S + Behind}, {W, S + Behind}, {x0, y36 + Behind}},
                 {{x0, y36 + Behind}, {W, in}, {b18, F}, {x0, F}},
                 {{b18, F}, {mid, in}, {a18b, F}},
                 {{W, in}, {x3, y36 - Behind}, {x3, F}, {a18, F}},
                 {{mid, S}, {x3, S}, {x3, y36 - Behind}}},
                {{{x0, y36 + Behind}, {W, in}},
                 {{b18, F}, {mid, in}},
                 {{a18b, F}, {W + 7.5, in}},
                 {{x3, y36 - Behind}, {mid, S}}},
                {{x0, 1}, {b18, 1}, {b18, 2}, {a18b, 2}, {a18, 3}, {x3, 3}},
                {{S + Behind, 0}, {y36 + Behind, 0}, {y36 + Behind, 1}, {F, 1}},
                {{F, 3}, {y36 - Behind, 3}, {y36 - Behind, 4}, {out, 4}}};
    case 6:
        return halves(first30, second30(3, S));
    case 7:
        return halves(firstLanding, {{{{mid, F}, {mid, in}, {W + 12, in}, {x3 + Behind, F}},
                                      {{W + 12, in}, {W + 12, out}, {x3, out}, {x3, F}}},
                                     {{{x3 + Behind, F}, {W + 12, in}}},
                                     {{mid, 1}, {x3 + Behind, 1}}});
    case 8:
        return halves(firstLanding, second30(1, in));
    case 9:
        return halves(first45, secondLanding(2));
    default:
        return halves(first30, secondLanding(3));
    }
}
} // namespace

void addQuarterTurnSoffit(const qdStairs &s, const Turn &turn, Emitter &out)
{
    const QuarterTurnSoffit soffit(s, turn, out);
    // A single riser has a different shape at each of the two turns; the other cases handle both
    // turns themselves.
    if (turn.risers == 0)
        soffit.landing();
    else if (turn.risers == 2)
        soffit.threeWinders();
    else if (turn.index == 0)
        soffit.twoWindersAtFirstTurn();
    else
        soffit.twoWindersAtSecondTurn();
}

void addHalfTurnSoffit(const qdStairs &s, Emitter &out)
{
    const TurnZone &zone = s.zone;
    const Turn &turn = s.turns[0];
    const TurnSoffit soffit(s, turn, out);
    const Side &well = s.sides[Right];
    const double W = s.width, x0 = s.sides[Left].inset(), S = zone.landingStartY, far = S + W - x0;
    const double lastStep = turn.risers;

    Shell shell = shellOf(s);
    for (int step = 0; step <= turn.risers; ++step) {
        soffit.face(step, shell.faces[step]);
        if (step < turn.risers)
            soffit.riserBack(step, shell.riserBacks[step][0], shell.riserBacks[step][1]);
    }
    // Empty stands for a level lining at the lowest or the highest step. It must be filled in
    // before the ends are moved below.
    if (shell.first.empty())
        shell.first = {{S + At, 0}, {far, 0}};
    if (shell.second.empty())
        shell.second = {{far, lastStep}, {S - Behind, lastStep}};

    // The tread that reaches along the well to the shorter flight.
    if (zone.firstFlightShorter()) {
        // The lining starts further down the first flight, and an extra face at the same level
        // covers the strip between there and the turn.
        shell.first.front().x = zone.firstFlightLength + At;
        soffit.face(0, rectangle(x0, W - well.inset(), shell.first.front().x, S + Behind));
    } else if (zone.firstFlightLonger()) {
        shell.second.back().x = zone.secondFlightLength - Behind;
        soffit.face(turn.risers, rectangle(W + well.inset(), 2 * W - x0, shell.second.back().x, S));
    }

    // So far the points hold y of the plan. The second flight runs the other way and measures from
    // its own start, so they are converted last, after the end was set in plan terms.
    for (Point2D &point : shell.second)
        point.x = zone.onSecondFlight(point.x);
    soffit.lining(Left, s.flights[0].lines[Left], shell.first);
    // Starts at x = 0 and runs along x with its inside towards the flights, so u equals x of the
    // plan and shell.far needs no conversion.
    soffit.lining(Left, {{0, S + W}, {1, 0}, {0, -1}}, shell.far);
    // The foot's step by turn code: 0 for code 0, 1 for codes 1 and 2, and 3 from code 3 on.
    soffit.lining(Left, s.flights[1].lines[Left], shell.second, zone.turnCode >= 3 ? 3 : std::min(zone.turnCode, 1));
    if (well.stringerOn) { // closes the end of the well
        const double low = soffit.level(0), high = soffit.level(turn.risers), side = well.inset();
        // Without a wall below, the piece ends one rise under the lowest face.
        const double foot = well.underWallOn ? 0 : soffit.level(-1);
        out.AddPrism({{W, S}, {1, 0}, {0, 1}}, 0, LiningThickness,
                     {{-side, low}, {0, low}, {0, high}, {side, high}, {side, foot}, {-side, foot}}, Part::Underside);
    }
}
} // namespace stairs
