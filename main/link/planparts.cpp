#include "main/link/planparts.h"

#include "engine/scene.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "main/core/blocks.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/lights/lamps.h"
#include "main/link/logsection.h"
#include "plslink/recorder.h"

using namespace Qt::StringLiterals;

WorkParts::WorkParts(int part) { Qmi_GetWorkPartsID(part, id, flags); }

QHash<int, int> partsById(const std::vector<CommandForm::IdOfPart> &table)
{
    QHash<int, int> parts;
    for (auto row = table.rbegin(); row != table.rend(); ++row)
        parts.insert(row->id, row->part);
    return parts;
}

int CommandForm::FindHouseParts(int parent)
{
    for (const int child : childrenOf(parent))
        if (const WorkParts work(child); !work.byUser() && (work.id & 0x1000FFFF) == HouseWorkId)
            return child;
    return -1;
}

int CommandForm::GetDiruvaTargetParts()
{
    const int carrier = FindWizardIndex(FloorPlanWizard);
    return carrier >= 0 ? carrier : std::max(FindHouseParts(0), 0);
}

QByteArray CommandForm::GetDiruvaData()
{
    WizardInfo wizard;
    QByteArray data;
    return Qmi_GetWizardEx(GetDiruvaTargetParts(), wizard, data) ? data : QByteArray();
}

void CommandForm::SetDiruvaData(const QByteArray &data)
{
    WizardInfo wizard{FloorPlanWizard, {}, {}};
    if (data.isEmpty() || !Qmi_GetWizardName(wizard.id, wizard.name))
        return;
    Qmi_GetWizardExePathforName(wizard.name, wizard.program);
    Qmi_SetWizardEx(GetDiruvaTargetParts(), wizard, data);
}

QByteArray CommandForm::MakeDummyDiruva() { return "\x1E\x1F\x20\x21\x22"_ba; }

bool CommandForm::isOlderDesign()
{
    constexpr int LastOlderProduct = 9910;
    return m_OldFormatFile || (GetSaveProduct() > 0 && GetSaveProduct() <= LastOlderProduct);
}

void CommandForm::MakeWizIDTable(DataAnalyzer &stream)
{
    if (!m_OldFormatFile)
        for (const auto &[id, part] : CollectWizardIdTable(0))
            if (const WorkParts work(part); !work.byUser())
                stream.SetAddWizIDTableData({id, work.id, work.flags});
    stream.EndWizIDTableData();
}

QByteArray CommandForm::RecordPartsInfo(bool withWizardParts)
{
    constexpr int LampKind = 5;
    CPLSRecorder recorder;
    for (const IdOfPart &row : CollectWizardIdTable(0)) {
        const WorkParts work(row.part);
        const int parent = Qmi_GetParentPartsIndex(row.part);
        const bool placed = work.byUser() && parent >= 0 && (parent == 0 || CheckInterior(parent) || CheckRoof(parent));
        if (placed || (withWizardParts && (work.isFitting() || work.flags >> 16 == LampKind)))
            recorder.AddPartsInfo(row.part);
    }
    return recorder.GetRecordData();
}

QHash<int, Vec3> CommandForm::lampPlaces()
{
    QHash<int, Vec3> places;
    for (const int light : LIT_MAIN::allLights())
        if (int id = 0, lamp = Qmi_GetLightParts(light); lamp > 0 && GetNWizID(lamp, id))
            Qmi_TransferPoints({&places[lamp], 1}, lamp, 0);
    return places;
}

void CommandForm::ProcLightParts(const std::vector<IdGroup> &table)
{
    const LogSection section(u"　立体化(ProcLightParts)"_s);
    DBG_UTIL::PutLog(u"　データ取得成功 tbl=%1"_s.arg(table.size()));
    const QHash<int, int> parts = partsById(CollectWizardIdTable(0));
    for (const IdGroup &group : table) {
        const int lamp = parts.value(group.id, -1);
        if (lamp < 0) {
            DBG_UTIL::PutLog(u"　エラー４：ウィザードＩＤ不正"_s);
            continue;
        }
        const int light = Qmi_GetPartsLightIndex(lamp);
        Qmi_ClearLightPartsLink(lamp);
        int room = -1;
        for (const int &id : group.members) {
            const int lit = parts.value(id, -1);
            if (lit < 0)
                DBG_UTIL::PutLog(u"　エラー２：ウィザードＩＤ不正"_s);
            if (lit < 0 || lit == lamp)
                continue;
            if (light >= 0)
                Qmi_AddEffectiveLightParts(lit, lamp);
            else
                Qmi_AddLightRefParts(lamp, lit);
            if (&id == &group.members.front())
                room = lit;
        }
        LIT_MAIN::NamePartsLight(room, lamp);
    }
}

void DeleteFarPartsAndFarShape()
{
    const auto isFar = [](const SceneObject &object) {
        constexpr double tenKilometres = 1e7;
        return !(glm::length(object.placement().position) < tenKilometres);
    };
    std::vector<SceneObject> strays;
    for (int part = Qmi_GetTopPartsIndex(); part >= 0; part = Qmi_GetNextPartsIndex(part)) {
        if (part > 0 && WorkParts(part).byUser() && isFar(SceneObject::Part(part)))
            strays.push_back(SceneObject::Part(part));
        else if (const int model = Qmi_GetPartsModelIndex(part); model >= 0 && Qmi_GetParentPartsNum(model) == 1)
            for (int shape = Qmi_GetShapeNum(model) - 1; shape >= 0; --shape)
                if (isFar(SceneObject::Shape(model, shape)))
                    strays.push_back(SceneObject::Shape(model, shape));
    }
    if (strays.empty())
        return;
    PRT_ALOC::EndAllocation();
    UndoRecord record(QME_UNDO_DELETE, u"削除"_s);
    for (const SceneObject &stray : strays)
        if (stray.exists())
            stray.isShape() ? Qmi_DeleteShape(stray.model, stray.shape) : Qmi_DeleteParts(stray.part);
    record.keep();
    emit events().sceneChanged();
}
