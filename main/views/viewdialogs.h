#pragma once
// The small modal dialogs of the viewpoint menu.

#include "main/core/camera.h"

class QWidget;
struct NumberSetting;

namespace Viw_NameForm
{
/// Keeps the camera under a name, as a new viewpoint or in the place of the one of that name. With `chosen`, that
/// viewpoint may be overwritten and renamed too. Gives the viewpoint, -1 when cancelled.
int Execute(QWidget *owner, const Camera &camera, int chosen = -1);
} // namespace Viw_NameForm

namespace Viw_OtherForm
{
/// All registered and fixed viewpoints, with a preview in the pane.
void Execute(QWidget *owner);
} // namespace Viw_OtherForm

namespace Viw_RemoveForm
{
void RemoveView(QWidget *owner);
} // namespace Viw_RemoveForm

/// For a dialog that shows its choices in the perspective: moves it out of the way where there is room.
void placeBesidePerspective(QWidget &dialog);

/// Tells the steps of an input by clicks, unless the user has switched this off in the setting.
/// "%1" in the text stands for the name of the top view. False when cancelled.
bool explainClicks(const QString &title, const QString &text, const NumberSetting &setting);
