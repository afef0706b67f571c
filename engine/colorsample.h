#pragma once
// The sample of a colour, for threads that have no engine.

#include "engine/materials.h"

/// As `Qmi_DrawColorSample`, which goes by the engine's checker mode.
QImage drawColorSample(const ColorRecord &color, const QSize &size, const QColor &background, bool checker);
