#pragma once
// Going from one step of work to another: each opens its palette, and sets floors, mode, panes and camera.
// What is current is told by main/core/currentstep.h.

#include <QString>

struct NaviStep;

/// As a click on it; nothing happens for a step that is grey.
void Mai_SelectNavi(const QString &code);
/// No step is current, and what the last one has switched on is off.
void ResetNaviSelection();
/// Only marks the step of walking and makes it current.
void Mai_SelectWalkNavi();
/// The exterior check, with drags that go round the house; with `lap` the camera goes round it once by itself.
void OuterNaviSelect(bool lap = false);

/// Unfolds the panel and tells whether there are parts of a floor plan. With `reset` these are shown whole.
bool Mai_ShowNavi(bool reset);
namespace RX_MAIN
{
void ToggleNaviPanel();
}

bool canSelect(const NaviStep &step);
/// What the design or the installation lacks for the step, as the user is told; empty when nothing.
QString whatIsLacking(const NaviStep &step);
