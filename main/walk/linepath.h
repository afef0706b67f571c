#pragma once
// A walk path drawn by clicks in the top view. The perspective shows what is seen from each point as it is set.

namespace Viw_LinePath
{

bool isDrawing();
/// Makes the path of the points so far, without asking. False when nothing was being drawn.
bool EndLinePath();

} // namespace Viw_LinePath
