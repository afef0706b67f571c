/*
 * Translates between the engine's lists, where a view has a duration and a start has a time, and
 * tracks whose keys have absolute times. Reading a path adds up the durations and sorts the starts
 * into a row for each part; writing turns times back into durations and reuses the entries that
 * the engine already has. Motions go key by key through the part's model, which is created on
 * writing if need be. The first track of a path has to hold the views, since writing takes them
 * from there and treats the rest as starts.
 */
#include "main/timeline/scenekeys.h"

#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/coordinates.h"

#include <algorithm>
#include <cmath>

namespace Timeline
{
namespace
{

// Brings the number of views into line first, from the end, so that the remaining ones keep their
// index and with it their name.
void writeViews(int lead, const std::vector<Key> &keys)
{
    const int count = int(keys.size());
    while (Qmi_GetLeadPointNum(lead) > count)
        Qmi_DeleteView(lead, Qmi_GetLeadPointNum(lead) - 1);
    for (int missing = count - Qmi_GetLeadPointNum(lead); missing > 0; --missing)
        Qmi_CreateView(lead);
    for (size_t i = 0; i < keys.size(); ++i) {
        View view = std::get<View>(keys[i].value), old;
        double oldDuration = 0;
        Qmi_GetViewWithTime(lead, int(i), old, oldDuration);
        // Times 0, 2 and 5 give durations 2, 3 and 1: the last view has no successor and gets one
        // second.
        const double duration = i + 1 < keys.size() ? keys[i + 1].time - keys[i].time : 1;
        view.name = old.name;
        // Sums and differences of doubles seldom come back exactly, so a tiny deviation doesn't
        // count as a change.
        if (view != old || std::abs(duration - oldDuration) > 1e-9)
            Qmi_SetViewWithTime(lead, int(i), view, duration);
    }
}

} // namespace

std::vector<Track> readPath(int lead)
{
    Sheet sheet;
    sheet.tracks = {Track{}};
    double time = 0, duration = 0;
    View view;
    for (int key = 0; Qmi_GetViewWithTime(lead, key, view, duration) >= 0; ++key, time += duration)
        sheet.tracks[0].keys.push_back({time, view});
    for (int id = 0, part = -1; id < Qmi_GetPathActionNum(lead); ++id) {
        if (Qmi_GetPathAction(lead, id, time, part) < 0 || Qmi_CheckPartsIndex(part) != 0)
            continue;
        // Comes before the test of the time, so that a part whose only start lies below 0 still
        // gets its row, without a key.
        sheet.goToRowOf(part);
        std::vector<Key> &starts = sheet.tracks[size_t(sheet.cursor.row)].keys;
        // Starts may come in any order; upper_bound keeps the track sorted and leaves equal times
        // in the engine's order.
        if (time >= 0)
            starts.insert(std::ranges::upper_bound(starts, time, {}, &Key::time), {time, part});
    }
    return sheet.tracks;
}

void writePath(int lead, const std::vector<Track> &tracks)
{
    // Compares with what the engine still holds, so it has to run before the starts are
    // overwritten below.
    for (const Track &former : readPath(lead)) // who removes a door's starts doesn't want its stops back with new ones
        if (former.kind == Track::Starts && !std::ranges::count(tracks, former.part, &Track::part)) {
            Qmi_DeletePathStops(lead, former.part);
            for (const int leaf : Qmi_GetActionRoute(former.part))
                Qmi_DeletePathStops(lead, leaf);
        }
    writeViews(lead, tracks.front().keys);
    int id = 0;
    // Overwrites the path's entries one after the other and appends a new one only when they are
    // used up.
    const auto start = [&](double time, int part) {
        if (id == Qmi_GetPathActionNum(lead))
            Qmi_CreatePathAction(lead);
        Qmi_SetPathAction(lead, id++, time, part);
    };
    for (const Track &track : std::span(tracks).subspan(1)) {
        if (track.keys.empty())
            start(-1, track.part);
        for (const Key &key : track.keys)
            start(key.time, track.part);
    }
    for (const int end = Qmi_GetPathActionNum(lead); id < end; ++id)
        Qmi_DeletePathAction(lead, id);
}

Track readMotion(int part)
{
    Track track{Track::Motion, part, {}};
    MotionKey key;
    for (int i = 0; Qmi_GetActionOffset(Qmi_GetPartsModelIndex(part), i, key) >= 0; ++i)
        track.keys.push_back({key.time, key});
    // Thanks to this the track is never empty, and runningTime may take its last key unchecked.
    if (track.keys.empty())
        track.keys.push_back({0, MotionKey()});
    return track;
}

MotionOptions readMotionOptions(int part)
{
    const int model = Qmi_GetPartsModelIndex(part);
    MotionOptions options;
    Qmi_GetActionType(model, options.end, options.repetitions);
    options.sound = Qmi_GetSoundSwitch(model);
    return options;
}

void writeMotion(const Track &track, const MotionOptions &options)
{
    if (Qmi_GetPartsModelIndex(track.part) < 0)
        Qmi_AddModel(track.part, Qmi_CreateModel());
    // Asked again, as the model may have been added just now.
    const int model = Qmi_GetPartsModelIndex(track.part);
    if (!Qmi_CheckAction(model))
        Qmi_CreateNewAction(model);
    Qmi_SetActionNum(model, int(track.keys.size()));
    for (int i = 0; const Key &key : track.keys) {
        MotionKey values = std::get<MotionKey>(key.value);
        // The key's own time counts; moving keys on the sheet leaves the time inside the value as
        // it was.
        values.time = key.time;
        Qmi_SetActionOffset(model, i++, values);
    }
    Qmi_SetActionType(model, options.end, options.repetitions);
    Qmi_SetSoundSwitch(model, options.sound);
}

// A last key at 3 s, there and back, with two repetitions gives 12. A motion of no length takes 0
// seconds even when it repeats without end.
double runningTime(int part)
{
    const MotionOptions options = readMotionOptions(part);
    const double pass = readMotion(part).keys.back().time * (options.end == MotionEnd::ThereAndBack ? 2 : 1);
    return options.repetitions == 0 && pass > 0 ? HUGE_VAL : pass * options.repetitions;
}

Placement ToPartsOffset(const Placement &base, const MotionKey &key, int parent) { return inMotion(base, key, parent); }

MotionKey keyOf(const Placement &base, const Placement &placed, int parent)
{
    const Placement from = placementIn(base, parent, asLevel(parent)),
                    to = placementIn(placed, parent, asLevel(parent));
    MotionKey key{0, placed.position - base.position, to.rotation - from.rotation};
    Qmi_GetRotatedVector(base.rotation, key.position, true);
    // Scale is a ratio: from 2 to 3 gives 1.5. An axis of scale 0 can't be divided by and keeps
    // factor 1.
    for (int axis = 0; axis < 3; ++axis)
        key.scale[axis] = from.scale[axis] != 0 ? to.scale[axis] / from.scale[axis] : 1;
    return key;
}

} // namespace Timeline
