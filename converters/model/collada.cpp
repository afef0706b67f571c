/*
 * Builds an Assimp scene from a model, exports it as COLLADA text and then corrects that text.
 * Materials, meshes and views are converted in the order of their lists, because meshes refer to
 * materials, and the text to views, by index. Pictures join the same file list as the document,
 * whose entry is reserved in front. All Assimp objects are created with new and end up owned by
 * the scene. Views travel under plain numbered names, which withViews() replaces by the real ones
 * after the export.
 */
#include "converters/model/textures.h"
#include "engine/views/projection.h"

#include <assimp/Exporter.hpp>
#include <assimp/scene.h>

using namespace engine;
using namespace Qt::StringLiterals;

namespace converters
{

namespace
{
// Lengths in the model are millimetres; positions of vertices and nodes are multiplied by this.
constexpr float Metres = 0.001f;

aiString textOf(const QString &text) { return aiString(text.toStdString()); }

/// Hands the objects over to a list of Assimp's, which deletes them.
template <class T> void handOver(const std::vector<T *> &objects, T **&list, unsigned &count)
{
    count = unsigned(objects.size());
    list = objects.empty() ? nullptr : new T *[count];
    std::ranges::copy(objects, list);
}

aiMaterial *materialOf(const RenderScene &scene, int index, Files &files)
{
    const RenderMaterial &source = scene.materials[index];
    auto *material = new aiMaterial;
    // The three last parameters match what a colour's AI_MATKEY macro expands to: key, type and
    // number.
    const auto addColour = [&](const Color3 &c, const char *key, unsigned type, unsigned number) {
        const aiColor4D colour(float(c.r), float(c.g), float(c.b), 1);
        material->AddProperty(&colour, 1, key, type, number);
    };
    const aiString name = textOf(u"material%1"_s.arg(index));
    material->AddProperty(&name, AI_MATKEY_NAME);
    addColour(source.color.base, AI_MATKEY_COLOR_DIFFUSE);
    addColour(source.color.specular, AI_MATKEY_COLOR_SPECULAR);
    addColour(source.color.emission, AI_MATKEY_COLOR_EMISSIVE);
    // A highlight of 0 gives a shininess of 5, 0.5 gives 65 and 1 gives 125.
    const float opacity = float(source.color.opacity), shininess = 5 + 120 * float(source.color.highlight);
    material->AddProperty(&shininess, 1, AI_MATKEY_SHININESS);
    const Texture texture = addTexture(files, scene, source);
    const aiString path = textOf(texture.path);
    if (path.length > 0)
        material->AddProperty(&path, AI_MATKEY_TEXTURE_DIFFUSE(0));
    // The picture's alpha already contains the material's opacity, so writing AI_MATKEY_OPACITY as
    // well would apply it twice.
    if (texture.clear) {
        material->AddProperty(&path, AI_MATKEY_TEXTURE_OPACITY(0));
    } else if (opacity < 1) {
        addColour({1, 1, 1}, AI_MATKEY_COLOR_TRANSPARENT);
        material->AddProperty(&opacity, 1, AI_MATKEY_OPACITY);
    }
    return material;
}

aiMesh *meshOf(const RenderMesh &source, size_t index)
{
    auto *mesh = new aiMesh;
    mesh->mName = textOf(u"mesh%1"_s.arg(index));
    mesh->mMaterialIndex = source.material;
    mesh->mPrimitiveTypes = aiPrimitiveType_TRIANGLE;
    mesh->mNumVertices = unsigned(source.vertices.size());
    mesh->mNumUVComponents[0] = 2;
    // Three separate arrays, since the mesh deletes each of them.
    for (aiVector3D **list : {&mesh->mVertices, &mesh->mNormals, &mesh->mTextureCoords[0]})
        *list = new aiVector3D[mesh->mNumVertices];
    for (unsigned i = 0; i < mesh->mNumVertices; ++i) {
        const auto &[p, n, t] = source.vertices[i];
        mesh->mVertices[i] = aiVector3D(p[0], p[1], p[2]) * Metres;
        mesh->mNormals[i] = {n[0], n[1], n[2]};
        mesh->mTextureCoords[0][i] = {t[0], t[1], 0};
    }
    mesh->mNumFaces = unsigned(source.triangles.size() / 3);
    mesh->mFaces = new aiFace[mesh->mNumFaces];
    for (size_t i = 0; i < mesh->mNumFaces; ++i) {
        const quint32 *corners = &source.triangles[3 * i];
        mesh->mFaces[i].mNumIndices = 3;
        // Each face deletes its own indices, so they cannot point into the source's list.
        mesh->mFaces[i].mIndices = new unsigned[3]{corners[0], corners[1], corners[2]};
    }
    return mesh;
}

aiNode *nodeAt(const QString &name, const glm::mat3 &axes = glm::mat3(1), const glm::vec3 &place = glm::vec3(0))
{
    auto *node = new aiNode;
    node->mName = textOf(name);
    // glm counts columns first and Assimp rows first, hence the swapped indices. The place goes
    // into the fourth column: 2000 mm along X becomes 2. The last row keeps the 0, 0, 0, 1 of a
    // new node.
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 4; ++column)
            node->mTransformation[row][column] = column < 3 ? axes[column][row] : place[row] * Metres;
    return node;
}

/// Assimp makes ids of names, and breaks the file with those that are not ASCII. So views get their names afterwards.
const QByteArray ViewId = "view", OfCamera = "-camera";
QString viewId(size_t number) { return QString::fromLatin1(ViewId) + QString::number(number); }

/// Gives the views their names. Assimp writes the angles of perspective cameras; for a parallel one it got half of the
/// width in their place. All in one way through the text, which may have hundreds of megabytes.
QByteArray withViews(const QByteArray &text, const std::vector<CameraData> &views)
{
    QByteArray whole;
    qsizetype done = 0;
    // Copies the text not yet taken, from `done` to `end`. Moving `done` on without it drops what
    // lies between.
    const auto copyUpTo = [&](qsizetype end) {
        whole += QByteArrayView(text).sliced(done, end - done);
        done = end;
    };
    const QByteArray before = "id=\"" + ViewId, between = "\" name=\"", after = "</camera>";
    whole.reserve(text.size() + 200 * qsizetype(views.size()));
    // Only ids made by viewId() begin this way; a new node name starting with "view" would be
    // taken for an index into `views`.
    for (qsizetype at = 0; (at = text.indexOf(before, at)) >= 0;) {
        at += before.size();
        const QByteArray rest = text.mid(at, text.indexOf('"', at) - at); // "12" or "12-camera"
        // "12-camera" loses its 7 last characters and gives 12; a node's "12" is read as it is.
        const size_t number = rest.chopped(rest.endsWith(OfCamera) ? OfCamera.size() : 0).toULongLong();
        copyUpTo(at + rest.size() + between.size());
        // Control characters go, as XML forbids most of them, and escaping keeps a quote or "&"
        // from breaking the attribute.
        whole += QString(views[number].view.name).removeIf([](QChar c) { return c < u' '; }).toHtmlEscaped().toUtf8();
        // Skips the numbered name, up to its closing quote.
        done = text.indexOf('"', done);
        if (rest.endsWith(OfCamera) && views[number].projection == ParallelView) {
            const qsizetype end = text.indexOf(after, done);
            // Both the opening and the closing tag end in "perspective>", so one replacement
            // changes the pair.
            whole += text.mid(done, end - done).replace("perspective>", "orthographic>").replace("xfov", "xmag");
            done = end;
        }
    }
    copyUpTo(text.size());
    return whole;
}

void addViews(const Model &model, aiScene &scene, std::vector<aiNode *> &nodes)
{
    std::vector<aiCamera *> cameras;
    for (const CameraData &source : model.views) {
        const View &view = source.view;
        const QString name = viewId(cameras.size());
        const ViewAxes axes = viewAxes(view);
        // A camera looks along its own -Z, so the third axis is the reverse of forward.
        nodes.push_back(nodeAt(name, glm::dmat3(axes.right, axes.up, -axes.forward), view.eye));
        aiCamera &camera = *cameras.emplace_back(new aiCamera);
        // Assimp finds a camera's node by the name they share.
        camera.mName = textOf(name);
        camera.mLookAt = {0, 0, -1};
        // For a parallel view 8000 mm wide this is 4. The turn to radians below is undone by the
        // exporter, so 4 reaches the file.
        const double width = source.projection == ParallelView ? source.width / 2 * Metres : view.fieldOfView;
        camera.mHorizontalFOV = float(glm::radians(width));
        camera.mAspect = float(source.width / source.height);
        camera.mClipPlaneNear = 0.05f;
    }
    handOver(cameras, scene.mCameras, scene.mNumCameras);
}
} // namespace

Files colladaFiles(const Model &model, const QString &fileName)
{
    // Reserves the first entry for the document; materialOf() appends pictures behind it.
    Files files{{fileName, {}}};
    // Its destructor deletes the materials, meshes, cameras and nodes handed over below.
    aiScene scene;
    std::vector<aiMaterial *> materials;
    for (int i = 0; i < int(model.scene.materials.size()); ++i)
        materials.push_back(materialOf(model.scene, i, files));
    handOver(materials, scene.mMaterials, scene.mNumMaterials);
    std::vector<aiMesh *> meshes;
    for (const RenderMesh &mesh : model.scene.meshes)
        meshes.push_back(meshOf(mesh, meshes.size()));
    handOver(meshes, scene.mMeshes, scene.mNumMeshes);

    aiNode *house = nodeAt(u"model"_s);
    house->mNumMeshes = scene.mNumMeshes;
    house->mMeshes = new unsigned[scene.mNumMeshes];
    std::iota(house->mMeshes, house->mMeshes + scene.mNumMeshes, 0u);
    // North as an angle clockwise from +Y: at 90 degrees s is 1 and c is 0, so the node's Y axis
    // becomes (1, 0, 0), which is +X.
    const float angle = float(glm::radians(model.north)), s = std::sin(angle), c = std::cos(angle);
    std::vector nodes{house, nodeAt(u"north"_s, {c, -s, 0, s, c, 0, 0, 0, 1})}; // its Y points north
    addViews(model, scene, nodes);
    // Assimp's Y is up. From this very turn of the root it writes "Z_UP", and leaves the numbers as they are.
    scene.mRootNode = nodeAt(u"scene"_s, {1, 0, 0, 0, 0, -1, 0, 1, 0});
    scene.mRootNode->addChildren(unsigned(nodes.size()), nodes.data());

    Assimp::Exporter exporter;
    const aiExportDataBlob *blob = meshes.empty() ? nullptr : exporter.ExportToBlob(&scene, "collada");
    if (!blob)
        return {};
    // Shares the exporter's memory without a copy, so `exporter` must live until withViews() has
    // built its own text.
    const auto text = QByteArray::fromRawData(static_cast<const char *>(blob->data), qsizetype(blob->size));
    files[0].second = withViews(text, model.views);
    return files;
}

} // namespace converters
