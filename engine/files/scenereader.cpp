/*
 * Turns the container of a model file into a SceneFile. unpackScene loads the stored sections one
 * after the other, unpacks them in parallel and collects the results in the order of the file, so
 * that the numbers of pictures and meshes hold. Then SceneReader goes through the records of SCEN
 * and fills the scene's tables, where a record's number is its place among those of its kind.
 * Colours, textures and models must therefore come before what refers to them; references to parts
 * wait until all parts are known. Damage anywhere ends the reading with a FileFault.
 */
#include "engine/data/links.h"
#include "engine/data/shapekinds.h"
#include "engine/files/meshcode.h"
#include "engine/files/recordfields.h"
#include "engine/files/scenecode.h"
#include "engine/render/parallel.h"
#include "platform/largememory.h"

#include <QFileInfo>
#include <QHash>
#include <QImage>
#include <optional>

namespace engine
{

namespace
{
// Takes temporaries and moved values only: for a named one T would be a reference. The result is
// const, so a later change needs a copy and a new entry in the table.
template <class T> Ref<T> shared(T &&value) { return std::make_shared<const T>(std::move(value)); }

/// Section SCEN with the pictures and meshes that it refers to.
class SceneReader
{
public:
    // Both lists must be complete before read(), which looks up numbers in them.
    std::vector<Ref<Picture>> pictures;
    std::vector<Ref<SurfaceMesh>> meshes;

    void read(QByteArrayView bytes, SceneFile &file);

private:
    void color(Record record);
    void texture(Record record);
    int colorOf(const TextureData &texture);
    void model(Record record);
    Ref<ShapeData> shape(Record record);
    Ref<ShapeBody> body(Record record);
    TextureUse use(Record &record);
    void parts(Record top);
    std::vector<Record> part(Record record, int index, int parent);
    void light(Record record);
    void lead(Record record);
    void checkParts() const;

    // The count is the place of the new value and afterwards that of the next one.
    template <class T> static void append(Table<T> &table, int &count, T &&value)
    {
        table.set(count++, shared(std::move(value)));
    }
    // Accepts -1 for none and places below the count. As the counts grow while reading, a
    // reference to something further on in the file fails: with two colours so far, -1, 0 and 1
    // pass.
    static int checked(int place, int count)
    {
        if (place < -1 || place >= count)
            throw FileFault();
        return place;
    }
    // The direction may be off unit length by a thousandth, for rounding; a zero vector fails.
    static void check(const CameraData &camera)
    {
        if (std::abs(glm::length(camera.view.direction) - 1) > 1e-3 || camera.view.fieldOfView <= 0)
            throw FileFault();
    }
    // Null stands for place -1; other places outside the list throw.
    template <class T> static Ref<T> at(const std::vector<Ref<T>> &list, int place)
    {
        return checked(place, int(list.size())) < 0 ? nullptr : list[place];
    }
    // A second block with the same id replaces the first.
    static void block(Record &record, Blocks &blocks)
    {
        int id = 0;
        QByteArray data;
        record(id, data);
        blocks[id] = data;
    }

    // Set by read() and of use only as long as its SceneFile lives.
    SceneData *m_scene = nullptr;
    int m_colors = 0, m_textures = 0, m_models = 0, m_attributes = 0, m_parts = 0, m_lights = 0, m_viewpoints = 0;
    int m_leads = 2;          // walk paths are numbered behind the two other lists of views
    std::vector<int> m_plain; // by texture: the colour that it stands for, else -1
    // Shapes with equal bodies or texture coordinates share them.
    QHash<QByteArrayView, Ref<ShapeBody>> m_bodies;
    // The keys of both tables own nothing: they look into the bytes given to read(), which must
    // outlast the lookups.
    QHash<QByteArrayView, Ref<TextureCoordinates>> m_coordinates;
};

void SceneReader::read(QByteArrayView bytes, SceneFile &file)
{
    m_scene = &file.scene;
    std::optional<DocumentData> document;
    while (!bytes.isEmpty()) {
        Record record = Record::take(bytes);
        if (record.is("COLR"))
            color(record);
        else if (record.is("TXTR"))
            texture(record);
        else if (record.is("MODL"))
            model(record);
        else if (record.is("PART")) {
            // One part at the top; the others lie inside it and are found by parts().
            if (m_parts > 0)
                throw FileFault();
            parts(record);
        } else if (record.is("LIGT"))
            light(record);
        else if (record.is("LEAD"))
            lead(record);
        else if (record.is("VIEW")) {
            // A registered camera joins the viewpoints. Any other one is the camera of the
            // document, and its record brings the document into being: BACK and GRID count only
            // behind it, and without it the file isn't a whole scene.
            bool registered = false;
            CameraData camera;
            record(registered, camera);
            check(camera);
            if (registered)
                append(m_scene->viewpoints, m_viewpoints, std::move(camera));
            else
                (document ? *document : document.emplace()).camera = camera;
        } else if (record.is("BACK") && document) {
            int picture = -1;
            record(document->background, picture);
            document->backPicture = at(pictures, picture);
            for (QColor &color : document->backColors) {
                // 0 stands for no colour and gives an invalid QColor; black needs another bit set,
                // as in 0xff000000.
                quint32 rgb = 0;
                record(rgb);
                color = rgb ? QColor(rgb) : QColor();
            }
        } else if (record.is("GRID") && document)
            record(document->gridLines, document->gridInterval, document->thicknesses, document->center,
                   document->unitFactor);
    }
    // Parts and colours are indispensable; a document also needs a unit factor above 0.
    if (m_parts == 0 || m_colors == 0 || (document && document->unitFactor <= 0))
        throw FileFault();
    // Not earlier, as LEAD records behind the parts refer to them too.
    checkParts();
    file.whole = document.has_value();
    if (document)
        m_scene->document = shared(std::move(*document));
}

void SceneReader::color(Record record)
{
    ColorData color;
    record(color.name, color.record);
    for (Record inner; record.next(inner);)
        if (inner.is("BLCK"))
            block(inner, color.blocks);
    append(m_scene->colors, m_colors, std::move(color));
}

void SceneReader::texture(Record record)
{
    TextureData texture;
    int picture = -1;
    record(picture, texture);
    texture.picture = at(pictures, picture);
    for (Record inner; record.next(inner);)
        if (inner.is("BLCK"))
            block(inner, texture.blocks);
    // Before the append, which moves the texture away. The texture keeps its place even if it is
    // only a colour, so that the numbers in the file still fit.
    m_plain.push_back(colorOf(texture));
    append(m_scene->textures, m_textures, std::move(texture));
}

/// In older files the colour of a face is a small picture that shows nothing else. -1 for all other textures.
int SceneReader::colorOf(const TextureData &texture)
{
    constexpr int Largest = 8;
    const QSize size = texture.picture ? texture.picture->size() : QSize();
    // The size is empty without a picture. Blocks or other mapping flags mean that the texture
    // holds more than a colour could keep.
    if (size.isEmpty() || std::max(size.width(), size.height()) > Largest || !texture.blocks.empty() ||
        texture.mapping.flags != TextureShaded)
        return -1;
    // One format without alpha, so that the comparison below is about colours alone.
    const QImage picture = texture.picture->image().convertToFormat(QImage::Format_RGB32);
    if (picture.isNull())
        return -1;
    const QColor shown = picture.pixelColor(0, 0);
    // The picture is plain if filling a copy with its first pixel changes nothing.
    QImage plain = picture;
    plain.fill(shown);
    if (picture != plain)
        return -1;

    const Color3 base{shown.redF(), shown.greenF(), shown.blueF()};
    const TextureSurface &surface = texture.surface;
    // Named like the picture without its last suffix: "red.dark.png" gives "red.dark".
    const ColorData color{QFileInfo(texture.picture->name).completeBaseName(),
                          {base, base, texture.specular, texture.emission, surface.opacity, surface.refraction,
                           surface.mirror, texture.highlight, surface.mirror > 0},
                          {}};
    const auto isIt = [&](const ColorData &known) {
        // The base is compared roughly and the rest exactly. A known red of 0.5 is 127.5 steps,
        // half a step from a pixel of 128, and matches; a whole step is too much. The known dark
        // colour is overwritten and so doesn't count.
        ColorRecord record = known.record; // whose base the picture shows in 256 steps
        const Vec3 apart = 255.0 * (Vec3(record.base.r, record.base.g, record.base.b) - Vec3(base.r, base.g, base.b));
        record.dark = record.base = base;
        return known.name == color.name && record == color.record && glm::length(apart) < 1;
    };
    for (int known = 0; known < m_colors; ++known)
        if (isIt(*m_scene->colors.get(known)))
            return known;
    // Takes the next place among the colours. A COLR record behind such a texture would get a
    // higher number than its place in the file.
    append(m_scene->colors, m_colors, ColorData(color));
    return m_colors - 1;
}

void SceneReader::model(Record record)
{
    ModelData model;
    AttributeData attribute;
    bool hasAttribute = false;
    record(model.name, hasAttribute, attribute);
    if (hasAttribute) {
        // Before the append, which counts on.
        model.attribute = m_attributes;
        append(m_scene->attributes, m_attributes, std::move(attribute));
    }
    for (Record inner; record.next(inner);) {
        if (inner.is("SHAP"))
            model.shapes.push_back(shape(inner));
        else if (inner.is("MOTN")) {
            MotionData motion;
            inner(motion);
            model.motion = shared(std::move(motion));
        }
    }
    append(m_scene->models, m_models, std::move(model));
}

Ref<ShapeData> SceneReader::shape(Record record)
{
    ShapeData shape;
    record(shape.name, shape.placement, shape.option, shape.locks, shape.anchorUrl, shape.anchorText, shape.inlineUrl,
           shape.inlineNumber, shape.color);
    // Colours made from textures count here as well, since they stand in the same table.
    checked(shape.color, m_colors);
    for (Record inner; record.next(inner);) {
        if (inner.is("BODY"))
            shape.body = body(inner);
        else if (inner.is("WRAP"))
            shape.texture = use(inner);
        else if (inner.is("FACE")) {
            int face = 0;
            inner(face);
            // The face number is read first and use() goes on behind it in the same record. Only
            // the texture half of the look is assigned, so a colour from a TINT record stays.
            static_cast<TextureUse &>(shape.faceLooks[face]) = use(inner);
        } else if (inner.is("TINT")) {
            int face = 0, color = -1;
            inner(face, color);
            // Leaves a texture from a FACE record alone, whichever of the two comes first.
            shape.faceLooks[face].color = checked(color, m_colors);
        } else if (inner.is("KEPT")) {
            int face = 0, color = -1;
            inner(face, color);
            // The fields of the use follow the colour, so this must be read after both numbers.
            shape.solidLooks[face] = {use(inner), checked(color, m_colors)};
        } else if (inner.is("PLUG")) {
            PluginData plugin;
            inner(plugin);
            shape.plugin = shared(std::move(plugin));
        } else if (inner.is("BLCK"))
            block(inner, shape.blocks);
    }
    // Also keeps the access to the body below from meeting null.
    if (!shape.body)
        throw FileFault();
    // Behind the loop, when the looks are complete. If texture 4 stands for colour 2, the look
    // loses texture, coordinates and any tint and becomes colour 2.
    for (auto &[face, look] : shape.faceLooks)
        if (const int color = look.texture < 0 ? -1 : m_plain[look.texture]; color >= 0)
            look = {{}, color};
    // Other shapes may share the body, so this one gets its own with the size of its placement
    // instead of a change to the shared one.
    if (shape.body->kind == ShapeKind::Roof && shape.body->size != shape.placement.scale) // of an older file
        shape.body = std::make_shared<ShapeBody>(shape.body->kind, shape.body->parameters, shape.placement.scale);
    return shared(std::move(shape));
}

Ref<ShapeBody> SceneReader::body(Record record)
{
    // The key is the fixed fields as bytes and must be taken before reading, which shortens them.
    // The reference stays good because nothing else is inserted until it is filled at the end.
    Ref<ShapeBody> &known = m_bodies[record.fixed()];
    if (known)
        return known;
    ShapeKind kind = ShapeKind::Polyhedron;
    Vec3 size;
    record(kind, size);
    // Not those of a new shape: what a file lacks stays empty.
    ShapeParameters parameters =
        std::visit([]<class P>(const P &) { return ShapeParameters(P()); }, rowOf(kind).parameters);
    // A polyhedron names its mesh by number, which must be looked up; the other kinds read their
    // parameters directly.
    if (auto *polyhedron = std::get_if<PolyhedronParameter>(&parameters)) {
        int mesh = -1;
        record(polyhedron->flags.smooth, polyhedron->flags.hideBackFaces, mesh);
        polyhedron->mesh = at(meshes, mesh);
        // Number -1 gives an empty mesh, so that a polyhedron read here has no null mesh.
        if (!polyhedron->mesh)
            polyhedron->mesh = std::make_shared<const SurfaceMesh>();
    } else
        std::visit(
            [&](auto &values) {
                if constexpr (!std::is_same_v<std::decay_t<decltype(values)>, PolyhedronParameter>)
                    record(values);
            },
            parameters);
    return known = std::make_shared<const ShapeBody>(kind, std::move(parameters), size);
}

// The record comes by reference, because callers have read fields before those of the use. Of
// several TCRD records the last one counts.
TextureUse SceneReader::use(Record &record)
{
    TextureUse use;
    record(use.texture);
    checked(use.texture, m_textures);
    for (Record inner; record.next(inner);) {
        if (!inner.is("TCRD"))
            continue;
        // Looked up by the unread bytes, as with the bodies, so equal coordinates are built once.
        Ref<TextureCoordinates> &known = m_coordinates[inner.fixed()];
        if (!known) {
            TextureCoordinates coordinates;
            int own = -1;
            bool toPart = false;
            inner(own, coordinates, toPart);
            // These fields are in the record only if the flag says so; reading them regardless
            // would take those of the stretch.
            if (toPart)
                inner(coordinates.part.emplace());
            inner(coordinates.stretch);
            // Coordinates of the shape's own are kept as a mesh, of which only the texture
            // coordinates are taken.
            if (const Ref<SurfaceMesh> mesh = at(meshes, own))
                coordinates.own = mesh->textureCoordinates;
            known = shared(std::move(coordinates));
        }
        use.coordinates = known;
    }
    return use;
}

void SceneReader::parts(Record top)
{
    // The top has depth 0, so depth 2000 still passes and 2001 is a fault.
    constexpr int Deepest = 2000; // boxes, drawing and saving go down the tree on the stack
    struct Open {
        Record record;
        int parent, depth;
    };
    // A stack of records still to be read replaces recursion. Parts are numbered on the way down:
    // a top with A and B, where A holds C, gives top 0, A 1, C 2 and B 3. References to parts in
    // the file mean these numbers.
    std::vector<Open> open{{top, -1, 0}};
    std::vector<std::vector<int>> children;
    while (!open.empty()) {
        // A copy, as the entry is gone after the pop.
        const auto [record, parent, depth] = open.back();
        open.pop_back();
        if (depth > Deepest)
            throw FileFault();
        const int index = m_parts++;
        if (parent >= 0)
            children[parent].push_back(index);
        // One list for each part, even if it stays empty, so that the part's number is also its
        // place here.
        children.emplace_back();
        const std::vector<Record> below = part(record, index, parent);
        // Pushed backwards, so that the first child is popped first and the numbers follow the
        // file.
        for (auto child = below.rbegin(); child != below.rend(); ++child)
            open.push_back({*child, index, depth + 1});
    }
    for (int index = 0; index < m_parts; ++index) {
        // The parts in the table are const, and their children are known only now; hence a copy
        // with the children takes the old one's place.
        PartData part = *m_scene->parts.get(index);
        part.children = std::move(children[index]);
        m_scene->parts.set(index, shared(std::move(part)));
    }
}

/// Adds the part without its children and gives their records.
std::vector<Record> SceneReader::part(Record record, int index, int parent)
{
    PartData part;
    PartSwitches switches;
    // The order is that of the file. The switches lie among the part's fields but go to a table of
    // their own under the same index.
    record(part.name, part.placement, part.model, switches.display, switches.locks, part.visibleGroup, part.layer,
           part.workId, part.workFlags, part.anchorUrl, part.anchorText, part.inlineUrl, part.inlineNumber,
           part.environmentMap, part.planSymbol, part.lightEffectLayer, part.litParts, part.poseTime, part.poseShown,
           part.gridLines, part.tcdn, part.ptpl, part.scriptLists);
    checked(part.model, m_models);
    checked(part.environmentMap, m_textures);
    part.parent = parent;
    // Any value but 0 means shown: 5 becomes 1.
    switches.display = switches.display != 0;
    std::vector<Record> children;
    for (Record inner; record.next(inner);) {
        if (inner.is("PART"))
            children.push_back(inner);
        else if (inner.is("SENS"))
            inner(part.sensors.emplace_back());
        else if (inner.is("ROUT"))
            inner(part.route);
        else if (inner.is("WIZD")) {
            PluginData wizard;
            inner(wizard);
            part.wizard = shared(std::move(wizard));
        } else if (inner.is("BLCK"))
            block(inner, part.blocks);
        else if (inner.is("HBLK"))
            block(inner, part.headerBlocks);
    }
    m_scene->parts.set(index, shared(std::move(part)));
    m_scene->switches.set(index, shared(std::move(switches)));
    return children;
}

/// What refers to parts can only be checked when all of them are known.
void SceneReader::checkParts() const
{
    // -1 passes here too, as a reference to nothing.
    for (int index = 0; index < m_parts; ++index) {
        const PartData &part = *m_scene->parts.get(index);
        for (const std::vector<int> *list : {&part.route, &part.litParts})
            for (const int other : *list)
                checked(other, m_parts);
        for (const Sensor &sensor : part.sensors)
            checked(sensor.target, m_parts);
    }
    for (int index = m_scene->leads.next(0); index >= 0; index = m_scene->leads.next(index + 1))
        visitLinks(*m_scene->leads.get(index), [&](Link, int part) { checked(part, m_parts); });
}

void SceneReader::light(Record record)
{
    LightData light;
    record(light.name, light.on, light.shadowMode, light.record);
    append(m_scene->lights, m_lights, std::move(light));
}

void SceneReader::lead(Record record)
{
    LeadData lead;
    record(lead.type, lead.actions, lead.begun, lead.stops);
    for (Record inner; record.next(inner);)
        if (inner.is("VIEW")) {
            LeadKey key;
            inner(key.duration, key.camera);
            // A negative duration counts as 0 instead of spoiling the file.
            key.duration = std::max(key.duration, 0.0);
            check(key.camera);
            lead.keys.push_back(shared(std::move(key)));
        }
    append(m_scene->leads, m_leads, std::move(lead));
}

/// Pictures and meshes of a file, unpacked side by side.
struct Unpacked {
    // 0 means that nothing went wrong; unpackScene tests for it.
    FileCode fault = FileCode(0);
    QByteArray data;
    std::vector<Ref<Picture>> pictures;
    Ref<SurfaceMesh> mesh;
};

// Runs on several threads at once and writes only to its own result. Faults are kept there instead
// of thrown, so that unpackScene can report the first one in file order.
void unpack(const SectionEntry &section, const QByteArray &stored, Unpacked &result)
{
    try {
        result.data = unpackSection(section, stored);
        if (section.is("MESH"))
            result.mesh = std::make_shared<const SurfaceMesh>(unpackMesh(result.data));
        // One section may hold many pictures, one record behind the other.
        for (QByteArrayView bytes = result.data; section.is("PICT") && !bytes.isEmpty();) {
            Record record = Record::take(bytes);
            QString name;
            QByteArray digest, file;
            record(name, digest, file);
            result.pictures.push_back(std::make_shared<const Picture>(name, file));
        }
        // What was made from these bytes replaces them, which frees memory early. Other sections
        // keep theirs for unpackScene.
        if (section.is("MESH") || section.is("PICT"))
            result.data = {};
    } catch (const FileFault &fault) {
        result.fault = fault.code;
    } catch (const std::bad_alloc &) {
        result.fault = FileNoMemory;
    }
}

/// A design that can be read but not drawn would take the open one with it.
void requireMemory(const std::vector<SectionEntry> &sections)
{
    // A mesh of 10 MB beside 5 MB of other sections asks for 85 MB.
    constexpr quint64 WhenDrawn = 8; // as large as in the file, at least
    quint64 bytes = 0;
    for (const SectionEntry &section : sections)
        bytes += section.length * (section.is("MESH") ? WhenDrawn : 1);
    if (!isMemoryFree(bytes))
        throw FileFault{FileNoMemory};
}
} // namespace

FileHead unpackHead(const QByteArray &section)
{
    QByteArrayView bytes = section;
    Record record = Record::take(bytes);
    FileHead head;
    if (!record.is("HEAD"))
        throw FileFault();
    // The attribute isn't among these fields but in a record inside; without one it keeps its
    // defaults.
    record(head.name, head.comment, head.saveOption);
    for (Record inner; record.next(inner);)
        if (inner.is("ATTR"))
            inner(head.attribute);
    return head;
}

Blocks unpackBlocks(const QByteArray &section)
{
    QByteArrayView bytes = section;
    // Takes the next four bytes and moves on; too few are a fault.
    const auto number = [&] {
        quint32 value;
        if (bytes.size() < qsizetype(sizeof value))
            throw FileFault();
        std::memcpy(&value, bytes.data(), sizeof value);
        bytes = bytes.sliced(sizeof value);
        return value;
    };
    Blocks blocks;
    // These sections aren't records: a count, then id, length and bytes of each block. One block
    // of 3 bytes makes 15 in all. A count that is too high ends in a fault when the bytes run out.
    for (quint32 count = number(); count > 0; --count) {
        const int id = int(number());
        const quint32 length = number();
        if (length > bytes.size())
            throw FileFault();
        blocks[id] = bytes.first(length).toByteArray();
        bytes = bytes.sliced(length);
    }
    return blocks;
}

SceneFile unpackScene(QIODevice &device, qint64 start)
{
    const ContainerTable table(device, start, ModelContainer, knownSections());
    const std::vector<SectionEntry> &sections = table.sections();
    // Before anything is loaded, so that a lack of memory shows while little is lost.
    requireMemory(sections);
    std::vector<QByteArray> stored;
    // One after the other, since the device has a single position; only the unpacking is spread
    // over threads.
    for (const SectionEntry &section : sections)
        stored.push_back(table.stored(device, section));
    // Has its full size from the start: the tasks write to separate entries, and the pointer to
    // the scene's data stays valid.
    std::vector<Unpacked> unpacked(sections.size());
    tbb::parallel_for(size_t(0), sections.size(), [&](size_t i) { unpack(sections[i], stored[i], unpacked[i]); });

    SceneFile file;
    file.version = table.version();
    SceneReader reader;
    Blocks blocks, headerBlocks;
    const QByteArray *scene = nullptr;
    for (size_t i = 0; i < sections.size(); ++i) {
        Unpacked &part = unpacked[i];
        if (part.fault != 0)
            throw FileFault{part.fault};
        if (sections[i].is("HEAD"))
            file.head = unpackHead(part.data);
        else if (sections[i].is("HBLK"))
            headerBlocks = unpackBlocks(part.data);
        else if (sections[i].is("TBLK"))
            blocks = unpackBlocks(part.data);
        else if (sections[i].is("SCEN"))
            scene = &part.data;
        else if (sections[i].is("MESH"))
            reader.meshes.push_back(part.mesh);
        // Adds nothing for sections other than PICT, whose lists are empty.
        std::move(part.pictures.begin(), part.pictures.end(), std::back_inserter(reader.pictures));
    }
    if (!scene)
        throw FileFault();
    // Behind the loop, as pictures and meshes may come after SCEN in the file.
    reader.read(*scene, file);
    // The blocks of the top part have sections of their own. They replace what its record brought
    // along, even when those sections are absent and the lists empty.
    PartData top = *file.scene.parts.get(0);
    top.blocks = std::move(blocks);
    top.headerBlocks = std::move(headerBlocks);
    file.scene.parts.set(0, shared(std::move(top)));
    return file;
}

} // namespace engine
