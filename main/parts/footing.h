#pragma once
// Furniture that stands on something, and lamps that hang from a ceiling, still do so after a move over the plan. What
// the user has put at a height of its own keeps that.

#include "main/core/sceneobject.h"

#include <span>
#include <vector>

class Footing
{
public:
    Footing() = default;
    /// For objects that are going to move together.
    explicit Footing(std::span<const SceneObject> moving);

    /// Whether the object of that number stands on something or hangs from a ceiling.
    bool isHeld(size_t object) const
    {
        return m_rests[object].hold != Hold::None && m_rests[object].hold != Hold::Wall;
    }
    bool hangs(size_t object) const { return m_rests[object].hold == Hold::Ceiling; }
    /// How far the object of that number has to go up or down after this way over the plan.
    double lift(size_t object, const Vec3 &way) const;
    /// It hung on a wall, like a picture, and has to be turned to the next one.
    bool hangsOnWall(size_t object) const { return m_rests[object].hold == Hold::Wall; }

private:
    enum class Hold { None, Floor, Furniture, Ceiling, Wall, Companion };
    struct Rest {
        Box3 box;
        Hold hold = Hold::None;
        size_t companion = 0; // the one of them that it stands on
    };
    Rest restOf(const SceneObject &object) const;

    std::vector<SceneObject> m_objects;
    std::vector<Rest> m_rests;
};

/// Other furniture that stands on these, and what stands on that, or hangs on these walls. Nothing counts as standing
/// on a rug.
std::vector<SceneObject> thingsOn(std::span<const SceneObject> bearers);
/// Down to what is below them, when something has gone from there.
void letDown(std::vector<SceneObject> things);

/// What stands on things, or on a floor and in a room, goes along with them. It belongs to them by nothing else than
/// its place.
class Company
{
public:
    Company() = default;
    /// Before the objects change.
    explicit Company(std::span<const SceneObject> bearers);
    const std::vector<SceneObject> &objects() const { return m_objects; }

    /// After each step of a move, a turn or a new size. On what becomes higher it stands higher.
    void follow() const;

private:
    struct Bearer {
        SceneObject object;
        Placement start;
        double top;
    };
    struct Place {
        size_t bearer;
        Placement start;
        double foot;
        bool rises;
    };
    std::vector<Bearer> m_bearers;
    std::vector<SceneObject> m_objects;
    std::vector<Place> m_places;
};
