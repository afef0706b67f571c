#pragma once
// The high-quality image: the scene goes into a file, and the ray tracer shows its picture (docs/rendering.md).

#include "main/render/hqoutputform.h"

#include <QStringList>

class MainWindow;

/// Returns when the ray tracer has been started; the main window is hidden until it ends.
void RunRayTrace(MainWindow &window, const HQOutputForm::Choice &choice);

QSize perspectiveSize(MainWindow &window, QSize whenHidden);
QStringList rayTracerArguments(const QString &scene, const HQOutputForm::Choice &choice);
/// What the perspective shows, for a pane of this size. The design stays as it is.
bool writeRayTraceScene(const QString &path, QSize pane);
