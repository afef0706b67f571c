#include "main/furnishing/mats.h"

#include "HostUtil/walldisplay.h"
#include "engine/materialblock.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "formats/picturefile.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/wallplan.h"
#include "main/furnishing/matplan.h"

#include <QBuffer>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QTransform>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
struct Floor {
    QPolygonF outline;     // as one sees it between the walls, along the axes of its part in real mm
    QList<QRectF> alcoves; // they stand on it
    QPointF corner;        // where a texture begins
};

/// The largest level polygon on top of the target: borders may cut it into several.
std::vector<Vec3> levelPolygon(const PolygonMesh &mesh)
{
    const auto areaOf = [](const std::vector<Vec3> &corners) {
        double area = 0;
        for (size_t i = 0; i < corners.size(); ++i)
            area += glm::cross(corners[i], corners[(i + 1) % corners.size()]).z / 2;
        return std::abs(area);
    };
    std::vector<Vec3> highest;
    for (const PolygonFace &face : mesh.faces) {
        std::vector<Vec3> corners;
        for (const int corner : face.corners)
            corners.push_back(mesh.vertices[corner]);
        const auto [low, high] = std::ranges::minmax(corners, {}, &Vec3::z);
        const double rise = highest.empty() ? HUGE_VAL : low.z - highest[0].z;
        if (high.z - low.z < 1 && (rise > 1 || (rise > -1 && areaOf(corners) > areaOf(highest))))
            highest = corners;
    }
    return highest;
}

/// The room around a floor that runs on below its walls.
QPolygonF roomOf(const QPolygonF &floor, double height, int part)
{
    constexpr double Aside = 200; // from a corner, beyond the walls
    const glm::dmat4 toScene = matrixBetween(part, 0), toPart = matrixBetween(0, part);
    const WallPlan plan(transformed(toScene, Vec3(floor[0].x(), floor[0].y(), height)).z);
    for (const QPointF &corner : floor)
        for (const QPointF way :
             {QPointF(Aside, Aside), QPointF(-Aside, Aside), QPointF(Aside, -Aside), QPointF(-Aside, -Aside)}) {
            const QPointF place = corner + way;
            if (!floor.containsPoint(place, Qt::OddEvenFill))
                continue;
            QPolygonF outline;
            const glm::dvec2 there(transformed(toScene, Vec3(place.x(), place.y(), height)));
            for (const QPointF &point : plan.floorOf(plan.ownerOfFloorAt(there).room, 0)) {
                const Vec3 own = transformed(toPart, Vec3(point.x(), point.y(), 0));
                outline << QPointF(own.x, own.y);
            }
            if (!outline.isEmpty())
                return outline;
        }
    return {};
}

QList<QRectF> alcovesIn(const QPolygonF &outline, double height, int part)
{
    QList<QRectF> alcoves;
    forEachPart(0, [&](int thing, const glm::dmat4 &) {
        const QString name = Qmi_GetPartsName(thing);
        Box3 box;
        if (!(name.contains(u"床の間") || name.contains(u"床脇")) || Qmi_GetPartsDefBoundary(thing, box) < 0)
            return;
        const glm::dmat4 toPart = matrixBetween(thing, part);
        const Vec3 a = transformed(toPart, box.min), b = transformed(toPart, box.max);
        const QRectF place = QRectF(QPointF(a.x, a.y), QPointF(b.x, b.y)).normalized();
        if (std::abs(std::min(a.z, b.z) - height) < RugHeight && outline.boundingRect().intersects(place))
            alcoves.push_back(place);
    });
    return alcoves;
}

std::optional<Floor> floorOf(const DropInfo &target)
{
    PolygonMesh mesh;
    if (target.shape < 0 ||
        Qmi_GetPrimitivePolygon(Qmi_GetPartsModelIndex(target.part), target.shape, target.face, mesh) < 0)
        return {};
    const std::vector<Vec3> level = levelPolygon(mesh);
    if (level.empty())
        return {};
    Floor floor;
    Vec3 least = mesh.vertices[0];
    for (const Vec3 &point : mesh.vertices)
        least = glm::min(least, point);
    floor.corner = {least.x, least.y};
    for (const Vec3 &point : level)
        floor.outline << QPointF(point.x, point.y);
    constexpr double Slack = 30;
    const QRectF around = floor.outline.boundingRect().adjusted(-Slack, -Slack, Slack, Slack);
    const QPolygonF room = roomOf(floor.outline, level[0].z, target.part);
    if (!room.isEmpty() && around.contains(room.boundingRect()))
        floor.outline = room;
    else if (widthOf({target.part, Qmi_GetPartsModelIndex(target.part), target.shape}) < FloorWidth)
        return {};
    floor.alcoves = alcovesIn(floor.outline, level[0].z, target.part);
    const glm::dmat4 toScene = matrixBetween(target.part, 0); // mats keep their size in a room that was resized
    const auto real = QTransform::fromScale(glm::length(Vec3(toScene[0])), glm::length(Vec3(toScene[1])));
    floor.outline = real.map(floor.outline);
    for (QRectF &alcove : floor.alcoves)
        alcove = real.mapRect(alcove);
    floor.corner = real.map(floor.corner);
    return floor;
}

/// The picture with what the file tells of the product, under its name.
int textureOf(const QImage &picture, const QSizeF &size, MaterialBlock block, const QString &name)
{
    TextureFileMapping mapping = block.mapping().value_or(TextureFileMapping());
    mapping.width = size.width();
    mapping.height = size.height();
    block.setMapping(mapping);
    block.setInteger(HalfMat, 0); // it shows another pattern
    const QTemporaryDir folder;
    QBuffer jpeg;
    picture.save(&jpeg, "jpg", 90);
    QFile file(folder.filePath(name + u".jpg"_s));
    if (!file.open(QFile::WriteOnly) || file.write(withMaterialData(jpeg.data(), block.bytes())) < 0 || !file.flush())
        return -1;
    return Qmi_CreateTexture(file.fileName());
}
} // namespace

int layMats(const QString &file, const DropInfo &target)
{
    const std::optional<QtbFile> texture = OpenQTB(file);
    const int side = texture ? texture->block().integer(HalfMat).value_or(0) : 0;
    const auto floor = side > 0 ? floorOf(target) : std::nullopt;
    if (!floor)
        return -1;
    const QImage picture = paintMats(readPicture(file), side, floor->outline, floor->alcoves);
    const QRectF place = floor->outline.boundingRect();
    const int made =
        picture.isNull() ? -1 : textureOf(picture, place.size(), texture->block(), QFileInfo(file).completeBaseName());
    Qmi_SetTextureInfo(made, {.method = int(BoxMethod) + int(ByRealSize), .a = place.width(), .b = place.height()});
    Qmi_SetTextureOffset(made, place.left() - floor->corner.x(), place.top() - floor->corner.y());
    return made;
}

} // namespace Furnishing
