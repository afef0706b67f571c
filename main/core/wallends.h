#pragma once
// Where walls meet. A partition ends at the inner face of the wall that it comes to, two walls close their corner, and
// where two lines cross both run through, in whatever order they are drawn. From then on
//
// - an end goes by just as much as the wall at which it ends, and back with it: nobody looks for another one;
// - the end of a wall in hand goes no deeper into others than it was, and not out of the house. What it gives up for
//   that is kept in the design, and it has it again as soon as there is room.

#include "engine/materials.h"
#include "engine/session.h"
#include "main/core/sceneobject.h"
#include "main/core/wallplan.h"

#include <span>

/// It was drawn or copied by itself, and is no lining wherever it stands. What a ready room or a house has brought
/// along was built to stand back to back.
bool isSingle(const WholeWall &wall);
/// They are one wall where they stand back to back: both came with a house, or were copied together.
bool belongTogether(const WholeWall &wall, const WholeWall &other);
/// Of walls that were drawn or copied.
void putTogether(std::span<const SceneObject> walls);

/// What the ends of a wall have given up, in fractions of its length. Nothing for anything else.
struct GivenWay {
    double left = 0, right = 0;
    /// The placement of the wall as it was put, before that.
    Placement asPut(const Placement &now) const { return withEnds(now, left * now.scale.x, right * now.scale.x); }
};
GivenWay givenWay(const SceneObject &wall);
/// Of a wall as it was put; else as the object is.
Placement putPlacement(const SceneObject &object);

/// The end at which alone the wall meets others, or has not given way to them: -1 the left one, 1 the right one; 0 for
/// both and none.
int onlyMeetingEnd(const SceneObject &wall);

class WallEnds
{
public:
    /// Before walls change, come or go. Rooms and houses that move as a whole leave the walls of others alone.
    explicit WallEnds(const std::vector<SceneObject> &changing = {});
    /// After each step of the change; every step counts from before the first.
    void settle();

    /// As they were before: the walls that the caller places, with those that go along, and all others. None where no
    /// wall changes.
    std::vector<WallBody> inHand() const;
    const std::vector<WallBody> &staying() const { return m_staying; }

private:
    struct Known {
        WallBody start, now; // the latter after the last step
        bool isChanging;
        double left = 0, right = 0; // by which its ends have been moved
        bool isPapered = false;     // anew, where a partition has moved along it
    };
    /// Of a wall, and another one at which it ended at the start.
    struct End {
        size_t wall;
        int side;
        size_t other;
    };
    /// A partition that ends at a wall, whose papers meet behind it.
    struct Partition {
        size_t wall, changing;
        int side;     // the end of the partition
        int face;     // of the wall
        double place; // along the wall, in mm from its middle
    };
    void findLeaders(size_t wall, int side);
    void findStops(size_t wall, int side);
    std::vector<size_t> metBy(size_t wall, int side) const;
    void placeInHand();
    double wayOutside(const WallBody &wall, int side) const;
    double excessOf(size_t wall, int side) const;
    double wayWithLeaders(size_t wall, int side) const;
    std::vector<WallBody> newAt(const WallBody &wall, int side, const std::vector<WallBody> &added) const;
    std::vector<WallBody> newWalls() const;
    std::optional<SurfaceLook> paperBeyond(const Partition &partition, double place) const;
    void movePapers(const Partition &partition);

    std::shared_ptr<const engine::SceneData> m_before;
    std::vector<Known> m_walls;
    std::vector<WallBody> m_staying; // at the start
    std::vector<End> m_ends;
    std::vector<Partition> m_partitions;
};
