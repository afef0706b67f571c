/*
 * Lets the engine fit the plans to the whole level and compares the result with the view before,
 * to learn whether they had been fitted. The former view is put back where it has to stay.
 */
#include "main/mainwindow/planfit.h"

#include "engine/panelook.h"
#include "engine/views.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

/// What the plan and the elevations show.
struct PlanView {
    // The initializers ask the engine, so creating a PlanView records the view of that moment.
    Vec3 center = Qmi_GetTheCenter();
    double unitFactor = Qmi_GetUnitFactor();

    void apply() const
    {
        Qmi_SetTheCenter(center);
        Qmi_SetUnitFactor(unitFactor);
    }
};

bool arePlansFitted()
{
    const PlanView now;
    Qmi_ViewWholeOrthogonal(WholeLevel);
    const PlanView fitted;
    now.apply();
    return now.center == fitted.center && now.unitFactor == fitted.unitFactor;
}

bool arePlansWhole()
{
    return std::ranges::all_of(std::array{PaneFront, PaneSide, PaneTop},
                               [](int pane) { return Qmi_GetScreenSize(pane).width() <= 1 || Qmi_ShowsWhole(pane); });
}

} // namespace

void keepPlansFitted(const std::function<void()> &resizePanes)
{
    // Both answers must be taken before the sizes change.
    const bool fitted = arePlansFitted(), whole = arePlansWhole();
    resizePanes();
    // A view that was whole without filling its pane is left alone, unless the new sizes cut it
    // off.
    if (fitted || (whole && !arePlansWhole()))
        Qmi_ViewWholeOrthogonal(WholeLevel);
}

void refitPlans()
{
    constexpr double Rounding = 1; // mm
    const PlanView saved;
    Qmi_ViewWholeOrthogonal(WholeLevel);
    const Vec3 aside = Qmi_GetTheCenter() - saved.center; // the height depends on whether the roofs were shown
    // Only the horizontal distance counts: 3 and 4 mm aside make 5, and the saved view returns. Up
    // to 1 mm the fitted one stays.
    if (std::hypot(aside.x, aside.y) > Rounding)
        saved.apply();
}
