// Floors and ceilings whose edges move.
#include "engine/slabs.h"

#include "engine/data/scenedata.h"
#include "engine/materials.h"
#include "engine/placement.h"
#include "engine/tests/inengine.h"

namespace
{
class Slabs : public InEngine
{
protected:
    int model = -1;

    void SetUp() override { model = Qmi_CreateModel(); }
    // Taken from a fresh snapshot at each call, so a shape that was fetched earlier still
    // describes the state before a move.
    engine::Ref<engine::ShapeData> shape() const { return Qmi_Snapshot()->models.get(model)->shapes[0]; }
    /// The stretch of the south side from one x to another goes out so far.
    void moveSouth(const engine::Ref<engine::ShapeData> &before, double from, double to, double way) const
    {
        // The south side is the line along y = 0 that runs towards greater x; other lines are
        // handed back whole and unmoved.
        const auto where = [=](SlabLine, const PlanLine &line) -> std::vector<MovedStretch> {
            const double length = line.to.x - line.from.x;
            if (std::abs(line.from.y) > 1 || std::abs(line.to.y) > 1 || length < 1)
                return {{1, line}};
            std::vector<MovedStretch> stretches;
            // Cuts the line at both ends of the stretch and skips empty pieces. For 0 to 2000 on a
            // side of 6000, the first piece ends at 1/3 and moves, the second ends at 1 and stays.
            for (double at = line.from.x; const double next : {std::max(from, at), std::min(to, line.to.x), line.to.x})
                if (next > at) {
                    const double down = at >= from && next <= to ? way : 0;
                    stretches.push_back({(next - line.from.x) / length, {{at, -down}, {next, -down}}});
                    at = next;
                }
            return stretches;
        };
        moveSlabLines(model, 0, *before, glm::dmat4(1), where);
    }
    double area() const
    {
        // Sums the cross products of the edges, which gives twice the area in square mm; 2e6
        // halves it and turns it into square metres.
        double doubled = 0;
        const SlabPlan plan = slabPlan(*shape(), glm::dmat4(1)).value();
        for (const auto &[from, to] : plan.edges)
            doubled += from.x * to.y - to.x * from.y;
        return doubled / 2e6;
    }
};

TEST_F(Slabs, StayABoxOrASectionWhereTheyCan)
{
    const PullParameter ell{true, {{{-1, -1}}, {{1, -1}}, {{1, 0}}, {{0, 0}}, {{0, 1}}, {{-1, 1}}}};
    // The box measures 6 by 4 m, which is 24; the ell lacks a quarter of that, which leaves 18.
    for (const auto &[kind, size] : {std::pair(ShapeKind::Box, 24.0), {ShapeKind::Pull, 18.0}}) {
        SCOPED_TRACE(int(kind));
        Qmi_SetShapeOffset(model, Qmi_CreateShape(model, kind), {{3000, 2000, 0}, {}, {6000, 4000, 100}});
        Qmi_SetPullParameter(model, 0, ell);
        const auto start = shape();
        EXPECT_NEAR(area(), size, 1e-6);
        moveSouth(start, 0, 6000, 500);
        EXPECT_EQ(Qmi_GetShapeType(model, 0), int(kind));
        EXPECT_NEAR(area(), size + 3, 1e-6);
        // Moves are counted from start, not from the shape just moved, so the area grows by 1 and
        // not by 3 + 1.
        moveSouth(start, 0, 2000, 500);
        EXPECT_NEAR(area(), size + 1, 1e-6);
        // The slab is only 4000 deep. The result is the outline of start, without the step from
        // the move before.
        moveSouth(start, 0, 6000, -9000);
        EXPECT_NEAR(area(), size, 1e-6) << "nothing would be left";

        // With a step, kept, and put back by somebody who has never seen the former one.
        moveSouth(start, 0, 2000, 500);
        const auto stepped = shape();
        const auto back = [](SlabLine, const PlanLine &line) -> std::vector<MovedStretch> {
            // Only the line that lies wholly outside goes back to y = 0. The short ones beside it
            // have one end there already and are returned as they are, though nothing remains for
            // them to join.
            const bool isOut = line.from.y < -1 && line.to.y < -1;
            return {{1, isOut ? PlanLine{{line.from.x, 0}, {line.to.x, 0}} : line}};
        };
        moveSlabLines(model, 0, *stepped, glm::dmat4(1), back);
        EXPECT_EQ(Qmi_GetShapeType(model, 0), int(kind));
        EXPECT_EQ(shape()->placement, start->placement);
        // The next kind has to become shape 0 of the same model again.
        Qmi_DeleteShape(model, 0);
    }
}
} // namespace
