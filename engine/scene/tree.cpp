/*
 * Computes matrices along the chain of parents, walks trees of parts, and adds, removes, copies
 * and excerpts them. Objects in a scene are shared, so an edit copies the object, changes the copy
 * and puts it in the old one's place through History. Removal, copying and excerpts all start from
 * the list that subtree() gives, in which a parent comes before its children. A Copier keeps its
 * tables of old and new numbers for one call, while an excerpt keeps the original numbers.
 */
#include "engine/scene/tree.h"

#include "engine/data/links.h"

namespace engine
{

// Goes upwards and puts each parent's placement on the left, so a point passes through the
// innermost placement first. An unknown part gives the identity.
glm::dmat4 worldMatrix(const SceneData &scene, int part)
{
    glm::dmat4 matrix(1.0);
    for (const PartData *p = scene.parts.get(part); p && p->parent >= 0; p = scene.parts.get(p->parent))
        matrix = placementMatrix(p->placement) * matrix;
    return matrix;
}

namespace
{
/// The axes of a level, as unit vectors at right angles; as they are where a part is flattened to nothing.
glm::dmat3 levelAxes(const glm::dmat3 &part)
{
    constexpr double Dirt = 1e-9;
    // Flattened axes may have length 0, and normalizing those would give NaN.
    if (glm::determinant(part) == 0)
        return part;
    // The height first: floors stay level even where a part was turned within a stretched one.
    const Vec3 up = glm::normalize(part[2]);
    const Vec3 along = glm::normalize(part[0] - up * glm::dot(part[0], up));
    Vec3 across = glm::cross(up, along);
    // For an unmirrored part up x along is already the second axis. Flipping it otherwise leaves
    // the mirroring in the level's axes instead of in the stretch.
    if (glm::dot(across, part[1]) < 0) // mirrored
        across = -across;
    const glm::dmat3 axes(along, across, up);
    double stretch = 0;
    for (int axis = 0; axis < 3; ++axis)
        stretch += glm::distance(axes[axis], part[axis]);
    // Gives back the very same numbers when the difference is only rounding, because
    // stretchMatrix() compares with == to find out that nothing stretches the part.
    return stretch < Dirt ? part : axes;
}
} // namespace

// Only the axes lose their stretch; the origin of the level stays where the part's own origin is
// in the scene.
glm::dmat4 levelMatrix(const SceneData &scene, int part)
{
    const glm::dmat4 world = worldMatrix(scene, part);
    glm::dmat4 level(levelAxes(glm::dmat3(world)));
    level[3] = world[3];
    return level;
}

// The axes are orthonormal, so their transpose is their inverse and levelMatrix() *
// stretchMatrix() gives worldMatrix() again, apart from rounding. A flattened part gets the
// identity, since levelAxes() returns its matrix unchanged.
glm::dmat4 stretchMatrix(const SceneData &scene, int part)
{
    constexpr double Dirt = 1e-12;
    const glm::dmat3 world(worldMatrix(scene, part)), axes = levelAxes(world);
    if (axes == world)
        return glm::dmat4(1.0);
    glm::dmat3 stretch = glm::transpose(axes) * world;
    // Clears rounding noise, measured against the length of its column so that the limit fits
    // large and small scales alike.
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 3; ++row)
            if (std::abs(stretch[column][row]) < Dirt * glm::length(stretch[column]))
                stretch[column][row] = 0;
    return glm::dmat4(stretch);
}

// With a stretch of 2 along X and a quarter turn about Z, the object's first axis lies along Y and
// keeps length 1 while its second lies along X and gets 2: the result is (1, 2, 1).
Vec3 stretchAlong(const SceneData &scene, int part, const Vec3 &rotation)
{
    const glm::dmat3 stretch(stretchMatrix(scene, part));
    if (stretch == glm::dmat3(1.0))
        return Vec3(1);
    const glm::dmat3 axes = stretch * rotationMatrix(rotation);
    return {glm::length(axes[0]), glm::length(axes[1]), glm::length(axes[2])};
}

// An empty `box` counts as containing nothing and becomes `other`; an empty `other` changes
// nothing.
void unite(std::optional<Box3> &box, const std::optional<Box3> &other)
{
    if (!other)
        return;
    box = box ? Box3{glm::min(box->min, other->min), glm::max(box->max, other->max)} : *other;
}

// Uses its own stack instead of recursion. Children go onto it in reverse, so with children 1 and
// 2 the stack ends in 1, which is taken first with all that lies below it before 2. Numbers
// without a part are skipped, so an unknown part gives an empty list. The links to children must
// not form a circle.
std::vector<int> subtree(const SceneData &scene, int part)
{
    std::vector<int> parts, waiting{part};
    while (!waiting.empty()) {
        const int next = waiting.back();
        waiting.pop_back();
        if (const PartData *value = scene.parts.get(next)) {
            parts.push_back(next);
            waiting.insert(waiting.end(), value->children.rbegin(), value->children.rend());
        }
    }
    return parts;
}

// In the order in which the walk first meets them. Numbers without a model are left out.
std::vector<int> modelsWithin(const SceneData &scene, int part)
{
    std::vector<int> models;
    std::set<int> seen;
    for (const int below : subtree(scene, part))
        if (const int model = scene.parts.get(below)->model; scene.models.get(model) && seen.insert(model).second)
            models.push_back(model);
    return models;
}

// Climbs from the part towards the root. The step must take the parent's number before it replaces
// `p`. A part that does not exist is within nothing, not even itself.
bool isWithin(const SceneData &scene, int part, int top)
{
    for (const PartData *p = scene.parts.get(part); p; part = p->parent, p = scene.parts.get(part))
        if (part == top)
            return true;
    return false;
}

namespace
{
// The parent must exist, as it is dereferenced unchecked; the callers test it first.
void appendChild(History &history, int parent, int child)
{
    auto value = std::make_shared<PartData>(*history.scene().parts.get(parent));
    value->children.push_back(child);
    history.set<PartData>(&SceneData::parts, parent, std::move(value));
}

// The attribute goes along with its model, which is why Copier gives each copied model an entry of
// its own.
void removeModel(History &history, int model)
{
    const SceneData &scene = history.scene();
    if (!scene.models.get(model))
        return;
    if (const int attribute = scene.models.get(model)->attribute; scene.attributes.get(attribute))
        history.set<AttributeData>(&SceneData::attributes, attribute, nullptr);
    history.set<ModelData>(&SceneData::models, model, nullptr);
}
} // namespace

// Whatever parent `part` came with is overwritten. The part is added before its parent lists it,
// because only then is its number known. Gives -1 and changes nothing if the parent does not
// exist.
int addPart(History &history, int parent, PartData part)
{
    if (!history.scene().parts.get(parent))
        return -1;
    part.parent = parent;
    const int index = history.add<PartData>(&SceneData::parts, std::make_shared<PartData>(std::move(part)));
    history.setSwitches(index, {});
    appendChild(history, parent, index);
    return index;
}

void removeTree(History &history, int part)
{
    const SceneData &scene = history.scene();
    const std::vector<int> parts = subtree(scene, part);
    if (parts.empty())
        return;
    // A root has no parent to be taken out of, and this step is passed over.
    if (const int parent = scene.parts.get(part)->parent; scene.parts.get(parent)) {
        auto value = std::make_shared<PartData>(*scene.parts.get(parent));
        std::erase(value->children, part);
        history.set<PartData>(&SceneData::parts, parent, std::move(value));
    }
    const std::set<int> gone(parts.begin(), parts.end());
    for (int light = scene.lights.next(0); light >= 0; light = scene.lights.next(light + 1))
        if (gone.count(scene.lights.get(light)->part))
            history.set<LightData>(&SceneData::lights, light, nullptr);
    // From the bottom up, so no part goes before those below it. The model's number is read while
    // the part still exists, and its users are asked for once the part is gone, so that it no
    // longer counts as one. A model shared within the tree therefore goes with its last user.
    for (auto p = parts.rbegin(); p != parts.rend(); ++p) {
        const int model = scene.parts.get(*p)->model;
        history.set<PartData>(&SceneData::parts, *p, nullptr);
        if (history.cache().users(model).empty())
            removeModel(history, model);
    }
}

// --- Copies

namespace
{
/// Copies objects of one scene into another and remembers which became which.
class Copier
{
public:
    Copier(History &history, const SceneData &source, Copies copies)
        : m_history(history), m_source(source), m_copies(copies), m_foreign(source.design != history.scene().design)
    {
    }

    // Two passes: the first gives every part its new number, the second fills in the contents. A
    // part may link to one that comes later in the list, so no link can be translated before all
    // numbers are known. If parts 5 and 6 become 20 and 21, a link from 5 to 6 becomes one from 20
    // to 21.
    int tree(int part, int parent)
    {
        const std::vector<int> parts = subtree(m_source, part);
        if (parts.empty() || !m_history.scene().parts.get(parent))
            return -1;
        const auto reserved = std::make_shared<const PartData>(); // until all links between the copies are known
        for (const int p : parts)
            m_parts[p] = m_history.add(&SceneData::parts, reserved);
        for (const int p : parts) {
            auto value = std::make_shared<PartData>(*m_source.parts.get(p));
            value->model = model(value->model);
            value->environmentMap = texture(value->environmentMap, false);
            relinkParts(*value);
            // After relinkParts(), which knows only links of the source and not the new parent.
            if (p == part)
                value->parent = parent;
            const PartSwitches *switches = m_source.switches.get(p);
            m_history.setSwitches(m_parts[p], switches ? *switches : PartSwitches{});
            m_history.set<PartData>(&SceneData::parts, m_parts[p], std::move(value));
        }
        // Last of all, so that a part copied below itself does not find its own copy among the
        // children it is copied with.
        appendChild(m_history, parent, m_parts[part]);
        return m_parts[part];
    }

    // The copy is an object of its own with a new id and joined to nothing. Links other than
    // colours and textures stay as they are.
    Ref<ShapeData> shape(const ShapeData &original)
    {
        auto value = std::make_shared<ShapeData>(original);
        value->id = newId();
        value->joined = {};
        visitLinks(*value, [&](Link kind, int &index) {
            if (kind == Link::Color)
                index = color(index);
            else if (kind == Link::Texture)
                index = texture(index, true);
        });
        return value;
    }

private:
    // A link into the copied tree leads to the copy. One that leads out of it is kept within the
    // same design and becomes -1 from another, where the number would mean some other part. The
    // lists of the route and of lit parts then drop their -1 entries.
    void relinkParts(PartData &part)
    {
        const auto here = [&](int index) {
            const auto copy = m_parts.find(index);
            return copy != m_parts.end() ? copy->second : m_foreign ? -1 : index;
        };
        visitLinks(part, [&](Link kind, int &index) {
            if (kind == Link::Part)
                index = here(index);
        });
        std::erase(part.route, -1);
        std::erase(part.litParts, -1);
    }

    int model(int index)
    {
        const ModelData *original = m_source.models.get(index);
        if (!original)
            return -1;
        if (m_copies == Copies::LinkModels && !m_foreign && m_history.scene().models.get(index))
            return index;
        // Parts that share a model in the source share one copy too. `known` stays valid while the
        // shapes are copied, since shape() inserts only into the tables of colours and textures.
        const auto [known, isNew] = m_models.try_emplace(index, -1);
        if (isNew) {
            auto value = std::make_shared<ModelData>(*original);
            for (auto &s : value->shapes)
                s = shape(*s);
            const auto &attribute = m_source.attributes.ref(value->attribute);
            value->attribute = attribute ? m_history.add(&SceneData::attributes, attribute) : -1;
            known->second = m_history.add<ModelData>(&SceneData::models, std::move(value));
        }
        return known->second;
    }

    int color(int index)
    {
        const auto &original = m_source.colors.ref(index);
        // Colour 0 of the same design stands for itself. A missing colour becomes 0 and a negative
        // number stays: 12 without an entry gives 0, -1 gives -1.
        if (!original || (index == 0 && !m_foreign))
            return std::min(index, 0);
        // The source may be an older state, so the number alone is not enough: the colour behind
        // it must still be equal.
        if (m_copies == Copies::KeepColors && !m_foreign && m_history.scene().colors.get(index) &&
            same(*m_history.scene().colors.get(index), *original))
            return index;
        const auto [known, isNew] = m_colors.try_emplace(index, -1);
        if (isNew) {
            int copy = m_foreign ? equal(m_history.scene().colors, *original) : -1;
            if (copy < 0)
                copy = m_history.add(&SceneData::colors, original);
            if (copy < 0) // all numbers are taken
                copy = !m_foreign && m_history.scene().colors.get(index) ? index : 0;
            known->second = copy;
        }
        return known->second;
    }

    /// The reflection picture of a part is a texture that nothing else uses.
    int texture(int index, bool shared)
    {
        const auto &original = m_source.textures.ref(index);
        if (!original)
            return -1;
        // Made anew at each call and noted as reflected at once, so that isReflected() knows it
        // without another search through the parts.
        if (!shared)
            return *m_reflected.insert(m_history.add(&SceneData::textures, original)).first;
        const auto [known, isNew] = m_textures.try_emplace(index, -1);
        if (isNew) {
            const int copy = m_foreign ? equal(m_history.scene().textures, *original) : -1;
            // An equal texture that serves a part as its reflection is passed over, and a new
            // entry is added instead. Only the first equal one is looked at.
            known->second = copy >= 0 && !isReflected(copy) ? copy : m_history.add(&SceneData::textures, original);
        }
        return known->second;
    }

    // Searches the parts only at the first question; exchange() gives the old value of the flag
    // and sets it. Reflections added later come in through texture().
    bool isReflected(int texture)
    {
        const Table<PartData> &parts = m_history.scene().parts;
        if (!std::exchange(m_partsSearched, true))
            for (int i = parts.next(0); i >= 0; i = parts.next(i + 1))
                m_reflected.insert(parts.get(i)->environmentMap);
        return m_reflected.contains(texture);
    }

    template <class T> static int equal(const Table<T> &table, const T &value)
    {
        for (int i = table.next(0); i >= 0; i = table.next(i + 1))
            if (same(*table.get(i), value))
                return i;
        return -1;
    }

    History &m_history;
    const SceneData &m_source;
    const Copies m_copies;
    const bool m_foreign; // from another design
    std::unordered_map<int, int> m_parts, m_models, m_colors, m_textures;
    std::set<int> m_reflected;
    bool m_partsSearched = false;
};
} // namespace

int copyTree(History &history, const SceneData &source, int part, int parent, Copies copies)
{
    return Copier(history, source, copies).tree(part, parent);
}

// One Copier serves all the shapes, so those with the same texture or colour in the source share
// its copy. The model is read again only when the copies are done, and its old shapes keep their
// numbers.
int copyShapes(History &history, const SceneData &source, const std::vector<Ref<ShapeData>> &shapes, int model)
{
    if (!history.scene().models.get(model))
        return -1;
    std::vector<Ref<ShapeData>> copies;
    Copier copier(history, source, Copies::KeepColors);
    for (const Ref<ShapeData> &shape : shapes)
        copies.push_back(copier.shape(*shape));
    auto value = std::make_shared<ModelData>(*history.scene().models.get(model));
    const int number = int(value->shapes.size());
    value->shapes.insert(value->shapes.end(), copies.begin(), copies.end());
    history.set<ModelData>(&SceneData::models, model, std::move(value));
    return number;
}

// --- Excerpts

namespace
{
// The design goes along so that a Copier can later tell whether the excerpt comes from the scene
// it copies into.
std::shared_ptr<SceneData> emptied(const SceneData &scene)
{
    auto kept = std::make_shared<SceneData>();
    kept->design = scene.design;
    return kept;
}

// Entries keep their numbers and are shared, not copied, so the links in `value` remain right
// without being translated. Models are not handled here; excerpt() adds them itself.
void keepLinks(SceneData &kept, const SceneData &scene, const auto &value)
{
    visitLinks(value, [&](Link kind, int index) {
        const auto keep = [&](auto table) {
            if ((scene.*table).get(index))
                (kept.*table).set(index, (scene.*table).ref(index));
        };
        if (kind == Link::Attribute)
            keep(&SceneData::attributes);
        else if (kind == Link::Color)
            keep(&SceneData::colors);
        else if (kind == Link::Texture)
            keep(&SceneData::textures);
    });
}
} // namespace

// The top parts still carry the numbers of their parents, which the excerpt does not contain
// unless they were asked for too. Parts named twice, or lying within one another, are just set
// again to the same value.
std::shared_ptr<const SceneData> excerpt(const SceneData &scene, std::span<const int> parts)
{
    const auto kept = emptied(scene);
    for (const int top : parts)
        for (const int part : subtree(scene, top)) {
            const PartData &value = *scene.parts.get(part);
            kept->parts.set(part, scene.parts.ref(part));
            kept->switches.set(part, scene.switches.ref(part));
            keepLinks(*kept, scene, value);
            if (const ModelData *model = scene.models.get(value.model)) {
                kept->models.set(value.model, scene.models.ref(value.model));
                keepLinks(*kept, scene, *model);
            }
        }
    return kept;
}

std::shared_ptr<const SceneData> excerpt(const SceneData &scene, const std::vector<Ref<ShapeData>> &shapes)
{
    const auto kept = emptied(scene);
    for (const Ref<ShapeData> &shape : shapes)
        keepLinks(*kept, scene, *shape);
    return kept;
}

} // namespace engine
