#pragma once
// The parts of a house as the floor-plan program sees them, and its own data, which travel unread inside the design.

#include "engine/scene.h"
#include "main/core/networkids.h"
#include "main/link/arrival.h"

#include <QHash>

struct WorkParts {
    explicit WorkParts(int part);
    bool byUser() const { return id == -1; }
    bool isFitting() const { return flags & FittingFlag; }
    /// The floor plan places it, but knows nothing of its inside.
    bool isLeaf() const { return byUser() || isFitting(); }

    int id = -1, flags = 0;
};

/// By network id; of two with one id, the first.
QHash<int, int> partsById(const std::vector<CommandForm::IdOfPart> &table);

namespace CommandForm
{
/// Among the children; -1 none.
int FindHouseParts(int parent);
/// The part that carries the floor plan, else the house, else the root.
int GetDiruvaTargetParts();
QByteArray GetDiruvaData();
/// Without data nothing happens.
void SetDiruvaData(const QByteArray &data);
/// For a house that comes without its floor plan.
QByteArray MakeDummyDiruva();
void MakeWizIDTable(DataAnalyzer &stream);

/// The layouts of the user's parts; `withWizardParts` adds fittings and the lamps that the floor plan has placed.
QByteArray RecordPartsInfo(bool withWizardParts);
/// The lamps that the floor plan can name, each with its place in the house.
QHash<int, Vec3> lampPlaces();
/// Gives each lamp the parts that it lights; the first of them is its room.
void ProcLightParts(const std::vector<IdGroup> &table);

/// The design was saved by a version whose ids mean nothing to the floor-plan program.
inline bool m_OldFormatFile = false;
/// That, or it comes from an older product: the user is warned before it goes back to the floor plan.
bool isOlderDesign();
} // namespace CommandForm

/// Takes away, as a step of undo, what has strayed so far from the house that the floor plan cannot hold it.
void DeleteFarPartsAndFarShape();
