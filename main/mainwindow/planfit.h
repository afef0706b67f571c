#pragma once
// Plans and elevations go on showing the whole when their panes change.

#include <functional>

/// Gives the panes other sizes. What filled them does so afterwards, and what was whole there is not cut off.
void keepPlansFitted(const std::function<void()> &resizePanes);
/// After opening: what was whole when it was saved fills the panes that are shown now.
void refitPlans();
