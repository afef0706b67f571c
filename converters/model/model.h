#pragma once
// A design as other programs take it: COLLADA, KMZ for globes, VRML, 3D DXF (docs/rendering.md).

#include "engine/files/renderfile.h"

namespace converters
{

struct Model {
    QString name;
    engine::RenderScene scene;
    /// Those that have a name, for a window of the proportions `width` / `height`, which shows all that the pane shows.
    std::vector<engine::CameraData> views;
    double north = 0; // degrees, clockwise from +Y as seen from above
};
/// All of the design, with its roofs. Nothing when the file cannot be read.
std::optional<Model> readModel(const QString &path);

/// Contents by their relative paths; the main file is the first.
using Files = std::vector<std::pair<QString, QByteArray>>;
/// In metres with Z up, the pictures in the folder "textures". Empty on failure.
Files colladaFiles(const Model &model, const QString &fileName);
/// VRML 97, in metres with Y up; else the same.
Files vrmlFiles(const Model &model, const QString &fileName);

struct Place {
    double latitude = 35.681236, longitude = 139.767125; // degrees north and east
};

bool writeCollada(const Model &model, const QString &path);
bool writeVrml(const Model &model, const QString &path);
/// Triangles in millimetres, on a layer for each material.
bool writeDxf(const Model &model, const QString &path);
/// The model stands on the ground there, with the middle of its plan.
bool writeKmz(Model model, const Place &place, const QString &path);

} // namespace converters
