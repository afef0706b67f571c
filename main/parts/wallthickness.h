#pragma once
// A wall is all that stands back to back over its length: who moves, sizes or deletes the wall of a room means the
// outer wall behind it, too, and what is there of the next room's.

#include "main/core/fittings.h"

/// Before walls among the objects go or change: what stands behind one and is longer is cut at its ends. False where
/// nothing is.
bool cutBehind(const std::vector<SceneObject> &objects);

/// The walls that go along with those that the caller places. Longer ones don't until they are cut.
class WallThickness
{
public:
    /// Before the change.
    explicit WallThickness(const std::vector<SceneObject> &placed);
    /// After each step of it: their ends and their tops go as far as those of the wall that was placed.
    void settle() const;

    /// What the caller places, and what goes along with it.
    const std::vector<SceneObject> &objects() const { return m_objects; }
    /// The number of the one that takes this one along; of what the caller places its own.
    size_t leaderOf(size_t object) const;

private:
    struct Follower {
        SceneObject wall, leader;
        Placement start, leaderStart;
    };
    std::vector<SceneObject> m_objects;
    std::vector<Follower> m_followers;
};
