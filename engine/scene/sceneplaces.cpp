// Where parts are: placements, boxes around them, points from one part's coordinates into another's.

#include "engine/core/state.h"
#include "engine/scene.h"
#include "engine/scene/tree.h"

using namespace engine;

int Qmi_GetPartsOffset(int part, Placement &placement)
{
    const PartData *value = scene().parts.get(part);
    if (!value)
        return -1;
    placement = value->placement;
    return 0;
}

int Qmi_SetPartsOffset(int part, const Placement &placement)
{
    if (!isFinite(placement))
        return -1;
    auto &runs = state().motion.runs;
    if (const auto run = runs.find(part); run != runs.end() && !run->second.running)
        run->second.neglected = true;
    return editPart(part, [&](PartData &value) { value.placement = placement; });
}

int Qmi_GetPartsBoundary(int part, BoxFrame frame, Box3 &box)
{
    const PartData *value = scene().parts.get(part);
    if (!value)
        return -1;
    const glm::dmat4 matrix =
        frame == BoxFrame::Parent && part != 0 ? placementMatrix(value->placement) : glm::dmat4(1.0);
    const Vec3 origin(matrix[3]);
    box = state().history.cache().box(part, matrix).value_or(Box3{origin, origin});
    return 0;
}

int Qmi_GetPartsDefBoundary(int part, Box3 &box) { return Qmi_GetPartsBoundary(part, BoxFrame::Own, box); }

int Qmi_GetCurrentBoundary(Box3 &box)
{
    return Qmi_GetPartsBoundary(state().selection.currentPart, BoxFrame::Own, box);
}

int Qmi_TransferPoints(std::span<Vec3> points, int from, int to)
{
    return Qmi_TransferPointsAndNormals(points, {}, from, to);
}

int Qmi_TransferPointsAndNormals(std::span<Vec3> points, std::span<Vec3> directions, int from, int to)
{
    if (!scene().parts.get(from) || !scene().parts.get(to))
        return -1;
    if (from == to) {
        for (Vec3 &direction : directions)
            if (const double length = glm::length(direction); length > 0)
                direction /= length;
        return 0;
    }
    const glm::dmat4 target = worldMatrix(scene(), to);
    if (glm::determinant(target) == 0) // a part flattened to nothing has no coordinates to go into
        return -1;
    const glm::dmat4 matrix = glm::inverse(target) * worldMatrix(scene(), from);
    for (Vec3 &point : points)
        point = transformed(matrix, point);
    for (Vec3 &direction : directions) {
        direction = glm::dmat3(matrix) * direction;
        if (const double length = glm::length(direction); length > 0)
            direction /= length;
    }
    return 0;
}

void Qmi_GetRotatedVector(const Vec3 &rotation, Vec3 &vector, bool inverse)
{
    const glm::dmat3 turn = rotationMatrix(rotation);
    vector = inverse ? glm::transpose(turn) * vector : turn * vector;
}
