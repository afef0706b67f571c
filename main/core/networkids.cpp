/*
 * Gives parts the ids that they share with the floor plan, and replaces those that occur twice.
 * The ids stand in blocks on the parts themselves, while one generator for the whole file
 * remembers which are in use. ReloadNWID fills that memory anew from the tree; SetNewNWID and
 * SetupNWID deal with a single part or a copy.
 */
#include "main/core/networkids.h"

#include "engine/session.h"
#include "exchange/nwizidgenerate.h"
#include "main/core/blocks.h"

using namespace Qt::StringLiterals;
using namespace CommandForm;

namespace
{
NWizIDGenerate generator;

/// What a wizard has noted on the parts that it built.
struct WorkPartsId {
    explicit WorkPartsId(int part) { Qmi_GetWorkPartsID(part, id, flags); }

    bool byUser() const { return id == -1; }
    // The kind is in the low 16 bits and the high bit must be set too: 0x10000004 is kind 4, a
    // bare 4 is not. The user's -1 has 0xFFFF there and so is neither 1 nor 4.
    bool isKind(int kind) const { return (id & 0xFFFF) == kind && (id & 0x10000000); }
    /// The floor plan knows its children one by one.
    bool isOpen() const { return !byUser() && !(flags & FittingFlag); }

    int id = -1, flags = 0;
};

void forChildren(int part, auto &&visit)
{
    // The count is taken once, so a visit must not add or remove children.
    for (int i = 0, count = Qmi_GetChildPartsNum(part); i < count; ++i)
        visit(Qmi_GetChildPartsIndex(part, i));
}

bool qualifies(int part)
{
    // A part without a parent never qualifies.
    const int parent = Qmi_GetParentPartsIndex(part);
    return !CheckExceptCoop(part) && parent >= 0 && (parent == 0 || CheckInterior(parent) || CheckRoof(parent));
}

void ClearNWIDTree(int part)
{
    if (!ReadPartsExtendBlock(part, PartNetworkIdBlock).isEmpty())
        Qmi_DeletePartsExtendBlockEx(part, PartNetworkIdBlock);
    if (GetCopyNWID(part) != -1)
        SetCopyNWID(part, -1);
    forChildren(part, ClearNWIDTree);
}

/// The parts that the floor plan can name, in the order of the tree.
void collectKnown(int part, bool withChildren, std::vector<int> &parts)
{
    // The wish for children isn't handed down: below the first generation only open parts are
    // entered.
    parts.push_back(part);
    if (withChildren || WorkPartsId(part).isOpen())
        forChildren(part, [&](int child) { collectKnown(child, false, parts); });
}
} // namespace

int CommandForm::FindWizardIndex(int wizard)
{
    std::vector<int> parts;
    collectKnown(0, true, parts);
    const auto found = std::ranges::find(parts, wizard, Qmi_GetWizardID);
    return found != parts.end() ? *found : -1;
}

bool CommandForm::GetNWizID(int part, int &id)
{
    const std::optional<qint32> stored = numberIn<qint32>(ReadPartsExtendBlock(part, PartNetworkIdBlock));
    // Without a stored number the caller's id stays as it was.
    id = stored.value_or(id);
    return stored.has_value();
}

void CommandForm::SetNWizID(int part, int id) { Qmi_SetPartsExtendBlockDataEx(part, PartNetworkIdBlock, blockOf(id)); }
int CommandForm::GetCopyNWID(int part)
{
    const int ofScript = numberIn<qint32>(ReadPartsExtendBlock(part, CopySourceBlock)).value_or(-1); // it has no others
    // A number in the header wins, even a stored -1, and so hides the one in the other block.
    return numberIn<qint32>(ReadHeaderExtendBlock(part, CopySourceBlock)).value_or(ofScript);
}
void CommandForm::SetCopyNWID(int part, int id) { Qmi_SetExtendBlockDataEx(part, CopySourceBlock, blockOf(id)); }

bool CommandForm::CheckInterior(int part) { return WorkPartsId(part).isKind(1); }
bool CommandForm::CheckRoof(int part) { return WorkPartsId(part).isKind(4); }

bool CommandForm::CheckExceptCoop(int part)
{
    return Qmi_GetWizardID(part) > 0 || Qmi_GetPartsName(part) == u"エレベーショングリッド１"_s;
}

void CommandForm::SetNewNWID(int part, bool overwrite)
{
    int id = 0;
    const bool has = GetNWizID(part, id);
    // Both the place in the tree and a floor plan in the design are needed.
    if (qualifies(part) && FindWizardIndex(FloorPlanWizard) >= 0) {
        if (overwrite || !has)
            SetNWizID(part, generator.CreateNWizID());
    } else if (has) {
        Qmi_DeletePartsExtendBlockEx(part, PartNetworkIdBlock);
    }
}

void CommandForm::SetupNWID(int part, bool overwrite)
{
    // The whole tree is cleared, but only its top part can get a new id here.
    ClearNWIDTree(part);
    SetNewNWID(part, overwrite);
}

void CommandForm::ReloadNWID(int part)
{
    // Otherwise a second run would find each stored id already taken and replace it.
    generator.Init();
    std::vector<int> parts, needy;
    collectKnown(std::max(part, 0), part <= 0, parts);
    if (part <= 0)
        SetNWizID(0, 0);
    // Stored ids first: a new one must not be one that a part further on has, which would then lose it.
    for (const int known : parts)
        if (int id = 0; !GetNWizID(known, id) || !generator.AddUseID(id))
            needy.push_back(known);
    for (const int known : needy) {
        const WorkPartsId work(known);
        int id = 0;
        // A needy part that has an id is one whose number the generator refused.
        const bool twice = GetNWizID(known, id);
        if (!twice && work.byUser() && !qualifies(known))
            continue;
        // A wizard's part without an id gets one from its work id and flags. For the others, and
        // when that yields 0, a fresh one is created.
        id = twice || work.byUser() ? 0 : generator.GenNWizID(work.id, work.flags);
        SetNWizID(known, id != 0 ? id : generator.CreateNWizID());
    }
}

void CommandForm::ClearAllNWIDTable() { generator.Init(); }

std::vector<IdOfPart> CommandForm::CollectWizardIdTable(int part)
{
    std::vector<int> parts;
    collectKnown(part, true, parts);
    std::vector<IdOfPart> table;
    for (const int known : parts)
        if (int id = 0; GetNWizID(known, id))
            table.push_back({id, known});
    return table;
}
