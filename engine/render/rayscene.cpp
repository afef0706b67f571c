/*
 * Turns the parts, switches and models of a scene into Embree trees on two levels, and reuses as
 * much of the former result as still holds. First the part tree is walked to list what shows
 * something, then the models missing for that list are built in parallel, and at last each listed
 * part becomes an instance of its model's tree. What is unchanged is recognised by comparing
 * handles: a shape that keeps its triangles lets the model keep its tree, and parts that keep
 * their instances let the scene keep its own. Numbers in the trees are places in the lists, so
 * order matters.
 */
#include "engine/render/rayscene.h"

#include "engine/placement.h"
#include "engine/render/parallel.h"
#include "engine/scene.h"
#include "engine/scene/tree.h"

#include <immintrin.h>
#include <unordered_map>

namespace engine
{

// Sets flush-to-zero (0x8000) and denormals-are-zero (0x0040) and leaves the other bits alone. The
// register belongs to the running thread, so the object must end on the thread that made it.
FastFloats::FastFloats() : m_before(_mm_getcsr()) { _mm_setcsr(m_before | 0x8040); }
FastFloats::~FastFloats() { _mm_setcsr(m_before); }

bool spreads(const ShapeData &shape, const DrawMesh &mesh)
{
    constexpr double Wide = 1700;
    const Vec3 size = glm::abs(shape.placement.scale * (mesh.box.max - mesh.box.min));
    // At least two sides must be wide: a board of 2000 x 1800 x 20 spreads, a beam of 3000 x 100 x
    // 100 doesn't. Mirroring makes scales negative, hence the absolute size.
    return shape.body->kind == ShapeKind::Wall || (size.x >= Wide) + (size.y >= Wide) + (size.z >= Wide) >= 2;
}

namespace
{
constexpr size_t ManyTriangles = 200'000; // a plainer tree for them is built in a quarter of the time

std::shared_ptr<RTCGeometryTy> newGeometry(RTCGeometryType type)
{
    return {rtcNewGeometry(rayDevice(), type), rtcReleaseGeometry};
}

quint32 shapeMask(const ShapeData &shape)
{
    constexpr quint32 Overlay = 0x10;
    // Option 0x05000010 has groups 5 and the overlay bit, which gives 5 << 9 = 0xa00. Rays that
    // ask only for plain groups then pass through the shape.
    const quint32 groups = shape.option >> 24 ? shape.option >> 24 : NoGroup;
    return shape.option & Overlay ? asOverlays(groups) : groups;
}

std::shared_ptr<RTCGeometryTy> trianglesOf(const RayShape &shape)
{
    const DrawMesh &mesh = *shape.mesh;
    auto geometry = newGeometry(RTC_GEOMETRY_TYPE_TRIANGLE);
    auto *points = static_cast<glm::vec3 *>(rtcSetNewGeometryBuffer(
        geometry.get(), RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, sizeof(glm::vec3), mesh.vertices.size()));
    void *corners = rtcSetNewGeometryBuffer(geometry.get(), RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3,
                                            3 * sizeof(quint32), mesh.triangles.size() / 3);
    if (!points || !corners)
        return nullptr;
    // Points are stored in the model's coordinates, so all shapes of a model fit into one tree. A
    // shape that moves within its model therefore needs new triangles.
    for (const DrawMesh::Vertex &vertex : mesh.vertices)
        *points++ = transformed(shape.toModel, positionOf(vertex));
    memcpy(corners, mesh.triangles.data(), mesh.triangles.size() * sizeof(quint32));
    if (mesh.triangles.size() / 3 > ManyTriangles)
        rtcSetGeometryBuildQuality(geometry.get(), RTC_BUILD_QUALITY_LOW);
    // Embree takes up mask, quality and buffers only with the commit, which must come last.
    rtcSetGeometryMask(geometry.get(), shape.mask);
    rtcCommitGeometry(geometry.get());
    return geometry;
}

std::shared_ptr<const std::vector<int>> facesOf(const DrawMesh &mesh)
{
    // Faces of 2 and 3 triangles give 0, 0, 1, 1, 1. Triangles that no face claims count as face
    // 0.
    auto faces = std::make_shared<std::vector<int>>(mesh.triangles.size() / 3, 0);
    for (size_t face = 0; face < mesh.faces.size(); ++face)
        std::fill_n(faces->begin() + mesh.faces[face].firstTriangle, mesh.faces[face].triangles, int(face));
    return faces;
}

/// Takes over from the shape as it was what has not changed.
RayShape makeRayShape(const Ref<ShapeData> &data, const RayShape *old)
{
    if (old && old->data == data)
        return *old;
    RayShape shape;
    shape.data = data;
    shape.mesh = drawMesh(*data);
    shape.mask = shapeMask(*data);
    shape.toModel = placementMatrix(data->placement);
    shape.normalsToModel = glm::mat3(normalMatrix(shape.toModel));
    shape.mirrored = glm::determinant(glm::dmat3(shape.toModel)) < 0;
    shape.box = transformed(shape.toModel, shape.mesh->box);
    shape.spreads = spreads(*data, *shape.mesh);
    // Faces and edges don't depend on where the shape stands, so one that was only moved or given
    // another mask keeps them. The triangle count guards against a mesh that was divided
    // differently.
    const bool sameBody =
        old && old->data->body == data->body && old->mesh->triangles.size() == shape.mesh->triangles.size();
    shape.faces = sameBody ? old->faces : facesOf(*shape.mesh);
    shape.edges = sameBody ? old->edges : std::make_shared<MeshEdges>(shape.mesh);
    // Placement and mask are baked into the geometry, so both must be equal to share it.
    if (sameBody && old->toModel == shape.toModel && old->mask == shape.mask)
        shape.triangles = old->triangles;
    else if (!shape.mesh->triangles.empty())
        shape.triangles = trianglesOf(shape);
    return shape;
}

std::shared_ptr<const RayModel> makeRayModel(const Ref<ModelData> &data, const RayModel *former)
{
    // Shapes are matched by id, not by place, so inserting or removing one doesn't cost the others
    // their geometry. The pointers lead into the former model, which must outlive this call.
    std::unordered_map<quint64, const RayShape *> old;
    if (former)
        for (const RayShape &shape : former->shapes)
            old[shape.data->id] = &shape;
    auto model = std::make_shared<RayModel>();
    model->data = data;
    model->shapes.resize(data->shapes.size());
    tbb::parallel_for(size_t(0), data->shapes.size(), [&](size_t i) {
        const auto found = old.find(data->shapes[i]->id);
        model->shapes[i] = makeRayShape(data->shapes[i], found == old.end() ? nullptr : found->second);
    });
    // Masks and box gather from all shapes, so this waits until the parallel loop is done.
    size_t triangles = 0;
    for (const RayShape &shape : model->shapes)
        if (shape.triangles) {
            triangles += shape.mesh->triangles.size() / 3;
            model->masks |= shape.mask;
            unite(model->box, shape.box);
        }
    // The same geometries in the same order mean that the old tree and its numbers still hold, as
    // after a change of texture alone.
    if (former && std::ranges::equal(former->shapes, model->shapes, {}, &RayShape::triangles, &RayShape::triangles)) {
        model->tree = former->tree;
    } else if (model->box) {
        model->tree = newRayTree();
        if (triangles > ManyTriangles)
            rtcSetSceneBuildQuality(model->tree.get(), RTC_BUILD_QUALITY_LOW);
        // Shapes without triangles leave a gap in the numbers instead of shifting those that
        // follow.
        for (size_t i = 0; i < model->shapes.size(); ++i)
            if (model->shapes[i].triangles)
                rtcAttachGeometryByID(model->tree.get(), model->shapes[i].triangles.get(), unsigned(i));
        rtcCommitScene(model->tree.get());
    }
    return model;
}

bool isShown(const SceneData &scene, int part, int &display)
{
    // Without switches a part counts as on (1). Only 2 drops it with all below; 0 passes here, and
    // the caller decides what it means.
    const PartSwitches *switches = scene.switches.get(part);
    display = switches ? switches->display : 1;
    return scene.parts.get(part) && display != 2;
}

/// What a part hands down to those below it.
void inherit(RayPart &entry, const RayScene &rays, int index)
{
    // Callers go from the top down, so the value nearest to the part wins, and a part without its
    // own keeps what it was handed.
    if (const auto type = rays.pose.drawTypes.find(index); type != rays.pose.drawTypes.end())
        entry.drawType = type->second;
    if (const int texture = rays.source.parts.get(index)->environmentMap; texture >= 0)
        entry.reflection = texture;
}

/// Furniture and trees, unlike what is built, walls, and what is drawn as wide as a roof.
bool isThing(const SceneData &scene, int index)
{
    constexpr double Wide = 1700;
    const PartData &part = *scene.parts.get(index);
    const ModelData *model = scene.models.get(part.model);
    return part.visibleGroup != GroupBuilding && (!model || std::ranges::none_of(model->shapes, [](const auto &shape) {
               const Vec3 size = glm::abs(shape->placement.scale);
               const ShapeKind kind = shape->body->kind;
               return kind == ShapeKind::Wall || (kind != ShapeKind::Polyhedron && std::min(size.x, size.y) >= Wide);
           }));
}

/// Lists the parts that show something, depth first.
void walk(RayScene &rays, RayPart entry, int level)
{
    const PartData &part = *rays.source.parts.get(entry.part);
    // The reference survives the recursion because listParts() gives `branches` its full size
    // beforehand; only `parts` grows.
    RayScene::Branch &branch = rays.branches[entry.part];
    branch = {!entry.isLeftOut, int(rays.parts.size()), 0, entry.toScene};
    inherit(entry, rays, entry.part);
    entry.model = part.model;
    entry.building = part.visibleGroup == GroupBuilding;
    if (rays.source.models.get(part.model) && entry.drawType != DrawnNot && !entry.isLeftOut)
        rays.parts.push_back(entry);
    for (const int child : part.children) {
        int display = 1;
        if (level >= std::min(rays.pose.depth, 1000) || !isShown(rays.source, child, display))
            continue;
        // Each child starts from a copy, so what one child sets doesn't reach its siblings.
        RayPart below = entry;
        if (std::ranges::count(rays.pose.kept, child) > 0) {
            below.isKept = true;
            below.isLeftOut = false;
        }
        // The pose overrules a display switch of 0, but not 2, which was skipped above. A part it
        // hides ends the branch only when nothing is kept; otherwise the walk goes on, as a kept
        // part may lie further down.
        if (const auto shown = rays.pose.poses.shown.find(child); shown != rays.pose.poses.shown.end()) {
            if (!shown->second && rays.pose.kept.empty())
                continue;
            below.isLeftOut |= !shown->second;
            display = 1;
        }
        // A posed matrix replaces the part's own placement and, like it, is relative to the
        // parent.
        const auto posed = rays.pose.poses.matrices.find(child);
        below.part = child;
        below.toScene *= posed != rays.pose.poses.matrices.end()
                             ? posed->second
                             : placementMatrix(rays.source.parts.get(child)->placement);
        // Hiding is passed down, but whether something is a thing is judged anew for each part.
        below.hiddenLevel |= display == 0 || std::ranges::count(rays.pose.lifted, child) > 0;
        below.hiddenThing = below.hiddenLevel && isThing(rays.source, child);
        walk(rays, below, level + 1);
    }
    branch.end = int(rays.parts.size());
}

void listParts(RayScene &rays)
{
    rays.branches.resize(rays.source.parts.size());
    int display = 1;
    if (!isShown(rays.source, 0, display) || display == 0 || !rays.source.parts.get(rays.pose.root))
        return;
    RayPart top;
    top.part = rays.pose.root;
    top.toScene = stretchMatrix(rays.source, top.part);
    // The chain holds the root itself and all above it. It is run through backwards, so that the
    // root's own draw type and reflection come last and win.
    std::vector<int> above;
    for (int part = top.part; rays.source.parts.get(part); part = rays.source.parts.get(part)->parent)
        above.push_back(part);
    for (auto part = above.rbegin(); part != above.rend(); ++part)
        inherit(top, rays, *part);
    walk(rays, top, 0);
    // Parts above the root aren't walked, yet their range must hold everything that is listed.
    for (const int part : above)
        rays.branches[part].end = int(rays.parts.size());
}

void addModels(RayScene &rays, const RayScene *former)
{
    rays.models.resize(rays.source.models.size());
    const auto old = [&](size_t i) { return former && i < former->models.size() ? former->models[i] : nullptr; };
    // Models that are not shown at the moment are kept too: users go into a level and come back.
    for (size_t i = 0; i < rays.models.size(); ++i)
        if (const auto model = old(i); model && model->data == rays.source.models.ref(int(i)))
            rays.models[i] = model;
    std::vector<int> missing;
    for (const RayPart &part : rays.parts)
        if (!rays.models[part.model])
            missing.push_back(part.model);
    // Parts may share a model: 7, 3, 7 becomes 3, 7. Each is then built once, and no two tasks
    // write to the same slot.
    std::ranges::sort(missing);
    missing.erase(std::unique(missing.begin(), missing.end()), missing.end());
    tbb::parallel_for(size_t(0), missing.size(), [&](size_t i) {
        rays.models[missing[i]] = makeRayModel(rays.source.models.ref(missing[i]), old(missing[i]).get());
    });
}

std::shared_ptr<const RayModel> modelAsBuilt(const Ref<ModelData> &data, const RayPart &part, const RayScene *former)
{
    // Such a model belongs to one part, so the former one is looked up by part and not by model
    // index.
    const RayPart *before = former ? former->find(part.part) : nullptr;
    return before && before->shapes->data == data ? before->shapes
                                                  : makeRayModel(data, before ? before->shapes.get() : nullptr);
}

std::shared_ptr<RTCGeometryTy> place(const RayPart &part)
{
    const glm::mat4 matrix(part.toScene);
    const auto size = [](const glm::mat3 &m) { return glm::length(m[0]) + glm::length(m[1]) + glm::length(m[2]); };
    // Written as "not less than" so that NaN fails too. A part flattened to 1e-8 in one direction
    // has an inverse of about 1e8 there, above the limit, and gets no instance.
    if (!part.shapes->tree || !(size(matrix) + glm::length(matrix[3]) < Farthest) ||
        !(size(glm::inverse(glm::mat3(matrix))) < 1e7f))
        return nullptr;
    auto geometry = newGeometry(RTC_GEOMETRY_TYPE_INSTANCE);
    rtcSetGeometryInstancedScene(geometry.get(), part.shapes->tree.get());
    rtcSetGeometryTransform(geometry.get(), 0, RTC_FORMAT_FLOAT4X4_COLUMN_MAJOR, &matrix[0][0]);
    rtcSetGeometryMask(geometry.get(), part.mask());
    rtcCommitGeometry(geometry.get());
    return geometry;
}
} // namespace

bool isOfHouse(const SceneData &scene, int part)
{
    const PartData *data = scene.parts.get(part);
    const bool isBuilt = data && data->workId != -1;
    // Flags of -1 mean none and must be ruled out first, since -1 has every bit set. The climb
    // ends at the nearest part with the flag, or with null above the top.
    while (data && !(data->workFlags != -1 && data->workFlags & FittingFlag)) // a leaf belongs to its door
        data = scene.parts.get(data->parent);
    return isBuilt || data;
}

std::shared_ptr<const RayScene> makeRayScene(const SceneData &scene, const ScenePose &pose,
                                             const std::shared_ptr<const RayScene> &former)
{
    // Only these three tables and the pose matter here, so other changes to the scene give back
    // the former result.
    if (former && former->source.parts.isSame(scene.parts) && former->source.switches.isSame(scene.switches) &&
        former->source.models.isSame(scene.models) && former->pose == pose)
        return former;
    auto rays = std::make_shared<RayScene>();
    rays->source.parts = scene.parts;
    rays->source.switches = scene.switches;
    rays->source.models = scene.models;
    rays->pose = pose;
    listParts(*rays);
    addModels(*rays, former.get());

    for (RayPart &part : rays->parts) {
        const auto built = pose.asBuilt.find(part.part);
        part.shapes =
            built == pose.asBuilt.end() ? rays->models[part.model] : modelAsBuilt(built->second, part, former.get());
        part.normalsToScene = glm::mat3(normalMatrix(part.toScene));
        rays->masks |= part.shapes->masks;
        const RayPart *before = former ? former->find(part.part) : nullptr;
        // The instance holds the tree, the matrix and the mask, so it can be shared only while all
        // three are unchanged.
        const bool stays = before && before->shapes->tree == part.shapes->tree && before->toScene == part.toScene &&
                           before->mask() == part.mask();
        part.placed = stays ? before->placed : place(part);
    }
    // Places must agree as well as instances: if the second of three parts goes, the third gets
    // number 1, and the old tree would name the wrong part.
    if (former && std::ranges::equal(former->parts, rays->parts, {}, &RayPart::placed, &RayPart::placed)) {
        rays->tree = former->tree;
        return rays;
    }
    rays->tree = newRayTree();
    for (size_t i = 0; i < rays->parts.size(); ++i)
        if (rays->parts[i].placed)
            rtcAttachGeometryByID(rays->tree.get(), rays->parts[i].placed.get(), unsigned(i));
    // Committed before anyone else gets the scene, as it is only read from then on.
    rtcCommitScene(rays->tree.get());
    return rays;
}

const RayPart *RayScene::find(int part) const
{
    if (part < 0 || part >= int(branches.size()) || branches[part].first >= branches[part].end)
        return nullptr;
    // In depth-first order a listed part opens its own range. If something else stands there, the
    // part shows nothing itself and only parts below it do.
    const RayPart &first = parts[branches[part].first];
    return first.part == part ? &first : nullptr;
}

} // namespace engine
