#pragma once
// What an environment check may offer on this machine.
// Only other programs of the suite call this: nothing here does.

#include "HostUtil/displays.h"

struct GLSpecResult {
    bool antiAliasing = false, level2Device = false, phong = false;
    bool memory = false; // at least 32 MB
    bool directXLevel = false, phongPreset = false;
    double videoMemory = -1; // MB; -1 without a chip
    QString chip;
};

/// The number that the engine gives for its way of drawing.
int EnvChk_GetGLType();
/// The file "glspec.ini" of the folder, if there is one, switches features off for the chips that it lists.
GLSpecResult EnvChk_GetGLSpec(const QString &folder, bool antiAliasing);
/// The same for a given chip.
GLSpecResult EnvChk_GetGLSpec(const QString &folder, bool antiAliasing, const VideoBoardInfo &board);
