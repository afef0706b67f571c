/*
 * Turns a chosen share of a scene into the tagged sections of a scene file. packScene writes the
 * head and the top part's blocks, then a SceneWriter walks the colors, textures, models and part
 * tree into nested records. Meshes and pictures appear there only as place numbers, handed out
 * when first met; their data follows in PICT and MESH sections in the order of those numbers. So
 * write() has to run once, before pictures() and meshes(), which read the tables it fills.
 */
#include "engine/files/meshcode.h"
#include "engine/files/recordfields.h"
#include "engine/files/scenecode.h"
#include "engine/render/parallel.h"

#include <unordered_map>

namespace engine
{

namespace
{
// Layout: the count, then for each block its id, its size and its bytes. A single block of 3 bytes
// takes 4 + 4 + 4 + 3 = 15 bytes. The numbers are copied straight from memory, so they have the
// byte order of the machine.
QByteArray packBlocks(const Blocks &blocks)
{
    QByteArray bytes;
    const auto number = [&](quint32 value) { bytes.append(reinterpret_cast<const char *>(&value), sizeof value); };
    number(quint32(blocks.size()));
    for (const auto &[id, data] : blocks) {
        number(quint32(id));
        number(quint32(data.size()));
        bytes += data;
    }
    return bytes;
}

// Wraps bare texture coordinates in a mesh without vertices, so that packMesh can store them like
// a whole mesh.
SurfaceMesh onlyCoordinates(const std::vector<Vec2> &coordinates)
{
    SurfaceMesh mesh;
    mesh.textureCoordinates = coordinates;
    return mesh;
}

class SceneWriter
{
public:
    SceneWriter(const SceneData &scene, const SceneContents &contents) : m_scene(scene), m_contents(contents) {}

    QByteArray write();
    using Known = std::function<bool(const void *)>;
    std::vector<FileSection> meshes(const Known &isKnown) const;
    std::vector<FileSection> pictures(const Known &isKnown) const;

private:
    void color(const ColorData &color);
    void texture(const TextureData &texture);
    void model(const ModelData &model);
    void shape(const ShapeData &shape);
    void body(const ShapeBody &body);
    void use(const TextureUse &use);
    void part(int index);
    void blocks(const char *tag, const Blocks &blocks);
    void document();

    int place(const SurfaceMesh *mesh);
    int place(const Ref<Picture> &picture);
    std::vector<int> partPlaces(const std::vector<int> &parts) const;

    // Exactly one of the two pointers is set. Both point into the scene, which has to stay alive
    // and unchanged until meshes() has run.
    struct Mesh {
        const SurfaceMesh *mesh; // null: only texture coordinates that a shape holds
        const std::vector<Vec2> *coordinates;
    };
    const SceneData &m_scene;
    const SceneContents &m_contents;
    RecordWriter m_out;
    std::vector<Mesh> m_meshes;
    // Keyed by address, with one numbering for whole meshes and bare coordinates, since both end
    // up in the MESH sections.
    std::unordered_map<const void *, int> m_meshPlaces;
    std::vector<Ref<Picture>> m_pictures;
    std::map<QByteArray, int> m_picturePlaces; // by digest
};

QByteArray SceneWriter::write()
{
    for (const int index : m_contents.colors.indices())
        color(*m_scene.colors.get(index));
    for (const int index : m_contents.textures.indices())
        texture(*m_scene.textures.get(index));
    for (const int index : m_contents.models.indices())
        model(*m_scene.models.get(index));
    // Only the first part is started here; part() reaches the others through their children. The
    // list of parts must not be empty.
    part(m_contents.parts.indices().front());
    if (m_contents.whole)
        document();
    return m_out.bytes();
}

void SceneWriter::blocks(const char *tag, const Blocks &blocks)
{
    for (const auto &[id, data] : blocks) {
        m_out.begin(tag);
        m_out(id, data);
        m_out.end();
    }
}

void SceneWriter::color(const ColorData &color)
{
    m_out.begin("COLR");
    m_out(color.name, color.record);
    blocks("BLCK", color.blocks);
    m_out.end();
}

void SceneWriter::texture(const TextureData &texture)
{
    m_out.begin("TXTR");
    m_out(place(texture.picture), texture);
    blocks("BLCK", texture.blocks);
    m_out.end();
}

void SceneWriter::model(const ModelData &model)
{
    m_out.begin("MODL");
    // A model without an attribute still gets a full set of default fields, and the flag before
    // them tells the two cases apart.
    const AttributeData *attribute = m_scene.attributes.get(model.attribute);
    m_out(model.name, attribute != nullptr, attribute ? *attribute : AttributeData());
    for (const Ref<ShapeData> &data : model.shapes)
        shape(*data);
    if (model.motion) {
        m_out.begin("MOTN");
        m_out(*model.motion);
        m_out.end();
    }
    m_out.end();
}

void SceneWriter::shape(const ShapeData &shape)
{
    m_out.begin("SHAP");
    m_out(shape.name, shape.placement, shape.option, shape.locks, shape.anchorUrl, shape.anchorText, shape.inlineUrl,
          shape.inlineNumber, m_contents.colors.of(shape.color));
    body(*shape.body);
    m_out.begin("WRAP");
    use(shape.texture);
    m_out.end();
    // A look can give both sections, one or none: its texture goes to FACE, its color to TINT.
    for (const auto &[face, look] : shape.faceLooks) {
        if (look.texture >= 0) {
            m_out.begin("FACE");
            m_out(face);
            use(look);
            m_out.end();
        }
        if (const int color = m_contents.colors.of(look.color); color >= 0) {
            m_out.begin("TINT"); // older versions pass over it
            m_out(face, color);
            m_out.end();
        }
    }
    // Unlike the face looks, these are written even when they have neither color nor texture, so
    // the places in them can be negative.
    for (const auto &[face, look] : shape.solidLooks) {
        m_out.begin("KEPT");
        m_out(face, m_contents.colors.of(look.color));
        use(look);
        m_out.end();
    }
    if (shape.plugin) {
        m_out.begin("PLUG");
        m_out(*shape.plugin);
        m_out.end();
    }
    blocks("BLCK", shape.blocks);
    m_out.end();
}

void SceneWriter::body(const ShapeBody &body)
{
    m_out.begin("BODY");
    m_out(body.kind, body.size);
    // A polyhedron refers to its mesh by place; the other kinds write their parameters in full.
    if (const auto *polyhedron = std::get_if<PolyhedronParameter>(&body.parameters))
        m_out(polyhedron->flags.smooth, polyhedron->flags.hideBackFaces, place(polyhedron->mesh.get()));
    else
        std::visit(
            [&](const auto &parameters) {
                // std::visit instantiates the lambda for every alternative, the polyhedron
                // included. Dropping the branch at compile time means that m_out need not be able
                // to write that type.
                if constexpr (!std::is_same_v<std::decay_t<decltype(parameters)>, PolyhedronParameter>)
                    m_out(parameters);
            },
            body.parameters);
    m_out.end();
}

// Writes into the record that the caller has opened, so the caller decides what stands before the
// texture's place. Without coordinates the TCRD section is missing altogether.
void SceneWriter::use(const TextureUse &use)
{
    m_out(m_contents.textures.of(use.texture));
    if (!use.coordinates)
        return;
    m_out.begin("TCRD");
    int own = -1;
    if (!use.coordinates->own.empty()) {
        // The address of the vector is the key, so coordinates shared by several uses are stored
        // once. An empty vector takes no place and leaves -1.
        const auto [found, isNew] = m_meshPlaces.try_emplace(&use.coordinates->own, int(m_meshes.size()));
        if (isNew)
            m_meshes.push_back({nullptr, &use.coordinates->own});
        own = found->second;
    }
    // The last flag says whether a part follows. No such flag is written here for the stretch,
    // which is left out when it is 1, so it has to stay the last item of the section.
    m_out(own, *use.coordinates, use.coordinates->part.has_value());
    if (use.coordinates->part)
        m_out(*use.coordinates->part);
    if (use.coordinates->stretch != Vec3(1))
        m_out(use.coordinates->stretch);
    m_out.end();
}

void SceneWriter::part(int index)
{
    const PartData &part = *m_scene.parts.get(index);
    // A part without an entry in the switches is written with the default ones.
    const PartSwitches *kept = m_scene.switches.get(index);
    const PartSwitches switches = kept ? *kept : PartSwitches();
    m_out.begin("PART");
    m_out(part.name, part.placement, m_contents.models.of(part.model), switches.display != 0, switches.locks,
          part.visibleGroup, part.layer, part.workId, part.workFlags, part.anchorUrl, part.anchorText, part.inlineUrl,
          part.inlineNumber, m_contents.textures.of(part.environmentMap), part.planSymbol, part.lightEffectLayer,
          partPlaces(part.litParts), part.poseTime, part.poseShown, part.gridLines, part.tcdn, part.ptpl,
          part.scriptLists);
    // The loop works on copies, because action and target are changed for the file while the scene
    // stays as it is.
    for (Sensor sensor : part.sensors) {
        if (sensor.target >= 0 && m_contents.parts.of(sensor.target) < 0)
            sensor.action = SensorAction::None; // its target stays behind
        sensor.target = m_contents.parts.of(sensor.target);
        m_out.begin("SENS");
        m_out(sensor);
        m_out.end();
    }
    if (const std::vector<int> route = partPlaces(part.route); !route.empty()) {
        m_out.begin("ROUT");
        m_out(route);
        m_out.end();
    }
    if (part.wizard) {
        m_out.begin("WIZD");
        m_out(*part.wizard);
        m_out.end();
    }
    if (m_contents.parts.of(index) > 0) { // those of the top part have sections of their own
        blocks("BLCK", part.blocks);
        blocks("HBLK", part.headerBlocks);
    }
    // A child outside the contents is passed over together with all that hangs below it. The
    // qualified name is needed because the local variable hides the method.
    for (const int child : part.children)
        if (m_contents.parts.of(child) >= 0)
            SceneWriter::part(child);
    m_out.end();
}

void SceneWriter::document()
{
    // The numbers may have gaps, so next() steps from one used index to the following one until it
    // returns a negative value. Lights that belong to a part are skipped.
    for (int index = m_scene.lights.next(0); index >= 0; index = m_scene.lights.next(index + 1)) {
        const LightData &light = *m_scene.lights.get(index);
        if (light.part >= 0)
            continue;
        m_out.begin("LIGT");
        m_out(light.name, light.on, light.shadowMode, light.record);
        m_out.end();
    }
    const DocumentData &document = *m_scene.document;
    const auto view = [&](bool registered, const CameraData &camera) {
        m_out.begin("VIEW");
        m_out(registered, camera);
        m_out.end();
    };
    // The document's current camera comes first, marked as not registered; the stored viewpoints
    // follow with the flag set.
    view(false, document.camera);
    for (int index = m_scene.viewpoints.next(0); index >= 0; index = m_scene.viewpoints.next(index + 1))
        view(true, *m_scene.viewpoints.get(index));
    for (int index = m_scene.leads.next(0); index >= 0; index = m_scene.leads.next(index + 1)) {
        const LeadData &lead = *m_scene.leads.get(index);
        m_out.begin("LEAD");
        // Part indices are turned into places on copies of the lists, as the scene is read-only
        // here.
        std::vector<PathAction> actions = lead.actions, stops = lead.stops;
        for (auto *list : {&actions, &stops})
            for (PathAction &action : *list)
                action.part = m_contents.parts.of(action.part);
        std::vector<BegunMotion> begun = lead.begun;
        for (BegunMotion &motion : begun)
            motion.part = m_contents.parts.of(motion.part);
        m_out(lead.type, actions, begun, stops);
        // Inside LEAD a VIEW starts with the duration of the key, not with the registered flag
        // that it has at the outer level.
        for (const Ref<LeadKey> &key : lead.keys) {
            m_out.begin("VIEW");
            m_out(key->duration, key->camera);
            m_out.end();
        }
        m_out.end();
    }
    m_out.begin("BACK");
    // A picture left over from a background no longer in use gets -1 and so is not stored on this
    // account.
    const bool inUse = document.background.kind != 0 || !document.background.path.isEmpty();
    m_out(document.background, inUse ? place(document.backPicture) : -1);
    // QColor::rgb() is always opaque, so black is written as 0xff000000 and 0 is free to mean an
    // invalid color.
    for (const QColor &color : document.backColors)
        m_out(color.isValid() ? qint32(color.rgb()) : 0);
    m_out.end();
    m_out.begin("GRID");
    m_out(document.gridLines, document.gridInterval, document.thicknesses, document.center, document.unitFactor);
    m_out.end();
}

// Keeps the order but drops parts outside the contents, so the result can be shorter than the
// input.
std::vector<int> SceneWriter::partPlaces(const std::vector<int> &parts) const
{
    std::vector<int> places;
    for (const int part : parts)
        if (const int place = m_contents.parts.of(part); place >= 0)
            places.push_back(place);
    return places;
}

// A null mesh or one without vertices gives -1. The place of a new mesh is the size of the list
// before it is added, which is its index there.
int SceneWriter::place(const SurfaceMesh *mesh)
{
    if (!mesh || mesh->vertices.empty())
        return -1;
    const auto [found, isNew] = m_meshPlaces.try_emplace(mesh, int(m_meshes.size()));
    if (isNew)
        m_meshes.push_back({mesh, nullptr});
    return found->second;
}

int SceneWriter::place(const Ref<Picture> &picture)
{
    if (!picture)
        return -1;
    // Pictures are compared by digest, not by address: two objects with the same digest share a
    // place, and only the first is kept.
    const auto [found, isNew] = m_picturePlaces.try_emplace(picture->digest, int(m_pictures.size()));
    if (isNew)
        m_pictures.push_back(picture);
    return found->second;
}

// One section for each place, in order. A mesh that isKnown accepts keeps its section, with the
// source set but no data, since leaving it out would shift the places after it.
std::vector<FileSection> SceneWriter::meshes(const Known &isKnown) const
{
    std::vector<FileSection> sections(m_meshes.size(), {"MESH", {}});
    // Each step touches only its own section, so no lock is needed. isKnown is called from several
    // threads at once and has to allow that.
    tbb::parallel_for(size_t(0), m_meshes.size(), [&](size_t i) {
        const Mesh &mesh = m_meshes[i];
        sections[i].source = mesh.mesh ? static_cast<const void *>(mesh.mesh) : mesh.coordinates;
        if (!isKnown(sections[i].source))
            sections[i].data = packMesh(mesh.mesh ? *mesh.mesh : onlyCoordinates(*mesh.coordinates));
    });
    return sections;
}

std::vector<FileSection> SceneWriter::pictures(const Known &isKnown) const
{
    std::vector<FileSection> sections;
    for (const Ref<Picture> &picture : m_pictures) {
        // The empty section holds the place, as for meshes.
        if (isKnown(picture.get())) {
            sections.push_back({"PICT", {}, false, picture.get()});
            continue;
        }
        RecordWriter out;
        out.begin("PICT");
        out(picture->name, picture->digest, picture->file);
        out.end();
        // JPEG and PNG data, told by their first bytes, are compressed already, so the flag in the
        // section is false for them and true for other formats.
        const bool isPacked = picture->file.startsWith("\xff\xd8") || picture->file.startsWith("\x89PNG");
        sections.push_back({"PICT", out.bytes(), !isPacked, picture.get()});
    }
    return sections;
}
} // namespace

// The tags that packScene gives out, in the same order; a new kind of section there belongs in
// this list too. The list is built on the first call and lives until the program ends.
const QList<QByteArray> &knownSections()
{
    static const QList<QByteArray> names{"HEAD", "HBLK", "TBLK", "SCEN", "PICT", "MESH"};
    return names;
}

// The contents must hold at least one part, and the first counts as the top one. Sections whose
// source isKnown accepted come back without data.
std::vector<FileSection> packScene(const SceneData &scene, const SceneContents &contents, const QString &comment,
                                   int saveOption, const std::function<bool(const void *)> &isKnown)
{
    const PartData &top = *scene.parts.get(contents.parts.indices().front());
    RecordWriter head;
    head.begin("HEAD");
    head(top.name, comment, saveOption);
    const ModelData *model = scene.models.get(top.model);
    // ATTR is present only when the top part has a model and that model has an attribute.
    if (const AttributeData *attribute = model ? scene.attributes.get(model->attribute) : nullptr) {
        head.begin("ATTR");
        head(*attribute);
        head.end();
    }
    head.end();

    SceneWriter writer(scene, contents);
    // A braced list is evaluated from left to right and in full before the loop below, so write()
    // has filled the mesh and picture tables by then.
    std::vector<FileSection> sections{{"HEAD", head.bytes(), false},
                                      {"HBLK", packBlocks(top.headerBlocks), false},
                                      {"TBLK", packBlocks(top.blocks), false},
                                      {"SCEN", writer.write()}};
    // The elements of an initializer list are const, so each list is taken by value and its
    // sections are then moved out of that copy.
    for (std::vector<FileSection> more : {writer.pictures(isKnown), writer.meshes(isKnown)})
        std::move(more.begin(), more.end(), std::back_inserter(sections));
    return sections;
}

} // namespace engine
