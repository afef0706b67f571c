/*
 * Gives out network ids from two counters, one for parts and one for the plan, and passes over
 * those in `m_used`.
 */
#include "exchange/nwizidgenerate.h"

#include <utility>

namespace
{
using Limits = std::numeric_limits<qint32>;

// Jumps from 0x0FFFFFFF to 0x20000000 and from 0x7FFFFFFF back to 1, so 0 stays free to mean
// "none".
qint32 afterPartId(qint32 id) { return id == 0x0FFFFFFF ? 0x20000000 : id == Limits::max() ? 1 : id + 1; }
qint32 afterPlanId(qint32 id) { return id == -1 ? Limits::min() : id + 1; }

// The counter moves past used ids too; 0 comes back after a full round.
qint32 nextFree(NWizIDGenerate &ids, qint32 &counter, qint32 (*after)(qint32))
{
    const qint32 first = counter;
    do {
        const qint32 id = std::exchange(counter, after(counter));
        if (ids.AddUseID(id))
            return id;
    } while (counter != first);
    return 0;
}
} // namespace

// `try_emplace` leaves an existing entry alone, including its mark for deletion.
bool NWizIDGenerate::AddUseID(qint32 id) { return m_used.try_emplace(id, false).second; }

qint32 NWizIDGenerate::GenNWizID(qint32 wizardId, qint32)
{
    const qint32 id = wizardId & 0x3FFFFFFF;
    return AddUseID(id) ? id : 0;
}

qint32 NWizIDGenerate::CreateNWizID() { return nextFree(*this, m_nextPart, afterPartId); }
qint32 NWizIDGenerate::CreateDiruvaNWID() { return nextFree(*this, m_nextPlan, afterPlanId); }

void NWizIDGenerate::DelNWizID(qint32 id)
{
    if (const auto used = m_used.find(id); used != m_used.end())
        used->second = true;
}

void NWizIDGenerate::CommitDelete()
{
    std::erase_if(m_used, [](const auto &used) { return used.second; });
}

void NWizIDGenerate::Init() { m_used.clear(); }
