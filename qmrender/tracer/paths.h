#pragma once
// One path of light for a place in the picture: from the eye through glass and mirrors to the surfaces that are seen,
// and from one of them on through the room.

#include "engine/render/land.h"
#include "engine/views/projection.h"
#include "qmrender/tracer/lights.h"
#include "qmrender/tracer/sampler.h"

namespace qmrender
{

struct Sample {
    // What is known after a few passes, and is never filtered
    glm::vec3 plain{0};             // direct sun, glow, the mirrored sky
    glm::vec3 colour{0}, normal{0}; // of the surfaces seen, by their shares
    float depth = 0;
    float through = 0; // share of the background

    // The light that those surfaces send to the eye, by where it comes from
    glm::vec3 steady{0};  // lamps, open sky, bounced sun
    glm::vec3 windows{0}; // the sky behind glass
    glm::vec3 sheer{0};   // the same on curtains and glass, which must not hide the garden by their glare
    glm::vec3 fill{0};    // the panes' light from nowhere, kept out of corners
    glm::vec3 inPane{0};  // about what a pane shows in place of these four
};

/// What paths have found out about the scene.
struct Findings {
    Windows::Tally windows;
    std::map<int, glm::vec2> lamps; // light that arrived, and that was tried
};

/// Of a picture in these proportions, width by height.
engine::Projection projectionOf(const engine::RenderScene &scene, double proportions);

class Paths
{
public:
    /// The scene must outlive it. `proportions` is the picture's width by its height.
    Paths(const engine::RenderScene &scene, double proportions);

    /// `place` runs from -1 (left, bottom) to 1; `pixel` is the width of a pixel in these units.
    Sample follow(glm::vec2 place, float pixel, Sampler &sampler, Findings *findings = nullptr) const;
    engine::LandShadow shadowOn(const engine::Land &land) const;
    /// Later paths look for light where these have found it.
    void learn(const Findings &findings);

    float sunBehindGlass = 1; // factor

private:
    class Walk;

    const engine::RenderScene &m_scene;
    const Stage m_stage;
    Lights m_lights;
    Windows m_windows;
    glm::vec3 m_backColour;
    // A place's line of sight starts at m_origin * (x, y, 1) and runs along m_direction * (x, y, 1).
    glm::mat3 m_origin, m_direction;
};

} // namespace qmrender
