#pragma once
// Sections made ready for building: which pieces of the polyline are walls, and where outside is.

#include "engine/shapes.h"

namespace engine
{

struct Outline {
    /// A piece of the polyline; outside lies to its right, and so do the normals at its ends.
    struct Wall {
        int from, to;
        Vec2 normalFrom, normalTo;
    };
    std::vector<Vec2> points; // in the frame that the size stretches: -½ to ½
    std::vector<bool> smooth; // for each point
    std::vector<Wall> walls;
    std::vector<int> area;  // the outline anticlockwise, joined; empty when it encloses nothing
    std::vector<bool> slit; // for each point of `area`: the piece to the next one only leads to a hole
};

/// `joined`: a wall leads from the last point back to the first.
Outline outlineOf(const Section &section, bool joined);

} // namespace engine
