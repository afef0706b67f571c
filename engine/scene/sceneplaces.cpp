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
    // Tested before anything else, so a refused placement does not mark the run either.
    if (!isFinite(placement))
        return -1;
    auto &runs = state().motion.runs;
    // Only a run that has stopped is marked; one still running is left as it is.
    if (const auto run = runs.find(part); run != runs.end() && !run->second.running)
        run->second.neglected = true;
    return editPart(part, [&](PartData &value) { value.placement = placement; });
}

int Qmi_GetPartsBoundary(int part, BoxFrame frame, Box3 &box)
{
    const PartData *value = scene().parts.get(part);
    if (!value)
        return -1;
    // Part 0 has no parent, so its box stays in its own coordinates whichever frame is asked for.
    const glm::dmat4 matrix =
        frame == BoxFrame::Parent && part != 0 ? placementMatrix(value->placement) : glm::dmat4(1.0);
    const Vec3 origin(matrix[3]);
    // Empty content is no failure: the box shrinks to the part's origin. Placed at (5, 0, 0), both
    // corners are (5, 0, 0) in the parent's frame.
    box = state().history.cache().box(part, matrix).value_or(Box3{origin, origin});
    return 0;
}

int Qmi_GetPartsDefBoundary(int part, Box3 &box) { return Qmi_GetPartsBoundary(part, BoxFrame::Own, box); }

int Qmi_GetCurrentBoundary(Box3 &box)
{
    const int level = state().selection.currentPart;
    box = state().history.cache().box(level, stretchMatrix(scene(), level)).value_or(Box3{Vec3(0), Vec3(0)});
    return 0;
}

namespace
{
/// Of a part, or of one as a level.
struct Coordinates {
    bool level;
    int part;

    // Numbers below -1 name a part seen as a level, and asLevel turns them into the part. -1
    // itself is not a level.
    explicit Coordinates(int number) : level(number < -1), part(level ? asLevel(number) : number) {}
    bool exist() const { return scene().parts.get(part); }
    glm::dmat4 toScene() const { return level ? levelMatrix(scene(), part) : worldMatrix(scene(), part); }
};

std::optional<glm::dmat4> matrixBetween(const Coordinates &from, const Coordinates &to)
{
    // Within one part only the stretch can differ: it is applied on the way to the level and
    // undone on the way back. Skipping the scene matrices avoids their rounding.
    if (from.part == to.part) {
        const glm::dmat4 stretch = from.level == to.level ? glm::dmat4(1.0) : stretchMatrix(scene(), from.part);
        return from.level ? glm::inverse(stretch) : stretch;
    }
    const glm::dmat4 target = to.toScene();
    if (glm::determinant(target) == 0) // a part flattened to nothing has no coordinates to go into
        return {};
    // Read from right to left: up into the scene first, then down into the target.
    return glm::inverse(target) * from.toScene();
}
} // namespace

int Qmi_TransferPoints(std::span<Vec3> points, int from, int to)
{
    return Qmi_TransferPointsAndNormals(points, {}, from, to);
}

int Qmi_TransferPointsAndNormals(std::span<Vec3> points, std::span<Vec3> directions, int from, int to)
{
    const Coordinates source(from), target(to);
    const auto matrix = source.exist() && target.exist() ? matrixBetween(source, target) : std::nullopt;
    // Checked before the loops, so on -1 the points and directions are unchanged.
    if (!matrix)
        return -1;
    for (Vec3 &point : points)
        point = transformed(*matrix, point);
    for (Vec3 &direction : directions) {
        // The 3x3 part leaves out the shift, which must not affect a direction. A scale of 2 turns
        // (1, 0, 0) into (2, 0, 0), and the division makes it a unit vector again; a zero vector
        // stays zero.
        direction = glm::dmat3(*matrix) * direction;
        if (const double length = glm::length(direction); length > 0)
            direction /= length;
    }
    return 0;
}

void Qmi_GetRotatedVector(const Vec3 &rotation, Vec3 &vector, bool inverse)
{
    const glm::dmat3 turn = rotationMatrix(rotation);
    // The transpose of a pure rotation is its inverse, so no general inversion is needed.
    vector = inverse ? glm::transpose(turn) * vector : turn * vector;
}
