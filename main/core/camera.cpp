/*
 * Reads, sets and fits the camera and the orthographic panes, and turns changes of them into steps
 * of undo. changeView() takes the state before, runs the change and passes both on to
 * recordViewChange() and showViewChange(); fitViews() works through it. PaneViews is the state
 * that is compared and put back. Registered views are converted between the whole design and the
 * current level on their way in and out, while the current view is used as it is.
 */
#include "main/core/camera.h"

#include "engine/panelook.h"
#include "engine/scene.h"
#include "main/core/house.h"
#include "main/core/naviinfo.h"
#include "main/core/partqueries.h"
#include "main/core/placement.h"
#include "main/core/viewgesture.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"

using namespace Qt::StringLiterals;

namespace
{

void put(ViewList list, int index, const Camera &camera)
{
    Qmi_SetView(list, index, camera.view);
    Qmi_SetProjectionMode(list, index, camera.parallel);
    Qmi_SetViewExtent(list, index, camera.extent.x, camera.extent.y);
}

View transferred(View view, int from, int to)
{
    // Eye and direction have to change together, or the camera would look elsewhere in the other
    // frame.
    if (from != to)
        Qmi_TransferPointsAndNormals({&view.eye, 1}, {&view.direction, 1}, from, to);
    return view;
}

/// What the user sets up here is to be whole in a wide pane, too, whatever the camera was fitted into before.
void forgetWiderPane()
{
    const Vec2 extent = Qmi_GetOwnExtent(CurrentView, 0);
    const QSize pane = Qmi_GetScreenSize(PanePerspective);
    // The ratios are compared by multiplying crosswise, which also works with a height of 0. An
    // extent of 1600 by 900 in a square pane is wider than the pane, so its height is dropped.
    if (extent.x * pane.height() > extent.y * pane.width())
        Qmi_SetViewExtent(CurrentView, 0, extent.x, 0);
}

/// Who has looked up in a room would see the house from below the ground.
void showWhole(double fill)
{
    Qmi_ViewWholePerspective(WholeSelection, fill);
    ViewAngles angles;
    Qmi_GetView2(CurrentView, 0, angles);
    if (const Vec3 eye = currentView().eye; angles.elevation < 0 && eye.z < lowestEyeAt(eye)) {
        angles.elevation = 0;
        Qmi_SetView2(CurrentView, 0, angles);
        // Levelling the camera changes what fits into the pane, so it is fitted again.
        Qmi_ViewWholePerspective(WholeSelection, fill);
    }
}

/// Most of the selection, and not the wall before it.
bool isSelectionSeen()
{
    const Vec3 eye = currentView().eye;
    int seen = 0, covered = 0;
    for (const SceneObject &object : PRT_ALOC::Selected()) {
        const std::array<Vec3, 8> corners = object.corners();
        const Vec3 middle = (corners.front() + corners.back()) / 2.0;
        for (const Vec3 &corner : corners) {
            // The ray aims halfway between a corner and the middle, which is inside the box, as
            // one at the corner itself could just miss the object. It is free if it hits nothing,
            // the object first, or something beyond that point.
            const Vec3 way = (corner + middle) / 2.0 - eye;
            const std::vector<PickHit> hits = pickEverywhere({eye, glm::normalize(way)});
            const bool free = hits.empty() || isOf(object, hits[0]) || hits[0].distance > glm::length(way);
            ++(free ? seen : covered);
        }
    }
    // A tie, such as 4 of 8, counts as covered.
    return seen > covered;
}

/// From where the camera looked, or the nearest side from which it isn't behind walls.
void showSelection()
{
    constexpr double Fill = 0.7; // room for the handles
    constexpr int Step = 30;
    showWhole(Fill);
    // Taken after the first fit, so that giving up below still leaves the selection fitted from
    // the old direction.
    const PaneViews before = PaneViews::now();
    ViewAngles angles;
    Qmi_GetView2(CurrentView, 0, angles);
    const double direction = angles.direction;
    // Tries 30, -30, 60, -60 and so on up to 180 and -180 degrees from the old direction, so the
    // smallest turn that works wins. The next value, 210, ends the search. A parallel camera isn't
    // turned.
    for (int turn = Step; !before.camera.parallel && !isSelectionSeen(); turn = turn > 0 ? -turn : Step - turn) {
        if (turn > 180)
            return before.apply();
        angles.direction = direction + turn;
        Qmi_SetView2(CurrentView, 0, angles);
        showWhole(Fill);
    }
}

} // namespace

View currentView()
{
    View view;
    Qmi_GetView(CurrentView, 0, view);
    return view;
}

View inCurrentLevel(const View &view) { return transferred(view, 0, asLevel(EditSelection.CurrentParts)); }

Camera cameraOf(ViewList list, int index)
{
    Camera camera;
    Qmi_GetView(list, index, camera.view);
    if (list == RegisteredViews)
        camera.view = inCurrentLevel(camera.view);
    camera.parallel = Qmi_GetProjectionMode(list, index) == ParallelView;
    camera.extent = Qmi_GetOwnExtent(list, index);
    return camera;
}

void setCamera(const Camera &camera)
{
    Camera named = camera;
    // The current view has a fixed name, whichever view it was taken from.
    named.view.name = CurrentViewName;
    put(CurrentView, 0, named);
}

void setRegisteredCamera(int index, Camera camera)
{
    camera.view = transferred(camera.view, asLevel(EditSelection.CurrentParts), 0);
    put(RegisteredViews, index, camera);
}

PaneViews PaneViews::now() { return {cameraOf(), Qmi_GetTheCenter(), Qmi_GetUnitFactor()}; }

void PaneViews::apply() const
{
    // Not through setCamera(), which would replace the name: the view comes back just as now()
    // read it.
    put(CurrentView, 0, camera);
    Qmi_SetTheCenter(center);
    Qmi_SetUnitFactor(unitFactor);
}

Ray rayAt(int pane, QPointF pixel)
{
    PanePoint point;
    Qmi_GetVirtualCoordinates(pane, pixel.x(), pixel.y(), point);
    return point.ray;
}

Vec3 pointUnder(int pane, QPointF pixel)
{
    const Ray ray = rayAt(pane, pixel);
    // In an orthographic pane the plane lies across the ray itself, through the centre. In the
    // perspective one, where no surface is hit, it lies across the line of sight at the camera's
    // target.
    Vec3 onPlane = Qmi_GetTheCenter(), normal = ray.direction;
    if (pane == PanePerspective) {
        if (const auto touched = touchedAt(pane, pixel))
            return touched->point;
        const View view = currentView();
        onPlane = view.eye + view.direction * view.distance;
        normal = view.direction;
    }
    const double slope = glm::dot(ray.direction, normal);
    // The depth is measured along the normal and the way along the ray: at a slope of 0.5 a plane
    // 1000 away is reached after 2000. A ray that runs along the plane or away from it never gets
    // there, so the plane's own point is given.
    return slope > 1e-6 ? ray.origin + ray.direction * (glm::dot(onPlane - ray.origin, normal) / slope) : onPlane;
}

void changeView(UndoType type, const std::function<void()> &change, const QString &caption)
{
    viewGesture().finish(); // or the camera would glide on to where it was going
    const PaneViews before = PaneViews::now();
    change();
    recordViewChange(type, before, caption);
    showViewChange(type);
}

void recordViewChange(UndoType type, const PaneViews &before, const QString &caption)
{
    // Done before `after` is read, so that the dropped height belongs to the same step.
    if (currentView() != before.camera.view)
        forgetWiderPane();
    const PaneViews after = PaneViews::now();
    if (after == before)
        return;
    // Set even when no step of its own is recorded.
    g_NaviInfoClass.NaviViewChanged = true;
    if (g_UndoInfo.IsRecording() || g_MainMode == ModeWalkThrough)
        return;
    // The change has already happened. The old views are put back so that the recording begins
    // with them, and the new ones are set within it.
    before.apply();
    g_UndoInfo.BeginRecording(type, caption);
    after.apply();
    g_UndoInfo.EndRecording();
}

void asOneStep(UndoType type, const QString &caption, const std::function<void()> &change)
{
    UndoRecord record(type, caption);
    change();
    // Reached only if the change returns normally; an exception leaves the record without keep().
    record.keep();
}

void showViewChange(UndoType type)
{
    emit events().viewChanged();
    if (type == QME_UNDO_VIEW_ORTHO)
        RX_MAIN::RedrawPanesNoPers();
    else
        RX_MAIN::RedrawAllPanes(); // the orthographic panes show where the camera stands
}

void fitViews(UndoType which)
{
    const bool selected = EditSelection.SelectedParts >= 0 || EditSelection.SelectedShape >= 0;
    changeView(which, [&] {
        // QME_UNDO_VIEW_ALL passes both tests, so it fits the perspective and the orthographic
        // panes in one step.
        if (which != QME_UNDO_VIEW_ORTHO)
            selected ? showSelection() : showWhole(0.95);
        if (which != QME_UNDO_VIEW_PERS) {
            Qmi_ViewWholeOrthogonal(WholeSelection);
            // Has to follow the fit, whose factor it enlarges: 900 becomes 1200.
            if (selected)
                Qmi_SetUnitFactor(Qmi_GetUnitFactor() / 0.75);
        }
    });
}
