#include "main/core/surface.h"

#include "main/core/dividedwall.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"

#include <algorithm>

static std::optional<PickHit> clicked;

static const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] { clicked.reset(); });
});

static SceneObject shapeOf(const PickHit &hit) { return SceneObject::Shape(hit.model, hit.shape); }

std::optional<SceneObject> selectedSurface()
{
    const std::vector<SceneObject> selected = PRT_ALOC::Selected();
    if (selected.size() != 1 || selected[0].isShape())
        return selected.size() == 1 ? std::optional(selected[0]) : std::nullopt;
    const bool ofRoom =
        clicked && shapeOf(*clicked).exists() && isPartWithin(clicked->part, selected[0].part) && !isThing(selected[0]);
    return ofRoom ? std::optional(shapeOf(*clicked)) : std::nullopt;
}

std::optional<PickHit> clickedPlace()
{
    const std::optional<SceneObject> surface = selectedSurface();
    if (!surface || !clicked || !shapeOf(*clicked).exists())
        return {};
    const std::vector<SceneObject> pieces = withAllPieces({*surface});
    return std::ranges::count(pieces, shapeOf(*clicked)) > 0 ? clicked : std::nullopt;
}

void rememberSurface(int pane, QPointF position) { clicked = touchedAt(pane, position); }
