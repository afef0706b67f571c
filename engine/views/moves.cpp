// Fitting the views to the scene, and turning and moving the current camera by hand.

#include "engine/angles.h"
#include "engine/core/state.h"
#include "engine/panelook.h"
#include "engine/scene/handles.h"
#include "engine/scene/tree.h"
#include "engine/viewmath.h"
#include "engine/views/cameras.h"
#include "engine/views/panes.h"
#include "engine/views/projection.h"

using namespace engine;

namespace
{
// Degrees: a drag of 100 pixels turns the view by 30.
constexpr double RotationPerPixel = 0.3;
constexpr double OrthographicFill = 0.9;

// The frame may be turned against the axes, so all eight corners are transformed and enclosed
// anew: a square of 1000 turned by 45 degrees gives a box about 1414 wide. A box shrunk to one
// point counts as no selection.
std::optional<Box3> selectedBox()
{
    const std::optional<SelectionFrame> frame = selectionFrame();
    if (!frame)
        return {};
    std::optional<Box3> box;
    for (const Vec3 &corner : corners(frame->box)) {
        const Vec3 point(frame->matrix * glm::dvec4(corner, 1));
        box = box ? Box3{glm::min(box->min, point), glm::max(box->max, point)} : Box3{point, point};
    }
    return box->min == box->max ? std::nullopt : box;
}

/// What a pane shows of the scene: it does without hidden levels while they are left out.
class ShownContent
{
public:
    explicit ShownContent(int pane)
    {
        // Besides the part itself, all its ancestors are noted, as their boxes can no longer be
        // taken whole from the cache.
        const auto hide = [this](int part) {
            m_hidden.insert(part);
            while ((part = scene().parts.get(part) ? scene().parts.get(part)->parent : -1) >= 0)
                m_above.insert(part);
        };
        const auto &switches = scene().switches;
        const bool withoutLevels = state().selection.hiddenLevels == HiddenLevelsLeftOut;
        // Display 2 hides in either mode, display 0 only while hidden levels are left out.
        for (int part = switches.next(0); part >= 0; part = switches.next(part + 1))
            if (const int display = switches.get(part)->display; display == 2 || (display == 0 && withoutLevels))
                hide(part);
        const LeftOut &leftOut = state().draw.leftOut[pane];
        std::ranges::for_each(leftOut.parts, hide);
        if (withoutLevels)
            std::ranges::for_each(leftOut.levels, hide);
        for (const auto &[part, type] : state().view.drawTypes)
            if (type == DrawnNot && state().view.drawTypesOn)
                hide(part);
    }

    std::optional<Box3> box(int part, const glm::dmat4 &matrix) const
    {
        // Nothing is hidden below this part, so the cached box holds. Otherwise the box is put
        // together from the part's own shapes and the children that aren't hidden, going down with
        // the matrix of each. The part asked for is not itself tested.
        if (!m_above.contains(part))
            return state().history.cache().box(part, matrix);
        const PartData &value = *scene().parts.get(part);
        std::optional<Box3> box;
        if (const ModelData *model = scene().models.get(value.model))
            for (const auto &shape : model->shapes)
                unite(box, shapeBox(*shape, matrix * placementMatrix(shape->placement)));
        for (const int child : value.children)
            if (scene().parts.get(child) && !m_hidden.contains(child))
                unite(box, this->box(child, matrix * placementMatrix(scene().parts.get(child)->placement)));
        return box;
    }

private:
    std::set<int> m_hidden, m_above;
};

/// What a view is fitted to, never without an extent.
Box3 fitBox(int scope, int pane)
{
    std::optional<Box3> content = scope == WholeSelection ? selectedBox() : std::nullopt;
    const int level = state().selection.currentPart;
    // A selection scope without a usable selection falls back to the current level. The whole
    // scene is measured from part 0, with the inverse level matrix bringing it into the
    // coordinates of the current level.
    if (!content)
        content = scope == WholeScene ? ShownContent(pane).box(0, glm::inverse(levelMatrix(scene(), level)))
                                      : ShownContent(pane).box(level, stretchMatrix(scene(), level));
    const Vec3 size = content ? content->max - content->min : Vec3(0);
    const double longest = std::max({size.x, size.y, size.z});
    // With nothing to show, or a single point, a cube of 5000 mm around the origin stands in.
    if (!(longest > 0))
        return {{-2500, -2500, -2500}, {2500, 2500, 2500}};
    // Flat content gets at least a hundredth of its longest side in each direction: a wall 4000
    // long and 0 thick grows by 20 on both sides.
    const Vec3 missing = glm::max(Vec3(longest * 0.01) - size, Vec3(0)) * 0.5;
    return {content->min - missing, content->max + missing};
}

void setCurrentCamera(const CameraData &value) { setCamera(0, 0, value); }
} // namespace

int Qmi_ViewInitialize()
{
    ViewAngles start;
    start.elevation = 20;
    start.direction = -60;
    start.name = QStringLiteral("現在の視点");
    editDocument([&](DocumentData &document) {
        // Built on an empty camera, so projection and extent also go back to their defaults, and
        // the angles count as typed.
        document.camera = withAngles({}, start);
        document.center = {0, 0, 0};
        document.unitFactor = 1000;
    });
    return 0;
}

void Qmi_ViewWholePerspective(int scope, double fill)
{
    CameraData now = scene().document->camera;
    const double proportions = paneProportions(3), frame = state().view.frame;
    // True where the pane is wider than the frame, as with proportions of 2 against 1.5.
    const bool wide = frame > 0 && proportions > frame;
    if (now.projection == PerspectiveView) {
        // In perspective these two numbers carry proportions, not millimetres. A parallel view
        // keeps its extent.
        now.width = wide ? proportions : 0;
        now.height = wide ? 1 : 0;
    }
    CameraData whole =
        fitted(framed(now), fitBox(scope, PanePerspective), proportions, std::clamp(fill, 0.01, 1.0), keepsUpright());
    // The fit is worked out on the framed camera; the stored field of view must stay the user's
    // own.
    whole.view.fieldOfView = now.view.fieldOfView;
    if (now.anglesKnown) { // the direction has not changed, only the distance
        // Elevation and direction stay as typed, but the target follows from the new eye;
        // otherwise Qmi_GetView2 would report the old one.
        whole.angles.target = whole.view.eye + whole.view.distance * whole.view.direction;
        whole.angles.distance = whole.view.distance;
    }
    setCurrentCamera(whole);
}

void Qmi_ViewWholeOrthogonal(int scope)
{
    const Box3 box = fitBox(scope, PaneFront); // the plan may leave out other storeys
    const Vec3 size = box.max - box.min;
    // Width and height that the front, side and plan panes see of the box.
    const Vec2 shown[3] = {{size.x, size.z}, {size.y, size.z}, {size.x, size.y}};
    double factor = 0;
    for (int pane = 0; pane < 3; ++pane) {
        const QSize pixels = state().view.panes[pane].size;
        // The three panes share one scale, so the largest need wins: 6000 mm across 600 pixels
        // asks for 1000, which the fill then raises to about 1111. Panes of a pixel or less don't
        // count; if none is larger, only the centre changes.
        if (pixels.width() > 1 && pixels.height() > 1)
            factor = std::max({factor, 100 * shown[pane].x / pixels.width(), 100 * shown[pane].y / pixels.height()});
    }
    editDocument([&](DocumentData &document) {
        document.center = (box.min + box.max) * 0.5;
        if (factor > 0)
            document.unitFactor = factor / OrthographicFill;
    });
}

bool Qmi_ShowsWhole(int pane)
{
    const Projection projection = paneProjection(pane);
    // The corners are enough: the picture reaches from -1 to 1 both ways, and a box whose corners
    // all lie within it lies within it as a whole.
    return std::ranges::all_of(corners(fitBox(WholeLevel, pane)), [&](const Vec3 &corner) {
        Vec2 place;
        return projection.toPicture(corner, place) && std::abs(place.x) <= 1 && std::abs(place.y) <= 1;
    });
}

void Qmi_RotateViewAgainstSelection(const View &start, const Vec3 &pivot, double dx, double dy)
{
    const ViewAngles from = toAngles(start);
    // Worked out from the start view at every call, so rounding doesn't add up during a drag. From
    // 80 degrees, 50 pixels would lead to 95; the limit stops it at 90, short of tipping over.
    const double elevation = std::clamp(from.elevation + RotationPerPixel * dy, -90.0, 90.0);
    setCurrentCamera(withView(scene().document->camera,
                              turnedAbout(start, pivot, elevation, from.direction - RotationPerPixel * dx)));
}

void Qmi_RotateViewAgainstSelection2(const View &start, const Vec3 &pivot, double elevation, double direction,
                                     double fieldOfView)
{
    // The eye keeps its distance from the pivot; if it lies right on it, the start view's distance
    // serves instead. Going through withAngles makes these angles the remembered ones.
    const double distance = glm::distance(start.eye, pivot);
    setCurrentCamera(withAngles(scene().document->camera,
                                {elevation, direction, pivot, fieldOfView > 0 ? fieldOfView : start.fieldOfView,
                                 start.bank, distance > 0 ? distance : start.distance, start.name}));
}

void Qmi_SetCameraMode(bool on) { state().view.cameraMode = on; }
void Qmi_SetDragMode(bool on) { state().view.dragMode = on; }

void Qmi_MoveCamera(int pane, const Vec3 &point, const Vec3 &lastPoint)
{
    if (pane < 0 || pane > 2)
        return;
    Vec3 way = point - lastPoint;
    // Without the depth of the pane the eye stays at its distance from the pane's plane. Direction
    // and distance are untouched, so the target moves along.
    way[depthAxis(pane)] = 0;
    View view = scene().document->camera.view;
    view.eye += way;
    Qmi_SetView(0, 0, view);
}

void Qmi_RotateCamera(int pane, const View &start, double angle)
{
    // The ray through the middle of the pane gives the axis. The angle counts from the start view,
    // not from the last call.
    if (pane >= 0 && pane <= 2)
        Qmi_SetView(0, 0, turnedInPlace(start, paneProjection(pane).ray({0, 0}).direction, angle));
}
