#pragma once
// Packs change much at once: the inside of the house or of one room, its outside, or the time of day. A pack is a
// picture, and the file that the list "stylewith.qwm" beside it pairs with that.

#include <QString>
#include <functional>

namespace Furnishing
{

/// The floor-plan program builds the outside anew for a style. Its link sets this while there is one to ask; the step
/// is open. Without it, walls and roofs only change their materials.
inline std::function<bool(const QString &styleFile)> g_ChangeExteriorStyle;

} // namespace Furnishing
