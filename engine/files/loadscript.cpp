// Scene scripts come into the scene as parts, or as the content of a plug-in's shape.

#include "engine/files/scriptscene.h"
#include "engine/materials/looks.h"
#include "engine/scene/tree.h"
#include "engine/script/scenescript.h"
#include "engine/shapes/shapeedit.h"

#include <QFile>
#include <QFileInfo>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
/// What only a script that is loaded as the whole scene brings along.
void takeSceneSettings(const ScriptScene &script)
{
    const SceneData &given = script.scene;
    for (int i = given.lights.next(0); i >= 0; i = given.lights.next(i + 1)) {
        int namesake = scene().lights.next(0); // the program finds its lights by their names
        // Lights that belong to a part are passed over, even when the name is the same.
        while (namesake >= 0 && (scene().lights.get(namesake)->part >= 0 ||
                                 scene().lights.get(namesake)->name != given.lights.get(i)->name))
            namesake = scene().lights.next(namesake + 1);
        // Without a namesake the index is negative and edit changes nothing, so the light is
        // created instead.
        if (!edit(&SceneData::lights, namesake, [&](LightData &light) { light = *given.lights.get(i); }))
            create(&SceneData::lights, *given.lights.get(i));
    }
    for (int i = given.viewpoints.next(0); i >= 0; i = given.viewpoints.next(i + 1))
        create(&SceneData::viewpoints, *given.viewpoints.get(i));
    for (int i = given.leads.next(0); i >= 0; i = given.leads.next(i + 1))
        create(&SceneData::leads, *given.leads.get(i));

    const PartData &top = *given.parts.get(0);
    const TextureData *reflected = given.textures.get(top.environmentMap);
    // The index in the script's part counts in the script's own scene. The texture is therefore
    // created here first, and the root gets its new index.
    const int reflection = reflected ? create(&SceneData::textures, *reflected) : -1;
    edit(&SceneData::parts, 0, [&](PartData &root) {
        // The root keeps its own sensors and gets those of the script behind them.
        root.sensors.insert(root.sensors.end(), top.sensors.begin(), top.sensors.end());
        if (reflected)
            root.environmentMap = reflection;
    });
    editDocument([&](DocumentData &document) {
        std::copy_n(given.document->gridLines, 3, document.gridLines);
        std::copy_n(given.document->thicknesses, 3, document.thicknesses);
        document.gridInterval = given.document->gridInterval;
        // Grid and thicknesses are taken in any case, but a script without a background leaves the
        // present one alone.
        if (!script.hasBackground)
            return;
        document.background = given.document->background;
        document.backPicture = given.document->backPicture;
        document.backColors[3] = given.document->backColors[3];
    });
}

// Copies the parts of a script below the given part. With -1 they go below part 0, and the
// settings of the scene are taken over as well.
int load(int part, const QByteArray &bytes, const QString &folder)
{
    if (part != -1 && !scene().parts.get(part))
        return FileFailed;
    const std::optional<ScriptScene> script = scriptScene(bytes, folder);
    // Separates a script with faults from a file that is no script at all.
    if (!script)
        return isScript(bytes) ? FileDamaged : FileWrongKind;
    // Kept to tell afterwards which textures came with the script.
    const SceneData before = scene();
    // The root of the script is not copied itself; its children go in one by one, in their order.
    for (const int top : script->scene.parts.get(0)->children)
        copyTree(state().history, script->scene, top, std::max(part, 0));
    if (part == -1)
        takeSceneSettings(*script);
    // Comes after the settings, since the environment map may bring one more texture without a
    // picture.
    for (int i = scene().textures.next(0); i >= 0; i = scene().textures.next(i + 1))
        if (!scene().textures.get(i)->picture && !before.textures.get(i))
            state().session.unloadedTextures.push_back(i);
    return 0;
}

// An empty file gives empty bytes rather than nothing, so callers can tell it from one that can't
// be read.
std::optional<QByteArray> readIfFile(const QString &path)
{
    QFile file(path);
    return QFileInfo(path).isFile() && file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
}

/// All shapes of a scene as one mesh, with one face for each colour or texture.
struct Merged {
    SurfaceMesh mesh;
    // The numbers in mesh.groups are places in this list.
    std::vector<SurfaceLook> looks;
    bool smooth = false, textured = false;

    void add(const ShapeData &shape, const glm::dmat4 &matrix)
    {
        const SurfaceMesh placed = placedSurface(shape, matrix * placementMatrix(shape.placement));
        // The corners and ends of a piece count from its own start. If the mesh already has 8
        // vertices, corner 2 of the piece becomes 10.
        const int firstVertex = int(mesh.vertices.size()), firstCorner = int(mesh.corners.size());
        mesh.vertices.insert(mesh.vertices.end(), placed.vertices.begin(), placed.vertices.end());
        for (size_t i = 0; i < placed.corners.size(); ++i) {
            mesh.corners.push_back(firstVertex + placed.corners[i]);
            // These lists need an entry for each corner, so pieces without them get false and zero
            // coordinates.
            mesh.inner.push_back(!placed.inner.empty() && placed.inner[i]);
            mesh.textureCoordinates.push_back(placed.textureCoordinates.empty() ? Vec2()
                                                                                : placed.textureCoordinates[i]);
        }
        for (int polygon = 0; polygon < placed.polygons(); ++polygon) {
            const SurfaceLook look = shape.lookOn(placed.groups[polygon], [](int texture) { return texture >= 0; });
            const auto known = std::find(looks.begin(), looks.end(), look);
            mesh.ends.push_back(firstCorner + placed.ends[polygon]);
            // For a new look this is the size of the list, which is just the place it gets below.
            // It has to be worked out before push_back, which may make the iterator invalid.
            mesh.groups.push_back(int(known - looks.begin()));
            if (known == looks.end())
                looks.push_back(look);
            textured = textured || look.texture >= 0;
        }
        // One piece with normals is enough to make the whole result smooth.
        smooth = smooth || !shape.body->surface().normals.empty();
    }
};
} // namespace

int Qmi_LoadScript(int part, const QString &path)
{
    const std::optional<QByteArray> bytes = readIfFile(path);
    return bytes ? load(part, *bytes, QFileInfo(path).path()) : int(FileUnreadable);
}

// Without a file there is no folder to hand on for names in the script.
int Qmi_LoadScriptFromMemory(int part, const QByteArray &script) { return load(part, script, {}); }

// Replaces the body of a plug-in's shape with the shapes of a script, merged into one mesh. Shapes
// of other kinds are refused. The work is done on a copy that is put in at the end, so a script
// that can't be read leaves the shape unchanged.
int Qmi_LoadPluginScript(int model, int shape, const QString &scriptFile)
{
    const ShapeData *old = shapeOf(model, shape);
    if (!old || old->body->kind != ShapeKind::Plugin)
        return FileFailed;
    const std::optional<QByteArray> bytes = readIfFile(scriptFile);
    const std::optional<ScriptScene> script = bytes ? scriptScene(*bytes, QFileInfo(scriptFile).path()) : std::nullopt;
    if (!script)
        return bytes ? FileDamaged : FileUnreadable;
    const SceneData &given = script->scene;
    Merged merged;
    // The world matrix brings the pieces of different parts into the common space of the script.
    for (const int part : subtree(given, 0))
        if (const ModelData *shapes = given.models.get(given.parts.get(part)->model))
            for (const Ref<ShapeData> &piece : shapes->shapes)
                merged.add(*piece, worldMatrix(given, part));
    // Without a texture the list holds no more than coordinates that nothing uses.
    if (!merged.textured)
        merged.mesh.textureCoordinates.clear();

    // Without colours of its own the result keeps what the user gave the earlier one.
    ShapeData value = *old;
    // A single look equal to the default counts as no colour at all; two different looks always
    // count.
    const bool colored = merged.looks.size() > 1 || (merged.looks.size() == 1 && merged.looks[0] != SurfaceLook());
    if (colored)
        value.texture = {};
    // The old looks were meant for faces of the earlier mesh, whose numbers mean nothing in the
    // new one.
    value.faceLooks.clear();
    // Starts without a mesh, which setMesh then puts in.
    value.body = std::make_shared<ShapeBody>(ShapeKind::Plugin, PolyhedronParameter{{merged.smooth, false}, nullptr});
    setMesh(value, std::move(merged.mesh));
    bool hasColor = false;
    for (int face = 0; face < int(merged.looks.size()); ++face) {
        const auto [color, texture] = merged.looks[face];
        // A look with both texture and colour gives the face its texture alone. The texture is
        // created in this scene, since its index counts in the script's.
        if (texture >= 0) {
            value.faceLooks[face] = {
                {create(&SceneData::textures, *given.textures.get(texture)), value.texture.coordinates}};
        } else if (color >= 0) {
            // The first colour becomes that of the shape, later ones go to their faces. With red
            // for face 0 and blue for face 1, the shape turns red and just face 1 gets a look of
            // its own. A colour without a place falls back to 0.
            const int own = std::max(placeOf(&SceneData::colors, *given.colors.get(color)), 0);
            (std::exchange(hasColor, true) ? value.faceLooks[face].color : value.color) = own;
        }
    }
    editShape(model, shape, [&](ShapeData &changed) { changed = std::move(value); });
    return 0;
}
