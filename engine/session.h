#pragma once
// Start and end of an engine, work folder, messages, setting items, units, search paths, wizards and plug-ins.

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

int Qmi_Initialize();
void Qmi_Terminate();
void Qmi_TerminateDraw();
int Qmi_GetLastReturnCode();
void Qmi_ClearLastReturnCode();

// Work folder
int Qmi_SetTempWork(const QString &name);
void Qmi_ReleaseTempWork();

// Messages
int Qmi_SetMessageSwitch(int state);
void Qmi_SetMessageHandler(std::function<void(const QString &text)>);

// Setting items
void Qmi_SetExtEnv(int item, int value);
int Qmi_GetExtEnv(int item);
QString Qmi_GetExtEnvString(int item);

// Units
void Qmi_SetUnit(int unit);
int Qmi_GetUnit();
double Qmi_UnitLength(int unit);
void Qmi_SetUnitDegree(double degrees);

// Search paths
int Qmi_SetSearchPath(int list, int index, const QString &folder);
int Qmi_DeleteSearchPath(int list, int index);
int Qmi_ClearSearchPath(int list);

QString Qmi_GetLocalNameFromURL(const QString &url);
QString Qmi_UrlDecode(const QString &text);

// Wizards
struct WizardInfo {
    int id = 0;
    QString name, program;
    bool operator==(const WizardInfo &) const = default;
};

bool Qmi_GetWizardName(int id, QString &name);
bool Qmi_GetWizardExePathforName(const QString &name, QString &program);
bool Qmi_GetWizardIconforName(const QString &name, QString &icon);
bool Qmi_GetPlugInName(int id, QString &name);
bool Qmi_GetPlugInExePathforName(const QString &name, QString &program);

int Qmi_GetWizardID(int part);
bool Qmi_GetWizard(int part, WizardInfo &info, const QString &parameterFile);
int Qmi_SetWizard(int part, const WizardInfo &info, const QString &parameterFile);
bool Qmi_GetWizardEx(int part, WizardInfo &info, QByteArray &data);
int Qmi_SetWizardEx(int part, const WizardInfo &info, const QByteArray &data);
void Qmi_ClearWizard(int part);
void Qmi_DeleteWizard(int part); // the same

int Qmi_GetWizardPartsNum();
int Qmi_GetWizardPartsNumEx(int wizard);
bool Qmi_GetWizardPartsID(int part);
void Qmi_ClearWizardPartsID(int part);

// Plug-in shapes
int Qmi_LoadPluginScript(int model, int shape, const QString &scriptFile);
int Qmi_SetPlugin(int model, int shape, const WizardInfo &info, const QString &parameterFile);
bool Qmi_GetPlugin(int model, int shape, WizardInfo &info, const QString &parameterFile);
