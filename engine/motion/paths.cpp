// Walk paths: timed rows of views, and the motions that they start on their way.

#include "engine/core/state.h"
#include "engine/motion/motions.h"
#include "engine/motionclock.h"
#include "engine/viewmath.h"
#include "engine/views/cameras.h"

using namespace engine;

namespace
{
// Keeps walk paths, finds the view at a time on them, and starts and stops motions as playback
// passes their moments. A key holds a camera and the seconds until the next key; keyBefore() turns
// a time into a key and a remainder, from which viewBetween() mixes the view. For playback,
// Qmi_SetupPathAction() first forgets which actions were done and sets the motions that the path
// begins with. Qmi_DealWithPathAction() then takes each new time and carries out what has come
// due, recording it in the shared MotionState so that it happens once.
constexpr int Straight = 1;
// Sums of durations carry rounding errors; without this margin a time meant to fall on a key could
// end up just before it.
constexpr double SameTime = 1e-9;

const LeadData *pathOf(int lead) { return scene().leads.get(lead); }
int editPath(int lead, auto &&change) { return edit(&SceneData::leads, lead, change) ? 0 : -1; }
bool isDuration(double seconds) { return seconds >= 0 && std::isfinite(seconds); }
bool hasAction(int lead, int id) { return id >= 0 && id < Qmi_GetPathActionNum(lead); }

// Keys are shared and constant, so a new one with the same camera takes the old one's place.
void setDuration(LeadData &path, size_t key, double duration)
{
    path.keys[key] = std::make_shared<const LeadKey>(LeadKey{path.keys[key]->camera, duration});
}

/// The key at or before a time, and the seconds since it.
std::pair<size_t, double> keyBefore(const LeadData &path, double time)
{
    size_t key = 0;
    // Durations are taken off until the rest fits: with 2, 3 and 1, time 4 gives key 1 and 2
    // seconds. The last key is never passed, so a time beyond the end stays there with whatever is
    // left.
    for (time = std::max(time, 0.0); key + 1 < path.keys.size() && time >= path.keys[key]->duration - SameTime; ++key)
        time -= path.keys[key]->duration;
    // The margin above can leave a tiny negative rest, which becomes exactly 0 so that
    // viewBetween() returns the key's own view.
    return {key, time < SameTime ? 0 : time};
}

/// Directions are turned by their angles, so that the horizon stays level.
View viewBetween(const LeadData &path, size_t key, double seconds)
{
    // An index past the end means the last key, which the curve needs when it asks for the key
    // after the next.
    const auto at = [&](size_t i) -> const View & { return path.keys[std::min(i, path.keys.size() - 1)]->camera.view; };
    // Beyond this point the duration is above zero, because keyBefore() steps over keys with a
    // duration of 0, so the division below holds.
    if (seconds == 0 || key + 1 == path.keys.size())
        return at(key);
    const double share = seconds / path.keys[key]->duration;
    const ViewAngles from = toAngles(at(key)), to = toAngles(at(key + 1));
    ViewAngles angles;
    angles.elevation = std::lerp(from.elevation, to.elevation, share);
    // The remainder picks the shorter way round: from 350 to 10 the difference is 20, not -340,
    // and half way gives 360.
    angles.direction = from.direction + std::remainder(to.direction - from.direction, 360) * share;
    angles.fieldOfView = std::lerp(from.fieldOfView, to.fieldOfView, share);
    angles.bank = std::lerp(from.bank, to.bank, share);
    angles.distance = std::lerp(from.distance, to.distance, share);
    View view = toView(angles);
    const Vec3 &eye = at(key).eye, &next = at(key + 1).eye;
    // The curve takes the eyes of four keys, the two around the moment and one on either side. At
    // the ends the outermost key is repeated: between keys 0 and 1 of three they are 0, 0, 1 and
    // 2.
    const bool isStraight = path.type == Straight || eye == next; // a curve would leave the place where one stands
    view.eye = isStraight ? glm::mix(eye, next, share)
                          : Qmi_Complete(at(key ? key - 1 : 0).eye, eye, next, at(key + 2).eye, share);
    return view;
}
} // namespace

int Qmi_CreateLead() { return create(&SceneData::leads); }

int Qmi_DeleteLead(int lead)
{
    if (!pathOf(lead))
        return -1;
    erase(&SceneData::leads, lead);
    return 0;
}

int Qmi_GetPathNum() { return int(Qmi_GetViewNames(2).size()); }

int Qmi_SetLeadType(int lead, int type)
{
    return editPath(lead, [&](LeadData &path) { path.type = type; });
}

int Qmi_GetLeadPointNum(int lead) { return pathOf(lead) ? int(pathOf(lead)->keys.size()) : 0; }

int Qmi_GetViewWithTime(int lead, int key, View &view, double &duration)
{
    if (!pathOf(lead) || Qmi_GetView(lead, key, view) < 0)
        return -1;
    duration = pathOf(lead)->keys[size_t(key)]->duration;
    return 0;
}

int Qmi_SetViewWithTime(int lead, int key, const View &view, double duration)
{
    if (!pathOf(lead) || !camera(lead, key) || !isDuration(duration))
        return -1;
    View named = view;
    // The key keeps its own name, whatever name the given view carries.
    named.name = camera(lead, key)->view.name;
    if (Qmi_SetView(lead, key, named) < 0)
        return -1;
    return editPath(lead, [&](LeadData &path) { setDuration(path, size_t(key), duration); });
}

// The seconds belong to the key before, as a duration runs to the next key; for the first key they
// are checked but not used. The new key gets 1 until another follows. Insertions with 0, 4 and 2
// leave durations of 4, 2 and 1, and a path time of 6.
int Qmi_InsertViewWithTime(int lead, const View &view, double sinceLast)
{
    if (!pathOf(lead) || !isDuration(sinceLast))
        return -1;
    editPath(lead, [&](LeadData &path) {
        if (!path.keys.empty())
            setDuration(path, path.keys.size() - 1, sinceLast);
        path.keys.push_back(std::make_shared<const LeadKey>(LeadKey{withView(scene().document->camera, view), 1}));
    });
    return Qmi_GetLeadPointNum(lead) - 1;
}

int Qmi_GetPathTime(int lead, double &total)
{
    const LeadData *path = pathOf(lead);
    if (!path)
        return -1;
    total = 0;
    // The last key's duration is left out, since no key comes after it.
    for (size_t key = 0; key + 1 < path->keys.size(); ++key)
        total += path->keys[key]->duration;
    return 0;
}

int Qmi_GetViewByTime(int lead, double time, View &view)
{
    const LeadData *path = pathOf(lead);
    // Only an undefined time is refused. A negative one counts as 0, and an infinite one gives the
    // last view.
    if (!path || path->keys.empty() || std::isnan(time))
        return -1;
    const auto [key, seconds] = keyBefore(*path, time);
    view = viewBetween(*path, key, seconds);
    view.name = scene().document->camera.view.name; // it is asked for to become the current camera
    return 0;
}

void Qmi_SetCurrentLead(int lead) { state().view.currentLead = lead; }

// --- Path actions

int Qmi_CreatePathAction(int lead)
{
    return editPath(lead, [](LeadData &path) { path.actions.emplace_back(); }) < 0 ? -1
                                                                                   : Qmi_GetPathActionNum(lead) - 1;
}

// The entry is blanked, not removed, so the ids of later actions stay as they are. Its negative
// time keeps Qmi_DealWithPathAction() from ever finding it due.
int Qmi_DeletePathAction(int lead, int id) { return Qmi_SetPathAction(lead, id, -1, -1); }
int Qmi_GetPathActionNum(int lead) { return pathOf(lead) ? int(pathOf(lead)->actions.size()) : 0; }

int Qmi_GetPathAction(int lead, int id, double &time, int &part)
{
    if (!hasAction(lead, id))
        return -1;
    time = pathOf(lead)->actions[size_t(id)].time;
    part = pathOf(lead)->actions[size_t(id)].part;
    return 0;
}

int Qmi_SetPathAction(int lead, int id, double time, int part)
{
    if (!hasAction(lead, id) || !std::isfinite(time))
        return -1;
    return editPath(lead, [&](LeadData &path) { path.actions[size_t(id)] = {time, part}; });
}

int Qmi_AddPathStop(int lead, double time, int part)
{
    return editPath(lead, [&](LeadData &path) { path.stops.push_back({time, part}); });
}

int Qmi_DeletePathStops(int lead, int part)
{
    return editPath(lead,
                    [&](LeadData &path) { std::erase_if(path.stops, [=](auto &stop) { return stop.part == part; }); });
}

std::vector<BegunMotion> Qmi_GetPathBeginning(int lead)
{
    return pathOf(lead) ? pathOf(lead)->begun : std::vector<BegunMotion>();
}

int Qmi_SetPathBeginning(int lead, std::vector<BegunMotion> motions)
{
    if (!pathOf(lead))
        return -1;
    // An equal list counts as success without an edit, so cleaning up paths that need no change
    // leaves their beginnings untouched.
    return motions == pathOf(lead)->begun ? 0
                                          : editPath(lead, [&](LeadData &path) { path.begun = std::move(motions); });
}

int Qmi_DeleteNonPartsID_inLead()
{
    for (int lead = scene().leads.next(0); lead >= 0; lead = scene().leads.next(lead + 1)) {
        // Deleting only blanks an action, so the count holds during the loop. Blanked ones have
        // part -1 and are passed over.
        for (int id = 0; id < Qmi_GetPathActionNum(lead); ++id)
            if (const int part = pathOf(lead)->actions[size_t(id)].part; part >= 0 && !scene().parts.get(part))
                Qmi_DeletePathAction(lead, id);
        // The loop runs over a copy because Qmi_DeletePathStops() removes entries from the path's
        // own list.
        for (const PathAction &stop : std::vector(pathOf(lead)->stops))
            if (!scene().parts.get(stop.part))
                Qmi_DeletePathStops(lead, stop.part);
        std::vector<BegunMotion> begun = pathOf(lead)->begun;
        std::erase_if(begun, [](const BegunMotion &motion) { return !scene().parts.get(motion.part); });
        Qmi_SetPathBeginning(lead, std::move(begun));
    }
    return 0;
}

int Qmi_SetupPathAction(int lead)
{
    if (!pathOf(lead))
        return -1;
    MotionState &motion = state().motion;
    // Without this, a second playback would find its actions already done and start nothing.
    motion.doneActions.erase(lead);
    for (const PathAction &action : pathOf(lead)->actions)
        for (const int part : withRoute(action.part))
            motion.runs.erase(part);
    // This comes after the erasing, so a part that also appears in an action keeps the state it
    // begins with.
    for (const BegunMotion &begun : pathOf(lead)->begun)
        motion.runs[begun.part] = {.started = begun.running,
                                   .running = begun.running,
                                   .back = begun.back,
                                   .line = DisplayLine,
                                   .startWay = begun.way,
                                   .way = begun.way};
    return 0;
}

int Qmi_DealWithPathAction(int lead, double time)
{
    constexpr double JustNow = 0.5; // what happened before a jump of the playback makes no sound
    if (!pathOf(lead))
        return -1;
    MotionState &motion = state().motion;
    const LeadData &path = *pathOf(lead);
    // Actions are stored in any order but must happen by time, which the map sorts out. Equal
    // times keep the order of insertion, and starts are collected first, so a stop at the same
    // moment comes after the start.
    std::multimap<double, std::pair<int, bool>> due;
    for (const bool stops : {false, true}) {
        const std::vector<PathAction> &actions = stops ? path.stops : path.actions;
        // The insertion stands last in the condition, so only an action that is due and whose part
        // exists is marked as done. With actions at 2 and 7, a call with 5 takes the first and a
        // later one with 8 only the second. Going back in time repeats nothing until the path is
        // set up again.
        for (size_t id = 0; id < actions.size(); ++id)
            if (const PathAction &action = actions[id]; action.time >= 0 && action.time <= time &&
                                                        scene().parts.get(action.part) &&
                                                        motion.doneActions[lead].insert({stops, int(id)}).second)
                due.emplace(action.time, std::pair(action.part, stops));
    }
    // With nothing due the motions are not moved here at all, not even to the given time.
    if (due.empty())
        return 0;
    // Read before the SilentMotions objects exist, so it holds the setting found on entry.
    const bool silentAnyway = motion.silent;
    const SilentMotions catchingUp;
    for (const auto &[moment, action] : due) {
        const auto [part, stops] = action;
        // Motions are first brought to the moment of the action, so that it meets them as they
        // were then. In a jump to 10 with actions at 4 and 9.8, they move to 4, 9.8 and at last
        // 10; the first action is 6 seconds old and silent, the second only 0.2 and may be heard.
        moveMotions(DisplayLine, moment);
        const SilentMotions longAgo(silentAnyway || time - moment > JustNow);
        if (stops)
            Qmi_StopAction(part);
        else
            startMotions(part, DisplayLine, moment, false);
    }
    moveMotions(DisplayLine, time);
    return 0;
}
