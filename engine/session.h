#pragma once
// Start and end of an engine, work folder, messages, setting items, units, search paths, wizards and plug-ins.

#include "engine/options.h"

#include <QByteArray>
#include <QString>
#include <functional>
#include <memory>

namespace engine
{
struct SceneData;
}
using engine::SceneData;

// Engines

/// One scene with its undo history, draw areas, search paths and work folder.
/// The first engine of a thread becomes current by itself.
class Engine
{
public:
    Engine();
    ~Engine();
    Engine(const Engine &) = delete;
    Engine &operator=(const Engine &) = delete;

    /// The engine on which the functions of the calling thread act; null before the first one.
    static Engine *current();

    struct State; // known to the engine's own sources only
    State &state() { return *m_state; }

private:
    std::unique_ptr<State> m_state;
};
/// Makes an engine current, and the former one again at its end.
class EngineScope
{
public:
    explicit EngineScope(Engine &engine);
    ~EngineScope();
    EngineScope(const EngineScope &) = delete;
    EngineScope &operator=(const EngineScope &) = delete;

private:
    Engine *m_former;
};

/// The scene as it is now: free to take, safe to read on any thread (scenedata.h).
std::shared_ptr<const SceneData> Qmi_Snapshot();

/// Empties the scene and its history. Search paths, units, display modes and setting items stay; draw options don't.
int Qmi_Initialize();
/// Frees scene, history and textures; harmless when repeated.
void Qmi_Terminate();
/// Frees the draw areas; harmless when repeated.
void Qmi_TerminateDraw();

// Work folder

/// Names the folder below the user's temporary one; it is made when first needed.
int Qmi_SetTempWork(const QString &name);
/// Deletes the engine's own files there.
void Qmi_ReleaseTempWork();

// Messages

/// 0 silences messages about unreadable files, 2 lets them through. Gives the former state, to be set again.
int Qmi_SetMessageSwitch(int state);
/// Receives those messages; without one they are only logged.
void Qmi_SetMessageHandler(std::function<void(const QString &text)>);

// Setting items

/// Items are those of `SettingItem`; others are kept without effect.
void Qmi_SetExtEnv(int item, int value);
int Qmi_GetExtEnv(int item);
/// For `ItemMissingFile`.
QString Qmi_GetExtEnvString(int item);

// Units

/// How lengths are shown and typed: 0 mm, 1 cm, 2 m, 3 inch. No function's numbers depend on it.
void Qmi_SetUnit(int unit);
int Qmi_GetUnit();
/// In millimetres.
double Qmi_UnitLength(int unit);

// Search paths

/// Files that a scene names are looked for beside it, then in list 0 (the program's), then in list 1 (the user's).
/// Inserts at the index. Both are negative for a list or index that does not exist.
int Qmi_SetSearchPath(int list, int index, const QString &folder);
int Qmi_ClearSearchPath(int list);

// Wizards
struct WizardInfo {
    int id = 0;
    QString name, program;
    bool operator==(const WizardInfo &) const = default;
};

/// What the installation has registered; false and empty for an unknown one. Wizard 2 is the floor-plan program.
bool Qmi_GetWizardName(int id, QString &name);
bool Qmi_GetWizardExePathforName(const QString &name, QString &program);

/// The wizard whose data the part carries, 0 for none.
int Qmi_GetWizardID(int part);
/// Writes the data to the file, unless its path is empty. False for a part without any.
bool Qmi_GetWizard(int part, WizardInfo &info, const QString &parameterFile);
/// Keeps the file's bytes, unread, with the part. Fails when the file can't be read.
int Qmi_SetWizard(int part, const WizardInfo &info, const QString &parameterFile);
/// The same two with the data in memory.
bool Qmi_GetWizardEx(int part, WizardInfo &info, QByteArray &data);
int Qmi_SetWizardEx(int part, const WizardInfo &info, const QByteArray &data);
/// The part becomes an ordinary one.
void Qmi_ClearWizard(int part);

/// How many parts carry data of any wizard, and of this one.
int Qmi_GetWizardPartsNum();
int Qmi_GetWizardPartsNumEx(int wizard);
/// Whether a wizard has given the part its work-parts id.
bool Qmi_GetWizardPartsID(int part);
/// The part and all below it count as the user's own from now on.
void Qmi_ClearWizardPartsID(int part);

// Plug-in shapes

/// All shapes of the script become the content of this one. A script that can't be read leaves it as it was.
int Qmi_LoadPluginScript(int model, int shape, const QString &scriptFile);
/// Keeps the plug-in and the bytes of the file with the shape.
int Qmi_SetPlugin(int model, int shape, const WizardInfo &info, const QString &parameterFile);
/// Writes them to the file again. False for a shape that no plug-in has made.
bool Qmi_GetPlugin(int model, int shape, WizardInfo &info, const QString &parameterFile);
