#pragma once
// The scene as rays meet it: one Embree tree for each model, standing in the scene once for each part that
// shows the model.
//
// A RayScene never changes. After an edit a new one is made that shares all that is unchanged with the former
// one, so any thread may trace in it while the user goes on, and drawing and picking meet the same surfaces.

#include "engine/asbuilt.h"
#include "engine/data/drawmesh.h"
#include "engine/motion/poses.h"
#include "engine/render/embree.h"
#include "engine/render/meshedges.h"

namespace engine
{

constexpr float Farthest = 1e10f; // mm; Embree does not take every number, so rays and parts stay within this

/// A wall, or as large as one.
bool spreads(const ShapeData &shape, const DrawMesh &mesh);
/// Whether a shape is of the house itself, as walls, floors and doors, unlike furniture and trees. That keeps the light
/// of a lamp in its room, even when it casts no shadows.
inline bool isBuilt(const ShapeData &shape, bool spreads, bool building)
{
    return spreads || (building && shape.body->kind == ShapeKind::Polyhedron);
}

/// A wall stands on a floor or in it. Who looks up at the ceiling below must not see its foot there.
inline bool isFootOfWall(const ShapeData &shape, int face)
{
    constexpr int Foot = 5;
    return face == Foot && shape.body->kind == ShapeKind::Wall;
}

/// Rooms may stand wall in wall, and each sees its own: the side that looks into the room to which the wall belongs.
/// Both boxes are in the model. A wall that stands for itself has no such side.
inline bool looksIntoItsRoom(const Box3 &room, const Box3 &wall, const Vec3 &outwards)
{
    return glm::dot(outwards, room.min + room.max - wall.min - wall.max) > glm::length(outwards);
}

/// A roof shows its tiles and its siding only outside. Who stands in a loft sees bare boards.
inline bool isBareWithin(const ShapeData &shape) { return shape.body->kind == ShapeKind::Roof; }

/// Which rays meet what: a ray meets a surface when its mask shares a bit with the shape's and with the part's.
enum RayMask : quint32 {
    DisplayGroups = 0x000000ff, // of shapes: the top byte of their option word
    NoGroup = 0x00000100,
    AnyGroup = DisplayGroups | NoGroup,
    ShownParts = 0x00100000,
    HiddenLevels = 0x00200000, // parts whose own display switch or that of one above is off
    ShownWires = 0x00400000,   // the same two for parts that are drawn as wire frames
    HiddenWires = 0x00800000,
    HiddenThings = 0x01000000, // the same of furniture and trees, which take their shadows along
    AllHidden = HiddenLevels | HiddenThings,
};
/// The same display groups for shapes that are drawn over everything else.
constexpr quint32 asOverlays(quint32 groups) { return (groups & AnyGroup) << 9; }
constexpr quint32 asWires(quint32 parts) { return (parts & (ShownParts | AllHidden)) << 2; }
/// The mask that meets overlays and wire frames too.
constexpr quint32 inAnyForm(quint32 mask) { return mask | asOverlays(mask) | asWires(mask); }

inline glm::vec3 positionOf(const DrawMesh::Vertex &v) { return {v.position[0], v.position[1], v.position[2]}; }

struct RayShape {
    Ref<ShapeData> data;
    Ref<DrawMesh> mesh;                            // as it is drawn, with the present texture coordinates
    std::shared_ptr<RTCGeometryTy> triangles;      // null: none
    std::shared_ptr<const std::vector<int>> faces; // the face of each triangle
    std::shared_ptr<const MeshEdges> edges;
    glm::dmat4 toModel{1.0};
    glm::mat3 normalsToModel{1.0f};
    Box3 box; // in the model
    quint32 mask = NoGroup;
    bool mirrored = false; // triangles show their outside clockwise
    bool spreads = false;  // as a wall does
};

struct RayModel {
    Ref<ModelData> data;
    std::vector<RayShape> shapes;     // as in the model
    std::shared_ptr<RTCSceneTy> tree; // a shape's geometry number is its place in the model; null: no surfaces
    std::optional<Box3> box;
    quint32 masks = 0; // of all its shapes
};

/// A part that shows something.
struct RayPart {
    int part = -1, model = -1;
    std::shared_ptr<const RayModel> shapes;
    glm::dmat4 toScene{1.0};                       // into the coordinates of the views
    glm::mat3 normalsToScene{1.0f};                // their length grows with the area
    bool hiddenLevel = false, hiddenThing = false; // a thing is both
    bool building = false;                         // as its display group says
    bool isLeftOut = false, isKept = false;        // by the pose
    int drawType = DrawnAsItIs;
    int reflection = -1;                   // texture that its mirrors show
    std::shared_ptr<RTCGeometryTy> placed; // null: flattened to nothing

    quint32 mask() const
    {
        const quint32 level = hiddenThing ? HiddenThings : hiddenLevel ? HiddenLevels : ShownParts;
        return drawType == DrawnAsWire ? asWires(level) : level;
    }
    bool operator==(const RayPart &) const = default;
};

/// Which parts take part, and where they stand: what the parts' own values don't tell.
struct ScenePose {
    int root = 0;     // the part whose content the views show, in the coordinates of its level
    int depth = 1000; // levels drawn below the root
    Poses poses;
    std::map<int, int> drawTypes{};
    std::vector<int> lifted{}; // parts that count as hidden levels whatever their display switch says
    std::vector<int> kept{};   // parts that are shown although what is around them isn't
    ModelsAsBuilt asBuilt{};
    bool operator==(const ScenePose &) const = default;
};

struct RayScene {
    struct Branch {
        bool shown = false;
        int first = 0, end = 0; // the range of `parts` that lies in the part's tree
        glm::dmat4 toScene{1.0};
        bool holds(int place) const { return place >= first && place < end; }
    };
    SceneData source; // only the parts, their switches and the models
    ScenePose pose;
    std::vector<RayPart> parts;                          // depth first
    std::vector<Branch> branches;                        // by part index
    std::vector<std::shared_ptr<const RayModel>> models; // by model index
    std::shared_ptr<RTCSceneTy> tree;                    // a part's geometry number is its place in `parts`
    quint32 masks = 0;                                   // of all shapes

    const RayPart *find(int part) const;
    Branch branch(int part) const { return part >= 0 && part < int(branches.size()) ? branches[part] : Branch{}; }
};

/// Whatever a floor plan has built, and the doors and windows that someone has put in.
bool isOfHouse(const SceneData &scene, int part);

/// Gives the former one itself when nothing has changed.
std::shared_ptr<const RayScene> makeRayScene(const SceneData &scene, const ScenePose &pose,
                                             const std::shared_ptr<const RayScene> &former);

/// Embree works with denormal numbers taken as zero; put one into each task that traces.
class FastFloats
{
public:
    FastFloats();
    ~FastFloats();

private:
    unsigned m_before;
};

} // namespace engine
