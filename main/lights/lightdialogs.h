#pragma once
// The windows in which lights are set. The panes follow every change, and a drag in them moves the chosen light.

class QDialog;

namespace LIT_MAIN
{
/// All lights of the design, with this one chosen. Within a part, only the sun and its fill light.
void OpenLightDialog(int light = 0);
/// The same on one page, with a list that drops down and levels of red, green and blue. No menu opens it.
void openSingleListDialog();

/// The light-moving mode of the light palette.
void SetLightEditMode(bool on);
} // namespace LIT_MAIN

namespace PartsLightForm
{
/// Opens the window that tells whether the part has a light, and which.
QDialog *Execute(int part);
} // namespace PartsLightForm
