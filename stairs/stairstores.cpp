/*
 * Holds the plan that stairs are read from, collects contours into solids, and puts finished
 * shapes into the scene. The plan is a flat list in which a handle is the index plus 1, and
 * parents are handles too, so lookups climb from object to object until 0. The solid builder
 * gathers outline, holes and direction until FinishSolid uses them up. For the scene, Ssi_AddParts
 * makes a part with one model, and Ssi_AddShape then adds polyhedra to that model, found by the
 * group's id.
 */
#include "stairs/stairstores.h"

#include "engine/blocks.h"
#include "engine/materials.h"
#include "engine/scene.h"

#include <QtEndian>

namespace
{

QByteArray blockWith(int value, int offset = 0, int size = 4)
{
    // Everything around the value is 0. The offset plus 4 must not exceed the size, as with 12 in
    // 24 below.
    QByteArray block(size, 0);
    qToLittleEndian(value, block.data() + offset);
    return block;
}

int partWithNetworkId(int id)
{
    const QByteArray wanted = blockWith(id);
    QByteArray block;
    // An id of 0 ends the loop at once and gives 0, as does an id that no part carries. The whole
    // block has to match, not just its start.
    for (int part = Qmi_GetTopPartsIndex(); id != 0 && part >= 0; part = Qmi_GetNextPartsIndex(part))
        if (Qmi_GetPartsExtendBlockDataEx(part, PartNetworkIdBlock, block) == 0 && block == wanted)
            return part;
    return 0;
}
} // namespace

// A handle out of range gives a shared empty entry, so the readers below need no test of their
// own. The reference doesn't outlive a change to the list, as adding an object may move the
// entries.
const PlanStore::Entry &PlanStore::entry(int handle) const
{
    static const Entry none;
    return handle >= 1 && handle <= int(m_entries.size()) ? m_entries[handle - 1] : none;
}

int PlanStore::AddPlanObject(int parent, const PlanObject &object)
{
    // Only an earlier object can be a parent, so that every walk upwards ends.
    m_entries.push_back({parent >= 1 && parent <= int(m_entries.size()) ? parent : 0, object});
    return int(m_entries.size());
}

// If several objects share an id, the first one added wins.
int PlanStore::HandleOfId(int id) const
{
    const auto found = std::ranges::find(m_entries, id, [](const Entry &entry) { return entry.object.id; });
    return found == m_entries.end() ? 0 : int(found - m_entries.begin()) + 1;
}

int PlanStore::ObjectKind(int object) const { return entry(object).object.kind; }
int PlanStore::ParentOf(int object) const { return entry(object).parent; }
int PlanStore::ObjectKey(int object) const { return entry(object).object.key; }

int PlanStore::ReadOptionBlock(int object, int block, QByteArray &data) const
{
    const std::map<int, QByteArray> &options = entry(object).object.options;
    const auto found = options.find(block);
    // Old contents are cleared when there is no such block, so a missing and an empty block look
    // alike.
    data = found == options.end() ? QByteArray() : found->second;
    return int(data.size());
}

bool PlanStore::ReadFloorRecord(int floor, FloorRecord &record) const
{
    // On failure the record is left untouched, so a caller's start values survive.
    if (ObjectKind(floor) != FloorObject)
        return false;
    record = entry(floor).object.floor;
    return true;
}

bool PlanStore::ReadStairsRecord(int stairs, StairsRecord &record) const
{
    if (ObjectKind(stairs) != StairsObject)
        return false;
    record = entry(stairs).object.stairs;
    return true;
}

int PlanStore::ReadPlan(int stairs, std::vector<StairsPlanSegment> &segments) const
{
    // The kind isn't checked here, and the segments passed in are replaced, not added to.
    segments = entry(stairs).object.plan;
    return int(segments.size());
}

int PlanStore::LookUpFinish(int object, int kind, int &colour, int &texture) const
{
    // Just one owner is asked after the object itself: if the nearest has no finish for this kind,
    // those further up aren't tried. On -1, colour and texture stay as they were.
    for (const int owner : {object, ancestorOfKind(object, MaterialOwnerObject)}) {
        const auto &finishes = entry(owner).object.finishes;
        if (const auto found = finishes.find(kind); found != finishes.end()) {
            std::tie(colour, texture) = found->second;
            return 0;
        }
    }
    return -1;
}

// Climbs before it tests, so the object itself never counts, even if it is of this kind.
int PlanStore::ancestorOfKind(int object, int kind) const
{
    do
        object = ParentOf(object);
    while (object != 0 && ObjectKind(object) != kind);
    return object;
}

void SolidBuilder::BeginContour(std::span<const Vec3> points)
{
    m_outline.assign(points.begin(), points.end());
    // Holes belong to the outline, so they must be added after it.
    m_holes.clear();
}

void SolidBuilder::Extrude(const Vec3 &direction, double length)
{
    m_direction = direction;
    m_length = length;
}

PolygonMesh SolidBuilder::FinishSolid()
{
    PolygonMesh mesh = Qmi_ExtrudeOutline(m_outline, m_holes, m_direction, m_length);
    *this = {};
    return mesh;
}

int ShapeStore::Ssi_AddParts(const StairsGroup &group)
{
    // Forgotten before the new part is made: if that fails, later shapes with this id are refused
    // and don't land in the older group.
    m_models.erase(group.partsId);
    const int part = Qmi_CreateChildParts(partWithNetworkId(group.parentKey));
    if (part < 0)
        return part;
    Qmi_SetPartsName(part, group.name);
    Qmi_SetPartsOffset(part, {group.placement.position, {0, 0, group.placement.rotation.z}});
    if (group.partsId != 0)
        Qmi_SetPartsExtendBlockDataEx(part, PartNetworkIdBlock, blockWith(group.partsId));
    if (group.value1 != 0 || group.value2 != 0)
        Qmi_SetWorkPartsID(part, group.value1, group.value2);
    m_models[group.partsId] = Qmi_CreateModel();
    Qmi_AddModel(part, m_models[group.partsId]);
    return part;
}

int ShapeStore::Ssi_AddShape(int partsId, const StairsShape &shape)
{
    const auto model = m_models.find(partsId);
    if (model == m_models.end())
        return -1;
    return Qmi_AddPolyhedron(model->second, shape.mesh, shape.name, shape.colour, textureFor(shape),
                             {{ShapeInfoBlock, blockWith(shape.kind, 12, 24)}});
}

/// A mapping belongs to its texture, so each angle needs a texture of its own; the plan's stays as it is.
int ShapeStore::textureFor(const StairsShape &shape)
{
    if (shape.texture < 0 || !(shape.tileWidth > 0 && shape.tileHeight > 0))
        return -1;
    // The key holds size and angle besides the texture, so pieces that agree in all of these share
    // a copy.
    const auto [copy, isNew] =
        m_textures.try_emplace({shape.texture, shape.tileWidth, shape.tileHeight, shape.textureAngle});
    if (isNew) {
        constexpr int BoxWithRealSizes = 7;
        // The angles are for a grain that runs up the picture; in the library's woods it runs across.
        const double rotation = std::max(shape.textureAngle - 90, 0.0);
        TextureMapping mapping{
            .method = BoxWithRealSizes, .a = shape.tileWidth, .b = shape.tileHeight, .rotation = rotation};
        // A quarter turn exchanges the tile's sides: 300 by 600 at angle 180 is stored as 600 by
        // 300.
        if (rotation == 90)
            std::swap(mapping.a, mapping.b);
        copy->second = Qmi_CopyTexture(shape.texture);
        Qmi_SetTextureInfo(copy->second, mapping);
    }
    return copy->second;
}
