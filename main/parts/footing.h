#pragma once
// Furniture goes with what it stands on, hangs on or hangs from; of the building only what was taken moves. Nothing is
// stored for it: each thing is asked what holds it.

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

/// What goes along with these, and on with that: furniture that nothing else holds. A room, a storey or a house is one
/// piece with all that is in it. Doors and windows follow their walls (`WallOpenings`), and from a rug nobody wants to
/// clear the sofa. What is locked stays.
std::vector<SceneObject> thingsOn(std::span<const SceneObject> bearers);
/// Down to what is below them, when something has gone from there.
void letDown(std::vector<SceneObject> things);

/// The same while the bearers change.
class Company
{
public:
    Company() = default;
    /// Before the objects change.
    explicit Company(std::span<const SceneObject> bearers);
    const std::vector<SceneObject> &objects() const { return m_objects; }

    /// After each step of a move, a turn or a new size. On what becomes higher it stands higher, on a thicker wall it
    /// hangs further out.
    void follow() const;

private:
    /// A bearer, or what goes along with one that comes before it.
    struct Member {
        SceneObject object;
        Placement start;
        Box3 box;              // its own
        size_t holder = 0;     // the member that holds it
        Vec3 contact{}, way{}; // where, and from there to the thing, in the panes
    };
    std::vector<Member> m_members;
    size_t m_bearers = 0;
    std::vector<SceneObject> m_objects;
};
