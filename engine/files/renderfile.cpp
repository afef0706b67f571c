/*
 * Writes the scene for the ray tracer as a container of sections and reads it back, one record to
 * a section. What a file has once goes through singleSections in both directions, while pictures
 * and meshes get a section each, in the order that their places refer to. Reading first collects
 * the sections and then checks the places that materials, meshes and the background refer to.
 */
#include "engine/files/renderfile.h"

#include "engine/files/container.h"
#include "engine/files/recordfields.h"

namespace engine
{

template <class IO, Of<RenderMaterial> T> void fields(IO &io, T &m)
{
    // Materials lie in a list without lengths of their own, so a field added here would shift all
    // that follow the first one in files already written.
    io(m.color, m.picture, m.flags, m.reflection, m.opacityBeneath, m.drawnAs);
}
template <class IO, Of<LightData> T> void fields(IO &io, T &l) { io(l.name, l.on, l.shadowMode, l.record, l.part); }

namespace
{
/// Each section is one record of its name. Calls section(name, fields…) for those that a file has once.
void singleSections(auto &scene, auto &&section)
{
    section("CAMR", scene.camera, scene.width, scene.height, scene.upright, scene.nearClip, scene.farClip);
    section("LIGT", scene.lights);
    section("MATL", scene.materials);
    section("BACK", scene.backColor, scene.backPicture, scene.backFit, scene.landHeight);
}

template <class T> QByteArray bytesOf(const std::vector<T> &values)
{
    // No copy: the result looks into the vector and must not outlive it.
    return QByteArray::fromRawData(reinterpret_cast<const char *>(values.data()), qsizetype(values.size() * sizeof(T)));
}
template <class T> std::vector<T> valuesOf(const QByteArray &bytes, size_t together)
{
    // With quint32 and 3 together, 24 bytes are two triangles and 16 bytes a fault.
    if (bytes.size() % (sizeof(T) * together) != 0)
        throw FileFault();
    std::vector<T> values(bytes.size() / sizeof(T));
    std::copy(bytes.begin(), bytes.end(), reinterpret_cast<char *>(values.data()));
    return values;
}

RenderMesh meshOf(Record &record)
{
    RenderMesh mesh;
    QByteArray vertices, triangles;
    record(mesh.material, mesh.mark, mesh.shadows.noShadowOnOthers, mesh.shadows.noShadowOnSelf, mesh.built, vertices,
           triangles);
    // The same bytes once more as plain floats, just to find an infinity or NaN in them.
    const std::vector<float> numbers = valuesOf<float>(vertices, 1);
    mesh.vertices = valuesOf<DrawMesh::Vertex>(vertices, 1);
    mesh.triangles = valuesOf<quint32>(triangles, 3);
    if (!std::all_of(numbers.begin(), numbers.end(), [](float number) { return std::isfinite(number); }) ||
        !std::all_of(mesh.triangles.begin(), mesh.triangles.end(), [&](quint32 i) { return i < mesh.vertices.size(); }))
        throw FileFault();
    return mesh;
}

void check(int place, int least, size_t count)
{
    // With three pictures and least -1, the places -1 to 2 pass.
    if (place < least || place >= int(count))
        throw FileFault();
}
} // namespace

QByteArray packRenderFile(const RenderScene &scene)
{
    std::vector<FileSection> sections;
    const auto add = [&](const char *name, const auto &...values) {
        RecordWriter out;
        out.begin(name);
        out(values...);
        out.end();
        sections.push_back({name, out.bytes()});
    };
    singleSections(scene, add);
    for (const Ref<Picture> &picture : scene.pictures)
        add("PICT", picture->name, picture->digest, picture->file);
    for (const RenderMesh &mesh : scene.meshes)
        add("MESH", mesh.material, mesh.mark, mesh.shadows.noShadowOnOthers, mesh.shadows.noShadowOnSelf, mesh.built,
            bytesOf(mesh.vertices), bytesOf(mesh.triangles));
    return packContainer(RenderContainer, std::move(sections));
}

RenderScene readRenderFile(QIODevice &device)
{
    const QList<QByteArray> known{"CAMR", "LIGT", "MATL", "BACK", "PICT", "MESH"};
    const ContainerTable table(device, 0, RenderContainer, known);
    RenderScene scene;
    for (const SectionEntry &section : table.sections()) {
        if (!known.contains(QByteArray(section.name, 4)))
            continue;
        // Must stay alive for this round, as the record looks into it.
        const QByteArray data = unpackSection(section, table.stored(device, section));
        QByteArrayView bytes = data;
        Record record = Record::take(bytes);
        // Goes through all four lists, but only the one with this section's name reads from the
        // record.
        singleSections(scene, [&](const char *name, auto &...values) {
            if (section.is(name))
                record(values...);
        });
        if (section.is("MESH")) {
            scene.meshes.push_back(meshOf(record));
        } else if (section.is("PICT")) {
            QString name;
            // The digest is read to get to the file behind it.
            QByteArray digest, file;
            record(name, digest, file);
            scene.pictures.push_back(std::make_shared<const Picture>(name, file));
        }
    }
    // Refuses a file without CAMR too, since both sizes then stay 0.
    if (scene.width < 1 || scene.height < 1)
        throw FileFault();
    // Only behind the loop, because a section may refer to one that comes after it.
    check(scene.backPicture, -1, scene.pictures.size());
    for (const RenderMaterial &material : scene.materials) {
        check(material.picture, -1, scene.pictures.size());
        check(material.reflection, -1, scene.pictures.size());
    }
    for (const RenderMesh &mesh : scene.meshes)
        check(mesh.material, 0, scene.materials.size());
    return scene;
}

} // namespace engine
