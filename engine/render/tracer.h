#pragma once
// Draws the scene by following rays from the eye.
//
// Every pixel gets one ray to the scene, one to the sun and one into its surroundings. Sixteen neighbours send
// theirs to sixteen different places, and what they find is then shared between those that show the same surface:
// soft shadows and shaded corners at the price of hard ones. At last the edges are smoothed.

#include "engine/projection.h"
#include "engine/render/lighting.h"
#include "engine/render/surfacelooks.h"

struct TraceOrder {
    Projection projection;
    double near = 0, far = 0;    // mm along the line of sight; far not above near: no limit
    QSize size;
    QRgb background = 0xffffffff;
    QImage backPicture;          // as large as the picture; null: none
    bool lit = true;             // false: plain colours
    bool effects = true;         // shadows and reflections
    bool corners = true;         // corners are darker
    bool smoothEdges = true;
    float shadowDarkness = 0.47f, shadowSoftness = 0.63f; // 0 to 1; darkness 0: no shadows
    quint32 seen = ShownParts | DisplayGroups | NoGroup;  // by rays from the eye
    quint32 shading = ShownParts | HiddenLevels | DisplayGroups | NoGroup; // by rays to the sun
};

struct TracedPicture {
    QImage image;             // RGB32
    std::vector<float> depth; // mm along the line of sight for each pixel, line after line; infinite: background
};

TracedPicture trace(const RayScene &scene, const SurfaceLooks &looks, const Lighting &lighting, const TraceOrder &order);
