#include "engine/render/panepicture.h"

#include "engine/render/lines.h"
#include "engine/render/tones.h"
#include "engine/render/tracer.h"

namespace
{
enum Option { GroupsOfPane0 = 17, ByPixels = 33, Shadows = 0x10000, HiddenCastShadows = 0x10001, Darkness = 0x10002, Softness = 0x10003, PixelEffects = 0x20001 };
constexpr unsigned PixelShading = 0x200000; // draw area flag

float share(int option) { return std::clamp(Qmi_GetDrawOption(option), 0, 255) / 255.0f; }

TraceOrder traceOrder(const PictureOrder &order)
{
    const Engine::State &s = state();
    TraceOrder trace;
    trace.projection = paneProjection(order.pane);
    trace.size = order.size;
    trace.background = s.scene.document->backColors[order.pane].rgb();
    if (s.view.fixedClip) {
        trace.near = std::max(s.view.nearClip, 0.0);
        trace.far = s.view.farClip;
    }
    trace.lit = s.view.shading != 0;
    trace.effects = (s.draw.areas[order.pane].flags & PixelShading) && Qmi_GetDrawOption(ByPixels) && Qmi_GetDrawOption(PixelEffects);
    trace.shadowDarkness = Qmi_GetDrawOption(Shadows) ? share(Darkness) : 0;
    trace.shadowSoftness = share(Softness);
    const quint32 groups = groupMask(Qmi_GetDrawOption(GroupsOfPane0 + order.pane));
    trace.seen = ShownParts | groups;
    trace.shading = ShownParts | DisplayGroups | NoGroup | (Qmi_GetDrawOption(HiddenCastShadows) ? quint32(HiddenLevels) : 0);
    return trace;
}

QImage tracedPane(const PictureOrder &order, const RayScene &rays)
{
    const ViewState &view = state().view;
    SurfaceModes modes;
    modes.textures = view.textures;
    modes.white = view.whiteModel;
    modes.lightAllTextures = view.forceModulation;
    if (view.drawTypesOn)
        modes.drawTypes = view.drawTypes;
    const TraceOrder trace = traceOrder(order);
    return ::trace(rays, SurfaceLooks(rays, modes), Lighting(rays, view.spotFallOff, state().draw.areas[3].library, view.lightsFollowLayers), trace).image;
}

QImage linePane(const PictureOrder &order, const RayScene &rays)
{
    const ViewState &view = state().view;
    QImage image(order.size, QImage::Format_RGB32);
    image.fill(scene().document->backColors[order.pane].rgb());
    const Projection projection = paneProjection(order.pane);
    LinePainter lines(image);
    lines.setMatrix(projection.projection * projection.view);
    const quint32 groups = groupMask(Qmi_GetDrawOption(GroupsOfPane0 + order.pane));
    for (const RayPart &part : rays.parts)
        for (const RayShape &shape : part.shapes->shapes) {
            const quint32 own = shape.data->option >> 24;
            if (part.hiddenLevel || (own && !(own & groups)) || shape.mesh->vertices.empty())
                continue;
            const std::span points(shape.mesh->vertices[0].position, shape.mesh->vertices.size() * sizeof(DrawMesh::Vertex) / sizeof(float));
            lines.add(part.toScene * glm::dmat4(shape.toModel), points, sizeof(DrawMesh::Vertex) / sizeof(float), shape.mesh->edges, view.lineColor.rgb(), float(order.pixelRatio));
        }
    lines.paint();
    return image;
}
} // namespace

std::shared_ptr<const RayScene> currentRays()
{
    Engine::State &s = state();
    ScenePose pose;
    pose.root = s.selection.currentPart;
    pose.depth = s.view.drawDepth;
    s.draw.rays = makeRayScene(s.scene, pose, s.draw.rays.get());
    return s.draw.rays;
}

QImage panePicture(const PictureOrder &order)
{
    const auto rays = currentRays();
    QImage image = order.pane == 3 ? tracedPane(order, *rays) : linePane(order, *rays);
    if (order.symbols) {
        LinePainter lines(image);
        for (const auto &[number, diagram] : state().view.panes[order.pane].diagrams)
            if (diagram.visible)
                for (const Diagram::Line &line : diagram.lines) {
                    const auto pixel = [&](QPointF p) { return glm::vec2(p.x(), p.y()) * float(order.pixelRatio); };
                    lines.addFlat(pixel(line.line.p1()), pixel(line.line.p2()), line.color.rgb(), float(order.pixelRatio));
                }
        lines.paint();
    }
    return image;
}
