#pragma once
// Keys on a grid of frames, with a cursor, and all that the user does to them. It knows neither window nor scene.

#include "engine/motion.h"

#include <array>
#include <variant>

namespace Timeline
{

struct Key {
    double time = 0;
    std::variant<View, MotionKey, int> value; // as the kind of its track; a start names its part
    bool operator==(const Key &) const = default;
};

/// Keys in the order of their times. Views and motions begin with a key at time 0, which neither moves nor goes.
struct Track {
    enum Kind { Views, Motion, Starts };
    Kind kind = Views;
    int part = -1;
    std::vector<Key> keys;
    bool operator==(const Track &) const = default;
};

/// The one rule for drawing, hitting and limits. A time that was computed from a column lies in that column.
int columnOf(double time, int rate);

struct Cursor {
    int row = -1;    // may be the empty one below the tracks
    int column = -1; // -1 with a row: its label, which stands for the whole row
    int other = -1;  // the other end of a range
    int from() const { return other < 0 ? column : std::min(column, other); }
    int to() const { return std::max(column, other); }
    bool isCell() const { return column >= 0 && other < 0; }
    bool isLabel() const { return row >= 0 && column < 0; }
};

/// For each kind of track; times count from the first copied cell.
using KeyClipboard = std::array<std::vector<Key>, 3>;

class Sheet
{
public:
    std::vector<Track> tracks; // the first holds views or a motion, the others starts
    Cursor cursor;
    int rate = 4; // columns in a second

    /// Other tracks, without a cursor, on a grid that is fine enough to keep their keys apart.
    void show(std::vector<Track> others);

    /// The keys of the cursor's track from `first` to below `end`.
    struct Span {
        int first = 0, end = 0;
        bool isEmpty() const { return first >= end; }
    };
    Span selected() const;
    /// Null without a cursor, and below the tracks.
    const Track *track() const;
    double cursorTime() const { return double(std::max(cursor.from(), 0)) / rate; }
    double length() const;

    bool canAdd() const;
    bool canCopy() const { return track() && (cursor.isLabel() || !selected().isEmpty()); }
    bool canMove() const;
    bool canRemove() const;
    bool canPaste(const KeyClipboard &clipboard) const;

    /// Into the cursor's track, in the place of a key in the same column.
    void put(const Key &key);
    /// The cursor goes to the row of the part's starts, which is added when there is none.
    void goToRowOf(int part);
    void copy(KeyClipboard &clipboard) const;
    void paste(const KeyClipboard &clipboard);
    /// Later keys keep their times. A label takes its row along.
    void remove();
    /// Moves selection and cursor by so many columns, but not onto a neighbour; with `carry` all later keys too.
    /// Starts go along with the views between which they lie.
    /// Gives the columns that were gone.
    int move(int columns, bool carry);

    /// Whether two views or keys of a motion would share a column.
    bool overlapsAt(int newRate) const;
    /// Of those a motion keeps the first, a path the last view at the first time. The cursor keeps its time.
    void setRate(int newRate);

private:
    /// What starts on the way does so at the same place, when the views have got other times.
    void moveStarts(const std::vector<Key> &before);
    Track::Kind cursorKind() const { return track() ? track()->kind : Track::Starts; }
    std::vector<Key> &keys() { return tracks[size_t(cursor.row)].keys; }
};

} // namespace Timeline
