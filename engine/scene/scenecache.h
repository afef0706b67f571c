#pragma once
// What follows from the scene as it is now and would take long to find each time: who uses a model, the boxes
// around the parts. The history tells every change.

#include "engine/data/scenedata.h"

#include <optional>
#include <set>
#include <unordered_map>

namespace engine
{

class SceneCache
{
public:
    explicit SceneCache(const SceneData &scene) : m_scene(scene) {}

    template <class T> void changed(int, const T *, const T *) {}
    void changed(int part, const PartData *old, const PartData *now);
    void changed(int model, const ModelData *old, const ModelData *now);
    /// After changes that were not told one by one.
    void forget();

    /// The parts that show the model, in ascending order.
    const std::vector<int> &users(int model);
    /// The parts whose flag asks for the mid-motion display.
    const std::set<int> &posed();
    /// The part's place among its parent's children.
    int place(int part);
    /// The box around the part's shapes and everything below it after the matrix; nothing for empty content.
    std::optional<Box3> box(int part, const glm::dmat4 &matrix);

private:
    struct Boxes {
        bool known = false;
        std::optional<Box3> own;
        bool turnedKnown = false;
        glm::dmat3 turn{0.0}; // the last matrix that was not parallel to the axes, and the box after it
        std::optional<Box3> turned;
    };
    std::optional<Box3> contentBox(int part, const glm::dmat4 &matrix);
    void forgetBoxes(int part);
    void forgetBoxesAbove(int part);

    const SceneData &m_scene;
    std::unordered_map<int, std::vector<int>> m_users;
    bool m_usersKnown = false;
    std::optional<std::set<int>> m_posed;
    std::vector<Boxes> m_boxes;
    std::vector<int> m_places; // where the parts stood when last looked for
};

/// The box around the shape's surface after the matrix; nothing when it has none.
std::optional<Box3> shapeBox(const ShapeData &shape, const glm::dmat4 &matrix);

} // namespace engine
