#include "converters/model/model.h"

#include "companions/archives.h"
#include "engine/blocks.h"
#include "engine/files.h"
#include "engine/files/container.h"
#include "engine/packed.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "engine/views/projection.h"
#include "platform/files.h"

#include <QDir>
#include <QTemporaryDir>
#include <QXmlStreamWriter>

using namespace engine;
using namespace Qt::StringLiterals;

namespace converters
{

namespace
{
const QString ModelInKmz = u"model.dae"_s;

/// A globe hides what lies below its ground, and a design's ground often lies below its zero.
void putOnOrigin(RenderScene &scene)
{
    glm::vec3 low(HUGE_VALF), high(-HUGE_VALF);
    for (const RenderMesh &mesh : scene.meshes)
        for (const DrawMesh::Vertex &vertex : mesh.vertices) {
            const glm::vec3 point(vertex.position[0], vertex.position[1], vertex.position[2]);
            low = glm::min(low, point);
            high = glm::max(high, point);
        }
    const glm::vec3 foot((low.x + high.x) / 2, (low.y + high.y) / 2, low.z);
    for (RenderMesh &mesh : scene.meshes)
        for (DrawMesh::Vertex &vertex : mesh.vertices)
            for (int axis = 0; axis < 3; ++axis)
                vertex.position[axis] -= foot[axis];
}

/// Most programs fit the width of a camera to that of their window and cut off what is above and below, whatever
/// proportions the file tells. So a camera is as wide as their windows are.
CameraData forWindow(CameraData camera)
{
    constexpr double Window = 16.0 / 9, Unknown = 1; // beside the plan a pane is about as high as wide
    const double pane = camera.height > 0 ? camera.width / camera.height : Unknown, window = std::max(pane, Window);
    camera = refitted(camera, pane, window);
    const Vec2 extent = camera.projection == ParallelView ? shownExtent(camera, window) : Vec2(window, 1);
    camera.width = extent.x;
    camera.height = extent.y;
    return camera;
}

QByteArray kmlOf(const Model &model, const Place &place)
{
    QByteArray text;
    QXmlStreamWriter xml(&text);
    const auto numbers = [&](const QString &element, std::initializer_list<std::pair<QString, double>> values) {
        xml.writeStartElement(element);
        for (const auto &[name, value] : values)
            xml.writeTextElement(name, QString::number(value, 'g', 12));
        xml.writeEndElement();
    };
    const std::pair longitude(u"longitude"_s, place.longitude), latitude(u"latitude"_s, place.latitude);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    xml.writeStartElement(u"kml"_s);
    xml.writeDefaultNamespace(u"http://www.opengis.net/kml/2.2"_s);
    xml.writeStartElement(u"Placemark"_s);
    xml.writeTextElement(u"name"_s, model.name);
    numbers(u"LookAt"_s, {longitude, latitude, {u"tilt"_s, 60}, {u"range"_s, 50}});
    xml.writeStartElement(u"Model"_s);
    xml.writeTextElement(u"altitudeMode"_s, u"relativeToGround"_s);
    numbers(u"Location"_s, {longitude, latitude, {u"altitude"_s, 0}});
    // The heading turns the model clockwise.
    numbers(u"Orientation"_s, {{u"heading"_s, std::fmod(360 - std::remainder(model.north, 360), 360)}});
    xml.writeStartElement(u"Link"_s);
    xml.writeTextElement(u"href"_s, ModelInKmz);
    xml.writeEndDocument();
    return text;
}

bool writeFiles(Files (*format)(const Model &, const QString &), const Model &model, const QString &path)
{
    const QFileInfo target(path);
    const Files files = format(model, target.fileName());
    // The main file comes last: it never names pictures that are not there.
    return !files.empty() && std::all_of(files.rbegin(), files.rend(), [&](const auto &file) {
        const QString own = target.dir().filePath(file.first);
        return QDir().mkpath(QFileInfo(own).path()) && replaceFile(own, file.second) == WriteResult::Done;
    });
}

/// Panes can leave it out to show the rooms below.
bool isRoofOrCeiling(int part)
{
    const auto tellsSo = [](const QString &name) { return name.endsWith(u"屋根") || name.endsWith(u"天井"); };
    const int model = Qmi_GetPartsModelIndex(part);
    bool found = tellsSo(Qmi_GetPartsName(part)), hasWalls = false;
    for (int shape = 0, count = Qmi_GetShapeNum(model); shape < count; ++shape) {
        const auto kind = ShapeKind(Qmi_GetShapeType(model, shape));
        found |= kind == ShapeKind::Roof || tellsSo(Qmi_GetShapeName(model, shape));
        hasWalls |= kind == ShapeKind::Wall; // a whole house, hidden behind another one
    }
    return found && (!hasWalls || tellsSo(Qmi_GetPartsName(part)));
}

/// Of what is hidden, only roofs and ceilings belong to the house as it is to be seen.
void leaveOutHidden()
{
    for (int part = Qmi_GetTopPartsIndex(); part >= 0; part = Qmi_GetNextPartsIndex(part)) {
        constexpr int Hidden = 0, Never = 2;
        int display = 1;
        if (Qmi_GetPartsDisp(part, display) == 0 && display == Hidden && !isRoofOrCeiling(part))
            Qmi_SetPartsDisp(part, Never);
    }
}
} // namespace

std::optional<Model> readModel(const QString &path)
{
    Engine engine;
    const EngineScope scope(engine);
    const QTemporaryDir folder;
    QFile flat(folder.filePath(u"model.rxb"_s));
    if (!folder.isValid() || Qmi_LoadFile(-1, path) < 0)
        return {};
    leaveOutHidden();
    Qmi_SetCurrentDispMode(HiddenLevelsDrawn);
    if (Qmi_RaytraceFileOut(0, flat.fileName(), 4, 3) < 0 || !flat.open(QFile::ReadOnly))
        return {};
    Model model;
    try {
        model.scene = readRenderFile(flat);
    } catch (const FileFault &) {
        return {};
    }
    model.name = QFileInfo(path).completeBaseName();
    const double north = numberIn<double>(ReadHeaderExtendBlock(0, NorthDirectionBlock)).value_or(0);
    model.north = std::isfinite(north) ? north : 0;
    const auto design = Qmi_Snapshot();
    for (int i = design->viewpoints.next(0); i >= 0; i = design->viewpoints.next(i + 1))
        if (const CameraData &camera = *design->viewpoints.get(i); !camera.view.name.isEmpty())
            model.views.push_back(forWindow(camera));
    return model;
}

bool writeCollada(const Model &model, const QString &path) { return writeFiles(colladaFiles, model, path); }

bool writeVrml(const Model &model, const QString &path) { return writeFiles(vrmlFiles, model, path); }

bool writeKmz(Model model, const Place &place, const QString &path)
{
    putOnOrigin(model.scene);
    model.views.clear();
    Files files = colladaFiles(model, ModelInKmz);
    if (files.empty())
        return false;
    files.emplace(files.begin(), u"doc.kml"_s, kmlOf(model, place));
    return ZipPack(path, files) == 0;
}

} // namespace converters
