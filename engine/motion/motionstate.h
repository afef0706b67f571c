#pragma once
// What moves at the moment: clock, running motions, walker. None of it is saved or recorded.

#include "engine/data/scenedata.h"
#include "engine/views.h"

#include <functional>
#include <set>

namespace engine
{

/// The clock and the display time run apart; a motion follows the one that was set last when it started.
enum TimeLine { ClockLine, DisplayLine };

/// The motion of one part since it was first started. Its way counts the seconds that it has run, through
/// all passes; for a motion that stays at its end it is the time between the keys.
struct MotionRun {
    bool started = false; // follows its time line, also back from its end
    bool running = false;
    bool back = false;      // from the end of a motion that stays there
    bool neglected = false; // the part is drawn at its own placement
    TimeLine line = ClockLine;
    double startTime = 0, startWay = 0;
    double way = 0;
};

/// What belongs to the scene and goes with it.
struct SceneMotion {
    std::map<int, MotionRun> runs; // by part
    std::map<int, bool> shownBySensors;
    bool posesShown = true;                                    // the mid-motion display of the whole scene
    std::map<int, bool> posesSwitched;                         // and of single parts
    std::optional<Vec3> sensorEye;                             // at the last check
    std::set<std::pair<int, int>> inSensors;                   // part and number
    std::optional<double> floor;                               // on which the walker stands
    std::vector<Vec3> wayIn;                                   // the last steps of the walker
    std::pair<Vec3, Vec3> slide{0, 0};                         // his wish, and the farthest place that it led him to
    int idleSteps = 0;                                         // since he was there
    std::optional<double> lastSteps[3];                        // clock time of the last step of each walk mode
    std::map<int, std::set<std::pair<bool, int>>> doneActions; // by path: stops or starts, and their ids
};

struct MotionState : SceneMotion {
    std::function<double()> clock; // empty: the system's
    double times[2] = {0, 0};      // of the two time lines
    TimeLine line = ClockLine;
    std::function<void(const QString &file)> playSound; // empty: on the machine's sound device
    bool silent = false;                                // while what happened long ago is caught up with

    bool collision = true;
    int walkKind = WalkOnFloors;
    double tall = 1500, threshold = 450, ground = 0;
    std::function<bool(const PickHit &)> isFloor; // empty: whatever is low enough

    void beginScene() { static_cast<SceneMotion &>(*this) = {}; }
};

} // namespace engine
