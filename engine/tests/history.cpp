/*
 * Checks how the engine records edits and takes them back, first with random edits, then with
 * small scenes made by hand, and last with threads and several engines. The random tests keep
 * copies of the scene, step back and forth and compare with sameScene() and isSound(). The others
 * put edits between Qmi_BeginRecord and Qmi_EndRecord or Qmi_CancelRecord and look at what
 * Qmi_Undo and Qmi_Redo return and restore. The calls act on the engine that is current in their
 * thread, so a test creates one before it edits.
 */
#include "engine/core/history.h"
#include "engine/core/state.h"
#include "engine/data/links.h"
#include "engine/materials.h"
#include "engine/recordaside.h"
#include "engine/scene/tree.h"
#include "engine/undocommand.h"

#include <gtest/gtest.h>
#include <random>
#include <thread>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
// Entries that share one object pass without a look inside; otherwise both must exist and have
// equal content. Running to the larger size lets tables of 3 and 5 slots match when the last two
// are empty.
template <class T> bool sameTable(const Table<T> &a, const Table<T> &b)
{
    for (int i = 0; i < std::max(a.size(), b.size()); ++i)
        if (a.ref(i) != b.ref(i) && !(a.get(i) && b.get(i) && same(*a.get(i), *b.get(i))))
            return false;
    return true;
}
bool sameScene(const SceneData &a, const SceneData &b)
{
    return sameTable(a.parts, b.parts) && sameTable(a.models, b.models) && sameTable(a.attributes, b.attributes) &&
           sameTable(a.colors, b.colors) && sameTable(a.textures, b.textures) && sameTable(a.lights, b.lights) &&
           sameTable(a.viewpoints, b.viewpoints) && sameTable(a.leads, b.leads) && same(*a.document, *b.document);
}

/// Every part hangs in the tree once, everything it names as its own exists, and nothing stale is kept of it.
bool isSound(const SceneData &scene)
{
    // A cache built afresh is the measure for the one that the history keeps up to date. The kept
    // one belongs to the current engine, so the scene given must be the current scene of that
    // engine.
    SceneCache fresh(scene), &kept = state().history.cache();
    for (int i = scene.parts.next(0); i >= 0; i = scene.parts.next(i + 1))
        if (const int model = scene.parts.get(i)->model;
            fresh.users(model) != kept.users(model) || fresh.box(i, glm::dmat4(1)) != kept.box(i, glm::dmat4(1)))
            return false;
    const std::vector<int> tree = subtree(scene, 0);
    int parts = 0;
    for (int i = scene.parts.next(0); i >= 0; i = scene.parts.next(i + 1), ++parts)
        for (const int child : scene.parts.get(i)->children)
            if (!scene.parts.get(child) || scene.parts.get(child)->parent != i)
                return false;
    for (int i = scene.lights.next(0); i >= 0; i = scene.lights.next(i + 1))
        if (const int owner = scene.lights.get(i)->part; owner >= 0 && !scene.parts.get(owner))
            return false;
    // A part cut off from the root makes the tree smaller than the count. One that hangs twice
    // could make up for it, so the numbers must also differ from each other.
    return int(tree.size()) == parts && std::set<int>(tree.begin(), tree.end()).size() == tree.size();
}

/// Does to the scene what a user's day does, in any order.
class Editor
{
public:
    // The same seed gives the same edits on every run, so the seed and turn in a failure message
    // are enough to repeat it.
    explicit Editor(unsigned seed) : m_random(seed) {}
    int upTo(int most) { return int(m_random() % unsigned(most + 1)); }
    // Looks for an entry from a random slot onwards and starts over at the front if none follows.
    // With entries in 0, 2 and 7, slot 3 leads to 7 and slot 8 to 0. An empty table gives a
    // negative number.
    template <class T> int any(const Table<T> &table)
    {
        const int found = table.next(upTo(table.size()));
        return found >= 0 ? found : table.next(0);
    }
    void change()
    {
        // The model may be negative and the shape numbers below may not exist; such calls too must
        // leave the scene sound.
        const int part = any(scene().parts), model = any(scene().models);
        switch (upTo(13)) {
        case 0:
        case 1:
            Qmi_CreateChildParts(part);
            break;
        case 2:
            Qmi_DeleteParts(part);
            break;
        case 3:
            Qmi_MoveParts(part, any(scene().parts));
            break;
        case 4:
            Qmi_SetPartsName(part, QString::number(upTo(1000)));
            break;
        case 5:
            Qmi_SetPartsOffset(part, {Vec3(upTo(1000)), Vec3(upTo(360)), Vec3(1)});
            break;
        case 6:
            Qmi_AddModel(part, Qmi_CreateModel());
            break;
        case 7:
            Qmi_CreateShape(model, ShapeKind(upTo(11)));
            break;
        case 8:
            Qmi_DeleteShape(model, upTo(3));
            break;
        case 9:
            Qmi_SetShapeOffset(model, upTo(3), {Vec3(upTo(9)), Vec3(0), Vec3(1 + upTo(9))});
            break;
        case 10:
            Qmi_CopyParts(part);
            break;
        case 11:
            Qmi_SetPartsExtendBlockDataEx(part, 302, QByteArray::number(upTo(99)));
            break;
        case 12:
            edit(&SceneData::lights, create(&SceneData::lights), [&](LightData &l) { l.part = part; });
            break;
        case 13:
            editDocument([&](DocumentData &d) { d.unitFactor = d.gridInterval = 1 + upTo(100); }); // more than a view
            break;
        }
    }

private:
    std::mt19937 m_random;
};
} // namespace

TEST(History, LeadsBackToEveryStateThatAStepEndedIn)
{
    for (unsigned seed = 1; seed <= 20; ++seed) {
        Engine engine;
        Editor editor(seed);
        // More than the 300 turns can fill, so no step is dropped and states keeps its numbering.
        Qmi_SetUndoLevel(1000);
        std::vector<SceneData> states{scene()}; // before the first step, after each one
        size_t now = 0;
        for (int turn = 0; turn < 300; ++turn) {
            switch (editor.upTo(5)) {
            case 0:
                // Undo returns the steps it really took, which may be fewer than asked for, so now
                // stays within states.
                now -= size_t(Qmi_Undo(1 + editor.upTo(3)));
                break;
            case 1:
                now += size_t(Qmi_Redo(1 + editor.upTo(3)));
                break;
            default:
                Qmi_BeginRecord(3, u"変更"_s);
                for (int i = editor.upTo(6); i >= 0; --i)
                    editor.change();
                if (editor.upTo(3) == 0) {
                    Qmi_CancelRecord();
                    break;
                }
                // The number of the newest step is read before and after the record ends. If it
                // stays the same, the record left no step and states must not grow.
                if (const int newest = Qmi_GetLastOperationID(1); Qmi_EndRecord(), Qmi_GetLastOperationID(1) == newest)
                    break; // nothing has changed
                // Drops the states that could have been redone and puts the new one in their
                // place: with now at 2 of five states, 0 to 2 are kept and the new one becomes
                // number 3.
                states.resize(++now);
                states.push_back(scene());
            }
            // After a cancelled record now has not moved, so this also proves that cancelling
            // restores the scene.
            ASSERT_TRUE(sameScene(scene(), states[now])) << "seed " << seed << ", turn " << turn;
            ASSERT_TRUE(isSound(scene()));
        }
    }
}

TEST(History, StaysSoundWhenTheSceneAlsoChangesOutsideIt)
{
    for (unsigned seed = 1; seed <= 30; ++seed) {
        Engine engine;
        Editor editor(seed);
        for (int turn = 0; turn < 200; ++turn) {
            const bool recorded = editor.upTo(2) != 0;
            if (recorded)
                Qmi_BeginRecord(3, {});
            for (int i = editor.upTo(5); i >= 0; --i) {
                // About one change in four escapes the record, even in the middle of it.
                Qmi_EnableUndo(editor.upTo(3) != 0);
                editor.change();
            }
            Qmi_EnableUndo(true);
            if (editor.upTo(3) == 0) {
                const SceneData before = scene();
                {
                    // Half of the time the scene is also edited while the record is set aside.
                    // That edit must be gone when the scope ends, as the comparison with before
                    // shows.
                    const RecordAside aside(editor.upTo(1) ? std::function<void()>() : [&] { editor.change(); });
                    ASSERT_TRUE(isSound(scene())) << "seed " << seed << ", turn " << turn;
                }
                ASSERT_TRUE(sameScene(scene(), before)) << "seed " << seed << ", turn " << turn;
            }
            // Also reached when no record was begun, which must do no harm.
            if (editor.upTo(4) == 0)
                Qmi_CancelRecord();
            else
                Qmi_EndRecord();
            ASSERT_TRUE(isSound(scene())) << "seed " << seed << ", turn " << turn;
            if (editor.upTo(2) == 0) {
                const SceneData before = scene();
                const int steps = Qmi_Undo(1 + editor.upTo(9));
                ASSERT_TRUE(isSound(scene())) << "seed " << seed << ", turn " << turn;
                // Redoing just the steps that were undone must lead back to the same scene.
                ASSERT_EQ(Qmi_Redo(steps), steps);
                ASSERT_TRUE(sameScene(scene(), before)) << "seed " << seed << ", turn " << turn;
                // Often leaves steps to be redone, so that the next turn records on top of them.
                Qmi_Undo(editor.upTo(steps));
            }
        }
    }
}

TEST(History, ARecordSetAsideGoesOnAfterwards)
{
    Engine engine;
    const int chair = Qmi_CreateChildParts(0);
    const auto x = [chair] { return scene().parts.get(chair)->placement.position.x; };
    const auto move = [chair](double to) { Qmi_SetPartsOffset(chair, {.position = {to, 0, 0}}); };
    const auto work = [&](double moved, const std::function<void()> &change, double seen) {
        move(moved);
        // Takes the scene back to where the record began and then runs the change. At the end of
        // the scope the recorded edits return and the change is dropped: the second call sees 50
        // inside, and 200 stands afterwards.
        const RecordAside aside(change);
        EXPECT_EQ(x(), seen);
        const Unrecorded bookkeeping;
        Qmi_SetPartsName(chair, u"椅子"_s);
    };
    Qmi_BeginRecord(3, u"移動"_s);
    work(100, {}, 0);
    work(200, [&] { move(50); }, 50);
    EXPECT_EQ(x(), 200);
    Qmi_EndRecord();
    EXPECT_EQ(Qmi_Undo(9), 1);
    EXPECT_EQ(x(), 0);
    // The name was set under Unrecorded, so neither the end of the scope nor the undo takes it
    // back.
    EXPECT_EQ(Qmi_GetPartsName(chair), u"椅子"_s);
}

TEST(History, TakesBackOnlyWhatItsStepChanged)
{
    Engine engine;
    const int house = Qmi_CreateChildParts(0), chair = Qmi_CreateChildParts(house);
    Qmi_BeginRecord(3, u"移動"_s);
    Qmi_SetPartsOffset(chair, {{1000, 0, 0}, {}, Vec3(1)});
    const int table = Qmi_CreateChildParts(house);
    Qmi_EndRecord();
    const int lamp = Qmi_CreateChildParts(house);
    Qmi_SetPartsName(chair, u"椅子"_s);

    // Undo must not bring back the whole former scene, since the lamp and the name came after the
    // step and have to stay.
    EXPECT_EQ(Qmi_Undo(1), 1);
    Placement placement;
    Qmi_GetPartsOffset(chair, placement);
    EXPECT_EQ(placement, Placement());
    EXPECT_EQ(Qmi_GetPartsName(chair), u"椅子"_s);
    EXPECT_EQ(scene().parts.get(house)->children, (std::vector{chair, lamp}));
    EXPECT_EQ(Qmi_Redo(1), 1);
    // The table returns to its old place between the two and is not appended.
    EXPECT_EQ(scene().parts.get(house)->children, (std::vector{chair, table, lamp}));
}

TEST(History, PassesOverWhatIsGone)
{
    Engine engine;
    const int room = Qmi_CreateChildParts(0), chair = Qmi_CreateChildParts(room);
    Qmi_BeginRecord(11, u"削除"_s);
    Qmi_DeleteParts(chair);
    Qmi_EndRecord();
    Qmi_DeleteParts(room);
    // The step still counts although the chair has no room to return to; only the root is left.
    EXPECT_EQ(Qmi_Undo(1), 1);
    EXPECT_EQ(Qmi_GetPartsNum(), 1);
}

TEST(History, BringsDeletedPartsBackWithEverythingThatLedToThem)
{
    Engine engine;
    const int lamp = Qmi_CreateChildParts(0), shade = Qmi_CreateChildParts(lamp), model = Qmi_CreateModel();
    Qmi_AddModel(shade, model);
    const int light = create(&SceneData::lights);
    edit(&SceneData::lights, light, [&](LightData &value) { value.part = shade; });
    Qmi_SelectParts(shade);
    Qmi_SetAllocateLayer(lamp);
    Qmi_SetPartsHandleControlSW(shade, 0, 4, 0);

    Qmi_BeginRecord(11, u"削除"_s);
    EXPECT_EQ(Qmi_DeleteParts(lamp), 0);
    Qmi_EndRecord();
    EXPECT_FALSE(scene().models.get(model) || scene().lights.get(light));
    EXPECT_EQ(state().selection.part, -1);
    EXPECT_EQ(state().selection.placementLayer, 0);
    EXPECT_FALSE(scene().parts.get(lamp) || scene().parts.get(shade));
    // The number of the lamp stays reserved while undo can still bring the lamp back.
    EXPECT_NE(Qmi_CreateChildParts(0), lamp);

    Qmi_Undo(1);
    EXPECT_EQ(Qmi_GetPartsModelIndex(shade), model);
    EXPECT_EQ(scene().lights.get(light)->part, shade);
    int move, rotate, scale;
    Qmi_GetPartsHandleControlSW(shade, move, rotate, scale);
    EXPECT_EQ(rotate, 4);
}

TEST(History, SwitchesAndLocksBelongToNoRecord)
{
    Engine engine;
    const int part = Qmi_CreateChildParts(0), model = Qmi_CreateModel();
    const int shape = Qmi_CreateShape(model, ShapeKind::Box);
    Qmi_BeginRecord(28, {});
    Qmi_SetShapeName(model, shape, u"床"_s);
    Qmi_SetShapeHandleControlSW(model, shape, 0, 0, 0);
    Qmi_SetPartsDisp(part, 0);
    // Cancelling takes back the name alone; the switches and the display set within the same
    // record stay at 0.
    Qmi_CancelRecord();
    int move, rotate, scale, display;
    Qmi_GetShapeHandleControlSW(model, shape, move, rotate, scale);
    Qmi_GetPartsDisp(part, display);
    EXPECT_EQ(move + rotate + scale + display, 0);
    EXPECT_EQ(Qmi_GetShapeName(model, shape), u"直方体"_s);
}

TEST(History, AViewMovedWhileRecordingWasOffComesBackWithTheStep)
{
    Engine engine;
    const DocumentData start = *scene().document;
    Qmi_BeginRecord(21, {});
    {
        // A name set this way would stay, but the view does not: the step brings back the view
        // that its record began with.
        const Unrecorded unrecorded;
        editDocument([](DocumentData &d) { d.camera.view.eye = {1, 2, 3}; });
    }
    Qmi_EndRecord();
    Qmi_Undo(1);
    EXPECT_TRUE(same(*scene().document, start));
}

TEST(History, StepsAreCountedNamedAndDropped)
{
    Engine engine;
    EXPECT_EQ(Qmi_EndRecord(), -1);
    EXPECT_EQ(Qmi_CancelRecord(), -1);
    Qmi_SetUndoLevel(3);
    for (int type = 1; type <= 5; ++type) {
        Qmi_BeginRecord(type, QString::number(type)); // ends the one before
        Qmi_CreateChildParts(0);
    }
    // The fifth record is still open, and undo ends it first. Of five steps the level of 3 has
    // kept 3, 4 and 5, so 4 is now the newest to undo and 5 the next to redo.
    EXPECT_EQ(Qmi_Undo(1), 1);
    OperationTag tag;
    EXPECT_TRUE(Qmi_GetOperationTag(Qmi_GetLastOperationID(1), tag));
    EXPECT_EQ(tag.caption, u"4"_s);
    EXPECT_TRUE(Qmi_GetOperationTag(Qmi_GetLastOperationID(-1), tag));
    EXPECT_EQ(tag.type, 5);
    EXPECT_EQ(Qmi_GetLastOperationID(3), -1);
    EXPECT_EQ(Qmi_Undo(9), 2);
    // The root and the parts of the two steps that were dropped can no longer be taken back.
    EXPECT_EQ(Qmi_GetPartsNum(), 3);
    Qmi_BeginRecord(6, {});
    Qmi_SetPartsName(0, u"家"_s);
    Qmi_EndRecord();
    // The new step has thrown away what could be redone.
    EXPECT_EQ(Qmi_Redo(9), 0);
    EXPECT_EQ(Qmi_GetPartsNum(), 3);
}

TEST(History, ARecordThatChangedNothingLeavesNoStepAndWhatCanBeRedone)
{
    Engine engine;
    const int part = Qmi_CreateChildParts(0), model = Qmi_CreateModel();
    Qmi_AddModel(part, model);
    const int shape = Qmi_CreateShape(model, ShapeKind::Revolve);
    Qmi_BeginRecord(3, {});
    Qmi_SetPartsName(part, u"花瓶"_s);
    Qmi_EndRecord();
    Qmi_Undo(1);

    Qmi_BeginRecord(28, {}); // a dialog that writes what it has read, and tries a texture
    ShapeParameters parameters;
    Placement placement;
    Qmi_GetShapeParameters(model, shape, parameters);
    Qmi_GetShapeOffset(model, shape, placement);
    Qmi_SetShapeOffset(model, shape, {Vec3(5), {}, Vec3(2)});
    Qmi_SetShapeParameters(model, shape, parameters);
    // Puts back what was changed above, so the record ends with the content it began with. The new
    // texture alone makes no step either.
    Qmi_SetShapeOffset(model, shape, placement);
    create(&SceneData::textures);
    Qmi_SetLightName(0, Qmi_GetLightName(0));
    EXPECT_EQ(Qmi_EndRecord(), 0);
    EXPECT_EQ(Qmi_GetLastOperationID(1), -1);
    EXPECT_EQ(Qmi_Redo(1), 1);
    EXPECT_EQ(Qmi_GetPartsName(part), u"花瓶"_s);
}

/// The scene after each edit, with looking around before, between and after them.
TEST(History, AllLookingBetweenTwoEditsIsOneStepThatCostsNoEdit)
{
    Engine engine;
    Qmi_SetUndoLevel(4);
    const int part = Qmi_CreateChildParts(0);
    const auto look = [](double scale) {
        Qmi_BeginRecord(7, u"視点変更"_s);
        Qmi_SetUnitFactor(scale);
        Qmi_EndRecord();
    };
    // The three looks join into one step that goes from the former scale to the last one.
    const auto looks = [&](double last) {
        for (const double scale : {500.0, 300.0, last})
            look(scale);
    };
    for (int edit = 1; edit <= 6; ++edit) {
        looks(100 * edit);
        Qmi_BeginRecord(3, u"移動"_s);
        Qmi_SetPartsOffset(part, {.position = {double(edit), 0, 0}});
        Qmi_EndRecord();
    }
    const auto now = [part] { return std::pair(scene().parts.get(part)->placement.position.x, Qmi_GetUnitFactor()); };
    std::vector<std::pair<double, double>> back;
    while (Qmi_Undo(1) == 1)
        back.push_back(now());
    // The level of 4 counts edits only: edits 6 to 3 are taken back, and with each of them the
    // looking before it, which makes eight steps.
    EXPECT_EQ(back, (std::vector<std::pair<double, double>>{
                        {5, 600}, {5, 500}, {4, 500}, {4, 400}, {3, 400}, {3, 300}, {2, 300}, {2, 200}}));

    looks(150); // leaves alone what can be redone, and comes before it
    EXPECT_EQ(Qmi_Redo(1), 1);
    // Redoing the edit moves the part from 2 to 3 but leaves the view at the 150 just chosen.
    EXPECT_EQ(now(), std::pair(3.0, 150.0));
    look(700);
    look(150); // back again is no step
    OperationTag tag;
    Qmi_GetOperationTag(Qmi_GetLastOperationID(1), tag);
    EXPECT_FALSE(tag.onlyViews);
    // Five are edits 4, 5 and 6 and the looking before 5 and 6. The looking before edit 4 has
    // given way to the looks just made there.
    EXPECT_EQ(Qmi_Redo(99), 5);
    EXPECT_EQ(now(), std::pair(6.0, 600.0));
}

TEST(History, LookingThatIsToStayApartIsAStepOfItsOwn)
{
    Engine engine;
    Qmi_SetUnitFactor(1);
    const std::pair<double, bool> looks[] = {{2, false}, {3, false}, {4, true}, {5, true}, {6, false}, {7, false}};
    for (const auto &[scale, apart] : looks) {
        Qmi_BeginRecord(7, {});
        Qmi_SetUnitFactor(scale);
        Qmi_EndRecord(apart);
    }
    // The steps are 1 to 3, 3 to 4, 4 to 5 and 5 to 7: one that stays apart joins neither the
    // looking before it nor the one after.
    for (const double former : {5, 4, 3, 1}) {
        EXPECT_EQ(Qmi_Undo(1), 1);
        EXPECT_EQ(Qmi_GetUnitFactor(), former);
    }
    EXPECT_EQ(Qmi_Redo(9), 4);
    EXPECT_EQ(Qmi_GetUnitFactor(), 7);
}

TEST(History, LookingInAnotherLevelTakesThePlaceOfTheFormer)
{
    Engine engine;
    const int room = Qmi_CreateChildParts(0);
    for (const auto &[level, first, last] : {std::tuple(0, 100.0, 200.0), {room, 300.0, 400.0}}) {
        Qmi_SetCurrentParts(level);
        Qmi_SetUnitFactor(first);
        Qmi_BeginRecord(7, {});
        Qmi_SetUnitFactor(last);
        Qmi_EndRecord();
    }
    // Only the looking in the room is left, and undoing it gives the 300 it started from.
    EXPECT_EQ(Qmi_Undo(9), 1);
    EXPECT_EQ(Qmi_GetUnitFactor(), 300);
    Qmi_SetCurrentParts(0);
    Qmi_SetUnitFactor(800);
    // The step belongs to the view of the room, so the scale chosen in level 0 stays.
    EXPECT_EQ(Qmi_Redo(1), 1);
    EXPECT_EQ(Qmi_GetUnitFactor(), 800);
}

TEST(History, JoinsOnlyNeighbours)
{
    Engine engine;
    const int part = Qmi_CreateChildParts(0);
    const auto move = [part](double to) {
        Qmi_BeginRecord(3, {});
        Qmi_SetPartsOffset(part, {.position = {to, 0, 0}});
        Qmi_EndRecord();
        return Qmi_GetLastOperationID(1);
    };
    const int first = move(1), second = move(2);
    Qmi_SetPartsName(part, u"椅子"_s); // outside of any record
    move(3);
    // The given step is joined with the newest, so it must come right before it. That holds for
    // second, not for first.
    EXPECT_EQ(Qmi_JoinSteps(first), -1);
    EXPECT_GT(Qmi_JoinSteps(second), second);
    EXPECT_EQ(Qmi_Undo(1), 1);
    EXPECT_EQ(scene().parts.get(part)->placement.position.x, 1);
    // The name was set between the two joined steps but outside both, so undoing them leaves it
    // alone.
    EXPECT_EQ(Qmi_GetPartsName(part), u"椅子"_s);
    EXPECT_EQ(Qmi_Redo(1), 1);
    EXPECT_EQ(scene().parts.get(part)->placement.position.x, 3);
    EXPECT_EQ(Qmi_Undo(9), 2);
}

TEST(History, ApplicationStatesFollowTheScene)
{
    Engine engine;
    QByteArray style = "old";
    int calls = 0;
    Qmi_RegisterAppState(
        3, [&] { return style; },
        [&](const QByteArray &bytes) {
            style = bytes;
            ++calls;
            Qmi_SetPartsName(0, QString::fromUtf8(bytes)); // not recorded
        });
    Qmi_BeginRecord(12, {});
    // Nobody tells the engine of this change; it has to ask the first function for the bytes to
    // notice it.
    style = "new";
    Qmi_EndRecord();
    Qmi_BeginRecord(3, {});
    Qmi_CreateChildParts(0);
    Qmi_EndRecord();
    EXPECT_EQ(Qmi_Undo(2), 2);
    EXPECT_EQ(style, "old");
    EXPECT_EQ(Qmi_Redo(2), 2);
    EXPECT_EQ(style, "new");
    // Once for the undo and once for the redo, although each went over two steps: the second step
    // did not change the bytes.
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(Qmi_GetPartsName(0), u"new"_s);
}

TEST(History, TexturesGoWhenNothingNeedsThemAnyMore)
{
    Engine engine;
    Qmi_SetUndoLevel(1);
    const int model = Qmi_CreateModel(), shape = Qmi_CreateShape(model, ShapeKind::Box);
    const auto show = [&](int texture) {
        edit(&SceneData::models, model, [&](ModelData &m) {
            // Changes a copy, because former states of the scene may still share the old shape.
            auto changed = std::make_shared<ShapeData>(*m.shapes[size_t(shape)]);
            changed->texture.texture = texture;
            m.shapes[size_t(shape)] = changed;
        });
    };
    const auto texture = [] {
        state().history.freeTextures();
        return create(&SceneData::textures);
    };
    const int unused = texture(), first = texture();
    show(first);

    Qmi_BeginRecord(8, {}); // a dialog that tries one after the other
    const int tried = texture();
    show(tried);
    const int chosen = texture();
    show(chosen);
    Qmi_EndRecord();
    // Neither the start nor the end of the record shows it, so no step needs it.
    EXPECT_FALSE(scene().textures.get(tried));
    EXPECT_TRUE(scene().textures.get(first)); // undo needs it
    // A texture that no shape has ever shown is not cleared away.
    EXPECT_TRUE(scene().textures.get(unused));
    Qmi_BeginRecord(3, {});
    Qmi_CreateChildParts(0);
    Qmi_EndRecord();
    // With a level of 1 the new step pushes out the only one that could have brought it back.
    EXPECT_FALSE(scene().textures.get(first));
    EXPECT_TRUE(scene().textures.get(chosen));
}

TEST(History, ManyStepsAndManyPartsCostLittle)
{
    Engine engine;
    for (int i = 0; i < 5000; ++i)
        Qmi_CreateChildParts(0);
    Qmi_SetUndoLevel(10000);
    const auto untouched = scene().parts.ref(77);
    for (int i = 0; i < 10000; ++i) {
        Qmi_BeginRecord(3, {});
        // Moves parts 1 to 50 in turn, each time to a new place, so that no record ends without a
        // step. Part 77 is never touched and must remain the very same object.
        Qmi_SetPartsOffset(1 + i % 50, {Vec3(1 + i), {}, Vec3(1)});
        Qmi_EndRecord();
    }
    EXPECT_EQ(scene().parts.ref(77), untouched);
    EXPECT_EQ(Qmi_Undo(10000), 10000);
    EXPECT_EQ(scene().parts.get(1)->placement, Placement());
}

TEST(History, NumbersOfObjectsAreNotUsedUp)
{
    Engine engine;
    const int kept = create(&SceneData::colors);
    for (int i = 0; i < 100000; ++i) {
        const int color = create(&SceneData::colors);
        // Far more colours are created than there are numbers allowed, so those of erased ones
        // must be used again, but never the one still in use.
        ASSERT_TRUE(color > kept && color < 32768);
        erase(&SceneData::colors, color);
    }
}

TEST(History, ACopyIsWholeWhenNumbersAreFoundAnewOnTheWay)
{
    Engine engine;
    const int top = Qmi_CreateChildParts(0);
    for (int i = 0; i < 3000; ++i)
        Qmi_CreateChildParts(top);
    const int copy = Qmi_CopyParts(top);
    EXPECT_EQ(subtree(scene(), copy).size(), 3001u);
    // The root and two trees of 3001 parts each.
    EXPECT_EQ(Qmi_GetPartsNum(), 1 + 2 * 3001);
}

TEST(Engine, AThreadWithoutOneIsWarnedOnce)
{
    // Static, because a message handler is a plain function pointer and its lambda can capture
    // nothing.
    static int warnings = 0;
    const auto former =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) { ++warnings; });
    // Joined before the former handler returns, so both calls are counted by the one above.
    std::thread([] { Qmi_SetUnit(1), Qmi_SetUnit(2); }).join();
    qInstallMessageHandler(former);
    EXPECT_EQ(warnings, 1);
}

TEST(Engine, EachThreadWorksOnItsOwnSceneAndMayReadSnapshots)
{
    Engine engine;
    for (int i = 0; i < 200; ++i)
        Qmi_CreateChildParts(0);
    std::vector<std::thread> readers;
    // The snapshot is taken in the main thread before any part is deleted, so every reader holds
    // the 201 parts of that moment.
    for (int reader = 0; reader < 4; ++reader)
        readers.emplace_back([snapshot = Qmi_Snapshot()] {
            EXPECT_EQ(Engine::current(), nullptr);
            EXPECT_EQ(Qmi_CreateChildParts(7), -1); // no engine, no harm
            Engine own;
            for (int round = 0; round < 200; ++round) {
                EXPECT_EQ(subtree(*snapshot, 0).size(), 201u);
                Qmi_CreateChildParts(0);
            }
            EXPECT_EQ(Qmi_GetPartsNum(), 201);
        });
    // Runs while the readers walk through their snapshots, which must not notice the deletions.
    for (int part = 1; part <= 200; ++part)
        Qmi_DeleteParts(part);
    for (std::thread &reader : readers)
        reader.join();
    EXPECT_EQ(Qmi_GetPartsNum(), 1);

    // A second engine in a thread does not become the current one by itself; it takes an
    // EngineScope, whose end gives the place back to the first.
    Engine preview;
    {
        const EngineScope scope(preview);
        Qmi_CreateChildParts(0);
        EXPECT_EQ(Qmi_GetPartsNum(), 2);
    }
    EXPECT_EQ(Qmi_GetPartsNum(), 1);
}
