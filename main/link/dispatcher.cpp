/*
 * Carries out the commands that the partner programs send. CmdProcess() finds the command in a
 * table and calls its handler, which reads blocks from the arrival, changes the open design and
 * answers over the link. The reads consume the blocks in sequence, so their order in a handler
 * must match what the sender wrote. takeScript() and mayReplaceDesign() answer the sender
 * themselves when they stop a command, so a handler then just returns. Handlers that replace the
 * design or hide the window mostly answer first and move the window afterwards.
 */
#include "main/link/dispatcher.h"

#include "engine/pictures.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/commands/filesave.h"
#include "main/commands/recentfiles.h"
#include "main/core/exchangeinfo.h"
#include "main/core/fittingstyle.h"
#include "main/core/undoinfo.h"
#include "main/foundation/appstate.h"
#include "main/foundation/events.h"
#include "main/lights/lamps.h"
#include "main/link/conversations.h"
#include "main/link/logsection.h"
#include "main/link/planparts.h"
#include "main/link/rebuild.h"
#include "main/link/windowstate.h"
#include "main/link/wizards.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/navigation/navigation.h"
#include "main/output/board.h"
#include "main/uistate/uictl.h"
#include "plslink/requests.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;
using namespace CommandForm;

namespace
{
const QString ScriptRefused = u"ProcScript スクリプトのロードに失敗しました。"_s;

/// Behind a partner, that one has asked the user. In sight, the user may have worked on without its knowing.
bool mayReplaceDesign(Link &link, const Arrival &arrival)
{
    // An edit in progress is dropped first, so the question about saving is asked about a settled
    // design.
    Mai_ForceEditCancel();
    if (!link.window.isVisible() || askToSaveChanges())
        return true;
    // The user has declined. The sender gets result 1 here, so callers return without answering
    // again.
    link.finish(arrival.sender, 1);
    return false;
}

/// Nothing for a command that brings no script.
std::optional<Built> takeScript(Link &link, Arrival &arrival)
{
    // Three outcomes: empty when no script came, the kind of build when it worked, and Refused
    // when it failed. After Refused the sender has its answer and the error has been reported, so
    // the caller must not call finish() again.
    const std::optional<PlanScript> script = arrival.ReadScript();
    if (!script)
        return {};
    Mai_ForceEditCancel();
    // Read before ProcScript() runs, since a refused script may have marked the design as
    // modified; a design that was unmodified is then marked as saved again.
    const bool wasModified = isDocumentModified();
    const Built built = ProcScript(*script);
    if (built != Built::Refused) {
        g_UndoInfo.Clear(); // its steps name parts that are gone
        return built;
    }
    if (!wasModified)
        markDocumentSaved();
    link.finish(arrival.sender, 1);
    link.ErrorProc(ScriptRefused);
    return built;
}

// Without a value in the arrival the present direction stays.
void takeNorth(Arrival &arrival)
{
    if (const std::optional<double> north = arrival.ReadCommon())
        SetDirection(*north);
}

/// Who has the front when a command's place leaves this window hidden.
int frontAfter(const Link &link, const Arrival &arrival)
{
    // A running floor-plan program goes before the sender, so after a command from the menu the
    // plan comes up, not the menu.
    return link.runs(LinkFloorPlan) ? LinkFloorPlan : arrival.sender;
}

// An empty path is not absolute either, so a command whose path block is absent ends here as
// SaveFailed. A thumbnail that is missing or cannot be decoded is replaced by one composed from
// the present design.
SaveResult FileSave(const QString &path, const QString &comment, const QByteArray &thumbnail, bool force)
{
    if (!QFileInfo(path).isAbsolute())
        return SaveFailed;
    PreparedSave save{.content = {}, .comment = comment, .pictures = {decodePicture(thumbnail), {}}};
    if (save.pictures.picture.isNull())
        save.pictures = RX_Thumb::ComposeThumbnail();
    // A negative code from PrepareSave() skips the write and is translated directly; otherwise the
    // code of the write decides the result.
    const int code = PrepareSave(save, QFileInfo(path).path(), force, LinkFloorPlan);
    return saveResultOf(code < 0 ? code : save.write(path));
}

// The place is used only when the floor plan could be cleared as well. Otherwise the sender gets 1
// and the windows stay as they are.
void newDesign(Link &link, Arrival &arrival)
{
    const std::optional<WinParam> place = arrival.ReadWndPlace();
    if (!mayReplaceDesign(link, arrival))
        return;
    FileNew();
    RX_REG::ClearExchangeInfo();
    const bool cleared = clearFloorPlan(link, u"ZVCC_FILENEW"_s);
    link.finish(arrival.sender, cleared ? 0 : 1);
    if (cleared)
        link.SetWndPlace(place, frontAfter(link, arrival));
}

// The path may carry a marker in its text. Both markers choose the log line, but only the one for
// automatic saves opens the file as a copy instead of as the document.
void openDesign(Link &link, Arrival &arrival)
{
    std::optional<WinParam> place = arrival.ReadWndPlace();
    QString path = arrival.ReadString().value_or(QString());
    const bool leftByCrash = path.contains(u"*ABENDAUTOFILE*");
    const QString kind = leftByCrash                         ? u"異常時ファイル：自動保存ファイルを読み込み"_s
                         : path.contains(u"*ABENDMANUFILE*") ? u"異常時ファイル：手動保存ファイルを読み込み"_s
                                                             : u"正常ファイル："_s;
    // The markers must go before the path is checked, or no file would be found under it.
    path.remove(u"*ABENDAUTOFILE*"_s).remove(u"*ABENDMANUFILE*"_s);
    DBG_UTIL::PutLog(kind + path);
    if (!mayReplaceDesign(link, arrival))
        return;
    // Kept so that the error can tell a missing file from one that could not be read.
    const bool found = QFileInfo(path).isFile();
    if (!found || !openUntold(path, leftByCrash ? OpenAs::Copy : OpenAs::Document)) {
        link.finish(arrival.sender, 1);
        return link.ErrorProc(found ? u"OpenFile ファイルの読み込みに失敗しました。"_s + path
                                    : path + u"　が見つかりませんでした。"_s);
    }
    DBG_UTIL::PutLog(u"ファイルオープンに成功"_s);
    // Without a place in the command, the present place of this window is handed over, marked
    // active.
    const Opened opened =
        handOverDesign(link, place.value_or(link.GetWinPlace(true)), u"ZVCC_FILEOPEN not found diruva"_s);
    link.finish(arrival.sender, opened == Opened::Failed ? 1 : 0);
    // The place's own active flag is overruled while the floor-plan program runs: InPlan hides
    // this window, Here and Failed bring it to the front.
    if (place && link.runs(LinkFloorPlan))
        place->active = opened != Opened::InPlan;
    link.SetWndPlace(place, frontAfter(link, arrival));
    if (opened != Opened::Failed)
        QueryLightPartsTable(link);
}

// Rebuilds the house from the plan's script and then applies data, direction, lamps, styles and
// dimensions, in the order in which they are read. Only a refused script stops it early.
void make3D(Link &link, Arrival &arrival)
{
    takeBackWork(); // the house has been furnished before this program made room for the floor plan
    // Taken before the script is built, because the end of this function marks the design as
    // saved. The lowest bit of the result counts as modified too: 3 sets it, 2 does not.
    const bool modified = isDocumentModified() || (arrival.result & 1);
    const std::optional<WinParam> place = arrival.ReadWndPlace();
    const std::optional<Built> built = takeScript(link, arrival);
    if (built == Built::Refused)
        return;
    SetDiruvaData(arrival.ReadDiruva());
    takeNorth(arrival);
    followHouse();
    ProcLightParts(arrival.ReadIdGroups());
    takeStyles(arrival);
    ChangeFittingsByStyle(g_AppState.InteriorStyle());
    DBG_UTIL::PutLog(u"建具一括変更終了"_s);
    takeDimensions(arrival);
    link.SetWndPlace(place, arrival.sender); // the panes have their sizes before the views are fitted
    // True also when no script came, since an empty result differs from Anew.
    UpdateMainWindowState(built != Built::Anew);
    DBG_UTIL::PutLog(u"メインウィンドウの状態を更新"_s);
    // Cleared again because the lamps and styles were changed after takeScript() had cleared it.
    // The modified flag must be put back after markDocumentSaved().
    g_UndoInfo.Clear();
    markDocumentSaved();
    g_SceneModified = modified;
    link.finish(arrival.sender);
}

// The plan goes to the floor-plan program whoever asked. That message stands in for the usual
// finish(), and a failure has already been reported by askFinished().
void tellFloorPlan(Link &link, Arrival &arrival)
{
    const std::optional<WinParam> place = arrival.ReadWndPlace();
    addFloorPlan(link.begin(ZVCC_TELLDIRUVA));
    if (!link.askFinished(LinkFloorPlan))
        return;
    ResetNaviSelection();
    link.SetWndPlace(place, arrival.sender);
    // Follows SetWndPlace(), which may just have shown or hidden the window.
    OuterNaviSelect(link.window.isVisible());
}

// Saves a copy without adopting its path as the document's. When the design has neither a target
// part nor the floor-plan wizard, a temporary part carries the house for the time of the save.
void saveCopy(Link &link, Arrival &arrival)
{
    const NoChange onlyInTheCopy;
    // Stays -1 when no temporary part is made. A part that was made is deleted whatever the save
    // gives, or it would remain in the open design.
    int carrier = -1;
    if (GetDiruvaTargetParts() == 0 && FindWizardIndex(FloorPlanWizard) < 0) {
        carrier = Qmi_CreateChildParts(0);
        Qmi_SetPartsName(carrier, u"家"_s);
        Qmi_SetWorkPartsID(carrier, HouseWorkId, 0);
        SetNWizID(carrier, HouseWorkId);
    }
    SetDiruvaData(arrival.ReadDiruva());
    // The first string block is the path, the second the comment; the two declarations are
    // evaluated from left to right.
    const QString path = arrival.ReadString().value_or(QString()), comment = arrival.ReadString().value_or(QString());
    const SaveResult result = FileSave(path, comment, arrival.ReadBitmap(), true);
    if (carrier >= 0)
        Qmi_DeleteParts(carrier);
    if (result == SaveDone)
        RX_MAIN::SaveRecentFile(RecentKind::AutoSaved, path);
    link.finish(arrival.sender, result);
}

// Empties both programs, then starts the wizard whose number stands in the exchange info.
void invokeWizard(Link &link, Arrival &arrival)
{
    std::optional<WinParam> place = arrival.ReadWndPlace();
    if (!mayReplaceDesign(link, arrival))
        return;
    if (!clearFloorPlan(link, u"ZVCC_INVOKEWIZARD"_s))
        return link.finish(arrival.sender, 1);
    FileNew();
    // Must come before ClearExchangeInfo(). Text that is no number gives 0, and then no wizard
    // starts.
    const int wizard = RX_MAIN::GetCommandFileName(RX_REG::ReadStartupExchangeInfo()).toInt();
    RX_REG::ClearExchangeInfo();
    // Answered before the wizard starts, so the sender does not wait for it and is not told how it
    // goes.
    link.finish(arrival.sender);
    // If the floor-plan program does not start, control falls through and its number is tried with
    // Mai_ExeWizard2().
    if (wizard == FloorPlanWizard && startFloorPlanProgram())
        return link.giveFront(LinkFloorPlan);
    if (wizard > 0 && !Mai_ExeWizard2(wizard) && link.runs(LinkMenu) && !link.window.hasEnded())
        return ReturnMenu(link, place.value_or(link.GetWinPlace(false)));
    // Reached when no wizard was asked for, when it succeeded, or when there is no menu to return
    // to. The window is to be active whatever the sender wanted.
    place = place.value_or(link.GetWinPlace(true));
    place->active = 1;
    if (!link.window.hasEnded())
        link.SetWndPlace(place, arrival.sender);
}

// Builds the design, writes the board to the given folder and reports with ZVCC_BOARDWRITTEN, 0
// for success and 1 for failure. It then waits for the sender's ZVCC_FINISHED before the command
// counts as done.
void writeBoard(Link &link, Arrival &arrival)
{
    if (takeScript(link, arrival) == Built::Refused)
        return;
    if (FindWizardIndex(FloorPlanWizard) < 0)
        SetDiruvaData(MakeDummyDiruva());
    takeNorth(arrival);
    const QString folder = arrival.ReadString().value_or(QString());
    takeDimensions(arrival);
    followHouse();
    ResetViews();
    // A relative or missing folder counts as a failure, and nothing is written.
    const bool written = QFileInfo(folder).isAbsolute() && PNOOutput(folder);
    link.begin(ZVCC_BOARDWRITTEN, written ? 0 : 1).MakeTextureTable();
    link.ask(arrival.sender, ZVCC_FINISHED);
}

void clearAll(Link &link, Arrival &arrival)
{
    // A result other than 0 means that the sender itself has failed. Nothing is cleared and no
    // answer goes out.
    if (arrival.result != 0)
        return link.ErrorProc(u"CmdProcess ZVCC_CLEARALLDATAが失敗で返されました。送信元：%1"_s.arg(arrival.sender));
    if (!mayReplaceDesign(link, arrival))
        return;
    FileNew();
    RX_REG::ClearExchangeInfo();
    link.finish(arrival.sender);
}

void tellParts(Link &link, Arrival &arrival)
{
    CPLS3DInfoResponder responder;
    responder.ParseRequestData(arrival.ReadPLSLINK());
    responder.ResponseProcessing();
    // The answer is posted without waiting for a confirmation.
    link.begin(ZVCC_TELLPARTS).MakePLSLINK(responder.GetRecordData());
    link.post(arrival.sender);
}

// Always answers the floor-plan program. The answer goes out before quitting; if the work is not
// saved, the program stays and its window comes to the front.
void endWork(Link &link, Arrival &)
{
    const bool ends = link.ends.saveFirst();
    link.finish(LinkFloorPlan, ends ? 0 : 1);
    if (ends)
        link.ends.quit({});
    else
        link.takeFront();
}

void takeLights(Link &link, Arrival &arrival)
{
    {
        // The block ends this guard before the event and the redraw below, so they run outside it.
        const NoChange bookkeeping;
        ProcLightParts(arrival.ReadIdGroups());
    }
    link.finish(arrival.sender);
    emit lightEvents().edited();
    RX_MAIN::RedrawAllPanes();
}

void saveDesign(Link &link, Arrival &arrival) { saveForPlan(link, arrival); }

void acknowledge(Link &link, Arrival &arrival) { link.finish(arrival.sender); }

// `failure` becomes the message that Link::ErrorProc() passes on while the command runs.
struct Command {
    LinkCommand code;
    void (*obey)(Link &, Arrival &);
    const char16_t *name = u"コマンド"; // in the run log
    const char16_t *failure = u"";
};
// Codes absent from this table are ignored. Both save commands share a handler, which tells them
// apart by the arrival's code.
const Command commands[] = {
    {ZVCC_FILENEW, newDesign, u"新規作成(_FILENEW)", u"新規作成処理に失敗しました。"},
    {ZVCC_FILEOPEN, openDesign, u"ファイルオープン(_FILEOPEN)", u"ファイルのオープンに失敗しました。"},
    {ZVCC_FILE3D, make3D, u"立体化(_FILE3D)", u"立体化に失敗しました。"},
    {ZVCC_ASKDIRUVA, tellFloorPlan},
    {ZVCC_FILESAVE, saveDesign, u"保存(_FILESAVE)", u"ファイルの保存に失敗しました。"},
    {ZVCC_FORCESAVE, saveDesign, u"保存(_FILESAVE)", u"ファイルの保存に失敗しました。"},
    {ZVCC_INVOKEWIZARD, invokeWizard},
    {ZVCC_FILESENDDIRUVA,
     [](Link &link, Arrival &arrival) { link.finish(arrival.sender, SaveFailed); }}, // no save runs
    {ZVCC_BOARDFORPLAN, writeBoard, u"diruvaからのPNO出力", u"プレゼンボードの出力に失敗しました。"},
    {ZVCC_CLEARALLDATA, clearAll, u"データクリア(_CLEARALLDATA)"},
    {ZVCC_ASKPARTS, tellParts},
    {ZVCC_FILESAVESNAPSHOT, saveCopy, u"ファイル保存(_FILESAVESNAPSHOT)"},
    {ZVCC_ENDSAVE, endWork},
    {ZVCC_TELLLIGHTS, takeLights},
    {ZVCC_TELLINTERIOR, acknowledge},
    {ZVCC_TELLROOM, acknowledge},
    {ZVCC_TELLEXTERIOR, [](Link &link, Arrival &arrival) { changeExterior(link, arrival); }, u"外装一括変更",
     u"外装一括変更に失敗しました。"},
    {ZVCC_TELLFITTINGS, acknowledge},
    {ZVCC_BACKTODIRUVA, [](Link &link, Arrival &) { ExecDiruva(link); }},
    {ZVCC_QUIT, [](Link &link, Arrival &) { link.ends.quitKeepingWork(); }},
};
} // namespace

// Of the codes without a case of their own, negative ones become SaveFailed, while zero and
// positive ones become SaveDone.
SaveResult saveResultOf(int fileCode)
{
    switch (fileCode) {
    case FileDiskFull:
        return SaveDiskFull;
    case FileNoPermission:
        return SaveDenied;
    case FileTextureMissing:
        return SaveTextureMissing;
    default:
        return fileCode < 0 ? SaveFailed : SaveDone;
    }
}

// An unknown command returns before anything is logged and gets no answer. The section and the
// operation last until the handler returns, so its log lines and errors belong to this command.
void CommandForm::CmdProcess(Link &link, Arrival &arrival)
{
    const Command *command = std::ranges::find(commands, arrival.command, &Command::code);
    if (command == std::end(commands))
        return;
    const LogSection section(QString::fromUtf16(command->name));
    DBG_UTIL::PutLog(u"CmdProcess コマンド：%1 送信元：%2"_s.arg(arrival.command).arg(arrival.sender));
    const Link::Operation operation(link, QString::fromUtf16(command->failure));
    command->obey(link, arrival);
}

// Brings the design up to date with the plan, saves it and answers with the SaveResult. A refused
// script has already been answered with 1, which is also the value of SaveFailed.
SaveResult CommandForm::saveForPlan(Link &link, Arrival &arrival)
{
    if (takeScript(link, arrival) == Built::Refused)
        return SaveFailed;
    SetDiruvaData(arrival.ReadDiruva());
    const QString path = arrival.ReadString().value_or(QString()), comment = arrival.ReadString().value_or(QString());
    takeNorth(arrival);
    const QByteArray thumbnail = arrival.ReadBitmap();
    takeStyles(arrival);
    ChangeFittingsByStyle(g_AppState.InteriorStyle());
    // A missing value counts as 1, so the file becomes the open document; 0 writes it and leaves
    // the document's path alone.
    const bool adopt = arrival.ReadCommon().value_or(1) != 0;
    followHouse();

    const SaveResult result = FileSave(path, comment, thumbnail, arrival.command == ZVCC_FORCESAVE);
    if (result == SaveDone && adopt) {
        adoptFile(path, comment);
        RX_UICTL::UpdateMenus();
    }
    // The text must be added between begin() and post(), and only this result carries one.
    CommandSender &answer = link.begin(ZVCC_FINISHED, result);
    if (result == SaveTextureMissing)
        answer.MakeString(GetTextureNotfoundMsg());
    link.post(arrival.sender);
    return result;
}

bool CommandForm::changeExterior(Link &link, Arrival &arrival)
{
    const std::optional<PlanScript> script = arrival.ReadScript();
    // No script, or one with parts only, counts as done without any change to the exterior.
    const bool done = !script || script->partsOnly || ProcExteriorChange(script->bytes);
    // The partner is answered before the error is reported, so it need not wait for that. The
    // views are redrawn in either case.
    link.finish(arrival.sender, done ? 0 : 1);
    if (!done)
        link.ErrorProc(ScriptRefused);
    emit events().sceneChanged();
    RX_MAIN::RedrawAllPanes();
    return done;
}
