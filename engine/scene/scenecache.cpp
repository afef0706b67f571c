/*
 * Keeps answers derived from the scene and drops them as parts and models change. The changed
 * calls compare the old and new record and discard only what the difference touches, while forget
 * drops the tables wholesale; the next question fills them again. Boxes are built from the shapes
 * upwards, each part asking its children through the same cache, so after one change only the way
 * up to the top is computed anew. This holds only if each change is told, or forget is called
 * after it.
 */
#include "engine/scene/scenecache.h"

#include "engine/scene/tree.h"

#include <algorithm>

namespace engine
{

void SceneCache::changed(int part, const PartData *old, const PartData *now)
{
    const int before = old ? old->model : -1, after = now ? now->model : -1;
    // Before the table is built there is nothing to mend, as users will scan the whole scene.
    // Later the part is inserted in order: 7 added to 2, 5, 9 gives 2, 5, 7, 9.
    if (m_usersKnown && before != after) {
        if (before >= 0)
            std::erase(m_users[before], part);
        if (after >= 0) {
            auto &users = m_users[after];
            users.insert(std::lower_bound(users.begin(), users.end(), part), part);
        }
    }
    // A missing record counts as not shown, so creating or deleting a part without the flag keeps
    // the set.
    if ((old && old->poseShown) != (now && now->poseShown))
        m_posed.reset();
    // A part's box is kept without its own placement. Moving the part therefore leaves its own box
    // valid and spoils only those above it.
    if (before != after || !old || !now || old->children != now->children)
        forgetBoxes(part);
    if (old)
        forgetBoxesAbove(old->parent);
    // After a change of parent both chains lose their boxes, the one it left and the one it
    // joined.
    if (now && (!old || now->parent != old->parent))
        forgetBoxesAbove(now->parent);
}

void SceneCache::changed(int model, const ModelData *old, const ModelData *now)
{
    if (old && now && old->shapes == now->shapes)
        return;
    // A model can be shown by several parts, and each of them has its own chain of boxes to drop.
    for (const int part : users(model))
        forgetBoxesAbove(part);
}

void SceneCache::forget()
{
    // The remembered places need no clearing, because place checks each one against the list of
    // children before using it.
    m_usersKnown = false;
    m_users.clear();
    m_posed.reset();
    m_boxes.clear();
}

const std::set<int> &SceneCache::posed()
{
    if (!m_posed) {
        m_posed.emplace();
        for (int part = m_scene.parts.next(0); part >= 0; part = m_scene.parts.next(part + 1))
            if (m_scene.parts.get(part)->poseShown)
                m_posed->insert(part);
    }
    return *m_posed;
}

const std::vector<int> &SceneCache::users(int model)
{
    if (!m_usersKnown) {
        m_users.clear();
        for (int part = m_scene.parts.next(0); part >= 0; part = m_scene.parts.next(part + 1))
            if (const int used = m_scene.parts.get(part)->model; used >= 0)
                m_users[used].push_back(part);
        m_usersKnown = true;
    }
    static const std::vector<int> none;
    const auto found = m_users.find(model);
    return found != m_users.end() ? found->second : none;
}

int SceneCache::place(int part)
{
    const PartData *value = m_scene.parts.get(part);
    const PartData *parent = value ? m_scene.parts.get(value->parent) : nullptr;
    if (!parent)
        return -1;
    m_places.resize(size_t(m_scene.parts.size()), -1);
    const auto &siblings = parent->children;
    // A remembered place counts only if the part still stands there. Otherwise all siblings are
    // numbered in one pass: when 4 leaves 4, 7, 9, the place 1 kept for 7 now holds 9, so 7
    // becomes 0 and 9 becomes 1.
    if (const int known = m_places[size_t(part)];
        known < 0 || known >= int(siblings.size()) || siblings[size_t(known)] != part)
        for (size_t i = 0; i < siblings.size(); ++i)
            m_places[size_t(siblings[i])] = int(i);
    return m_places[size_t(part)];
}

void SceneCache::forgetBoxes(int part)
{
    if (part >= 0 && part < int(m_boxes.size()))
        m_boxes[size_t(part)] = {};
}

void SceneCache::forgetBoxesAbove(int part)
{
    // While an undo step is being put back, a part may lie below itself.
    for (int steps = m_scene.parts.size(); part >= 0 && steps > 0; --steps) {
        forgetBoxes(part);
        part = m_scene.parts.get(part) ? m_scene.parts.get(part)->parent : -1;
    }
}

namespace
{
/// Whether the box after the matrix is as tight as that of the content: each axis goes to one axis.
bool keepsBoxes(const glm::dmat3 &matrix)
{
    // The comparison with zero is exact. A turn by 45 degrees puts two entries into a row and
    // fails; a quarter turn with a tiny rounding rest fails as well, which costs time but not
    // accuracy.
    for (int row = 0; row < 3; ++row)
        if ((matrix[0][row] != 0) + (matrix[1][row] != 0) + (matrix[2][row] != 0) > 1)
            return false;
    return true;
}

} // namespace

std::optional<Box3> shapeBox(const ShapeData &shape, const glm::dmat4 &matrix)
{
    const Surface &surface = shape.body->surface();
    if (!surface.mesh->polygons())
        return {};
    // Turning the corners of a finished box can make it too large: a disc 1 wide stays 1 wide at
    // 45 degrees, but its square would give 1.41. In that case the mesh itself is measured.
    return keepsBoxes(glm::dmat3(matrix)) ? transformed(matrix, surface.box) : boxAround(*surface.mesh, matrix);
}

std::optional<Box3> SceneCache::box(int part, const glm::dmat4 &matrix)
{
    if (!m_scene.parts.get(part))
        return {};
    if (int(m_boxes.size()) < m_scene.parts.size())
        m_boxes.resize(size_t(m_scene.parts.size()));

    const glm::dmat3 turn(matrix);
    if (keepsBoxes(turn)) {
        // Empty content is remembered too, since known is kept apart from the box.
        if (!m_boxes[size_t(part)].known) {
            const auto own = contentBox(part, glm::dmat4(1.0));
            m_boxes[size_t(part)].own = own;
            m_boxes[size_t(part)].known = true;
        }
        const auto &own = m_boxes[size_t(part)].own;
        return own ? std::optional(transformed(matrix, *own)) : std::nullopt;
    }
    // Only the last turn is kept, and the shift is not part of the comparison. Moving a turned
    // part by 10 reuses its box and adds the 10 below.
    if (!m_boxes[size_t(part)].turnedKnown || m_boxes[size_t(part)].turn != turn) {
        const auto turned = contentBox(part, glm::dmat4(turn));
        Boxes &boxes = m_boxes[size_t(part)];
        boxes.turned = turned;
        boxes.turn = turn;
        boxes.turnedKnown = true;
    }
    const auto &turned = m_boxes[size_t(part)].turned;
    const Vec3 shift(matrix[3]);
    return turned ? std::optional(Box3{turned->min + shift, turned->max + shift}) : std::nullopt;
}

std::optional<Box3> SceneCache::contentBox(int part, const glm::dmat4 &matrix)
{
    std::optional<Box3> box;
    const PartData &value = *m_scene.parts.get(part);
    if (const ModelData *model = m_scene.models.get(value.model))
        for (const auto &shape : model->shapes)
            unite(box, shapeBox(*shape, matrix * placementMatrix(shape->placement)));
    // Asking through box instead of contentBox lets children that did not change answer from their
    // own stored boxes.
    for (const int child : value.children)
        if (const PartData *below = m_scene.parts.get(child))
            unite(box, this->box(child, matrix * placementMatrix(below->placement)));
    return box;
}

} // namespace engine
