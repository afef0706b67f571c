/*
 * Brings part files, DXF drawings and scene scripts into the open design. Mai_ReadRxFile and
 * Mai_OpenScript hand their reading to importStep, which wraps it in one undo record and cancels
 * that on a negative code. Part files go through readPart and takePartFile, drawings through
 * readDrawing, and both end in inRealSize. Each drawing leaves a summary in leftOut, which the
 * messages use afterwards, so they must be shown before another drawing is read.
 */
#include "main/commands/imports.h"

#include "HostUtil/extendblocks.h"
#include "HostUtil/scenerecords.h"
#include "dialogs/designfiles.h"
#include "dialogs/kvzdlg.h"
#include "engine/loadsave.h"
#include "engine/session.h"
#include "formats/filekinds.h"
#include "main/commands/documentfile.h"
#include "main/commands/recentfiles.h"
#include "main/core/commandform.h"
#include "main/core/networkids.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/core/sceneobject.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/product.h"
#include "main/foundation/settings.h"
#include "main/mainwindow/mainwindow.h"
#include "main/materials/fileselectform.h"
#include "main/shapes/creationsettings.h"
#include "main/uistate/layers.h"
#include "main/uistate/uictl.h"

#include <QFileDialog>
#include <QGuiApplication>
#include <QMessageBox>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace
{
void tellFailure(const QString &path, const QString &reason)
{
    RX_UICTL::ShowStatusMessage(u"読み込みに失敗しました"_s);
    QMessageBox::warning(MainWindow::instance(), u"エラー"_s,
                         u"「%1」の読み込みに失敗しました。\n%2"_s.arg(QFileInfo(path).fileName(), reason));
}

/// Runs `read`, which answers with a `FileCode`, as one step.
int importStep(const QString &path, const QString &caption, const std::function<int()> &read)
{
    // Must be asked before reading, because afterwards the design holds the new parts.
    const bool wasEmpty = isDesignEmpty();
    PRT_ALOC::EndAllocation();
    RX_UICTL::ShowStatusMessage(u"データ読み込み中．．．しばらくお待ち下さい"_s);
    UndoRecord record(QME_UNDO_PLACE_PARTS, caption);
    // The inner function limits the wait cursor to the reading: it is restored on every way out,
    // before a message box can appear.
    const int result = [&] {
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
        const auto restore = qScopeGuard(QGuiApplication::restoreOverrideCursor);
        return read();
    }();
    // The record is cancelled before the window opens. The caller gets a plain -1, as the
    // particular code has been explained to the user by then.
    if (result < 0) {
        record.cancel();
        tellImportFault(path, result);
        return -1;
    }
    if (wasEmpty) // a drawing may lie kilometres from the origin
        fitViewsToLevel();
    record.keep();
    emit events().sceneChanged();
    RX_MAIN::RedrawAllPanes();
    RX_UICTL::ShowStatusMessage(u"読み込みが終了しました"_s);
    if (const QString missing = leftOutOfDrawing(path); !missing.isEmpty())
        QMessageBox::information(MainWindow::instance(), ProductTitle,
                                 u"「%1」の立体の面を読み込みました。\n次のものは読み込めませんでした：\n%2"_s.arg(
                                     QFileInfo(path).fileName(), missing));
    return result;
}

int readPart(int parent, const QString &path)
{
    SceneFile file;
    // The file is first read into memory. A negative code leaves here before takePartFile touches
    // the design.
    if (const int code = CommandForm::ShowCommandFrm([&] { return readModelFile(path, file); }); code < 0)
        return code;
    return takePartFile(parent, std::move(file), path);
}

// Both ways of choosing a part end here. The folder is noted before the import, so it is
// remembered even when the file can't be read.
void importChosen(const QString &path)
{
    RegSetLatestFilePath("PartsDir", QFileInfo(path).path());
    Mai_ReadRxFile(path);
}

void ImportQ3dParts()
{
    // importChosen is passed on as the callback for the chosen file; nothing is imported by this
    // function itself.
    FileSelectForm::showForDragging(FileSelectForm::Model, u"Q3Dパーツを読み込む"_s, RegGetLatestFilePath("PartsDir"),
                                    true, importChosen);
    RX_UICTL::ShowStatusHint(u"パーツを選んで［開く］を押すか、図面の置きたい場所へドラッグしてください"_s);
}

void importDrawingByDialog()
{
    QString path;
    if (DomivaImportDialog(path, RegGetLatestFilePath("PartsDir"), u"3次元DXFを読み込む"_s))
        importChosen(path);
}

void openScriptByDialog()
{
    const QString folder = folderOrDocuments(RegGetLatestFilePath("ScriptDir"));
    const QString path = QFileDialog::getOpenFileName(MainWindow::instance(), u"スクリプトを開く"_s, folder,
                                                      u"スクリプト (*.rxs *.RXS)"_s);
    // A cancelled dialog gives an empty path, and the remembered script folder stays as it was.
    if (path.isEmpty())
        return;
    RegSetLatestFilePath("ScriptDir", QFileInfo(path).path());
    Mai_OpenScript(path);
}

const QString NoSketchConverter = u"SketchUpファイルの変換プログラムがありません。\n"
                                  u"3次元DXFで書き出してから、\n［Q3Dパーツを読み込む］で読み込んでください。"_s;

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.on("OpenScriptMenu", openScriptByDialog);
    actions.on("ImportDataMenu(0)", ImportQ3dParts);
    actions.on("ImportDataMenu(1)", importDrawingByDialog);
    // "ImportDataMenu(2)" stays grey: there is no converter for SketchUp files.
    QObject::connect(&events(), &ProgramEvents::partAdded, &window, [](int part) { CommandForm::SetupNWID(part); });
});
} // namespace

/// What comes from a file is as large as there, whatever size the parts around it have.
static int inRealSize(int part)
{
    // Needs a valid index, so both callers sort out negative codes first. The index is passed
    // through to let them return it directly.
    const SceneObject object = SceneObject::Part(part);
    object.setPlacement(object.fromReal(object.placement()));
    return part;
}

int takePartFile(int parent, SceneFile file, const QString &path)
{
    const int part = Qmi_TakeFile(parent, std::move(file), QFileInfo(path).path());
    if (part < 0)
        return part;
    releaseFromFloorPlan(part);
    // Applies only where the caller asked for another parent than the current one; a part without
    // storeys stays where it was put.
    if (parent != EditSelection.CurrentParts && holdsStoreys(part)) // a house stands beside the others
        Qmi_MoveParts(part, EditSelection.CurrentParts);
    for (const int id : {PhotoBlock, PartsInfoBlock, PartsFixedBlock, PartsMoreInfoBlock})
        copyExPartsInfoHeadToPartsEx(part, id);
    ClearExtendBackImage(part); // it belongs to the design that the part comes from
    // Comes last because the part may have got a new parent above, and the size has to be right
    // among the parts that surround it now.
    return inRealSize(part);
}

namespace
{
// Set anew by each readDrawing, also by one that fails.
QString leftOut; // of the last drawing

QString kindOfEntity(const QString &name)
{
    static const std::map<QString, QString> kinds = {
        {u"3DSOLID"_s, u"3Dソリッド"_s}, {u"BODY"_s, u"3Dソリッド"_s},  {u"REGION"_s, u"リージョン"_s},
        {u"SURFACE"_s, u"サーフェス"_s}, {u"HATCH"_s, u"ハッチング"_s}, {u"LINE"_s, u"線"_s},
        {u"POLYLINE"_s, u"線"_s},        {u"CIRCLE"_s, u"円・円弧"_s},  {u"ARC"_s, u"円・円弧"_s},
        {u"TEXT"_s, u"文字"_s},          {u"DIMENSION"_s, u"寸法"_s},   {u"POINT"_s, u"点"_s}};
    // Only the end of the name has to match, so that variants need no entry of their own:
    // LWPOLYLINE ends with LINE and counts as 線, MTEXT ends with TEXT and counts as 文字.
    const auto known = std::ranges::find_if(kinds, [&](const auto &kind) { return name.endsWith(kind.first); });
    return known != kinds.end() ? known->second : u"その他"_s;
}
} // namespace

int readDrawing(int parent, const QString &path)
{
    std::map<QString, int> found, kinds;
    const int result = Qmi_DXFRead(
        parent, path,
        {Settings::DxfFace.value(), Settings::DxfPoly.value(), Settings::DxfMesh.value(), Settings::DxfUnit.value()},
        &found);
    // Several entity names can share one kind: 3 LINE and 2 LWPOLYLINE become "線 5個".
    for (const auto &[name, count] : found)
        kinds[kindOfEntity(name)] += count;
    QStringList parts;
    for (const auto &[kind, count] : kinds)
        parts += u"%1 %2個"_s.arg(kind).arg(count);
    // Stored before the result is looked at, since tellImportFault needs it just when the reading
    // has failed.
    leftOut = parts.join(u"、");
    return result < 0 ? result : inRealSize(result);
}

// Asking for the kind of file keeps the list of an earlier drawing from being shown after a part
// file.
QString leftOutOfDrawing(const QString &path) { return fileKind(path) == FileDxf ? leftOut : QString(); }

void tellImportFault(const QString &path, int code)
{
    // For a drawing that failed with FileFailed the reason is derived from leftOut: if it names
    // solids or surfaces, the user is told to convert them, otherwise that there are no faces.
    // Other codes get the text of readFault.
    const bool flat = code == FileFailed && fileKind(path) == FileDxf;
    const QString solids =
        leftOut.contains(u"ソリッド") || leftOut.contains(u"サーフェス")
            ? u"3Dソリッドとサーフェスは読み込めません。\nCADでメッシュか3D面に変換してから保存してください。"_s
            : u"この図面には立体の面がありません。線だけの2次元図面は読み込めません。"_s;
    tellFailure(path, flat ? solids : readFault(code));
}

int Mai_ReadRxFile(const QString &path)
{
    const RxFileKind kind = fileKind(path);
    // Refused before importStep, so no undo record is opened for it.
    if (kind == FileSketch) {
        tellFailure(path, NoSketchConverter);
        return -1;
    }
    const int part = importStep(path, u"パーツ配置"_s, [&] {
        // Both readers have the same signature, so the kind merely picks the function. Whatever
        // isn't a DXF is tried as a part file.
        const int added = (kind == FileDxf ? readDrawing : readPart)(MDL_MAIN::GetAllocateParts(), path);
        if (added >= 0) {
            // Name and signal belong inside the step, so that undoing covers them as well. Only
            // the last suffix is dropped: "sofa.v2.dxf" gives "sofa.v2".
            Qmi_SetPartsName(added, QFileInfo(path).completeBaseName());
            emit events().partAdded(added);
        }
        return added;
    });
    if (part >= 0) {
        RX_UICTL::BackToTool();
        PRT_ALOC::SelectPart(part);
    }
    return part;
}

bool Mai_OpenScript(const QString &path)
{
    return importStep(path, u"スクリプト"_s, [&] {
               const int code = Qmi_LoadScript(-1, path);
               // Done within the step too, and only after the script has been loaded without a
               // fault.
               if (code >= 0 && hasReadyHouse())
                   CommandForm::ReloadNWID();
               return code;
           }) >= 0;
}
