/*
 * Writes the scene as the perspective pane shows it into a work file and starts the external
 * program qmrender on it. The menu command asks for size and sound; RunRayTrace then looks up the
 * program, switches to ModeRendering, has the scene written and hands the argument list to
 * RunExternalJob. The mode serves as a lock against a second start, so once it is set, both a
 * failed write and the end of the job must go through backTo with the mode that was current
 * before.
 */
#include "main/render/raytrace.h"

#include "engine/engineaside.h"
#include "engine/files.h"
#include "engine/lights.h"
#include "engine/scene.h"
#include "main/core/camera.h"
#include "main/foundation/events.h"
#include "main/foundation/workfolder.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/render/externaljob.h"
#include "main/render/renderflags.h"
#include "main/uistate/uictl.h"
#include "main/views/actionview.h"
#include "main/views/displaymodes.h"

#include <QApplication>
#include <QFileInfo>
#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace
{
const QString Subject = u"高画質イメージ"_s;

void backTo(MainMode mode, const QString &status)
{
    Qmi_SetCurrentLight(-1);
    RX_UICTL::ChangeMode(mode);
    RX_MAIN::RedrawAllPanes();
    RX_UICTL::ShowStatusMessage(status);
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("RaytraceFileMenu", [&window] {
        // ModeRendering lasts until the job's callback, so choosing the menu item again meanwhile
        // ends here.
        if (g_MainMode == ModeRendering)
            return;
        RX_MAIN::CloseAllToolWindows();
        if (const auto choice = HQOutputForm::Execute(&window, perspectiveSize(window, HQOutputForm::Largest)))
            RunRayTrace(window, *choice);
    });
});
} // namespace

QSize perspectiveSize(MainWindow &window, QSize whenHidden)
{
    const QSize size = window.panes().pane(PanePerspective)->size();
    // A pane of 2 pixels or less in either direction counts as hidden, so RunRayTrace can take its
    // 2 x 2 frame off without reaching zero.
    return window.panes().isShown(PanePerspective) && size.width() > 2 && size.height() > 2 ? size : whenHidden;
}

QStringList rayTracerArguments(const QString &scene, const HQOutputForm::Choice &choice)
{
    // The picture's size is the chosen one, while the scene file is written for the pane's size.
    QStringList arguments{scene, u"-w"_s, QString::number(choice.size.width()), u"-h"_s,
                          QString::number(choice.size.height())};
    // The file is checked now and not only in the dialog; if it is gone or hidden, the job runs
    // without a sound.
    if (const QFileInfo sound(choice.soundFile); choice.playSound && sound.isFile() && !sound.isHidden())
        arguments << u"-s"_s << choice.soundFile;
    // An option at 0 or below adds nothing. Cataract at 2 adds the two arguments -fx and
    // CATARACTLV=2.
    for (const auto &[option, name] : {std::pair(Cataract, u"CATARACTLV"_s), std::pair(ColourVision, u"COLORSENSE"_s)})
        if (const int value = Qmi_GetDrawOption(option); value > 0)
            arguments << u"-fx"_s << u"%1=%2"_s.arg(name).arg(value);
    return arguments;
}

bool writeRayTraceScene(const QString &path, QSize pane)
{
    RX_MAIN::SetWallDisplayAttributes();
    // Lives until the return, so it spans the offsets, marks and display mode that are set below
    // for the file alone.
    const EngineAside forTheFile;
    ActionView::ApplyActionViewOffsets();
    SetCeilingRenderFlags(EditSelection.CurrentParts);
    SetNoLightShield(0);
    Qmi_SetCurrentDispMode(roofsInPerspective());
    // Rooms are written with whole faces and divided again afterwards, also when writing failed;
    // that is why the result is kept and not returned at once.
    RX_MAIN::FindHouseStructureParts(false);
    Qmi_SetExtEnv(ItemWrittenGroups, Qmi_GetDrawOption(GroupsInPerspective));
    const int result = Qmi_RaytraceFileOut(EditSelection.CurrentParts, path, pane.width(), pane.height());
    RX_MAIN::FindHouseStructureParts(true);
    return result == 0;
}

void RunRayTrace(MainWindow &window, const HQOutputForm::Choice &choice)
{
    // Comes before the mode and the cursor change, so that nothing has to be undone when there is
    // no program.
    const QString program = programForJob(window, u"qmrender"_s, Subject);
    if (program.isEmpty())
        return;
    const MainMode mode = g_MainMode;
    RX_UICTL::ChangeMode(ModeRendering);
    RX_UICTL::ShowStatusMessage(Subject + u"ファイル作成準備中．．．しばらくお待ち下さい"_s);
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const QString folder = workFolder(), scene = folder + u"/~rayfile.rxb"_s;
    // Added to the chosen size and taken off whatever comes back: a shown pane of 640 x 480 gives
    // 638 x 478, a hidden one exactly the chosen size.
    const QSize frame(2, 2);
    const bool written =
        !folder.isEmpty() && writeRayTraceScene(scene, perspectiveSize(window, choice.size + frame) - frame);
    // Before the message box, which would otherwise come up under the wait cursor.
    QApplication::restoreOverrideCursor();
    if (!written) {
        backTo(mode, {});
        QMessageBox::warning(&window, Subject,
                             u"作業ファイルを作成できませんでした。\nディスクの空き容量を確認してください。"_s);
        return;
    }
    RX_UICTL::ShowStatusMessage(Subject + u"結果を表示します"_s);
    // The callback holds the former mode by value, since this function has returned by the time
    // the job ends.
    RunExternalJob(window, {RayTraceJob, u"レンダー"_s, program, rayTracerArguments(scene, choice)},
                   [mode](bool succeeded) { backTo(mode, succeeded ? Subject + u"を終了しました"_s : QString()); });
}
