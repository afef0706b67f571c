#pragma once
// Photographs of the scene of the current engine, for thumbnails.

#include "engine/options.h"
#include "engine/views.h"

namespace workshop
{
/// The part alone on a plain ground, as large as it fits, seen from these angles. A pale part gets a darker
/// ground, and one looks into a room from above. Changes lights and camera.
QImage photographPart(int part, bool pale, double elevation, double direction, const QSize &size);
/// The scene as it is lit.
QImage photographScene(const View &view, const QSize &size, HiddenLevelsMode roofs = HiddenLevelsDrawn);

View viewFrom(const Vec3 &eye, const Vec3 &target, double fieldOfView, const QString &name = {});
} // namespace workshop
