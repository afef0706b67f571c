#pragma once
// The range of a view that is marked for output. This edition has no command that begins to mark one.

namespace OutPutRange
{
/// The pictures for printing leave its folder in the work folder; that never fails.
void Reset();
} // namespace OutPutRange
