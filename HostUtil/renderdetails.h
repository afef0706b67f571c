#pragma once
// The dialogs that the render settings dialog leads to.

#include "HostUtil/renderdialog.h"
#include "HostUtil/rendersettings.h"

#include <functional>

class FieldDialog;
class RenderService;

/// The fine settings of the ray tracer, or of the service. False leaves the settings as they were.
bool editRenderDetails(QWidget *parent, RenderSettings &settings);

enum class RenderAnswer { Cancel, Start, OtherDialog, Test };
/// Several views, each into a file. After a start the choices are in the ini file.
RenderAnswer chooseRenderViews(QWidget *parent, const RenderDialogCall &call, int projection, QSize picture,
                               const RenderService &service);

/// The frame that tells the service's points for the pixels, and follows the dialog's fields.
QWidget *pointsFrame(FieldDialog &dialog, const RenderService &service, std::function<qint64()> pixels);

/// Shows a dialog whose OK reads "開始(&S)", and which has a button that leads to the other one.
RenderAnswer runRenderDialog(FieldDialog &dialog, const QString &toOtherDialog);
