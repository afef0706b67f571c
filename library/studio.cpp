/*
 * Takes pictures of a scene or of a single part. For a part, the points of its whole tree are
 * gathered first, then a camera is fitted to them, and a ground and two lights are set around it.
 * Both kinds of picture end in the same rendering step, which sets the view and the treatment of
 * roofs. The engine's current scene is the state that all steps share, so the ground has to exist
 * before the picture is taken and is deleted after it.
 */
#include "library/studio.h"

#include "engine/engineaside.h"
#include "engine/lights.h"
#include "engine/materials.h"
#include "engine/scene.h"
#include "library/assembly.h"

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
constexpr int Perspective = 3;

// Brings the points of the part and of all its descendants into the frame of part 0, where the
// camera is placed as well.
void collectPoints(int part, std::vector<Vec3> &points)
{
    const int model = Qmi_GetPartsModelIndex(part);
    for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape) {
        PolygonMesh mesh;
        Qmi_GetPrimitivePolygon(model, shape, -1, mesh);
        Qmi_TransferPoints(mesh.vertices, part, 0);
        points.insert(points.end(), mesh.vertices.begin(), mesh.vertices.end());
    }
    for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i)
        collectPoints(Qmi_GetChildPartsIndex(part, i), points);
}

/// Fitted to the surface itself: a box would leave a chair half as large.
View fitted(const std::vector<Vec3> &points, const Vec3 &back, const QSize &size)
{
    // The angle spans the width of the picture; the height follows from its proportions. Fill
    // leaves a tenth as margin.
    constexpr double Angle = 22, Fill = 0.9;
    // `back` points from the part to the camera. It must have length 1 and must not be parallel to
    // Z, or there is no direction to the right.
    const Vec3 right = glm::normalize(glm::cross(Vec3(0, 0, 1), back)), up = glm::cross(back, right);
    const double wide = std::tan(glm::radians(Angle / 2)) * Fill, high = wide * size.height() / size.width();
    double toRight = -HUGE_VAL, toLeft = -HUGE_VAL, above = -HUGE_VAL, below = -HUGE_VAL;
    for (const Vec3 &point : points) {
        const double x = glm::dot(point, right), y = glm::dot(point, up), z = glm::dot(point, back);
        // A point is in the picture when x + z * wide is no greater than the same sum for the eye.
        // So the largest sum of each side fixes one edge of the view.
        toRight = std::max(toRight, z * wide + x);
        toLeft = std::max(toLeft, z * wide - x);
        above = std::max(above, z * high + y);
        below = std::max(below, z * high - y);
    }
    // Half the difference centres the eye, half the sum gives its distance. Flat points from x =
    // -10 to 30 at z = 0 give 30 and 10: the eye stands at x = 10, 20 / wide away. The larger of
    // the two distances lets both width and height fit.
    const Vec3 eye = right * (toRight - toLeft) / 2.0 + up * (above - below) / 2.0 +
                     back * std::max((toRight + toLeft) / (2 * wide), (above + below) / (2 * high));
    return viewFrom(eye, eye - back * glm::distance(eye, points.front()), Angle);
}

void setLight(int light, double strength, double ambient, double elevation, double azimuth)
{
    LightRecord record;
    record.diffuse = {strength, strength, strength};
    record.ambientRatio = ambient;
    record.elevation = elevation;
    record.azimuth = azimuth;
    Qmi_SetLight(light, record, {});
    Qmi_SetLightSwitch(light, true);
}
} // namespace

View viewFrom(const Vec3 &eye, const Vec3 &target, double fieldOfView, const QString &name)
{
    // Eye and target must differ, as a direction of length zero cannot be normalized.
    return {eye, glm::normalize(target - eye), fieldOfView, 0, glm::distance(eye, target), name};
}

QImage photographScene(const View &view, const QSize &size, HiddenLevelsMode roofs)
{
    Qmi_SetView(0, 0, view); // a file that is saved afterwards opens with it
    const EngineAside studio;
    Qmi_SetPartsDispMode(roofs);
    return Qmi_RenderThumbnail(size).convertToFormat(QImage::Format_RGB32);
}

QImage photographPart(int part, bool pale, double elevation, double direction, const QSize &size)
{
    std::vector<Vec3> points;
    collectPoints(part, points);
    // Flat views from above are raised to 10 degrees, so 5 becomes 10; negative angles stay as
    // they are.
    const double up = glm::radians(elevation < 0 ? elevation : std::max(elevation, 10.0)),
                 round = glm::radians(direction);
    const View view =
        fitted(points, {std::cos(up) * std::cos(round), std::cos(up) * std::sin(round), std::sin(up)}, size);

    Box3 box;
    Qmi_GetPartsBoundary(part, BoxFrame::Parent, box);
    const int ground = Qmi_CreateChildParts(0), model = modelFor(ground),
              shape = Qmi_CreateShape(model, ShapeKind::Box);
    const double reach = 60 * view.distance;
    const bool hangs = elevation < 0;
    // Seen from below, the ground becomes a ceiling that starts at the part's highest point.
    // Otherwise it is 10 thick and ends at the lowest.
    Qmi_SetShapeOffset(model, shape, {{0, 0, hangs ? box.max.z : box.min.z - 10}, {0, 0, 0}, {reach, reach, 10}});
    SceneFinishes().apply(hangs ? u"#b0b4ba"_s : pale ? u"#aaaeb2"_s : u"#d4d2ce"_s, model, shape);
    Qmi_SetBackColor(Perspective, QColor(222, 219, 213));
    setLight(0, 0.36, 0.52, hangs ? -35 : 52, direction - 55);
    setLight(Qmi_CreateLight(), 0.2, 0, hangs ? -10 : 10, direction + 20);
    const QImage picture = photographScene(view, size, HiddenLevelsLeftOut);
    Qmi_DeleteParts(ground);
    return picture;
}
} // namespace workshop
