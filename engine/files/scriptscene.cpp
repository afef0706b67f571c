/*
 * Builds a scene from the bytes of a scene script. readScript parses them, then a Converter goes
 * down the tree of frames, multiplies lengths by the script's unit and fills the numbered tables
 * of the new scene. Textures pass through two stages: a plain one, cached for each entry and name,
 * and variants of it with a shape's mapping, which are reused when equal. A fault found on the way
 * is thrown as a Refusal, gathers the names of the enclosing frames and ends as one line in the
 * log, with no scene returned.
 */
#include "engine/files/scriptscene.h"

#include "engine/data/shapekinds.h"
#include "engine/lights/scenelights.h"
#include "engine/materials/looks.h"
#include "engine/script/scenescript.h"
#include "engine/shapes/shapeedit.h"
#include "engine/views/cameras.h"

#include <QDebug>

using namespace Qt::StringLiterals;

namespace engine
{

namespace
{
// Thrown inside the converter and caught in scriptScene, so it does not reach callers.
struct Refusal {
    QString text;
};

// The object is const once shared, so a value has to be complete before it is passed in.
template <class T> Ref<T> shared(T value) { return std::make_shared<const T>(std::move(value)); }

// Maps bytes to the range 0 to 1: 255 gives 1.0 and 51 gives 0.2.
Color3 colorOf(const RXMaterial::Bytes &bytes) { return {bytes[0] / 255.0, bytes[1] / 255.0, bytes[2] / 255.0}; }

// Empty blocks are skipped. An id already present is overwritten, so in use() a block of the wrap
// replaces the texture's block with the same id.
void addBlocks(Blocks &blocks, const ExtensionData &data)
{
    for (const auto &[id, bytes] : data)
        if (!bytes.isEmpty())
            blocks[int(id)] = bytes;
}

/// The place of a letter in a list; unknown ones count as the first.
int letterIn(const char *letters, char letter)
{
    // indexOf gives -1 for an unknown letter, which max lifts to 0. In "ZYX" the letter X gives 2
    // and Q gives 0.
    return int(std::max<qsizetype>(QLatin1StringView(letters).indexOf(QLatin1Char(letter)), 0));
}

// Keeps a reference to the script, which has to outlive it. Good for one conversion, as convert()
// moves the scene out.
class Converter
{
public:
    Converter(const RXScene &script, QString folder)
        : m_script(script), m_folder(std::move(folder)), m_unit(Qmi_UnitLength(script.unit))
    {
    }

    ScriptScene convert()
    {
        if (m_script.unit > 3)
            throw Refusal{u"単位が不正"_s};
        // Colors keep their numbers from the script, so shapes can use those numbers unchanged.
        for (size_t i = 0; i < m_script.colors.size(); ++i)
            m_scene.colors.set(int(i), shared(color(m_script.colors[i])));
        PartData top;
        // The root comes first, then the loose parts, all as children of part 0, which has no
        // counterpart in the script.
        top.children.push_back(part(*m_script.root, 0));
        for (const RXFrame &frame : m_script.parts)
            top.children.push_back(part(frame, 0));
        top.environmentMap = reflection(m_script.environmentMap);
        // Actions outside 0 to 3 become 0, and no sensor gets a target.
        for (const RXSensorUnit &sensor : m_script.sensors)
            top.sensors.push_back({sensor.name, sensor.position * m_unit, sensor.size * m_unit,
                                   SensorAction(sensor.action >= 0 && sensor.action <= 3 ? sensor.action : 0), -1});
        // Stored last, because the list of children has to be complete before the part becomes
        // const.
        m_scene.parts.set(0, shared(std::move(top)));
        lights();
        views();
        document();
        return {std::move(m_scene), !m_script.backs.empty()};
    }

private:
    static ColorData color(const RXMaterial &material)
    {
        ColorData color;
        color.name = material.name;
        color.record.base = colorOf(material.color1);
        color.record.dark = colorOf(material.color2);
        color.record.specular = colorOf(material.color3);
        color.record.emission = colorOf(material.color4);
        color.record.opacity = material.level1 / 255.0;
        color.record.highlight = material.level2 / 255.0;
        addBlocks(color.blocks, material.blocks);
        return color;
    }

    // --- Textures

    /// The texture of an entry, or of a file that only a face names, before a shape's mapping is put on it.
    const TextureData &plainTexture(const RXTexture *entry, const QString &name)
    {
        // The entry is made before anything is loaded, so a picture that was not found is not
        // looked for again. References into a std::map survive later insertions, which use()
        // relies on when it takes the address of the texture as a key.
        const auto [known, isNew] = m_plainTextures.try_emplace({entry, name});
        TextureData &texture = known->second;
        if (!isNew)
            return texture;
        // Keeps what follows the last separator of either kind: a\b/wood.png gives wood.png.
        const QString shortName = QString(name).replace(u'\\', u'/').section(u'/', -1);
        // A picture held in the script goes before a file. If neither is there, the texture stays
        // at its defaults and gets only its name.
        if (entry && !entry->picture.isEmpty())
            texture = textureOf(sharedPicture(shortName, entry->picture), entry->material);
        else if (const std::optional<TextureData> file = readTexture(findSceneFile(name, m_folder)))
            texture = *file;
        // The script has a material but no picture, so its material replaces the one read from the
        // file. textureOf makes a new texture, hence path and size are copied first and put back.
        if (entry && entry->picture.isEmpty() && !entry->material.isEmpty()) {
            const auto [path, size] = std::pair(texture.path, texture.pathSize);
            texture = textureOf(texture.picture, entry->material);
            texture.path = path;
            texture.pathSize = size;
        }
        texture.name = shortName;
        return texture;
    }
    // Only the upper bound is checked; callers have to sort out negative numbers, which mean no
    // texture.
    const TextureData &plainTexture(int entry)
    {
        if (entry >= int(m_script.textures.size()))
            throw Refusal{u"テクスチャ番号が不正"_s};
        return plainTexture(&m_script.textures[entry], m_script.textures[entry].name);
    }
    // The first entry with exactly this name is taken, which gives the same cache key as a lookup
    // by its number. Without one, the name is treated as that of a file.
    const TextureData &plainTexture(const QString &name)
    {
        const auto &entries = m_script.textures;
        const auto entry =
            std::find_if(entries.begin(), entries.end(), [&](const RXTexture &t) { return t.name == name; });
        return plainTexture(entry == entries.end() ? nullptr : &*entry, name);
    }

    // Adds a texture on each call, without looking for an equal one as use() does. A negative
    // entry gives -1.
    int reflection(int entry)
    {
        if (entry < 0)
            return -1;
        m_scene.textures.set(m_textures, shared(plainTexture(entry)));
        return m_textures++;
    }

    // Puts a wrap on a plain texture and returns the number of the result with its coordinates.
    // The shape is read for the coordinates that body() may have given it, so body() has to run
    // first.
    TextureUse use(const TextureData &plain, const RXTextureParam &wrap, const ShapeData &shape)
    {
        TextureData texture = plain;
        // With size L, width and height are lengths and are scaled by the unit; otherwise they are
        // taken as they are.
        const double length = wrap.size == 'L' ? m_unit : 1;
        const bool own = wrap.mapping == 'D';
        // For mapping D the texture's own mapping stays, apart from flags and reverse below.
        // Otherwise size L adds 4 to the kind: C is 1, and 5 with L.
        if (!own)
            texture.mapping = {letterIn("PCSB", wrap.mapping) + (wrap.size == 'L' ? 4 : 0),
                               letterIn("ZYX", wrap.axis),
                               wrap.width * length,
                               wrap.height * length,
                               0,
                               0,
                               wrap.rotation};
        texture.mapping.flags = (wrap.light == 'M' ? 1 : 0) | (wrap.transparent == 'Y' ? 2 : 0);
        // N, H, V and B give 0 to 3, so bit 1 mirrors across and bit 2 down. The factor below
        // tests these bits: H gives -1 and 1, B gives -1 twice.
        texture.mapping.reverse = letterIn("NHVB", wrap.mirror);
        // The sign of the downward offset is turned. Subtracting from 0.0 gives a plain zero for a
        // zero offset, where a minus sign would give -0.0.
        texture.offset = {wrap.across * m_unit, 0.0 - wrap.down * m_unit};
        addBlocks(texture.blocks, wrap.blocks);

        TextureCoordinates coordinates;
        coordinates.mapping = texture.mapping;
        coordinates.offset = texture.offset;
        if (own && shape.texture.coordinates) {
            coordinates.held = true;
            coordinates.factor = {texture.mapping.reverse & 1 ? -1.0 : 1.0, texture.mapping.reverse & 2 ? -1.0 : 1.0};
        }
        std::vector<int> &variants = m_variants[&plain]; // most shapes of a house wear one of a few
        auto known = std::find_if(variants.begin(), variants.end(),
                                  [&](int i) { return same(*m_scene.textures.get(i), texture); });
        // At this point known is end(), so insert appends the new number and returns its position;
        // *known is then valid on both paths.
        if (known == variants.end()) {
            m_scene.textures.set(m_textures, shared(std::move(texture)));
            known = variants.insert(known, m_textures++);
        }
        return {*known, shared(std::move(coordinates))};
    }

    // --- Parts

    void body(ShapeData &shape, ShapeParameters parameters) const
    {
        // The kind is read first, as the parameters are moved away further down.
        const ShapeKind kind = kindOf(parameters);
        if (const auto *polyhedron = std::get_if<PolyhedronParameter>(&parameters)) {
            // The script is const, so the mesh is copied before scaling. Its vertices take the
            // unit and the placement's scale does not; doing both would apply the unit twice.
            SurfaceMesh mesh = *polyhedron->mesh;
            for (Vec3 &vertex : mesh.vertices)
                vertex *= m_unit;
            shape.body = std::make_shared<ShapeBody>(kind, PolyhedronParameter{polyhedron->flags, nullptr});
            return setMesh(shape, std::move(mesh));
        }
        // The other kinds take the unit through their scale. This comes before relativeSweep,
        // which needs path and placement in the same unit.
        shape.placement.scale *= m_unit;
        auto *sweep = std::get_if<SweepParameter>(&parameters);
        if (sweep) {
            for (PathPoint &point : sweep->path)
                point.point *= m_unit;
            *sweep = relativeSweep(*sweep, shape.placement);
        }
        shape.body = std::make_shared<ShapeBody>(kind, std::move(parameters),
                                                 dependsOnSize(kind) ? shape.placement.scale : Vec3(1));
    }

    Ref<ShapeData> shape(const RXPrimitiveShape &given)
    {
        ShapeData shape;
        shape.name = given.name;
        shape.placement = given.placement;
        shape.placement.position *= m_unit;
        // Needs the scaled position, since a sweep is made relative to the placement.
        body(shape, given.parameters);
        // With 3 colors, 2 is accepted and 3 is refused; any negative number becomes -1.
        if (given.color >= int(m_script.colors.size()))
            throw Refusal{u"色番号が不正-> "_s + given.name};
        shape.color = std::max(given.color, -1);
        // Faces come before the shape's own texture, because use() reads shape.texture.coordinates
        // and the assignment below replaces them. A face named twice keeps its last wrap.
        for (const RXPartialWrap &wrap : given.partialWraps)
            if (wrap.face >= 0)
                shape.faceLooks[wrap.face] = {use(plainTexture(wrap.texture), wrap, shape)};
        if (given.texture >= 0)
            shape.texture = use(plainTexture(given.texture), given.wrap, shape);
        // Only the three lowest bits count: 13 becomes 5.
        std::transform(given.locks, given.locks + 3, shape.locks, [](int mask) { return mask & 7; });
        addBlocks(shape.blocks, given.blocks);
        return shared(std::move(shape));
    }

    // End types other than 1 and 2 become Stay, and repetitions are capped at 32767. Only
    // positions are lengths, so rotation and scale stay unscaled.
    Ref<MotionData> motion(const RXActionUnit &action) const
    {
        MotionData motion;
        motion.end = action.type == 1 || action.type == 2 ? MotionEnd(action.type) : MotionEnd::Stay;
        motion.repetitions = std::min(action.repetitions, 32767);
        for (const auto &[time, placement] : action.keys)
            motion.keys.push_back({time, placement.position * m_unit, placement.rotation, placement.scale});
        std::copy_n(action.sounds, 4, motion.sounds);
        motion.soundOn =
            std::any_of(action.sounds, action.sounds + 4, [](const QString &file) { return !file.isEmpty(); });
        return shared(std::move(motion));
    }

    int part(const RXFrame &frame, int parent)
    try {
        // The number is taken before the children are converted, so a parent's number is lower
        // than those of all parts below it.
        const int index = m_parts++;
        PartData part;
        part.parent = parent;
        part.name = frame.name;
        part.placement = frame.placement;
        part.placement.position *= m_unit;
        part.layer = frame.layer;
        // Id 0 without flags becomes -1, while id 0 with flags is kept.
        part.workId = frame.workId == 0 && frame.workFlags == 0 ? -1 : frame.workId;
        part.workFlags = frame.workFlags;
        part.tcdn = frame.tcdn;
        part.ptpl = frame.ptpl;
        std::copy_n(frame.lists, 2, part.scriptLists);
        gridLines(frame.gridLines, part.gridLines);
        addBlocks(part.blocks, frame.blocks);
        part.environmentMap = reflection(frame.environmentMap);

        ModelData model;
        for (const RXPrimitiveShape &given : frame.shapes)
            model.shapes.push_back(shape(given));
        if (frame.action && !frame.action->keys.empty())
            model.motion = motion(*frame.action);
        // A frame with neither shapes nor motion gets no model. A model has the number of its
        // part, so model numbers can have gaps.
        if (!model.shapes.empty() || model.motion) {
            model.name = frame.name;
            m_scene.models.set(part.model = index, shared(std::move(model)));
        }
        for (const RXFrame &child : frame.children)
            part.children.push_back(this->part(child, index));
        m_scene.parts.set(index, shared(std::move(part)));
        m_scene.switches.set(
            index, shared(PartSwitches{frame.shown, {frame.locks[0] & 7, frame.locks[1] & 7, frame.locks[2] & 7}}));
        return index;
    } catch (const Refusal &refusal) {
        // The parameter can still be read here, unlike the locals of the try block. Names are
        // added from the inside out: a fault in frame A inside B ends in A-> B.
        throw Refusal{refusal.text + u"-> "_s + frame.name};
    }

    // Appends to the lists, so they have to come in empty.
    void gridLines(const std::vector<double> (&given)[3], std::vector<double> (&lines)[3]) const
    {
        for (int axis = 0; axis < 3; ++axis)
            for (const double line : given[axis])
                lines[axis].push_back(line * m_unit);
    }

    // --- What only a whole scene takes

    void lights()
    {
        int index = 0;
        for (const RXLight &given : m_script.lights) {
            LightData light{given.name, {}, given.on, given.shadowMode, -1};
            // One record that cannot be unpacked refuses the whole script.
            if (!unpackLight(given.record, light.record))
                throw Refusal{u"光源が不正-> "_s + given.name};
            light.record = withDirection(light.record);
            light.record.location *= m_unit;
            m_scene.lights.set(index++, shared(std::move(light)));
        }
    }

    CameraData camera(const RXView &view) const
    {
        CameraData camera =
            withView({}, {view.eye * m_unit, view.direction, view.angle, view.bank, view.distance * m_unit, view.name});
        // Angle 0 stands for a parallel view. Its width and height come from the script as a
        // whole, not from the view, with negative values raised to 0.
        if (view.angle == 0) {
            camera.projection = ParallelView;
            camera.width = std::max(m_script.viewWidth, 0.0) * m_unit;
            camera.height = std::max(m_script.viewHeight, 0.0) * m_unit;
        }
        return camera;
    }

    void views()
    {
        int index = 0;
        for (const RXView &view : m_script.views)
            m_scene.viewpoints.set(index++, shared(camera(view)));
        for (const RXLead &given : m_script.leads) {
            LeadData lead;
            lead.type = given.type;
            for (const RXLead::Key &key : given.keys) {
                LeadKey added{camera(key.view), std::max(key.duration, 0.0)};
                // Only the first key takes the name of the lead; the others keep the names of
                // their own views.
                if (lead.keys.empty())
                    added.camera.view.name = given.name;
                lead.keys.push_back(shared(std::move(added)));
            }
            m_scene.leads.set(index++, shared(std::move(lead)));
        }
    }

    void document()
    {
        DocumentData document;
        gridLines(m_script.gridLines, document.gridLines);
        document.gridInterval = std::max(m_script.gridInterval, 0.0) * m_unit;
        for (int i = 0; i < 3; ++i)
            document.thicknesses[i] = std::max(m_script.thicknesses[i], 0.0) * m_unit;
        // Later entries override earlier ones: the last one sets the color, the last of type 1 the
        // picture.
        for (const RXBack &back : m_script.backs) {
            document.backColors[3] = QColor(back.red, back.green, back.blue);
            if (back.type != 1)
                continue;
            const RXTexture entry{back.name, back.picture, {}};
            document.backPicture = plainTexture(&entry, back.name).picture;
            // The cache is keyed by the address of the local entry, which the next round may
            // reuse, so a stale picture could be found. Clearing is possible because parts and
            // reflections are converted before document() runs.
            m_plainTextures.clear();
            // The kind is 0 if no picture was found, though the name is kept. A fit outside 0 to 3
            // becomes 0.
            document.background = {document.backPicture ? 1 : 0, back.fit >= 0 && back.fit <= 3 ? back.fit : 0,
                                   back.name};
        }
        m_scene.document = shared(std::move(document));
    }

    const RXScene &m_script;
    const QString m_folder;
    const double m_unit;
    SceneData m_scene;
    // Part numbers start at 1, as 0 belongs to the top part.
    int m_parts = 1, m_textures = 0;
    std::map<std::pair<const RXTexture *, QString>, TextureData> m_plainTextures;
    // For each plain texture, the numbers of its variants in the scene.
    std::map<const TextureData *, std::vector<int>> m_variants;
};
} // namespace

// The text of the fault comes from readScript or from a Refusal, and both ways lead to the same
// line in the log. Other exceptions pass through.
std::optional<ScriptScene> scriptScene(const QByteArray &script, const QString &folder)
{
    QString fault;
    try {
        if (const std::optional<RXScene> read = readScript(script, &fault))
            return Converter(*read, folder).convert();
    } catch (const Refusal &refusal) {
        fault = refusal.text;
    }
    qWarning().noquote() << u"シーンスクリプトを読み込めません:"_s << fault;
    return {};
}

} // namespace engine
