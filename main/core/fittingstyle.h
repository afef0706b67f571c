#pragma once
// Doors and windows of a floor plan know their room, and follow its style.

#include <QString>

namespace CommandForm
{
/// Dresses the fittings of a room, or of all (-1), as the style dresses rooms of that kind. Those of the façade stay.
void ChangeFittingsByStyle(const QString &styleFile, int room = -1);
} // namespace CommandForm
