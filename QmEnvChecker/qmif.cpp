/*
 * Brings up the engine for one test, turns the test's flags into a drawing library and option
 * bits, and loads the model. `SetOptions` has to come before `Initialize`, because setting up the
 * drawing reads the stored flags. `OpenModelFile` comes last and sets up environment and drawing a
 * second time, for the same target. Steps and results go to the log.
 */
#include "QmEnvChecker/qmif.h"

#include "engine/files.h"
#include "engine/lights.h"
#include "engine/options.h"
#include "engine/shapes.h"
#include "engine/views.h"
#include "platform/system.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace
{
constexpr unsigned NoAcceleration = 0x2, QualityGiven = 0x20, FirstAntialiasing = 0x100, KeptBackground = 0x30000,
                   PixelShadingAndEffects = 0x700000;

// Walks the tree from `part` downwards. A part that is not chosen is left whole, but its children
// are still visited.
void ApplyDivision(int part, bool all, int size)
{
    int id = -1, flags = -1;
    // Without `all`, a part needs an id with neither bit of 0x30000000 and a flag above the lower
    // 16 bits: 0x10000 passes, 0xFFFF does not.
    const bool isChosen =
        all || (Qmi_GetWorkPartsID(part, id, flags) >= 0 && id != -1 && !(id & 0x30000000) && flags > 0xFFFF);
    if (isChosen)
        Qmi_DivideParts(part, size);
    for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i)
        ApplyDivision(Qmi_GetChildPartsIndex(part, i), all, size);
}
} // namespace

DrawSetup MakeDrawOption(const TestFlags &flags)
{
    // Plain OpenGL heeds only `NoOpenGLAcc`; shadows, shading and antialiasing are ignored here.
    if (!flags.OpenGL4 && !flags.DirectX)
        return {flags.NoOpenGLAcc ? NoAcceleration : 0, OpenGL};
    const bool extended = flags.Shadow || flags.Phong;
    // DirectX with `AntiAlias` gives 0x20 + 0x100 + 0x30000 = 0x30120. Adding `Phong` makes it
    // 0x730120 and changes the library to `DirectX9c`. `OpenGL4` wins when both libraries are
    // asked for.
    return {QualityGiven | (flags.AntiAlias ? FirstAntialiasing : 0) | (flags.Shadow ? unsigned(ShadowMaps) : 0) |
                (flags.Phong ? PixelShadingAndEffects : 0) | (flags.AntiAlias || extended ? KeptBackground : 0),
            flags.OpenGL4 ? OpenGL4
            : extended    ? DirectX9c
                          : DirectX};
}

// Drawing ends before the engine does, and both before `m_engine` is destroyed. The log is still
// written to here, so it must outlive this object.
CQmIf::~CQmIf()
{
    Qmi_TerminateDraw();
    Qmi_Terminate();
    m_log.Write(u"エンジン : Terminateの終了"_s);
}

bool CQmIf::Initialize(DrawTarget *target)
{
    m_log.Write(u"QmIf::Initialize 開始"_s);
    // Kept because `OpenModelFile` sets up the drawing again.
    m_target = target;
    if (Qmi_Initialize() != 0) {
        m_log.Write(u"Qmi_Initializeエラー"_s);
        return false;
    }
    InitializeEnv();
    if (!InitializeDraw())
        return false;
    m_log.Write(u"QmIf::Initialize 終了"_s);
    return true;
}

// The values do not depend on the flags, so the tests share the same lights and shadow settings.
void CQmIf::InitializeEnv()
{
    for (const auto &[option, value] : {std::pair{Shadows, 1},
                                        {HiddenCastShadows, 1},
                                        {ShadowDarkness, 120},
                                        {ShadowSoftness, 0},
                                        {SymbolsInPerspective, 0}})
        Qmi_SetDrawOption(option, value);
    Qmi_SetForceFallOff(true);
    Qmi_SetFallOff(1, 12);
    Qmi_SetFallOff(2, 0.5);
    Qmi_SetSpotLightCone(0.5, 1.1);
    m_log.Write(u"QmIf::InitializeEnv 終了"_s);
}

bool CQmIf::InitializeDraw()
{
    const auto [option, library] = MakeDrawOption(m_flags);
    m_log.Write(u"QmIf::InitializeDraw 開始"_s);
    m_log.Write(QString::asprintf("LibType=%d NoOGAcc=%d ForceRGB=0 ShMapLv=%d Shading=%d AALevel=%d", library,
                                  m_flags.NoOpenGLAcc, m_flags.Shadow ? 3 : 0, m_flags.Phong, m_flags.AntiAlias));
    m_log.Write(u"QmIf::InitializeGraphics 開始"_s);
    Qmi_SetDrawOption(ByPixels, option & PixelShading ? 2 : 0);
    Qmi_SetDrawOption(PixelEffects, option & PixelShading ? 1 : 0);
    m_log.Write(u"Qmi_InitDrawEx Option=%1 LibType=%2"_s.arg(option).arg(library));
    // A negative result is a failure. It is returned only at the end, after grid and size are set.
    const bool done = Qmi_InitDrawEx(PanePerspective, m_target, option, library) >= 0;
    m_log.Write(done ? u"Qmi_InitDrawEx 初期化終了"_s : u"Qmi_InitDrawEx 初期化エラー"_s);
    m_log.Write(u"QmIf::InitializeGraphics 終了"_s);
    Qmi_SetGridMode(0);
    Qmi_SetScreenSize(PanePerspective, TestPictureSize, TestPictureSize);
    m_log.Write(u"QmIf::InitializeDraw 終了"_s);
    return done;
}

bool CQmIf::OpenModelFile(const QString &path, int divisionMode, int divisionSize)
{
    m_log.Write(u"QmIf::OpenQ3dFile 開始"_s);
    Qmi_SetSearchPath(0, 0, QFileInfo(path).absolutePath());
    Qmi_SetSearchPath(0, 1, Qmi_GetTempFolder() + u"/~QmEnvChecker"_s);
    const int result = Qmi_LoadFile(-1, path);
    m_log.Write(u"ファイル読込 終了 ret=%1"_s.arg(result));
    // Cleared before the result is tested, so a failed load leaves no search path behind either.
    Qmi_ClearSearchPath(0);
    if (result < 0)
        return false;
    InitializeEnv(); // a design brings draw options of its own, but those of the test count
    if (!InitializeDraw())
        return false;
    m_log.Write(u"描画初期化 終了"_s);
    // Mode 1 cuts all parts from the root down, any higher mode only the chosen ones. A size of 0
    // turns cutting off whatever the mode.
    if (divisionMode > 0 && divisionSize > 0)
        ApplyDivision(0, divisionMode == 1, divisionSize);
    m_log.Write(u"QmIf::OpenQ3dFile 終了"_s);
    return true;
}
