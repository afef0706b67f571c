#pragma once
// How panes look: the colours behind the lines of a plan or an elevation, and how much they show.

#include "engine/basics.h"

#include <QColor>

/// Of the orthographic panes.
QColor Qmi_GetGridColor();
void Qmi_SetGridColor(const QColor &color);
QColor Qmi_GetAxisColor();
void Qmi_SetAxisColor(const QColor &color);

/// The camera's angle, or the width of a parallel view, spans a picture of these proportions (width / height). A wider
/// pane shows as much of its height, and more at the sides. 0, as at the start: it spans any pane.
void Qmi_SetPerspectiveFrame(double proportions);
/// Gives the pane another size, in which it goes on showing all that it shows. The frame then suits that size alone.
void Qmi_ResizePerspective(int width, int height);
/// The view becomes one for a picture of these proportions, which shows all that the pane shows: its angle is the one
/// across the picture, and its own extent has the same proportions. 0 stands for those of the pane.
int Qmi_SpanPicture(int list, int index, double proportions = 0);
/// With `whole` the perspective shows hidden levels like all else, whatever the mode for them.
void Qmi_SetPerspectiveWhole(bool whole);
/// This pane shows these parts although it leaves out what is around them (`Qmi_SetPartsLeftOut`), and in the plan as
/// dark as what is above its floor: the stairs to a storey. Until the next scene.
void Qmi_SetPartsKept(int pane, const std::vector<int> &parts);
/// The `HiddenLevelsMode` by which a pane goes.
int Qmi_GetPartsDispModeIn(int pane);
/// The extent that a view was given, 0 where it follows from the pane. A perspective has one when it was fitted into a
/// pane wider than the frame: its angle spans these proportions then.
Vec2 Qmi_GetOwnExtent(int list, int index);
/// Whether all of the current level lies within the pane, but for what is hidden.
bool Qmi_ShowsWhole(int pane);
