#pragma once
// The perspective as people with another colour vision or with a cataract see it.

class QWidget;

// Draw options

namespace Env_SimForm
{
/// The pane shows each choice at once; cancelling gives false and the former picture.
bool Execute(QWidget *owner);
} // namespace Env_SimForm
