/*
 * Moves two groups of globals between memory and the stored settings: the measures that new shapes
 * start with, and the base planes with the way of placing. Each group has a loader that checks
 * what it reads and a saver that writes under the same names. The default lengths are stored
 * divided by 1000, while the base planes are stored as they are. A saver writes whatever the
 * globals hold, so a group has to be loaded before it is saved, or the stored values give way to
 * the initial ones.
 */
#include "main/shapes/creationsettings.h"

#include "main/foundation/grid.h"
#include "main/foundation/startlog.h"
#include "main/foundation/state.h"
#include "platform/usersettings.h"

#include <cmath>

using namespace Qt::StringLiterals;

ShapeCreationDefaults g_CreationDefaults;

namespace
{

constexpr char Key[] = "Environment";
constexpr int MethodByDragging = 1; // the only one that is offered

// Loading and saving both run through this table by member pointer, so a length added here is
// handled in both directions.
const struct {
    const char *name;
    double ShapeCreationDefaults::*value;
} lengths[] = {
    {"ModelDefaultHeight", &ShapeCreationDefaults::ModelDefaultHeight},
    {"WallDefaultHeight", &ShapeCreationDefaults::WallDefaultHeight},
    {"WallDefaultThickness", &ShapeCreationDefaults::WallDefaultThickness},
    {"FloorDefaultHeight", &ShapeCreationDefaults::FloorDefaultHeight},
};
constexpr const char *perspectiveNames[] = {"UseDefaultOnPerse0", "UseDefaultOnPerse1"};
constexpr const char *planeNames[] = {"BasePlaneX", "BasePlaneY", "BasePlaneZ"};
constexpr const char *sideNames[] = {"BaseDir0", "BaseDir1", "BaseDir2"};

QString decimalText(double value) { return QString::number(value, 'g', 12); }

} // namespace

double MDL_MAIN::StringToFloat(const QString &text, double fallback)
{
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    if (isNumber && std::isfinite(number))
        return number;
    RX_MAIN::WriteLog(u"Error StringToFloat() : 数値ではありません, %1, %2"_s.arg(text, decimalText(fallback)));
    return fallback;
}

void MDL_MAIN::LoadCreationDefaults()
{
    // Starting from fresh defaults means that a value refused below falls back to the default and
    // not to what an earlier load left.
    ShapeCreationDefaults &defaults = g_CreationDefaults = {};
    settingNumber(Key, "ModelCreateMethod", MethodByDragging);
    const int rule = settingNumber(Key, "ModelDefaultHeightSW", int(defaults.ModelDefaultHeightSW));
    if (rule >= 0 && rule <= int(HeightRule::MeanOfSides))
        defaults.ModelDefaultHeightSW = HeightRule(rule);
    for (const auto &[name, value] : lengths) {
        const double usual = defaults.*value / 1000;
        // One decimal of a metre: 2700 gives "2.7" and 100 gives "0.1". A default finer than 100
        // mm would be rounded here.
        const QString usualText = QString::number(usual, 'f', 1);
        if (settingText(Key, name, usualText).isEmpty())
            setSetting(Key, name, usualText);
        // Zero and negative lengths are refused as well and leave the default; "2.7" gives 2700.
        if (const double metres = StringToFloat(settingText(Key, name), usual); metres > 0)
            defaults.*value = metres * 1000;
    }
    for (int i = 0; i < 2; ++i)
        defaults.UseDefaultOnPerse[i] = settingNumber(Key, perspectiveNames[i], 1) != 0;
}

void MDL_MAIN::SaveCreationDefaults()
{
    const SettingsTogether together;
    setSetting(Key, "ModelCreateMethod", MethodByDragging);
    setSetting(Key, "ModelDefaultHeightSW", int(g_CreationDefaults.ModelDefaultHeightSW));
    for (const auto &[name, value] : lengths)
        setSetting(Key, name, decimalText(g_CreationDefaults.*value / 1000));
    for (int i = 0; i < 2; ++i)
        setSetting(Key, perspectiveNames[i], int(g_CreationDefaults.UseDefaultOnPerse[i]));
}

void MDL_MAIN::LoadAllocateBase()
{
    // Any number other than OnBasePlane counts as OnObjects, so an unknown one never reaches the
    // global.
    g_AllocateType = settingNumber(Key, "AllocateType", OnObjects) == OnBasePlane ? OnBasePlane : OnObjects;
    for (int axis = 0; axis < 3; ++axis) {
        g_BasePlane[axis] = StringToFloat(settingText(Key, planeNames[axis], u"0.0"_s), 0);
        const int usual = axis == 1 ? -1 : 1;
        // Only the sign is kept: 0.5 becomes 1, while 0 becomes -1. Unreadable text gives the
        // usual side, which is -1 for the middle axis.
        g_BaseDir[axis] = StringToFloat(settingText(Key, sideNames[axis], decimalText(usual)), usual) > 0 ? 1 : -1;
    }
}

void MDL_MAIN::SaveAllocateBase()
{
    const SettingsTogether together;
    setSetting(Key, "AllocateType", g_AllocateType);
    for (int axis = 0; axis < 3; ++axis) {
        setSetting(Key, planeNames[axis], decimalText(g_BasePlane[axis]));
        setSetting(Key, sideNames[axis], decimalText(g_BaseDir[axis]));
    }
}
