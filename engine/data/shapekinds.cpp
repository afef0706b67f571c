/*
 * Holds one static table with the start values and face names of every shape kind, and looks it up
 * both ways. rowOf indexes it directly with the kind, so the rows' order is binding; kindOf
 * searches for the row whose ShapeParameters hold the same alternative and turns its position back
 * into a kind.
 */
#include "engine/data/shapekinds.h"

#include <algorithm>

namespace engine
{

/// In the order of ShapeKind.
static std::span<const KindRow> kindRows()
{
    static const Section square{{{-1, -1}, false}, {{1, -1}, false}, {{1, 1}, false}, {{-1, 1}, false}};
    static const Section rectangle{{{0, -1}, false}, {{1, -1}, false}, {{1, 1}, false}, {{0, 1}, false}};
    static const SweepPath upright{{{0, 0, -0.5}, false}, {{0, 0, 0.5}, false}};
    static const KindRow rows[] = {
        {"多面体", PolyhedronParameter{}, {}},
        {"球", SphereParameter{}, {"球面", "断面"}},
        {"直方体", BoxParameter{}, {"上面", "底面", "正面", "背面", "左側面", "右側面"}},
        {"円柱", CylinderParameter{}, {"側面", "上面", "底面", "断面"}},
        {"角柱", PoleParameter{}, {"側面", "上面", "底面"}},
        {"輪", RingParameter{}, {"表面", "断面"}},
        {"回転体", RevolveParameter{.section = rectangle}, {"側面", "断面"}},
        {"押し出し", PullParameter{.section = square}, {"側面", "始端面", "終端面"}},
        {"掃引体", SweepParameter{.path = upright, .section = square}, {"側面", "始端面", "終端面"}},
        {"壁", WallParameter{}, {"正面", "背面", "左端面", "右端面", "上面", "底面", "開口部"}},
        {"屋根", RoofParameter{}, {"屋根面", "底面", "軒先"}},
        {"多面体", PolyhedronParameter{}, {}}, // of a plug-in
    };
    // Catches a kind added without a row, but not two rows that changed places.
    static_assert(std::size(rows) == size_t(LastShapeKind) + 1);
    return rows;
}

const KindRow &rowOf(ShapeKind kind) { return kindRows()[size_t(kind)]; }

ShapeKind kindOf(const ShapeParameters &parameters)
{
    const auto rows = kindRows();
    const auto isOfKind = [&](const KindRow &row) { return row.parameters.index() == parameters.index(); };
    // The first match wins: PolyhedronParameter stands in row 0 and in the last row, and gives 0.
    return ShapeKind(std::ranges::find_if(rows, isOfKind) - rows.begin());
}

} // namespace engine
