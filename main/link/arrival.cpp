/*
 * Reads the blocks behind a partner's command one after another. Each reader first peeks at the
 * type of the next block through nextIs() and takes it only on a match, so callers must read in
 * the order in which the blocks were written.
 */
#include "main/link/arrival.h"

static constexpr int BlockPartsScript = 18;

// Damaged and absent blocks both end as empty bytes.
static QByteArray copyOf(std::optional<QByteArrayView> bytes) { return bytes ? bytes->toByteArray() : QByteArray(); }

bool Arrival::nextIs(int type) const
{
    const std::optional<BlockHeader> header = m_blocks.FindNextHeader();
    return header && header->type == type;
}

std::optional<WinParam> Arrival::ReadWndPlace()
{
    return nextIs(BlockWinParam) ? m_blocks.FindNextDataWinParam() : std::nullopt;
}

std::optional<QString> Arrival::ReadString()
{
    return nextIs(BlockString) ? m_blocks.FindNextDataStringVB() : std::nullopt;
}

std::optional<double> Arrival::ReadCommon()
{
    const std::optional<double> value = nextIs(BlockCommon) ? m_blocks.FindNextDataCommon() : std::nullopt;
    // An infinite or NaN value is used up but reported as absent, so callers can calculate with
    // what they get.
    return value && qIsFinite(*value) ? value : std::nullopt;
}

std::optional<PlanScript> Arrival::ReadScript()
{
    const bool partsOnly = nextIs(BlockPartsScript);
    if (partsOnly || nextIs(BlockScript))
        return PlanScript{copyOf(m_blocks.FindNextDataScript()), partsOnly};
    if (!m_blocks.atEnd() && !m_blocks.FindNextHeader()) // cut off: it must not pass for a command without a script
        return PlanScript();
    return {};
}

QByteArray Arrival::ReadDiruva() { return nextIs(BlockDiruva) ? copyOf(m_blocks.FindNextDataDiruva()) : QByteArray(); }

QByteArray Arrival::ReadPLSLINK()
{
    return nextIs(BlockPlslink) ? copyOf(m_blocks.FindNextDataPlslink()) : QByteArray();
}

QByteArray Arrival::ReadBitmap() { return nextIs(BlockBitMap) ? copyOf(m_blocks.FindNextDataBitMap()) : QByteArray(); }

QByteArray Arrival::ReadBlock(int type) { return nextIs(type) ? copyOf(m_blocks.FindNextDataBlock()) : QByteArray(); }

std::vector<IdGroup> Arrival::ReadIdGroups()
{
    std::vector<IdGroup> groups;
    if (!nextIs(BlockLightTable))
        return groups;
    // The copy walks through the table while m_blocks steps over the whole block at once.
    DataAnalyzer table = m_blocks;
    m_blocks.FindNextDataBlock(); // whatever is wrong inside, the next block is found
    for (int left = table.FindNextDataLightTableNum().value_or(0); left > 0; --left) {
        const std::optional<LightTableHead> head = table.FindNextDataLightDataNum();
        if (!head || head->count < 0)
            break;
        // Added before its members are read, so a table cut off after two of three members still
        // yields the group with those two.
        IdGroup &group = groups.emplace_back(IdGroup{head->id, {}});
        for (int i = 0; i < head->count; ++i) {
            const std::optional<int> member = table.FindNextDataLightData();
            if (!member)
                return groups;
            group.members.push_back(*member);
        }
    }
    return groups;
}
