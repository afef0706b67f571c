#pragma once
// The scene for the ray tracer (.rxb), a program of its own: nothing but triangles, materials, lights and a camera,
// all in the coordinates of the views. `Qmi_RaytraceFileOut` writes it.

#include "engine/data/drawmesh.h"

#include <QIODevice>

namespace engine
{

struct RenderMaterial {
    ColorRecord color;         // of a texture: its surface values, and the colour that shows through it
    int picture = -1;          // of its texture
    int flags = 1;             // of the texture's mapping
    int reflection = -1;       // picture that its mirror shows
    double opacityBeneath = 1; // where the texture is cut out
    int drawnAs = 0;           // a PartsDrawType that changes the colours
    bool operator==(const RenderMaterial &) const = default;
};

/// All triangles that agree in material, mark and shadow switches.
struct RenderMesh {
    int material = 0;
    quint32 mark = 0; // Qmi_SetShapeAttribute
    PartsRenderInfo shadows;
    bool built = false; // of the house itself
    std::vector<DrawMesh::Vertex> vertices;
    std::vector<quint32> triangles; // outside seen anticlockwise
};

struct RenderScene {
    CameraData camera;
    int width = 0, height = 0;        // of the pane; a picture of another shape shows all that it shows
    bool upright = false;             // upright lines stay upright
    double nearClip = 0, farClip = 0; // of a section; 0 none
    std::vector<LightData> lights;    // light 0, the sun, and those that are on
    std::vector<RenderMaterial> materials;
    std::vector<Ref<Picture>> pictures;
    Color3 backColor;
    int backPicture = -1, backFit = 0;
    double landHeight = 0;
    std::vector<RenderMesh> meshes;
};

/// Both throw a FileFault.
QByteArray packRenderFile(const RenderScene &scene);
RenderScene readRenderFile(QIODevice &device);

} // namespace engine
