/*
 * Walks the tree of parts from a chosen root and turns the shapes that take part into `HleShape`s
 * with surface, matrix and look. `collectShapes` sets the starting matrix and runs one
 * `SceneWalk`, which goes depth first and hands a context from part to child. That context gathers
 * the matrix and the bits from which the categories are worked out, while the walk keeps what all
 * parts share: the awaited start part, the pane's poses and the material numbers. The order of the
 * walk matters, as the start part cuts off what comes before it.
 */
#include "HostUtil/wire/scenewalk.h"

#include "engine/placement.h"
#include "engine/render/shownscene.h"
#include "engine/scene/handles.h"
#include "engine/shapes/shapeedit.h"

namespace
{

constexpr int Deepest = 1000; // levels of the tree, as in the panes

/// What a part hands down to its children.
struct WireSceneContext {
    // Bits add up from the root down. The context goes by value, so a part's bits reach its
    // children but not its siblings.
    quint32 workWord = 0, hiddenWord = 0;
    glm::dmat4 toScene{1.0};
    int depth = 0;
};

std::shared_ptr<const engine::Surface> surfaceOf(const std::shared_ptr<const engine::ShapeBody> &body)
{
    // Shares ownership of the body but points at the surface in it, so the surface lives as long
    // as this pointer.
    if (body->kind != ShapeKind::Polyhedron)
        return {body, &body->surface()};
    // Its normals would tell nothing new, and those of a large mesh take long to compute.
    auto bare = std::make_shared<engine::Surface>();
    bare->mesh = std::get<PolyhedronParameter>(body->parameters).mesh;
    return bare;
}

class SceneWalk
{
public:
    // A start part counts only when the root is 0; -1 means that nothing is awaited and shapes are
    // taken.
    SceneWalk(const WireSelection &selection, HleObject &object)
        : m_selection(selection), m_object(object), m_awaited(selection.rootPart == 0 ? selection.startPart : -1)
    {
        if (selection.asShown)
            m_poses = engine::paneRays(PanePerspective)->pose.poses;
    }

    /// False when the part is not drawn at all.
    bool walk(int part, WireSceneContext context)
    {
        if (Qmi_CheckPartsIndex(part) < 0 || ++context.depth > Deepest)
            return false;
        // Comes before the tests below, so that a start part which is not drawn still lets in the
        // parts after it.
        if (part == m_awaited)
            m_awaited = -1;
        const auto switched = m_poses.shown.find(part);
        if (int type = 0;
            (Qmi_GetPartsDrawType(part, type) >= 0 && type == DrawnNot && Qmi_GetPartsDrawTypeEnabled()) ||
            (switched != m_poses.shown.end() && !switched->second))
            return false;

        // This root is the origin of the drawing, so its own matrix and display value are left
        // out.
        const bool isShownLevel = m_selection.asShown && part == m_selection.rootPart;
        int category = GetWorkPartCategory(part, context.workWord);
        // A switch found here is on, as off has returned above. It overrules the part's own
        // display value, but not a hidden parent.
        if (isShownLevel || switched != m_poses.shown.end())
            category |= context.hiddenWord ? WireHiddenLevels : 0;
        else
            category |= GetHiddenCategory(part, context.hiddenWord);
        if (part > 0 && !isShownLevel)
            context.toScene *= matrixOf(part);

        // Only the shapes of an excluded part are skipped; its children are still walked, as their
        // category can differ.
        if (const int model = Qmi_GetPartsModelIndex(part);
            model >= 0 && m_awaited == -1 && !(category & m_selection.excluded))
            for (int shape = 0; shape < Qmi_GetShapeNum(model); ++shape)
                if (!(m_selection.options & WireShownGroupsOnly) || IsShapeGroupDrawn(model, shape))
                    collect(model, shape, context.toScene);
        for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i)
            walk(Qmi_GetChildPartsIndex(part, i), context);
        return true;
    }

private:
    glm::dmat4 matrixOf(int part) const
    {
        if (const auto posed = m_poses.matrices.find(part); posed != m_poses.matrices.end())
            return posed->second;
        Placement placement;
        Qmi_GetPartsOffset(part, placement);
        return placementMatrix(placement);
    }

    void collect(int model, int number, const glm::dmat4 &toScene)
    {
        const engine::ShapeData &data = *engine::shapeOf(model, number);
        const auto isThere = [](int texture) { return Qmi_GetImageIndex(texture) >= 0; };
        HleShape shape{.surface = surfaceOf(data.body),
                       .toScene = toScene * placementMatrix(data.placement),
                       .smooth = IsSmoothShape(model, number),
                       .allEdgesReal = (m_selection.options & WireAllEdgesReal) != 0,
                       .look = lookOf(data.lookOn(-1, isThere))};
        for (const auto &[face, own] : data.faceLooks)
            shape.faceLooks[face] = lookOf(data.lookOn(face, isThere));
        // An invisible shape still counts when single faces have looks of their own, since those
        // can be visible.
        if (!shape.look.absent || !shape.faceLooks.empty())
            Qwi_AddShape(m_object, std::move(shape));
    }

    HleShape::Look lookOf(const SurfaceLook &look)
    {
        // A texture goes before the colour, so a shape with a texture is drawn even if its colour
        // has opacity 0.
        if (look.texture < 0) {
            const engine::ColorData *colour = engine::scene().colors.get(look.color);
            return {.material = material(-1, look.color), .absent = colour && colour->record.opacity == 0};
        }
        const bool holes = (m_selection.options & WireBlackIsTransparent) && IsTextureBlackTransparent(look.texture);
        return {material(Qmi_GetImageIndex(look.texture), -1), holes};
    }

    /// Shapes that were painted alike have colours of their own with equal values, so the values count.
    int material(int image, int colour)
    {
        // A new pair gets the count so far as its number, unless the colour's values were seen
        // before: if colours 3 and 7 come first and have equal values, both get 0 and the next new
        // one gets 2. Numbers can have gaps but do not clash.
        const auto [known, isNew] = m_materials.try_emplace({image, colour}, int(m_materials.size()));
        if (const engine::ColorData *data = engine::scene().colors.get(colour); isNew && data) {
            const auto &[r, g, b] = data->record.base;
            known->second = m_colours.try_emplace({r, g, b, data->record.opacity}, known->second).first->second;
        }
        return known->second;
    }

    const WireSelection m_selection;
    HleObject &m_object;
    int m_awaited;
    engine::Poses m_poses;
    std::map<std::pair<int, int>, int> m_materials;
    std::map<std::array<double, 4>, int> m_colours;
};
} // namespace

WireResult collectShapes(const WireSelection &selection, HleObject &object)
{
    WireSceneContext level;
    // The walk multiplies in the root's own matrix unless the scene is taken as shown, so it
    // starts from the parent's frame in one case and from the root's in the other. A negative
    // parent becomes part 0.
    const int around =
        selection.asShown ? selection.rootPart : std::max(Qmi_GetParentPartsIndex(selection.rootPart), 0);
    if (Qmi_CheckPartsIndex(around) == 0)
        level.toScene = engine::viewMatrix(around, around);
    // Only the root's answer counts; a child that is not drawn just ends its branch.
    if (!SceneWalk(selection, object).walk(selection.rootPart, level))
        return WireNoRoot;
    return object.shapes.empty() ? WireNothingToDraw : WireDone;
}

bool IsSmoothShape(int model, int shape)
{
    const auto kind = ShapeKind(Qmi_GetShapeType(model, shape));
    if (PolygonParameter parameter; kind == ShapeKind::Polyhedron)
        return Qmi_GetPolygonParameter(model, shape, parameter) >= 0 && parameter.smooth;
    return kind == ShapeKind::Sphere || kind == ShapeKind::Cylinder || kind == ShapeKind::Ring;
}

bool IsShapeGroupDrawn(int model, int shape)
{
    quint32 option = 0;
    if (Qmi_GetShapeOption(model, shape, option) < 0)
        return false;
    // The top byte holds the groups, one bit each. A shape in none is drawn; one in 0x01000000 is
    // not when the pane's option is 0xFE000000.
    const quint32 groups = option & 0xFF000000;
    return groups == 0 || (groups & quint32(Qmi_GetDrawOption(GroupsInPerspective)));
}

bool IsTextureBlackTransparent(int texture)
{
    TextureMapping mapping;
    return Qmi_GetTextureInfo(texture, mapping) >= 0 && (mapping.flags & TextureBlackIsClear);
}

int GetHiddenCategory(int part, quint32 &word)
{
    // The bit stays in the word, so what lies below a hidden part is hidden whatever its own
    // value.
    if (int display = 0; Qmi_GetPartsDisp(part, display) >= 0 && display == 0)
        word |= 1;
    return word & 1 ? WireHiddenLevels : 0;
}

int GetWorkPartCategory(int part, quint32 &word)
{
    enum : quint32 {
        InHouse = 0x01,
        InRoof = 0x04,
        InKind7 = 0x08,
        InInterior = 0x10,
        InShell = 0x20,
        InKind15 = 0x40,
        InOwnPart = 0x10000000,
        InFitting = 0x20000000,
        Placed = 0x80000000, // no work part, but within the house
    };
    static const std::map<int, quint32> kindsOfFloorPlan = {{1, InInterior}, {4, InRoof},  {6, InShell},
                                                            {7, InKind7},    {9, InHouse}, {15, InKind15}};
    int id = -1, flags = -1;
    Qmi_GetWorkPartsID(part, id, flags);
    // The ID 0x10000009 has source 1 and, in its low 16 bits, kind 9, so it sets `InHouse`.
    const int source = id >> 28 & 3;
    if (id == -1)
        word |= word & InHouse ? quint32(Placed) : 0;
    else if (const auto kind = kindsOfFloorPlan.find(id & 0xFFFF); source == 1 && kind != kindsOfFloorPlan.end())
        word |= kind->second;
    else if (flags & FittingFlag) // whoever made it: its leaves and sashes are no furniture
        word |= InFitting;
    else if (source == 0)
        word |= InOwnPart;

    if (word == 0)
        return WirePlacedParts;
    if (!(word & Placed))
        return word & InShell ? WireHouseShell : word & InKind15 ? WireWorkKind15 : word & InHouse ? WireHouse : 0;
    // Fittings come first, so a door leaf with `InFitting`, `InInterior` and `Placed` set still
    // belongs to the house.
    return word & InFitting    ? WireHouse
           : word & InRoof     ? WireOnRoof
           : word & InInterior ? WireInInterior
                               : WirePlacedParts;
}
