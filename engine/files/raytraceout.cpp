// What the perspective view shows, flattened for the ray tracer.

#include "engine/files/modelfile.h"
#include "engine/files/renderfile.h"
#include "engine/geometry/wallpieces.h"
#include "engine/lights/scenelights.h"
#include "engine/motion/poses.h"
#include "engine/options.h"
#include "engine/render/rayscene.h"
#include "engine/scene/handles.h"
#include "engine/scene/scenecache.h"
#include "engine/scene/tree.h"
#include "engine/views/panes.h"
#include "engine/views/projection.h"

#include <QFile>

using namespace engine;

namespace
{
// A factor, not a fixed value: an opacity of 0.8 becomes 0.24.
constexpr double HiddenLevelOpacity = 0.3;

/// As the panes draw the part, whatever its materials.
int drawTypeOf(int part)
{
    const ViewState &view = state().view;
    // Climbs from the part towards the root, so the nearest entry wins over those further up. With
    // draw types switched off the loop never starts.
    for (; view.drawTypesOn && scene().parts.get(part); part = scene().parts.get(part)->parent)
        if (const auto type = view.drawTypes.find(part); type != view.drawTypes.end())
            return type->second;
    return DrawnAsItIs;
}

// Gathers a tree of parts into the flat lists of a RenderScene. addTree walks the parts, addModel
// takes the shapes of one part, and addShape or addWires puts their triangles into meshes. Meshes,
// materials and pictures refer to each other by index, and the maps at the end of the class find
// an entry again so that equal ones are shared.
class Flattener
{
public:
    RenderScene result;

    /// What a part hands down to everything below it.
    struct Inherited {
        // From the part's own coordinates to those of the whole scene. Each child gets its own
        // copy of this struct, so changes reach what lies below but no sibling.
        glm::dmat4 matrix{1.0};
        bool translucent = false;
        PartsRenderInfo shadows{};
        int reflection = -1; // texture
        int onlyColor = -1;  // in the place of all colours and textures
        bool dark = false;   // of a lamp that is off
        bool building = false;
        int drawnAs = DrawnAsItIs;
        Box3 room{}; // around the shapes of the model
    };

    /// `width` of the pane in pixels, for the lines of wire frames.
    Flattener(const Projection &projection, int width)
        : m_projection(projection), m_pixel(2 / (projection.projection[0][0] * width))
    {
    }

    /// The part's own shapes.
    void addModel(int index, int drawType, Inherited look)
    {
        const PartData &part = *scene().parts.get(index);
        // A model as built takes the place of the stored one.
        const auto built = m_asBuilt.find(index);
        const ModelData *model = built != m_asBuilt.end() ? built->second.get() : scene().models.get(part.model);
        if (!model || drawType == DrawnNot)
            return;
        look.translucent |= drawType == DrawnTranslucent;
        // A draw type from 0 up is the number of the one colour to use. Lower ones become -1,
        // which leaves the shapes their own looks.
        look.onlyColor = std::max(drawType, -1);
        // Changes only this copy of the look. Children do not inherit it but ask drawTypeOf for
        // themselves.
        look.drawnAs = drawType;
        look.building = part.visibleGroup == GroupBuilding;
        // Takes in all shapes, even those that isWritten leaves out below, and measures in the
        // coordinates of the model, where looksOut compares.
        std::optional<Box3> room;
        for (const Ref<ShapeData> &shape : model->shapes)
            unite(room, shapeBox(*shape, placementMatrix(shape->placement)));
        look.room = room.value_or(Box3());
        for (const Ref<ShapeData> &shape : model->shapes)
            if (isWritten(*shape))
                drawType == DrawnAsWire ? addWires(*model, *shape, look.matrix) : addShape(*shape, look);
    }

    void addTree(int top)
    {
        // The walk keeps its own stack instead of calling itself, so a deep tree costs no call
        // depth. Poses are fetched once for all parts.
        const Poses poses = currentPoses();
        const int hiddenLevels = state().selection.hiddenLevelsSeen;
        std::vector<std::pair<int, Inherited>> open{{top, {.matrix = viewMatrix(top)}}};
        while (!open.empty()) {
            // Copies the entry, since pop_back destroys it.
            auto [index, inherited] = open.back();
            open.pop_back();
            const PartData &part = *scene().parts.get(index);
            // Stays 1 if the call sets nothing; 0 makes the part a hidden level and 2 leaves it
            // out.
            int display = 1;
            Qmi_GetPartsDisp(index, display);
            const bool isLevel = display == 0 || Qmi_IsShownAsLevel(PanePerspective, index);
            // A pose that says whether the part is shown outranks both its display and the hidden
            // levels. Skipping a part skips all below it, as its children are never put on the
            // stack.
            if (poses.shown.contains(index) ? !poses.shown.at(index)
                                            : display == 2 || (isLevel && hiddenLevels == HiddenLevelsLeftOut))
                continue;
            if (std::ranges::count(state().draw.leftOut[PanePerspective].parts, index))
                continue;
            inherited.translucent |= isLevel && hiddenLevels == HiddenLevelsTranslucent;
            // The part's own settings replace the inherited ones as a whole; they are not merged.
            if (PartsRenderInfo own; Qmi_GetExtendRenderInfoEx(index, own) == 0)
                inherited.shadows = own;
            // Set anew at each lamp, so a lamp that is on below one that is off is not dark. Parts
            // without a light keep what they inherited.
            if (const int light = Qmi_GetPartsLightIndex(index); light >= 0) {
                inherited.shadows.noShadowOnOthers = true; // a lamp must not keep its light in
                inherited.dark = !Qmi_GetLightSwitch(light);
            }
            if (part.environmentMap >= 0)
                inherited.reflection = part.environmentMap;
            addModel(index, drawTypeOf(index), inherited);
            // The parent's matrix stands on the left and the child's on the right. A pose replaces
            // the child's placement and is not added to it.
            for (const int child : part.children) {
                const auto posed = poses.matrices.find(child);
                open.emplace_back(child, inherited).second.matrix *=
                    posed != poses.matrices.end() ? posed->second
                                                  : placementMatrix(scene().parts.get(child)->placement);
            }
        }
    }

    // Gives the index of the picture in the result, or -1 for none. The digest is the key, so
    // equal pictures used by several textures or as the backdrop are stored once.
    int place(const Ref<Picture> &picture)
    {
        if (!picture)
            return -1;
        const auto [known, isNew] = m_pictures.try_emplace(picture->digest, int(result.pictures.size()));
        if (isNew)
            result.pictures.push_back(picture);
        return known->second;
    }

private:
    static bool isWritten(const ShapeData &shape)
    {
        // The highest eight bits name groups. A shape without any is written; otherwise one bit in
        // common with the setting is enough: 0x03000000 passes with 0x02000000 but not with
        // 0x04000000.
        const quint32 groups = shape.option & 0xFF000000;
        return !groups || (groups & quint32(Qmi_GetExtEnv(ItemWrittenGroups)));
    }

    static bool hasPicture(int texture)
    {
        const TextureData *value = scene().textures.get(texture);
        return value && value->picture;
    }

    int material(int color, int texture, const Inherited &inherited)
    {
        // The key holds everything that the material is made from. Whatever else is read from
        // Inherited below has to join it, or different looks would share one material.
        const auto [known, isNew] = m_materials.try_emplace(
            {color, texture, inherited.reflection, inherited.translucent, inherited.dark, inherited.drawnAs});
        if (!isNew)
            return known->second;
        RenderMaterial material;
        material.drawnAs = inherited.drawnAs;
        // A colour number that is not in use falls back to colour 0, which therefore has to exist.
        material.color = scene().colors.get(scene().colors.get(color) ? color : 0)->record;
        if (const TextureData *own = scene().textures.get(texture); own && own->picture) {
            material.picture = place(own->picture);
            material.flags = own->mapping.flags;
            // Keeps the opacity of the colour under the picture, so it must be taken before the
            // texture's own opacity overwrites it below.
            material.opacityBeneath = material.color.opacity * (inherited.translucent ? HiddenLevelOpacity : 1);
            material.color.specular = own->specular;
            material.color.emission = own->emission;
            material.color.highlight = own->highlight;
            material.color.opacity = own->surface.opacity;
            material.color.refraction = own->surface.refraction;
            material.color.mirror = own->surface.mirror;
        }
        // Has to follow the texture, which sets both the emission and the flags anew.
        if (inherited.dark) {
            material.color.emission = {0, 0, 0};
            material.flags |= TextureShaded;
        }
        // Looks at the mirror value after a texture may have changed it; without mirroring no
        // reflection picture is placed.
        if (const TextureData *reflected = scene().textures.get(inherited.reflection);
            reflected && material.color.mirror > 0)
            material.reflection = place(reflected->picture);
        if (inherited.translucent)
            material.color.opacity *= HiddenLevelOpacity;
        result.materials.push_back(material);
        return known->second = int(result.materials.size()) - 1;
    }

    // Finds the mesh for this combination of look, mark, shadows and built, or begins it. The
    // reference points into a vector and holds only until another mesh is begun.
    RenderMesh &meshFor(const ShapeData &shape, const SurfaceLook &worn, const Inherited &inherited, bool built)
    {
        const Engine::State &s = state();
        PartsRenderInfo shadows = inherited.shadows;
        // A shape can add to the shadow settings of its part but not take any back.
        if (const auto own = s.view.shapeShadows.find(shape.id); own != s.view.shapeShadows.end()) {
            shadows.noShadowOnOthers |= own->second.noShadowOnOthers;
            shadows.noShadowOnSelf |= own->second.noShadowOnSelf;
        }
        const quint32 mark = s.session.shapeMarks.contains(shape.id) ? s.session.shapeMarks.at(shape.id) : 0;
        // A single colour for the part also drops the texture, hence the -1.
        const int look = inherited.onlyColor >= 0 ? material(inherited.onlyColor, -1, inherited)
                                                  : material(worn.color, worn.texture, inherited);
        const auto [known, isNew] = m_meshes.try_emplace(
            {look, mark, shadows.noShadowOnOthers, shadows.noShadowOnSelf, built}, result.meshes.size());
        if (isNew)
            result.meshes.push_back({look, mark, shadows, built, {}, {}});
        return result.meshes[known->second];
    }

    void addShape(const ShapeData &shape, const Inherited &inherited)
    {
        const glm::dmat4 matrix = inherited.matrix * placementMatrix(shape.placement);
        // Normals need a matrix of their own, since uneven scaling would tilt them off their
        // faces.
        const glm::dmat3 normals = normalMatrix(matrix);
        // A mirroring matrix turns the order of corners round. Going through them as 0, 2, 1 below
        // sets it right again.
        const bool mirrored = glm::determinant(glm::dmat3(matrix)) < 0;
        const Ref<DrawMesh> source = drawMesh(shape);
        const bool built = isBuilt(shape, spreads(shape, *source), inherited.building);
        // Remembers for each source vertex the face it was last placed for and its index there.
        // Faces may go to different meshes, so an index counts only within its face.
        std::vector<std::pair<int, quint32>> places(source->vertices.size(), {-1, 0}); // for which face, and where
        const glm::dmat4 toModel = placementMatrix(shape.placement);
        const Box3 box = shapeBox(shape, toModel).value_or(Box3());
        // Only walls can look out. The vertex must still be in the shape's own coordinates,
        // because the normal is turned into those of the model here.
        const auto looksOut = [&, turn = normalMatrix(toModel)](const DrawMesh::Vertex &v) {
            return shape.body->kind == ShapeKind::Wall &&
                   !looksIntoItsRoom(inherited.room, box, turn * Vec3(v.normal[0], v.normal[1], v.normal[2]));
        };
        for (int face = 0; face < int(source->faces.size()); ++face) {
            const auto [first, count] = source->faces[face];
            if (count == 0)
                continue;
            // Asked for once per face, as each face can wear another look. No mesh is begun in the
            // loops below, so the reference stays valid.
            RenderMesh &mesh = meshFor(shape, shape.lookOn(face, hasPicture), inherited, built);
            for (int triangle = first; triangle < first + count; ++triangle)
                for (const int corner : {0, mirrored ? 2 : 1, mirrored ? 1 : 2}) {
                    const quint32 vertex = source->triangles[3 * triangle + corner];
                    // A smooth face shares its vertices, a faceted one gets new ones for each
                    // triangle to carry the normal of its plane. A quadrangle of two triangles has
                    // 4 vertices when smooth and 6 when faceted.
                    if (places[vertex].first != face || source->faceted) {
                        places[vertex] = {face, quint32(mesh.vertices.size())};
                        DrawMesh::Vertex own = source->vertices[vertex];
                        for (int axis = 0; source->faceted && axis < 3; ++axis)
                            own.normal[axis] = source->plane(triangle)[axis];
                        mesh.vertices.push_back(placed(own, matrix, normals));
                        if (isFootOfWall(shape, face) || looksOut(own))
                            for (int axis = 0; axis < 3; ++axis) // a mm behind what is seen in this plane
                                mesh.vertices.back().position[axis] -= mesh.vertices.back().normal[axis];
                    }
                    mesh.triangles.push_back(places[vertex].second);
                }
        }
        // The inside wears the colour of the shape itself, not the look of a single face.
        if (isBareWithin(shape) && !source->faceted)
            addBareInside(*source, matrix, normals, mirrored, meshFor(shape, {shape.color}, inherited, built));
    }

    /// Just before the backs of the faces.
    void addBareInside(const DrawMesh &source, const glm::dmat4 &matrix, const glm::dmat3 &normals, bool mirrored,
                       RenderMesh &mesh)
    {
        constexpr float Before = 2; // mm
        // Corners run the opposite way to addShape, and normals are turned, so that these
        // triangles face inwards.
        for (size_t triangle = 0; triangle < source.triangles.size() / 3; ++triangle)
            for (const int corner : {0, mirrored ? 1 : 2, mirrored ? 2 : 1}) {
                DrawMesh::Vertex own = source.vertices[source.triangles[3 * triangle + corner]];
                own = placed(own, matrix, normals);
                for (int axis = 0; axis < 3; ++axis) {
                    // Moves before the normal is turned in the next line. With a normal of 1 along
                    // z, a point at 10 goes to 8 and its normal becomes -1.
                    own.position[axis] -= own.normal[axis] * Before;
                    own.normal[axis] = -own.normal[axis];
                }
                // Taken before the vertex is added, so it is the index of the one that follows.
                mesh.triangles.push_back(quint32(mesh.vertices.size()));
                mesh.vertices.push_back(own);
            }
    }

    static DrawMesh::Vertex placed(DrawMesh::Vertex vertex, const glm::dmat4 &matrix, const glm::dmat3 &normals)
    {
        const Vec3 point = transformed(matrix, Vec3(vertex.position[0], vertex.position[1], vertex.position[2]));
        const Vec3 normal = normals * Vec3(vertex.normal[0], vertex.normal[1], vertex.normal[2]);
        // A normal without length stays zero instead of being divided by 0.
        const double length = glm::length(normal);
        for (int axis = 0; axis < 3; ++axis) {
            vertex.position[axis] = float(point[axis]);
            vertex.normal[axis] = length > 0 ? float(normal[axis] / length) : 0;
        }
        return vertex;
    }

    /// All wire frames in one mesh of ribbons, which face the eye and are as wide as a line of the pane.
    RenderMesh &wires()
    {
        // Begun with the first wire frame. The index is kept rather than a reference, since the
        // list of meshes may grow and move.
        if (m_wires < 0) {
            constexpr Color3 ink{0.1, 0.11, 0.13};
            m_wires = int(result.meshes.size());
            // The material's index is the size of the list before the material is added, so these
            // two lines must keep their order.
            result.meshes.push_back({int(result.materials.size()), 0, {true, true}, false, {}, {}});
            result.materials.push_back({{.dark = ink, .base = ink, .opacity = 0.8}});
        }
        return result.meshes[m_wires];
    }

    void addWires(const ModelData &model, const ShapeData &shape, const glm::dmat4 &toPart)
    {
        RenderMesh &mesh = wires();
        const WallJoints joints(model, shape);
        const MeshEdges edges(drawMesh(shape));
        const glm::dmat4 matrix = toPart * placementMatrix(shape.placement), back = glm::inverse(matrix);
        // The third row of the view matrix points backwards from the eye, so its negative is the
        // direction of looking.
        const Vec3 eye = m_projection.eye, ahead = -Vec3(glm::transpose(m_projection.view)[2]);
        const auto toEye = [&](const Vec3 &point) { return m_projection.parallel ? -ahead : eye - point; };
        for (const MeshEdges::Edge &edge : edges.list()) {
            const Vec3 ends[] = {transformed(matrix, Vec3(edge.from)), transformed(matrix, Vec3(edge.to))};
            // At right angles to both the edge and the line of sight, so the ribbon turns its flat
            // side to the eye. An edge that points straight at the eye gives no length here and is
            // skipped below.
            const Vec3 normal = toEye(ends[0]), across = glm::cross(ends[1] - ends[0], normal);
            // The direction to the eye is taken back into the shape's coordinates, in which the
            // edges are kept.
            if (edge.seen(glm::dmat3(back) * normal) == MeshEdges::Smooth || joints.hide(edge.from, edge.to) ||
                !(glm::length(across) > 0))
                continue;
            const quint32 first = quint32(mesh.vertices.size());
            for (const Vec3 &end : ends) {
                // At least 1, so that an end beside or behind the eye does not give a ribbon of no
                // or negative width.
                const double depth = m_projection.parallel ? 1 : std::max(glm::dot(end - eye, ahead), 1.0);
                // Half the width on each side: with a pixel of 0.002 at the distance 1, an end
                // 5000 away gets a ribbon 10 wide.
                const Vec3 aside = glm::normalize(across) * (depth * m_pixel / 2);
                for (const Vec3 &corner : {end - aside, end + aside})
                    mesh.vertices.push_back(vertexAt(corner, glm::normalize(normal)));
            }
            // Vertices 0 and 1 lie at the first end, 2 and 3 at the second; the two triangles
            // share the diagonal from 1 to 2.
            for (const quint32 corner : {0, 1, 2, 2, 1, 3})
                mesh.triangles.push_back(first + corner);
        }
    }

    static DrawMesh::Vertex vertexAt(const Vec3 &point, const Vec3 &normal)
    {
        DrawMesh::Vertex vertex{};
        for (int axis = 0; axis < 3; ++axis) {
            vertex.position[axis] = float(point[axis]);
            vertex.normal[axis] = float(normal[axis]);
        }
        return vertex;
    }

    const ModelsAsBuilt m_asBuilt = modelsAsBuilt();
    const Projection m_projection;
    // The view is 2 / projection[0][0] wide at the distance 1; divided by 1000 pixels, a value of
    // 1 there gives 0.002.
    const double m_pixel; // mm at the distance 1, or anywhere in a parallel view
    int m_wires = -1;
    std::map<QByteArray, int> m_pictures;
    std::map<std::tuple<int, int, int, bool, bool, int>, int> m_materials;
    std::map<std::tuple<int, quint32, bool, bool, bool>, size_t> m_meshes;
};

// The part must exist and both sizes be above 0; the caller checks this.
RenderScene flattened(int part, int width, int height)
{
    const Engine::State &s = state();
    const DocumentData &document = *s.scene.document;
    const CameraData camera = framed(document.camera);
    Flattener flattener(cameraProjection(camera, double(width) / height, {}, keepsUpright()), width);
    flattener.addTree(part);
    RenderScene &result = flattener.result;
    result.camera = camera;
    result.width = width;
    result.height = height;
    result.upright = keepsUpright();
    if (s.view.fixedClip) {
        result.nearClip = s.view.nearClip;
        // A far limit that is not beyond the near one is passed on as 0.
        result.farClip = s.view.farClip > s.view.nearClip ? s.view.farClip : 0;
    }
    // Light 0 goes along even when it is off, the others only when they are on.
    for (int i = s.scene.lights.next(0); i >= 0; i = s.scene.lights.next(i + 1))
        if (const LightData &light = *s.scene.lights.get(i); i == 0 || light.on)
            result.lights.push_back({light.name, lightInViews(light), light.on, light.shadowMode, light.part});
    const auto &[sky, back] = shownBackdrop();
    result.backColor = {back.red() / 255.0, back.green() / 255.0, back.blue() / 255.0};
    // Uses the same list as the textures, so it has to come before the result is moved out.
    result.backPicture = sky ? flattener.place(sky) : -1;
    result.backFit = document.background.fit;
    result.landHeight = landHeight(camera.view.eye);
    // A reference to a member is not moved by itself; without this all meshes would be copied.
    return std::move(result);
}
} // namespace

int Qmi_RaytraceFileOut(int part, const QString &path, int width, int height)
{
    // Stands for a missing part, a size of 0 or less and a lack of memory alike.
    int result = FileFailed;
    try {
        if (scene().parts.get(part) && width > 0 && height > 0)
            result = writeFile(path, packRenderFile(flattened(part, width, height)));
    } catch (const FileFault &fault) {
        result = fault.code;
    } catch (const std::bad_alloc &) {
    }
    if (result < 0) // the ray tracer must not show an earlier scene
        QFile::remove(path);
    return result;
}
