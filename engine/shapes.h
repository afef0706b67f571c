#pragma once
// Models, their shapes with the parameters of each kind, meshes, and plain geometry.

#include "engine/basics.h"
#include <QByteArray>
#include <QString>
#include <map>
#include <memory>
#include <span>
#include <variant>
#include <vector>

namespace engine
{
struct SurfaceMesh;
}

// Models

/// Empty, and in no part yet.
int Qmi_CreateModel();
/// Several parts may share a model. Fails when the part has another one.
int Qmi_AddModel(int part, int model);
/// Takes the model from this part only; it lives on.
int Qmi_DivorceModel(int part);
/// -1 for a part without one.
int Qmi_GetPartsModelIndex(int part);
/// The n-th part that uses the model; -1 beyond the last.
int Qmi_GetModelParentPartsIndex(int model, int n);
/// A name that begins with "インスタンスグループ" marks grouped walls.
QString Qmi_GetModelName(int model);
int Qmi_SetModelName(int model, const QString &name);

// Shapes
enum class ShapeKind { Polyhedron, Sphere, Box, Cylinder, Pole, Ring, Revolve, Pull, Sweep, Wall, Roof, Plugin };
constexpr ShapeKind LastShapeKind = ShapeKind::Plugin; // the numbers are stored: a new kind follows it
/// Appends one of 1000 mm each way in the current colour, and gives its number.
int Qmi_CreateShape(int model, ShapeKind kind);
/// Gives how many are left; the later ones move down by one.
int Qmi_DeleteShape(int model, int shape);
/// Appends it to the target model and gives its new number.
int Qmi_MoveShape(int model, int shape, int target);
/// Shapes are numbered from 0 without gaps.
int Qmi_GetShapeNum(int model);
/// Its `ShapeKind` as a number.
int Qmi_GetShapeType(int model, int shape);
/// Styles find shapes by their exact names: "壁", "床", "天井" …
QString Qmi_GetShapeName(int model, int shape);
int Qmi_SetShapeName(int model, int shape, const QString &name);
/// In its part. The scale is a factor for a polyhedron, and the size in millimetres for every other kind.
int Qmi_GetShapeOffset(int model, int shape, Placement &placement);
/// Another size leaves the path of a sweep body where it was put.
int Qmi_SetShapeOffset(int model, int shape, const Placement &placement);
/// After its placement (`Parent`) or before it (`Own`).
int Qmi_GetShapeBoundary(int model, int shape, BoxFrame frame, Box3 &box);
/// The top byte holds display groups (`DrawGroups`); 0x10 makes it a translucent overlay.
int Qmi_GetShapeOption(int model, int shape, quint32 &option);
int Qmi_SetShapeOption(int model, int shape, quint32 option);
/// As with parts: all 0 locked, all 7 free.
int Qmi_GetShapeHandleControlSW(int model, int shape, int &move, int &rotate, int &scale);
int Qmi_SetShapeHandleControlSW(int model, int shape, int move, int rotate, int scale);
/// Gives it frame and handles; shape -1 selects nothing.
int Qmi_SelectShape(int model, int shape);
/// Ends its editing: it is no longer selected.
int Qmi_FixShape(int model, int shape);
/// Shapes have a buffer of their own. A wall is copied in all its pieces.
int Qmi_CopyShapeToBuffer(int model, int shape);
/// Appends a copy and gives the number of its first shape; -1 when there is none. The buffer stays filled.
int Qmi_PasteShapeFromBuffer(int model);
/// Whether there is a shape to paste.
bool Qmi_CheckShapeBuffer();
/// Blocks that the floor plan has put on the shape. Gives the length; negative for an absent one.
int Qmi_GetShapeExtendBlockData(int model, int shape, int id, QByteArray &data);
/// Empty data takes the block away.
int Qmi_SetShapeExtendBlockData(int model, int shape, int id, const QByteArray &data);
/// What the shape brought along from a VRML file; -1 for none.
int Qmi_GetShapeAnchor(int model, int shape, QString &url, QString &description);
int Qmi_GetShapeInline(int model, int shape, QString &url, int &number);
/// A mark for the ray tracer's scene; neither recorded nor saved.
int Qmi_SetShapeAttribute(int model, int shape, quint32 value);

// Parameters of the shape kinds
struct PolygonParameter {
    bool smooth = false;
    bool hideBackFaces = false;
    bool operator==(const PolygonParameter &) const = default;
};

struct SphereParameter {
    int verticalDivisions = 12, horizontalDivisions = 24; // 2 to 50, 2 to 80
    double verticalStart = 90, verticalEnd = -90;         // latitude: 90 top pole, -90 bottom pole
    double horizontalStart = 0, horizontalEnd = 360;
    bool closed = true;
    bool operator==(const SphereParameter &) const = default;
};

struct CylinderParameter {
    double topRatio = 1;
    int divisions = 24;
    double start = 0, end = 360;
    bool closed = true;
    bool operator==(const CylinderParameter &) const = default;
};

struct PoleParameter {
    double topRatio = 1;
    int corners = 8;
    bool closed = true;
    bool operator==(const PoleParameter &) const = default;
};

struct RingParameter {
    double innerRatio = 0.5;                           // inner diameter as a fraction of the outer, 0 to 1
    int sectionDivisions = 12, rotationDivisions = 24; // 3 to 40, 3 to 80
    double sectionStart = 0, sectionEnd = 360, rotationStart = 0, rotationEnd = 360;
    bool closed = true;
    bool operator==(const RingParameter &) const = default;
};

struct SectionPoint {
    Vec2 point;
    bool smooth = false;
    bool operator==(const SectionPoint &) const = default;
};
using Section = std::vector<SectionPoint>;

struct RevolveParameter {
    int divisions = 24;
    double start = 0, end = 360;
    bool smoothTurn = true;
    bool closed = true;
    Section section;
    bool operator==(const RevolveParameter &) const = default;
};

struct PullParameter {
    bool closed = true;
    Section section;
    bool operator==(const PullParameter &) const = default;
};

struct PathPoint {
    Vec3 point;
    bool smooth = false;
    bool operator==(const PathPoint &) const = default;
};
using SweepPath = std::vector<PathPoint>; // 2 to 32767 points
/// Where the path begins upright, the section's x and y are `right` and the direction across it and `up`. Else y points
/// up as far as it can, and x to the right of who walks along the path.
struct SweepParameter {
    bool closed = true;
    SweepPath path;
    Section section;
    Vec3 right{1, 0, 0}, up{0, 0, 1}; // the part's X and Z, in the coordinates of the path
    /// Bodies of older files have no `up`: their sections were turned the shortest way from the shape's XY plane.
    bool standsUpright() const { return up != Vec3(0); }
    bool operator==(const SweepParameter &) const = default;
};

/// The path alone, in the part's coordinates. Setting fails below two points.
int Qmi_GetSweepPoint(int model, int shape, SweepPath &path);
int Qmi_SetSweepPoint(int model, int shape, const SweepPath &path);
/// Both take a path in the shape's own coordinates. One that runs straight up through the whole height follows the
/// size; any other was put where it is and stays there, so that a size changes the section alone.
bool followsSize(const SweepPath &path);
SweepPath afterResize(SweepPath path, const Vec3 &from, const Vec3 &to);

struct WallParameter {
    int opening = 0;                            // 0 none, 1 door, 2 window
    double openingWidth = 0, openingHeight = 0; // fractions of width and height
    double openingLeft = 0, openingSill = 0;    // from the left end (-X); from the bottom, windows only
    bool closed = true;                         // "断面"
    bool innerOffset = false;                   // "内壁のオフセット"
    bool operator==(const WallParameter &) const = default;
};

struct RoofParameter {
    int type = 0;                    // 0 hip (寄せ棟), 1 gable (切り妻)
    double ridgeX = 0.5, ridgeY = 0; // extent of the ridge as fractions of width and depth, centred
    double thickness = 0;            // gable: fraction of width (direction set) or of depth
    bool direction = false;          // gable: ridge parallel to Y instead of X
    bool operator==(const RoofParameter &) const = default;
};

/// Also what a plug-in makes. Two are equal when they share one mesh.
struct PolyhedronParameter {
    PolygonParameter flags;
    std::shared_ptr<const engine::SurfaceMesh> mesh; // null: empty
    bool operator==(const PolyhedronParameter &) const = default;
};
struct BoxParameter {
    bool operator==(const BoxParameter &) const = default;
};

/// What a shape is made of: the same in the scene, in scene scripts and in the dialogs.
using ShapeParameters =
    std::variant<PolyhedronParameter, SphereParameter, BoxParameter, CylinderParameter, PoleParameter, RingParameter,
                 RevolveParameter, PullParameter, SweepParameter, WallParameter, RoofParameter>;

/// Those of any kind. A sweep's path is in the shape's own coordinates here, so that it goes with any placement.
/// Setting leaves a polyhedron its mesh; else it does what the pairs below do.
int Qmi_GetShapeParameters(int model, int shape, ShapeParameters &parameters);
int Qmi_SetShapeParameters(int model, int shape, const ShapeParameters &parameters);

/// Each pair fails for a shape of another kind. Setting builds the surface anew and keeps placement, colour and
/// textures; a value out of range counts as its bound. `closed` gives faces to the places where a body is cut open.
int Qmi_GetPolygonParameter(int model, int shape, PolygonParameter &parameter);
int Qmi_SetPolygonParameter(int model, int shape, const PolygonParameter &parameter);
int Qmi_GetSphereParameter(int model, int shape, SphereParameter &parameter);
int Qmi_SetSphereParameter(int model, int shape, const SphereParameter &parameter);
int Qmi_GetCylinderParameter(int model, int shape, CylinderParameter &parameter);
int Qmi_SetCylinderParameter(int model, int shape, const CylinderParameter &parameter);
int Qmi_GetPoleParameter(int model, int shape, PoleParameter &parameter);
int Qmi_SetPoleParameter(int model, int shape, const PoleParameter &parameter);
int Qmi_GetRingParameter(int model, int shape, RingParameter &parameter);
int Qmi_SetRingParameter(int model, int shape, const RingParameter &parameter);
int Qmi_GetRevolveParameter(int model, int shape, RevolveParameter &parameter);
int Qmi_SetRevolveParameter(int model, int shape, const RevolveParameter &parameter);
int Qmi_GetPullParameter(int model, int shape, PullParameter &parameter);
int Qmi_SetPullParameter(int model, int shape, const PullParameter &parameter);
int Qmi_GetSweepParameter(int model, int shape, SweepParameter &parameter);
int Qmi_SetSweepParameter(int model, int shape, const SweepParameter &parameter);
int Qmi_GetWallParameter(int model, int shape, WallParameter &parameter);
int Qmi_SetWallParameter(int model, int shape, const WallParameter &parameter);
int Qmi_GetRoofParameter(int model, int shape, RoofParameter &parameter);
int Qmi_SetRoofParameter(int model, int shape, const RoofParameter &parameter);

/// The faces of a kind keep their numbers whatever its parameters are; some may have no polygons.
int Qmi_GetPrimitiveListNum(int model, int shape);
/// As shown to the user: "上面", "側面" …
QString Qmi_GetPrimitiveName(int model, int shape, int face);

// Meshes
struct PolygonFace {
    std::vector<int> corners;   // vertex numbers, outside seen anticlockwise
    std::vector<bool> realEdge; // edge i runs from corner i to the next; false: an inner edge of a cut-up polygon
    int group = 0;              // face of the shape
};
struct PolygonMesh {
    std::vector<Vec3> vertices;
    std::vector<PolygonFace> faces;
    std::vector<Vec2> textureCoordinates; // one for each corner, face after face; empty: computed from the mapping
};

/// One face, or all with -1, of any kind of shape, in the part's coordinates.
int Qmi_GetPrimitivePolygon(int model, int shape, int face, PolygonMesh &mesh);
/// What a slab shows upwards or downwards within an outline in the plan of its part becomes a face of its own, unless
/// it is one. Gives that face; -1 when nothing is there. A slab that had to be cut is a polyhedron from then on.
int Qmi_CutPatch(int model, int shape, bool top, std::span<const Vec3> outline);
/// For a polyhedron, in its own coordinates. Polygons may be concave; those without area are left out.
int Qmi_SetPolygonMesh(int model, int shape, const PolygonMesh &mesh);
/// Appends a finished polyhedron in one change, for builders of hundreds of them. Colour and texture may be -1.
int Qmi_AddPolyhedron(int model, const PolygonMesh &mesh, const QString &name, int color, int texture,
                      const std::map<int, QByteArray> &blocks = {});
/// Does nothing, since light is reckoned for each pixel; gives 0.
int Qmi_DivideParts(int part, double length);
/// Turns every polygon inside out.
int Qmi_ReversPolygonFace(int model, int shape);
/// The closed solid of a plane outline, pushed along a unit vector. Any winding will do; empty without area.
PolygonMesh Qmi_ExtrudeOutline(std::span<const Vec3> outline, const std::vector<std::vector<Vec3>> &holes,
                               const Vec3 &direction, double length);

// Geometry helpers

/// The Catmull-Rom curve from b (t = 0) to c (t = 1), which sweeps and walk paths follow.
Vec3 Qmi_Complete(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d, double t);
/// The point of the second line that is nearest to the first; negative for parallel lines.
int Qmi_LineLineIntersect(const Ray &line, const Ray &second, Vec3 &point);
/// 0 ahead; -1 behind the origin, and given all the same; -1812 none, and the point is the origin.
int Qmi_LinePlaneIntersect(const Ray &line, const Vec3 &planePoint, int normalAxis, Vec3 &point);
/// The same for the plane that two directions span.
int Qmi_LinePlaneIntersectEx(const Ray &line, const Vec3 &planePoint, const Vec3 &axis1, const Vec3 &axis2,
                             Vec3 &point);
