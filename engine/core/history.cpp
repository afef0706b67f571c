#include "engine/core/history.h"

#include "engine/core/state.h"
#include "engine/data/links.h"
#include "engine/recordaside.h"
#include "engine/scene/tree.h"
#include "engine/undocommand.h"

using namespace engine;

namespace
{
constexpr auto tableOf(const PartData *) { return &SceneData::parts; }
constexpr auto tableOf(const ModelData *) { return &SceneData::models; }
constexpr auto tableOf(const AttributeData *) { return &SceneData::attributes; }
constexpr auto tableOf(const ColorData *) { return &SceneData::colors; }
constexpr auto tableOf(const TextureData *) { return &SceneData::textures; }
constexpr auto tableOf(const LightData *) { return &SceneData::lights; }
constexpr auto tableOf(const CameraData *) { return &SceneData::viewpoints; }
constexpr auto tableOf(const LeadData *) { return &SceneData::leads; }
template <class T> constexpr auto tableFor = tableOf(static_cast<const T *>(nullptr));

void takeViews(DocumentData &document, const DocumentData &from)
{
    document.camera = from.camera;
    document.center = from.center;
    document.unitFactor = from.unitFactor;
}
/// But for the rounding that the wheel leaves behind when it is turned in and out again.
bool sameViews(const DocumentData &a, const DocumentData &b)
{
    const auto numbers = [](const DocumentData &d) {
        const View &view = d.camera.view;
        return std::array{view.eye.x,       view.eye.y,       view.eye.z,       view.direction.x,
                          view.direction.y, view.direction.z, view.fieldOfView, view.bank,
                          view.distance,    view.heading,     d.camera.width,   d.camera.height,
                          d.center.x,       d.center.y,       d.center.z,       d.unitFactor};
    };
    return a.camera.projection == b.camera.projection &&
           std::ranges::equal(numbers(a), numbers(b), [](double x, double y) {
               return std::abs(x - y) <= 1e-9 * std::max({1.0, std::abs(x), std::abs(y)});
           });
}
bool movesViews(const Touched<DocumentData> &document)
{
    return document.before && !sameViews(*document.before, *document.after);
}

/// Calls visit(value) for every value that a step keeps.
void visitValues(const UndoStep &step, auto &&visit)
{
    std::apply(
        [&](auto &...changes) {
            const auto each = [&](auto &touched) {
                for (const auto &[index, value] : touched) {
                    if (value.before)
                        visit(*value.before);
                    if (value.after && value.after != value.before)
                        visit(*value.after);
                }
            };
            (each(changes), ...);
        },
        step.changes);
    for (const auto &document : {step.document.before, step.document.after})
        if (document)
            visit(*document);
}
void visitValues(const SceneData &scene, auto &&visit)
{
    const auto each = [&](const auto &table) {
        for (int i = table.next(0); i >= 0; i = table.next(i + 1))
            visit(*table.get(i));
    };
    each(scene.parts);
    each(scene.models);
    each(scene.leads);
    each(scene.lights);
    visit(*scene.document);
}
bool names(const auto &value, Link kind, int index)
{
    bool found = false;
    visitLinks(value, [&](Link k, int i) { found = found || (k == kind && i == index); });
    return found;
}

bool isCounted(const std::unique_ptr<UndoStep> &step) { return !step->tag.onlyViews; }

bool differsOnlyInViews(const Touched<DocumentData> &document)
{
    DocumentData before = *document.before;
    takeViews(before, *document.after);
    return same(before, *document.after);
}

/// A new texture that nothing shows is no change.
bool isEdit(const UndoStep &step)
{
    const auto changesNothing = []<class T>(const Changes<T> &changes) {
        return std::same_as<T, TextureData>
                   ? std::ranges::none_of(changes, [](const auto &change) { return change.second.before != nullptr; })
                   : changes.empty();
    };
    return !std::apply([&](auto &...changes) { return (changesNothing(changes) && ...); }, step.changes) ||
           (step.document.before && !differsOnlyInViews(step.document)) ||
           std::ranges::any_of(step.appStates,
                               [](const auto &state) { return state.second.first != state.second.second; });
}

template <class T> constexpr Link linkTo = Link::Part;
template <> constexpr Link linkTo<ModelData> = Link::Model;
template <> constexpr Link linkTo<AttributeData> = Link::Attribute;
template <> constexpr Link linkTo<ColorData> = Link::Color;
template <> constexpr Link linkTo<TextureData> = Link::Texture;

/// Callers rely on new lights, viewpoints and paths having the highest number of all.
template <class T>
constexpr bool alwaysLast = std::same_as<T, LightData> || std::same_as<T, CameraData> || std::same_as<T, LeadData>;
template <class T> constexpr int mostIndices = std::same_as<T, ColorData> ? 32768 : std::numeric_limits<int>::max();
} // namespace

History::History(SceneData &scene, std::function<void()> settled) : m_scene(scene), m_settled(std::move(settled))
{
    countIndices();
}

void History::setDocument(Ref<DocumentData> document)
{
    if (m_open && !m_enabled) { // the views still come back with the step
        auto kept = std::make_shared<DocumentData>(*document);
        takeViews(*kept, *m_scene.document);
        m_open->document.before = merged<DocumentData>(m_open->document.before, m_scene.document, kept);
    }
    m_scene.document = std::move(document);
}

void History::setSwitches(int part, const PartSwitches &switches)
{
    m_scene.switches.set(part, std::make_shared<PartSwitches>(switches));
}

void History::replace(SceneData scene)
{
    clear();
    m_scene = std::move(scene);
    m_looseTextures.clear();
    m_cache.forget();
    countIndices();
}

// --- Records

std::unique_ptr<UndoStep> History::newStep(int id, const OperationTag &tag, int level) const
{
    auto step = std::make_unique<UndoStep>();
    step->id = id;
    step->tag = tag;
    step->level = level;
    step->document.before = m_scene.document;
    return step;
}

int History::begin(int type, const QString &caption, int level)
{
    if (m_open)
        end();
    auto step = newStep(m_lastId + 1, {type, caption}, level);
    for (const auto &[state, functions] : m_appStates)
        step->appStates[state].first = functions.get();
    ++m_lastId;
    m_open = std::move(step);
    return 0;
}

/// Completes a step with the values as they are now; what is as before leaves it.
void History::close(UndoStep &step)
{
    const auto complete = [this]<class T>(Changes<T> &changes) {
        Table<T> &table = m_scene.*tableFor<T>;
        for (auto entry = changes.begin(); entry != changes.end();) {
            auto &[index, touched] = *entry;
            touched.after = table.ref(index);
            const bool unchanged = same(touched.before, touched.after);
            if (unchanged && touched.before != touched.after) // one value again, as older steps know it
                table.set(index, touched.before);
            entry = unchanged ? changes.erase(entry) : std::next(entry);
        }
    };
    std::apply([&](auto &...changes) { (complete(changes), ...); }, step.changes);
    step.document.after = m_scene.document;
    if (step.document.before == step.document.after || same(*step.document.before, *step.document.after))
        step.document = {};
}

void History::closeRecord()
{
    for (auto &[state, bytes] : m_open->appStates) {
        const auto known = m_appStates.find(state);
        bytes.second = known != m_appStates.end() ? known->second.get() : bytes.first;
    }
    close(*m_open);
}

int History::end(bool apart)
{
    if (!m_open)
        return -1;
    closeRecord();
    std::unique_ptr<UndoStep> step = std::move(m_open);
    step->tag.isApart = apart;
    if (isEdit(*step)) {
        m_done.push_back(std::move(step));
        drop(m_undone, 0);
        drop(m_done, size_t(m_depth));
    } else if (movesViews(step->document) && m_depth > 0) {
        addLooking(std::move(step));
    }
    freeTextures();
    return 0;
}

void History::addLooking(std::unique_ptr<UndoStep> step)
{
    step->tag.onlyViews = true;
    step->changes = {};
    while (!m_undone.empty() && m_undone.back()->tag.onlyViews)
        m_undone.pop_back();
    for (; !m_done.empty() && m_done.back()->tag.onlyViews; m_done.pop_back()) {
        const UndoStep &former = *m_done.back();
        if (former.level != step->level) // its views would show nothing here
            continue;
        if (former.tag.isApart || step->tag.isApart)
            break;
        reachBack(*step, former);
    }
    if (movesViews(step->document))
        m_done.push_back(std::move(step));
}

/// Makes the step begin where the one before it began. What has happened between them outside the history stays out.
void History::reachBack(UndoStep &step, const UndoStep &former)
{
    const auto reach = []<class T>(Changes<T> &changes, const Changes<T> &earlier) {
        for (const auto &[index, touched] : earlier) {
            const auto [known, isNew] = changes.try_emplace(index, touched);
            Touched<T> &both = known->second;
            if (isNew)
                continue;
            both.before = merged(both.before, touched.after, touched.before);
            if (same(both.before, both.after))
                changes.erase(known);
        }
    };
    [&]<class... T>(std::tuple<Changes<T>...> &changes, const std::tuple<Changes<T>...> &earlier) {
        (reach(std::get<Changes<T>>(changes), std::get<Changes<T>>(earlier)), ...);
    }(step.changes, former.changes);

    if (auto &document = step.document; !document.before) {
        document = former.document;
    } else if (former.document.before) {
        auto before = std::make_shared<DocumentData>(
            *merged<DocumentData>(document.before, former.document.after, former.document.before));
        if (movesViews(former.document))
            takeViews(*before, *former.document.before);
        document.before = std::move(before);
        if (same(*document.before, *document.after))
            document = {};
    }
    for (const auto &[state, bytes] : former.appStates)
        step.appStates.try_emplace(state, bytes).first->second.first = bytes.first;
}

int History::join(int former)
{
    if (m_done.size() < 2 || m_done[m_done.size() - 2]->id != former)
        return -1;
    auto newest = std::move(m_done.back());
    m_done.pop_back();
    forget(*newest);
    forget(*m_done.back());
    reachBack(*newest, *m_done.back());
    m_done.pop_back();
    if (!isEdit(*newest))
        return -1;
    m_done.push_back(std::move(newest));
    return m_done.back()->id;
}

int History::cancel()
{
    if (!m_open)
        return -1;
    closeRecord();
    auto step = std::move(m_open);
    apply(step, true);
    return 0;
}

void History::setAside(const std::function<void()> &change)
{
    m_asideTakenBack = m_open && !change;
    if (m_asideTakenBack)
        closeRecord();
    m_aside = std::move(m_open);
    if (m_asideTakenBack)
        return apply(m_aside, true);
    if (!change)
        return;
    const bool enabled = std::exchange(m_enabled, true);
    m_open = newStep(0, {}, 0);
    change();
    m_enabled = enabled;
}

void History::takeUp()
{
    cancel(); // the change
    if (m_asideTakenBack) {
        apply(m_aside, false);
        if (!m_aside->document.before) // a step that is done needs none where nothing has changed
            m_aside->document.before = m_scene.document;
    }
    m_open = std::move(m_aside);
}

void History::setDepth(int steps)
{
    m_depth = steps < 0 ? 16 : steps;
    drop(m_undone, size_t(m_depth));
    drop(m_done, size_t(m_depth - std::ranges::count_if(m_undone, isCounted)));
    freeTextures();
}

void History::clear()
{
    m_open.reset();
    m_aside.reset();
    drop(m_undone, 0);
    drop(m_done, 0);
    freeTextures();
}

/// Keeps so many of the newest edits, with the looking around between them.
void History::drop(Steps &steps, size_t edits)
{
    for (auto surplus = std::ranges::count_if(steps, isCounted) - ptrdiff_t(edits);
         !steps.empty() && (surplus > 0 || edits == 0); steps.pop_front()) {
        surplus -= isCounted(steps.front());
        forget(*steps.front());
    }
}

void History::forget(const UndoStep &step)
{
    visitValues(step, [this](const auto &value) { noteTextures(&value, decltype (&value)(nullptr)); });
}

// --- Undo and redo

int History::undo(int steps, int level) { return travel(steps, true, level); }
int History::redo(int steps, int level) { return travel(steps, false, level); }

int History::travel(int steps, bool back, int level)
{
    end();
    auto &from = back ? m_done : m_undone, &to = back ? m_undone : m_done;
    int done = 0;
    for (; done < steps && !from.empty(); ++done) {
        auto step = std::move(from.back());
        from.pop_back();
        const Ref<DocumentData> here = m_scene.document;
        apply(step, back);
        if (step->level != level) { // its views would show nothing here
            auto document = std::make_shared<DocumentData>(*m_scene.document);
            takeViews(*document, *here);
            m_scene.document = std::move(document);
        }
        to.push_back(std::move(step));
    }
    return done;
}

/// Carries out a step, or takes it back. What this changed takes the place of the step.
void History::apply(std::unique_ptr<UndoStep> &step, bool back)
{
    const auto taken = std::move(step);
    const bool enabled = std::exchange(m_enabled, true);
    m_open = newStep(taken->id, taken->tag, taken->level);

    const auto put = [&]<class T>(const Changes<T> &changes) {
        for (const auto &[index, touched] : changes) {
            Table<T> &table = m_scene.*tableFor<T>;
            const Ref<T> old = table.ref(index);
            const Ref<T> value =
                back ? merged(old, touched.after, touched.before) : merged(old, touched.before, touched.after);
            if (value == old)
                continue;
            note(std::get<Changes<T>>(m_open->changes), index, old, value);
            noteTextures(old.get(), value.get());
            table.set(index, value);
        }
    };
    std::apply([&](auto &...changes) { (put(changes), ...); }, taken->changes);

    if (const auto &document = taken->document; document.before) {
        const auto &from = back ? document.after : document.before, &to = back ? document.before : document.after;
        auto value = std::make_shared<DocumentData>(*merged<DocumentData>(m_scene.document, from, to));
        if (!sameViews(*from, *to)) // a step that moved a view is there to bring it back, wherever it is now
            takeViews(*value, *to);
        m_scene.document = std::move(value);
    }
    const auto tell = [this]<class T>(const Changes<T> &changes) { // now that all values are in place
        for (const auto &[index, touched] : changes)
            m_cache.changed(index, touched.before.get(), (m_scene.*tableFor<T>).get(index));
    };
    std::apply([&](auto &...changes) { (tell(changes), ...); }, m_open->changes);
    mendTree(*m_open);
    close(*m_open);

    step = std::move(m_open);
    step->appStates = taken->appStates;
    if (back) {
        const auto turn = [](auto &changes) {
            for (auto &[index, touched] : changes)
                std::swap(touched.before, touched.after);
        };
        std::apply([&](auto &...changes) { (turn(changes), ...); }, step->changes);
        std::swap(step->document.before, step->document.after);
    }
    if (m_settled)
        m_settled();

    m_enabled = false;
    for (const auto &[state, bytes] : step->appStates)
        if (const auto known = m_appStates.find(state); known != m_appStates.end() && bytes.first != bytes.second)
            known->second.set(back ? bytes.first : bytes.second);
    m_enabled = enabled;
}

/// Parents and children agree again after a step met changes from outside the history: the parent's number
/// counts, and what has lost its place in the tree goes.
void History::mendTree(const UndoStep &step)
{
    std::vector<int> parts;
    for (const auto &[index, touched] : std::get<Changes<PartData>>(step.changes)) {
        parts.push_back(index);
        if (!m_scene.parts.get(index) && touched.before) { // who was linked to it outside the history?
            parts.push_back(touched.before->parent);
            parts.insert(parts.end(), touched.before->children.begin(), touched.before->children.end());
        }
    }
    const auto change = [this](int index, auto &&edit) {
        auto value = std::make_shared<PartData>(*m_scene.parts.get(index));
        edit(*value);
        set<PartData>(&SceneData::parts, index, std::move(value));
    };
    std::vector<int> lost;
    for (const int index : parts) {
        int above = index, steps = 0;
        while (above > 0 && m_scene.parts.get(above) && steps <= m_scene.parts.size()) {
            above = m_scene.parts.get(above)->parent;
            ++steps;
        }
        if (!m_scene.parts.get(index) || above == 0)
            continue;
        if (steps > m_scene.parts.size()) { // it lies below itself
            auto value = std::make_shared<PartData>(*m_scene.parts.get(index));
            value->parent = 0;
            note(std::get<Changes<PartData>>(m_open->changes), index, m_scene.parts.ref(index), {});
            m_scene.parts.set(index, value);
            m_cache.forget();
        } else {
            lost.push_back(index);
        }
    }
    for (const int index : parts) {
        const PartData *part = m_scene.parts.get(index);
        if (!part)
            continue;
        std::set<int> seen;
        const auto stray = [&](int child) {
            const PartData *value = m_scene.parts.get(child);
            return !value || value->parent != index || !seen.insert(child).second;
        };
        if (std::any_of(part->children.begin(), part->children.end(), stray)) {
            seen.clear();
            change(index, [&](PartData &value) { std::erase_if(value.children, stray); });
        }
    }
    for (const int index : parts) {
        const PartData *part = m_scene.parts.get(index);
        const PartData *parent = part ? m_scene.parts.get(part->parent) : nullptr;
        if (parent && std::find(parent->children.begin(), parent->children.end(), index) == parent->children.end())
            change(part->parent, [&](PartData &value) { value.children.push_back(index); });
    }
    for (const int index : lost)
        removeTree(*this, index);
    for (int light = m_scene.lights.next(0); light >= 0; light = m_scene.lights.next(light + 1))
        if (const int owner = m_scene.lights.get(light)->part; owner >= 0 && !m_scene.parts.get(owner))
            set<LightData>(&SceneData::lights, light, nullptr);
}

int History::operation(int level) const
{
    const auto &steps = level > 0 ? m_done : m_undone;
    const size_t distance = size_t(std::abs(level));
    return distance > 0 && distance <= steps.size() ? steps[steps.size() - distance]->id : -1;
}

bool History::tag(int id, OperationTag &tag) const
{
    tag = {};
    for (const auto *steps : {&m_done, &m_undone})
        for (const auto &step : *steps)
            if (step->id == id) {
                tag = step->tag;
                return true;
            }
    return false;
}

void History::registerAppState(int state, std::function<QByteArray()> get, std::function<void(const QByteArray &)> set)
{
    m_appStates[state] = {std::move(get), std::move(set)};
    if (m_open)
        m_open->appStates[state].first = m_appStates[state].get();
}

// --- Indices

void History::countIndices()
{
    const auto count = [this]<class T>(Indices<T> &indices) {
        const Table<T> &table = m_scene.*tableFor<T>;
        indices = {};
        for (indices.top = table.size(); indices.top > 0 && !table.get(indices.top - 1);)
            --indices.top;
        if constexpr (std::same_as<T, LeadData>) // paths are numbered behind the two other lists of views
            indices.top = std::max(indices.top, 2);
    };
    std::apply([&](auto &...indices) { (count(indices), ...); }, m_indices);
}

template <class T> int History::freeIndex()
{
    auto &indices = std::get<Indices<T>>(m_indices);
    if constexpr (!alwaysLast<T>) {
        if (indices.free.empty() && indices.top >= indices.search)
            searchFree<T>();
        while (!indices.free.empty()) {
            const int index = indices.free.back();
            indices.free.pop_back();
            if (!(m_scene.*tableFor<T>).get(index))
                return index;
        }
    }
    return indices.top < mostIndices<T> ? indices.top++ : -1;
}

/// Finds the numbers that neither the scene nor any step names any more, so that a long day of work does not
/// use them up.
template <class T> void History::searchFree()
{
    auto &indices = std::get<Indices<T>>(m_indices);
    std::vector<bool> named(size_t(indices.top), false);
    const auto mark = [&](int index) {
        if (index >= 0 && index < indices.top)
            named[size_t(index)] = true;
    };
    const auto markLinks = [&](const auto &value) {
        visitLinks(value, [&](Link kind, int index) {
            if (kind == linkTo<T>)
                mark(index);
        });
    };
    visitValues(m_scene, markLinks);
    const auto markStep = [&](const UndoStep &step) {
        visitValues(step, markLinks);
        for (const auto &[index, touched] : std::get<Changes<T>>(step.changes))
            mark(index);
    };
    for (const auto *step : {&m_open, &m_aside})
        if (*step)
            markStep(**step);
    for (const auto *steps : {&m_done, &m_undone})
        for (const auto &step : *steps)
            markStep(*step);
    if constexpr (std::same_as<T, TextureData>)
        for (int i = 0; i < indices.top; ++i)
            for (const auto &needed : m_textureKeepers)
                if (needed(i))
                    mark(i);
    for (int i = indices.top; --i > 0;)
        if (!named[size_t(i)] && !(m_scene.*tableFor<T>).get(i))
            indices.free.push_back(i);
    indices.search = std::min(mostIndices<T>, indices.top + std::max(4096, indices.top / 2));
}

template int History::freeIndex<PartData>();
template int History::freeIndex<ModelData>();
template int History::freeIndex<AttributeData>();
template int History::freeIndex<ColorData>();
template int History::freeIndex<TextureData>();
template int History::freeIndex<LightData>();
template int History::freeIndex<CameraData>();
template int History::freeIndex<LeadData>();

// --- Textures that nothing shows

void History::noteTextures(const PartData *old, const PartData *now)
{
    if (old && old->environmentMap >= 0 && (!now || now->environmentMap != old->environmentMap))
        m_looseTextures.insert(old->environmentMap);
}

void History::noteTextures(const ModelData *old, const ModelData *now)
{
    for (size_t i = 0; old && i < old->shapes.size(); ++i) {
        const ShapeData *present = now && i < now->shapes.size() ? now->shapes[i].get() : nullptr;
        if (present == old->shapes[i].get())
            continue;
        visitLinks(*old->shapes[i], [&](Link kind, int index) {
            if (kind == Link::Texture && index >= 0 && !(present && names(*present, kind, index)))
                m_looseTextures.insert(index);
        });
    }
}

bool History::namesTexture(int texture) const
{
    bool found = false;
    const auto look = [&](const auto &value) { found = found || names(value, Link::Texture, texture); };
    for (const auto *step : {&m_open, &m_aside})
        if (*step)
            visitValues(**step, look);
    for (const auto *steps : {&m_done, &m_undone})
        for (auto step = steps->rbegin(); !found && step != steps->rend(); ++step)
            visitValues(**step, look);
    if (!found)
        visitValues(m_scene, look);
    return found;
}

void History::freeTextures()
{
    std::erase_if(m_looseTextures, [this](int texture) {
        if (!m_scene.textures.get(texture))
            return true;
        for (const auto &needed : m_textureKeepers)
            if (needed(texture))
                return false;
        if (!namesTexture(texture)) {
            const bool enabled = std::exchange(m_enabled, true); // a cancelled record is to bring it back
            set<TextureData>(&SceneData::textures, texture, nullptr);
            m_enabled = enabled;
        }
        return true;
    });
}

// --- The program's functions

RecordAside::RecordAside(const std::function<void()> &change)
    : m_selection(std::make_unique<SelectionState>(state().selection))
{
    state().history.setAside(change);
}

RecordAside::~RecordAside()
{
    state().history.takeUp();
    state().selection = std::move(*m_selection); // it may lie on what was away
}

int Qmi_BeginRecord(int type, const QString &caption)
{
    return state().history.begin(type, caption, state().selection.currentPart);
}
int Qmi_EndRecord(bool apart) { return state().history.end(apart); }
int Qmi_CancelRecord() { return state().history.cancel(); }
void Qmi_EnableUndo(bool on) { state().history.enable(on); }
void Qmi_SetUndoLevel(int steps) { state().history.setDepth(steps); }
void Qmi_ClearUndo() { state().history.clear(); }
int Qmi_JoinSteps(int former) { return state().history.join(former); }
int Qmi_Undo(int steps) { return state().history.undo(steps, state().selection.currentPart); }
int Qmi_Redo(int steps) { return state().history.redo(steps, state().selection.currentPart); }
int Qmi_GetLastOperationID(int level) { return state().history.operation(level); }
bool Qmi_GetOperationTag(int id, OperationTag &tag) { return state().history.tag(id, tag); }
void Qmi_RegisterAppState(int state, std::function<QByteArray()> get, std::function<void(const QByteArray &)> set)
{
    ::state().history.registerAppState(state, std::move(get), std::move(set));
}
