// The clock, and motions while they run. Where a part is follows from the time alone, never from the number
// of steps: a run keeps when and where it started.

#include "engine/core/state.h"
#include "engine/motion/motions.h"
#include "engine/motion/poses.h"
#include "engine/motionclock.h"
#include "engine/placement.h"
#include "engine/scene/tree.h"
#include "platform/system.h"

#include <chrono>

using namespace engine;

namespace
{
// Each value is an index into a motion's sounds, so the order here must match the order in which
// they are stored.
enum Sound { ForwardStart, ForwardEnd, BackStart, BackEnd };

// A playSound hook gets the name as the motion holds it. Without one the name is looked up as a
// scene file, and one that isn't found stays silent.
void play(const MotionData &motion, Sound slot)
{
    const MotionState &now = state().motion;
    if (!motion.soundOn || motion.sounds[slot].isEmpty() || now.silent)
        return;
    if (now.playSound)
        now.playSound(motion.sounds[slot]);
    else if (const QString file = findSceneFile(motion.sounds[slot]); !file.isEmpty())
        Qmi_PlaySound(file, 0);
}

// Zero repetitions mean no end, except with Stay, which ignores the number.
bool isEndless(const MotionData &motion) { return motion.end != MotionEnd::Stay && motion.repetitions == 0; }

/// Seconds from the start to the end of all passes.
double wholeWay(const MotionData &motion)
{
    const double length = lengthOf(motion);
    if (motion.end == MotionEnd::Stay || length == 0)
        return length;
    // With a length of 3 s and 2 repetitions, there and back takes 12 s and one way takes 6.
    return isEndless(motion) ? HUGE_VAL : length * motion.repetitions * (motion.end == MotionEnd::ThereAndBack ? 2 : 1);
}

// There and back, the direction follows from the way: with a length of 3, a way of 4 is returning.
// Once the whole way is done it no longer counts as returning. With Stay the way itself shrinks,
// so the direction has to be kept in the run.
bool isReturning(const MotionData &motion, const MotionRun &run)
{
    if (motion.end == MotionEnd::ThereAndBack)
        return std::fmod(run.way, 2 * lengthOf(motion)) >= lengthOf(motion) && run.way < wholeWay(motion);
    return motion.end == MotionEnd::Stay && run.back;
}

double keyTime(const MotionData &motion, const MotionRun &run)
{
    const double length = lengthOf(motion);
    if (motion.end == MotionEnd::Stay)
        return std::min(run.way, length);
    // After the last pass the part is back in its first place, whichever way it went.
    if (run.way >= wholeWay(motion))
        return 0;
    // On the way back time is mirrored: with a length of 3, a way of 4 gives 6 - 4 = 2.
    return isReturning(motion, run) ? 2 * length - std::fmod(run.way, 2 * length) : std::fmod(run.way, length);
}

/// The sounds of the ends that a run has passed since it was at `before`; each once, however many passes.
void playPassed(const MotionData &motion, const MotionRun &run, double before, bool wasRunning)
{
    // Stay has one end in each direction, and it sounds only in the move that ends the run.
    if (motion.end == MotionEnd::Stay) {
        if (wasRunning && !run.running)
            play(motion, run.back ? BackEnd : ForwardEnd);
        return;
    }
    const double length = lengthOf(motion);
    // The small addition counts an end as reached when rounding leaves the way a hair short of it.
    const auto halves = [&](double way) { return std::floor(way / length + 1e-9); };
    const double passed = halves(run.way) - halves(before);
    // Written this way round it also returns for NaN, which a length of zero gives, and when time
    // went backwards.
    if (!(passed >= 1))
        return;
    // An odd number of halves means he is on the way back. With a length of 3, going from 2 to 4
    // passes one end and turns: ForwardEnd, BackStart. Going from 2 to 7 passes two, so BackEnd
    // follows, and ForwardStart if it still runs.
    const bool twoWays = motion.end == MotionEnd::ThereAndBack, turned = std::fmod(halves(run.way), 2) == 1;
    if (!twoWays || turned || passed > 1)
        play(motion, ForwardEnd);
    if (twoWays && (turned || passed > 1))
        play(motion, BackStart);
    if (twoWays && (!turned || passed > 1))
        play(motion, BackEnd);
    if (run.running && !(twoWays && turned))
        play(motion, ForwardStart);
}

// Everything is reckoned from startTime and startWay, so the same time gives the same way however
// often it is set. A time before the start counts as the start.
void move(const MotionData &motion, MotionRun &run, double time)
{
    const double before = run.way, passed = std::max(time - run.startTime, 0.0), whole = wholeWay(motion);
    const bool wasRunning = run.running, back = motion.end == MotionEnd::Stay && run.back;
    run.way = std::clamp(back ? run.startWay - passed : run.startWay + passed, 0.0, whole);
    // Worked out anew in each move: a run that had ended runs again when the display time is set
    // back into it.
    run.running = back ? run.way > 0 : run.way < whole;
    playPassed(motion, run, before, wasRunning);
}

// Clearing `started` as well keeps moveMotions off the run. Its way stays, so the part rests where
// it was halted and the next start goes on from there.
void stop(MotionRun &run) { run.started = run.running = false; }

void start(const MotionData &motion, MotionRun &run, TimeLine line, double time, bool mayStop)
{
    const double length = lengthOf(motion), whole = wholeWay(motion);
    // An endless motion would never end by itself, so a second start halts it, if the caller
    // allows that.
    if (run.running && isEndless(motion)) {
        if (mayStop)
            stop(run);
        return;
    }
    // One that already goes forward isn't begun anew.
    if (run.running && !isReturning(motion, run))
        return;
    if (run.running) { // it turns round
        // The way is moved to the same place on the forward half: with a length of 3, a way of 4
        // becomes 2, and 10 in the second pass becomes 8. With Stay the way already is the place,
        // and only the direction changes.
        if (motion.end == MotionEnd::ThereAndBack)
            run.way += keyTime(motion, run) - std::fmod(run.way, 2 * length);
        run.back = false;
    } else if (run.way <= 0 || run.way >= whole) {
        // From its far end a Stay motion goes back; whatever else has ended begins at zero. A run
        // halted midway skips this branch and keeps its way and direction.
        run.back = motion.end == MotionEnd::Stay && run.way > 0 && length > 0;
        run.way = run.back ? length : 0;
    }
    play(motion, isReturning(motion, run) ? BackStart : ForwardStart);
    // A motion without length never counts as begun, so no later move touches it.
    run.started = run.running = length > 0;
    run.neglected = false;
    run.line = line;
    run.startTime = time;
    run.startWay = run.way;
}

/// In its parent. One that was resized stretches the way, but what turns in it keeps its lengths: a door that was made
/// wider has a leaf that is as wide while it opens.
glm::dmat4 posed(const PartData &part, const MotionKey &key)
{
    const Placement &own = part.placement;
    const glm::dmat3 atRest = rotationMatrix(own.rotation);
    // The key's shift is along the part's own axes at rest, hence the turn by atRest. Angles add
    // up and scales multiply.
    glm::dmat4 pose =
        placementMatrix({own.position + atRest * key.position, own.rotation + key.rotation, own.scale * key.scale});
    const glm::dmat3 stretch(stretchMatrix(scene(), part.parent));
    // Without a stretch or a turn the plain pose is right already, and a flat stretch has no
    // inverse.
    if (stretch == glm::dmat3(1.0) || key.rotation == Vec3(0) || glm::determinant(stretch) == 0)
        return pose;
    // The transpose of a rotation is its inverse, so this is what the motion alone adds to the
    // rest position.
    const glm::dmat3 turn = rotationMatrix(own.rotation + key.rotation) * glm::transpose(atRest);
    // When the parent's stretch is applied to this, it cancels the inverse and leaves turn *
    // stretch * atRest: the part is stretched as at rest and then turned as a rigid whole.
    const glm::dmat3 turned = glm::inverse(stretch) * turn * stretch * atRest;
    // Only the axes are replaced. The shift in the fourth column stays, and so is stretched with
    // the parent.
    for (int axis = 0; axis < 3; ++axis)
        pose[axis] = glm::dvec4(turned[axis] * (own.scale * key.scale)[axis], 0);
    return pose;
}

void setTime(TimeLine line, double time)
{
    // Motions started without a line of their own begin on the one that was set last.
    state().motion.line = line;
    state().motion.times[line] = time;
    moveMotions(line, time);
}
} // namespace

double Qmi_GetCurrentTime()
{
    if (const auto &clock = state().motion.clock)
        return clock();
    // The steady clock never jumps when the system's time is changed, but its zero is arbitrary:
    // only differences mean anything.
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// An empty function brings back the steady clock.
void Qmi_SetClockSource(std::function<double()> seconds) { state().motion.clock = std::move(seconds); }
void Qmi_SetCurrentTime() { setTime(ClockLine, Qmi_GetCurrentTime()); }

// Runs on the display line don't count, since the clock doesn't move them.
bool clockMovesParts()
{
    return std::ranges::any_of(state().motion.runs, [](const auto &run) {
        return run.second.running && run.second.line == ClockLine && motionOf(run.first);
    });
}

// Keeps the former value, so that these can be nested; the destructor puts it back.
SilentMotions::SilentMotions(bool silent) : m_former(std::exchange(state().motion.silent, silent)) {}
SilentMotions::~SilentMotions() { state().motion.silent = m_former; }

void Qmi_SetDisplayTime(double seconds)
{
    // NaN or infinity would spoil the way of every run on this line.
    if (std::isfinite(seconds))
        setTime(DisplayLine, seconds);
}

void engine::moveMotions(TimeLine line, double time)
{
    // Asks for `started`, not `running`, so that ended runs follow a display time that goes back.
    for (auto &[part, run] : state().motion.runs)
        if (const MotionData *motion = motionOf(part); motion && run.started && run.line == line)
            move(*motion, run, time);
}

int engine::runningMotions()
{
    const auto &runs = state().motion.runs;
    return int(std::count_if(runs.begin(), runs.end(),
                             [](const auto &run) { return run.second.running && motionOf(run.first); }));
}

// True when a part on the route has a motion, even if the start was ignored or halted it.
bool engine::startMotions(int part, TimeLine line, double time, bool mayStop)
{
    bool any = false;
    for (const int moved : withRoute(part))
        if (const MotionData *motion = motionOf(moved)) {
            start(*motion, state().motion.runs[moved], line, time, mayStop);
            any = true;
        }
    return any;
}

bool engine::startMotions(int part, bool mayStop)
{
    // The clock's last tick may lie far back when a click starts the first motion.
    const MotionState &now = state().motion;
    return startMotions(part, now.line, now.line == ClockLine ? Qmi_GetCurrentTime() : now.times[DisplayLine], mayStop);
}

int Qmi_QueAction(int part) { return startMotions(part, true) ? 0 : -1; }

int Qmi_StopAction(int part)
{
    auto &runs = state().motion.runs;
    // Zero forgets all runs and with them how far they were; a single part only halts where it is.
    if (part == 0)
        runs.clear();
    else if (const auto run = runs.find(part); run != runs.end())
        stop(run->second);
    return Qmi_CheckPartsIndex(part);
}

// -1 without a motion, 1 on the way forward, 2 on the way back or resting at the far end of a Stay
// motion, else 0, also when halted midway.
int Qmi_GetActionStatus(int part)
{
    const MotionData *motion = motionOf(part);
    const auto found = state().motion.runs.find(part);
    if (!motion || found == state().motion.runs.end())
        return motion ? 0 : -1;
    const MotionRun &run = found->second;
    if (run.running)
        return isReturning(*motion, run) ? 2 : 1;
    return motion->end == MotionEnd::Stay && run.way > 0 && run.way >= lengthOf(*motion) ? 2 : 0;
}

// Those that run or were halted away from their first place.
std::vector<BegunMotion> Qmi_GetBegunMotions()
{
    std::vector<BegunMotion> begun;
    for (const auto &[part, run] : state().motion.runs)
        if (const MotionData *motion = motionOf(part);
            motion && !run.neglected && (run.running || keyTime(*motion, run) > 0))
            begun.push_back({part, run.way, run.running, run.back});
    return begun;
}

glm::dmat4 Qmi_GetPoseByTime(int part, double time)
{
    const MotionData *motion = motionOf(part);
    return motion ? posed(*scene().parts.get(part), keyAt(*motion, time)) : glm::dmat4(1.0);
}

Poses engine::currentPoses()
{
    const MotionState &now = state().motion;
    Poses poses;
    poses.shown = now.shownBySensors;
    const auto put = [&](int part, const MotionData &motion, double time) {
        poses.matrices[part] = posed(*scene().parts.get(part), keyAt(motion, time));
    };
    // These come first, so that the runs below overwrite them.
    if (Qmi_GetExtEnv(ItemMidMotionDisplay))
        for (const int flagged : state().history.cache().posed())
            for (const int part : withRoute(flagged)) {
                // A part's own switch goes before the general one.
                const auto switched = now.posesSwitched.find(part);
                const MotionData *motion = motionOf(part);
                if (motion && (switched != now.posesSwitched.end() ? switched->second : now.posesShown))
                    put(part, *motion, scene().parts.get(part)->poseTime);
            }
    for (const auto &[part, run] : now.runs)
        if (const MotionData *motion = motionOf(part); motion && !run.neglected)
            if (const double time = keyTime(*motion, run); run.running || time > 0)
                put(part, *motion, time);
    return poses;
}
