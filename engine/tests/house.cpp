// Whole houses: saved and opened, walked through, and edited for a long time.

#include "bench/house/house.h"
#include "engine/core/state.h"
#include "engine/data/drawmesh.h"
#include "engine/growingfile.h"
#include "engine/tests/inengine.h"
#include "engine/undocommand.h"

#include <random>

using namespace engine;

namespace
{
// Two scenes count as equal in these tests when saved() gives the same bytes for both.
class Houses : public InEngine
{
protected:
    /// Holds every value of the scene, and nothing of the way in which it came about.
    static QByteArray saved()
    {
        QByteArray bytes;
        Qmi_SaveFileToMemory(0, bytes);
        return bytes;
    }
};

// Each turn changes the scene, writes a snapshot through the same GrowingFile and opens it in a
// second engine, which must save the same bytes.
TEST_F(Houses, AGrowingFileHoldsEachStateAndWritesOnlyWhatIsNew)
{
    makeHouse({1, 300, 20000});
    const QString path = write(u"家.q3d"_s, {}), beside = path + u".blocks"_s;
    GrowingFile file(path);
    qint64 size = 0;
    // The first turn has no earlier size to compare with. The part copied in the second and the
    // name changed in the third must leave the .blocks file as long as it was.
    for (const int added : {0, 1, 0}) {
        if (added > 0)
            Qmi_CopyParts(1);
        else
            Qmi_SetPartsName(1, Qmi_GetPartsName(1) + u'x');
        ASSERT_EQ(file.write(*Qmi_Snapshot(), {}), 0);
        const QByteArray now = saved();
        Engine other;
        const EngineScope scope(other);
        ASSERT_EQ(Qmi_LoadFile(-1, path), 0);
        EXPECT_TRUE(saved() == now);
        EXPECT_TRUE(size == 0 || QFileInfo(beside).size() == size) << "the copy shows the same meshes";
        size = QFileInfo(beside).size();
        EXPECT_LT(QFileInfo(path).size(), size / 2);
    }
    // The cut happens without `file` knowing of it. Its next write must look at what is really on
    // disk, or the last load would fail.
    QFile(beside).resize(size / 2);
    EXPECT_EQ(Qmi_LoadFile(-1, path), FileDamaged);
    ASSERT_EQ(file.write(*Qmi_Snapshot(), {}), 0);
    EXPECT_EQ(Qmi_LoadFile(-1, path), 0);
}

TEST_F(Houses, ASeedAlwaysGivesTheSameHouseAndItsFileGivesItBack)
{
    const auto fileOf = [](const HouseOrder &order) {
        Qmi_Initialize();
        Qmi_CreateShape(modelOf(makeHouse(order).roof), ShapeKind::Polyhedron); // still without a mesh
        return saved();
    };
    // House 2 is built before both builds of house 1, so anything that outlived Qmi_Initialize
    // would make those two differ.
    const QByteArray other = fileOf({2, 300, 20000}), first = fileOf({1, 300, 20000});
    EXPECT_TRUE(first != other && first == fileOf({1, 300, 20000}));
    ASSERT_EQ(Qmi_LoadFile(-1, write(u"家.q3d"_s, first)), 0);
    EXPECT_EQ(Qmi_GetPartsNum(), 300);
    EXPECT_TRUE(saved() == first);
    Qmi_DeleteParts(Qmi_CopyParts(1));
    EXPECT_TRUE(saved() == first) << "nothing is left of a copy, its colours neither";
}

TEST_F(Houses, InstancesShareTheirMeshesAlsoAfterOpening)
{
    makeHouse();
    Qmi_LoadFile(-1, write(u"家.q3d"_s, saved()));
    std::set<Ref<DrawMesh>> meshes;
    int lamps = 0;
    for (int part = 0; part >= 0; part = Qmi_GetNextPartsIndex(part))
        if (Qmi_GetPartsName(part) == u"ペンダントライト"_s) {
            meshes.insert(drawMesh(*scene().models.get(modelOf(part))->shapes.back()));
            ++lamps;
        }
    EXPECT_EQ(std::pair(lamps, meshes.size()), std::pair(12, size_t(1)));
}

TEST_F(Houses, AVisitorComesInByTheOpenDoorAndGoesUpstairs)
{
    const House house = makeHouse();
    View view;
    view.eye = {2600, -4000, 1500};
    // Walks from where the eye is now. Reading the view back makes the next walk start where this
    // one ended, even if it was stopped on the way.
    const auto goTo = [&](double x, double y) {
        const int result = Qmi_WalkOrthogonal(2, view.eye, {x, y, 0});
        Qmi_GetView(0, 0, view);
        return result;
    };
    EXPECT_EQ(goTo(2600, 450), 1);
    // The action is queued at time 0 and the clock then moved to 5, which opens the door: the way
    // in that gave 1 before now gives 0.
    Qmi_SetDisplayTime(0);
    Qmi_QueAction(house.doors[0]);
    Qmi_SetDisplayTime(5);
    for (const auto &[x, y] : {std::pair(2600, 1200), {1500, 1200}, {1500, 450}, {500, 450}, {500, 4100}})
        EXPECT_EQ(goTo(x, y), 0) << x << ' ' << y;
    // The targets all have height 0, so the height comes from the walk: the eye stays 1500 above
    // the floor it reaches, here one at 2900.
    EXPECT_THAT(view.eye, isAt({500, 4100, 2900 + 1500}, 0.1));
}

/// One edit of a user's day, chosen by a number. It finds its objects by their places, so it does the same in
/// scenes that are equal but number their objects differently.
void edit(unsigned number, const QString &picture)
{
    // The number alone seeds all choices, which are drawn in a fixed order. One call of random()
    // more or less can turn the same number into another edit.
    std::mt19937 random(number);
    const auto anyPart = [&] {
        int part = 0;
        for (int steps = int(random() % unsigned(Qmi_GetPartsNum())); steps > 0; --steps)
            part = Qmi_GetNextPartsIndex(part);
        return part;
    };
    const int part = anyPart(), other = anyPart(), model = Qmi_GetPartsModelIndex(part);
    // A model without shapes counts as having one, because a remainder by 0 is undefined; shape is
    // then 0 although there is none.
    const int shape = int(random() % unsigned(std::max(Qmi_GetShapeNum(model), 1)));
    const bool small = Qmi_GetChildPartsNum(part) == 0;
    const double value = random() % 1000;
    const std::function<void()> edits[] = {
        [&] { Qmi_SetPartsOffset(part, {Vec3(value), {0, 0, value}}); },
        [&] { Qmi_DeleteParts(small ? part : -1); },
        [&] { Qmi_CopyParts(small ? part : -1); },
        [&] { Qmi_PastePartsFromBuffer(small && Qmi_CopyPartsToBuffer(part, true) == 0 ? other : -1); },
        [&] { Qmi_MoveParts(part, other); },
        [&] { Qmi_CreateShape(model, ShapeKind(random() % 12)); },
        [&] { Qmi_MoveShape(model, shape, Qmi_GetPartsModelIndex(other)); },
        [&] { Qmi_SetWallParameter(model, shape, {2, value / 1000, 0.5}); },
        [&] { Qmi_SetPartsColor(part, Qmi_GetShapeColor(Qmi_GetPartsModelIndex(other), 0)); },
        [&] { Qmi_SetPartsTexture(part, Qmi_CreateTexture(picture)); },
        [&] { Qmi_CalcPartsTexture(part); },
        [&] { Qmi_SetPrimitiveTexture(model, shape, 0, Qmi_CreateTexture(picture)); },
        [&] { Qmi_DeleteTexture(Qmi_GetShapeTexture(model, shape)); },
        [&] { Qmi_ResizeShapeTexture(model, shape, 2, 0.5); },
        [&] { Qmi_addActionRoute(part, other); },
        [&] { Qmi_AddSensor(part, 0, {{}, Vec3(value), Vec3(100), SensorAction::Show, other}); },
        [&] { Qmi_InsertViewWithTime(2, {}, value / 50); },
        [&] { Qmi_SetPartsExtendBlockDataEx(part, 302, QByteArray::number(value)); },
    };
    edits[random() % std::size(edits)]();
}

// steps lists the edit numbers of each undo step, and done tells how many of these steps are in
// effect. Entries from done on are undone and can still be redone.
TEST_F(Houses, AfterALongDayTheSceneIsWhatItsRemainingStepsMakeFromScratch)
{
    const QString picture = pictureFile(u"a.png"_s, Qt::red);
    const House house = makeHouse();
    const QByteArray start = saved();
    Qmi_SetUndoLevel(1000);
    std::mt19937 random(7);
    std::vector<std::vector<unsigned>> steps;
    size_t done = 0;
    for (int turn = 0; turn < 1500; ++turn) {
        const unsigned choice = random() % 8;
        if (choice < 2) {
            // Both calls return how many steps they really took. A negative number wraps in the
            // unsigned done and still comes out right: 5 less 3 gives 2.
            done += choice ? Qmi_Redo(1 + random() % 4) : -Qmi_Undo(1 + random() % 4);
            continue;
        }
        std::vector<unsigned> step(1 + random() % 3);
        Qmi_BeginRecord(3, {});
        for (unsigned &number : step)
            edit(number = random(), picture);
        // A cancelled record is not logged, so anything it left in the scene would show as a
        // difference at the end.
        if (choice == 2) {
            Qmi_CancelRecord();
            continue;
        }
        // Edits may have no effect, and then no new operation appears. Logging such a step would
        // put done out of line with the undo history.
        const int newest = Qmi_GetLastOperationID(1);
        Qmi_EndRecord();
        if (Qmi_GetLastOperationID(1) == newest)
            continue; // nothing has changed
        // A new step ends what could be redone. With 2 of 5 steps undone, done is 3: the list is
        // cut to 3 and the new step lands at index 3, with done at 4.
        steps.resize(done++);
        steps.push_back(step);
    }
    const QByteArray end = saved();
    Box3 box, fresh;
    Qmi_GetCurrentBoundary(box);

    EXPECT_EQ(Qmi_Undo(1000), int(done));
    EXPECT_TRUE(saved() == start);
    for (const int lamp : house.lamps)
        EXPECT_EQ(Qmi_GetPartsName(lamp), u"ペンダントライト"_s) << "an index stays what it was";

    Qmi_Initialize();
    makeHouse();
    for (size_t step = 0; step < done; ++step)
        for (const unsigned number : steps[step])
            edit(number, picture);
    EXPECT_TRUE(saved() == end);
    Qmi_GetCurrentBoundary(fresh);
    EXPECT_EQ(box, fresh);
}
} // namespace
