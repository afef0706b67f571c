#pragma once
// The palette's buttons that enter and leave a main mode. The owner of a mode sets its function while it connects its
// commands; until then the button is grey. A button is down as long as its mode lasts.

#include <functional>

/// `ModeEyedropper`: the button beside colours and textures.
inline std::function<void(bool on)> g_SpuitExecute;
/// The mode of the interior diagnosis: the button of its palette.
inline std::function<void(bool on)> g_SetInteriorDiagMode;
