#include "engine/render/rayscene.h"

#include "engine/placement.h"
#include "engine/render/parallel.h"

#include <immintrin.h>
#include <set>
#include <unordered_map>

FastFloats::FastFloats() : m_before(_mm_getcsr()) { _mm_setcsr(m_before | 0x8040); }
FastFloats::~FastFloats() { _mm_setcsr(m_before); }

namespace
{
RTCDevice device()
{
    static const RTCDevice device = rtcNewDevice(nullptr);
    return device;
}
std::shared_ptr<RTCGeometryTy> newGeometry(RTCGeometryType type)
{
    return {rtcNewGeometry(device(), type), rtcReleaseGeometry};
}
std::shared_ptr<RTCSceneTy> newTree()
{
    const RTCScene tree = rtcNewScene(device());
    rtcSetSceneFlags(tree, RTC_SCENE_FLAG_CONTEXT_FILTER_FUNCTION);
    return {tree, rtcReleaseScene};
}

quint32 shapeMask(const ShapeData &shape)
{
    const quint32 groups = shape.option >> 24;
    return groups ? groups : NoGroup;
}

std::shared_ptr<RTCGeometryTy> trianglesOf(const DrawMesh &mesh, const glm::mat4 &toModel, quint32 mask)
{
    auto geometry = newGeometry(RTC_GEOMETRY_TYPE_TRIANGLE);
    auto *points = static_cast<float *>(rtcSetNewGeometryBuffer(geometry.get(), RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3,
                                                                3 * sizeof(float), mesh.vertices.size()));
    for (const DrawMesh::Vertex &vertex : mesh.vertices) {
        const glm::vec3 p(toModel * glm::vec4(vertex.position[0], vertex.position[1], vertex.position[2], 1));
        *points++ = p.x;
        *points++ = p.y;
        *points++ = p.z;
    }
    void *corners = rtcSetNewGeometryBuffer(geometry.get(), RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 3 * sizeof(quint32),
                                            mesh.triangles.size() / 3);
    memcpy(corners, mesh.triangles.data(), mesh.triangles.size() * sizeof(quint32));
    rtcSetGeometryMask(geometry.get(), mask);
    rtcCommitGeometry(geometry.get());
    return geometry;
}

std::shared_ptr<const std::vector<int>> facesOf(const DrawMesh &mesh)
{
    auto faces = std::make_shared<std::vector<int>>(mesh.triangles.size() / 3, 0);
    for (size_t face = 0; face < mesh.faces.size(); ++face)
        std::fill_n(faces->begin() + mesh.faces[face].firstTriangle, mesh.faces[face].triangles, int(face));
    return faces;
}

const RayShape *formerShape(const RayModel *former, size_t place, const ShapeData &shape, const DrawMesh &mesh)
{
    if (!former)
        return nullptr;
    const auto same = [&](const RayShape &old) {
        return old.data->body == shape.body && old.data->placement == shape.placement && shapeMask(*old.data) == shapeMask(shape) &&
               old.mesh->triangles.size() == mesh.triangles.size();
    };
    if (place < former->shapes.size() && same(former->shapes[place]))
        return &former->shapes[place];
    const auto found = std::find_if(former->shapes.begin(), former->shapes.end(), same);
    return found == former->shapes.end() ? nullptr : &*found;
}

std::shared_ptr<const RayModel> makeRayModel(const Ref<ModelData> &data, const RayModel *former)
{
    auto model = std::make_shared<RayModel>();
    model->data = data;
    model->shapes.resize(data->shapes.size());
    bool changed = !former || former->shapes.size() != data->shapes.size(), empty = true;
    for (size_t i = 0; i < data->shapes.size(); ++i) {
        RayShape &shape = model->shapes[i];
        const ShapeData &value = *data->shapes[i];
        Ref<DrawMesh> mesh = drawMesh(value);
        const RayShape *old = formerShape(former, i, value, *mesh);
        changed |= !old || old != &former->shapes[i];
        if (old)
            shape = *old;
        shape.data = data->shapes[i];
        shape.mesh = std::move(mesh);
        if (!old) {
            const glm::dmat4 placement = placementMatrix(value.placement);
            shape.toModel = glm::mat4(placement);
            shape.normalsToModel = glm::mat3(normalMatrix(placement));
            shape.mirrored = glm::determinant(glm::dmat3(placement)) < 0;
            shape.faces = facesOf(*shape.mesh);
            if (!shape.mesh->triangles.empty())
                shape.triangles = trianglesOf(*shape.mesh, shape.toModel, shapeMask(value));
        }
        empty &= !shape.triangles;
    }
    if (!changed) {
        model->tree = former->tree;
    } else if (!empty) {
        model->tree = newTree();
        for (size_t i = 0; i < model->shapes.size(); ++i)
            if (model->shapes[i].triangles)
                rtcAttachGeometryByID(model->tree.get(), model->shapes[i].triangles.get(), unsigned(i));
        rtcCommitScene(model->tree.get());
    }
    return model;
}

/// Lists the parts that show something, depth first.
class PartWalk
{
public:
    PartWalk(RayScene &result, const ScenePose &pose) : m_result(result), m_pose(pose)
    {
        m_result.below.assign(m_result.scene.parts.size(), {0, 0});
        const auto &lights = m_result.scene.lights;
        for (int i = lights.next(0); i >= 0; i = lights.next(i + 1))
            if (lights.get(i)->part >= 0)
                m_owners.insert(lights.get(i)->part);
        const PartSwitches *root = m_result.scene.switches.get(0);
        if (!root || root->display != 0)
            walk(pose.root, glm::dmat4(1.0), false, 0);
    }

private:
    void walk(int index, const glm::dmat4 &toScene, bool hidden, int level)
    {
        const PartData *part = m_result.scene.parts.get(index);
        if (!part || level > m_pose.depth || level > 1000)
            return;
        const int first = int(m_result.parts.size());
        if (m_owners.contains(index))
            m_result.lampOwners[index] = toScene;
        if (m_result.scene.models.get(part->model)) {
            RayPart &entry = m_result.parts.emplace_back();
            entry.part = index;
            entry.model = part->model;
            entry.toScene = toScene;
            entry.normalsToScene = glm::mat3(normalMatrix(toScene));
            entry.hiddenLevel = hidden;
        }
        for (int child : part->children) {
            const PartData *value = m_result.scene.parts.get(child);
            const PartSwitches *switches = m_result.scene.switches.get(child);
            const int display = switches ? switches->display : 1;
            if (!value || display == 2)
                continue;
            const glm::dmat4 placement = m_pose.placement ? m_pose.placement(child, *value) : placementMatrix(value->placement);
            walk(child, toScene * placement, hidden || display == 0, level + 1);
        }
        m_result.below[index] = {first, int(m_result.parts.size())};
    }
    RayScene &m_result;
    const ScenePose &m_pose;
    std::set<int> m_owners;
};

std::shared_ptr<RTCGeometryTy> place(const RayPart &part)
{
    const glm::mat4 matrix(part.toScene);
    if (!part.shapes->tree || !(std::abs(glm::determinant(glm::dmat3(part.toScene))) > 1e-12))
        return nullptr;
    auto geometry = newGeometry(RTC_GEOMETRY_TYPE_INSTANCE);
    rtcSetGeometryInstancedScene(geometry.get(), part.shapes->tree.get());
    rtcSetGeometryTransform(geometry.get(), 0, RTC_FORMAT_FLOAT4X4_COLUMN_MAJOR, &matrix[0][0]);
    rtcSetGeometryMask(geometry.get(), (part.hiddenLevel ? HiddenLevels : ShownParts));
    rtcCommitGeometry(geometry.get());
    return geometry;
}
} // namespace

std::shared_ptr<const RayScene> makeRayScene(const SceneData &scene, const ScenePose &pose, const RayScene *former)
{
    auto result = std::make_shared<RayScene>();
    result->scene = scene;
    result->root = pose.root;
    PartWalk(*result, pose);

    std::unordered_map<int, std::shared_ptr<const RayModel>> old, models;
    if (former)
        for (const RayPart &part : former->parts)
            old.emplace(part.model, part.shapes);
    std::vector<int> changedModels;
    for (const RayPart &part : result->parts) {
        auto &model = models[part.model];
        if (model)
            continue;
        const auto found = old.find(part.model);
        if (found != old.end() && found->second->data == scene.models.ref(part.model))
            model = found->second;
        else if (std::find(changedModels.begin(), changedModels.end(), part.model) == changedModels.end())
            changedModels.push_back(part.model);
    }
    std::vector<std::shared_ptr<const RayModel>> made(changedModels.size());
    tbb::parallel_for(size_t(0), changedModels.size(), [&](size_t i) {
        const auto found = old.find(changedModels[i]);
        made[i] = makeRayModel(scene.models.ref(changedModels[i]), found == old.end() ? nullptr : found->second.get());
    });
    for (size_t i = 0; i < made.size(); ++i)
        models[changedModels[i]] = made[i];

    bool changed = !former || former->parts.size() != result->parts.size();
    for (size_t i = 0; i < result->parts.size(); ++i) {
        RayPart &part = result->parts[i];
        part.shapes = models[part.model];
        const RayPart *before = former && i < former->parts.size() ? &former->parts[i] : nullptr;
        if (before && before->shapes->tree == part.shapes->tree && before->toScene == part.toScene && before->hiddenLevel == part.hiddenLevel) {
            part.placed = before->placed;
        } else {
            part.placed = place(part);
            changed = true;
        }
    }
    if (!changed) {
        result->tree = former->tree;
        return result;
    }
    result->tree = newTree();
    for (size_t i = 0; i < result->parts.size(); ++i)
        if (result->parts[i].placed)
            rtcAttachGeometryByID(result->tree.get(), result->parts[i].placed.get(), unsigned(i));
    rtcCommitScene(result->tree.get());
    return result;
}
