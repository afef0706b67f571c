/*
 * Switches group bits in the option words of shapes, for whole trees of parts or for walls picked
 * by how they stand to a viewpoint. SetDispAttrToWalls walks the tree with forEachPart, reads the
 * data blocks of the shapes, lets isMarked judge each wall and writes the verdict through
 * changeOption. The openings that walls name are only gathered during the walk and looked up after
 * it, because an opening's part may be met before or after its wall.
 */
#include "HostUtil/walldisplay.h"

#include "HostUtil/extendblocks.h"
#include "engine/packed.h"
#include "engine/placement.h"
#include "engine/scene.h"
#include "engine/scene/handles.h"
#include "engine/shapes.h"
#include "engine/views.h"

#include <map>

namespace
{

constexpr quint32 Groups = 0xFF000000;
constexpr int WallRecordLength = 56;
constexpr int NeverHiddenElement = 12;

struct WallShapeRecord {
    Vec3 facing;
    int code = 0;
    std::vector<int> openings; // network ids
};

QByteArray shapeBlock(int model, int shape, int id)
{
    QByteArray data;
    Qmi_GetShapeExtendBlockData(model, shape, id, data);
    return data;
}

// The block has a head, whose first number is its length, and then a list of 8-byte entries with
// an opening's id at byte 4. With a head of 56 bytes and a count of 2, the ids are read at 60 and
// 68, and the block must hold at least 72 bytes.
std::optional<WallShapeRecord> wallRecord(int model, int shape)
{
    const QByteArray block = shapeBlock(model, shape, WallBlock);
    if (block.size() < WallRecordLength)
        return {};
    const int headLength = std::max(0, PackedReader(block).number());
    // Fields beyond the stated length read as zero instead of running into the list: a head of 48
    // bytes still has its code at 44, but a count of 0.
    const QByteArray head = block.left(headLength).leftJustified(WallRecordLength, '\0', true);
    WallShapeRecord wall{PackedReader(head, 16).vector<double>(), PackedReader(head, 44).number(), {}};
    const qint64 count = PackedReader(head, 48).number();
    // A list that doesn't fit leaves the wall without openings, but it is still a wall.
    if (headLength + 8 * count <= block.size())
        for (qint64 i = 0; i < count; ++i)
            wall.openings.push_back(PackedReader(block, headLength + 8 * i + 4).number());
    return wall;
}

/// An unchanged word isn't written, so that what is kept for drawing the shape stays valid.
void changeOption(int model, int shape, quint32 value, BitOperation operation, quint32 mask)
{
    quint32 old = 0;
    Qmi_GetShapeOption(model, shape, old);
    quint32 option = old;
    // With old 0x05000001, value 0x06000000 and mask 0xFF000000, Assign gives 0x06000001, Set
    // 0x07000001, Clear 0x01000001, Keep 0x04000001 and Toggle 0x03000001.
    switch (operation) {
    case BitOperation::Assign:
        option = (old & ~mask) | (value & mask);
        break;
    case BitOperation::Set:
        option |= value & mask;
        break;
    case BitOperation::Clear:
        option &= ~(value & mask);
        break;
    case BitOperation::Keep:
        option &= ~mask | value;
        break;
    case BitOperation::Toggle:
        option ^= value & mask;
        break;
    }
    if (option != old)
        Qmi_SetShapeOption(model, shape, option);
}

struct Viewer {
    View view;
    bool parallel = false;
};

bool isMarked(int model, int shape, const glm::dmat4 &toRoot, const DiruvaShapeInfo &info, const WallShapeRecord &wall,
              const Viewer &viewer, quint32 flags)
{
    if (flags & NoWalls || info.element() == NeverHiddenElement)
        return false;
    const auto outside = [](int code) { return code == -1 || code == 20; };
    const bool outer = outside(info.region());
    // An inner wall has neither its shape's region nor its own code outside, and a code of 21 only
    // together with a region of 21.
    if (!outer && !outside(wall.code) && !(wall.code == 21 && info.region() != 21))
        return flags & InnerWalls;
    if (flags & OuterWalls || !(flags & FacingWalls))
        return flags & OuterWalls;

    Placement placement;
    Box3 box;
    Qmi_GetShapeOffset(model, shape, placement);
    Qmi_GetShapeBoundary(model, shape, BoxFrame::Own, box);
    const glm::dmat4 matrix = toRoot * placementMatrix(placement);
    const Vec3 sight =
        viewer.parallel ? viewer.view.direction : transformed(matrix, (box.min + box.max) * 0.5) - viewer.view.eye;
    // Looking along (0, 0, -1), a facing of (0, 0, 1) gives -1, which marks an outer shape; for
    // the others the sign is turned, so it doesn't mark them. A wall seen exactly edge-on gives 0
    // and is marked.
    return glm::dot(sight, glm::dmat3(matrix) * wall.facing) * (outer ? 1 : -1) <= 0;
}

} // namespace

void forEachPart(int root, const std::function<void(int, const glm::dmat4 &)> &visit)
{
    if (Qmi_CheckPartsIndex(root) < 0)
        return;
    std::vector<std::pair<int, glm::dmat4>> open{{root, engine::viewMatrix(root, root)}}; // files may nest deeply
    while (!open.empty()) {
        // Copied, because pop_back ends the entry while its matrix is still needed for the
        // children.
        const auto [part, matrix] = open.back();
        open.pop_back();
        visit(part, matrix);
        // Pushed last to first, so that the first child is visited next. A child whose offset
        // can't be read drops out with everything below it.
        for (int i = Qmi_GetChildPartsNum(part) - 1; i >= 0; --i) {
            const int child = Qmi_GetChildPartsIndex(part, i);
            if (Placement placement; Qmi_GetPartsOffset(child, placement) >= 0)
                open.emplace_back(child, matrix * placementMatrix(placement));
        }
    }
}

int SetShapeAttributes(int part, int shape, quint32 value, BitOperation operation, quint32 mask, bool below)
{
    int count = 0;
    const auto change = [&](int owner, const glm::dmat4 &) {
        const int model = Qmi_GetPartsModelIndex(owner);
        // The shape number applies to the part itself only; parts below it have all their shapes
        // changed.
        for (int i = 0, shapes = Qmi_GetShapeNum(model); i < shapes; ++i)
            if (owner != part || shape == -1 || i == shape) {
                changeOption(model, i, value, operation, mask);
                ++count;
            }
    };
    below ? forEachPart(part, change) : change(part, {});
    return count;
}

void SetDispAttrToShapes(int part, quint32 value, bool set, bool below)
{
    SetShapeAttributes(part, -1, value, set ? BitOperation::Set : BitOperation::Clear, Groups, below);
}

std::vector<int> SetDispAttrToWalls(int root, int view, quint32 value, quint32 flags)
{
    const int list = view < 0 ? 0 : 1, index = std::max(view, 0);
    Viewer viewer;
    // Without flags nothing is written at all, whereas NoWalls takes the group bits off the walls.
    if (flags == 0 || Qmi_GetView(list, index, viewer.view) < 0)
        return {};
    viewer.parallel = Qmi_GetProjectionMode(list, index) == ParallelView;

    std::map<int, bool> openings; // by network id; the wall that is met first decides
    std::map<int, int> parts;     // by network id
    forEachPart(root, [&](int part, const glm::dmat4 &toRoot) {
        if (const int id = GetPartsNWID(part); id != -1)
            parts.emplace(id, part);
        const int model = Qmi_GetPartsModelIndex(part);
        for (int shape = 0, shapes = Qmi_GetShapeNum(model); shape < shapes; ++shape) {
            const auto info = HUTIL_GetDiruvaShapeInfo(model, shape);
            const auto wall = info ? wallRecord(model, shape) : std::nullopt;
            if (!wall)
                continue;
            const bool marked = isMarked(model, shape, toRoot, *info, *wall, viewer, flags);
            changeOption(model, shape, value, marked ? BitOperation::Set : BitOperation::Clear, Groups);
            for (const int id : wall->openings)
                openings.emplace(id, marked);
        }
    });
    std::vector<int> inMarkedWalls;
    for (const auto &[id, marked] : openings) {
        const auto found = parts.find(id);
        if (found == parts.end())
            continue;
        if (flags & WithOpenings)
            SetDispAttrToShapes(found->second, value, marked, true);
        if (marked)
            inMarkedWalls.push_back(found->second);
    }
    return inMarkedWalls;
}

std::optional<DiruvaShapeInfo> HUTIL_GetDiruvaShapeInfo(int model, int shape)
{
    PackedReader block(shapeBlock(model, shape, ShapeInfoBlock));
    DiruvaShapeInfo info;
    for (qint32 &value : info.values)
        value = block.number();
    return block.ok() ? std::optional(info) : std::nullopt;
}
