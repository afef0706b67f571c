#pragma once
// The bodies of which the library's things are made. Unless it says otherwise, each stands on its origin.
// Texture coordinates, where a body has its own, are millimetres.

#include "engine/shapes.h"
#include "library/table.h"

namespace workshop::solids
{
/// A level cut through a body: a rectangle with round corners.
struct Cut {
    double width, depth, radius, z, y = 0, x = 0;
};
PolygonMesh loft(const std::vector<Cut> &cuts, int cornerSteps = 4, bool capped = true);
/// A cut whose height changes from front to rear; `soft` rounds the surface where it passes.
struct HullCut {
    double width, front, rear, radius, soft, zFront, zMiddle, zRear;
};
/// The closed skin over such cuts, as cars have it. Their ends bulge by a share of their width.
PolygonMesh hull(const std::vector<HullCut> &cuts, double bulgeOfWidth);
/// All edges rounded by the radius; top and bottom bulge by `puff`.
PolygonMesh box(const Vec3 &size, double radius, double puff = 0);
/// An upright pillow with pinched seams, around its origin.
PolygonMesh pillow(const Vec3 &size);
/// The profile (radius, height) turned about Z.
PolygonMesh lathe(const std::vector<Vec3> &profile, int sides, bool capped = true);
/// Around its origin.
PolygonMesh ball(const Vec3 &size, int sides);
/// The diameters are spread evenly over the points of the path.
PolygonMesh tube(const std::vector<Vec3> &path, const std::vector<double> &diameters, int sides);
/// An outline in the XY plane, as thick to both sides, with rounded edges.
PolygonMesh plate(std::vector<Vec3> outline, double thickness, double radius);
/// One polygon, whose texture runs along its first edge.
PolygonMesh face(const std::vector<Vec3> &corners);
/// Hanging cloth, tied towards +X by the share `gather` of its width.
PolygonMesh drape(const Vec3 &size, int folds, double gather);
/// Leaves that fill an ellipsoid around the origin.
PolygonMesh foliage(const Vec3 &size, int count, double leaf, Dice &dice);
/// The same number of places, evenly spread over an ellipsoid around the origin, from its top down to the share `low`
/// of its half height. Leaves lie on each other like shingles; flowers face outwards, their petals raised by `cup`
/// degrees.
PolygonMesh leaves(const Vec3 &size, int count, double leaf, double low, Dice &dice);
PolygonMesh flowers(const Vec3 &size, int count, double flower, int petals, double cup, double low);
/// A tuft of needles, long and wide as given, at each place: those in its middle stand upright on the ellipsoid, the
/// outermost lean by `open` degrees.
PolygonMesh needles(const Vec3 &size, int count, const Vec2 &needle, int each, double open, double low);
/// One large leaf that rises from the origin towards -Y at an angle and bends down by `droop` degrees.
PolygonMesh frond(double length, double width, double rise, double droop);

/// A smooth curve through the points.
std::vector<Vec3> curved(const std::vector<Vec3> &points, int steps, bool closed = false);
/// The line with its corners rounded.
std::vector<Vec3> bent(const std::vector<Vec3> &points, double radius, bool closed = false);

/// Parts the mesh along its sharp edges, which then stay sharp under smooth shading.
/// False, and no change, when nothing of it is round.
bool crease(PolygonMesh &mesh);
/// Coordinates as if the texture were folded round a box; with `grain` it runs along the longer side of each face.
void wrap(PolygonMesh &mesh, bool grain);
} // namespace workshop::solids
