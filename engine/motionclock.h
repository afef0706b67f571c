#pragma once

/// Whether a motion runs that follows the clock: whoever shows the scene has to go on calling `Qmi_SetCurrentTime`.
bool clockMovesParts();
