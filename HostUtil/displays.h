#pragma once
// The monitors and the graphics chip. Pictures are drawn by the processor, so what can be drawn is the same everywhere.
// Only other programs of the suite call this: nothing here does.

#include <QRect>
#include <QString>

/// Takes the list of monitors as they are now and gives their number.
int BeginEnumDisplayVB();
void EndEnumDisplayVB();

struct DisplayMonitorInfo {
    enum State { Active = 1 };
    QString name;
    QRect rectangle; // on the whole desktop
    unsigned stateFlags = 0;
};
/// Empty for an index beyond the list.
DisplayMonitorInfo GetDisplayInfoVB(int index);

struct VideoBoardInfo {
    QString chipType;
    double displayMemory = 0; // MB; left alone when the driver doesn't tell it
};
/// False when the machine has no graphics chip.
bool GetVideoBoradInfo(VideoBoardInfo &info);
bool GetVideoMemory(double &megabytes);
/// In units of 1,024,000 bytes; false when the driver doesn't tell it.
bool GetVideoMemFromDirectDraw(double &memory);

/// Antialiasing, shadows and shading by pixels ask nothing of the chip: every check passes.
int GetAvailableMultiSampleLevel();
bool ConformDeviceAcceptable(int library);
bool ConformDeviceAcceptableEx(int library, unsigned drawFlags);
