#pragma once
// A command of a partner, with the blocks that follow it. Each reader takes the next block only when that is of its
// type, so blocks that a partner leaves out do no harm.

#include "exchange/dataanalyzer.h"

#include <vector>

struct PlanScript {
    QByteArray bytes;       // empty: the block was damaged
    bool partsOnly = false; // the building has stayed as it was
};

/// A row of a table of network ids: a lamp and what it lights, or a room and its fittings.
struct IdGroup {
    int id = 0;
    std::vector<int> members;
};

class Arrival : public DataCommand
{
public:
    Arrival(const DataCommand &head, const DataAnalyzer &rest) : DataCommand(head), m_blocks(rest) {}

    std::optional<WinParam> ReadWndPlace();
    std::optional<QString> ReadString();
    std::optional<double> ReadCommon();
    std::optional<PlanScript> ReadScript();
    // These give nothing for a block that is not there.
    QByteArray ReadDiruva();
    QByteArray ReadPLSLINK();
    QByteArray ReadBitmap();
    QByteArray ReadBlock(int type);
    std::vector<IdGroup> ReadIdGroups();

private:
    bool nextIs(int type) const;

    DataAnalyzer m_blocks;
};
