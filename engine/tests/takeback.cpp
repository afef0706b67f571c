/*
 * Checks that changes can be taken back from the differences between snapshots. Each change is
 * kept as the scene before and after it; Qmi_TakeBack gets these and a start scene, and either
 * undoes them all or refuses and alters nothing.
 */
#include "engine/takeback.h"
#include "engine/data/scenedata.h"
#include "engine/scene.h"

#include <gtest/gtest.h>

namespace
{
double placeOf(int part)
{
    Placement placement;
    Qmi_GetPartsOffset(part, placement);
    return placement.position.x;
}
void put(int part, double x) { Qmi_SetPartsOffset(part, {.position = {x, 0, 0}}); }

/// Carries the change out, and tells from what to what it led.
template <class Change> SceneChange make(Change change)
{
    // The snapshot has to be taken before the change runs; the pair is what the change is later
    // undone from.
    const auto before = Qmi_Snapshot();
    change();
    return {before, Qmi_Snapshot()};
}

TEST(TakeBack, BringsBackWhatTheChangesDidAndLeavesOtherWork)
{
    const Engine engine;
    const int wall = Qmi_CreateChildParts(0), door = Qmi_CreateChildParts(wall), other = Qmi_CreateChildParts(0);
    int chair = -1;
    put(other, 5);
    const SceneChange first = make([&] { put(wall, 1), put(door, 10); });
    // Made between the two changes and so part of neither; it has to outlive their undoing,
    // although it hangs on the wall.
    chair = Qmi_CreateChildParts(wall);
    const SceneChange second = make([&] { put(wall, 2), put(door, 20); });
    const auto start = Qmi_Snapshot();
    // Work after start that was never recorded: it is dropped when taking back succeeds.
    put(wall, 0), put(other, 7);
    EXPECT_TRUE(Qmi_TakeBack(std::array{first, second}, *start));
    EXPECT_EQ(placeOf(wall), 0);
    EXPECT_EQ(placeOf(door), 0);
    EXPECT_EQ(placeOf(other), 5); // what the last change did to it is gone
    EXPECT_EQ(Qmi_CheckPartsIndex(chair), 0);
}

TEST(TakeBack, LeavesAllAsItIsWhereOthersHaveTouchedTheSameThings)
{
    const Engine engine;
    const int wall = Qmi_CreateChildParts(0), door = Qmi_CreateChildParts(0);
    const SceneChange change = make([&] { put(wall, 1), put(door, 10); });
    // Comes after the recorded change and touches the same door, so 10 is no longer what is found
    // there and the call is refused. Even the unrecorded 2 then stays.
    put(door, 12);
    const auto start = Qmi_Snapshot();
    put(wall, 0), put(door, 2);
    EXPECT_FALSE(Qmi_TakeBack({&change, 1}, *start));
    EXPECT_EQ(placeOf(door), 2);
}
} // namespace
