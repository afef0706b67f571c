#pragma once
// What the stair builder works with: the plan that it reads, the maker of its solids, and the scene that
// takes them. Each keeps its state in the object, so builds on different threads don't disturb each other.

#include "engine/shapes.h"
#include "stairs/records.h"

#include <map>

enum PlanObjectKind { MaterialOwnerObject = 1, FloorObject = 4, StairsObject = 9 };
enum PlanOptionBlock { StairsOptionsBlock = 8, OutdoorBlock = 9 };

/// What a piece is to the plan: it chooses the finish, and is kept with the shape.
enum StairsPartKind {
    KindWall = 3, // only for the finish; kept as KindSide
    KindUnderside = 4,
    KindUnderSkirting = 7,
    KindCornice = 8,
    KindCoping = 13,
    KindTread = 22,
    KindSide = 23,
    KindRiser = 24,
    KindSkirting = 0x10000007,
};

struct FloorRecord {
    int index = 0; // 0 the first floor above ground, negative below it
};

struct PlanObject {
    int id = 0, kind = 0;
    int key = 0; // network id of its part in the scene, 0 none
    FloorRecord floor;
    StairsRecord stairs;
    std::vector<StairsPlanSegment> plan;
    std::map<int, QByteArray> options;           // by block number
    std::map<int, std::pair<int, int>> finishes; // by StairsPartKind: the engine's colour and texture, -1 none
};

/// The objects of one house plan as a tree. The handle 0 names none; whatever is asked of it gives 0 or
/// false.
class PlanStore
{
public:
    /// The new object's handle.
    int AddPlanObject(int parent, const PlanObject &object);
    void ClearPlanObjects() { m_entries.clear(); }

    int HandleOfId(int id) const;
    int ObjectKind(int object) const;
    int ParentOf(int object) const;
    int ObjectKey(int object) const;
    /// The length of the block.
    int ReadOptionBlock(int object, int block, QByteArray &data) const;
    bool ReadFloorRecord(int floor, FloorRecord &record) const;
    bool ReadStairsRecord(int stairs, StairsRecord &record) const;
    /// The number of segments.
    int ReadPlan(int stairs, std::vector<StairsPlanSegment> &segments) const;
    /// The object's own finish for this kind of piece, else that of the nearest owner of materials above it.
    /// 0 when there is one, else -1.
    int LookUpFinish(int object, int kind, int &colour, int &texture) const;
    /// The nearest object of this kind above the given one.
    int ancestorOfKind(int object, int kind) const;

private:
    struct Entry {
        int parent = 0;
        PlanObject object;
    };
    const Entry &entry(int handle) const;

    std::vector<Entry> m_entries;
};

/// Makes one solid after another, by the rules of Qmi_ExtrudeOutline.
class SolidBuilder
{
public:
    void SetProfile(std::span<const Vec3> points) { BeginContour(points); }
    void BeginContour(std::span<const Vec3> points);
    /// A hole.
    void AddContour(std::span<const Vec3> points) { m_holes.emplace_back(points.begin(), points.end()); }
    /// Without it, or with the length 0, the piece is flat; it then looks in the direction.
    void Extrude(const Vec3 &direction, double length);
    PolygonMesh FinishSolid();

private:
    std::vector<Vec3> m_outline;
    std::vector<std::vector<Vec3>> m_holes;
    Vec3 m_direction{0, 0, 1};
    double m_length = 0;
};

struct StairsGroup {
    int partsId = 0;            // becomes the part's network id, unless it is 0
    int value1 = 0, value2 = 0; // its work-parts id and flags, unless both are 0
    QString name;
    int parentKey = 0; // network id of the part above it; the root when there is none such
    Placement placement;
};

struct StairsShape {
    QString name;
    int kind = KindSide;
    int colour = -1, texture = -1;
    double tileWidth = 0, tileHeight = 0, textureAngle = 0; // without a tile size the texture is left out
    PolygonMesh mesh;
};

/// Puts stairs into the scene of the calling thread's current engine.
class ShapeStore
{
public:
    /// The index of the new part, or negative.
    int Ssi_AddParts(const StairsGroup &group);
    /// To the newest group with this id. The shape's number, or negative.
    int Ssi_AddShape(int partsId, const StairsShape &shape);

private:
    int textureFor(const StairsShape &shape);

    std::map<int, int> m_models;                                       // by the ids of the groups
    std::map<std::tuple<int, double, double, double>, int> m_textures; // copies, by how they lie
};
