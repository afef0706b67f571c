#pragma once
// The perspective as people with another colour vision or with a cataract see it.

class QWidget;

// Draw options
constexpr int ColourVisionOption = 0x30000; // 0 off, 1 P type, 2 D type
constexpr int CataractOption = 0x30001;     // 0 off, up to 255

namespace Env_SimForm
{
/// The pane shows each choice at once; cancelling gives false and the former picture.
bool Execute(QWidget *owner);
} // namespace Env_SimForm
