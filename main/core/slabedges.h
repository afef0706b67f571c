#pragma once
// Floors and ceilings reach the walls of their rooms. An edge that lies under such a wall or ends at it goes with that,
// and back, and so do the coverings of two rooms that meet under a partition. It makes no difference what has moved the
// wall, nor whether the slab was drawn, came with a ready room or with a house.
//
// A slab that is the floor of one storey and the ceiling of another reaches the walls of both, and so does a foundation
// below the floor. Terraces and the ground stay, and so does what is locked.

#include "engine/slabs.h"
#include "main/core/wallends.h"

/// In the coordinates of the scene.
struct MovedFloor {
    SlabPlan before, now;
};

class SlabEdges
{
public:
    /// Before the walls change, with what the caller itself places.
    SlabEdges(const WallEnds &walls, const std::vector<SceneObject> &placed);
    /// After each step of the change; every step counts from before the first.
    void settle() const;
    std::vector<MovedFloor> movedFloors() const;

private:
    enum class Role { None, Floor, Ceiling };
    /// A wall in whose room the slab is this.
    struct Neighbour {
        WallBody wall;
        Role role;
        bool leads; // the edge that ends there
    };
    struct Slab {
        int part, model;
        HeldShape shape;
        std::shared_ptr<const engine::ShapeData> start;
        glm::dmat4 toScene;
        SlabPlan plan;
        bool isFree; // else it stays, or the caller places it
        bool coversRoom = false;
        std::vector<Neighbour> walls{};
    };
    static Role roleOf(const SlabPlan &slab, const WallBody &wall);
    void listSlabs(int part, const std::vector<SceneObject> &placed, const std::vector<WallBody> &walls);
    struct End;
    static std::optional<End> endOf(const SlabPlan &slab, const WallBody &wall);
    bool isNearest(const Slab &slab, const WallBody &wall, Role role) const;
    bool leads(const WallBody &wall, const Slab &slab) const;
    static std::vector<MovedStretch> moved(const std::vector<Neighbour> &before, const std::vector<WallBody> &now,
                                           SlabLine kind, const PlanLine &line);

    std::vector<Slab> m_slabs;
};
