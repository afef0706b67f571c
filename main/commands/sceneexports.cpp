// The design as a file for other programs: a scene for the ray tracer, and a plan or an elevation for CAD.
#include "controls/fielddialog.h"
#include "controls/savefiledialog.h"
#include "dialogs/designfiles.h"
#include "engine/scene.h"
#include "main/commands/recentfiles.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/output/linedrawings.h"
#include "main/render/raytrace.h"
#include "main/uistate/uictl.h"

#include <QComboBox>
#include <QGridLayout>
#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace
{
/// Empty when the user has cancelled.
QString askForFile(MainWindow &window, const QString &title, const QString &type, const QString &ending)
{
    const QString folder = folderOrDocuments(RegGetLatestFilePath("ExportDir")) + u'/';
    const QString path = SaveFileDialog(&window, title, folder, {u"%1 (*.%2)"_s.arg(type, ending)}).ask();
    if (!path.isEmpty())
        RegSetLatestFilePath("ExportDir", QFileInfo(path).path());
    return path;
}

void tellOutcome(MainWindow &window, const QString &title, const QString &path, bool written)
{
    const QString name = QFileInfo(path).fileName();
    if (written)
        RX_UICTL::ShowStatusMessage(u"「%1」に出力しました"_s.arg(name));
    else
        QMessageBox::warning(
            &window, title,
            u"「%1」に出力できませんでした。\n保存先とディスクの空き容量を確認してください。"_s.arg(name));
}

void exportRenderScene(MainWindow &window)
{
    const QString title = u"レンダリング用ファイル出力"_s;
    RX_MAIN::CloseAllToolWindows();
    const QString path = askForFile(window, title, u"レンダリング用ファイル"_s, u"rxb"_s);
    if (!path.isEmpty())
        tellOutcome(window, title, path, writeRayTraceScene(path, perspectiveSize(window, HQOutputForm::Largest)));
}

void exportCadDrawing(MainWindow &window)
{
    const QString title = u"CADデータ出力"_s;
    const QStringList views{u"上面図"_s, u"東立面図"_s, u"西立面図"_s, u"南立面図"_s, u"北立面図"_s};
    int view = PlanView;
    bool jwCad = false;

    FieldDialog dialog(&window);
    dialog.setWindowTitle(title);
    QGridLayout *grid = fieldGrid();
    addRow(grid, u"図面(&V)"_s, dialog.fields().list(views, [&] { return view; }, [&](int to) { view = to; }));
    addRow(grid, u"形式(&F)"_s, dialog.fields().either(u"DXF"_s, u"JWC"_s, jwCad));
    auto *content = new QVBoxLayout;
    content->addLayout(grid);
    dialog.setContent(content, true);
    if (!dialog.Execute())
        return;
    const QString path = askForFile(window, title, u"CADデータ"_s, jwCad ? u"jwc"_s : u"dxf"_s);
    if (path.isEmpty())
        return;

    int drawing = 0;
    WireResult result = RX_PRINT::CreatePlanElevationWire(
        {.part = EditSelection.CurrentParts,
         .layer = -1,
         .view = PlanElevationView(view),
         .excluded = Qmi_GetPartsDispMode() != HiddenLevelsDrawn ? WireHiddenLevels : 0,
         .progress = true},
        drawing);
    if (result == WireDone)
        result = OutputWireDataToDXF(drawing, path, {.format = jwCad ? WireDxfOptions::JwCad : WireDxfOptions::Dxf});
    RX_PRINT::DeleteWire(drawing);
    if (result == WireNoRoot || result == WireNothingToDraw)
        QMessageBox::warning(&window, title, u"出力対象がありません"_s);
    else if (result != WireCancelled)
        tellOutcome(window, title, path, result == WireDone);
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("ExportDataMenu(2)", [&window] { exportRenderScene(window); });
    actions.on("ExportDataMenu(3)", [&window] { exportCadDrawing(window); });
});
} // namespace
