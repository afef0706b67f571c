/*
 * Reads stored settings, brings them into a usable form and hands them to the engine. At the start
 * all groups are loaded, spot lights first; the settings dialog repeats just the middle group with
 * units, undo, grid and drawing, so the way of walking isn't touched. Texts become numbers in two
 * ways: one takes whatever number a text begins with, the other wants the whole text to be a
 * number and else falls back to the default.
 */
#include "main/core/startsettings.h"

#include "controls/lengths.h"
#include "engine/files.h"
#include "engine/lights.h"
#include "engine/motion.h"
#include "engine/session.h"
#include "main/foundation/grid.h"
#include "main/foundation/settings.h"
#include "main/foundation/state.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace
{
constexpr NumberSetting BaseSizeMode{"BaseSizeMode", 1};

int number(const char *name, int missing) { return settingNumber("Environment", name, missing); }

/// The number that the text begins with, 0 when there is none.
double leadingNumber(const QString &text)
{
    // "1500mm" gives 1500, "12,5" gives 12 and "1e" gives 1, since an exponent counts only with
    // its digits.
    static const QRegularExpression number(uR"(^\s*[-+]?(\d+\.?\d*|\.\d+)([eE][-+]?\d+)?)"_s);
    return number.match(text).captured().toDouble();
}

// The whole text must be a finite number: "0.5mm", "nan" and "inf" all yield the default, which
// therefore has to be readable itself.
double decimal(const char *name, const QString &missing)
{
    bool ok = false;
    const double value = settingText("Environment", name, missing).toDouble(&ok);
    return ok && std::isfinite(value) ? value : missing.toDouble();
}

void loadGrid()
{
    // The mask drops stored bits other than these three flags.
    Qmi_SetGridMode(number("GridMode", GridSnaps | GridShown | GuideGridShown) &
                    (GridSnaps | GridShown | GuideGridShown));
    g_GridDivision = Settings::GridDivideNum.value();
    g_GravityMode = number("GravityMode", 0) != 0;
    Qmi_SetGridInterval(leadingNumber(Settings::GridInterval.value()));
}

void loadDrawing()
{
    Qmi_SetForceModulation(Settings::ForceModulation.value() != 0);
    Qmi_SetPartsDrawDepth(Settings::LODPartsDepth.value());
    Qmi_SetDrawOption(Shadows, Settings::CastShadow.value());
    Qmi_SetDrawOption(HiddenCastShadows, Settings::CastInvisiblePartsShadow.value() == 0 ? 0 : 3);
    // Capped only at the top: 300 becomes 255, smaller values pass as they are.
    Qmi_SetDrawOption(ShadowDarkness, std::min(Settings::ShadowFactor.value(), 255));
    Qmi_SetDrawOption(ShadowSoftness, Settings::ShadowBlurFactor.value());
}

void loadWalking()
{
    Qmi_SetWalkThroughMode(number("Polling", 1) != 0, number("WalkThroughMode", WalkOnFloors));
    const bool seated = Settings::WalkThroughMode2.value() != 0;
    const double eyeHeight = leadingNumber(settingText("Environment", "Tall", u"1500"_s)),
                 step = leadingNumber(Settings::Threshold.value());
    // When seated, fixed numbers replace both stored ones: 1600 and 150 would become 1000 and 20.
    // The stored texts keep their values for the time after.
    Qmi_SetTall(seated ? 1000 : eyeHeight);
    Qmi_SetThreshold(seated ? 20 : step);
}

/// Their areas read these when they need them; the settings file shows them from the first start on.
void writeOtherDefaults()
{
    for (const NumberSetting &setting : {Settings::DisableShadowInWalking, Settings::WalkClickMode,
                                         Settings::WalkOperateMode, Settings::FixPersSize, BaseSizeMode})
        setting.value();
}

} // namespace

// In mode 1, the default, the size follows the engine's grid interval as it is at the time of the
// call, so the grid must have been loaded before.
double baseSize()
{
    return BaseSizeMode.value() == 1 ? Qmi_GetGridInterval()
                                     : leadingNumber(settingText("Environment", "BaseSize", u"1000"_s));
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
    Qmi_SetUnit(Settings::Unit.value());
    // The unit is read back from the engine, so that the length fields follow what it reports and
    // not the stored number.
    setLengthUnit(LengthUnit(Qmi_GetUnit()));
    const int undoSteps = Settings::MaxUndoLv.peek();
    // A negative number stands for the default of 16, as in UndoInfo::Initialize; 0 is passed on
    // as it is.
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
    // Empty entries leave no gap in the engine's list: with "A", an empty one and "B" stored, A
    // gets 0 and B gets 1. A count of 0 or less leaves the list cleared.
    for (int i = 0, next = 0; i < count; ++i)
        if (const QString path = storedText("Directories", u"SearchPath%1"_s.arg(i)).trimmed(); !path.isEmpty())
            Qmi_SetSearchPath(1, next++, path);
}
