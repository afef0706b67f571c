// Sensors: boxes in a part that start, show or hide something when the walker enters them.

#include "engine/motion/motions.h"
#include "engine/scene/handles.h"
#include "engine/scene/tree.h"

using namespace engine;

namespace
{
// An unknown part has no sensors, so each index fails for it.
bool hasSensor(int part, int index) { return index >= 0 && index < Qmi_GetSensorNum(part); }

int editSensors(int part, auto &&change)
{
    return editPart(part, [&](PartData &value) { change(value.sensors); });
}

/// Where the line from `from` through `to` enters and leaves the sensor, `to` being 1. Nothing when it misses.
std::optional<std::pair<double, double>> crossing(const Sensor &sensor, const glm::dmat4 &toPart, Vec3 from, Vec3 to)
{
    // In the part's own coordinates the box lies along the axes, and after the subtraction its
    // centre is the origin.
    from = transformed(toPart, from) - sensor.position;
    to = transformed(toPart, to) - sensor.position;
    // Each axis narrows the range in which the line is between two opposite sides; what is left
    // after all three lies in the box.
    double enters = -HUGE_VAL, leaves = HUGE_VAL;
    for (int axis = 0; axis < 3; ++axis) {
        const double half = std::abs(sensor.size[axis]) / 2, way = to[axis] - from[axis];
        // A line that doesn't move along an axis is either outside for good or not limited by it.
        // So a single point within the box gives an endless range.
        if (!std::isfinite(way) || (way == 0 && std::abs(from[axis]) > half))
            return {};
        if (way == 0)
            continue;
        // For a size of 200 and a way from -300 to 100 this gives 0.5 and 1. The two swap when the
        // way is negative, hence min and max below.
        const double a = (-half - from[axis]) / way, b = (half - from[axis]) / way;
        enters = std::max(enters, std::min(a, b));
        leaves = std::min(leaves, std::max(a, b));
    }
    return enters <= leaves ? std::optional(std::pair(enters, leaves)) : std::nullopt;
}

// True when the sensor had a target and something to do, even if that target has no motion.
bool act(const Sensor &sensor, int owner)
{
    // A negative target means the part that holds the sensor.
    const int target = sensor.target < 0 ? owner : sensor.target;
    if (!scene().parts.get(target) || sensor.action == SensorAction::None)
        return false;
    // Entering again must not halt an endless motion.
    if (sensor.action == SensorAction::Start)
        startMotions(target, false);
    else
        state().motion.shownBySensors[target] = sensor.action == SensorAction::Show;
    return true;
}
} // namespace

int Qmi_GetSensorNum(int part)
{
    const PartData *value = scene().parts.get(part);
    return value ? int(value->sensors.size()) : 0;
}

int Qmi_GetSensor(int part, int index, Sensor &sensor)
{
    if (!hasSensor(part, index))
        return -1;
    sensor = scene().parts.get(part)->sensors[size_t(index)];
    return 0;
}

int Qmi_SetSensor(int part, int index, const Sensor &sensor)
{
    return hasSensor(part, index) ? editSensors(part, [&](auto &sensors) { sensors[size_t(index)] = sensor; }) : -1;
}

int Qmi_AddSensor(int part, int index, const Sensor &sensor)
{
    // An index equal to the number of sensors appends.
    if (index < 0 || index > Qmi_GetSensorNum(part))
        return -1;
    return editSensors(part, [&](auto &sensors) { sensors.insert(sensors.begin() + index, sensor); });
}

int Qmi_DelSensor(int part, int index)
{
    return hasSensor(part, index) ? editSensors(part, [&](auto &sensors) { sensors.erase(sensors.begin() + index); })
                                  : -1;
}

int Qmi_SwapSensor(int part, int a, int b)
{
    if (!hasSensor(part, a) || !hasSensor(part, b))
        return -1;
    return editSensors(part, [&](auto &sensors) { std::swap(sensors[size_t(a)], sensors[size_t(b)]); });
}

void Qmi_SetSensorDefineMode(bool on) { state().selection.sensors = on; }
void Qmi_SetSelectSensor(int index) { state().selection.sensor = index; }

// Gives the index of the nearest sensor on the ray, or -1, and leaves the selection as it is.
int Qmi_SelectSensor(const Ray &ray)
{
    const std::vector<Sensor> &sensors = scene().parts.get(state().selection.currentPart)->sensors;
    const glm::dmat4 toPart = glm::inverse(viewMatrix(state().selection.currentPart));
    int nearest = -1;
    double distance = HUGE_VAL;
    for (size_t i = 0; i < sensors.size(); ++i) {
        const auto through = crossing(sensors[i], toPart, ray.origin, ray.origin + ray.direction);
        // Those that lie wholly behind the ray's origin don't count.
        if (!through || through->second < 0)
            continue;
        // From inside a sensor its far side counts, so that smaller ones within it can be picked.
        if (const double met = through->first >= 0 ? through->first : through->second; met < distance) {
            distance = met;
            nearest = int(i);
        }
    }
    return nearest;
}

// Acts on the sensors newly entered on the way from the former eye to this one, and returns how
// many acted. After a jump it only notes which ones he is in, so these don't act while he stays
// inside.
int Qmi_CheckSensor(int part, const Vec3 &eye, bool jumped)
{
    MotionState &motion = state().motion;
    // The first call has no former eye, and its way is a single point.
    const Vec3 from = jumped ? eye : motion.sensorEye.value_or(eye);
    motion.sensorEye = eye;
    struct Entered {
        double when;
        int part;
        // Points into the part's own list, which must not change until all have acted.
        const Sensor *sensor;
    };
    std::vector<Entered> entered;
    for (const int owner : subtree(scene(), part)) {
        const std::vector<Sensor> &sensors = scene().parts.get(owner)->sensors;
        const glm::dmat4 toPart = sensors.empty() ? glm::dmat4(1.0) : glm::inverse(viewMatrix(owner));
        for (size_t i = 0; i < sensors.size(); ++i) {
            const auto through = crossing(sensors[i], toPart, from, eye);
            // The way runs from 0 to 1. A range of 0.2 to 0.6 was crossed within one step: it
            // acts, but he isn't inside afterwards.
            const bool touched = through && through->first <= 1 && through->second >= 0;
            // Erasing tells whether he was inside and forgets it at once; the next lines note it
            // again if he still is.
            const bool wasInside = motion.inSensors.erase({owner, int(i)}) > 0;
            if (touched && through->second >= 1)
                motion.inSensors.insert({owner, int(i)});
            if (touched && !wasInside && !jumped)
                entered.push_back({through->first, owner, &sensors[i]});
        }
    }
    // They act in the order in which he met them, so the last one decides when several show or
    // hide the same part. Ties keep the order of parts and indexes.
    std::stable_sort(entered.begin(), entered.end(),
                     [](const Entered &a, const Entered &b) { return a.when < b.when; });
    int acted = 0;
    for (const Entered &one : entered)
        acted += act(*one.sensor, one.part);
    return acted;
}
