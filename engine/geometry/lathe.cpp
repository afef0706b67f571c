/*
 * Builds surfaces of revolution in two steps: row() turns one profile point into vertices and
 * gives back an index, and band(), disc() and closeEnds() then join rows by that index, so rows
 * must come first. A whole turn stores as many vertices in a row as there are divisions and wraps
 * round, a partial turn stores one more, and a point on the axis stores a single vertex. at()
 * hides these three cases from the code that makes faces.
 */
#include "engine/geometry/lathe.h"

#include <cmath>

namespace engine
{

static double wrapped(double degrees) { return std::isfinite(degrees) ? std::fmod(degrees, 360) : 0; }

// The sweep relies on start being set before it, which the order of the members ensures. From 350
// to 10 the difference is -340, and adding 360 leaves a sweep of 20. Angles that are not finite
// count as 0.
Turn::Turn(double from, double to) : start(wrapped(from)), sweep(wrapped(wrapped(to) - start))
{
    if (sweep < 0)
        sweep += 360;
    // Rounding can leave a full turn just above 0 or just below 360; both must count as whole, or
    // a sliver would remain.
    whole = sweep < 1e-6 || sweep > 360 - 1e-6;
    if (whole)
        sweep = 360;
}

double Turn::at(double fraction) const { return glm::radians(start + fraction * sweep); }

Lathe::Lathe(SurfaceBuilder &surface, const Turn &turn, int divisions)
    : m_surface(surface), m_turn(turn), m_divisions(divisions)
{
}

int Lathe::row(double distance, double height)
{
    // An exact 0 is stored for such a row, because the other methods recognise the axis by
    // comparing with 0.
    const bool onAxis = distance < 1e-9;
    Row row{0, onAxis ? 0 : distance};
    if (onAxis)
        row.first = m_surface.vertex({0, 0, height});
    else
        for (int i = 0; i < m_divisions + !m_turn.whole; ++i) {
            const double angle = m_turn.at(double(i) / m_divisions);
            const int vertex = m_surface.vertex({distance * std::cos(angle), distance * std::sin(angle), height});
            if (i == 0)
                row.first = vertex;
        }
    m_rows.push_back(row);
    return int(m_rows.size()) - 1;
}

int Lathe::at(int row, int division) const
{
    const Row &r = m_rows[row];
    return r.distance == 0 ? r.first : r.first + (m_turn.whole ? division % m_divisions : division);
}

void Lathe::band(int from, int to, Vec2 normalFrom, Vec2 normalTo, int face, bool smooth)
{
    const bool atPole[2] = {m_rows[from].distance == 0, m_rows[to].distance == 0};
    const bool plane = normalFrom.x == 0 && normalTo.x == 0;
    // The middle of a flat piece lies nearer to the axis than its corners by the cosine of this
    // angle.
    const double half = glm::radians(m_turn.sweep / m_divisions / 2);
    const auto turned = [&](const Vec2 &normal, double division, bool flat) {
        // The plane of one piece is a little steeper than the curved surface that it stands for.
        const double angle = m_turn.at(division / m_divisions);
        return Vec3(normal.x * std::cos(angle), normal.x * std::sin(angle),
                    flat ? normal.y * std::cos(half) : normal.y);
    };
    for (int i = 0; i < m_divisions; ++i) {
        const auto corner = [&](bool second, int division, bool inner) {
            const Vec2 &normal = second ? normalTo : normalFrom;
            // A pole has one vertex for all divisions and so no direction of its own; it takes
            // that of the middle of the piece.
            const bool flat = !smooth || atPole[second];
            return SurfaceBuilder::Corner{at(second ? to : from, division),
                                          turned(normal, flat ? i + 0.5 : division, !smooth), inner};
        };
        const auto inner = [&](int division) {
            return plane && (m_turn.whole || (division > 0 && division < m_divisions));
        };
        m_surface.polygon({corner(false, i, false), corner(false, i + 1, inner(i + 1)), corner(true, i + 1, false),
                           corner(true, i, inner(i))},
                          face);
    }
}

void Lathe::disc(int row, int centre, bool up, int face)
{
    if (m_rows[row].distance == 0)
        return;
    std::vector<int> corners;
    for (int i = 0; i < m_divisions + !m_turn.whole; ++i)
        corners.push_back(at(row, i));
    if (!m_turn.whole)
        corners.push_back(centre);
    if (!up)
        std::reverse(corners.begin(), corners.end());
    m_surface.flat(corners, face);
}

void Lathe::closeEnds(const std::vector<int> &rows, int face, std::optional<int> centre)
{
    if (m_turn.whole)
        return;
    // The far end is reversed so that the two end faces look in opposite directions.
    for (int division : {0, m_divisions}) {
        std::vector<int> corners;
        if (centre)
            corners.push_back(*centre);
        for (int row : rows)
            corners.push_back(at(row, division));
        if (division > 0)
            std::reverse(corners.begin(), corners.end());
        m_surface.flat(corners, face);
    }
}

} // namespace engine
