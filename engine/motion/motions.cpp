// Motions as they are kept in the scene: keys, sounds, routes, the moment shown at rest.

#include "engine/motion/motions.h"

#include "engine/core/state.h"

using namespace engine;

namespace
{
// Keeps the motions of models, and the routes and rest poses of parts. A part finds its motion
// through its model, so parts with the same model share its keys. A change to an existing motion
// goes through editMotion(), which alters a copy and puts that in place of the old one.
// withRoute() follows routes from part to part; the loop check and the setting of pose times rest
// on it. The switches of Qmi_SwitchActionView() live in the motion state, whereas the other
// settings are edited in the scene.
constexpr int MostKeys = 32767, MostRepetitions = 32767;

// A motion without keys counts as none. Callers rely on this when they take keys.back() or hand
// the motion to keyAt(), which needs at least one key.
const MotionData *ofModel(int model)
{
    const ModelData *value = scene().models.get(model);
    return value && value->motion && !value->motion->keys.empty() ? value->motion.get() : nullptr;
}

int editMotion(int model, auto &&change)
{
    if (!ofModel(model))
        return -1;
    // The copy leaves the old motion unchanged for whoever still holds a pointer to it.
    auto motion = std::make_shared<MotionData>(*ofModel(model));
    change(*motion);
    edit(&SceneData::models, model, [&](ModelData &value) { value.motion = std::move(motion); });
    return 0;
}

bool hasKey(int model, int key) { return key >= 0 && key < Qmi_GetActionNum(model); }
bool isSlot(int slot) { return slot >= 0 && slot < 4; }
} // namespace

const MotionData *engine::motionOf(int part) { return ofModel(Qmi_GetPartsModelIndex(part)); }

// A single key has no length, whatever its time, and a last key before zero gives 0 as well.
double engine::lengthOf(const MotionData &motion)
{
    return motion.keys.size() > 1 ? std::max(motion.keys.back().time, 0.0) : 0;
}

// Before the first key the first one holds, and from the last key on the last. In between all
// values are mixed evenly: with keys at 1 and 3, time 2 gives a share of 0.5. Rotations are mixed
// as plain numbers, so a key of 0 followed by one of 720 passes 360 half way.
MotionKey engine::keyAt(const MotionData &motion, double time)
{
    const auto &keys = motion.keys;
    const auto next = std::find_if(keys.begin(), keys.end(), [&](const MotionKey &key) { return key.time > time; });
    MotionKey key = next == keys.begin() ? *next : next[-1];
    if (next != keys.begin() && next != keys.end()) {
        // The key before is not later than the time and the next one is, so the divisor is above
        // zero even where two keys share a time; of those two the latter is used.
        const double share = (time - key.time) / (next->time - key.time);
        key.position += (next->position - key.position) * share;
        key.rotation += (next->rotation - key.rotation) * share;
        key.scale += (next->scale - key.scale) * share;
    }
    key.time = time;
    return key;
}

bool Qmi_CheckAction(int model) { return ofModel(model); }

// Replaces a motion that the model already has. The one default key is needed because ofModel()
// would not recognise a motion without keys.
int Qmi_CreateNewAction(int model)
{
    auto motion = std::make_shared<MotionData>();
    motion->keys.emplace_back();
    return edit(&SceneData::models, model, [&](ModelData &value) { value.motion = std::move(motion); }) ? 0 : -1;
}

int Qmi_DeleteAction(int model)
{
    if (!ofModel(model))
        return -1;
    edit(&SceneData::models, model, [](ModelData &value) { value.motion = nullptr; });
    // Runs are kept by part, not by model, so the run of each part that uses this model has to go
    // too, or it would outlast its motion.
    for (const int part : state().history.cache().users(model))
        state().motion.runs.erase(part);
    return 0;
}

int Qmi_GetActionNum(int model) { return ofModel(model) ? int(ofModel(model)->keys.size()) : 0; }

int Qmi_SetActionNum(int model, int count)
{
    if (count < 1 || count > MostKeys)
        return -1;
    // Added keys repeat the last one with its time, so the length stays: keys at 0 and 2, raised
    // to four, lie at 0, 2, 2 and 2. A smaller count cuts keys off the end.
    return editMotion(model,
                      [&](MotionData &motion) { motion.keys.resize(size_t(count), MotionKey(motion.keys.back())); });
}

int Qmi_GetActionOffset(int model, int key, MotionKey &value)
{
    if (!hasKey(model, key))
        return -1;
    value = ofModel(model)->keys[size_t(key)];
    return 0;
}

int Qmi_SetActionOffset(int model, int key, const MotionKey &value)
{
    // One infinite or undefined number spoils the whole sum, so a single test covers the time and
    // all three vectors.
    const Vec3 sum = value.position + value.rotation + value.scale;
    if (!hasKey(model, key) || !std::isfinite(value.time + sum.x + sum.y + sum.z))
        return -1;
    return editMotion(model, [&](MotionData &motion) { motion.keys[size_t(key)] = value; });
}

int Qmi_GetActionType(int model, MotionEnd &end, int &repetitions)
{
    if (!ofModel(model))
        return -1;
    end = ofModel(model)->end;
    repetitions = ofModel(model)->repetitions;
    return 0;
}

int Qmi_SetActionType(int model, MotionEnd end, int repetitions)
{
    // The comparison relies on the order of the enumerators: those from BackToStart to Stay are
    // accepted.
    if (end < MotionEnd::BackToStart || end > MotionEnd::Stay || repetitions < 0 || repetitions > MostRepetitions)
        return -1;
    return editMotion(model, [&](MotionData &motion) {
        motion.end = end;
        motion.repetitions = repetitions;
    });
}

int Qmi_GetActionOffsetByTime(int model, double time, MotionKey &value)
{
    if (!ofModel(model))
        return -1;
    value = keyAt(*ofModel(model), time);
    return 0;
}

// --- Sounds

int Qmi_SetSound(int model, int slot, const QString &file)
{
    return isSlot(slot) ? editMotion(model, [&](MotionData &motion) { motion.sounds[slot] = file; }) : -1;
}

QString Qmi_GetSound(int model, int slot)
{
    return ofModel(model) && isSlot(slot) ? ofModel(model)->sounds[slot] : QString();
}

void Qmi_SetSoundSwitch(int model, bool on)
{
    editMotion(model, [&](MotionData &motion) { motion.soundOn = on; });
}

bool Qmi_GetSoundSwitch(int model) { return ofModel(model) && ofModel(model)->soundOn; }

// --- Routes

std::vector<int> engine::withRoute(int part)
{
    std::vector<int> parts;
    if (scene().parts.get(part))
        parts.push_back(part);
    // Starting with the part itself keeps a route that leads back to it from adding it twice or
    // running forever.
    std::set<int> seen{part};
    // The list grows while it is walked, hence the index instead of an iterator. With 1 leading to
    // 2 and 3, and 2 to 4, the order is 1, 2, 3, 4. An unknown part gives an empty list.
    for (size_t i = 0; i < parts.size(); ++i)
        for (const int next : Qmi_GetActionRoute(parts[i]))
            if (seen.insert(next).second)
                parts.push_back(next);
    return parts;
}

std::vector<int> Qmi_GetActionRoute(int part)
{
    const PartData *value = scene().parts.get(part);
    std::vector<int> route = value ? value->route : std::vector<int>();
    // Targets that no longer exist are dropped from the returned copy only; the stored route keeps
    // them.
    std::erase_if(route, [](int other) { return !scene().parts.get(other); });
    return route;
}

int Qmi_clearActionRoute(int part)
{
    return editPart(part, [](PartData &value) { value.route.clear(); });
}

int Qmi_addActionRoute(int part, int target)
{
    if (!scene().parts.get(target) || Qmi_checkLoopActionRoute(part, target))
        return -1;
    // A target that is already on the route is not added again, yet this is no error.
    return editPart(part, [&](PartData &value) {
        if (std::find(value.route.begin(), value.route.end(), target) == value.route.end())
            value.route.push_back(target);
    });
}

// A loop would arise if the part can already be reached from the target. With 1 leading to 2 and 2
// to 3, adding 1 to the route of 3 is refused, since withRoute(1) contains 3.
bool Qmi_checkLoopActionRoute(int part, int target)
{
    const std::vector<int> reached = withRoute(target);
    return part == target || std::find(reached.begin(), reached.end(), part) != reached.end();
}

// --- Mid-motion display

int Qmi_SetActionViewTime(int part, double time)
{
    if (!scene().parts.get(part) || !std::isfinite(time))
        return -1;
    // Each part is held within its own length: a time of 5 becomes 3 for a motion of 3 seconds and
    // stays 5 for one of 8. A part without a motion takes the time as it is.
    for (const int moved : withRoute(part)) {
        const MotionData *motion = motionOf(moved);
        editPart(moved,
                 [&](PartData &value) { value.poseTime = motion ? std::clamp(time, 0.0, lengthOf(*motion)) : time; });
    }
    return 0;
}

int Qmi_GetActionViewTime(int part, double &time)
{
    if (!scene().parts.get(part))
        return -1;
    time = scene().parts.get(part)->poseTime;
    return 0;
}

int Qmi_SetEnableActionView(int part, bool on)
{
    return editPart(part, [&](PartData &value) { value.poseShown = on; });
}

int Qmi_GetEnableActionView(int part, bool &on)
{
    if (!scene().parts.get(part))
        return -1;
    on = scene().parts.get(part)->poseShown;
    return 0;
}

int Qmi_SwitchActionView(int part, bool on)
{
    MotionState &motion = state().motion;
    // Part 0 stands for the whole scene. The single switches are forgotten, as they would
    // otherwise still differ from the new setting.
    if (part == 0) {
        motion.posesShown = on;
        motion.posesSwitched.clear();
    } else {
        for (const int switched : withRoute(part))
            motion.posesSwitched[switched] = on;
    }
    return Qmi_CheckPartsIndex(part);
}
