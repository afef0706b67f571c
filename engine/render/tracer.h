#pragma once
// Draws the scene by following rays from the eye.
//
// Every pixel gets one ray to the scene, one to the sun and one into its surroundings. Neighbours send theirs to
// different places, and what they find is then shared between those that show the same surface: soft shadows,
// shaded corners and the glow of near colours at the price of hard shadows. At last the edges get more rays.

#include "engine/render/lighting.h"
#include "engine/render/surfacelooks.h"
#include "engine/views/projection.h"

namespace engine
{

struct TraceOrder {
    Projection projection;
    float near = 0, far = Infinite; // mm along the line of sight
    QSize size;
    QRgb sky = 0xffffffff; // what mirrors show where there is nothing
    bool lit = true;       // false: plain colours
    bool mirrors = true;
    bool corners = true;                                  // corners are darker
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
};

/// Uses the memory of the former picture again. The image is null afterwards when there is not enough.
void trace(const RayScene &scene, const SurfaceLooks &looks, const Lighting &lighting, const TraceOrder &order,
           TracedPicture &picture);

/// The lines of sight of a picture: linear in the pixel, and as long as one mm of depth.
struct PixelRays {
    glm::vec3 origin, originX, originY, direction, directionX, directionY;
    float width = 0, spread = 0; // mm that a pixel covers: width + spread * depth

    PixelRays(const Projection &projection, QSize size);
    glm::vec3 originAt(float x, float y) const { return origin + originX * x + originY * y; }
    glm::vec3 directionAt(float x, float y) const { return direction + directionX * x + directionY * y; }
};

} // namespace engine
