/*
 * Works out which drawing features to offer from the device's abilities, the video board's name
 * and memory, and a list of exceptions. Later results build on earlier ones, so the order of the
 * assignments matters.
 */
#include "HostUtil/glspec.h"

#include "engine/options.h"
#include "engine/views.h"
#include "platform/inifile.h"

using namespace Qt::StringLiterals;

int EnvChk_GetGLType() { return Qmi_GetGraphicLibrary(); }

GLSpecResult EnvChk_GetGLSpec(const QString &folder, bool antiAliasing)
{
    VideoBoardInfo board{{}, -1};
    GetVideoBoradInfo(board);
    return EnvChk_GetGLSpec(folder, antiAliasing, board);
}

GLSpecResult EnvChk_GetGLSpec(const QString &folder, bool antiAliasing, const VideoBoardInfo &board)
{
    GLSpecResult spec;
    spec.chip = board.chipType.isEmpty() ? u"unknown"_s : board.chipType;
    spec.videoMemory = board.displayMemory;

    const IniFile list = folder.isEmpty() ? IniFile() : IniFile(findFile(folder + u"/glspec.ini"_s));
    // An entry hits when its value is part of the chip's name, in the same case: "AB1" hits
    // "XAB12". An empty value would be part of any name, so it is passed over.
    const auto isListed = [&](const QString &section) {
        return std::ranges::any_of(list.keys(section), [&](const QString &key) {
            const QString pattern = list.text(section, key);
            return key.contains("ChipType"_L1) && !pattern.isEmpty() && spec.chip.contains(pattern);
        });
    };
    spec.antiAliasing =
        antiAliasing && ConformDeviceAcceptableEx(DirectX9c, Antialiasing) && !isListed(u"DisableAntiAlias"_s);
    spec.level2Device = ConformDeviceAcceptableEx(DirectX9c, ShadowMaps);
    spec.phong = ConformDeviceAcceptableEx(DirectX9c, PixelShading) && !isListed(u"DisablePhong"_s);
    spec.memory = spec.videoMemory >= 32;
    // With 16 MB memory is false, so this and the preset are false too, while phong can still be
    // true.
    spec.directXLevel = spec.memory && spec.level2Device && !isListed(u"DirectXSpec"_s);
    spec.phongPreset = spec.directXLevel && !isListed(u"UncheckPhong"_s);
    return spec;
}
