#pragma once
// What has to hold whenever the user rests: no window but the main one is open, and no button is held.

#include "engine/scene.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/modeset.h"

#include <QApplication>

/// The windows beside the main one in which the user can work, by their titles.
inline QWidgetList otherWindows()
{
    QWidgetList windows = QApplication::topLevelWidgets();
    windows.removeIf([](const QWidget *window) {
        return !window->isVisible() || window == MainWindow::instance() || window->windowType() == Qt::ToolTip;
    });
    std::ranges::sort(windows, {}, &QWidget::windowTitle);
    return windows;
}

/// Empty when all is well.
inline QString amissAtRest()
{
    if (g_UndoInfo.IsRecording() && !g_WalkRecording) // of a walk, until it ends
        return QStringLiteral("an undo record is open");
    if (inMode(ModePartDialog, ModeShapeDialog, ModeLightDialog, ModeViewpointDialog, ModeMaterialDialog,
               ModeVideoOutput, ModeFileBrowser, ModeSensorDialog, ModeRendering, ModeGroupPlacement))
        return QStringLiteral("mode %1 has outlived its window").arg(g_MainMode);
    if (!std::ranges::all_of(PRT_ALOC::Selected(), &SceneObject::exists))
        return QStringLiteral("what is selected is gone");
    if (Qmi_CheckPartsIndex(EditSelection.CurrentParts) < 0)
        return QStringLiteral("the current level is gone");
    if (g_PlacementLayer > 0 && Qmi_CheckPartsIndex(g_PlacementLayer) < 0)
        return QStringLiteral("the placement layer is gone");
    if (QApplication::overrideCursor())
        return QStringLiteral("the pointer of some work is still shown");
    return {};
}
