/*
 * Computes the visible lines of a scene's shapes. Callers fill an object with shapes, view, view
 * port and planes, then ask for the lines. The shapes are first brought into the space of the eye,
 * next the edges where they pass through each other are added, then all edges are cut to what can
 * be seen, and the pieces are joined. This runs apart from the calling thread, which passes on
 * progress and the wish to stop.
 */
#include "HostUtil/wire/hiddenline/hiddenline.h"

#include "HostUtil/wire/hiddenline/crossings.h"
#include "HostUtil/wire/hiddenline/joining.h"
#include "engine/data/scenedata.h"

#include <future>
#include <numeric>

using namespace hle;
using namespace std::chrono_literals;

namespace
{
// Each number is the mark at which a stage ends and the next begins; joining has what is left
// after the last.
constexpr int ShapesSeen = 550, CrossingsFound = 650, EdgesCut = 950; // of the whole work

std::vector<SeenShape> seeShapes(const std::vector<HleShape> &shapes, const EyeSpace &eye, Work &work)
{
    const auto size = [&](size_t i) { return shapes[i].surface->mesh->corners.size(); };
    std::vector<size_t> order(shapes.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, std::greater(), size); // no core is left alone with a large mesh at the end
    Stage stage(work, 0, ShapesSeen, std::transform_reduce(order.begin(), order.end(), size_t(0), std::plus(), size));
    std::vector<SeenShape> seen(shapes.size());
    std::atomic<size_t> next = 0;
    tbb::parallel_for(size_t(0), shapes.size(), [&](size_t) {
        // The loop's own index is ignored, because threads do not receive indices in order. The
        // atomic counter hands out the largest mesh still waiting, each one once. The result goes
        // to the shape's original place, so shape numbers stay valid.
        const size_t i = order[next++];
        seen[i] = see(shapes[i], eye, work);
        stage.advance(size(i));
    });
    return seen;
}

void addCrossings(std::vector<SeenShape> &shapes, const Screens &screens, Work &work)
{
    Stage stage(work, ShapesSeen, CrossingsFound, shapes.size());
    tbb::parallel_for(size_t(0), shapes.size(), [&](size_t i) {
        const std::vector<Segment> found = crossings(screens, int(i), work);
        // Each task adds to its own shape's edges only, and the search for crossings reads no
        // edges, so no lock is needed.
        shapes[i].edges.insert(shapes[i].edges.end(), found.begin(), found.end());
        stage.advance(1);
    });
}

std::vector<HleLine> cutEdges(const Screens &screens, Work &work)
{
    constexpr size_t InBatch = 256;
    std::vector<std::span<const Segment>> batches;
    // 600 edges make batches of 256, 256 and 88. A shape without edges makes none, so its empty
    // vector is never indexed.
    for (const SeenShape &shape : screens.shapes)
        for (size_t first = 0; first < shape.edges.size(); first += InBatch)
            batches.emplace_back(&shape.edges[first], std::min(InBatch, shape.edges.size() - first));
    Stage stage(work, CrossingsFound, EdgesCut, batches.size());
    std::vector<std::vector<HleLine>> pieces(batches.size());
    tbb::parallel_for(size_t(0), batches.size(), [&](size_t i) {
        // Each batch has its own cutter and its own list of pieces. Joining the lists in batch
        // order keeps the result independent of which thread was faster.
        EdgeCutter cutter(screens);
        for (const Segment &edge : batches[i]) {
            work.check();
            cutter.cut(edge, pieces[i]);
        }
        stage.advance(1);
    });
    std::vector<HleLine> lines;
    for (const std::vector<HleLine> &some : pieces)
        lines.insert(lines.end(), some.begin(), some.end());
    return lines;
}

std::vector<HleLine> compute(const HleObject &object, const EyeSpace &eye, Work &work)
{
    std::vector<SeenShape> shapes = seeShapes(object.shapes, eye, work);
    const Screens screens(shapes, eye, work);
    addCrossings(shapes, screens, work);
    // The tolerance must be in units of the drawing. Perspectives are scaled by the half width, so
    // 10000 gives 0.02.
    const double slack = object.view.angle == 0 ? 2 * screens.slack : 2e-6 * object.view.halfWidth;
    return joined(cutEdges(screens, work), slack, work);
}
} // namespace

std::unique_ptr<HleObject> Qwi_CreateHLEObjectEx(HleProgress progress)
{
    auto object = std::make_unique<HleObject>();
    object->progress = std::move(progress);
    return object;
}

void Qwi_AddFacesEx(HleObject &object, const HleFaces &faces)
{
    auto mesh = std::make_shared<engine::SurfaceMesh>();
    mesh->vertices.assign(faces.corners.begin(), faces.corners.end());
    size_t first = 0;
    for (const int size : faces.sizes) {
        // A size that is negative or runs past the corners ends the reading; the faces before it
        // are kept.
        if (size < 0 || first + size > faces.corners.size())
            break;
        // Faces of fewer than three corners are left out, but their corners are still passed over
        // below, or the later faces would start at the wrong place.
        if (size >= 3) {
            std::vector<int> polygon(size);
            std::iota(polygon.begin(), polygon.end(), int(first));
            mesh->add(polygon, 0);
            // A corner for which `edges` has no entry is not marked as inner.
            for (const size_t corner : polygon)
                mesh->inner.push_back(corner < faces.edges.size() && !faces.edges[corner]);
        }
        first += size;
    }
    auto surface = std::make_shared<engine::Surface>();
    surface->mesh = std::move(mesh);
    Qwi_AddShape(object, {.surface = std::move(surface),
                          .smooth = (faces.flags & HleSmooth) != 0,
                          .look = {faces.material, (faces.flags & HleSeeThrough) != 0}});
}

void Qwi_AddShape(HleObject &object, HleShape shape)
{
    // Shapes without a mesh are dropped here, because `seeShapes` follows both pointers unchecked.
    if (shape.surface && shape.surface->mesh)
        object.shapes.push_back(std::move(shape));
}

void Qwi_SetView(HleObject &object, const Vec3 &eye, const Vec3 &direction, const Vec3 &up, double angle)
{
    object.view.eye = eye;
    object.view.direction = direction;
    object.view.up = up;
    object.view.angle = angle;
}

void Qwi_SetViewPort(HleObject &object, double halfWidth, double halfHeight, double nearDistance, double farDistance)
{
    object.view.halfWidth = halfWidth;
    object.view.halfHeight = halfHeight;
    object.view.nearDistance = nearDistance;
    object.view.farDistance = farDistance;
}

void Qwi_SetClipPlane(HleObject &object, std::span<const HlePlane> planes)
{
    object.view.planes.assign(planes.begin(), planes.end());
}

HleResult Qwi_ComputeLines(HleObject &object, int flags, std::vector<HleLine> &lines)
{
    // Cleared first, so that the caller finds no old lines after a failure or a cancel.
    lines.clear();
    const EyeSpace eye(object.view, flags & HleUpright);
    if (!eye.isSound())
        return HleFailed;
    Work work;
    // Other threads do the work; this one only reports, so that it is never late for that.
    auto result = std::async([&] { return compute(object, eye, work); });
    if (object.progress) {
        // The callback is asked at least once, however short the work, and then about every 30 ms
        // until the result is there or it answers false.
        do
            work.stop = !object.progress(work.done, Work::Total);
        while (!work.stop && result.wait_for(30ms) == std::future_status::timeout);
    }
    // Leaving without the result still waits for the thread, in the destructor of the future. The
    // future is declared after `eye` and `work` and so goes before them, while the thread still
    // uses both.
    if (work.stop)
        return HleCancelled;
    try {
        // An exception from the thread comes out here. Lack of memory becomes a plain failure;
        // others pass on to the caller.
        lines = result.get();
    } catch (const std::bad_alloc &) {
        return HleFailed;
    }
    return HleDone;
}
