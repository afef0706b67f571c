#pragma once
// Asks for a season, an hour and a prefecture, and gives the angles of the sun there.

class QWidget;

namespace Lit_SunDirect
{
/// In degrees. False, and both as they were, after Cancel.
bool Execute(QWidget *owner, double &direction, double &elevation);
} // namespace Lit_SunDirect
