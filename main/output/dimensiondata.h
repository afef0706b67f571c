#pragma once
// The dimension lines of the plan and the elevations, as the floor-plan program has sent them last.

#include <QByteArray>

/// The sides are those of the site.
enum PlanElevationView { PlanView = 0, EastElevation = 1, WestElevation = 2, SouthElevation = 3, NorthElevation = 4 };

namespace CommandForm
{
/// For the command link. Numbers that name no view are passed over. Another design begins without any.
void SetDimensionData(int view, const QByteArray &block);
/// Empty when there is none.
QByteArray GetDimensionData(int view);
} // namespace CommandForm
