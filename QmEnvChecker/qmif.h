#pragma once
// The viewer's door to the engine.

#include "QmEnvChecker/runlog.h"
#include "QmEnvChecker/testpattern.h"
#include "engine/session.h"

class DrawTarget;

struct DrawSetup {
    unsigned option;
    int library;
    bool operator==(const DrawSetup &) const = default;
};
/// What `Qmi_InitDrawEx` gets for a test.
DrawSetup MakeDrawOption(const TestFlags &flags);

class CQmIf
{
public:
    explicit CQmIf(RunLog &log) : m_log(log) {}
    ~CQmIf();

    void SetOptions(const TestFlags &flags) { m_flags = flags; }
    /// Without a target the picture is drawn off the screen.
    bool Initialize(DrawTarget *target);
    /// With a mode and a size above 0, large faces are cut into pieces of that size.
    bool OpenModelFile(const QString &path, int divisionMode = 0, int divisionSize = 0);

private:
    void InitializeEnv();
    bool InitializeDraw();

    Engine m_engine;
    RunLog &m_log;
    TestFlags m_flags;
    DrawTarget *m_target = nullptr;
};
