#pragma once
// The dialogs that the render settings dialog leads to.

#include "HostUtil/renderdialog.h"
#include "HostUtil/rendersettings.h"

class FieldDialog;

/// The fine settings of the ray tracer. False leaves the settings as they were.
bool editRenderDetails(QWidget *parent, RenderSettings &settings);

enum class RenderAnswer { Cancel, Start, OtherDialog };
/// Several views, each into a file. After a start the choices are in the ini file.
RenderAnswer chooseRenderViews(QWidget *parent, const RenderDialogCall &call, int projection);

/// Shows a dialog whose OK reads "開始(&S)", and which has a button that leads to the other one.
RenderAnswer runRenderDialog(FieldDialog &dialog, const QString &toOtherDialog);
