/*
 * Carries an elliptical section round the Z axis: each step along the section becomes a row, and
 * bands join neighbouring rows. A closed shape also gets a chord across a partial section and
 * faces at the ends of a partial turn.
 */
#include "engine/geometry/lathe.h"

#include <cmath>

namespace engine
{

enum { Outside, Cut };

void build(SurfaceBuilder &surface, const RingParameter &p)
{
    const double ratio = fraction(p.innerRatio, 0.9999); // the thinnest band still has two sides
    // A ratio of 0.5 gives middle 0.375 and width 0.125, so the ring reaches from 0.25 to 0.5.
    const double middle = (1 + ratio) / 4, width = (1 - ratio) / 4, height = 0.5;
    const Turn section(p.sectionStart, p.sectionEnd), turn(p.rotationStart, p.rotationEnd);
    const int pieces = std::clamp(p.sectionDivisions, 3, 40);
    Lathe lathe(surface, turn, std::clamp(p.rotationDivisions, 3, 80));

    std::vector<int> rows;
    std::vector<Vec2> normals;
    for (int i = 0; i < pieces + !section.whole; ++i) {
        const double angle = section.at(double(i) / pieces), c = std::cos(angle), s = std::sin(angle);
        rows.push_back(lathe.row(middle + width * c, height * s));
        // The normal of an ellipse takes each half axis crosswise.
        normals.push_back({c * height, s * width});
    }
    const int count = int(rows.size());
    for (int i = 0; i < pieces; ++i)
        lathe.band(rows[i], rows[(i + 1) % count], normals[i], normals[(i + 1) % count], Outside);

    if (!p.closed)
        return;
    if (!section.whole) { // the chord
        const double from = section.at(1), to = section.at(0);
        const Vec2 normal{height * (std::sin(to) - std::sin(from)), width * (std::cos(from) - std::cos(to))};
        lathe.band(rows.back(), rows.front(), normal, normal, Cut);
    }
    lathe.closeEnds(rows, Cut);
}

} // namespace engine
