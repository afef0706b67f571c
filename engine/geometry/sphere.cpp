/*
 * Builds a ball of diameter 1 between two latitudes. Rows of points go to a Lathe from the lowest
 * latitude up, joined by bands; a closed shape then gets cones or discs from its rims to the
 * centre, and its ends are closed last, from the collected rows.
 */
#include "engine/geometry/lathe.h"

#include <cmath>

namespace engine
{

enum { Ball, Cut };

void build(SurfaceBuilder &surface, const SphereParameter &p)
{
    const auto latitude = [](double degrees) { return std::isfinite(degrees) ? std::clamp(degrees, -90.0, 90.0) : 0; };
    double high = std::max(latitude(p.verticalStart), latitude(p.verticalEnd));
    double low = std::min(latitude(p.verticalStart), latitude(p.verticalEnd));
    // Equal limits, also two that are not finite and so both became 0, mean the whole ball.
    if (high - low < 1e-6) {
        high = 90;
        low = -90;
    }
    const Turn turn(p.horizontalStart, p.horizontalEnd);
    Lathe lathe(surface, turn, std::clamp(p.horizontalDivisions, 2, 80));

    std::vector<int> rows; // from the lowest up
    const int pieces = std::clamp(p.verticalDivisions, 2, 50);
    Vec2 former;
    for (int i = 0; i <= pieces; ++i) {
        const double angle = glm::radians(low + (high - low) * i / pieces);
        const Vec2 normal{std::cos(angle), std::sin(angle)};
        // The computed cosine of 90 degrees is not exactly 0, so a pole's radius is set.
        const bool atPole = i == 0 ? low == -90 : i == pieces && high == 90;
        rows.push_back(lathe.row(atPole ? 0 : normal.x / 2, normal.y / 2));
        if (i > 0)
            lathe.band(rows[i - 1], rows[i], former, normal, Ball);
        former = normal;
    }
    if (!p.closed)
        return;

    const int centreRow = lathe.row(0, 0), centre = lathe.at(centreRow, 0);
    const auto closeTowardsCentre = [&](int row, double degrees, bool up) {
        const double angle = glm::radians(degrees);
        if (std::abs(degrees) < 1e-6)
            return lathe.disc(row, centre, up, Cut);
        const Vec2 normal = up ? Vec2{-std::sin(angle), std::cos(angle)} : Vec2{std::sin(angle), -std::cos(angle)};
        // At 30 degrees the upper normal is (-0.5, 0.87), square to the radius. The rows swap so
        // that the profile runs from the centre up the ball and back.
        lathe.band(up ? row : centreRow, up ? centreRow : row, normal, normal, Cut);
    };
    if (high < 90)
        closeTowardsCentre(rows.back(), high, true);
    if (low > -90)
        closeTowardsCentre(rows.front(), low, false);
    lathe.closeEnds(rows, Cut, centre);
}

} // namespace engine
