#pragma once
// What the panes of the current engine show at the moment, for drawing and picking alike.

#include "engine/options.h"
#include "engine/render/rayscene.h"

namespace engine
{

/// The scene for rays, with everything unchanged taken over from the last one.
std::shared_ptr<const RayScene> currentRays();
/// The same without the parts that this pane leaves out.
std::shared_ptr<const RayScene> paneRays(int pane);
/// The same without what a walker goes through.
std::shared_ptr<const RayScene> walkRays();
/// The same as another level, or with another mode of hidden levels, would show it.
std::shared_ptr<const RayScene> paneRays(int pane, int level, int hiddenLevels);

/// All of a level, whatever the display modes leave out.
std::shared_ptr<const RayScene> wholeRays(int level);
/// What is built or stands there; the planes of height limits are neither.
constexpr quint32 WholeDesign = (AnyGroup & ~(ShasenGroup >> 24)) | ShownParts | AllHidden;

/// The mask of the solid surfaces that a pane shows.
quint32 paneMask(int pane);
quint32 paneMask(int pane, int hiddenLevels);

} // namespace engine
