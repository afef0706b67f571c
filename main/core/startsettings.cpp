#include "main/core/startsettings.h"

#include "controls/lengths.h"
#include "engine/files.h"
#include "engine/lights.h"
#include "engine/motion.h"
#include "engine/session.h"
#include "main/foundation/grid.h"
#include "main/foundation/state.h"
#include "platform/usersettings.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace
{

int number(const char *name, int missing) { return settingNumber("Environment", name, missing); }

/// The number that the text begins with, 0 when there is none.
double leadingNumber(const char *name, const QString &missing)
{
    static const QRegularExpression number(uR"(^\s*[-+]?(\d+\.?\d*|\.\d+)([eE][-+]?\d+)?)"_s);
    return number.match(settingText("Environment", name, missing)).captured().toDouble();
}

double decimal(const char *name, const QString &missing)
{
    bool ok = false;
    const double value = settingText("Environment", name, missing).toDouble(&ok);
    return ok && std::isfinite(value) ? value : missing.toDouble();
}

void loadGrid()
{
    Qmi_SetGridMode(number("GridMode", GridSnaps | GridShown | GuideGridShown) &
                    (GridSnaps | GridShown | GuideGridShown));
    g_GridDivision = number("GridDivideNum", 4);
    g_GravityMode = number("GravityMode", 0) != 0;
    Qmi_SetGridInterval(leadingNumber("GridInterval", u"1000"_s));
}

void loadDrawing()
{
    Qmi_SetForceModulation(number("ForceModulation", 0) != 0);
    Qmi_SetPartsDrawDepth(number("LODPartsDepth", Qmi_GetPartsDrawDepth()));
    Qmi_SetDrawOption(Shadows, number("CastShadow", 1));
    Qmi_SetDrawOption(HiddenCastShadows, number("CastInvisiblePartsShadow", 3) == 0 ? 0 : 3);
    Qmi_SetDrawOption(ShadowDarkness, std::min(number("ShadowFactor", 120), 255));
    Qmi_SetDrawOption(ShadowSoftness, number("ShadowBlurFactor", 160));
}

void loadWalking()
{
    Qmi_SetWalkThroughMode(number("Polling", 1) != 0, number("WalkThroughMode", WalkOnFloors));
    const bool seated = number("WalkThroughMode2", 0) != 0;
    const double eyeHeight = leadingNumber("Tall", u"1500"_s), step = leadingNumber("Threshold", u"450"_s);
    Qmi_SetTall(seated ? 1000 : eyeHeight);
    Qmi_SetThreshold(seated ? 20 : step);
}

/// Their areas read these when they need them; the settings file shows them from the first start on.
void writeOtherDefaults()
{
    static constexpr std::pair<const char *, int> defaults[] = {
        {"Shading", 4},
        {"DisplayViewArea", 1},
        {"DisableShadowInDragging", 1},
        {"DisableShadowInWalking", 0},
        {"WalkClickMode", 1},
        {"WalkOperateMode", 1},
        {"WalkThroughPanel", 1},
        {"VRMLTextureFormat", 0},
        {"DrawLinesMode", 1},
        {"FixPersSize", 0},
        {"LODLevel", 0},
        {"BaseSizeMode", 1},
    };
    for (const auto &[name, value] : defaults)
        number(name, value);
}

} // namespace

double baseSize()
{
    return number("BaseSizeMode", 1) == 1 ? Qmi_GetGridInterval() : leadingNumber("BaseSize", u"1000"_s);
}

void Mai_InitializeSpotLightSetting()
{
    Qmi_SetForceFallOff(number("SpotForceFallOff", 1) != 0);
    Qmi_SetFallOff(1, decimal("SpotGLFallOff", u"12.0"_s));
    Qmi_SetFallOff(2, decimal("SpotDXFallOff", u"0.5"_s));
    Qmi_SetSpotLightCone(decimal("SpotDXSpotThetaFact", u"0.5"_s), decimal("SpotDXSpotPhiFact", u"1.1"_s));
}

void applyChosenSettings()
{
    Qmi_SetUnit(number("Unit", 0));
    setLengthUnit(LengthUnit(Qmi_GetUnit()));
    const int undoSteps = storedNumber("Environment", "MaxUndoLv").value_or(32);
    Qmi_SetUndoLevel(undoSteps < 0 ? 16 : undoSteps);
    loadGrid();
    loadDrawing();
}

void Mai_LoadSettings()
{
    Mai_InitializeSpotLightSetting();
    applyChosenSettings();
    loadWalking();
    writeOtherDefaults();
}

void RX_MAIN::LoadSearchPaths()
{
    Qmi_ClearSearchPath(1);
    const int count = std::min(settingNumber("Directories", "SearchPathNum", 0), 1000);
    for (int i = 0, next = 0; i < count; ++i)
        if (const QString path = storedText("Directories", u"SearchPath%1"_s.arg(i)).trimmed(); !path.isEmpty())
            Qmi_SetSearchPath(1, next++, path);
}
