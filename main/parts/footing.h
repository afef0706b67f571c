#pragma once
// What holds a thing, and how it stands and hangs after a move. Nothing is stored for it.

#include "engine/views.h"
#include "main/core/sceneobject.h"

#include <span>
#include <vector>

/// What a thing would fall without.
struct Hold {
    enum Kind { None, Standing, Hanging, OnWall } kind = None;
    std::vector<PickHit> by{}; // all that touch it alike; of what nothing touches the walls around it
    double depth = 0;          // by which it reaches into what it stands on, like a tree into the lawn
};
Hold holdOf(const SceneObject &thing);
/// Plants stand on their origin, and their lowest leaves hang below that.
bool standsOnRoot(const SceneObject &thing);
/// Its box from where it stands on.
Box3 standingBox(const SceneObject &thing);
/// Where something with this box touches the floor: the middle, and four points around it.
std::array<Vec3, 5> footPoints(const Box3 &box);

/// How things stand and hang after a move over the plan. What the user has put at a height of its own keeps that.
class Footing
{
public:
    Footing() = default;
    /// For objects that are going to move together.
    explicit Footing(std::span<const SceneObject> moving);

    /// Whether the object of that number stands on something or hangs from a ceiling.
    bool isHeld(size_t object) const { return m_rests[object].on != On::Nothing && m_rests[object].on != On::Wall; }
    bool hangs(size_t object) const { return m_rests[object].on == On::Ceiling; }
    /// The height of what the object of that number stands on; else of its foot.
    double ground(size_t object) const { return m_rests[object].box.min.z + m_rests[object].depth; }
    /// How far the object of that number has to go up or down after this way over the plan.
    double lift(size_t object, const Vec3 &way) const;
    /// It hung on a wall, like a picture, and has to be turned to the next one.
    bool hangsOnWall(size_t object) const { return m_rests[object].on == On::Wall; }

private:
    enum class On { Nothing, Floor, Furniture, Ceiling, Wall, Companion };
    struct Rest {
        Box3 box;
        On on = On::Nothing;
        double depth = 0;
        size_t companion = 0; // the one of them that it stands on
    };
    Rest restOf(const SceneObject &object) const;

    std::vector<SceneObject> m_objects;
    std::vector<Rest> m_rests;
};
