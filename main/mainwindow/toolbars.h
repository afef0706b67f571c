#pragma once
// The toolbars of the main window as data. Buttons are the actions of the menus, so nothing has to be kept in step.

#include "controls/toolbar.h"
#include "main/mainwindow/actions.h"

enum class ToolbarId {
    Main,
    Modeling,  // the column at the right
    FrontBack, // in the pane of the front, and so on
    LeftRight,
    PlanMouse,
    TopPath,
    Perspective,
    PerspectiveLight,
};

/// Numbers of items of the main toolbar that other areas fill.
enum MainToolbarItem { ViewListItem = 41, ViewSpinItem = 42 };

/// A new bar with the items of that toolbar; `actions` get their pictures.
Bar3DKV3 *makeToolbar(ToolbarId id, Actions &actions, QWidget *parent);
