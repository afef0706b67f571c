#pragma once
// All that lies in a part, moved against its origin: shapes, parts, sensors and the light of a lamp.

#include "engine/lights.h"
#include "engine/motion.h"
#include "main/core/sceneobject.h"

#include <map>
#include <vector>

/// Remembers where all stood at first: every shift counts from there.
class PartContent
{
public:
    explicit PartContent(int part);

    /// The point, in the part's coordinates, becomes its origin. With `stay` the part moves so that nothing seems to.
    void shift(const Vec3 &point, bool stay) const;
    /// Those that show the content.
    std::vector<SceneObject> owners() const;

    const Box3 box;

private:
    using Placed = std::vector<std::pair<SceneObject, Placement>>;
    Placed m_inner, m_owners;
    std::map<std::pair<int, int>, Sensor> m_sensors;
    std::map<int, Vec3> m_lights;                 // by lamp: where its light is
    std::map<int, PartsLightInfo> m_descriptions; // from which the light is made again after opening
};
