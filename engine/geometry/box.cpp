/*
 * Builds a box one unit wide and deep that stands on the ground, with a group for each side.
 */
#include "engine/geometry/surfaces.h"

namespace engine
{

void build(SurfaceBuilder &surface, const BoxParameter &)
{
    // The bits of the number choose x, y and z: vertex 5 is (0.5, -0.5, 1).
    for (int i = 0; i < 8; ++i)
        surface.vertex({i & 1 ? 0.5 : -0.5, i & 2 ? 0.5 : -0.5, i & 4 ? 1 : 0});
    surface.flat({4, 5, 7, 6}, 0);
    surface.flat({0, 2, 3, 1}, 1);
    surface.flat({0, 1, 5, 4}, 2);
    surface.flat({3, 2, 6, 7}, 3);
    surface.flat({2, 0, 4, 6}, 4);
    surface.flat({1, 3, 7, 5}, 5);
}

} // namespace engine
