// Material styles: for each kind of room the textures or colours of its shapes by their names.

#include "engine/materials.h"

#include "engine/data/links.h"
#include "engine/geometry/texturing.h"
#include "engine/geometry/wallpieces.h"
#include "engine/materials/looks.h"
#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"
#include "platform/inifile.h"

#include <QFile>
#include <QFileInfo>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
const QString Any = u"*"_s;

std::shared_ptr<const IniFile> readStyle(const QString &path)
{
    QFile file(findFile(path));
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly))
        return nullptr;
    const auto style = std::make_shared<const IniFile>(IniFile::fromText(QString::fromUtf8(file.readAll())));
    return style->sections().isEmpty() ? nullptr : style;
}

bool isFitting(const PartData &part) { return part.workFlags & 8; }
/// Its tiles are there for the water: they go only when this very room is meant.
bool isBathroom(const PartData &part) { return part.name.contains(u"浴室"); }
bool isRoom(const PartData &part)
{
    const quint32 kind = quint32(part.workFlags) >> 24;
    return part.workId != -1 && kind != 0 && kind != 0x0A && !isFitting(part);
}

/// Gives shapes the materials of one style.
class Styler
{
public:
    Styler(const IniFile &style, QString folder) : m_style(style), m_folder(std::move(folder))
    {
        if (!state().materials.originals)
            Qmi_SetOrgMaterial();
    }

    void dress(int model, int materialId)
    {
        QString section = Any;
        for (const QString &name : {QString::number(materialId), QString::number(quint32(materialId))})
            if (!m_style.keys(name).isEmpty())
                section = name;
        auto &styled = state().materials.styled;
        for (int number = 0; const ShapeData *old = shapeOf(model, number); ++number) {
            ShapeData shape = *old;
            const Material material = materialOf(m_style.text(section, shape.name, m_style.text(section, Any)));
            if (material.color >= 0 || material.texture >= 0) {
                shape.color = material.color >= 0 ? material.color : shape.color;
                shape.texture = {material.texture, coordinatesOn(model, shape, material.texture)};
                shape.faceLooks.clear();
                styled[shape.id].emplace(shape.color, material.texture);
            } else if (!styled.contains(shape.id) || !styled[shape.id].contains({shape.color, shape.texture.texture}) ||
                       !giveBackOriginal(model, shape)) {
                continue;
            }
            editShape(model, number, [&](ShapeData &value) { value = shape; });
        }
    }

    /// The room's own shapes and those of its building elements; not its doors, nor what the user put into it.
    void dressRoom(int room)
    {
        const int materialId = scene().parts.get(room)->workFlags;
        for (std::vector<int> open{room}; !open.empty();) {
            const int number = open.back();
            const Ref<PartData> part = scene().parts.ref(number);
            open.pop_back();
            dress(part->model, materialId);
            m_dressed.push_back(number);
            for (const int child : part->children)
                if (const PartData &below = *scene().parts.get(child);
                    below.workId != -1 && !isFitting(below) && !isRoom(below))
                    open.push_back(child);
        }
    }
    void finish() const { joinPictures(m_dressed); }

private:
    struct Material {
        int color = -1, texture = -1;
    };

    Material materialOf(const QString &file)
    {
        if (file.isEmpty())
            return {};
        const auto [known, isNew] = m_materials.try_emplace(file);
        if (!isNew)
            return known->second;
        const QString path = findFile(m_folder + u'/' + file);
        ColorData color;
        if (const auto block = OpenQTB(path); block && GetRXCData(*block, color.record, color.name) == 0) {
            color.blocks[MaterialDataBlock] = GetQtmData(*block);
            known->second.color = placeOf(&SceneData::colors, color);
        } else if (const std::optional<TextureData> texture = readTexture(path)) {
            known->second.texture = placeOf(&SceneData::textures, *texture);
        }
        return known->second;
    }

    static const ShapeData *originalOf(int model, const ShapeData &shape)
    {
        const ModelData *before = state().materials.originals->models.get(model);
        if (!before)
            return nullptr;
        const auto original = std::ranges::find(before->shapes, shape.id, [](const auto &other) { return other->id; });
        return original == before->shapes.end() ? nullptr : original->get();
    }

    /// A leaf or a post that has lost its own coordinates.
    static Ref<TextureCoordinates> alongGrain(const ShapeData &shape, const Ref<TextureCoordinates> &coordinates,
                                              int texture)
    {
        const int turn = coordinates ? grainTurn(shape, *scene().textures.get(texture)) : 0;
        if (turn == 0)
            return coordinates;
        auto turned = std::make_shared<TextureCoordinates>(*coordinates);
        turned->mapping = turned->mapping.turned(turn);
        return turned;
    }

    /// The joints of tiles and boards meet in the corners, though the walls of a stairwell begin below its floor.
    static Ref<TextureCoordinates> fromFloor(const ShapeData &shape, const Ref<TextureCoordinates> &coordinates)
    {
        const double below = -shape.placement.position.z;
        if (shape.body->kind != ShapeKind::Wall || below <= 0 || below >= shape.placement.scale.z)
            return coordinates;
        auto raised = std::make_shared<TextureCoordinates>(*coordinates);
        raised->offset.y += below;
        return raised;
    }

    /// Grain goes on running along a door leaf, and tiles round a corner, in the new picture's own size.
    static Ref<TextureCoordinates> coordinatesOn(int model, const ShapeData &shape, int texture)
    {
        const ShapeData *original = originalOf(model, shape);
        const SceneData &then = *state().materials.originals;
        const TextureData *old = original ? then.textures.get(original->texture.texture) : nullptr;
        const TextureData *now = scene().textures.get(texture);
        if (!old || !now || !holdsCoordinates(*original))
            return fromFloor(shape, alongGrain(shape, coordinatesFor(texture), texture));
        auto held = std::make_shared<TextureCoordinates>(*original->texture.coordinates);
        const auto sized = [](const TextureMapping &mapping) {
            return mapping.method >= ByRealSize && mapping.a > 0 && mapping.b > 0;
        };
        if (sized(old->mapping) && sized(now->mapping))
            held->factor = {held->factor.x * old->mapping.a / now->mapping.a,
                            held->factor.y * old->mapping.b / now->mapping.b};
        return held;
    }

    static bool giveBackOriginal(int model, ShapeData &shape)
    {
        const SceneData &then = *state().materials.originals;
        const ShapeData *original = originalOf(model, shape);
        if (!original)
            return false;
        ShapeData looks = *original;
        visitLinks(looks, [&](Link kind, int &index) { // what nothing showed meanwhile may have gone
            if (kind == Link::Texture && then.textures.get(index) && !scene().textures.get(index))
                index = placeOf(&SceneData::textures, *then.textures.get(index));
            else if (kind == Link::Color && then.colors.get(index) && !scene().colors.get(index))
                index = placeOf(&SceneData::colors, *then.colors.get(index));
        });
        takeLooks(shape, looks);
        return true;
    }

    const IniFile &m_style;
    const QString m_folder;
    std::map<QString, Material> m_materials;
    std::vector<int> m_dressed; // parts
};

/// The name is that of the style or of its picture.
int dressRooms(const QString &folder, const QString &name, const std::vector<int> &rooms)
{
    auto style = readStyle(folder + u'/' + name + u".ini"_s);
    if (!style)
        style = readStyle(folder + u'/' + QFileInfo(name).completeBaseName() + u".ini"_s);
    if (!style)
        return FileUnreadable;
    Styler styler(*style, folder);
    for (const int room : rooms)
        styler.dressRoom(room);
    styler.finish();
    return 0;
}
} // namespace

int Qmi_SetInterMaterial(const QString &folder, const QString &name)
{
    std::vector<int> rooms = subtree(scene(), 0);
    std::erase_if(rooms, [](int part) {
        const PartData &room = *scene().parts.get(part);
        return !isRoom(room) || isBathroom(room);
    });
    return dressRooms(folder, name, rooms);
}

int Qmi_SetInterMaterialEx(const QString &folder, const QString &name, int room)
{
    return scene().parts.get(room) ? dressRooms(folder, name, {room}) : -1;
}

int Qmi_beginChangeMaterial(const QString &styleFile)
{
    MaterialState &materials = state().materials;
    materials.style = readStyle(styleFile);
    materials.styleFolder = QFileInfo(findFile(styleFile)).path();
    return materials.style ? 0 : int(FileUnreadable);
}

int Qmi_ChangeMaterial(int part, int materialId)
{
    const MaterialState &materials = state().materials;
    if (!materials.style || !scene().parts.get(part))
        return -1;
    Styler styler(*materials.style, materials.styleFolder);
    for (const int model : modelsWithin(scene(), part))
        styler.dress(model, materialId);
    return 0;
}

void Qmi_endChangeMaterial() { state().materials.style = nullptr; }

void Qmi_SetOrgMaterial()
{
    state().materials.originals = Qmi_Snapshot();
    state().materials.styled.clear();
}
