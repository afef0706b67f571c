/*
 * Holds the conversations with the floor-plan and menu programs: opening, saving, leaving, and
 * questions about the house. A typical one opens a Link::Operation with its failure text, starts a
 * command with link.begin(), adds blocks, and waits in ask() or askFinished(). Before saving,
 * going back to the plan, a board or an interior check, SendChangeParts() brings the partner up to
 * date, since its answer depends on the present parts. Blocks are told apart by type and order, so
 * writing and reading must keep the same sequence.
 */
#include "main/link/conversations.h"

#include "engine/pictures.h"
#include "engine/session.h"
#include "main/commands/document.h"
#include "main/core/blocks.h"
#include "main/foundation/appstate.h"
#include "main/lights/lamps.h"
#include "main/link/dispatcher.h"
#include "main/link/logsection.h"
#include "main/link/planparts.h"
#include "main/link/rebuild.h"
#include "main/link/windowstate.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/navigation/navigation.h"
#include "main/output/dimensiondata.h"
#include "main/uistate/layers.h"
#include "main/views/shasen.h"
#include "plslink/recorder.h"

using namespace Qt::StringLiterals;

namespace
{
// Exterior first, then interior: both are plain strings, and takeStyles() reads them back in this
// order.
void addStyles(CommandSender &stream)
{
    stream.MakeString(g_AppState.ExteriorStyle());
    stream.MakeString(g_AppState.InteriorStyle());
}

void addPoint(CommandSender &stream, const Vec3 &point)
{
    // Narrowed to float, which holds whole numbers exactly up to 16777216.
    stream.stream().Set3DPoint(float(point.x), float(point.y), float(point.z));
}

/// The answer to a question is acknowledged before it is read.
std::optional<Arrival> question(Link &link, LinkCommand answerCode, int milliseconds = 0)
{
    std::optional<Arrival> answer = link.ask(LinkFloorPlan, answerCode, milliseconds);
    if (answer)
        link.finish(LinkFloorPlan);
    return answer;
}
} // namespace

void CommandForm::addFloorPlan(CommandSender &stream)
{
    stream.MakeDiruva(GetDiruvaData());
    MakeWizIDTable(stream.stream());
    stream.MakeString(CurrentDocumentComment);
    stream.MakeString(g_DocumentPath);
}

void CommandForm::takeStyles(Arrival &arrival)
{
    // A missing string keeps the present style. If only one string comes, it is taken as the
    // exterior.
    g_AppState.SetExteriorStyle(arrival.ReadString().value_or(g_AppState.ExteriorStyle()));
    g_AppState.SetInteriorStyle(arrival.ReadString().value_or(g_AppState.InteriorStyle()));
    const std::optional<double> split = arrival.ReadCommon();
    // The value has been read by now even for the two save commands, but they must not change the
    // setting. Any number other than 0 switches the division on.
    if (split && arrival.command != ZVCC_FILESAVE && arrival.command != ZVCC_FORCESAVE) {
        m_DividFlg = *split != 0;
        DBG_UTIL::PutLog(m_DividFlg ? u"躯体の分割は有効"_s : u"躯体の分割は無効"_s);
    }
}

void CommandForm::takeDimensions(Arrival &arrival)
{
    constexpr int firstBlock = 13;
    // The order of the views fixes the block numbers: 13 is the plan, 14 south, 15 north, 16 east
    // and 17 west. A view whose block is not next in line gets empty data.
    for (int block = firstBlock;
         const int view : {PlanView, SouthElevation, NorthElevation, EastElevation, WestElevation})
        SetDimensionData(view, arrival.ReadBlock(block++));
}

// --- Documents

bool CommandForm::clearFloorPlan(Link &link, const QString &reason)
{
    // With no partner running there is nothing to clear, which counts as success.
    if (!link.runs(LinkFloorPlan))
        return true;
    CommandSender &stream = link.begin(ZVCC_CLEARALLDATA);
    stream.MakeString(u"ZVCC_CLEARALLDATA"_s);
    stream.MakeString(reason);
    return link.askFinished(LinkFloorPlan).has_value();
}

CommandForm::Opened CommandForm::handOverDesign(Link &link, WinParam place, const QString &reasonWithoutPlan)
{
    if (!link.runs(LinkFloorPlan))
        return Opened::Here;
    const LogSection section(u"ファイルオープン(FinishedProcess:_3D_OPEN)"_s);
    const int carrier = FindWizardIndex(FloorPlanWizard);
    // Nothing can be handed over without both a floor-plan wizard and its data. A wizard without
    // data is removed here, and the partner is told to empty its plan as well.
    if (carrier < 0 || GetDiruvaData().isEmpty()) {
        if (carrier >= 0) {
            const NoChange bookkeeping;
            Qmi_ClearWizardPartsID(carrier);
            Qmi_ClearWizard(carrier);
            followHouse();
        }
        return clearFloorPlan(link, reasonWithoutPlan) ? Opened::Here : Opened::Failed;
    }
    // The program that saved the file decides who shows it: a design saved by the floor-plan
    // program opens there as the active window, any other stays here.
    const bool inPlan = GetSaveApp() == LinkFloorPlan;
    place.active = inPlan;
    if (inPlan)
        m_OldFormatFile = false;
    else
        place.cmdShow = 0;
    CommandSender &stream = link.begin(ZVCC_OPENEDDIRUVA);
    stream.MakeWndPlace(place);
    addFloorPlan(stream);
    // The partner's answer carries styles, then dimensions, and is read in that order below.
    std::optional<Arrival> answer = link.askFinished(LinkFloorPlan);
    if (!answer)
        return Opened::Failed;
    const NoChange bookkeeping;
    if (inPlan)
        SetSaveProduct(0, ProductCode); // the floor-plan program has brought it up to date
    takeStyles(*answer);
    takeDimensions(*answer);
    ShasenObject::DeleteOldShasenObject();
    Mai_ShowNavi(true);
    return inPlan ? Opened::InPlan : Opened::Here;
}

void CommandForm::QueryLightPartsTable(Link &link, const std::vector<int> &lamps)
{
    // Lamps are not asked about while a single part is being edited.
    if (!link.runs(LinkFloorPlan) || !hasReadyHouse() || EditSelection.CurrentParts != 0)
        return;
    CPLSRecorder chosen;
    for (const int lamp : lamps)
        chosen.AddPartsInfo(lamp);
    // An empty list means all lamps: the old table is dropped and all parts are recorded. A list
    // such as {4, 9} records just those two and leaves the table alone.
    if (lamps.empty())
        LIT_MAIN::ClearLightPartsTable();
    link.begin(ZVCC_ASKLIGHTS).MakePLSLINK(lamps.empty() ? RecordPartsInfo(true) : chosen.GetRecordData());
    if (std::optional<Arrival> table = link.ask(LinkFloorPlan, ZVCC_TELLLIGHTS))
        CmdProcess(link, *table);
}

void CommandForm::FileQWDOpen3D(Link &link, const QString &path)
{
    const Link::Operation operation(link, u"間取りファイルのオープンに失敗しました。"_s);
    CommandSender &stream = link.begin(ZVCC_FILEOPEN);
    stream.MakeWndPlace(link.GetWinPlace(true));
    stream.MakeString(path);
    // The partner answers the open request with a command of its own to clear the design, which
    // CmdProcess() then carries out like any other arrival.
    std::optional<Arrival> clear = link.ask(LinkFloorPlan, ZVCC_CLEARALLDATA);
    if (!clear)
        return;
    if (clear->result == 0)
        link.giveFront(LinkFloorPlan);
    CmdProcess(link, *clear);
}

// Calls save() exactly once on each path: if the partner is busy, silent or refuses, the design is
// still saved with the plan it already has.
int CommandForm::FileSave3D(Link &link, const QString &path, const QString &comment, const std::function<int()> &save)
{
    if (link.isBusy() || !hasReadyHouse())
        return save();
    const Link::Operation operation(link, u"最新の間取りを受け取れなかったため、これまでの間取りで保存します。"_s);
    const LogSection section(u"ファイル保存(FileSave3D) 連携あり保存"_s);
    // Done before the parts are sent, so that the partner does not hear of parts that are about to
    // vanish.
    DeleteFarPartsAndFarShape();
    DBG_UTIL::PutLog(u"遠くにあるパーツとシェイプを削除 終了"_s);
    if (!SendChangeParts(link))
        return save();
    CommandSender &stream = link.begin(ZVCC_FILEREQUESTDIRUVA);
    stream.MakeString(comment);
    stream.MakeCommon(GetDirection());
    stream.MakeString(path);
    addStyles(stream);
    std::optional<Arrival> answer = link.ask(LinkFloorPlan, WaitFloorPlan);
    if (!answer || answer->command != ZVCC_FILESENDDIRUVA) {
        if (answer)
            link.ErrorProc(u"FinishedProcess ZVCC_FILEREQUESTDIRUVAが失敗で返されました。"_s);
        return save();
    }
    // The new plan must be in place before save() runs, or the file would get the old one.
    SetDiruvaData(answer->ReadDiruva());
    const int code = save();
    DBG_UTIL::PutLog(u"FileSaveの終了 ret=%1"_s.arg(saveResultOf(code)));
    // The partner hears the outcome only now, because it is the result of the save itself.
    link.finish(LinkFloorPlan, saveResultOf(code));
    return code;
}

// --- Leaving

void CommandForm::ExecDiruva(Link &link)
{
    const Link::Operation operation(link, u"間取りに戻れませんでした。"_s);
    const LogSection section(u"間取りに戻る(FinishedProcess:_RET_DIRUVA)"_s);
    SaveLayerState();
    // Ends a running edit before the parts are recorded and the modified state is read.
    Mai_ForceEditCancel();
    if (!SendChangeParts(link))
        return;
    CommandSender &stream = link.begin(ZVCC_FILEDIRUVA, isDocumentModified());
    stream.MakeWndPlace(link.GetWinPlace(true));
    stream.MakeCommon(GetDirection());
    addStyles(stream);
    // The partner comes to the front only when it has finished; on failure this window stays.
    if (link.askFinished(LinkFloorPlan))
        link.giveFront(LinkFloorPlan);
}

void CommandForm::ReturnMenu(Link &link, WinParam place)
{
    const Link::Operation operation(link, u"作業メニューに戻れませんでした。"_s);
    place.active = 0;
    link.begin(ZVCC_RETURNMENU).MakeWndPlace(place);
    if (link.askFinished(LinkMenu))
        link.giveFront(LinkMenu);
    else if (!link.window.hasEnded())
        link.takeFront();
}

void CommandForm::QuitCmd(bool menuToo)
{
    // Needs an existing Link, unlike SendEndSave(), which copes without one.
    Link &link = *Link::instance();
    const Link::Operation operation(link, u"終了処理に失敗しました。"_s);
    for (const int partner : {LinkFloorPlan, LinkMenu})
        if (partner != LinkMenu || menuToo) {
            link.begin(ZVCC_QUIT);
            link.post(partner);
        }
}

// False only when a requested save failed. With no link, a busy one, another program in front or
// no usable answer it gives true, so that the end of the session is not held up.
bool CommandForm::SendEndSave()
{
    Link *link = Link::instance();
    if (!link || link->isBusy() || link->frontPartner() != LinkFloorPlan || !link->runs(LinkFloorPlan))
        return true;
    const Link::Operation operation(*link, u"終了保存処理に失敗しました。"_s);
    constexpr int patience = 60'000; // the system does not wait for ever either
    link->begin(ZVCC_ENDSAVE);
    std::optional<Arrival> answer = link->ask(LinkFloorPlan, WaitEndSave, patience);
    if (!answer || answer->command != ZVCC_FILESAVE)
        return true;
    const bool saved = saveForPlan(*link, *answer) == SaveDone;
    // The partner's closing word is waited for, but its absence does not change the result.
    link->await(LinkFloorPlan, ZVCC_FINISHED, patience);
    if (!saved) {
        link->takeFront();
        // Put off until later, so that the caller gets its answer before the message appears.
        link->later([link] { link->ErrorProc(u"終了保存処理に失敗しました。"_s); });
    }
    return saved;
}

// --- The house

bool CommandForm::SendChangeParts(Link &link)
{
    link.begin(ZVCC_CHANGEPARTS).MakePLSLINK(RecordPartsInfo(false));
    std::optional<Arrival> answer = link.ask(LinkFloorPlan, WaitChangeParts);
    // The partner may ask for more parts before it is done. Two such requests and a final answer
    // run the body twice; the loop also ends when no answer comes.
    for (; answer && answer->command == ZVCC_ASKPARTS; answer = link.await(LinkFloorPlan, WaitChangeParts))
        CmdProcess(link, *answer);
    // Parts are marked as known only on result 0.
    if (answer && answer->result == 0)
        notePartsAsKnown();
    return answer.has_value();
}

bool CommandForm::SendExteriorChange(Link &link, const QString &styleFile)
{
    const Link::Operation operation(link, u"外装一括変更に失敗しました。"_s);
    link.begin(ZVCC_ASKEXTERIOR).MakeString(styleFile);
    std::optional<Arrival> answer = link.ask(LinkFloorPlan, ZVCC_TELLEXTERIOR);
    return answer && changeExterior(link, *answer);
}

bool CommandForm::handOverBoard(Link &link, int application, const QString &planName)
{
    const Link::Operation operation(link, u"プレゼンボードの出力に失敗しました。"_s);
    if (!SendChangeParts(link))
        return false;
    CommandSender &stream = link.begin(ZVCC_BOARDFROM3D);
    // Direction and application number are blocks of the same type, so their places on either side
    // of the styles and textures must stay.
    stream.MakeCommon(GetDirection());
    addStyles(stream);
    stream.MakeTextureTable();
    stream.MakeCommon(application);
    stream.MakeString(planName);
    return link.askFinished(LinkFloorPlan).has_value();
}

std::optional<InteriorVerdict> CommandForm::IssueInteriorCheckCommand(Link &link, const InteriorQuestion &asked)
{
    const Link::Operation operation(link, u"インテリア診断に失敗しました。"_s);
    if (!SendChangeParts(link))
        return {};
    DataAnalyzer &stream = link.begin(ZVCC_ASKINTERIOR).stream();
    // The number of textures goes first and must match the entries added below.
    stream.SetInteriorCheckData(asked.roomId, asked.person, int(asked.textures.size()));
    for (const PlacedTexture &texture : asked.textures)
        stream.SetAddInteriorCheckTexData(texture.file, texture.place);
    stream.EndInteriorCheckTexData();
    std::optional<Arrival> answer = question(link, ZVCC_TELLINTERIOR);
    if (!answer)
        return {};
    // The text is required; a missing picture merely hands empty bytes to decodePicture().
    if (const std::optional<QString> text = answer->ReadString())
        return InteriorVerdict{*text, decodePicture(answer->ReadBitmap())};
    link.ErrorProc(u"診断結果を受け取れませんでした。"_s);
    return {};
}

// Gives 0 when there is no house, the link is busy or no answer comes within two seconds.
int CommandForm::IssueRoomInsideCheckCommand(Link &link, const Vec3 &point)
{
    if (link.isBusy() || !hasReadyHouse())
        return 0;
    const Link::Operation operation(link, {});
    addPoint(link.begin(ZVCC_ASKROOM), point);
    std::optional<Arrival> answer = question(link, ZVCC_TELLROOM, 2000);
    // Clamped because rounding must fit an int: 3e9 becomes 2000000000. ReadCommon() has already
    // dropped NaN, which a clamp would let through.
    return answer ? qRound(std::clamp(answer->ReadCommon().value_or(0), -2e9, 2e9)) : 0;
}

std::vector<int> CommandForm::IssueFurnitureCheckCommand(Link &link, int part, const Vec3 &point, const Vec3 &eye)
{
    std::vector<int> fittings;
    int id = 0;
    // The partner knows parts by network id, so a part without one cannot be asked about.
    if (link.isBusy() || !GetNWizID(part, id))
        return fittings;
    const Link::Operation operation(link, {});
    CommandSender &stream = link.begin(ZVCC_ASKFITTINGS);
    stream.MakeCommon(id);
    addPoint(stream, point);
    addPoint(stream, eye);
    if (std::optional<Arrival> answer = question(link, ZVCC_TELLFITTINGS, 3000)) {
        const LogSection section(u"　ProcFurnitureCheck"_s);
        const QHash<int, int> parts = partsById(CollectWizardIdTable(0));
        for (const IdGroup &room : answer->ReadIdGroups()) {
            DBG_UTIL::PutLog(u"　部屋NWID=%1　所属する建具数=%2"_s.arg(room.id).arg(room.members.size()));
            // Network ids are turned back into part indices. With 7 known as part 31 and 8
            // unknown, the answer {7, 8} gives {31} and a log line. An index of 0 counts as
            // unknown, and a fitting listed under two rooms appears twice.
            for (const int fitting : room.members)
                if (parts.value(fitting) > 0)
                    fittings.push_back(parts[fitting]);
                else
                    DBG_UTIL::PutLog(u"　　建具NWID=%1 に対応するPartsIndexがない"_s.arg(fitting));
        }
    }
    return fittings;
}
