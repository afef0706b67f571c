/*
 * Drives motions, camera paths, sensors and the walking camera through the Qmi_ calls with a clock
 * that the tests move by hand. Motions supplies that clock, a string that collects the sounds
 * played, and a standard part that slides; Walking builds on it and adds a house and a walker.
 * Time passes only when a test raises now, and the engine takes notice through Qmi_SetCurrentTime
 * or through the next walking step. Motions started by a path follow the time handed to
 * Qmi_DealWithPathAction instead. The expected places follow from two speeds, 500 mm a second for
 * the slider and 1000 mm a second for the walker.
 */
#include "engine/angles.h"
#include "engine/core/state.h"
#include "engine/motion/poses.h"
#include "engine/tests/inengine.h"
#include "engine/undocommand.h"

using namespace engine;

namespace
{
class Motions : public InEngine
{
protected:
    double now = 100;
    QString heard;

    // Both functions capture the fixture: the engine reads now each time it asks for the time, and
    // heard grows by the name of each sound file.
    Motions()
    {
        Qmi_SetClockSource([this] { return now; });
        state().motion.playSound = [this](const QString &file) { heard += file; };
    }
    /// A part that slides 1000 mm along its X in two seconds.
    static int slider(MotionEnd end = MotionEnd::Stay, int repetitions = 1, const Placement &placement = {})
    {
        // Two keys, at 0 and 2 seconds, give 500 mm a second. The four sounds are named after
        // their slots, so heard reads as a row of digits: 0 and 1 for the start and end of
        // opening, 2 and 3 for those of closing.
        const int part = addPart(0, placement), model = modelOf(part);
        Qmi_CreateNewAction(model);
        Qmi_SetActionNum(model, 2);
        Qmi_SetActionOffset(model, 1, {.time = 2, .position = {1000, 0, 0}});
        Qmi_SetActionType(model, end, repetitions);
        for (int slot = 0; slot < 4; ++slot)
            Qmi_SetSound(model, slot, QString::number(slot));
        Qmi_SetSoundSwitch(model, true);
        return part;
    }
    void wait(double seconds)
    {
        now += seconds;
        Qmi_SetCurrentTime();
    }
    static Vec3 placeOf(int part)
    {
        // The fourth column of a pose matrix is the position. A part without a pose stands where
        // its own placement puts it.
        const Poses poses = currentPoses();
        return poses.matrices.contains(part) ? Vec3(poses.matrices.at(part)[3])
                                             : scene().parts.get(part)->placement.position;
    }
    static View viewAt(const Vec3 &eye, const Vec3 &direction = {0, 1, 0})
    {
        View view;
        view.eye = eye;
        view.direction = direction;
        return view;
    }
};

TEST_F(Motions, EachKindOfEndRunsItsWay)
{
    struct Moment {
        double wait; // 0: a click
        double x;
        int status;
    };
    // Status 1 means running forward, 2 open or on the way back, 0 at rest. In the second story a
    // click after 1.5 seconds of closing, at 1000 - 750 = 250, turns the part round. In the last
    // the 101 seconds are 50 full runs and one second, so the part is at 500, and the runs skipped
    // within one step are heard as a single 1 and 0. The click then halts it at 500, and the next
    // one lets it go on from there.
    const struct {
        MotionEnd end;
        int repetitions;
        std::vector<Moment> story;
        QString sounds;
    } cases[] = {
        {MotionEnd::Stay, 5, {{0, 0, 1}, {1, 500, 1}, {0, 500, 1}, {50, 1000, 2}, {0, 1000, 2}, {9, 0, 0}}, u"0123"_s},
        {MotionEnd::Stay,
         1,
         {{0, 0, 1}, {3, 1000, 2}, {0, 1000, 2}, {1.5, 250, 2}, {0, 250, 1}, {1, 750, 1}},
         u"0120"_s},
        {MotionEnd::BackToStart, 2, {{0, 0, 1}, {1.5, 750, 1}, {1, 250, 1}, {9, 0, 0}, {0, 0, 1}}, u"01010"_s},
        {MotionEnd::ThereAndBack, 1, {{0, 0, 1}, {2.5, 750, 2}, {0, 750, 1}, {0.25, 875, 1}, {9, 0, 0}}, u"0120123"_s},
        {MotionEnd::BackToStart,
         0,
         {{0, 0, 1}, {101, 500, 1}, {0, 500, 0}, {7, 500, 0}, {0, 500, 1}, {0.5, 750, 1}},
         u"0100"_s},
    };
    for (const auto &[end, repetitions, story, sounds] : cases) {
        // The sliders of earlier stories are still in the scene, so they are stopped and their
        // sounds dropped before the next one begins.
        Qmi_StopAction(0);
        heard.clear();
        const int part = slider(end, repetitions);
        for (const Moment &moment : story) {
            SCOPED_TRACE(testing::Message() << "part " << part << ", moment " << &moment - story.data());
            // Both branches must have the same type, and wait returns nothing, hence the cast of
            // the other to void.
            moment.wait > 0 ? wait(moment.wait) : void(Qmi_QueAction(part));
            EXPECT_THAT(placeOf(part), isAt({moment.x, 0, 0}));
            EXPECT_EQ(Qmi_GetActionStatus(part), moment.status);
        }
        EXPECT_EQ(heard.toStdString(), sounds.toStdString());
    }
}

TEST_F(Motions, AMotionComesOnTopOfThePlacementUntilThePartIsPlacedAnew)
{
    // The part is turned by 90 degrees, so the 1000 mm along its own X appear along Y and add to
    // the 10 of the placement.
    const int part = slider(MotionEnd::Stay, 1, {{10, 0, 0}, {0, 0, 90}});
    Qmi_QueAction(part);
    EXPECT_EQ(runningMotions(), 1);
    wait(5);
    EXPECT_EQ(runningMotions(), 0);
    EXPECT_THAT(placeOf(part), isAt({10, 1000, 0}));
    // A new placement drops the offset of the motion but not its state: the part still counts as
    // open.
    Qmi_SetPartsOffset(part, {{20, 0, 0}});
    EXPECT_THAT(placeOf(part), isAt({20, 0, 0}));
    EXPECT_EQ(Qmi_GetActionStatus(part), 2);
}

TEST_F(Motions, RoutesStartAndPoseTogetherAndNeverLeadRound)
{
    const int group = Qmi_CreateChildParts(0), left = slider(), right = slider();
    // The group has no motion of its own and cannot be started until a route leads on from it.
    EXPECT_LT(Qmi_QueAction(group), 0);
    Qmi_addActionRoute(group, left);
    Qmi_addActionRoute(left, right);
    // Group leads to left and left to right; a link back to the group would close the circle and
    // is refused.
    EXPECT_LT(Qmi_addActionRoute(right, group), 0);

    // Seven seconds lie behind the end of the two-second slide, so the view shows the end
    // position. It reaches right through the route although it was set for the group alone, and
    // without any motion running.
    Qmi_SetActionViewTime(group, 7);
    Qmi_SetEnableActionView(group, true);
    EXPECT_THAT(placeOf(right), isAt({1000, 0, 0}));
    Qmi_SwitchActionView(0, false);
    EXPECT_THAT(placeOf(right), isAt({0, 0, 0}));
    Qmi_SwitchActionView(0, true);

    Qmi_QueAction(group);
    wait(0.5);
    EXPECT_THAT(placeOf(right), isAt({250, 0, 0}));
    Qmi_BeginRecord(11, {});
    // Deleting a part also takes it out of the routes that name it, and undoing the step puts it
    // back there.
    Qmi_DeleteParts(left);
    EXPECT_THAT(Qmi_GetActionRoute(group), testing::IsEmpty());
    Qmi_Undo(1);
    EXPECT_THAT(Qmi_GetActionRoute(group), testing::ElementsAre(left));
}

TEST_F(Motions, WhatAPathStartsFollowsItsTimeAndNotTheClock)
{
    const int door = slider(), other = slider(), lead = Qmi_CreateLead();
    // The later action is entered first, so the order of entry must not matter. The door opens
    // from 1 to 3 and closes from 10 on.
    Qmi_SetPathAction(lead, Qmi_CreatePathAction(lead), 10, door);
    Qmi_SetPathAction(lead, Qmi_CreatePathAction(lead), 1, door);
    const auto play = [&](double time) {
        Qmi_SetDisplayTime(time);
        Qmi_DealWithPathAction(lead, time);
    };
    // A quarter of a second of closing leaves 1000 - 125 = 875. The opening was jumped over and
    // stays silent, so only the sound of the closing is heard.
    play(10.25); // from the middle: it has opened and begins to close
    EXPECT_THAT(placeOf(door), isAt({875, 0, 0}));
    EXPECT_EQ(heard, u"2"_s);

    // Brings the engine back to the clock before the click, so that the other part starts at the
    // present clock time and is 500 along one second later.
    Qmi_SetCurrentTime();
    Qmi_QueAction(other);
    wait(1);
    EXPECT_THAT(placeOf(door), isAt({875, 0, 0}));
    // At 11.5 the door has been closing for 1.5 seconds and stands at 250. The part started by
    // click stays at 500, as the clock has not moved.
    play(11.5);
    EXPECT_THAT(placeOf(door), isAt({250, 0, 0}));
    EXPECT_THAT(placeOf(other), isAt({500, 0, 0}));

    // Playing an earlier time needs the path set up afresh; then the door is one second into its
    // opening again.
    Qmi_SetupPathAction(lead);
    play(2);
    EXPECT_THAT(placeOf(door), isAt({500, 0, 0}));
}

TEST_F(Motions, WhatWasStoppedOnAPathStaysThereInEveryPlayback)
{
    const int door = slider(), lead = Qmi_CreateLead();
    // The door starts at 1, is stopped at 1.5 after 250 mm, and goes on from there at 6: at 6.25
    // it stands at 250 + 125 = 375. Saving and loading in between shows that the stop is kept in
    // the file.
    Qmi_SetPathAction(lead, Qmi_CreatePathAction(lead), 1, door);
    Qmi_AddPathStop(lead, 1.5, door);
    Qmi_SetPathAction(lead, Qmi_CreatePathAction(lead), 6, door);
    QTemporaryDir folder;
    ASSERT_EQ(Qmi_SaveFile(0, folder.filePath(u"a.q3d"_s), {}), 0);
    ASSERT_EQ(Qmi_LoadFile(-1, folder.filePath(u"a.q3d"_s)), 0);
    for (const double time : {1.25, 1.75, 5.0, 6.25, 9.0, 4.0}) {
        if (time == 4)
            Qmi_SetupPathAction(lead);
        Qmi_SetDisplayTime(time);
        Qmi_DealWithPathAction(lead, time);
        EXPECT_THAT(placeOf(door), isAt({time == 1.25 ? 125.0 : time < 6 ? 250 : time == 6.25 ? 375 : 1000, 0, 0}));
    }
}

TEST_F(Motions, APathBeginsWithWhatHadBegunBeforeIt)
{
    const int open = slider(), closing = slider(), turning = slider(MotionEnd::BackToStart, 0), shut = slider();
    // The part shut is listed twice: it opens and closes again, and is at rest when the path
    // begins.
    for (const int part : {open, closing, shut, shut})
        Qmi_QueAction(part), wait(2);
    Qmi_QueAction(closing);
    Qmi_QueAction(turning);
    wait(0.5);
    const int lead = Qmi_CreateLead();
    // Keeps the state at this moment: open stands at its end, closing is half a second on its way
    // back, and turning is half a second into its endless run.
    Qmi_SetPathBeginning(lead, Qmi_GetBegunMotions());
    Qmi_SetPathAction(lead, Qmi_CreatePathAction(lead), 3, open);

    // Half a second is already behind the motions when the path begins. At time 1 closing has run
    // 1.5 seconds and stands at 250; at time 4 turning has run 4.5, which is two full runs and
    // 0.5, so 250. The path closes open from 3 on. The repeated 1 checks that a later playback
    // does not spoil an earlier one.
    for (const double time : {1.0, 4.0, 1.0}) {
        Qmi_StopAction(0);
        Qmi_SetupPathAction(lead);
        Qmi_SetDisplayTime(time);
        Qmi_DealWithPathAction(lead, time);
        EXPECT_THAT(placeOf(open), isAt({time == 1 ? 1000.0 : 500.0, 0, 0}));
        EXPECT_THAT(placeOf(closing), isAt({time == 1 ? 250.0 : 0.0, 0, 0}));
        EXPECT_THAT(placeOf(turning), isAt({time == 1 ? 750.0 : 250.0, 0, 0}));
        EXPECT_THAT(placeOf(shut), isAt({0, 0, 0}));
    }
    Qmi_DeleteParts(open);
    Qmi_DeleteNonPartsID_inLead();
    // The deleted part leaves the list; closing and turning remain, while the one that was shut
    // had never been in it.
    EXPECT_EQ(Qmi_GetPathBeginning(lead).size(), 2);
}

TEST_F(Motions, ASensorActsOnceWhenTheEyeEntersItHoweverFast)
{
    const int door = slider(MotionEnd::Stay, 1, {{0, 5000, 0}}), lamp = addPart();
    // The sensors move with the door, so they lie around y = 5000 and y = 7000. The first is only
    // 10 mm deep, and a step from 0 to 6000 has no end in it; it acts because the way between the
    // two eyes is tested.
    Qmi_AddSensor(door, 0, {{}, {0, 0, 0}, {1000, 10, 1000}, SensorAction::Hide, lamp});
    Qmi_AddSensor(door, 1, {{}, {0, 2000, 0}, {1000, 1000, 1000}});
    EXPECT_EQ(Qmi_CheckSensor(0, {0, 0, 0}, true), 0);
    EXPECT_EQ(Qmi_CheckSensor(0, {0, 6000, 0}, false), 1);
    EXPECT_THAT(currentPoses().shown, testing::ElementsAre(std::pair(lamp, false)));
    EXPECT_EQ(Qmi_CheckSensor(0, {0, 7000, 0}, false), 1);
    EXPECT_EQ(Qmi_GetActionStatus(door), 1);
    // The eye was inside this sensor before, so moving within it sets nothing off. The next check
    // passes true and acts on nothing either, though the way back crosses both sensors.
    EXPECT_EQ(Qmi_CheckSensor(0, {0, 7100, 0}, false), 0);
    EXPECT_EQ(Qmi_CheckSensor(0, {0, 0, 0}, true), 0);
    Qmi_SetPartsDisp(-1, -1);
    EXPECT_TRUE(currentPoses().shown.empty());

    Qmi_SetCurrentParts(door);
    EXPECT_EQ(Qmi_SelectSensor({{0, 9000, 0}, {0, -1, 0}}), 1);
    EXPECT_EQ(Qmi_SelectSensor({{0, 9000, 0}, {0, 1, 0}}), -1);
}

TEST_F(Motions, APathGivesTheViewsBetweenItsKeys)
{
    const int lead = Qmi_CreateLead();
    EXPECT_EQ(lead, 2);
    Qmi_SetLeadType(lead, 1);
    Qmi_InsertViewWithTime(lead, viewAt({0, 0, 0}), 0);
    // The time given with a key is the time taken to reach it from the one before. Two seconds on,
    // the camera is halfway, both in place and in direction.
    Qmi_InsertViewWithTime(lead, viewAt({4000, 0, 0}, {1, 0, 0}), 4);
    Qmi_InsertViewWithTime(lead, viewAt({4000, 900, 0}), 0);

    View view;
    Qmi_GetViewByTime(lead, 2, view);
    EXPECT_THAT(view.eye, isAt({2000, 0, 0}));
    EXPECT_THAT(view.direction, isAt(glm::normalize(Vec3(1, 1, 0))));
    Qmi_GetViewByTime(lead, 4, view); // the key without duration is passed at once
    EXPECT_THAT(view.eye, isAt({4000, 900, 0}));
    double total = 0;
    Qmi_GetPathTime(lead, total);
    EXPECT_EQ(total, 4);
    EXPECT_EQ(Qmi_GetLeadPointNum(lead), 3);
}

TEST_F(Motions, BetweenEqualKeysOfACurvedPathTheCameraStandsStill)
{
    const int lead = Qmi_CreateLead();
    // The first key's time does not count, so the steps run from 0 to 2, 4, 6 and 8. The times
    // tested fall into the first and the last step, whose two ends are equal; a curve through the
    // neighbouring keys must not swing out there.
    for (const double x : {0, 0, 5000, 9000, 9000})
        Qmi_InsertViewWithTime(lead, viewAt({x, 0, 0}), 2);
    for (const auto &[time, x] : {std::pair(1.4, 0.0), {7, 9000}, {6.5, 9000}}) {
        View view;
        Qmi_GetViewByTime(lead, time, view);
        EXPECT_THAT(view.eye, isAt({x, 0, 0})) << time;
    }
}

class Walking : public Motions
{
protected:
    // Made after the base class has been constructed, so the engine is ready to take the part.
    const int house = addPart();

    /// Holds a key for some seconds; true when something stopped the last step.
    bool walk(double seconds, double tick = 0.02, double dx = 0)
    {
        // Starting at half a tick keeps rounding from adding or losing a step: 2 seconds at 0.1
        // are 20 steps. The clock moves before each step, and each step starts from the view that
        // the last one left. Only the result of the last step decides the answer.
        int result = 0;
        for (double time = tick / 2; time < seconds; time += tick) {
            now += tick;
            result = Qmi_WalkAlong(0, camera(), dx, -200);
        }
        return result == 1;
    }
    // A step without movement puts the walker in place and already settles the eye 1500 above the
    // floor it finds.
    void standAt(const Vec3 &eye, const Vec3 &direction = {0, 1, 0})
    {
        Qmi_CheckProfile();
        Qmi_WalkAlong(0, viewAt(eye, direction), 0, 0);
    }
    static View camera()
    {
        View view;
        Qmi_GetView(0, 0, view);
        return view;
    }
};

TEST_F(Walking, TheSpeedDoesNotDependOnTheTicks)
{
    for (const double tick : {0.005, 0.1}) {
        // Looking down at 45 degrees does not slow him: two seconds still bring 2000 mm over the
        // ground, with small ticks as with large ones.
        standAt({0, 0, 9000}, glm::normalize(Vec3(0, 1, -1)));
        walk(2, tick);
        EXPECT_THAT(camera().eye, isAt({0, 2000, 1500}));
    }
    // Thirty turns of 3 degrees make 90 to the left, and the downward tilt stays.
    for (int i = 0; i < 30; ++i)
        Qmi_TurnAround(3);
    EXPECT_THAT(camera().direction, isAt(glm::normalize(Vec3(-1, 0, -1))));
}

TEST_F(Walking, WallsStopTheWalkerAndDoorwaysLetHimThrough)
{
    // The two walls leave a doorway 700 wide. He keeps 200 from a wall, so the front at 2000 stops
    // him at 1800.
    addBox(house, {-9000, 2000, 0}, {-350, 2100, 2400});
    addBox(house, {350, 2000, 0}, {9000, 2100, 2400});
    standAt({3000, 0, 1500});
    EXPECT_TRUE(walk(3));
    EXPECT_THAT(camera().eye, isAt({3000, 1800, 1500}, 0.1));
    // Walking at 45 degrees into the wall keeps the part of the step along it, 1000 × 0.7071 =
    // 707.1 mm in one second.
    standAt(camera().eye, glm::normalize(Vec3(1, 1, 0)));
    walk(1);
    EXPECT_THAT(camera().eye, isAt({3707.1, 1800, 1500}, 0.2)); // along the wall
    standAt({100, 0, 1500});
    EXPECT_FALSE(walk(3));
    EXPECT_THAT(camera().eye, isAt({100, 3000, 1500}, 0.1));

    EXPECT_EQ(Qmi_WalkOrthogonal(2, {3000, 0, 1500}, {3000, 9000, 1500}), 1);
    EXPECT_THAT(camera().eye, isAt({3000, 1800, 1500}, 0.1));
    Qmi_SetWalkThroughMode(false, 1);
    EXPECT_FALSE(walk(1));
}

TEST_F(Walking, StairsAreClimbedAndNobodyFallsFromThem)
{
    // Ten steps, each 200 higher and 250 further on. After 4 seconds he is at y = 4000 on the top
    // one, 2000 high, so the eye is at 3500. The stairs end at 5000, and there the drop of 2000
    // stops him.
    for (int step = 1; step <= 10; ++step)
        addBox(house, {-500, 1000 + 250 * step, 0}, {500, 5000, 200 * step});
    // A board with its top at 700 is too high to step on, so he halts close before its edge.
    addBox(house, {2000, 1000, 680}, {3000, 2000, 700});
    standAt({0, 0, 1500});
    EXPECT_FALSE(walk(4));
    EXPECT_THAT(camera().eye, isAt({0, 4000, 3500}, 0.1));
    EXPECT_TRUE(walk(2));
    EXPECT_THAT(camera().eye, isAt({0, 5000, 3500}, 60));

    standAt({2500, 0, 1500});
    EXPECT_TRUE(walk(2));
    EXPECT_THAT(camera().eye, isAt({2500, 990, 1500}, 15));
    // With a threshold of 20 even the first step, 200 high, is an obstacle.
    Qmi_SetThreshold(20);
    standAt({0, 0, 1500});
    EXPECT_TRUE(walk(2));
    EXPECT_EQ(camera().eye.z, 1500);
}

TEST_F(Walking, FurnitureStopsHimAndLetsHimOff)
{
    const int chairs = addPart();
    addBox(chairs, {-500, 1000, 0}, {500, 1500, 400});
    addBox(chairs, {-500, 1500, 0}, {500, 1600, 750});
    // What the test refuses is no floor to stand on but still stands in the way. The part number
    // is captured by value, as the engine keeps the function.
    Qmi_SetFloorTest([=](const PickHit &hit) { return hit.part != chairs; });
    standAt({0, 0, 1500});
    EXPECT_TRUE(walk(2));
    EXPECT_THAT(camera().eye, isAt({0, 900, 1500}, 60));
    standAt(camera().eye, glm::normalize(Vec3(1, 0.5, 0)));
    walk(2);
    EXPECT_THAT(camera().eye, isAt({1500, 1300, 1500}, 500)) << "he goes along it, and past";

    // Placed in the middle of the seat, he stands on the ground below it and not on the chair, and
    // must be able to walk out past the back, which ends at y = 1600.
    standAt({0, 1310, 1900}); // on it
    EXPECT_EQ(camera().eye.z, 1500);
    walk(1);
    EXPECT_GT(camera().eye.y, 1700);
    Qmi_SetFloorTest({});
}

TEST_F(Walking, HeGetsIntoAndOutOfAGapThatIsHardlyWiderThanHeIs)
{
    const int furniture = addPart();
    // The gap between the two is 202 mm wide. He needs about 100 to either side of furniture, so
    // hardly a millimetre is to spare.
    addBox(furniture, {0, 101, 0}, {2000, 1500, 400}); // a bed
    addBox(furniture, {0, -500, 0}, {450, -101, 500}); // its nightstand
    Qmi_SetFloorTest([=](const PickHit &hit) { return hit.part != furniture; });
    for (const double slant : {-50, -42, -25, 0, 25, 42, 50}) {
        standAt({700, 0, 1500}, {-1, 0, 0});
        // Ten steps of 50 mm take him from 700 to 200, behind the end of the nightstand at 450. He
        // then has to get out at every slant, up to 50 degrees towards either side.
        walk(0.5, 0.05);
        ASSERT_THAT(camera().eye, isAt({200, 0, 1500}, 1));
        standAt(camera().eye, unitVector(0, slant));
        walk(4, 0.05);
        EXPECT_GT(camera().eye.x, 450) << slant;
    }
    Qmi_SetFloorTest({});
}

TEST_F(Walking, WhoGotInBetweenThingsGetsOutAgain)
{
    // A fixed seed repeats the same rooms on every run with the same library, so the room number
    // in a failure message can be found again.
    std::mt19937 dice(1);
    const auto any = [&dice](double from, double to) { return std::uniform_real_distribution(from, to)(dice); };
    for (int room = 0; room < 300; ++room) {
        const int furniture = addPart();
        Qmi_SetFloorTest([=](const PickHit &hit) { return hit.part != furniture; });
        for (int thing = 0; thing < 5; ++thing) {
            const Vec3 corner(any(-700, 400), any(-700, 400), 0);
            addBox(furniture, corner, corner + Vec3(any(100, 500), any(100, 500), any(300, 1800)));
        }
        standAt({any(-900, 900), -1500, 1500});
        for (int stretch = 0; stretch < 6; ++stretch) {
            Vec3 eye = camera().eye;
            const Vec3 aim(any(-500, 500), any(-500, 500), eye.z);
            // Only the view is set here, not standAt, so he goes on from the state that the last
            // stretch left him in.
            Qmi_SetView(0, 0, viewAt(eye, glm::normalize(aim - eye)));
            walk(0.5, 0.05);
        }
        const Vec3 before = camera().eye;
        double way = 0;
        // First on in the direction he faces, then turned round. One of the two has to take him
        // more than 100 mm from where he was caught.
        for (const double sense : {1, -1}) {
            Qmi_SetView(0, 0, viewAt(camera().eye, camera().direction * sense));
            walk(1, 0.05);
            way = std::max(way, glm::distance(camera().eye, before));
        }
        EXPECT_GT(way, 100) << room << ": " << before.x << ' ' << before.y;
        Qmi_DeleteParts(furniture);
    }
    Qmi_SetFloorTest({});
}

TEST_F(Walking, HeStepsOverAGapThatHeFacesAndNeverAlongIt)
{
    // Two floors with their tops at 3000 leave a gap of 800 between y = 0 and y = 800. Facing it
    // he crosses and ends beyond 1500; going aslant he stays at the edge, below 60. In both cases
    // the eye keeps its 4500.
    addBox(house, {-3000, -3000, 2900}, {3000, 0, 3000});
    addBox(house, {-3000, 800, 2900}, {3000, 3000, 3000});
    const auto end = [&](const Vec3 &direction) {
        standAt({-1000, -400, 4500}, glm::normalize(direction));
        walk(2);
        EXPECT_EQ(camera().eye.z, 4500);
        return camera().eye;
    };
    EXPECT_GT(end({0, 1, 0}).y, 1500);
    EXPECT_LT(end({1, 0.7, 0}).y, 60);
}

TEST_F(Walking, AStairsSideAndACornerLeadPastAsAWallDoes)
{
    // Treads 36 thick that overlap by 30, open below. He walks past their side, where he must
    // neither climb nor get in among them.
    for (int step = 1; step <= 6; ++step) // treads without risers
        addBox(house, {0, 500 * step, 200 * step - 36}, {900, 500 * step + 530, 200 * step});
    for (const double towards : {0.02, 0.3, 1.0}) {
        standAt({-150, 3400, 1500}, glm::normalize(Vec3(towards, -1, 0)));
        walk(1.2);
        EXPECT_LT(camera().eye.x, 0) << towards;
        // Of 1200 mm walked, the share along the stairs is 1200 / hypot(1, towards), about 849 at
        // 1.0. A tenth of it may be lost by sliding.
        EXPECT_LT(camera().eye.y, 3400 - 1200 / std::hypot(1, towards) * 0.9) << towards;
        EXPECT_EQ(camera().eye.z, 1500);
    }
    addBox(house, {-9000, -3000, 0}, {0, -2000, 2400});
    // At x = 150 he is 50 too close to the corner of the wall at 0. He is pushed aside to 200 and
    // still covers his 3000 mm.
    standAt({150, -4000, 1500});
    walk(3);
    EXPECT_THAT(camera().eye, isAt({200, -1000, 1500}, 80));
}

TEST_F(Walking, HeGoesRoundTheEndOfAThinWallFromWhereverHeComes)
{
    for (const double height : {2400, 1400}) { // as an open door, and as a screen
        const int part = addPart();
        // Only 40 mm thick and ending at y = 1700. The second height, 1400, stays below the eye.
        addBox(part, {-20, 1000, 0}, {20, 1700, height});
        const struct {
            Vec3 from, way;
        } cases[] = {{{-117, 1850, 1500}, {1, 0, 0}},  {{-117, 1850, 1500}, {1, -0.1, 0}},
                     {{-150, 1800, 1500}, {1, -1, 0}}, {{-300, 1650, 1500}, {1, 1, 0}},
                     {{32, 600, 1500}, {0, 1, 0}},     {{60, 2600, 1500}, {0, -1, 0}}};
        for (const auto &[from, way] : cases) {
            standAt(from, glm::normalize(way));
            walk(2, 0.05);
            // The way is not of unit length here, so on a diagonal the product is 1.414 times the
            // distance: 900 then stands for about 636 mm of the 2000 he could go.
            EXPECT_GT(glm::dot(camera().eye - from, way), 900) << height << ' ' << from.x << ' ' << way.y;
        }
        Qmi_DeleteParts(part);
    }
}

TEST_F(Walking, ThePictureFollowsThePointer)
{
    Qmi_SetWalkThroughMode(false, 0);
    Qmi_SetScreenSize(3, 800, 600);
    const View start = viewAt({0, -10000, 0});
    // The middle of the screen is (400, 300). In mode 1 a drag of 20 pixels shifts the point by
    // 40, in mode 5 by the same 20.
    const struct {
        int mode;
        double dx, dy;
        Vec3 seen, pixel;
    } cases[] = {
        {1, 20, 0, {0, 0, 0}, {440, 300, 0}},        {2, 20, 10, {0, 0, 0}, {440, 320, 0}},
        {5, 20, 10, {0, 0, 0}, {420, 310, 0}},       {3, 300, 0, {0, -1000, 0}, {469.3, 300, 0}},
        {4, 0, -100, {1000, 0, 0}, {538.6, 300, 0}},
    };
    for (const auto &[mode, dx, dy, seen, pixel] : cases) {
        EXPECT_EQ(Qmi_WalkAlong(mode, start, dx, dy), 0);
        Vec3 place;
        Qmi_GetPosInWindow(3, seen, place.x, place.y);
        EXPECT_THAT(place, isAt(pixel, 0.2)) << mode;
    }
    // However far the pointer goes, the tilt ends at 89 degrees, short of looking straight down.
    Qmi_WalkAlong(3, start, 0, 5000);
    EXPECT_NEAR(camera().direction.z, -std::sin(glm::radians(89.0)), 1e-9);
    EXPECT_LT(Qmi_WalkAlong(8, start, 0, 0), 0);
}
} // namespace
