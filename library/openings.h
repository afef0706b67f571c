#pragma once
// Doors and windows of ready rooms and houses in their walls.

namespace workshop
{
/// All walls below the part through which the door or window passes get an opening of its size: linings, skirting
/// boards, outer walls.
void cutOpenings(int part, int fitting);
} // namespace workshop
