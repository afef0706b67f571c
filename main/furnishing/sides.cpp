#include "main/furnishing/sides.h"

#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/house.h"

namespace Furnishing
{
namespace
{
enum { WallFront, WallBack };
constexpr int Gable = 1;

/// The face that looks down into the room; -1 where there is none.
int undersideOf(const PickHit &hit)
{
    constexpr double Thin = 600; // else it is a pillar
    const ShapeKind kind = ShapeKind(Qmi_GetShapeType(hit.model, hit.shape));
    if (RoofParameter roof; kind == ShapeKind::Roof && Qmi_GetRoofParameter(hit.model, hit.shape, roof) >= 0)
        return roof.type == Gable ? 2 : 1;
    Placement placement;
    Qmi_GetShapeOffset(hit.model, hit.shape, placement);
    const Vec3 size = glm::abs(placement.scale);
    if (std::min(size.x, size.y) < FloorWidth || size.z > Thin)
        return -1;
    return kind == ShapeKind::Box ? 1 : kind == ShapeKind::Pole ? 2 : -1;
}
} // namespace

std::vector<int> facesOfSide(const PickHit &hit, bool inside)
{
    int other = -1;
    if (Qmi_GetShapeType(hit.model, hit.shape) == int(ShapeKind::Wall)) {
        if (hit.face != WallFront && hit.face != WallBack)
            return {hit.face};
        other = hit.face == WallFront ? WallBack : WallFront;
    } else {
        other = undersideOf(hit);
        if (other < 0)
            return {};
        if (hit.normal.z < -0.1)
            return {other};
    }
    std::vector<int> faces{hit.face};
    for (int face = 0; face < Qmi_GetPrimitiveListNum(hit.model, hit.shape) && !inside; ++face)
        if (face != other && face != hit.face)
            faces.push_back(face);
    return faces;
}

int turnUpTheSlope(int part, int shape, int face)
{
    constexpr double Level = 0.05; // of its length a side rises less
    const int model = Qmi_GetPartsModelIndex(part);
    const ShapeKind kind = ShapeKind(Qmi_GetShapeType(model, shape));
    Placement placement;
    if (!(kind == ShapeKind::Box && face == 0) && !(kind == ShapeKind::Pole && face == 1))
        return 0;
    Qmi_GetShapeOffset(model, shape, placement);
    Vec3 across(1, 0, 0), up(0, 1, 0);
    Qmi_GetRotatedVector(placement.rotation, across);
    Qmi_GetRotatedVector(placement.rotation, up);
    if (std::max(std::abs(across.z), std::abs(up.z)) < Level)
        return 0;
    return std::abs(up.z) >= std::abs(across.z) ? (up.z > 0 ? 0 : 180) : (across.z > 0 ? 270 : 90);
}

void separateSides(int part, int shape)
{
    constexpr double Board = 40; // mm
    const int model = Qmi_GetPartsModelIndex(part);
    RoofParameter roof;
    Placement placement;
    if (Qmi_GetShapeType(model, shape) != int(ShapeKind::Roof) || Qmi_GetRoofParameter(model, shape, roof) < 0 ||
        roof.type != Gable || roof.thickness > 0 || Qmi_GetShapeOffset(model, shape, placement) < 0)
        return;
    roof.thickness = Board / std::max(Board, std::abs(roof.direction ? placement.scale.x : placement.scale.y));
    Qmi_SetRoofParameter(model, shape, roof);
}

} // namespace Furnishing
