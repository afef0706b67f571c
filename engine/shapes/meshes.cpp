// The surfaces of shapes as polygons: faces, reading them, giving a polyhedron its mesh.

#include "engine/shapes.h"

#include "engine/geometry/faces.h"
#include "engine/geometry/texturing.h"
#include "engine/materials/looks.h"
#include "engine/placement.h"
#include "engine/shapes/shapeedit.h"

using namespace engine;

namespace
{
// Null for a missing shape as well as for another kind, so callers can pass the result of shapeOf
// straight in.
const PolyhedronParameter *polyhedronOf(const ShapeData *shape)
{
    return shape ? std::get_if<PolyhedronParameter>(&shape->body->parameters) : nullptr;
}

// Builds a new body and leaves the old one untouched. The shape must already be a polyhedron,
// because its flags are read without a check and carried over.
Ref<ShapeBody> withMesh(const ShapeData &shape, SurfaceMesh mesh)
{
    return std::make_shared<ShapeBody>(
        shape.body->kind,
        PolyhedronParameter{polyhedronOf(&shape)->flags, std::make_shared<SurfaceMesh>(std::move(mesh))});
}

/// Turns a list with an entry for each corner round, polygon by polygon. The first corners stay the first.
void reverseCorners(auto &list, const SurfaceMesh &mesh)
{
    // Corners 0 1 2 3 become 0 3 2 1. The size test passes over a list without one entry per
    // corner, such as empty texture coordinates.
    for (int i = 0; i < mesh.polygons() && list.size() == mesh.corners.size(); ++i)
        std::reverse(list.begin() + mesh.begin(i) + 1, list.begin() + mesh.ends[i]);
}
} // namespace

static void reverse(SurfaceMesh &mesh)
{
    reverseCorners(mesh.corners, mesh);
    reverseCorners(mesh.textureCoordinates, mesh);
    // These flags belong to edges, not corners, so the whole range turns round. Corners a b c d
    // have the edges ab, bc, cd, da; after a d c b they must run da, cd, bc, ab.
    for (int i = 0; i < mesh.polygons() && !mesh.inner.empty(); ++i)
        std::reverse(mesh.inner.begin() + mesh.begin(i), mesh.inner.begin() + mesh.ends[i]);
}

// Copies the polygons of one face, or of all when the number is negative, with the matrix applied.
// Vertices that no copied polygon uses are dropped and the rest numbered without gaps.
SurfaceMesh engine::placedSurface(const ShapeData &shape, const glm::dmat4 &matrix, int face)
{
    const SurfaceMesh &whole = *shape.body->surface().mesh;
    // Coordinates are worked out only when a texture, a face look or held coordinates call for
    // them; otherwise the result has none.
    const bool textured = shape.texture.texture >= 0 || !shape.faceLooks.empty() || holdsCoordinates(shape);
    const std::vector<Vec2> coordinates = textured ? textureCoordinates(shape) : std::vector<Vec2>();
    SurfaceMesh mesh;
    // An entry is -1 for an unused vertex, 0 once marked as used, and finally its new number.
    std::vector<int> places(whole.vertices.size(), -1);
    for (int polygon = 0; polygon < whole.polygons(); ++polygon)
        if (face < 0 || whole.groups[polygon] == face)
            for (const int vertex : whole.polygon(polygon))
                places[vertex] = 0;
    // Each entry is tested once, before it is overwritten, so the new number 0 can't be mistaken
    // for the mark. With only vertices 2 and 5 in use, they become 0 and 1.
    for (size_t vertex = 0; vertex < places.size(); ++vertex)
        if (places[vertex] == 0) {
            places[vertex] = int(mesh.vertices.size());
            mesh.vertices.push_back(transformed(matrix, whole.vertices[vertex]));
        }
    for (int polygon = 0; polygon < whole.polygons(); ++polygon) {
        if (face >= 0 && whole.groups[polygon] != face)
            continue;
        for (int corner = whole.begin(polygon); corner < whole.ends[polygon]; ++corner) {
            mesh.corners.push_back(places[whole.corners[corner]]);
            if (!whole.inner.empty())
                mesh.inner.push_back(whole.inner[corner]);
            if (textured)
                mesh.textureCoordinates.push_back(coordinates[corner]);
        }
        mesh.ends.push_back(int(mesh.corners.size()));
        mesh.groups.push_back(whole.groups[polygon]);
    }
    // A mirroring matrix turns polygons inside out; reversing them puts the outside back outside.
    if (glm::determinant(glm::dmat3(matrix)) < 0)
        reverse(mesh);
    return mesh;
}

void engine::setMesh(ShapeData &shape, SurfaceMesh mesh)
{
    makeSound(mesh);
    // Coordinates that come with the mesh replace the shape's own and are marked as held. This
    // must precede the move of the mesh below.
    if (!mesh.textureCoordinates.empty()) {
        auto own = std::make_shared<TextureCoordinates>();
        own->held = true;
        shape.texture.coordinates = std::move(own);
    }
    shape.body = withMesh(shape, std::move(mesh));
    // Comes last, since the coordinates have to suit the new body.
    refitCoordinates(shape);
}

int Qmi_GetPrimitiveListNum(int model, int shape)
{
    const ShapeData *value = shapeOf(model, shape);
    return value ? faceCount(*value->body) : -1;
}

QString Qmi_GetPrimitiveName(int model, int shape, int face)
{
    const ShapeData *value = shapeOf(model, shape);
    return value ? faceName(*value->body, face) : QString();
}

int Qmi_GetPrimitivePolygon(int model, int shape, int face, PolygonMesh &mesh)
{
    const ShapeData *value = shapeOf(model, shape);
    // Face -1 passes and stands for the whole surface.
    if (!value || face < -1 || face >= faceCount(*value->body))
        return -1;
    mesh = polygonMesh(placedSurface(*value, placementMatrix(value->placement), face));
    return 0;
}

int Qmi_SetPolygonMesh(int model, int shape, const PolygonMesh &mesh)
{
    // Tested before the edit, because setMesh relies on finding a polyhedron's flags.
    if (!polyhedronOf(shapeOf(model, shape)))
        return -1;
    editShape(model, shape, [&](ShapeData &value) { setMesh(value, surfaceMesh(mesh)); });
    return 0;
}

int Qmi_AddPolyhedron(int model, const PolygonMesh &mesh, const QString &name, int color, int texture,
                      const Blocks &blocks)
{
    auto shape = std::make_shared<ShapeData>(*makeShape(ShapeKind::Polyhedron));
    shape->name = name;
    shape->blocks = blocks;
    // A colour that doesn't exist becomes -1, while an unknown texture leaves the start value of a
    // new shape.
    shape->color = scene().colors.get(color) ? color : -1;
    if (scene().textures.get(texture))
        shape->texture = {texture, coordinatesFor(texture)};
    setMesh(*shape, surfaceMesh(mesh));
    // The shape is complete before this single edit, which fails for an unknown model.
    if (!edit(&SceneData::models, model, [&](ModelData &changed) { changed.shapes.push_back(shape); }))
        return -1;
    return Qmi_GetShapeNum(model) - 1;
}

int Qmi_ReversPolygonFace(int model, int shape)
{
    if (!polyhedronOf(shapeOf(model, shape)))
        return -1;
    editShape(model, shape, [](ShapeData &value) {
        SurfaceMesh mesh = *value.body->surface().mesh;
        reverse(mesh);
        // Stored coordinates go by corner, so those of the shape and of each face look must turn
        // with the corners, or the texture would land on the wrong ones.
        const auto follow = [&](TextureUse &use) {
            if (!use.coordinates || use.coordinates->own.empty())
                return;
            auto coordinates = std::make_shared<TextureCoordinates>(*use.coordinates);
            // The mesh is already reversed here, which does no harm: only its polygon bounds and
            // corner count are read, and these stay the same.
            reverseCorners(coordinates->own, mesh);
            use.coordinates = std::move(coordinates);
        };
        follow(value.texture);
        for (auto &[face, use] : value.faceLooks)
            follow(use);
        value.body = withMesh(value, std::move(mesh));
    });
    return 0;
}

/// Light is computed for every pixel, so large faces need no cutting.
int Qmi_DivideParts(int part, double) { return Qmi_CheckPartsIndex(part); }

int Qmi_SetShapeAttribute(int model, int shape, quint32 mark)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value)
        return -1;
    // Filed under the shape's id, so the mark stays with the shape when its number changes. It
    // bypasses edit and leaves the scene as it is.
    state().session.shapeMarks[value->id] = mark;
    return 0;
}
