#pragma once
// The scene as rays meet it: one Embree tree for each model, standing in the scene once for each part that
// shows the model.
//
// A RayScene never changes. After an edit a new one is made that shares all that is unchanged with the former
// one, so any thread may trace in it while the user goes on, and drawing and picking meet the same surfaces.

#include "engine/drawmesh.h"

#include <embree3/rtcore.h>
#include <span>

/// Which rays meet what: a ray meets a surface when its mask shares a bit with the shape's and with the part's.
enum RayMask : quint32 {
    DisplayGroups = 0x000000ff, // of shapes: the top byte of their option word
    NoGroup = 0x00000100,
    ShownParts = 0x00010000,
    HiddenLevels = 0x00020000, // parts whose own display switch or that of one above is off
};
/// The mask of a pane that draws these display groups (draw options 17 to 20).
inline quint32 groupMask(int groups) { return (quint32(groups) >> 24) | NoGroup; }

struct RayShape {
    Ref<ShapeData> data;
    Ref<DrawMesh> mesh; // as it is drawn, with the present texture coordinates
    std::shared_ptr<RTCGeometryTy> triangles; // null: none
    std::shared_ptr<const std::vector<int>> faces; // the face of each triangle
    glm::mat4 toModel{1.0f};
    glm::mat3 normalsToModel{1.0f};
    bool mirrored = false; // triangles show their outside clockwise
};

struct RayModel {
    Ref<ModelData> data;
    std::vector<RayShape> shapes; // as in the model
    std::shared_ptr<RTCSceneTy> tree; // a shape's geometry number is its place in the model; null: no surfaces
};

/// A part that shows something.
struct RayPart {
    int part = -1, model = -1;
    std::shared_ptr<const RayModel> shapes;
    glm::dmat4 toScene{1.0}; // into the coordinates of the views
    glm::mat3 normalsToScene{1.0f};
    bool hiddenLevel = false;
    std::shared_ptr<RTCGeometryTy> placed; // null: flattened to nothing
};

struct RayScene {
    SceneData scene; // the snapshot that all this comes from
    int root = 0;    // the part whose content the views show, in its coordinates
    std::vector<RayPart> parts; // depth first
    std::vector<std::pair<int, int>> below; // by part index: the range of `parts` that lies in its tree
    std::map<int, glm::dmat4> lampOwners;   // where the parts stand that own lights
    std::shared_ptr<RTCSceneTy> tree;       // a part's geometry number is its place in `parts`

    bool isBelow(int place, int part) const
    {
        return part >= 0 && part < int(below.size()) && place >= below[part].first && place < below[part].second;
    }
};

/// Which parts take part, and where they stand: what the parts' own values don't tell.
struct ScenePose {
    int root = 0;
    int depth = 1000; // levels drawn below the root
    std::function<glm::dmat4(int part, const PartData &)> placement; // empty: as the part says
};

std::shared_ptr<const RayScene> makeRayScene(const SceneData &scene, const ScenePose &pose, const RayScene *former);

/// Embree works with denormal numbers taken as zero; put one into each task that traces.
class FastFloats
{
public:
    FastFloats();
    ~FastFloats();

private:
    unsigned m_before;
};
