#pragma once
// Network ids: the numbers by which the floor-plan program and this one name the same part of a house. They stand in
// the parts' extension blocks and are saved with the design. A design without a floor plan needs none.

#include <QtGlobal>
#include <vector>

constexpr int FloorPlanWizard = 2;

namespace CommandForm
{
/// The first part that this wizard has made, -1 when there is none. A house that the user has placed like furniture
/// does not count.
int FindWizardIndex(int wizard);

bool GetNWizID(int part, int &id);
void SetNWizID(int part, int id);
/// The id of the part that this one is a copy of; -1 none.
int GetCopyNWID(int part);
void SetCopyNWID(int part, int id);

/// For a part that was placed or read: directly in the design, a room or a roof it gets an id, elsewhere it loses its.
void SetNewNWID(int part, bool overwrite);
/// For a copy: the ids of the original go from its whole tree first.
void SetupNWID(int part, bool overwrite = true);

/// Notes the ids of a tree as the only ones in use, replaces those that are there twice and gives the missing ones.
void ReloadNWID(int part = -1);
void ClearAllNWIDTable();

bool CheckInterior(int part);
bool CheckRoof(int part);
/// A part that never has an id of its own.
bool CheckExceptCoop(int part);

struct IdOfPart {
    int id, part;
    bool operator==(const IdOfPart &) const = default;
};
/// The ids of the part, of its children, and of what the floor plan has built below them.
std::vector<IdOfPart> CollectWizardIdTable(int part);
} // namespace CommandForm
