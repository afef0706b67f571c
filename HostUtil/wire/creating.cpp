// From the scene and a view to a new drawing.

#include "HostUtil/wire/progresswindow.h"
#include "HostUtil/wire/scenewalk.h"
#include "HostUtil/wire/wiredata.h"
#include "engine/views/projection.h"

#include <QDeadlineTimer>

using namespace std::chrono_literals;

namespace
{
using WireViewSpec = HleView;

/// From view kind 1 on.
const struct {
    Vec3 direction, up;
} StandardViewTable[] = {
    {{1, 0, 0}, {0, 0, 1}},  {{-1, 0, 0}, {0, 0, 1}}, {{0, 1, 0}, {0, 0, 1}},
    {{0, -1, 0}, {0, 0, 1}}, {{0, 0, 1}, {0, 1, 0}},  {{0, 0, -1}, {0, 1, 0}},
};

// Not owned here, so the engine must stay alive for as long as it is set. While this is null,
// inSource opens no scope.
Engine *source = nullptr;

std::unique_ptr<EngineScope> inSource() { return source ? std::make_unique<EngineScope>(*source) : nullptr; }

HlePlane Plane_FromNormalPoint(const Vec3 &normal, const Vec3 &point)
{
    // The last number is chosen so that a x + b y + c z + d is zero at the point and grows along
    // the normal. Normal (1, 0, 0) through (5, 0, 0) gives d = -5, and a point at x = 7 has the
    // value 2. The positive side is the one that stays in the drawing.
    return {normal.x, normal.y, normal.z, -glm::dot(normal, point)};
}

std::optional<WireViewSpec> standardView(int kind)
{
    // This check guards the table access below, where kind 1 reads row 0.
    if (kind < WireFromLeft || kind > WireFromAbove)
        return {};
    return WireViewSpec{.direction = StandardViewTable[kind - 1].direction, .up = StandardViewTable[kind - 1].up};
}

std::optional<WireViewSpec> engineView(int kind, const WireSelection &selection)
{
    constexpr double PerspectiveHalfSize = 10000, UsualNear = 100;
    // The high half of the kind picks the list and the low half the place in it: 0x10003 is view 3
    // of list 0, 0x20003 is view 3 of list 1.
    const int list = kind >> 16 == 1 ? 0 : 1, index = kind & 0xFFFF;
    View camera;
    if (Qmi_GetView(list, index, camera) < 0)
        return {};
    // This has to come before the view is put together, because viewAxes derives the up vector
    // from the camera as it stands then.
    if (selection.startPart > 0)
        Qmi_TransferPointsAndNormals({&camera.eye, 1}, {&camera.direction, 1}, asLevel(selection.startPart),
                                     asLevel(selection.rootPart));
    WireViewSpec view{camera.eye,         camera.direction,    engine::viewAxes(camera).up,
                      camera.fieldOfView, PerspectiveHalfSize, PerspectiveHalfSize,
                      UsualNear};
    // An angle of 0 is what makes the later steps treat the view as parallel. The extent is a full
    // size and the view wants halves, so 8000 by 6000 becomes 4000 and 3000.
    if (double width = 1, height = 1; Qmi_GetProjectionMode(list, index) == ParallelView) {
        Qmi_GetViewExtent(list, index, width, height);
        view.angle = 0;
        view.halfWidth = width / 2;
        view.halfHeight = height / 2;
    }
    if (selection.options & WireSection) {
        // Far is never less than near. With near 2000 and far 500, both become 2000, and EyeSpace
        // sets a far limit only where far exceeds near, so the back stays open.
        view.nearDistance = std::max(Qmi_GetNearClip(Qmi_GetClippingMode()), 1.0);
        view.farDistance = std::max(Qmi_GetFarClip(Qmi_GetClippingMode()), view.nearDistance);
    }
    return view;
}

WireResult computeLines(const WireSelection &selection, const WireViewSpec &view, std::vector<WireLine> &lines)
{
    ProgressWindow window;
    HleProgress progress;
    // Without a window `progress` stays empty, and Qwi_ComputeLines then neither reports nor can
    // be cancelled.
    if ((selection.options & WireShowProgress) && BeginProgressThreadVB(window))
        progress = [&window, calm = QDeadlineTimer(300ms)](int done, int total) {
            if (calm.hasExpired()) // most drawings are done before; a window would only flash
                ShowProgressThreadVB(window);
            return QMWireCallBackVB(window, done, total);
        };
    const auto object = Qwi_CreateHLEObjectEx(progress);
    {
        // The scope ends with this block, before the long computation, which works on the shapes
        // gathered in the object.
        const auto scope = inSource();
        if (const WireResult result = collectShapes(selection, *object); result != WireDone)
            return result;
    }
    Qwi_SetView(*object, view.eye, view.direction, view.up, view.angle);
    Qwi_SetViewPort(*object, view.halfWidth, view.halfHeight, view.nearDistance, view.farDistance);
    Qwi_SetClipPlane(*object, view.planes);
    const HleResult result = Qwi_ComputeLines(*object, selection.options & WireUpright ? HleUpright : 0, lines);
    EndProgressThreadVB(window);
    if (result != HleDone)
        return result == HleCancelled ? WireCancelled : WireComputeFailed;
    // A computation that went well but left no lines has its own result, so that `create` hands
    // out no handle for it.
    return lines.empty() ? WireNothingToDraw : WireDone;
}

WireResult create(const WireSelection &selection, int viewKind, const std::optional<WireViewSpec> &view, int &handle)
{
    // The handle stays 0 on each early return, as a drawing is issued only once it is complete.
    handle = 0;
    WIREDATA drawing;
    drawing.viewKind = viewKind;
    drawing.excluded = selection.excluded;
    drawing.options = selection.options;
    // A root of -1 makes an empty drawing: it gets a handle, and even a missing view does not
    // matter.
    if (selection.rootPart != -1) {
        if (!view)
            return WireBadArgument;
        if (const WireResult result = computeLines(selection, *view, drawing.lines); result != WireDone)
            return result;
        drawing.extent.add(drawing.lines);
        drawing.halfWidth = view->halfWidth;
        drawing.halfHeight = view->halfHeight;
    }
    handle = Qmc_Items::Issue(std::move(drawing));
    return WireDone;
}
} // namespace

WireResult SetWireDataSource(Engine *engine)
{
    source = engine;
    return WireDone;
}

WireResult CreateWireData(int rootPart, int startPart, int viewKind, int excluded, int options, int &handle)
{
    const WireSelection selection{rootPart, startPart, excluded, options, viewKind >> 16 != 0};
    // The view is read in a function of its own so that this scope is closed again before
    // `computeLines` opens another.
    const auto view = [&] {
        const auto scope = inSource();
        return selection.asShown ? engineView(viewKind, selection) : standardView(viewKind);
    };
    return create(selection, viewKind, view(), handle);
}

WireResult CreateWireDataInsideBounds(int rootPart, int startPart, const Vec3 &eye, const Vec3 &direction,
                                      const Vec3 &up, const WireBounds &bounds, int excluded, int options, int &handle)
{
    // When direction and up are parallel, their cross product has no length and the axes are no
    // numbers. EyeSpace::isSound then refuses the view.
    const Vec3 forward = glm::normalize(direction), right = glm::normalize(glm::cross(forward, up));
    WireViewSpec view{eye, forward, glm::cross(right, forward), 0, 1, 1, bounds.near, bounds.far};
    // Two planes that face each other keep the strip between them, whichever bound is the greater.
    // Bounds 500 and -200 keep -200 to 500 along the axis.
    const auto limit = [&](const Vec3 &axis, double one, double other) {
        view.planes.push_back(Plane_FromNormalPoint(axis, eye + axis * std::min(one, other)));
        view.planes.push_back(Plane_FromNormalPoint(-axis, eye + axis * std::max(one, other)));
    };
    limit(right, bounds.x1, bounds.x2);
    limit(view.up, bounds.y1, bounds.y2);
    return create({rootPart, startPart, excluded, options}, 0, view, handle);
}
