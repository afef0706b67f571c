/*
 * Holds the editing rules for keys on a grid: what the cursor selects, what may be done with it,
 * and the doing. Keys keep exact times, and columns are computed from them with the current rate
 * whenever something is compared. Selection, limits and insertion search by column and rely on
 * each track being sorted by time. The editing methods mostly trust that the matching can...
 * method was asked first; move asks by itself. When views move, the starts on the other tracks are
 * carried along in proportion.
 */
#include "main/timeline/sheet.h"

#include <algorithm>
#include <cmath>

namespace Timeline
{

// A time that comes out a hair too small still reaches its column: 2.9999 + 0.001 floors to 3. The
// clamp comes before the conversion, so that even an infinite time gives a valid int.
int columnOf(double time, int rate) { return int(std::clamp(std::floor(time * rate + 0.001), 0.0, 1e7)); }

void Sheet::show(std::vector<Track> others)
{
    tracks = std::move(others);
    cursor = {};
    // The rate only rises here: keys at 0 and 0.2 s share column 0 at rate 4, but are apart at 10,
    // so 20 isn't tried. If they still collide at 20, it stays at 20.
    for (const int finer : {10, 20})
        if (rate < finer && overlapsAt(rate))
            rate = finer;
}

const Track *Sheet::track() const
{
    return cursor.row >= 0 && cursor.row < std::ssize(tracks) ? &tracks[size_t(cursor.row)] : nullptr;
}

Sheet::Span Sheet::selected() const
{
    if (!track())
        return {};
    const std::vector<Key> &all = track()->keys;
    if (cursor.isLabel())
        return {0, int(all.size())};
    const auto firstFrom = [&](int column) {
        const auto columnOfKey = [this](const Key &key) { return columnOf(key.time, rate); };
        return int(std::ranges::lower_bound(all, column, {}, columnOfKey) - all.begin());
    };
    // At rate 4, keys at 0, 1 and 2.5 s lie in columns 0, 4 and 10; a range from 4 to 10 gives {1,
    // 3}. Empty cells give first equal to end.
    return {firstFrom(cursor.from()), firstFrom(cursor.to() + 1)};
}

double Sheet::length() const
{
    double last = 0;
    for (const Track &track : tracks)
        if (!track.keys.empty())
            last = std::max(last, track.keys.back().time);
    return last;
}

bool Sheet::canAdd() const { return cursor.isLabel() || (cursor.isCell() && selected().isEmpty()); }

bool Sheet::canMove() const
{
    const Span span = selected();
    // The first key of views or a motion is fixed at time 0, so a selection with it can't move;
    // starts have no such key.
    return !cursor.isLabel() && !span.isEmpty() && (cursorKind() == Track::Starts || span.first > 0);
}

bool Sheet::canRemove() const
{
    if (cursor.isLabel())
        return track();
    const Span span = selected();
    // At least two views must remain: of three, one can go but not two.
    return canMove() && (cursorKind() != Track::Views || std::ssize(track()->keys) - (span.end - span.first) >= 2);
}

bool Sheet::canPaste(const KeyClipboard &clipboard) const
{
    // Pasting there would replace the motion's resting key at time 0.
    const bool atRest = cursorKind() == Track::Motion && cursor.from() == 0;
    return cursor.row >= 0 && !atRest && !clipboard[cursorKind()].empty();
}

void Sheet::put(const Key &key)
{
    const int column = columnOf(key.time, rate);
    const auto at =
        std::ranges::find_if(keys(), [&](const Key &other) { return columnOf(other.time, rate) >= column; });
    // A key in the same column gets only the new value and keeps its exact time; otherwise the
    // insertion keeps the track sorted.
    if (at != keys().end() && columnOf(at->time, rate) == column)
        at->value = key.value;
    else
        keys().insert(at, key);
}

void Sheet::goToRowOf(int part)
{
    // The search skips the first track, which must exist. Without a match the row equals the
    // number of tracks, which is just where the new one is added.
    cursor.row = int(std::ranges::find(tracks.begin() + 1, tracks.end(), part, &Track::part) - tracks.begin());
    if (!track())
        tracks.push_back({Track::Starts, part, {}});
}

void Sheet::copy(KeyClipboard &clipboard) const
{
    const Span span = selected();
    std::vector<Key> &copied = clipboard[cursorKind()];
    copied.assign(track()->keys.begin() + span.first, track()->keys.begin() + span.end);
    // A key may lie slightly before the start of its column because of the tolerance in columnOf,
    // hence the lower bound of 0.
    for (Key &key : copied)
        key.time = cursor.isCell() ? 0 : std::max(0.0, key.time - cursorTime());
}

void Sheet::paste(const KeyClipboard &clipboard)
{
    const std::vector<Key> &copied = clipboard[cursorKind()];
    // Only the row changes; the column stays, so cursorTime still gives the place to paste at.
    if (!track())
        goToRowOf(std::get<int>(copied.front().value));
    for (Key key : copied) {
        key.time += cursorTime();
        if (cursorKind() == Track::Starts)
            key.value = track()->part;
        put(key);
    }
}

void Sheet::remove()
{
    if (cursor.isLabel()) {
        tracks.erase(tracks.begin() + std::exchange(cursor, {}).row);
        return;
    }
    const Span span = selected();
    keys().erase(keys().begin() + span.first, keys().begin() + span.end);
}

int Sheet::move(int columns, bool carry)
{
    if (!canMove())
        return 0;
    const Span span = selected();
    const auto column = [this](int key) { return columnOf(keys()[size_t(key)].time, rate); };
    const int count = int(keys().size());
    // With the last selected key in column 5 and the next in 9, at most 3 columns are possible.
    // With carry the later keys give way, so no limit applies.
    if (!carry && span.end < count)
        columns = std::min(columns, column(span.end) - 1 - column(span.end - 1));
    columns = std::max(columns, (span.first > 0 ? column(span.first - 1) + 1 : 0) - column(span.first));
    // The starts need the old times of the views to find out between which two they lay.
    const std::vector<Key> before = keys();
    for (int key = span.first; key < (carry ? count : span.end); ++key) {
        double &time = keys()[size_t(key)].time;
        time = std::max(0.0, time + double(columns) / rate);
    }
    if (cursorKind() == Track::Views)
        moveStarts(before);
    cursor.column = std::max(0, cursor.column + columns);
    if (cursor.other >= 0)
        cursor.other = std::max(0, cursor.other + columns);
    return columns;
}

void Sheet::moveStarts(const std::vector<Key> &before)
{
    const std::vector<Key> &after = tracks.front().keys;
    for (Track &track : std::span(tracks).subspan(1))
        for (Key &start : track.keys) {
            const size_t next = size_t(std::ranges::upper_bound(before, start.time, {}, &Key::time) - before.begin());
            if (next == 0 || next == before.size()) {
                // Before the first view a start stays; from the last view on it shifts by as much
                // as that view did.
                start.time += next == 0 ? 0 : after.back().time - before.back().time;
                continue;
            }
            // With views at 0, 4 and 8 and the middle one moved to 6, a start at 2 goes to 3 and
            // one at 5 to 6.5. upper_bound puts the start strictly before the next view, so the
            // divisor is above 0.
            const double share = (start.time - before[next - 1].time) / (before[next].time - before[next - 1].time);
            start.time = std::lerp(after[next - 1].time, after[next].time, share);
        }
}

bool Sheet::overlapsAt(int newRate) const
{
    const std::vector<Key> &all = tracks.front().keys;
    // Keys are sorted, so two in one column are always neighbours.
    return std::ranges::adjacent_find(all, {}, [=](const Key &key) { return columnOf(key.time, newRate); }) !=
           all.end();
}

void Sheet::setRate(int newRate)
{
    Track &first = tracks.front();
    std::vector<Key> kept;
    for (const Key &key : first.keys)
        if (kept.empty() || columnOf(kept.back().time, newRate) != columnOf(key.time, newRate))
            kept.push_back(key);
        else if (first.kind == Track::Views)
            kept.back().value = key.value;
    first.keys = kept;
    // Must precede the new rate, as cursorTime divides by the old one: column 6 at rate 4 is 1.5
    // s, thus column 15 at rate 10. A range shrinks to its left cell.
    if (cursor.column >= 0)
        cursor = {cursor.row, columnOf(cursorTime(), newRate)};
    rate = newRate;
}

} // namespace Timeline
