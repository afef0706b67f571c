// The lists of cameras: the current one, registered viewpoints, keys of walk paths.

#include "engine/views/cameras.h"
#include "engine/core/state.h"
#include "engine/panelook.h"
#include "engine/viewmath.h"
#include "engine/views/panes.h"
#include "engine/views/projection.h"

using namespace engine;

namespace
{

// False for NaN and infinity in any coordinate; the setters below refuse such values before they
// reach the scene.
bool finite(const Vec3 &v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }
bool finite(double fieldOfView, double bank, double distance)
{
    return std::isfinite(fieldOfView) && std::isfinite(bank) && std::isfinite(distance);
}
} // namespace

// The number of a path's list is also its index among the leads, so list 2 with index 0 is the
// first key of lead 2. The other functions here rely on the null result for their own checks of
// list and index.
const CameraData *engine::camera(int list, int index)
{
    const SceneData &s = scene();
    if (list == CurrentView)
        return index == 0 ? &s.document->camera : nullptr;
    if (list == RegisteredViews)
        return s.viewpoints.get(index);
    const LeadData *lead = s.leads.get(list);
    return lead && index >= 0 && index < int(lead->keys.size()) ? &lead->keys[index]->camera : nullptr;
}

bool engine::setCamera(int list, int index, const CameraData &value)
{
    // This check lets the edits below use the index without testing it again.
    if (!camera(list, index))
        return false;
    if (list == CurrentView)
        editDocument([&](DocumentData &document) { document.camera = value; });
    else if (list == RegisteredViews)
        edit(&SceneData::viewpoints, index, [&](CameraData &viewpoint) { viewpoint = value; });
    else
        edit(&SceneData::leads, list, [&](LeadData &lead) {
            // Keys are held by shared pointers, so a changed copy takes the key's place and
            // whoever else holds the old key still sees the old camera.
            auto key = std::make_shared<LeadKey>(*lead.keys[index]);
            key->camera = value;
            lead.keys[index] = std::move(key);
        });
    return true;
}

CameraData engine::withView(const CameraData &old, View view)
{
    // Written as a negation so that NaN is caught as well as 0 and negative values; the old field
    // of view then stays.
    if (!(view.fieldOfView > 0))
        view.fieldOfView = old.view.fieldOfView;
    // A direction without a usable length falls back to the old one, and others are brought to
    // length 1: (0, 2, 0) becomes (0, 1, 0). Dividing a vector that is already a unit vector could
    // change its last digits, and the comparison below would then take the view for a new one and
    // drop the typed angles.
    const double length = glm::length(view.direction);
    if (!(length > 0 && std::isfinite(length)))
        view.direction = old.view.direction;
    else if (std::abs(length - 1) > 1e-12) // a unit vector comes back with the same numbers
        view.direction /= length;
    CameraData result = old;
    const View &before = old.view;
    // Field of view, bank and name may change without losing the typed angles, because they don't
    // alter where the eye lies or looks.
    result.anglesKnown = old.anglesKnown && view.eye == before.eye && view.direction == before.direction &&
                         view.distance == before.distance && view.heading == before.heading;
    result.view = std::move(view);
    return result;
}

int Qmi_GetView(int list, int index, View &view)
{
    const CameraData *data = camera(list, index);
    if (!data)
        return -1;
    view = data->view;
    return 0;
}

int Qmi_SetView(int list, int index, const View &view)
{
    const CameraData *old = camera(list, index);
    // Only values that aren't finite are refused. A zero direction or a field of view of 0 passes,
    // and withView puts the old value in its place.
    if (!old || !finite(view.eye) || !finite(view.direction) || !std::isfinite(view.heading) ||
        !finite(view.fieldOfView, view.bank, view.distance))
        return -1;
    setCamera(list, index, withView(*old, view));
    return 0;
}

int Qmi_GetView2(int list, int index, ViewAngles &view)
{
    const CameraData *data = camera(list, index);
    if (!data)
        return -1;
    ViewAngles angles = toAngles(data->view);
    // Directions of 270 and -90 degrees give the same view, so the view alone can't tell which was
    // typed. The remembered angles and target replace the computed ones; field of view, bank,
    // distance and name come from the view.
    if (data->anglesKnown) {
        angles.elevation = data->angles.elevation;
        angles.direction = data->angles.direction;
        angles.target = data->angles.target;
    }
    view = std::move(angles);
    return 0;
}

CameraData engine::withAngles(const CameraData &old, const ViewAngles &angles)
{
    // Starting from the old camera keeps its projection and extent.
    CameraData result = old;
    result.view = toView(angles);
    if (!(angles.fieldOfView > 0))
        result.view.fieldOfView = old.view.fieldOfView;
    result.angles = angles;
    result.anglesKnown = true;
    return result;
}

int Qmi_SetView2(int list, int index, const ViewAngles &view)
{
    const CameraData *old = camera(list, index);
    if (!old || !finite(view.target) || !finite(view.fieldOfView, view.bank, view.distance) ||
        !std::isfinite(view.elevation) || !std::isfinite(view.direction))
        return -1;
    setCamera(list, index, withAngles(*old, view));
    return 0;
}

int Qmi_CreateView(int list)
{
    // Copied before the edit; the name is cleared so that the new view doesn't pass for the
    // current one.
    CameraData view = scene().document->camera;
    view.view.name.clear();
    if (list == RegisteredViews)
        return create(&SceneData::viewpoints, std::move(view));
    // Stays -1 for the current camera's list, and until the edit has appended the key. The new
    // index is the former count: with three keys it is 3.
    int key = -1;
    if (list >= ViewPaths)
        edit(&SceneData::leads, list, [&](LeadData &lead) {
            key = int(lead.keys.size());
            lead.keys.push_back(std::make_shared<const LeadKey>(LeadKey{std::move(view), 1}));
        });
    return key;
}

int Qmi_DeleteView(int list, int index)
{
    // The current camera can't be deleted. When key 0 of a path goes, the next key gives the path
    // its name; when the last one goes, the path stays with an empty name.
    if (list == CurrentView || !camera(list, index))
        return -1;
    if (list == RegisteredViews)
        erase(&SceneData::viewpoints, index);
    else
        edit(&SceneData::leads, list, [&](LeadData &lead) { lead.keys.erase(lead.keys.begin() + index); });
    return 0;
}

std::vector<ViewName> Qmi_GetViewNames(int list)
{
    const SceneData &s = scene();
    std::vector<ViewName> names;
    if (list == CurrentView)
        names.push_back({0, s.document->camera.view.name});
    else if (list == RegisteredViews)
        for (int i = s.viewpoints.next(0); i >= 0; i = s.viewpoints.next(i + 1))
            names.push_back({i, s.viewpoints.get(i)->view.name});
    else if (list == ViewPaths)
        for (int i = s.leads.next(ViewPaths); i >= 0; i = s.leads.next(i + 1)) {
            // A path without keys is listed too, so that its list number can be found.
            const auto &keys = s.leads.get(i)->keys;
            names.push_back({i, keys.empty() ? QString() : keys[0]->camera.view.name});
        }
    return names;
}

int Qmi_GetProjectionMode(int list, int index)
{
    const CameraData *data = camera(list, index);
    return data ? data->projection : -1;
}

int Qmi_SetProjectionMode(int list, int index, int mode)
{
    const CameraData *old = camera(list, index);
    if (!old || mode < PerspectiveView || mode > ParallelView)
        return -1;
    CameraData changed = *old;
    // Things at the target keep their size, also when the camera moves on.
    if (mode == ParallelView && (old->projection == PerspectiveView || !(old->width > 0))) {
        // The old projection is still set here, so the extent is measured as the view was shown so
        // far; the mode changes only at the end.
        changed.width = shownExtent(changed, 1).x;
        // Keeps the proportions of the old extent: with 1.5 by 1 before and a new width of 6000
        // the height is 6000 * 1 / 1.5 = 4000. A height of 0 stays 0.
        changed.height = old->height > 0 ? changed.width * old->height / old->width : 0;
    } else if (mode == PerspectiveView && old->projection == ParallelView) {
        // The millimetres belong to the parallel view; cleared, they are measured afresh at the
        // next switch to it.
        changed.width = changed.height = 0;
    }
    changed.projection = mode;
    setCamera(list, index, changed);
    return 0;
}

int Qmi_GetViewExtent(int list, int index, double &width, double &height)
{
    const CameraData *data = camera(list, index);
    if (!data)
        return -1;
    // The current camera is measured with its frame, stored ones as they are; all take the
    // proportions of pane 3.
    const Vec2 extent = shownExtent(list == CurrentView ? framed(*data) : *data, paneProportions(3));
    width = extent.x;
    height = extent.y;
    return 0;
}

Vec2 Qmi_GetOwnExtent(int list, int index)
{
    const CameraData *data = camera(list, index);
    // The stored numbers, not what the picture shows as in Qmi_GetViewExtent.
    return data ? Vec2(data->width, data->height) : Vec2();
}

int Qmi_SetViewExtent(int list, int index, double width, double height)
{
    const CameraData *old = camera(list, index);
    if (!old || !std::isfinite(width) || !std::isfinite(height) || width < 0 || height < 0)
        return -1;
    CameraData changed = *old;
    changed.width = width;
    changed.height = height;
    setCamera(list, index, changed);
    return 0;
}
