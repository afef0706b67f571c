/*
 * Reads and writes the two places of a thing that gives way, its present one and its home, in an
 * extension block of its part. The block is believed only while the thing still stands where the
 * block says. Otherwise its present placement becomes its home.
 */
#include "main/core/belonging.h"

#include "engine/blocks.h"
#include "engine/packed.h"
#include "engine/scene.h"

namespace
{
// Reading and writing share this one order, 18 numbers in all, so a change here makes blocks in
// existing designs unreadable.
template <class IO, class T> void layout(IO &io, T &places)
{
    for (auto *place : {&places.now, &places.home})
        for (auto *vector : {&place->position, &place->rotation, &place->scale})
            for (int axis = 0; axis < 3; ++axis)
                io.float64((*vector)[axis]);
}

bool isNear(const Placement &a, const Placement &b)
{
    constexpr double Same = 1e-6;
    return glm::distance(a.position, b.position) < Same && glm::distance(a.rotation, b.rotation) < Same &&
           glm::distance(a.scale, b.scale) < Same;
}
} // namespace

Whereabouts whereaboutsOf(const SceneObject &thing)
{
    const Placement now = thing.placement();
    Whereabouts known;
    PackedReader reader(ReadPartsExtendBlock(thing.part, BelongingBlock));
    layout(reader, known);
    // A block that can't be read in full counts like none.
    return {now, reader.ok() && isNear(known.now, now) ? known.home : now};
}

void setWhereabouts(const SceneObject &thing, const Whereabouts &to)
{
    thing.setPlacement(to.now);
    PackedWriter block;
    if (to.hasGivenWay())
        layout(block, to);
    Qmi_SetPartsExtendBlockDataEx(thing.part, BelongingBlock, block.bytes);
}

double wayWithinWall(const Box3 &wall, const Box3 &start, const Box3 &now, int axis, double share)
{
    const double low = wall.min[axis] - std::max(0.0, wall.min[axis] - start.min[axis]) * share - now.min[axis],
                 high = wall.max[axis] + std::max(0.0, start.max[axis] - wall.max[axis]) * share - now.max[axis];
    // At most one of the two terms isn't 0. On a wall from 0 to 2000, a thing that began up to
    // 2100 may reach 2050 with a share of 0.5; if it now spans 1200 to 2200, `high` is -150 and so
    // is the result. When low > high it doesn't fit: along axis 2 it goes to the lower limit,
    // along the others to the middle.
    return low <= high ? std::max(0.0, low) + std::min(0.0, high) : axis == 2 ? low : (low + high) / 2;
}
