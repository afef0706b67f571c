#pragma once
// Network ids: the numbers by which the programs of the suite name the same part of a house.

#include <QtGlobal>
#include <unordered_map>

/// Remembers which ids are in use, so that none is given out twice.
class NWizIDGenerate
{
public:
    /// False when the id is in use already.
    bool AddUseID(qint32 id);
    /// The id that belongs to a wizard's part; 0 when it is in use already.
    qint32 GenNWizID(qint32 wizardId, qint32 subId = 0);
    /// For parts made in this program; never one of 0x10000000 to 0x1FFFFFFF, which name floors.
    qint32 CreateNWizID();
    /// For objects of the floor plan; negative.
    qint32 CreateDiruvaNWID();

    /// The id stays in use until `CommitDelete`.
    void DelNWizID(qint32 id);
    void CommitDelete();

    /// All ids are free again. The counters go on, so that a partner never meets an old id on a new part.
    void Init();

private:
    std::unordered_map<qint32, bool> m_used; // true: to be deleted
    qint32 m_nextPart = 1;
    qint32 m_nextPlan = std::numeric_limits<qint32>::min();
};
