#pragma once
// What the pieces of the underside share. It is a shell just clear of treads and risers: faces below and
// behind them, and thin linings on the stringers, which hang from the faces.

#include "stairs/core/emitter.h"

namespace stairs
{
constexpr double BelowTread = TreadThickness + 1, BehindRiser = RiserThickness + 1, LiningThickness = 1;

/// The pieces under a turn.
class TurnSoffit
{
public:
    TurnSoffit(const qdStairs &s, const Turn &turn, Emitter &out) : m_stairs(s), m_turn(turn), m_out(out) {}

    /// The height of the faces under a step of the turn.
    double level(int step) const { return m_turn.tread(step) - BelowTread; }
    /// The lower edge of a lining beside a step: the floor, where the side has a wall below.
    double foot(Hand hand, int step) const;

    /// These two take points of the turn's square, or of the plan for U stairs.
    void face(int step, const Outline &outline) const;
    /// Behind the riser that leads up from the step.
    void riserBack(int step, Point2D outer, Point2D inner) const;
    /// The lining below a line of (u, number of the step), `shift` further inwards than the side's boards.
    void lining(Hand hand, const SideLine &line, const Outline &top, int footStep = 0, double shift = 0,
                double thickness = LiningThickness) const;

private:
    Point2D plan(Point2D point) const { return m_stairs.type == UShaped ? point : m_turn.plan(point); }

    const qdStairs &m_stairs;
    const Turn &m_turn;
    Emitter &m_out;
};

void addQuarterTurnSoffit(const qdStairs &s, const Turn &turn, Emitter &out);
void addHalfTurnSoffit(const qdStairs &s, Emitter &out);
} // namespace stairs
