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

    /// Whether the object of that number stands or hangs on something.
    bool isHeld(size_t object) const { return m_rests[object].hold != Hold::None; }
    /// How far the object of that number has to go up or down after this way over the plan.
    double lift(size_t object, const Vec3 &way) const;

private:
    enum class Hold { None, Floor, Furniture, Ceiling, Companion };
    struct Rest {
        Box3 box;
        Hold hold = Hold::None;
        size_t companion = 0; // the one of them that it stands on
    };
    Rest restOf(const SceneObject &object) const;

    std::vector<SceneObject> m_objects;
    std::vector<Rest> m_rests;
};
