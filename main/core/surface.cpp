/*
 * Remembers the last place clicked and, while a room is selected, offers the clicked surface in
 * its stead. The click is recorded before the selection changes and checked against the selection
 * at each query, so a stale one yields nothing.
 */
#include "main/core/surface.h"

#include "main/core/dividedwall.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"

#include <algorithm>

namespace
{
struct Clicked {
    PickHit place;
    // Initialised from the place, which must therefore be declared first.
    SceneObject shape = SceneObject::Shape(place.model, place.shape); // which may get another number
};
std::optional<Clicked> clicked;
} // namespace

static const AreaCommands commands([](Actions &, MainWindow &window) {
    // A hit in the former design must not be matched with parts of the new one.
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] { clicked.reset(); });
});

std::optional<SceneObject> selectedSurface()
{
    const std::vector<SceneObject> selected = PRT_ALOC::Selected();
    if (selected.size() != 1 || selected[0].isShape())
        return selected.size() == 1 ? std::optional(selected[0]) : std::nullopt;
    const bool ofRoom = clicked && clicked->shape.isShape() && clicked->shape.exists() &&
                        isPartWithin(clicked->place.part, selected[0].part) && !isThing(selected[0]);
    return ofRoom ? std::optional(clicked->shape) : std::nullopt;
}

std::optional<PickHit> clickedPlace()
{
    const std::optional<SceneObject> surface = selectedSurface();
    // The click may have met another piece of a divided surface, so all its pieces are compared.
    if (!surface || !clicked || std::ranges::count(withAllPieces({*surface}), clicked->shape) == 0)
        return {};
    PickHit place = clicked->place;
    // The hit still holds the number from the time of the click.
    place.shape = clicked->shape.shape;
    return place;
}

void rememberSurface(int pane, QPointF position)
{
    const std::optional<PickHit> seen = touchedAt(pane, position);
    clicked = seen ? std::optional(Clicked{*seen}) : std::nullopt;
}
