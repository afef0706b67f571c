#pragma once
// The programs that make a presentation board of the design. Up to three stand in the settings key "PNO", as
// "Name0", "ExePath0" and "DataFolder0" and so on; the last kind lays out the board itself.

class Link;

bool hasBoardProgram();

namespace CommandForm
{
/// Lets the user choose one, writes its material and starts it.
bool PNO3D(Link &link);
} // namespace CommandForm
