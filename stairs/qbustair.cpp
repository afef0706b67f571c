/*
 * Turns a stairs record, its plan and its options into a group of named, finished shapes. Both
 * entry points gather their input and meet in Build, which lays out the steps, opens a group in
 * the scene and runs the part builders one after another. These hand meshes to the emitter, whose
 * callback gives each a name, kind and finish and passes it to the shape store. The group has to
 * exist before the first shape, since shapes find it by its partsId.
 */
#include "stairs/qbustair.h"

#include "engine/materials.h"
#include "stairs/parts/parts.h"

using namespace Qt::StringLiterals;
using namespace stairs;

namespace
{
struct PartName {
    const char16_t *name;
    StairsPartKind kind;
};
/// In the order of Part.
constexpr PartName StairPartNames[] = {
    {u"階段踏み面", KindTread}, {u"階段蹴込板", KindRiser},      {u"階段手すり(側桁)", KindSide},
    {u"壁", KindWall},          {u"階段手すり(側桁)", KindSide}, {u"壁", KindSide},
    {u"壁", KindWall},          {u"階段フレーム", KindSide},     {u"階段パネル", KindSide},
    {u"壁", KindUnderside},     {u"笠木", KindCoping},           {u"幅木", KindUnderSkirting},
    {u"幅木", KindSkirting},    {u"廻り縁", KindCornice},
};
// Checks the number of entries but not their order: two swapped lines would still compile and give
// pieces the wrong name and finish.
static_assert(std::size(StairPartNames) == size_t(Part::Cornice) + 1);

/// A shape with name, kind and finish, but no mesh yet.
StairsShape shapeFor(Part part, const StairsOptions &o, const PlanStore &store, int handle)
{
    // With either frame on, side boards become frame pieces, so their finish comes from the
    // options and not from the plan.
    if (part == Part::SideBoard && (o.frame1On || o.frame2On))
        part = Part::Frame;
    const auto [name, kind] = StairPartNames[int(part)];
    StairsShape shape;
    shape.name = QString::fromUtf16(name);
    // The lookup below must use the kind from the table, not shape.kind: a wall is stored as
    // KindSide but has a finish of its own.
    shape.kind = kind == KindWall ? KindSide : kind;
    if (part == Part::Frame) {
        shape.colour = o.frameColourSet ? o.frameColourId : -1;
        shape.texture = o.frameTextureSet ? o.frameTextureId : -1;
        shape.tileWidth = o.frameTextureWidth;
        shape.tileHeight = o.frameTextureHeight;
    } else if (part == Part::Panel) {
        shape.colour = o.panelColourSet ? o.panelColourId : -1;
        shape.texture = o.panelTextureSet ? o.panelTextureId : -1;
        shape.tileWidth = o.panelTextureWidth;
        // The lookup fills in the colour even when the texture is -1; the second test merely skips
        // reading a tile size. If no finish is found, both stay -1.
        shape.tileHeight = o.panelTextureHeight;
    } else if (store.LookUpFinish(handle, kind, shape.colour, shape.texture) >= 0 && shape.texture != -1) {
        Vec2 tile;
        ReadTexture(shape.texture, tile);
        shape.tileWidth = tile.x;
        shape.tileHeight = tile.y;
    }
    return shape;
}

/// Counts from 1 above ground, and is negative below it.
int GetFloorNumber(const PlanStore &store, int handle)
{
    FloorRecord floor;
    store.ReadFloorRecord(store.ancestorOfKind(handle, FloorObject), floor);
    return floor.index < 0 ? floor.index : floor.index + 1;
}

// A missing block, or one of the wrong size, leaves the options as they were. A valid one replaces
// them whole, its plan included.
void LoadOptions(const PlanStore &store, int handle, StairsOptions &options)
{
    QByteArray block;
    store.ReadOptionBlock(handle, StairsOptionsBlock, block);
    options = stairsOptionsFromBytes(block).value_or(options);
}

StairsGroup partsGroup(const PlanStore &store, int handle, const StairsRecord &record, int floorNumber)
{
    QByteArray block;
    // The length test comes first, so an empty block is never indexed.
    const bool outdoor = store.ReadOptionBlock(handle, OutdoorBlock, block) == 1 && block[0] != 0;
    const QString floor = floorNumber < 0 ? u"地下"_s : u"%1階"_s.arg(floorNumber);
    return {record.partsId,
            record.groupArg1,
            record.groupArg2,
            floor + (outdoor ? u"外階段"_s : u"階段"_s),
            store.ObjectKey(store.ParentOf(handle)),
            {{record.positionX, record.positionY, record.baseElevation}, {0, 0, record.rotation}}};
}

void Build(const PlanStore &store, int handle, const StairsRecord &record, StairsOptions options, int floorNumber)
{
    // Copied before LoadOptions, which may overwrite options.plan with the one in the stored
    // block.
    const std::vector<StairsPlanSegment> plan = options.plan;
    LoadOptions(store, handle, options);
    const std::optional<qdStairs> laidOut = ComputeSteps(record, plan, options);
    ShapeStore shapes;
    // The layout is tested first, so stairs that can't be laid out don't leave an empty group
    // behind.
    if (!laidOut || shapes.Ssi_AddParts(partsGroup(store, handle, record, floorNumber)) < 0)
        return;

    Emitter out(record.direction != 1, [&](Part part, PolygonMesh mesh, double textureAngle) {
        StairsShape shape = shapeFor(part, options, store, handle);
        shape.mesh = std::move(mesh);
        shape.textureAngle = textureAngle;
        shapes.Ssi_AddShape(record.partsId, shape);
    });
    for (const auto build : {BuildTreads, BuildRisers, BuildStringers, BuildSideWalls, BuildUnderWalls, BuildHandrails,
                             BuildFrame, BuildPanel, BuildSkirting, BuildCoping, BuildUnderside})
        build(*laidOut, out);
}
} // namespace

int Qbi_BuildUpStairs(const PlanStore &store, int objectId)
{
    const int handle = store.HandleOfId(objectId);
    StairsRecord record;
    // An unknown id gives handle 0, which has no stairs record, so nothing is built.
    if (store.ReadStairsRecord(handle, record)) {
        StairsOptions options;
        store.ReadPlan(handle, options.plan);
        Build(store, handle, record, options, GetFloorNumber(store, handle));
    }
    return 0;
}

int Qbi_GetPreviewStairs(int handle, const StairsRecord &record, const StairsOptions &options, const PlanStore &store)
{
    // Colours and textures belong to a plan: only stored options can name them.
    StairsOptions plain = options;
    plain.frameColourSet = plain.frameTextureSet = plain.panelColourSet = plain.panelTextureSet = false;
    Build(store, handle, record, plain, 1);
    return 0;
}
