/*
 * Builds a wall one unit wide, deep and high, with at most one rectangular hole. The edges of the
 * opening divide it into up to three columns and three rows of blocks, each solid or hole. All
 * grid points go into the builder first; then each solid block adds its front, its back and those
 * sides that face a hole or, in a closed wall, the outside. Polygons name points by the order in
 * which they went in.
 */
#include "engine/geometry/surfaces.h"

namespace engine
{

enum { Front, Back, Left, Right, Top, Bottom, Opening };

static std::vector<double> cuts(double from, double to)
{
    std::vector<double> result{0, from, to, 1};
    result.erase(std::unique(result.begin(), result.end(), [](double a, double b) { return b - a < 1e-9; }),
                 result.end());
    result.back() = 1;
    return result;
}

/// The wall is cut along the edges of its opening into blocks; what touches no other block is surface. An opening may
/// go on in the next piece of the wall at either end. As large as the wall itself, it is none.
void build(SurfaceBuilder &surface, const WallParameter &p)
{
    const double left = fraction(p.openingLeft), sill = p.opening == 2 ? fraction(p.openingSill) : 0;
    const double right = fraction(p.openingLeft + p.openingWidth), head = fraction(sill + fraction(p.openingHeight));
    // An opening that passes both ends may fill this piece entirely, which then gets no polygons;
    // otherwise a hole of full size counts as none.
    const bool goesOn = p.openingLeft < 0 && p.openingLeft + p.openingWidth > 1;
    const auto isOpening = [&](double x, double z) { return x > left && x < right && z > sill && z < head; };
    const bool open = p.opening > 0 && right - left > 1e-9 && head - sill > 1e-9 &&
                      (goesOn || (right - left) * (head - sill) < 1 - 1e-9);
    const std::vector<double> xs = open ? cuts(left, right) : cuts(0, 1), zs = open ? cuts(sill, head) : cuts(0, 1);
    const int columns = int(xs.size()) - 1, rows = int(zs.size()) - 1;
    const double front = p.innerOffset ? 0 : -0.5;

    enum Block { Outside, Hole, Solid };
    const auto block = [&](int x, int z) {
        if (x < 0 || z < 0 || x >= columns || z >= rows)
            return Outside;
        return open && isOpening((xs[x] + xs[x + 1]) / 2, (zs[z] + zs[z + 1]) / 2) ? Hole : Solid;
    };
    for (double z : zs)
        for (double x : xs)
            for (double y : {front, front + 1})
                surface.vertex({x - 0.5, y, z});
    // Must match the loops above: depth runs fastest, then x, then z. With three columns, the back
    // point at x 1, z 1 is 2 * (1 * 4 + 1) + 1 = 11.
    const auto at = [&](int x, int z, int back) { return 2 * (z * (columns + 1) + x) + back; };

    struct Neighbour {
        int x, z, face;
        Vec3 normal;
        int corners[4][3]; // x, z and back from the block's first corner, anticlockwise
    };
    static const Neighbour neighbours[] = {
        {-1, 0, Left, {-1, 0, 0}, {{0, 0, 1}, {0, 0, 0}, {0, 1, 0}, {0, 1, 1}}},
        {1, 0, Right, {1, 0, 0}, {{1, 0, 0}, {1, 0, 1}, {1, 1, 1}, {1, 1, 0}}},
        {0, 1, Top, {0, 0, 1}, {{0, 1, 0}, {1, 1, 0}, {1, 1, 1}, {0, 1, 1}}},
        {0, -1, Bottom, {0, 0, -1}, {{0, 0, 1}, {1, 0, 1}, {1, 0, 0}, {0, 0, 0}}},
    };
    for (int z = 0; z < rows; ++z)
        for (int x = 0; x < columns; ++x) {
            if (block(x, z) != Solid)
                continue;
            // A corner's flag speaks of the edge from it to the next corner: beside a solid block
            // the plane goes on there. The back runs the other way round, so its flags come in
            // another order.
            const bool leftSolid = block(x - 1, z) == Solid, rightSolid = block(x + 1, z) == Solid;
            const bool belowSolid = block(x, z - 1) == Solid, aboveSolid = block(x, z + 1) == Solid;
            const Vec3 forward(0, -1, 0), backward(0, 1, 0);
            surface.polygon({{at(x, z, 0), forward, belowSolid},
                             {at(x + 1, z, 0), forward, rightSolid},
                             {at(x + 1, z + 1, 0), forward, aboveSolid},
                             {at(x, z + 1, 0), forward, leftSolid}},
                            Front);
            surface.polygon({{at(x + 1, z, 1), backward, belowSolid},
                             {at(x, z, 1), backward, leftSolid},
                             {at(x, z + 1, 1), backward, aboveSolid},
                             {at(x + 1, z + 1, 1), backward, rightSolid}},
                            Back);
            for (const Neighbour &side : neighbours) {
                const Block other = block(x + side.x, z + side.z);
                if (other == Solid || (other == Outside && !p.closed))
                    continue;
                std::array<SurfaceBuilder::Corner, 4> corners;
                for (int i = 0; i < 4; ++i) {
                    // An edge across the wall's thickness only cuts up the plane when the next block goes on
                    // there.
                    const int *from = side.corners[i], *to = side.corners[(i + 1) % 4];
                    const bool across = from[2] != to[2];
                    // Ends look up or down for the block that goes on, top and bottom look left or
                    // right, depending on where the edge lies. That block must be solid and face
                    // the same kind of neighbour, or the plane ends here.
                    const int alongX = side.x ? 0 : from[0] ? 1 : -1, alongZ = side.x ? (from[1] ? 1 : -1) : 0;
                    const bool isPlane = block(x + alongX, z + alongZ) == Solid &&
                                         block(x + alongX + side.x, z + alongZ + side.z) == other;
                    corners[i] = {at(x + from[0], z + from[1], from[2]), side.normal, across && isPlane};
                }
                surface.polygon(corners, other == Hole ? Opening : side.face);
            }
        }
}

} // namespace engine
