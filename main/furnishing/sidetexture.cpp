// Ctrl+T edits the texture of the surface that was clicked, as far as one would go that is dropped there.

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
/// Walls, floors and ceilings that run on into other rooms are divided there.
MaterialTarget sideAt(const PickHit &hit)
{
    if (const auto room = roomOfSlabAt(hit))
        return MaterialTarget::Face(hit.model, hit.shape, patchOf(*room));
    const auto side = MaterialTarget::Face(hit.model, hit.shape, hit.face);
    if (!isWallShape(hit.model, hit.shape))
        return Qmi_GetPrimitiveTexture(hit.model, hit.shape, hit.face) >= 0
                   ? side
                   : MaterialTarget::Shape(hit.model, hit.shape);
    const DropInfo stretch = wallSidesAt(hit, Reach::Face).front();
    const std::vector<int> pieces = piecesWithin(wholeWall(hit.part, hit.shape), stretch.from, stretch.to);
    if (pieces.empty())
        return side;
    const WallBody wall(wholeWall(hit.part, pieces.front()));
    const Vec3 point = transformed(matrixBetween(asLevel(EditSelection.CurrentParts), 0), hit.point);
    const double place = wall.inWall(glm::dvec2(point)).x / wall.length + 0.5;
    return MaterialTarget::Face(hit.model, pieceAt(wall.wall, std::clamp(place, stretch.from, stretch.to)), hit.face);
}

bool editSide(const PickHit &hit)
{
    const MaterialTarget side = sideAt(hit);
    const auto divided = Qmi_Snapshot();
    return Tex_MainForm::Execute(side) && Qmi_Snapshot()->models.get(hit.model) != divided->models.get(hit.model);
}

void editSelectedTexture()
{
    const std::optional<SceneObject> surface = selectedSurface();
    if (!surface && EditSelection.SelectedParts < 0)
        return;
    RX_MAIN::ShowCommandGuide("SetTexture");
    if (!surface) {
        Tex_MainForm::Execute(MaterialTarget::Part(EditSelection.SelectedParts));
    } else if (const auto place = clickedPlace()) {
        UndoRecord record(QME_UNDO_SHAPE_TEXTURE, u"テクスチャ設定"_s);
        if (editSide(*place))
            record.keep();
    } else {
        Tex_MainForm::Execute(MaterialTarget::Shape(surface->model, surface->shape));
    }
}

const AreaCommands commands([](Actions &actions, MainWindow &) {
    actions.on("EditAttributeSubMenu(2)", editSelectedTexture);
});
} // namespace
} // namespace Furnishing
