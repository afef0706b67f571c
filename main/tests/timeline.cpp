/*
 * Checks the keys behind the timeline window, first on a bare Sheet and then through the window
 * itself. The Sheet tests build their tracks with sheetOf, move, paste or thin out keys, and
 * compare the times that timesOf reads back. The window tests open the editor by a menu command,
 * click cells, trigger actions and read the result from the engine with readPath or readMotion.
 * Edits show up there while the window is still open, so the closing button decides whether they
 * stay. Tests that move a part or the camera directly follow up with an event or showViewChange.
 */
#include "controls/numberedit.h"
#include "engine/files.h"
#include "main/commands/document.h"
#include "main/core/placement.h"
#include "main/parts/moving.h"
#include "main/tests/designer.h"
#include "main/timeline/editor.h"
#include "main/timeline/trackview.h"
#include "main/walk/floors.h"
#include "main/walk/frametimer.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"
#include "main/walk/warp.h"
#include "tests/harness/answers.h"

using namespace Timeline;
using testing::ElementsAre;

namespace
{

// Each key carries its original time in hundredths as its value, so a test can still tell which
// key survived after times have changed: the key made at 3.5 holds 350.
Sheet sheetOf(Track::Kind kind, const std::vector<double> &times, const Cursor &cursor)
{
    Sheet sheet;
    sheet.tracks = {{kind, 7, {}}};
    for (const double time : times)
        sheet.tracks[0].keys.push_back({time, int(time * 100)});
    sheet.cursor = cursor;
    return sheet;
}

std::vector<double> timesOf(const Track &track)
{
    std::vector<double> times;
    for (const Key &key : track.keys)
        times.push_back(key.time);
    return times;
}

// Columns are quarters of a second here, so column 8 is the key at 2 s. Without carry a key stops
// one column short of its neighbour: 40 columns to the right end at 2.75, before the key at 3.
// With carry the later keys shift by the distance really moved: the key at 1 stops at 0.25, so 2
// and 3 become 1.25 and 2.25.
TEST(TimelineSheet, KeysMoveUpToTheirNeighboursOrCarryTheLaterOnes)
{
    const struct {
        Track::Kind kind;
        Cursor cursor;
        int columns;
        bool carry;
        std::vector<double> times;
    } cases[] = {
        {Track::Motion, {0, 8}, 2, false, {0, 1, 2.5, 3}},   {Track::Motion, {0, 8}, 2, true, {0, 1, 2.5, 3.5}},
        {Track::Motion, {0, 8}, 40, false, {0, 1, 2.75, 3}}, {Track::Views, {0, 4}, -40, true, {0, 0.25, 1.25, 2.25}},
        {Track::Views, {0, 0}, 2, false, {0, 1, 2, 3}},      {Track::Views, {0, 9, 3}, 9, false, {0, 1.75, 2.75, 3}},
        {Track::Starts, {0, 0}, 2, false, {0.5, 1, 2, 3}},   {Track::Starts, {0, 0}, -2, true, {0, 1, 2, 3}},
    };
    for (const auto &[kind, cursor, columns, carry, times] : cases) {
        Sheet sheet = sheetOf(kind, {0, 1, 2, 3}, cursor);
        sheet.move(columns, carry);
        EXPECT_EQ(timesOf(sheet.tracks[0]), times) << cursor.column << " by " << columns;
    }
}

// A start between two stops keeps its share of the way between them. Moving the stop at 4 to 6
// stretches the stretch 2 to 4 into 2 to 6, so the start halfway at 3 goes to 4. The start at 5
// travels with its stretch to 7, and the one after the last stop is carried from 8 to 10. Moving
// back must restore the old times exactly.
TEST(TimelineSheet, WhatStartsOnTheWayKeepsItsPlaceWhenAStopIsAddedOrCut)
{
    Sheet sheet = sheetOf(Track::Views, {0, 2, 4, 6}, {0, 16});
    sheet.tracks.push_back({Track::Starts, 7, {{1, 7}, {3, 7}, {5, 7}, {8, 7}}});
    sheet.move(8, true);
    EXPECT_THAT(timesOf(sheet.tracks[1]), ElementsAre(1, 4, 7, 10));
    sheet.move(-8, true);
    EXPECT_THAT(timesOf(sheet.tracks[1]), ElementsAre(1, 3, 5, 8));
}

// The range of columns 8 to 14 begins at 2 s, half a second before its first key, and that gap is
// part of what is copied. Pasted at column 16, or 4 s, the keys land at 4.5 and 5.5.
TEST(TimelineSheet, ARangeIsPastedWithItsSpacingAndReplacesWhatItMeets)
{
    Sheet sheet = sheetOf(Track::Motion, {0, 2.5, 3.5, 5.5}, {0, 8, 14});
    KeyClipboard clipboard;
    sheet.copy(clipboard);
    sheet.cursor = {0, 16};
    sheet.paste(clipboard);
    EXPECT_THAT(timesOf(sheet.tracks[0]), ElementsAre(0, 2.5, 3.5, 4.5, 5.5));
    // 350 marks the copied key from 3.5, which has taken the place of the 550 that stood at 5.5.
    EXPECT_EQ(std::get<int>(sheet.tracks[0].keys.back().value), 350);
    // Keys of a motion do not fit a camera track, so pasting must be refused there.
    EXPECT_FALSE(sheetOf(Track::Views, {0, 1}, {0, 4}).canPaste(clipboard));
    EXPECT_FALSE(sheetOf(Track::Views, {0, 1}, {0, 4}).canRemove());
}

// At 20 columns a second the four keys fall into columns 0, 1, 2 and 6. At 4 a second the first
// three all round to column 0, so one has to win: value 0 from the first key for a motion, value
// 10 from the key at 0.1 for a path. The winner stands at 0, and 0.3 keeps its exact time though
// it is off the grid.
TEST(TimelineSheet, OfKeysInOneColumnAMotionKeepsTheFirstAndAPathTheLast)
{
    for (const auto &[kind, value] : {std::pair(Track::Motion, 0), {Track::Views, 10}}) {
        Sheet sheet = sheetOf(kind, {0, 0.05, 0.1, 0.3}, {});
        EXPECT_FALSE(sheet.overlapsAt(20));
        EXPECT_TRUE(sheet.overlapsAt(4));
        sheet.setRate(4);
        EXPECT_THAT(timesOf(sheet.tracks[0]), ElementsAre(0, 0.3));
        EXPECT_EQ(std::get<int>(sheet.tracks[0].keys[0].value), value);
    }
}

// At 10 columns a second the keys fall exactly on columns 0, 2 and 4. Showing the tracks chooses
// the rate but must leave the recorded times alone.
TEST(TimelineSheet, ARecordedWalkIsShownOnAGridThatKeepsItsKeysApart)
{
    Sheet sheet;
    sheet.show(sheetOf(Track::Views, {0, 0.2, 0.4}, {}).tracks);
    EXPECT_EQ(sheet.rate, 10);
    EXPECT_THAT(timesOf(sheet.tracks[0]), ElementsAre(0, 0.2, 0.4));
}

// Drives the editor as a user would, through its cells, actions and buttons. The engine takes its
// time from the field now, so a test moves playback on by adding seconds to it instead of waiting.
class TimelineEditor : public Designer
{
protected:
    void SetUp() override
    {
        Designer::SetUp();
        Qmi_SetClockSource([this] { return now; });
    }
    // Looked up anew at each call, so it gives null once the window has gone; the other helpers
    // need it open.
    static Editor *editor() { return ToolWindow::shown<Editor>(); }
    static TrackView *view() { return editor()->findChild<TrackView *>(); }
    static void clickCell(int row, int column)
    {
        QTest::mouseClick(view()->viewport(), Qt::LeftButton, {}, view()->cellRect(row, column).center());
    }
    static void run(const char *name) { editor()->findChild<QAction *>(QString::fromLatin1(name))->trigger(); }
    // Matches the beginning of the caption among the visible buttons. FAIL leaves just this
    // helper, so the test that called it goes on after a missing button.
    static void pressButton(const QString &caption)
    {
        for (QPushButton *button : editor()->findChildren<QPushButton *>())
            if (button->isVisible() && button->text().startsWith(caption))
                return button->click();
        FAIL() << caption.toStdString();
    }
    // Gives a path with stops at 0, 2, 5 and 9 s and a door that starts at 3 s, which are columns
    // 0, 8, 20, 36 and 12. The door itself turns by 90 degrees within one second. Its index stays
    // in door for the test.
    int pathWithDoor()
    {
        door = addBox({0, 0, 0});
        writeMotion({Track::Motion, door, {{0, MotionKey()}, {1, MotionKey{.rotation = {0, 0, 90}}}}}, {});
        const int lead = Qmi_CreateLead();
        writePath(lead, {{Track::Views, -1, {{0, View()}, {2, View()}, {5, View()}, {9, View()}}},
                         {Track::Starts, door, {{3, door}}}});
        // Paths written straight to the engine are not in the menus yet; the tests open this one
        // through LeadMenu(2).
        RX_UICTL::UpdateMenus();
        return lead;
    }
    double now = 100;
    int door = -1;
};

TEST_F(TimelineEditor, ANewPathTakesTheCameraAsAKeyAndStaysOnlyAfterOK)
{
    // Cancelling comes first, so the count of paths must still be 0 then and 1 after OK. The
    // camera stays where it was moved in both cases.
    for (const bool kept : {false, true}) {
        choose("LeadMenu(1)");
        clickCell(0, 20);
        View moved = currentView();
        moved.eye.x += 500;
        Qmi_SetView(CurrentView, 0, moved);
        showViewChange();
        pressButton(kept ? u"OK"_s : u"キャンセル"_s);
        ASSERT_EQ(editablePaths().size(), size_t(kept));
        EXPECT_EQ(currentView().eye, moved.eye);
        EXPECT_EQ(g_MainMode, ModeSelect);
    }
    EXPECT_EQ(editablePaths()[0].name, u"新規軌跡"_s);
    const Track views = readPath(editablePaths()[0].index)[0];
    // The new path brings keys at 0 and 2; the one at 5 comes from moving the camera while column
    // 20 was chosen.
    EXPECT_THAT(timesOf(views), ElementsAre(0, 2, 5));
    EXPECT_EQ(std::get<View>(views.keys[2].value).eye, currentView().eye);
}

TEST_F(TimelineEditor, EveryChangeIsAskedAboutAndNoPutsKeysAndStartsBack)
{
    const int lead = pathWithDoor();
    const std::vector<Track> before = readPath(lead);
    choose("LeadMenu(2)");
    // Column 20 is the stop at 5 s, and the cut leaves the stop at 9 where it is.
    clickCell(0, 20);
    run("CutMenu");
    EXPECT_THAT(timesOf(readPath(lead)[0]), ElementsAre(0, 2, 9));
    clickCell(1, 12);
    // ShiftMenu waits for a click on the target cell. The key press in between calls it off, so
    // the next click merely chooses column 24 and the start stays at 3. The second attempt has
    // nothing in between and takes it to 6.
    run("ShiftMenu");
    QTest::keyClick(view(), Qt::Key_Right); // the user goes on with something else
    clickCell(1, 24);
    EXPECT_THAT(timesOf(readPath(lead)[1]), ElementsAre(3));
    clickCell(1, 12);
    run("ShiftMenu");
    clickCell(1, 24);
    EXPECT_THAT(timesOf(readPath(lead)[1]), ElementsAre(6));
    // The answer has to be in place before ClosePanel runs, as the question comes up during that
    // call.
    const Answers user{press(QMessageBox::No, u"保存しますか")};
    run("ClosePanel");
    EXPECT_EQ(readPath(lead), before);
    EXPECT_FALSE(g_UndoInfo.IsRecording());
}

TEST_F(TimelineEditor, TheCloseBoxLeavesNoWindowBehind)
{
    pathWithDoor();
    choose("LeadMenu(2)");
    const QPointer<Editor> window = editor();
    window->close();
    // Carries out a pending deleteLater at once, since no event loop returns here to do it. The
    // QPointer turns null when the window is really destroyed.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(window);
}

TEST_F(TimelineEditor, ACellOfAnEmptiedRangeCanBeChosenAtOnce)
{
    const int lead = pathWithDoor();
    choose("LeadMenu(2)");
    // Columns 6 to 10 span 1.5 to 2.5 s and hold the stop at 2 alone. Column 7 lies inside the
    // emptied range, and a plain click there must choose that one cell, so the new key comes at
    // 1.75.
    clickCell(0, 6);
    QTest::mouseClick(view()->viewport(), Qt::LeftButton, Qt::ShiftModifier, view()->cellRect(0, 10).center());
    run("DeleteMenu");
    clickCell(0, 7);
    run("AddMenu");
    EXPECT_THAT(timesOf(readPath(lead)[0]), ElementsAre(0, 1.75, 5, 9));
    pressButton(u"OK"_s);
}

TEST_F(TimelineEditor, APreviewStartsTheDoorAtItsSecondAndChangesNoKey)
{
    const int lead = pathWithDoor();
    const std::vector<Track> before = readPath(lead);
    choose("LeadMenu(2)");
    // The preview runs from the chosen column, here 2 s. Adding 1.5 s to the clock brings it to
    // 3.5, past the door's start at 3. The wait leaves real time for the timers that notice it.
    clickCell(0, 8);
    pressButton(u"プレビュー"_s);
    EXPECT_EQ(Qmi_GetActionStatus(door), 0);
    now += 1.5;
    EXPECT_TRUE(QTest::qWaitFor([this] { return Qmi_GetActionStatus(door) == 1; }, 60000));
    pressButton(u"ストップ"_s);
    EXPECT_EQ(readPath(lead), before);
}

TEST_F(TimelineEditor, AnotherPartChosenForAStartIsStartedByThePath)
{
    const int lead = pathWithDoor(), other = addBox({5000, 0, 0});
    writePath(lead, {readPath(lead).front(), {Track::Starts, door, {{3, door}, {6, door}}}});
    choose("LeadMenu(2)");
    clickCell(1, 12);
    run("SetMove");
    // The part added last stands in the last row of the list, which is why other is created after
    // the door.
    const Answers user{[](QWidget &dialog) {
        auto *parts = dialog.findChild<QListWidget *>();
        parts->setCurrentRow(parts->count() - 1);
        clickButton(dialog, u"OK");
    }};
    pressButton(u"パーツ..."_s);
    EXPECT_EQ(EditSelection.SelectedParts, other);
    // Leads back from the motion to the path, so that OK stores the path as well. The start at 3 s
    // now has a track of its own for the other part, while the one at 6 s stays with the door.
    run("SetTrace");
    pressButton(u"OK"_s);
    EXPECT_THAT(readPath(lead), ElementsAre(testing::_, Track{Track::Starts, door, {{6, door}}},
                                            Track{Track::Starts, other, {{3, other}}}));
}

TEST_F(TimelineEditor, TheRowOfADoorLeadsToTheMotionOfItsLeaf)
{
    const int lead = pathWithDoor(), frame = addBox({});
    // The path starts the frame, but the frame's action is routed to the door. Opening the motion
    // from that row must therefore select the door, whose keys are the ones that move.
    Qmi_addActionRoute(frame, door);
    writePath(lead, {readPath(lead).front(), {Track::Starts, frame, {{3, frame}}}});
    choose("LeadMenu(2)");
    run("SetMove");
    EXPECT_EQ(EditSelection.SelectedParts, door);
    pressButton(u"キャンセル"_s);
}

TEST_F(TimelineEditor, AClickOnTheLastRowAsksForAnotherPart)
{
    const int lead = pathWithDoor(), other = addBox({});
    choose("LeadMenu(2)");
    const Answers user{[=](QWidget &dialog) {
        auto *parts = dialog.findChild<QListWidget *>();
        parts->setCurrentRow(parts->count() - 1);
        clickButton(dialog, u"OK");
    }};
    // Rows 0 and 1 are the camera and the door, so row 2 is the one that asks for a part. The
    // click goes near the left edge at the height of that row, and the key is added in a cell of
    // it afterwards.
    QTest::mouseClick(view()->viewport(), Qt::LeftButton, {}, {10, view()->cellRect(2, 0).center().y()});
    clickCell(2, 10);
    run("AddMenu");
    pressButton(u"OK"_s);
    EXPECT_EQ(readPath(lead).back().part, other);
}

TEST_F(TimelineEditor, ADrawerThatIsDraggedSlidesOutFromWhereItRests)
{
    // The resting place is turned on two axes, so a key that stored plain scene coordinates would
    // differ. ToPartsOffset turns a shift of -400 in the motion's own terms into a placement, and
    // the editor must get the same -400 back out of it.
    const int drawer = addBox({0, 0, 0});
    const Placement rest{{1000, 0, 0}, {30, 0, 90}, {1, 1, 1}};
    Qmi_SetPartsOffset(drawer, rest);
    PRT_ALOC::SelectPart(drawer);
    choose("ModelActionMenu");
    clickCell(0, 4);
    Qmi_SetPartsOffset(drawer, ToPartsOffset(rest, {.position = {0, -400, 0}}));
    emit events().placementChanged();
    pressButton(u"OK"_s);

    EXPECT_EQ(SceneObject::Part(drawer).placement(), rest);
    const Track motion = readMotion(drawer);
    ASSERT_THAT(timesOf(motion), ElementsAre(0, 1));
    EXPECT_NEAR(glm::distance(std::get<MotionKey>(motion.keys[1].value).position, Vec3(0, -400, 0)), 0, 1e-9);
    EXPECT_EQ(g_MainMode, ModePartSelected);
    // A single undo takes away the whole motion, not just its last key.
    choose("UndoMenu(0)");
    EXPECT_FALSE(Qmi_CheckAction(Qmi_GetPartsModelIndex(drawer)));
}

// The frame is selected, yet its action is routed to the leaf, so the new key at column 12, or 3
// s, joins the leaf's keys at 0 and 2. Afterwards the frame is selected again, as before.
TEST_F(TimelineEditor, TheMotionOfADoorIsThatOfItsLeaf)
{
    const int frame = addBox({0, 0, 0}), leaf = addBox({0, 0, 0}, {1000, 1000, 1000}, frame);
    writeMotion({Track::Motion, leaf, {{0, MotionKey()}, {2, MotionKey{.rotation = {0, 0, 90}}}}}, {});
    Qmi_addActionRoute(frame, leaf);
    PRT_ALOC::SelectPart(frame);
    choose("ModelActionMenu");
    clickCell(0, 12);
    SceneObject::Part(leaf).setPlacement({{0, -400, 0}});
    emit events().placementChanged();
    pressButton(u"OK"_s);
    EXPECT_THAT(timesOf(readMotion(leaf)), ElementsAre(0, 2, 3));
    EXPECT_EQ(PRT_ALOC::Selected(), std::vector{SceneObject::Part(frame)});
}

// The three boxes are stacked at heights 0, 1000 and 2000. Choosing another column moves the board
// to its place at that time, and what stands on it, even indirectly, has to follow each time and
// be back at 0 after OK.
TEST_F(TimelineEditor, WhatStandsOnThePartStandsThereAfterwards)
{
    const SceneObject board = SceneObject::Part(addBox({0, 0, 0})), vase = SceneObject::Part(addBox({300, 0, 1000})),
                      flower = SceneObject::Part(addBox({300, 0, 2000}));
    const auto standsAt = [&](double y) {
        return vase.placement() == Placement{{300, y, 1000}} && flower.placement() == Placement{{300, y, 2000}};
    };
    PRT_ALOC::Select({board});
    choose("ModelActionMenu");
    clickCell(0, 4);
    Movement().shift({0, -400, 0});
    EXPECT_TRUE(standsAt(-400));
    clickCell(0, 0);
    EXPECT_TRUE(standsAt(0));
    clickCell(0, 4);
    EXPECT_TRUE(standsAt(-400));
    pressButton(u"OK"_s);
    EXPECT_TRUE(standsAt(0));
}

TEST_F(TimelineEditor, ACopyMadeMeanwhileHoldsTheNewKeysAndTheWindowWhereItRests)
{
    const int model = Qmi_CreateModel();
    Qmi_AddModel(0, model);
    Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Wall), {.scale = {4000, 200, 2500}});
    WallOpenings arriving;
    const SceneObject sash = SceneObject::Part(addBox({0, 0, 0}, {1000, 600, 1000}));
    arriving.count(sash);
    arriving.settle();
    // Where the sash cuts the wall, as a fraction of the wall's length. Anything but exactly one
    // opening gives -1, so a doubled or lost opening fails the comparisons.
    const auto opening = [] {
        const std::vector<WallOpening> openings = wholeWall(0, 0).openings;
        return openings.size() == 1 ? openings[0].left : -1;
    };
    const Placement rest = sash.placement(), aside{rest.position + Vec3(1000, 0, 0), rest.rotation, rest.scale},
                    out{rest.position + Vec3(500, 2000, 0), rest.rotation, rest.scale};
    const double atRest = opening();
    PRT_ALOC::SelectPart(sash.part);
    choose("ModelActionMenu");
    clickCell(0, 4);
    // Takes the opening along as a drag would: 1000 along a wall of 4000 is the 0.25 expected
    // below.
    WallOpenings dragged({sash});
    sash.setPlacement(aside);
    dragged.settle();
    emit events().placementChanged();
    clickCell(0, 2); // its opening stays behind
    sash.setPlacement(out);
    emit events().placementChanged();

    // Saving must write the sash and its opening at rest, together with the keys made so far, and
    // then leave the scene as it was in the middle of the edit.
    ASSERT_TRUE(saveRecoveryCopy());
    EXPECT_EQ(sash.placement(), out);
    EXPECT_NEAR(opening(), atRest + 0.25, 1e-9);
    {
        Engine other;
        // Within this block the calls go to a second engine, so the copy is loaded without
        // touching the open design.
        const EngineScope scope(other);
        ASSERT_EQ(Qmi_LoadFile(-1, recoveryCopy()), 0);
        const int copy = Qmi_GetChildPartsIndex(0, 0);
        EXPECT_EQ(SceneObject::Part(copy).placement(), rest);
        EXPECT_THAT(timesOf(readMotion(copy)), ElementsAre(0, 0.5, 1));
        EXPECT_NEAR(opening(), atRest, 1e-9);
    }
    clickCell(0, 0);
    pressButton(u"OK"_s);
    EXPECT_EQ(sash.placement(), rest);
    EXPECT_NEAR(opening(), atRest, 1e-9);
}

TEST_F(TimelineEditor, ADrawerStillSlidesInTheReopenedDesignWhenAWalkerClicksIt)
{
    setSetting("Environment", "WalkSound", 0);
    PRT_ALOC::SelectPart(addBox({0, 3000, 1000}));
    choose("ModelActionMenu");
    clickCell(0, 4);
    Qmi_SetPartsOffset(EditSelection.SelectedParts, {.position = {0, 2600, 1000}});
    emit events().placementChanged();
    pressButton(u"OK"_s);
    const QTemporaryDir folder;
    g_DocumentPath = folder.filePath(u"drawer.q3d"_s);
    ASSERT_TRUE(Mai_WriteRxFile(SaveOverwrite));
    FileNew();
    ASSERT_TRUE(OpenHandedOverFile(folder.filePath(u"drawer.q3d"_s)));

    choose("StartWalkThrough");
    Walk::cancelWarp();
    View ahead;
    ahead.eye = {0, 0, 1500};
    ahead.direction = {0, 1, 0};
    Walk::moveCamera(ahead);
    // The front of the box is at 2500, half its depth of 1000 before its centre. The key at 1 s
    // brings it 400 nearer, hence 2100 after the click and two seconds on the clock.
    EXPECT_NEAR(Walk::distanceAlong(ahead.eye, ahead.direction).value(), 2500, 1);
    click(PanePerspective, pane(PanePerspective)->rect().center());
    now += 2;
    Walk::tick();
    EXPECT_NEAR(Walk::distanceAlong(ahead.eye, ahead.direction).value(), 2100, 1);
}

// The keys run from 0 to 249.5 s in half seconds. Shifting the one at column 2 to column 6 moves
// it from 0.5 to 1.5 and carries the 498 after it, so the path ends at 250.5.
TEST_F(TimelineEditor, AllOfFiveHundredKeysAreShiftedAndThePathKeepsAUsableName)
{
    Track views;
    for (View view; views.keys.size() < 500; view.eye.x += 100)
        views.keys.push_back({double(views.keys.size()) / 2, view});
    const int lead = Qmi_CreateLead();
    writePath(lead, {views});
    Walk::setPathName(lead, u"長い散歩"_s);
    RX_UICTL::UpdateMenus();
    choose("LeadMenu(2)");
    clickCell(0, 2);
    run("ShiftMenu");
    clickCell(0, 6);
    // The signal is sent by hand in place of typing. This name is not taken over, so the path
    // keeps its own name and its 500 points when renewRoundPath runs.
    emit editor() -> findChild<QComboBox *>(u"WalkNameCombo"_s)->lineEdit()->textEdited(u"一周まわす"_s);
    pressButton(u"OK"_s);
    Walk::renewRoundPath();
    EXPECT_EQ(Walk::pathName(lead), u"長い散歩"_s);
    EXPECT_EQ(Qmi_GetLeadPointNum(lead), 500);
    EXPECT_DOUBLE_EQ(Walk::pathTime(lead), 250.5);
}

TEST_F(TimelineEditor, APartThatGoesMeanwhileTakesItsRowOrTheWindowAlong)
{
    const int lead = pathWithDoor();
    choose("LeadMenu(2)");
    run("SetMove");
    // Deleting the door while its motion is shown returns the window to the path. Deleting the
    // path too leaves nothing to edit, so the window closes. Each deletion is followed by
    // sceneChanged, which lets the window notice.
    Qmi_DeleteParts(door);
    emit events().sceneChanged();
    EXPECT_EQ(g_MainMode, ModePathEdit);
    Qmi_DeleteLead(lead);
    emit events().sceneChanged();
    EXPECT_EQ(editor(), nullptr);
    EXPECT_NE(Qmi_CheckPartsIndex(door), 0);
}

} // namespace

TEST_F(TimelineEditor, UndoTakesBackOneChangeAfterAnother)
{
    const int lead = pathWithDoor();
    const std::vector<Track> before = readPath(lead);
    choose("LeadMenu(2)");
    clickCell(0, 20);
    run("DeleteMenu");
    clickCell(0, 8);
    // Two camera changes in the same cell count as one step, so the first TakeBackMenu restores
    // the stop at 2 s completely while the deleted stop at 5 stays away. The second one brings
    // that back.
    for (const double way : {100, 200}) { // one drag of the camera
        View moved = currentView();
        moved.eye.x += way;
        Qmi_SetView(CurrentView, 0, moved);
        showViewChange();
    }
    run("TakeBackMenu");
    EXPECT_EQ(std::get<View>(readPath(lead)[0].keys[1].value), std::get<View>(before[0].keys[1].value));
    EXPECT_THAT(timesOf(readPath(lead)[0]), ElementsAre(0, 2, 9));
    run("TakeBackMenu");
    EXPECT_EQ(readPath(lead), before);
    pressButton(u"キャンセル"_s);
}
