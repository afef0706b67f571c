#pragma once
// Draws the scene by following rays from the eye.
//
// Every pixel gets one ray to the scene, one to the sun, a few to the lamps and one into its surroundings.
// Neighbours send theirs to different places, and what they find is then shared between those that show the same
// surface: soft shadows, shaded corners and the glow of near colours at the price of hard shadows. At last the edges
// get more rays.

#include "engine/render/land.h"
#include "engine/render/lighting.h"
#include "engine/render/progress.h"
#include "engine/render/surfacelooks.h"
#include "engine/views/projection.h"

namespace engine
{

/// All that is known of a scene before a view is chosen. It never changes, so any thread may draw it.
struct LitScene {
    /// After an edit the former one makes this quicker.
    LitScene(std::shared_ptr<const RayScene> rays, const SceneData &scene, const SurfaceModes &surfaces,
             const LightModes &lights, const LitScene *former = nullptr)
        : rays(std::move(rays)), looks(*this->rays, scene, surfaces),
          lighting(*this->rays, looks, scene, lights, former && hasRoomsOf(*former) ? &former->lighting : nullptr)
    {
    }
    const std::shared_ptr<const RayScene> rays;
    const SurfaceLooks looks;
    const Lighting lighting;

    /// Of the whole scene, on the land around it.
    const LandShadow &shadowOn(const Land &land) const;

private:
    bool hasRoomsOf(const LitScene &other) const
    {
        return looks.shadesLike(other.looks) && isSameHouse(*rays, *other.rays);
    }
    mutable std::once_flag m_once;
    mutable std::optional<LandShadow> m_shadow;
};

struct TraceOrder {
    Projection projection;
    float near = 0, far = Infinite; // mm along the line of sight
    QSize size;
    QRgb sky = 0xffffffff; // what mirrors show where there is nothing
    bool lit = true;       // false: plain colours
    bool mirrors = true;
    bool corners = true;                                  // corners are darker
    bool quick = false;                                   // neighbours on a flat surface share their light
    int edgeRays = 4;                                     // for each pixel on an edge: 0, 4, 8 or 16
    float shadowDarkness = 0.47f, shadowSoftness = 0.63f; // 0 to 1; darkness 0: no shadows
    quint32 seen = ShownParts | AnyGroup;                 // by rays from the eye
    quint32 solid = ShownParts | AnyGroup;                // by rays into the surroundings
    quint32 shading = ShownParts | AnyGroup;              // by rays to the sun
    bool operator==(const TraceOrder &) const = default;
};

struct TracedPicture {
    QImage image;             // 32 bits, premultiplied; transparent where the background shows
    std::vector<float> depth; // mm along the line of sight to what hides the rest, line after line; else infinite

    /// Keeps its memory where it can. False, and the image is null, when there is not enough.
    bool makeRoom(QSize size);
};

/// False when it was stopped, or when there is not enough memory.
bool trace(const LitScene &scene, const TraceOrder &order, TracedPicture &picture, const Progress &progress);

struct SampleGrid;
/// Only finds what each pixel shows and how much light arrives there; for small sizes.
void survey(const LitScene &scene, const TraceOrder &order, SampleGrid &grid);

/// The lines of sight of a picture: linear in the pixel, and as long as one mm of depth.
struct PixelRays {
    glm::vec3 origin, originX, originY, direction, directionX, directionY;
    float width = 0, spread = 0; // mm that a pixel covers: width + spread * depth

    PixelRays(const Projection &projection, QSize size);
    glm::vec3 originAt(float x, float y) const { return origin + originX * x + originY * y; }
    glm::vec3 directionAt(float x, float y) const { return direction + directionX * x + directionY * y; }
};

} // namespace engine
