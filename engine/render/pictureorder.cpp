/*
 * Gathers from the program's state all that a picture of a pane depends on, so that drawing needs
 * only the order and the scene. Each pane gets its projection, visible parts, background and grid.
 * Pane 3 adds light, eyes, surfaces and a background picture, while the others, being line
 * drawings, have the depth taken out of their projection and may get heights for the plan.
 */
#include "engine/render/pictureorder.h"

#include "engine/core/state.h"
#include "engine/render/shownscene.h"
#include "engine/views/panes.h"

#include <glm/ext/matrix_transform.hpp>

using namespace engine;

namespace
{
float share(int option) { return float(std::clamp(Qmi_GetDrawOption(option), 0, 255)) / 255; }

/// `side` -1 is the left eye, 1 the right one.
PictureOrder::Eye eyeOf(const QRect &area, Projection projection, int side)
{
    // Each eye moves by half of the distance: 60 puts them at -30 and 30.
    const double aside = side * std::clamp(Qmi_GetDrawOption(EyeDistance), 0, 300) / 2.0;
    const double shift = side * std::clamp(Qmi_GetDrawOption(StereoDepth), 0, 8) / 200.0; // half each, of a width of 2
    // The transposed rotation leads from the eye's axes back to the scene's, so this moves the eye
    // to its own right or left. The view below shifts the scene the other way to match.
    projection.eye += glm::transpose(glm::dmat3(projection.view)) * Vec3(aside, 0, 0);
    projection.view = glm::translate(glm::dmat4(1), {-aside, 0, 0}) * projection.view;
    // Applied after the projection, so the picture shifts equally at every depth. A StereoDepth of
    // 8 gives 0.04 each way.
    projection.projection = glm::translate(glm::dmat4(1), {shift, 0, 0}) * projection.projection;
    return {area, projection, shift};
}

std::vector<PictureOrder::Eye> eyesOf(const PictureFormat &format, const Projection &projection)
{
    const SubView *views = state().view.panes[3].subViews;
    const QRect whole({0, 0}, format.size);
    std::vector<PictureOrder::Eye> eyes;
    if (const int option = views[0].option; views[0].visible)
        eyes.push_back(option == RightEye || option == LeftEye ? eyeOf(whole, projection, option == RightEye ? 1 : -1)
                                                               : PictureOrder::Eye{whole, projection});
    for (int i = 1; i <= 2; ++i) {
        const SubView &view = views[i];
        // Two eyes share the pane side by side. An odd width loses its last pixel, and a pane one
        // pixel wide has no room for halves.
        const QRect area(view.option & RightHalf ? whole.width() / 2 : 0, 0, whole.width() / 2, whole.height());
        if (!view.visible || area.isEmpty())
            continue;
        PictureOrder::Eye &eye = eyes.emplace_back(eyeOf(area, projection, i == 1 ? -1 : 1));
        // Half the width would make everything look narrow. Enlarging by 2 across keeps the
        // proportions and shows the middle of the view; a squeezed view keeps its full breadth.
        if (!(view.option & Squeezed))
            eye.enlarged = double(whole.width()) / area.width();
        eye.projection.projection = glm::scale(glm::dmat4(1), {eye.enlarged, 1, 1}) * eye.projection.projection;
    }
    return eyes;
}

void orderLight(TraceOrder &trace, const PictureFormat &format)
{
    const bool effects = format.best || Qmi_GetDrawOption(PixelEffects);
    // The best format takes all of this for granted; otherwise the format's flag and both options
    // must agree.
    const bool byPixels = format.best || ((format.flags & PixelShading) && Qmi_GetDrawOption(ByPixels) && effects);
    const bool shadows = format.best || (format.flags & PixelShading ? effects : format.flags & ShadowMaps);
    const unsigned antialiasing = (format.flags & Antialiasing) >> 8;
    trace.lit = state().view.shading != 0;
    trace.mirrors = trace.corners = byPixels && trace.lit;
    // The first match counts: a level of 5 gives 16 rays even in the best format, and levels 3 and
    // 4 give 8.
    trace.edgeRays = antialiasing >= 5 ? 16 : antialiasing >= 3 || format.best || (format.flags & OffScreen) ? 8 : 4;
    trace.shadowDarkness = shadows && Qmi_GetDrawOption(Shadows) ? share(ShadowDarkness) : 0;
    trace.shadowSoftness = byPixels ? share(ShadowSoftness) : 0;
    // Reads trace.solid, which must be set before. With the option, hidden levels cast shadows
    // even where they are not solid.
    trace.shading = Qmi_GetDrawOption(HiddenCastShadows) ? ShownParts | HiddenLevels | AnyGroup : trace.solid;
}

void orderPerspective(PictureOrder &order)
{
    const ViewState &view = state().view;
    const DocumentData &document = *scene().document;
    orderLight(order.trace, order.format);
    const Backdrop back = shownBackdrop();
    order.trace.sky = back.colour.rgb();
    if (view.fixedClip) {
        order.trace.near = float(std::max(view.nearClip, 0.0));
        // A far plane that is not beyond the near one counts as none. A finite one also makes
        // drawOutlines() draw the cuts.
        order.trace.far = view.farClip > view.nearClip ? float(view.farClip) : Infinite;
    }
    order.eyes = eyesOf(order.format, order.trace.projection);
    order.surfaces.textures = view.textures;
    order.surfaces.white = view.whiteModel;
    order.surfaces.lightAllTextures = view.forceModulation;
    order.lights = {view.spotFallOff, order.format.library, view.lightsFollowLayers};
    order.outlines = view.outlines;
    order.lineColour = qRgba(24, 28, 34, 190);
    if (back.picture && !order.format.transparent) {
        order.backPicture = back.picture;
        order.backPictureFitted = document.background.fit != 0;
        std::vector<LightData> lights;
        for (int i = scene().lights.next(0); i >= 0; i = scene().lights.next(i + 1))
            lights.push_back(*scene().lights.get(i));
        order.land = landBelow(order.backPicture, lights, landHeight(order.trace.projection.eye));
    }
    // Must follow the background picture, which rules the grid out. On a bright sky the grid is
    // faint black, otherwise white and stronger the brighter the sky: a grey of 90 gives an alpha
    // of 40 + 30 = 70.
    if (order.format.grid && (view.gridMode & GuideGridShown) && !order.backPicture)
        order.grid = {true, view.gridInterval,
                      qGray(order.trace.sky) > 215 ? qRgba(0, 0, 0, 45)
                                                   : qRgba(255, 255, 255, 40 + qGray(order.trace.sky) / 3),
                      0};
    order.vision = {std::clamp(Qmi_GetDrawOption(ColourVision), 0, 2), share(Cataract)};
}
} // namespace

PictureOrder engine::pictureOrder(const PictureFormat &format)
{
    const ViewState &view = state().view;
    PictureOrder order;
    order.format = format;
    order.trace.projection = pictureProjection(format.pane, format.size);
    order.trace.seen = paneMask(format.pane);
    order.surfaces.translucentHidden = state().selection.hiddenLevelsIn(format.pane) == HiddenLevelsTranslucent ||
                                       (format.pane == 2 && state().draw.planShowsRooms);
    // Hidden levels shown as translucent are seen, but do not count as solid.
    order.trace.solid = order.trace.seen & ~(order.surfaces.translucentHidden ? quint32(AllHidden) : 0);
    order.background = format.transparent ? 0 : scene().document->backColors[format.pane].rgb();
    if (format.pane == 3) {
        orderPerspective(order);
        return order;
    }
    // The eye of these panes moves with the depth of the scene, which makes no difference to their lines.
    order.trace.projection.view[3][2] = 0;
    // Without these numbers, a scene that only became deeper gives an equal order, and
    // PanePicture::update() does not take it for a new view.
    order.trace.projection.projection[2][2] = order.trace.projection.projection[3][2] = 0;
    order.trace.projection.eye = Vec3(0);
    order.lineColour = view.lineColor.rgb();
    // Heights change their sign here: 2500 becomes -2500. Without a height the order keeps its
    // default.
    if (const std::optional<double> height = state().draw.planHeight; height && format.pane == 2)
        order.coversFrom = -*height;
    if (const std::optional<double> floor = state().draw.planFloor; floor && format.pane == 2)
        order.coveredFrom = -*floor;
    order.housesHide = format.pane < 2 && state().draw.housesHide;
    if (format.grid && (view.gridMode & GridShown))
        order.grid = {true, view.gridInterval, view.gridColor.rgb(), view.axisColor.rgb()};
    return order;
}
