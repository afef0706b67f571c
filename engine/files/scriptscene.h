#pragma once
// A scene script as a scene of its own, in millimetres. The engine's scene is only read.

#include "engine/data/scenedata.h"

namespace engine
{

struct ScriptScene {
    /// Part 0 holds the script's top parts, sensors and reflection picture; the document its grid and background.
    SceneData scene;
    bool hasBackground = false;
};

/// Pictures that the script only names are looked for in the folder and along the search paths.
/// Nothing, and a line in the log, when the script is not sound.
std::optional<ScriptScene> scriptScene(const QByteArray &script, const QString &folder);

} // namespace engine
