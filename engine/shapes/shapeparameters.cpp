// The parameters of each kind of shape. Setting them makes a new body; its surface is computed when asked for.

#include "engine/shapes.h"

#include "engine/data/shapekinds.h"
#include "engine/placement.h"
#include "engine/shapes/shapeedit.h"

using namespace engine;

namespace
{
// Gives -1 both for a missing shape and for one of another kind, and then leaves the parameter as
// it was.
template <class Parameter> int get(int model, int shape, Parameter &parameter)
{
    const ShapeData *value = shapeOf(model, shape);
    const auto *kept = value ? std::get_if<Parameter>(&value->body->parameters) : nullptr;
    if (!kept)
        return -1;
    parameter = *kept;
    return 0;
}

/// Two points must differ to make an outline.
bool isOutline(const Section &section)
{
    // An empty section gives false without a call of front(), since the test runs for no point.
    return std::any_of(section.begin(), section.end(),
                       [&](const SectionPoint &point) { return !(point.point == section.front().point); });
}

bool isPath(const SweepPath &path) { return path.size() >= 2 && path.size() <= 32767; }

// Holds for the kinds without a version of their own below; those are not templates and win for
// their type.
bool canBuild(const auto &) { return true; }
bool canBuild(const RevolveParameter &p) { return isOutline(p.section); }
bool canBuild(const PullParameter &p) { return isOutline(p.section); }
bool canBuild(const SweepParameter &p) { return isOutline(p.section) && isPath(p.path); }

// Changes the values but not the kind: parameters of another type than the body holds are refused.
// Checks come first, so a refused call leaves the shape untouched.
template <class Parameter> int set(int model, int shape, const Parameter &parameter)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value || !std::holds_alternative<Parameter>(value->body->parameters) || !canBuild(parameter))
        return -1;
    // Kind and size are handed on from the old body, as the new one replaces it whole.
    setBody(model, shape, std::make_shared<ShapeBody>(value->body->kind, parameter, value->body->size));
    return 0;
}

/// From the coordinates in which a sweep keeps its path into those of the part. A size of 0 would lose points.
glm::dmat4 pathMatrix(Placement placement)
{
    // A 0 on one axis would also leave the matrix without an inverse, which relativeSweep and
    // afterResize need. The placement is a copy, so the shape keeps its 0.
    for (int axis = 0; axis < 3; ++axis)
        if (placement.scale[axis] == 0)
            placement.scale[axis] = 1;
    return placementMatrix(placement);
}

SweepPath carried(SweepPath path, const glm::dmat4 &matrix)
{
    for (PathPoint &point : path)
        point.point = transformed(matrix, point.point);
    return path;
}

/// The turn and the mirroring of a placement.
glm::dmat3 axesOf(const Placement &placement)
{
    // The columns are the directions of the shape's axes. Sizes stay out of it, so that a
    // direction keeps its length when it is turned.
    glm::dmat3 axes = rotationMatrix(placement.rotation);
    for (int axis = 0; axis < 3; ++axis)
        if (placement.scale[axis] < 0)
            axes[axis] = -axes[axis];
    return axes;
}

/// Numbers come back as they were set: what a matrix there and back adds lies far below a micrometre.
SweepPath rounded(SweepPath path)
{
    // Eight decimals remain: 250.00000000003 comes back as 250.
    for (PathPoint &point : path)
        point.point = glm::round(point.point * 1e8) / 1e8;
    return path;
}
} // namespace

// The way back from what Qmi_GetSweepParameter does: points go through position, turn and size,
// while right and up, being directions, get the turn and mirroring only.
SweepParameter engine::relativeSweep(SweepParameter sweep, const Placement &placement)
{
    sweep.path = carried(std::move(sweep.path), glm::inverse(pathMatrix(placement)));
    // The axes stand at right angles and have length 1, so the transposed matrix is the inverse.
    const glm::dmat3 toShape = glm::transpose(axesOf(placement));
    sweep.right = toShape * sweep.right;
    sweep.up = toShape * sweep.up;
    return sweep;
}

// True for a path that still equals the start values of the sweep kind, point by point and with
// the same number of points. Such a path is left in the shape's own coordinates and so stretches
// with the size.
bool followsSize(const SweepPath &path)
{
    const SweepPath &upright = std::get<SweepParameter>(rowOf(ShapeKind::Sweep).parameters).path;
    return std::ranges::equal(path, upright, [](const PathPoint &a, const PathPoint &b) {
        return glm::distance(a.point, b.point) < 1e-5; // what a file with short numbers leaves of it
    });
}

// Keeps a drawn path at its place in the part while the size changes. From size 1000 to 2000, a
// point kept at 0.5 lies at 500, and is then kept at 0.25.
SweepPath afterResize(SweepPath path, const Vec3 &from, const Vec3 &to)
{
    if (from == to || followsSize(path))
        return path;
    return carried(std::move(path), glm::inverse(pathMatrix({.scale = to})) * pathMatrix({.scale = from}));
}

// A sweep comes out as its body keeps it, with the path in the shape's coordinates.
// Qmi_GetSweepParameter gives it in those of the part.
int Qmi_GetShapeParameters(int model, int shape, ShapeParameters &parameters)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value)
        return -1;
    parameters = value->body->parameters;
    return 0;
}

int Qmi_SetShapeParameters(int model, int shape, const ShapeParameters &parameters)
{
    // Of a polyhedron only the flags are taken over; a mesh among the given parameters is ignored.
    if (const auto *polyhedron = std::get_if<PolyhedronParameter>(&parameters))
        return Qmi_SetPolygonParameter(model, shape, polyhedron->flags);
    // The type held by the variant picks the version of set(), which then compares it with the
    // type in the body.
    return std::visit([&](const auto &given) { return set(model, shape, given); }, parameters);
}

int Qmi_GetPolygonParameter(int model, int shape, PolygonParameter &parameter)
{
    PolyhedronParameter body;
    if (get(model, shape, body) < 0)
        return -1;
    parameter = body.flags;
    return 0;
}

int Qmi_SetPolygonParameter(int model, int shape, const PolygonParameter &parameter)
{
    // The whole parameter is read first and only its flags are replaced, so the body keeps its
    // mesh.
    PolyhedronParameter body;
    if (get(model, shape, body) < 0)
        return -1;
    body.flags = parameter;
    return set(model, shape, body);
}

int Qmi_GetSphereParameter(int model, int shape, SphereParameter &parameter) { return get(model, shape, parameter); }
int Qmi_SetSphereParameter(int model, int shape, const SphereParameter &parameter)
{
    return set(model, shape, parameter);
}
int Qmi_GetCylinderParameter(int model, int shape, CylinderParameter &parameter)
{
    return get(model, shape, parameter);
}
int Qmi_SetCylinderParameter(int model, int shape, const CylinderParameter &parameter)
{
    return set(model, shape, parameter);
}
int Qmi_GetPoleParameter(int model, int shape, PoleParameter &parameter) { return get(model, shape, parameter); }
int Qmi_SetPoleParameter(int model, int shape, const PoleParameter &parameter) { return set(model, shape, parameter); }
int Qmi_GetRingParameter(int model, int shape, RingParameter &parameter) { return get(model, shape, parameter); }
int Qmi_SetRingParameter(int model, int shape, const RingParameter &parameter) { return set(model, shape, parameter); }
int Qmi_GetWallParameter(int model, int shape, WallParameter &parameter) { return get(model, shape, parameter); }
int Qmi_SetWallParameter(int model, int shape, const WallParameter &parameter) { return set(model, shape, parameter); }
int Qmi_GetRoofParameter(int model, int shape, RoofParameter &parameter) { return get(model, shape, parameter); }
int Qmi_SetRoofParameter(int model, int shape, const RoofParameter &parameter) { return set(model, shape, parameter); }

int Qmi_GetRevolveParameter(int model, int shape, RevolveParameter &parameter) { return get(model, shape, parameter); }
int Qmi_SetRevolveParameter(int model, int shape, const RevolveParameter &parameter)
{
    return set(model, shape, parameter);
}
int Qmi_GetPullParameter(int model, int shape, PullParameter &parameter) { return get(model, shape, parameter); }
int Qmi_SetPullParameter(int model, int shape, const PullParameter &parameter) { return set(model, shape, parameter); }

int Qmi_GetSweepParameter(int model, int shape, SweepParameter &parameter)
{
    if (get(model, shape, parameter) < 0)
        return -1;
    // Needs no check for null: get() has just found the shape.
    const Placement &placement = shapeOf(model, shape)->placement;
    // Rounding comes last, after the matrix, because it is the matrix that brings in the tiny
    // errors.
    parameter.path = rounded(carried(parameter.path, pathMatrix(placement)));
    parameter.right = axesOf(placement) * parameter.right;
    parameter.up = axesOf(placement) * parameter.up;
    return 0;
}

// The path is expected in the part's coordinates. The placement is needed to turn it round, hence
// the look at the shape before set() does its own.
int Qmi_SetSweepParameter(int model, int shape, const SweepParameter &parameter)
{
    const ShapeData *value = shapeOf(model, shape);
    return value ? set(model, shape, relativeSweep(parameter, value->placement)) : -1;
}

// The points lie in the part's coordinates, rounded, as Qmi_GetSweepParameter gives them.
int Qmi_GetSweepPoint(int model, int shape, SweepPath &path)
{
    SweepParameter parameter;
    if (Qmi_GetSweepParameter(model, shape, parameter) < 0)
        return -1;
    path = parameter.path;
    return 0;
}

// The path is taken in the part's coordinates. A path of a single point is refused with -1 by the
// check in set().
int Qmi_SetSweepPoint(int model, int shape, const SweepPath &path)
{
    SweepParameter parameter;
    if (get(model, shape, parameter) < 0)
        return -1;
    parameter.path = path;
    if (parameter.standsUpright()) {
        parameter.right = SweepParameter().right;
        parameter.up = SweepParameter().up;
    }
    return Qmi_SetSweepParameter(model, shape, parameter);
}
