#pragma once
// The scene as plain values behind stable indices.
//
// Every object is immutable: a change puts a new value in the place of the old one. So a copy of
// SceneData is a snapshot that costs next to nothing and may be read on any thread, a step of the undo
// history keeps just the values that it touched, and whatever is computed from a value (surfaces,
// boxes, triangles) can be kept with the value and never goes stale.

#include "engine/basics.h"
#include "engine/data/surfacemesh.h"
#include "engine/data/table.h"
#include "engine/lights.h"
#include "engine/materials.h"
#include "engine/motion.h"
#include "engine/scene.h"
#include "engine/session.h"
#include "engine/shapes.h"
#include "engine/views.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>

namespace engine
{

template <class T> using Ref = std::shared_ptr<const T>;
using Blocks = std::map<int, QByteArray>; // extension blocks by their numbers

/// The surface of a shape before its placement: a pure function of the body's parameters.
struct Surface {
    Ref<SurfaceMesh> mesh;          // polygons, with the face of the shape that each belongs to
    std::vector<glm::vec3> normals; // one for each corner; empty: every polygon is flat
    Box3 box;
    bool hideBackFaces = false;
};

struct DrawMesh;
struct ShapeData;
/// Kind and parameters of a shape with everything that follows from them. Shapes that differ only in
/// placement, colour or texture share one body.
class ShapeBody
{
public:
    ShapeBody(ShapeKind kind, ShapeParameters parameters, Vec3 size = {1, 1, 1});
    const ShapeKind kind;
    const ShapeParameters parameters; // a sweep's path is relative to the shape's placement
    const Vec3 size;                  // of the shape, where the surface depends on it; other bodies keep 1, 1, 1
    const Surface &surface() const;   // computed at the first call, on any thread

private:
    friend Ref<DrawMesh> drawMesh(const ShapeData &shape);
    mutable std::once_flag m_once, m_meshOnce;
    mutable std::unique_ptr<const Surface> m_surface;
    mutable Ref<DrawMesh> m_mesh; // without texture coordinates
};

/// A part as the target of a mapping.
struct PartTarget {
    glm::dmat4 fromShape{1.0}; // from the shape's coordinates (size applied) into those of the part
    Box3 extent;               // of the part's content
    bool operator==(const PartTarget &) const = default;
};
/// How the picture of a texture lies on a surface, as it was when the coordinates were last computed.
struct TextureCoordinates {
    bool held = false;      // the corners' own coordinates, never computed anew
    bool released = false;  // the hold has ended: they are shown until they are computed anew
    std::vector<Vec2> own;  // held ones for each corner of the whole surface; empty: the mesh's own
    TextureMapping mapping; // else: computed from this
    Vec2 offset;
    std::optional<PartTarget> part; // fitted to a part as a whole; else to the shape or face that uses it
    Vec2 factor{1, 1};              // later enlargements
    Vec3 stretch{1, 1, 1};          // what resized parts around the shape add along its axes, so that tiles are real
    bool operator==(const TextureCoordinates &) const = default;
};
struct TextureUse {
    int texture = -1;
    Ref<TextureCoordinates> coordinates; // null: never computed
    bool operator==(const TextureUse &) const = default;
};
/// What a face wears of its own, in the place of what its shape does: a colour, a texture or one over the other.
struct FaceLook : TextureUse {
    int color = -1;
    bool operator==(const FaceLook &) const = default;
};
/// Where drawMesh() keeps the mesh of a textured shape; copies of the shape take it along.
class KeptMesh
{
public:
    KeptMesh() = default;
    KeptMesh(const KeptMesh &other) : m_mesh(other.m_mesh.load()) {}
    KeptMesh &operator=(const KeptMesh &other)
    {
        m_mesh = other.m_mesh.load();
        return *this;
    }
    bool operator==(const KeptMesh &) const { return true; } // makes no difference between shapes

private:
    friend Ref<DrawMesh> drawMesh(const ShapeData &shape);
    mutable std::atomic<Ref<struct TexturedMesh>> m_mesh;
};
struct PluginData {
    WizardInfo info;
    QByteArray parameters;
    bool operator==(const PluginData &) const = default;
};

/// A number that nothing else in this process has.
quint64 newId();
/// The ids of wall pieces that have become part of this one (engine/walls.h): who knew them means it now.
struct JoinedPieces {
    std::vector<quint64> ids;
    bool operator==(const JoinedPieces &) const { return true; } // makes no difference between shapes
};

struct ShapeData {
    quint64 id = newId(); // stays through all changes; tells undo which shape of a model is which
    QString name;
    Placement placement;
    Ref<ShapeBody> body;
    quint32 option = 0;
    int color = 0;
    TextureUse texture;
    std::map<int, FaceLook> faceLooks;  // by face number
    std::map<int, FaceLook> solidLooks; // of faces that are glass because another side is: what they wore before
    int locks[3] = {7, 7, 7};           // handle switches: move, rotate, size
    Ref<PluginData> plugin;
    QString anchorUrl, anchorText, inlineUrl;
    int inlineNumber = -1;
    Blocks blocks;
    KeptMesh keptMesh;
    JoinedPieces joined;

    /// What shows on a face, or on those without a look of their own. A texture that isn't there shows nothing.
    SurfaceLook lookOn(int face, auto &&isThere) const
    {
        SurfaceLook look{color, isThere(texture.texture) ? texture.texture : -1};
        if (const auto own = faceLooks.find(face); own != faceLooks.end()) {
            if (own->second.color >= 0)
                look = {own->second.color, -1};
            if (isThere(own->second.texture))
                look.texture = own->second.texture;
        }
        return look;
    }
};

struct AttributeData {
    bool hasTexts = false;
    AttributeText text;
    bool counted = false;
    QString maker;
    std::vector<QString> files;
};
struct MotionData {
    MotionEnd end = MotionEnd::Stay;
    int repetitions = 1;
    std::vector<MotionKey> keys;
    bool soundOn = false;
    QString sounds[4];
    bool operator==(const MotionData &) const = default;
};
struct ModelData {
    QString name;
    std::vector<Ref<ShapeData>> shapes;
    Ref<MotionData> motion;
    int attribute = -1;
};

/// Lists of other parts may name deleted ones: these count as absent and come back with undo.
struct PartData {
    int parent = -1;
    std::vector<int> children;
    QString name;
    Placement placement;
    int model = -1;
    int visibleGroup = 0;
    bool layer = false;
    int workId = -1, workFlags = 0;
    int environmentMap = -1; // texture that mirroring surfaces reflect
    std::vector<int> route;  // parts whose motions start together with this one's
    std::vector<Sensor> sensors;
    double poseTime = 0; // moment of the motion in which the part is shown at rest
    bool poseShown = false;
    std::vector<int> litParts; // what the part's light is for
    int lightEffectLayer = 1;
    Ref<PluginData> wizard;
    QString anchorUrl, anchorText, inlineUrl;
    int inlineNumber = -1;
    std::vector<PlanSymbolElement> planSymbol;
    std::vector<double> gridLines[3];
    int tcdn = 0, ptpl = 0; // carried for scene scripts, like the two lists
    std::vector<quint16> scriptLists[2];
    Blocks blocks, headerBlocks;
};
/// Switches of a part that no undo step touches; a part without an entry has the start values.
struct PartSwitches {
    int display = 1;
    int locks[3] = {7, 7, 7};
};

struct ColorData {
    QString name;
    ColorRecord record;
    Blocks blocks;
};

/// A picture as it came from a file, shared by all who show it.
class Picture
{
public:
    Picture(QString name, QByteArray file);
    const QString name;      // file name for display
    const QByteArray file;   // original bytes
    const QByteArray digest; // MD5 of the bytes
    /// Made smaller where it has more than LongestShownSide. Null when it cannot be decoded. Only the pictures last
    /// asked for are kept decoded.
    QImage image() const;
    /// For who makes something smaller of it: it is not kept any longer.
    QImage takeImage(int longestSide) const;
    /// Of the file, as its first bytes tell it; empty for other files. Only the first call takes time.
    QSize size() const;
    /// The colour of the land below a sky that ends at the horizon, as the file itself says.
    std::optional<QRgb> land() const;
    /// Whether someone could not decode it.
    bool isDamaged() const { return m_damaged; }

private:
    QImage decode(int longestSide) const;

    mutable std::atomic<bool> m_damaged = false;
    mutable std::once_flag m_once, m_onceForLand;
    mutable QSize m_size;
    mutable std::optional<QRgb> m_land;
};
struct TextureData {
    QString name;         // file name for display
    QString path;         // where the picture came from, empty when only the scene holds it
    qint64 pathSize = 0;  // of that file: another one may lie there now
    Ref<Picture> picture; // null: not found
    TextureMapping mapping;
    Vec2 offset;
    TextureSurface surface;
    Color3 specular{0.2, 0.2, 0.2}, emission;
    double highlight = 0.3;
    int bumpKind = 0;
    double bumpValue = 0;
    Blocks blocks;
};

struct LightData {
    QString name;
    LightRecord record; // relative to the owner for the light of a part
    bool on = false;
    int shadowMode = 0;
    int part = -1; // owner
};

struct CameraData {
    View view;
    ViewAngles angles;        // as they were set
    bool anglesKnown = false; // false: computed from the view
    int projection = PerspectiveView;
    double width = 0, height = 0;
    bool operator==(const CameraData &) const = default;
};
struct LeadKey {
    CameraData camera;
    double duration = 1;
};
struct PathAction {
    double time = -1;
    int part = -1;
    bool operator==(const PathAction &) const = default;
};
struct LeadData {
    int type = 0;
    std::vector<Ref<LeadKey>> keys;
    std::vector<PathAction> actions;
    std::vector<BegunMotion> begun;
    std::vector<PathAction> stops;
};

/// What belongs to the document as a whole and to its undo steps.
struct DocumentData {
    CameraData camera;
    Vec3 center{0, 0, 0};
    double unitFactor = 1000;
    std::map<int, int> drawOptions; // those that differ from the start values
    BackInfo background;
    Ref<Picture> backPicture;
    QColor backColors[5];
    std::vector<double> gridLines[3];
    double gridInterval = 0, thicknesses[3] = {0, 0, 0}; // of scene scripts
    int currentColor = 0;
};

struct SceneData {
    quint64 design = newId(); // its snapshots share it: an index means the same thing only in them
    Table<PartData> parts;    // 0 is the root
    Table<PartSwitches> switches;
    Table<ModelData> models;
    Table<AttributeData> attributes;
    Table<ColorData> colors;
    Table<TextureData> textures;
    Table<LightData> lights;
    Table<CameraData> viewpoints;
    Table<LeadData> leads; // index = lead number
    Ref<DocumentData> document;

    /// Whether the other scene is an unchanged copy of this one.
    bool isSame(const SceneData &other) const
    {
        return parts.isSame(other.parts) && switches.isSame(other.switches) && models.isSame(other.models) &&
               attributes.isSame(other.attributes) && colors.isSame(other.colors) && textures.isSame(other.textures) &&
               lights.isSame(other.lights) && viewpoints.isSame(other.viewpoints) && leads.isSame(other.leads) &&
               document == other.document;
    }
};

/// What a new document holds: the root part 0, the default colour 0, the default light 0.
SceneData newScene();

} // namespace engine
