// The shapes of the models as data: list, names, placements, options, copies.

#include "engine/shapes.h"

#include "engine/copies.h"
#include "engine/data/shapekinds.h"
#include "engine/geometry/wallpieces.h"
#include "engine/materials/looks.h"
#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"

using namespace engine;

namespace
{
bool isMesh(const ShapeData &shape) { return std::holds_alternative<PolyhedronParameter>(shape.body->parameters); }
} // namespace

Ref<ShapeData> engine::makeShape(ShapeKind kind)
{
    const KindRow &row = rowOf(kind);
    auto shape = std::make_shared<ShapeData>();
    shape->name = QString::fromUtf8(row.name);
    // For kinds that depend on it, the body's size has to agree with the placement's scale;
    // Qmi_SetShapeOffset compares the two and builds a new body when they differ.
    shape->body = std::make_shared<ShapeBody>(kind, row.parameters, dependsOnSize(kind) ? Vec3(1000) : Vec3(1));
    if (!isMesh(*shape))
        shape->placement.scale = Vec3(1000);
    // The current colour may no longer exist; colour 0 takes its place.
    const int current = scene().document->currentColor;
    shape->color = scene().colors.get(current) ? current : 0;
    return shape;
}

// The coordinates are fitted after the body is exchanged, within the same edit, so the scene gets
// both at once.
bool engine::setBody(int model, int shape, Ref<ShapeBody> body)
{
    return editShape(model, shape, [&](ShapeData &value) {
        value.body = std::move(body);
        refitCoordinates(value);
    });
}

int Qmi_CreateShape(int model, ShapeKind kind)
{
    const ModelData *value = scene().models.get(model);
    if (!value || kind < ShapeKind::Polyhedron || kind > LastShapeKind)
        return -1;
    // The new shape goes to the end, so its number is the count before, and the numbers of the
    // others hold.
    const int number = int(value->shapes.size());
    edit(&SceneData::models, model, [&](ModelData &changed) { changed.shapes.push_back(makeShape(kind)); });
    return number;
}

// Gives the number of shapes left. Later shapes move up: with shape 1 of four deleted, the result
// is 3 and the former shape 2 is now 1.
int Qmi_DeleteShape(int model, int shape)
{
    if (!shapeOf(model, shape))
        return -1;
    edit(&SceneData::models, model, [&](ModelData &changed) { changed.shapes.erase(changed.shapes.begin() + shape); });
    return int(scene().models.get(model)->shapes.size());
}

// The target is checked before anything is taken out, so a wrong one loses no shape. It may be the
// same model; the shape then goes to its end.
int Qmi_MoveShape(int model, int shape, int target)
{
    if (!shapeOf(model, shape) || !scene().models.get(target))
        return -1;
    // This reference keeps the shape alive between its deletion and the insertion. The data is
    // passed on, not copied.
    const Ref<ShapeData> moved = scene().models.get(model)->shapes[size_t(shape)];
    Qmi_DeleteShape(model, shape);
    edit(&SceneData::models, target, [&](ModelData &changed) { changed.shapes.push_back(moved); });
    return int(scene().models.get(target)->shapes.size()) - 1;
}

// A missing model gives 0, just as an empty one does.
int Qmi_GetShapeNum(int model)
{
    const ModelData *value = scene().models.get(model);
    return value ? int(value->shapes.size()) : 0;
}

int Qmi_GetShapeType(int model, int shape)
{
    const ShapeData *value = shapeOf(model, shape);
    return value ? int(value->body->kind) : -1;
}

QString Qmi_GetShapeName(int model, int shape)
{
    const ShapeData *value = shapeOf(model, shape);
    return value ? value->name : QString();
}

int Qmi_SetShapeName(int model, int shape, const QString &name)
{
    return editShape(model, shape, [&](ShapeData &value) { value.name = name; }) ? 0 : -1;
}

int Qmi_GetShapeOffset(int model, int shape, Placement &placement)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value)
        return -1;
    placement = value->placement;
    return 0;
}

int Qmi_SetShapeOffset(int model, int shape, const Placement &placement)
{
    const auto place = [&](ShapeData &value) {
        // The former scale is taken in the same step that overwrites it; afterResize needs both.
        const Vec3 former = std::exchange(value.placement, placement).scale;
        const ShapeBody &body = *value.body;
        // Moving or turning alone keeps the body and its computed surface. The second test also
        // catches a body that was built for another size than its placement had.
        if (dependsOnSize(body.kind) && (former != placement.scale || body.size != placement.scale)) {
            // Worked on as a copy, since the body is replaced and not changed.
            ShapeParameters parameters = body.parameters;
            if (auto *sweep = std::get_if<SweepParameter>(&parameters))
                sweep->path = afterResize(std::move(sweep->path), former, placement.scale);
            value.body = std::make_shared<ShapeBody>(body.kind, std::move(parameters), placement.scale);
            refitCoordinates(value);
        }
    };
    // The test for finite numbers comes first, so a placement that fails it never reaches the
    // scene.
    return isFinite(placement) && editShape(model, shape, place) ? 0 : -1;
}

int Qmi_GetShapeBoundary(int model, int shape, BoxFrame frame, Box3 &box)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value)
        return -1;
    const glm::dmat4 matrix = frame == BoxFrame::Parent ? placementMatrix(value->placement) : glm::dmat4(1.0);
    // A shape without a box of its own gets one without extent, at its origin in the chosen frame.
    const Vec3 origin(matrix[3]);
    box = shapeBox(*value, matrix).value_or(Box3{origin, origin});
    return 0;
}

int Qmi_GetShapeOption(int model, int shape, quint32 &option)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value)
        return -1;
    option = value->option;
    return 0;
}

int Qmi_SetShapeOption(int model, int shape, quint32 option)
{
    return editShape(model, shape, [&](ShapeData &value) { value.option = option; }) ? 0 : -1;
}

int Qmi_GetShapeHandleControlSW(int model, int shape, int &move, int &rotate, int &scale)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value)
        return -1;
    move = value->locks[0];
    rotate = value->locks[1];
    scale = value->locks[2];
    return 0;
}

int Qmi_SetShapeHandleControlSW(int model, int shape, int move, int rotate, int scale)
{
    // Has to live until the function returns, so that the edit falls within its lifetime.
    const Unrecorded unrecorded;
    return editShape(model, shape,
                     [&](ShapeData &value) {
                         // Only the lowest three bits are kept, so 9 becomes 1.
                         value.locks[0] = move & 7;
                         value.locks[1] = rotate & 7;
                         value.locks[2] = scale & 7;
                     })
               ? 0
               : -1;
}

// Leaves the shape itself alone. If it is the selected one, only the shape is cleared from the
// selection and the model stays selected.
int Qmi_FixShape(int model, int shape)
{
    if (!shapeOf(model, shape))
        return -1;
    SelectionState &selection = state().selection;
    if (selection.model == model && selection.shape == shape)
        selection.shape = {};
    return 0;
}

// --- Copy buffer

std::function<int(int)> Qmi_CopierOf(int model, int shape)
{
    // An empty function stands for failure; callers test for it before they call.
    if (!shapeOf(model, shape))
        return {};
    const ModelData &value = *scene().models.get(model);
    std::vector<Ref<ShapeData>> pieces;
    // One piece of a wall stands for the whole: all pieces are copied together, in the order given
    // here.
    for (const int piece : piecesOfWall(value, shape))
        pieces.push_back(value.shapes[size_t(piece)]);
    // The function owns an excerpt and the pieces, so it still works after the source has been
    // changed or deleted, and can be called many times.
    return [source = excerpt(scene(), pieces), pieces](int target) {
        if (!scene().models.get(target))
            return -1;
        // Taken anew for each target and before the copies arrive there, so that the mark differs
        // from those already in use.
        const QByteArray mark = unusedWallMark(*scene().models.get(target));
        const int first = copyShapes(state().history, *source, pieces, target);
        // The copies share the new mark and so belong to each other, not to the wall they came
        // from. They lie one after the other from first on.
        for (size_t i = 0; i < pieces.size() && pieces.size() > 1; ++i)
            editShape(target, first + int(i), [&](ShapeData &piece) { piece.blocks[WallPieceBlock] = mark; });
        // A single shape is no wall of several pieces and drops the mark it may have brought
        // along.
        if (pieces.size() == 1)
            editShape(target, first, [](ShapeData &shape) { shape.blocks.erase(WallPieceBlock); });
        return first;
    };
}

int Qmi_CopyShapeToBuffer(int model, int shape)
{
    auto copier = Qmi_CopierOf(model, shape);
    // On failure the buffer keeps what it held before.
    if (!copier)
        return -1;
    state().copies.shape = std::move(copier);
    return 0;
}

int Qmi_PasteShapeFromBuffer(int model) { return state().copies.shape ? state().copies.shape(model) : -1; }

bool Qmi_CheckShapeBuffer() { return bool(state().copies.shape); }

// --- What belongs to a shape without the engine using it

int Qmi_GetShapeExtendBlockData(int model, int shape, int id, QByteArray &data)
{
    // The result is the length in bytes. A missing shape and a missing block both give -1.
    const ShapeData *value = shapeOf(model, shape);
    if (!value)
        return -1;
    const auto found = value->blocks.find(id);
    if (found == value->blocks.end())
        return -1;
    data = found->second;
    return int(data.size());
}

int Qmi_SetShapeExtendBlockData(int model, int shape, int id, const QByteArray &data)
{
    const auto set = [&](ShapeData &value) {
        // Empty data deletes the block, so after this call reading it gives -1 and not a length of
        // 0.
        if (data.isEmpty())
            value.blocks.erase(id);
        else
            value.blocks[id] = data;
    };
    return editShape(model, shape, set) ? 0 : -1;
}

int Qmi_GetShapeAnchor(int model, int shape, QString &url, QString &description)
{
    const ShapeData *value = shapeOf(model, shape);
    // One of the two texts is enough; the other may come back empty.
    if (!value || (value->anchorUrl.isEmpty() && value->anchorText.isEmpty()))
        return -1;
    url = value->anchorUrl;
    description = value->anchorText;
    return 0;
}

int Qmi_GetShapeInline(int model, int shape, QString &url, int &number)
{
    const ShapeData *value = shapeOf(model, shape);
    if (!value || value->inlineUrl.isEmpty())
        return -1;
    url = value->inlineUrl;
    number = value->inlineNumber;
    return 0;
}
