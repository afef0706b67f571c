#pragma once
// A wall is all that stands back to back over its length: who moves, sizes or deletes the wall of a room means the
// outer wall behind it, too, and what is there of the next room's.

#include "main/core/fittings.h"
#include "main/core/wallends.h"

/// A wall has at most gone along itself or got another length, and anything else is where it was.
bool staysInLine(const SceneObject &object, const Placement &start);
/// Before walls among the objects go or change: what stands behind one and is longer is cut at its ends. False where
/// nothing is.
bool cutBehind(const std::vector<SceneObject> &objects);

/// The wall that goes on above or below a board at this place, such as a skirting board, and takes it along.
std::optional<SceneObject> wallOfBoard(const PickHit &hit);

/// The walls that go along with those that the caller places. Longer ones don't until they are cut.
class WallThickness
{
public:
    /// Before the change.
    explicit WallThickness(const std::vector<SceneObject> &placed);
    /// After each step of it: their ends and their tops go as far as those of the wall that was placed. All have again
    /// what their ends had given up (main/core/wallends.h).
    void settle() const;

    /// What the caller places, and what goes along with it.
    const std::vector<SceneObject> &objects() const { return m_objects; }
    /// The number of the one that takes this one along; of what the caller places its own.
    size_t leaderOf(size_t object) const;

private:
    struct Known {
        SceneObject wall;
        Placement start;
        GivenWay given;
    };
    struct Follower {
        Known known;
        size_t leader;
    };

    std::vector<SceneObject> m_objects;
    std::vector<Known> m_leaders;
    std::vector<Follower> m_followers;
};
