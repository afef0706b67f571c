#pragma once
// Furniture goes with what it stands on, hangs on or hangs from; of the building only what was taken moves. Whoever
// moves, turns, sizes, copies or deletes something asks here what goes along.

#include "main/core/belonging.h"
#include "main/core/holding.h"
#include "main/parts/roomsize.h"

#include <optional>
#include <span>
#include <vector>

/// What goes along with these, and on with that: furniture that nothing else holds. A room, a storey or a house is one
/// piece with all that is in it (main/core/insides.h). Doors and windows follow their walls (`WallOpenings`), and from
/// a rug nobody wants to clear the sofa, unless asked for. What is locked stays.
std::vector<SceneObject> thingsOn(std::span<const SceneObject> bearers, bool onRugs = false);
/// What hangs from their floors in the rooms below.
std::vector<SceneObject> hungBelow(std::span<const SceneObject> storeys);
/// Furniture of the part that may stand by itself, also in its rooms and storeys. What is locked stays.
std::vector<SceneObject> standingIn(int part);
/// Down to what is below them, when something has gone from there.
void letDown(std::vector<SceneObject> things);

/// The same while the bearers change. On a wall that gets too small for it a thing gives way (main/core/belonging.h),
/// and what stood beside a floor that grows below it stands on that. What stood on a rug comes down when that goes.
class Company
{
public:
    Company() = default;
    /// Before the objects change.
    explicit Company(std::span<const SceneObject> bearers);
    const std::vector<SceneObject> &objects() const { return m_objects; }
    /// What stands on the bearers and stays, as a table does from under which a rug is pulled.
    std::vector<SceneObject> left() const;

    /// After each step of a move, a turn or a new size.
    void follow() const;

private:
    /// A bearer, or what goes along with one that comes before it.
    struct Member {
        SceneObject object;
        Whereabouts start;
        Box3 box;           // its own
        glm::dmat4 toScene; // from the coordinates of its placement, at the start
        size_t holder = 0;  // the member that holds it
        bool isOnWall = false;
        Vec3 contact{}, way{};        // at home: where, and from there to the thing, in the panes
        std::optional<Rest> beside{}; // the bearers, and how it rests there
        bool isLeft = false;          // stood on a rug that goes
        std::shared_ptr<const RoomSize> room{};
    };
    /// In the part of a storey, but not in it: it stays.
    struct Stranger {
        SceneObject object;
        Whereabouts start;
        glm::dmat4 toScene;
    };
    void add(const SceneObject &object, size_t holder, const Hold &hold) const;
    std::optional<Whereabouts> placeOf(const Member &member) const;
    Vec3 wayFromHome(const Member &member, const Placement &home) const;
    std::vector<SceneObject> sizedBearers() const;
    bool isMember(const SceneObject &thing) const;
    void addStanding(const SceneObject &thing) const;
    void addUpon(size_t standing) const;
    void findBeside() const;
    double riseOf(const Member &member) const;

    mutable std::vector<Member> m_members; // what a floor reaches joins them
    size_t m_bearers = 0;
    std::vector<SceneObject> m_objects;
    std::vector<Stranger> m_strangers;
};
