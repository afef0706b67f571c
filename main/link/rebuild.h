#pragma once
// The floor plan's script becomes the house. Where one stands already, old and new parts are matched by their network
// ids, and what the user has done in 3D goes over to the new ones. A refused script changes nothing.

#include "main/link/arrival.h"

namespace CommandForm
{
enum class Built { Refused, Anew, Again };
Built ProcScript(const PlanScript &script);

/// The floor-plan program knows all parts that are there now. Only these can be missing from its script on purpose;
/// what is placed later outlives a rebuild.
void notePartsAsKnown();
void forgetKnownParts();

/// The outer shapes of the script take the place of those of the same parts. False when it is refused.
bool ProcExteriorChange(const QByteArray &script);
} // namespace CommandForm
