/*
 * Answers questions about monitors and the graphics chip, from Qt's screens and the list of PCI
 * devices. BeginEnumDisplayVB takes a snapshot that GetDisplayInfoVB reads by index until
 * EndEnumDisplayVB empties it, while the chip is looked up anew on each call.
 */
#include "HostUtil/displays.h"

#include "platform/hardware.h"

#include <QGuiApplication>
#include <QScreen>

namespace
{
// Shared by all callers: a second Begin replaces the list of the first.
QList<DisplayMonitorInfo> monitors;

std::optional<PciDevice> graphicsChip()
{
    for (const PciDevice &device : pciDevices())
        if (device.isDisplay)
            return device;
    return {};
}
} // namespace

int BeginEnumDisplayVB()
{
    monitors.clear();
    for (const QScreen *screen : QGuiApplication::screens()) {
        const QString model = (screen->manufacturer() + u' ' + screen->model()).trimmed();
        monitors.append({model.isEmpty() ? screen->name() : model, screen->geometry(), DisplayMonitorInfo::Active});
    }
    return int(monitors.size());
}

void EndEnumDisplayVB() { monitors.clear(); }

DisplayMonitorInfo GetDisplayInfoVB(int index) { return monitors.value(index); }

bool GetVideoBoradInfo(VideoBoardInfo &info)
{
    const auto chip = graphicsChip();
    if (!chip)
        return false;
    info.chipType = chip->maker + u' ' + chip->name;
    if (chip->videoMemory)
        info.displayMemory = double(*chip->videoMemory) / (1 << 20);
    return true;
}

bool GetVideoMemory(double &megabytes)
{
    // It starts at 0, so a chip of unknown memory gives 0 and still true.
    VideoBoardInfo info;
    if (!GetVideoBoradInfo(info))
        return false;
    megabytes = info.displayMemory;
    return true;
}

bool GetVideoMemFromDirectDraw(double &memory)
{
    const auto chip = graphicsChip();
    if (!chip || !chip->videoMemory)
        return false;
    // 268,435,456 bytes give 262.144 here but 256 in GetVideoBoradInfo.
    memory = double(*chip->videoMemory) / 1'024'000;
    return true;
}

int GetAvailableMultiSampleLevel() { return 3; }

bool ConformDeviceAcceptable(int) { return true; }

bool ConformDeviceAcceptableEx(int, unsigned) { return true; }
