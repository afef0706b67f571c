#pragma once
// Where the lights of a scene stand and what they light, for drawing, export and the lights' own functions.

#include "engine/data/scenedata.h"
#include "engine/lights/lightmath.h"

namespace engine
{

/// The light in the coordinates of the scene.
LightRecord lightInScene(const SceneData &scene, const LightData &light);
/// From a part's coordinates into those of the views, or of a level; part -1 is the scene.
glm::dmat4 partToViews(int part, std::optional<int> level = {});
/// The light in the coordinates of the views, or of a level.
LightRecord lightInViews(const LightData &light, std::optional<int> level = {});

/// What a light is for: everything that its rays meet, or only the shapes of some parts.
struct LightReach {
    bool everything = false;
    std::vector<int> parts;
};
/// `followLayers` as in Qmi_SetPartsLightStatus.
LightReach lightReach(const SceneData &scene, const LightData &light, bool followLayers);

/// The middle of what the views show.
Vec3 shownMiddle();
/// Where the symbol of a light stands in the views: a parallel light's beside the scene, on the side it comes from.
Vec3 lightSymbolPlace(const LightRecord &inViews);

/// Bytes of the blocks 330 and 331 of a part. A damaged block counts as absent.
QByteArray packPartsLight(const PartsLightInfo &info);
bool unpackPartsLight(const QByteArray &block, PartsLightInfo &info);
QByteArray packPartsShadows(const PartsRenderInfo &info);
bool unpackPartsShadows(const QByteArray &block, PartsRenderInfo &info);
/// The 84 bytes of a light record, as scripts keep it too.
QByteArray packLight(const LightRecord &light);
bool unpackLight(const QByteArray &bytes, LightRecord &light);

} // namespace engine
