#include "main/core/surface.h"

#include "main/core/house.h"
#include "main/core/placement.h"

static std::optional<SceneObject> clicked;

std::optional<SceneObject> selectedSurface()
{
    const std::vector<SceneObject> selected = PRT_ALOC::Selected();
    if (selected.size() != 1 || selected[0].isShape())
        return selected.size() == 1 ? std::optional(selected[0]) : std::nullopt;
    const bool ofRoom =
        clicked && clicked->exists() && isPartWithin(clicked->frame(), selected[0].part) && !isThing(selected[0]);
    return ofRoom ? clicked : std::nullopt;
}

void rememberSurface(int pane, QPointF position)
{
    const auto hit = seenAt(pane, position);
    clicked = hit ? std::optional(SceneObject::Shape(hit->model, hit->shape)) : std::nullopt;
}
