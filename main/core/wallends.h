#pragma once
// Where walls meet. A partition ends at the inner face of the wall that it comes to, and two walls close their corner,
// whatever the order in which they were drawn and whatever is done to either of them. Nothing is remembered for it.

#include "engine/session.h"
#include "main/core/sceneobject.h"
#include "main/core/wallplan.h"

/// It was drawn or copied by itself, and is no lining wherever it stands. What a ready room or a house has brought
/// along was built to stand back to back.
bool isSingle(const WholeWall &wall);

/// The end at which alone the wall meets others: -1 the left one, 1 the right one; 0 for both and none.
int onlyMeetingEnd(const SceneObject &wall);

class WallEnds
{
public:
    /// Before walls change, come or go. Rooms and houses that move as a whole leave the walls of others alone.
    explicit WallEnds(const std::vector<SceneObject> &changing = {});
    /// After each step of the change; every step counts from before the first. Walls that ended at one that has moved
    /// still do so.
    void settle();

private:
    struct Known {
        WallBody start;
        bool isChanging;
        double left = 0, right = 0; // by which its ends have been moved
        bool isPapered = false;     // anew, where a partition has moved along it
    };
    struct Joint {
        size_t wall;
        int side;
        size_t changing;
        bool isHeld; // by another wall, too, from which it must not go away
    };
    /// A partition that ends at a wall, whose papers meet behind it.
    struct Partition {
        size_t wall, changing;
        int side;     // the end of the partition
        int face;     // of the wall
        double place; // along the wall, in mm from its middle
    };
    std::vector<WallBody> newWalls() const;
    std::optional<int> paperBeyond(const Partition &partition, double place) const;
    void movePapers(const Partition &partition, const WallBody &now);

    std::shared_ptr<const engine::SceneData> m_before;
    std::vector<Known> m_walls;
    std::vector<Joint> m_joints;
    std::vector<Partition> m_partitions;
};
