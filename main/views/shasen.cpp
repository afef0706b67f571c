/*
 * Shows the planes as a part below the house, filled from the script of the floor plan's part.
 * `shown` owns the one object behind the menu entry: the planes are on while it exists, and
 * destroying it removes the part. showPlanes() keeps the engine's setting, the menu's check mark
 * and the panes in step with it. Parts are made and deleted under NoChange.
 */
#include "main/views/shasen.h"

#include "HostUtil/extendblocks.h"
#include "HostUtil/scenerecords.h"
#include "HostUtil/walldisplay.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/views.h"
#include "main/core/changes.h"
#include "main/core/networkids.h"
#include "main/core/placement.h"
#include "main/foundation/events.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace
{

constexpr int ShasenNetworkId = 0x10000010;
constexpr quint32 ShasenOption = ShasenGroup | 0x10, GroupsWithoutShasen = AllDrawGroups & ~ShasenGroup;
constexpr int FromFloorPlan = 0x10000000, FloorPlanKind = 6;

template <class F> int findChild(int parent, F wanted)
{
    for (int i = 0, count = Qmi_GetChildPartsNum(parent); i < count; ++i)
        if (const int child = Qmi_GetChildPartsIndex(parent, i); wanted(child))
            return child;
    return -1;
}

// The mask looks at the low 16 bits and at bits 28 and 29; the rest may differ. 0x10050006
// matches, while 0x30000006 does not. An untouched id of -1 fails as well.
bool isDiruvaPart(int part)
{
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    return (id & 0x3000FFFF) == (FromFloorPlan | FloorPlanKind) && !(flags & FittingFlag);
}

bool isShasenPart(int part) { return GetPartsNWID(part) == ShasenNetworkId; }

std::unique_ptr<ShasenObject> shown;

void showPlanes(Actions &actions, bool on)
{
    // The selection may lie within the planes that are about to be deleted, so it is ended while
    // the part still exists.
    if (shown && shown->IsChildParts(EditSelection.SelectedParts))
        PRT_ALOC::EndAllocation();
    shown = on ? std::make_unique<ShasenObject>() : nullptr;
    if (on && !shown->Load()) {
        // With the object gone, the lines below report -1 and take the check mark off again.
        shown.reset();
        QMessageBox::information(MainWindow::instance(), ProductTitle,
                                 u"敷地の用途地域が設定されていません。\n"
                                 "間取り編集プログラムで設定すると、斜線を表示できます。"_s);
    }
    Qmi_SetExtEnv(ItemShasenPart, shown ? shown->ShasenPartsIndex() : -1);
    actions.check("DiagMenu(2)", shown != nullptr);
    RX_MAIN::RedrawAllPanes();
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    actions.onCheck("DiagMenu(2)", [&actions](bool on) { showPlanes(actions, on); });
    for (const auto ends : {&ProgramEvents::documentReplaced, &ProgramEvents::ending})
        QObject::connect(&events(), ends, &window, [&actions] {
            showPlanes(actions, false);
            ShasenObject::DeleteOldShasenObject();
        });
});

} // namespace

bool hasShasenPlanes()
{
    const int plan = findChild(RX_MAIN::FindChildByWorkId(0), isDiruvaPart);
    // Load() passes a part it has made; here -1 stands in its place, so no part is created for the
    // question.
    return plan >= 0 && LoadExtendShasenScript(plan, -1);
}

void SetShasenCheckMode(bool on)
{
    // Acts on a change only; a repeated call would build the planes anew.
    if (on != (shown != nullptr))
        showPlanes(MainWindow::instance()->actions(), on);
}

int RX_MAIN::FindChildByWorkId(int parent)
{
    return findChild(parent, [](int child) {
        int id = -1, flags = 0;
        Qmi_GetWorkPartsID(child, id, flags);
        return (id & 0x1000FFFF) == HouseWorkId;
    });
}

bool ShasenObject::Load()
{
    // Reset first, so that a failure leaves no index behind.
    m_part = -1;
    const int house = RX_MAIN::FindChildByWorkId(0), plan = findChild(house, isDiruvaPart);
    if (plan < 0)
        return false;
    DeleteOldShasenObject();
    const NoChange bookkeeping;
    const int part = Qmi_CreateChildParts(house);
    Qmi_SetPartsName(part, u"斜線制限"_s);
    CommandForm::SetNWizID(part, ShasenNetworkId);
    // The script is loaded into the new part, which therefore has to exist beforehand and is
    // deleted again if loading fails.
    if (part < 0 || !LoadExtendShasenScript(plan, part)) {
        Qmi_DeleteParts(part);
        return false;
    }
    SetShapeAttributes(part, -1, ShasenOption, BitOperation::Assign, ~0u, true);
    for (const int pane : {PaneFront, PaneSide, PaneTop}) // the planes show in the perspective only
        Qmi_SetDrawOption(GroupsOfPane0 + pane, int(GroupsWithoutShasen));
    m_part = part;
    return true;
}

void ShasenObject::UnLoad()
{
    // The exchange makes a second call do nothing, as when the destructor follows. The id is
    // checked because the index may by now belong to another part.
    if (const int part = std::exchange(m_part, -1); part > 0 && isShasenPart(part)) {
        const NoChange bookkeeping;
        Qmi_DeleteParts(part);
    }
}

bool ShasenObject::IsChildParts(int part) const
{
    // Climbs through the parents, starting with the part itself. Without loaded planes the climb
    // runs out at the top and the answer is false.
    while (part > 0 && part != m_part)
        part = Qmi_GetParentPartsIndex(part);
    return part > 0;
}

void ShasenObject::DeleteOldShasenObject()
{
    if (const int old = findChild(RX_MAIN::FindChildByWorkId(0), isShasenPart); old > 0) {
        const NoChange bookkeeping;
        Qmi_DeleteParts(old);
    }
}
