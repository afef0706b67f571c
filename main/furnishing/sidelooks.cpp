// 色設定 and テクスチャ設定 are about the surface that was clicked, as far as a material would go that is dropped
// there.

#include "engine/data/scenedata.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/fittings.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/core/surface.h"
#include "main/core/undoinfo.h"
#include "main/core/wallplan.h"
#include "main/foundation/state.h"
#include "main/furnishing/laying.h"
#include "main/furnishing/sides.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/materialdialogs.h"
#include "main/uistate/uictl.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Furnishing
{
namespace
{
/// What one edits where one has clicked.
struct Side {
    MaterialTarget surface;
    DressedAlong along;
};

/// Of a wall the piece that was clicked.
MaterialTarget surfaceIn(const std::vector<MaterialTarget> &surfaces, const PickHit &hit)
{
    // Needs at least one surface, which sideAt has checked.
    MaterialTarget surface = surfaces.front();
    if (surfaces.size() > 1) {
        const WallBody wall(wholeWall(hit.part, surface.shape));
        const Vec3 point = transformed(matrixBetween(asLevel(EditSelection.CurrentParts), 0), hit.point);
        // inWall measures from the middle of the wall, pieceAt wants a share from its left end. On
        // a wall of 4000, a point 1000 to the right gives 0.25 + 0.5 = 0.75.
        const int piece = pieceAt(wall.wall, wall.inWall(glm::dvec2(point)).x / wall.length + 0.5);
        // A piece that isn't among the surfaces would not be dressed by a drop either, so the
        // first one stays.
        if (std::ranges::count(surfaces, piece, &MaterialTarget::shape) > 0)
            surface.shape = {surface.model, piece};
    }
    return surface;
}

/// As far as a material would go that is dropped there.
Side sideAt(const PickHit &hit, bool texture)
{
    const std::vector<DropInfo> targets = surfaceAt(hit, texture);
    const std::vector<MaterialTarget> there = surfacesOf(targets.front());
    // Nothing to dress as a whole, so the clicked face is edited alone and nothing goes along with
    // it.
    if (there.empty())
        return {MaterialTarget::Face(hit.model, hit.shape, hit.face), {}};
    Side side{surfaceIn(there, hit), {}};
    if (!side.surface.isFace()) {
        const bool looksOtherwise =
            wornMaterial(MaterialTarget::Face(hit.model, hit.shape, hit.face)) != wornMaterial(side.surface);
        // A face with a look of its own is edited by itself; -1 stands for the whole shape.
        side.surface.face = looksOtherwise ? hit.face : -1;
        return side;
    }
    // The clicked target always belongs to it. Another one joins only when at least one of its
    // surfaces wears the same material, and only those surfaces go along.
    std::vector<DropInfo> alike{targets.front()};
    for (size_t i = 1; i < targets.size(); ++i) {
        const size_t before = side.along.beside.size();
        std::ranges::copy_if(
            surfacesOf(targets[i]), std::back_inserter(side.along.beside),
            [&](const MaterialTarget &other) { return wornMaterial(other) == wornMaterial(side.surface); });
        if (side.along.beside.size() > before)
            alike.push_back(targets[i]);
    }
    // Holds its own copy of the list, since it is called after this function has returned.
    side.along.through = [alike] { return facesThrough(alike); };
    return side;
}

/// A step that only divided a wall or a slab is none.
void editAt(const PickHit &place, bool texture)
{
    UndoRecord record(texture ? QME_UNDO_SHAPE_TEXTURE : QME_UNDO_SHAPE_COLOR,
                      texture ? u"テクスチャ設定"_s : u"色設定"_s);
    const auto [surface, along] = sideAt(place, texture);
    // Taken after sideAt, which may already have divided a wall or slab, so the comparison sees
    // only what the dialog has changed.
    const auto divided = Qmi_Snapshot();
    if ((texture ? Tex_MainForm::Execute(surface, along) : editColor(surface, along)) &&
        !Qmi_Snapshot()->isSame(*divided))
        record.keep();
}

void editSelectedColor()
{
    const std::optional<SceneObject> surface = selectedSurface();
    // The clicked place goes first, because it can lead to a single face or to a whole side.
    // Without one the selected shape is edited as a whole.
    if (const auto place = clickedPlace())
        editAt(*place, false);
    else if (surface)
        editColor(MaterialTarget::Shape(surface->model, surface->shape));
}

void editSelectedTexture()
{
    const std::optional<SceneObject> surface = selectedSurface();
    if (!surface && EditSelection.SelectedParts < 0)
        return;
    RX_MAIN::ShowCommandGuide("SetTexture");
    // No single surface is selected, so the texture is for the whole part; the check above made
    // sure that there is one.
    if (!surface)
        Tex_MainForm::Execute(MaterialTarget::Part(EditSelection.SelectedParts));
    else if (const auto place = clickedPlace())
        editAt(*place, true);
    else
        Tex_MainForm::Execute(MaterialTarget::Shape(surface->model, surface->shape));
}

const AreaCommands commands([](Actions &actions, MainWindow &) {
    actions.on("EditAttributeSubMenu(1)", editSelectedColor);
    actions.on("EditAttributeSubMenu(2)", editSelectedTexture);
});
} // namespace
} // namespace Furnishing
