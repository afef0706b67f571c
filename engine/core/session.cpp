/*
 * Keeps track of which engine is current on each thread and carries the settings that outlive a
 * scene. The free functions take no engine argument: they reach their data through state(), so
 * what they read or change depends on the engine current on the calling thread. A new scene enters
 * through Engine::State::open, which replaces the history's scene before it resets what referred
 * to the old one. The rest serves messages, setting items, units, the work folder and the lookup
 * of files that a scene names.
 */
#include "engine/session.h"

#include "engine/core/state.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"

#include <QDir>
#include <QFileInfo>

using namespace engine;
using namespace Qt::StringLiterals;

// --- Engines

namespace
{
thread_local Engine *currentEngine = nullptr;
}

Engine::State::State()
{
    // The history asks this before it frees a texture that nothing shows any more. The lambda
    // holds `this`, so a State must stay at its address.
    history.keepTextures([this](int texture) { return materials.needs(texture); });
}

Engine::Engine() : m_state(std::make_unique<State>())
{
    m_state->session.searchPaths[0] = {QDir::currentPath(), dataFolder()};
    // Only the first engine on a thread becomes current by itself; a later one needs an
    // EngineScope.
    if (!currentEngine)
        currentEngine = this;
}

Engine::~Engine()
{
    if (currentEngine == this)
        currentEngine = nullptr;
}

Engine *Engine::current() { return currentEngine; }

// Scopes must end in reverse order of their creation, since each puts back the engine it found.
EngineScope::EngineScope(Engine &engine) : m_former(std::exchange(currentEngine, &engine)) {}
EngineScope::~EngineScope() { currentEngine = m_former; }

Engine::State &engine::state()
{
    if (currentEngine)
        return currentEngine->state();
    // Made once per thread and kept, so repeated calls without an engine share one state and warn
    // only once.
    thread_local std::unique_ptr<Engine::State> nobody;
    if (!nobody) {
        qWarning("A thread without an engine uses one: what it does there is lost");
        nobody = std::make_unique<Engine::State>();
    }
    return *nobody;
}

std::shared_ptr<const SceneData> Qmi_Snapshot() { return std::make_shared<const SceneData>(scene()); }

void Engine::State::open(SceneData scene)
{
    history.replace(std::move(scene));
    selection = {};
    // This item holds a part index, which would mean nothing in the new scene. The other items are
    // settings and stay.
    session.items[ItemShasenPart] = -1;
    session.unloadedTextures.clear();
    session.shapeMarks.clear();
    materials = {};
    view.beginScene();
    motion.beginScene();
    draw.beginScene();
}

void Engine::State::dropLostPointers()
{
    // A lost current part falls back to 0, whereas a lost selected part becomes -1, no part.
    if (!scene.parts.get(selection.currentPart))
        selection.currentPart = 0;
    if (selection.placementLayer > 0 && !scene.parts.get(selection.placementLayer))
        selection.placementLayer = 0;
    if (!scene.parts.get(selection.part))
        selection.part = -1;
    if (selection.shape < 0)
        selection.shape = {};
    if (!scene.parts.get(session.items[ItemShasenPart]))
        session.items[ItemShasenPart] = -1;
}

int Qmi_Initialize()
{
    state().open(newScene());
    state().history.dropAppStates();
    return 0;
}

void Qmi_Terminate()
{
    Qmi_TerminateDraw();
    Qmi_Initialize();
}

void Qmi_TerminateDraw() { state().draw.release(); }

// --- Work folder

int Qmi_SetTempWork(const QString &name)
{
    // The name becomes a single folder level below the temporary one; a slash or a dot name would
    // lead elsewhere.
    if (name.isEmpty() || name.contains(u'/') || name == u"."_s || name == u".."_s)
        return -1;
    state().session.workName = name;
    return 0;
}

QString engine::workFile(const QString &name)
{
    SessionState &session = state().session;
    const QString folder =
        privateFolder(Qmi_GetTempFolder() + u'/' + (session.workName.isEmpty() ? u"engine"_s : session.workName));
    const QString path = folder + u'/' + name;
    // Noted once however often it is asked for, so that Qmi_ReleaseTempWork can remove it.
    if (!session.ownFiles.contains(path))
        session.ownFiles.append(path);
    return path;
}

void Qmi_ReleaseTempWork()
{
    // The list is emptied as it is taken, so a second call removes nothing. The folder itself
    // stays.
    for (const QString &path : std::exchange(state().session.ownFiles, {}))
        QFile::remove(path);
}

// --- Messages

int Qmi_SetMessageSwitch(int value) { return std::exchange(state().session.messages, value); }

void Qmi_SetMessageHandler(std::function<void(const QString &)> handler)
{
    state().session.messageHandler = std::move(handler);
}

void engine::showMessage(const QString &text)
{
    const SessionState &session = state().session;
    qInfo().noquote() << text;
    if (session.messages != 0 && session.messageHandler)
        session.messageHandler(text);
}

// --- Setting items

void Qmi_SetExtEnv(int item, int value) { state().session.items[item] = value; }

int Qmi_GetExtEnv(int item)
{
    const auto &items = state().session.items;
    const auto found = items.find(item);
    // An item never set reads as 0, and asking does not create it.
    return found != items.end() ? found->second : 0;
}

QString Qmi_GetExtEnvString(int item) { return item == ItemMissingFile ? state().session.missingPicture : QString(); }

// --- Units

void Qmi_SetUnit(int unit) { state().session.unit = unit >= 0 && unit <= 3 ? unit : 0; }
int Qmi_GetUnit() { return state().session.unit; }

double Qmi_UnitLength(int unit)
{
    static constexpr double lengths[] = {1, 10, 1000, 25.4};
    return lengths[unit >= 0 && unit <= 3 ? unit : 0];
}

// --- Search paths

int Qmi_SetSearchPath(int list, int index, const QString &folder)
{
    // An index equal to the size is allowed and appends. The list number is tested first because
    // it indexes the array.
    if (list < 0 || list > 1 || index < 0 || index > state().session.searchPaths[list].size())
        return -1;
    state().session.searchPaths[list].insert(index, QDir::cleanPath(folder));
    return 0;
}

int Qmi_ClearSearchPath(int list)
{
    if (list < 0 || list > 1)
        return -1;
    state().session.searchPaths[list].clear();
    return 0;
}

QString engine::findSceneFile(const QString &stored, const QString &documentFolder)
{
    if (stored.isEmpty())
        return {};
    QString path = stored;
    // Stored paths may use backslashes; with slashes, the last section is the bare file name.
    path.replace(u'\\', u'/');
    QStringList folders;
    if (!documentFolder.isEmpty())
        folders += documentFolder;
    folders += state().session.searchPaths[0] + state().session.searchPaths[1];
    const auto file = [](const QString &candidate) {
        const QString found = findFile(candidate);
        return QFileInfo(found).isFile() ? found : QString();
    };
    if (QDir::isAbsolutePath(path)) {
        if (const QString found = file(path); !found.isEmpty())
            return found;
    }
    // All folders are tried with the whole relative path before any with the bare name:
    // "tex/wood.png" with folders A and B gives A/tex/wood.png, B/tex/wood.png, A/wood.png,
    // B/wood.png. An absolute path takes part only by its name.
    for (const QString &name : {path, path.section(u'/', -1)})
        for (const QString &folder : folders)
            if (const QString found = QDir::isAbsolutePath(name) ? QString() : file(folder + u'/' + name);
                !found.isEmpty())
                return found;
    return {};
}
