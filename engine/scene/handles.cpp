/*
 * Works out the frame and handles of what is selected, in the coordinates of the views, and
 * answers questions about rays that meet them. A sensor, part or shape becomes a box with a matrix
 * and unit axes; from that frame and the projection of a pane come the handles, spaced in pixels
 * so that they look alike at any zoom. The same test that finds the side of a box a ray meets also
 * tells whether the body would cover an arrow. Scene and selection are read afresh on each call
 * and not changed here.
 */
#include "engine/scene/handles.h"

#include "engine/placement.h"
#include "engine/scene/tree.h"
#include "engine/shapes/shapeedit.h"
#include "engine/views/projection.h"
#include "engine/walls.h"

namespace engine
{

glm::dmat4 viewMatrix(int part, std::optional<int> level)
{
    const int current = level.value_or(state().selection.currentPart);
    // On its own level a part keeps only its stretch, without a detour through the world. A level
    // matrix that cannot be inverted counts as the identity.
    if (part == current)
        return stretchMatrix(scene(), part);
    const glm::dmat4 view = levelMatrix(scene(), current);
    return (glm::determinant(view) != 0 ? glm::inverse(view) : glm::dmat4(1.0)) * worldMatrix(scene(), part);
}

namespace
{
/// `outer` leads from the coordinates of the placement into those of the views.
SelectionFrame placedFrame(const Box3 &box, const Placement &placement, const glm::dmat4 &outer)
{
    SelectionFrame frame{box, outer * placementMatrix(placement), {}};
    // The placement's scale is left out here, so the axes keep their direction even when it is
    // negative or 0. An axis that `outer` squashes to nothing becomes a zero vector.
    const glm::dmat3 turn = glm::dmat3(outer) * rotationMatrix(placement.rotation);
    for (int axis = 0; axis < 3; ++axis) {
        const double length = glm::length(turn[axis]);
        frame.axes[axis] = length > 0 ? turn[axis] / length : Vec3(0);
    }
    return frame;
}
} // namespace

std::optional<SelectionFrame> selectionFrame()
{
    const SelectionState &selection = state().selection;
    const PartData *current = scene().parts.get(selection.currentPart);
    // While sensors are edited there is no falling back to a part or shape: a bad index gives no
    // frame.
    if (selection.sensors) {
        if (!current || selection.sensor < 0 || selection.sensor >= int(current->sensors.size()))
            return {};
        const Sensor &sensor = current->sensors[size_t(selection.sensor)];
        // A unit cube around the origin with the size in place of a scale: 200 reaches 100 to
        // either side of the position.
        return placedFrame({Vec3(-0.5), Vec3(0.5)}, {sensor.position, Vec3(0), sensor.size},
                           viewMatrix(selection.currentPart));
    }
    if (const PartData *part = scene().parts.get(selection.part)) {
        Box3 box;
        Qmi_GetPartsDefBoundary(selection.part, box);
        // The root has no parent whose coordinates could be used, so its box stands without a
        // placement.
        if (selection.part == 0)
            return placedFrame(box, {}, viewMatrix(0));
        return placedFrame(box, part->placement, viewMatrix(part->parent));
    }
    if (const ShapeData *shape = shapeOf(selection.model, selection.shape)) {
        // Several parts may share the model. The current part is preferred, then the first user,
        // then the root.
        const std::vector<int> &users = state().history.cache().users(selection.model);
        const int part = current && current->model == selection.model ? selection.currentPart
                         : users.empty()                              ? 0
                                                                      : users.front();
        // A wall in several pieces gets one frame around them all, not one around the piece that
        // was picked.
        if (const WholeWall wall = wholeWall(part, selection.shape); wall.pieces.size() > 1)
            return placedFrame(wall.box, wall.placement, viewMatrix(part));
        return placedFrame(shape->body->surface().box, shape->placement, viewMatrix(part));
    }
    return {};
}

namespace
{
// Gives the mm that one pixel covers at the point, by projecting it and a second point 1 mm to the
// right. Picture coordinates span 2 across the width: a step of 0.004 in 1000 pixels is 2 pixels,
// hence 0.5 mm. Where nothing can be projected the answer is 1, so callers may multiply and divide
// by it.
double pixelSize(const Projection &projection, int width, const Vec3 &point)
{
    const Vec3 right(projection.view[0][0], projection.view[1][0], projection.view[2][0]);
    Vec2 a, b;
    if (!projection.toPicture(point, a) || !projection.toPicture(point + right, b))
        return 1;
    const double pixels = std::hypot(b.x - a.x, b.y - a.y) * width / 2;
    return pixels > 0 ? 1 / pixels : 1;
}
} // namespace

std::vector<SelectionHandle> selectionHandles(const SelectionFrame &frame, int pane)
{
    constexpr double FromSide = 24, FromSquare = 40; // pixels to an arrow
    const SelectionState &selection = state().selection;
    std::vector<SelectionHandle> handles;
    if (!selection.handlesShown)
        return handles;
    const Projection projection = paneProjection(pane);
    const int width = std::max(1, state().view.panes[pane].size.width());
    const Vec3 middle = transformed(frame.matrix, (frame.box.min + frame.box.max) * 0.5);
    // The handles of a small or thin object stand away from its middle, so that its body can still be grabbed.
    const double least = 3 * SelectionHandle::reach * pixelSize(projection, width, middle);
    Vec3 outward[3], half[3];
    double thickness[3];
    for (int axis = 0; axis < 3; ++axis) {
        half[axis] = Vec3(frame.matrix[axis]) * ((frame.box.max[axis] - frame.box.min[axis]) * 0.5);
        outward[axis] = glm::dot(half[axis], frame.axes[axis]) < 0 ? -frame.axes[axis] : frame.axes[axis]; // mirrored
        // The true half thickness is kept for `isFlat`; `half` may be lengthened below, and
        // handles are placed by that.
        thickness[axis] = glm::length(half[axis]);
        if (thickness[axis] < least)
            half[axis] = outward[axis] * least;
    }
    const auto add = [&](int kind, int number, const Vec3 &point, const Vec3 &direction, double outwards) {
        const double pixel = pixelSize(projection, width, point);
        handles.push_back({{kind, number}, point + direction * (outwards * pixel), direction, pixel});
    };
    const Vec3 sight = projection.ray({0, 0}).direction, eye = projection.ray({0, 0}).origin;
    const auto covers = [&](const Vec3 &point) { // the body is seen there, or beside it
        Box3 body = frame.box;
        for (int axis = 0; axis < 3; ++axis) {
            const double unit = glm::length(Vec3(frame.matrix[axis]));
            // The margin is divided by the length of the matrix column because the box is measured
            // before its scale: 10 mm at scale 2 are 5 units.
            const double play = unit > 0 ? SelectionHandle::reach * pixelSize(projection, width, point) / unit : 0;
            body.min[axis] -= play;
            body.max[axis] += play;
        }
        // The ray does not end at the point, so a body behind it counts as well as one in front.
        // In a parallel picture it starts far back, to have the whole body ahead.
        const Vec3 from = projection.parallel ? point - sight * 1e7 : eye;
        return boxSide(body, frame.matrix, {from, point - from}) >= 0;
    };
    const auto isFlat = [&](int axis) {
        // A rug with halves of 1000, 700 and 5 is flat along the last axis, as 4 * 5 < 700; with
        // 200 it would not be.
        return 4 * thickness[axis] < std::min(thickness[(axis + 1) % 3], thickness[(axis + 2) % 3]);
    };
    // A rug, a picture or a table is taken where one sees it: an arrow that would lie on it, and lift it or pull it off
    // its wall, stands at a corner of its side.
    const auto besideBody = [&](int axis, const Vec3 &face, const Vec3 &outwards, double distance) {
        const double pixel = pixelSize(projection, width, face);
        const bool lifts = std::abs(outwards.z) > 0.7;
        if (!(lifts || isFlat(axis)) || !covers(face + outwards * (distance * pixel)))
            return face;
        // Turning handles stand at the corners where the two halves have the same sign. The
        // difference leads to the other two corners, so the arrow does not land on them.
        const Vec3 toCorner = half[(axis + 1) % 3] - half[(axis + 2) % 3]; // the others turn it
        // Of these two corners the one is taken that lies, as seen on the screen, towards where
        // the arrow points.
        const Vec3 seen = outwards - sight * glm::dot(outwards, sight);
        const Vec3 beyond = toCorner + glm::normalize(toCorner) * (2 * SelectionHandle::reach * pixel);
        return glm::dot(beyond, seen) < 0 ? face - beyond : face + beyond;
    };
    for (int axis = 0; axis < 3; ++axis)
        for (const int side : {1, -1}) {
            // In a parallel picture nothing can be dragged along the line of sight, nor turned about an axis across it.
            const double along = projection.parallel ? std::abs(glm::dot(frame.axes[axis], sight)) : 0.5;
            // Seen from straight above, Z has 1 and X has 0: Z can be turned about but not
            // dragged, X dragged but not turned about. The 0.5 of a perspective picture allows
            // both.
            const bool slides = along < 0.999, turns = along > 0.05;
            const int number = side * (axis + 1);
            const Vec3 face = middle + half[axis] * double(side), outwards = outward[axis] * double(side);
            const bool resize = slides && selection.handles[2] >> axis & 1;
            // The arrow moves out from 24 to 40 pixels when a resizing square shares its side.
            const double way = resize ? FromSquare : FromSide;
            const Vec3 beside = besideBody(axis, face, outwards, way);
            if (resize)
                add(HandleResize, number, isFlat(axis) ? beside : face, outwards, 0);
            if (slides && selection.handles[0] >> axis & 1)
                add(HandleMove, number, beside, outwards, way);
            if (turns && selection.handles[1] >> axis & 1) // in the middle of an edge that runs along the axis
                add(HandleTurn, number, middle + (half[(axis + 1) % 3] + half[(axis + 2) % 3]) * double(side),
                    frame.axes[axis], 0);
        }
    // Seen at a slant, those in front of a small object or a thin leg, and behind it, would still cover it.
    const auto isThin = [&](const Vec3 &way) { return glm::length(way) < 1.5 * least; };
    // `half` has already been lengthened to `least` at the minimum, so thin means less than half
    // as much again. A leg has two such axes, a small object three.
    if (std::ranges::count_if(half, isThin) >= 2) {
        const Vec3 towards = projection.parallel ? sight : glm::normalize(middle - projection.ray({0, 0}).origin);
        const auto seen = [&](const Vec3 &way) { return way - towards * glm::dot(way, towards); };
        const Vec3 *longest = std::ranges::find_if_not(half, isThin);
        // With three thin axes there is no body line: it shrinks to the middle, and the distance
        // is measured from there.
        const Vec3 body = longest == std::end(half) ? Vec3(0) : seen(*longest);
        const double length = glm::dot(body, body);
        std::erase_if(handles, [&](const SelectionHandle &handle) {
            const Vec3 at = seen(handle.point - middle);
            const double along = length > 0 ? glm::dot(at, body) / length : 0;
            // 1 is the end of the body. Handles at or past the ends stay; those beside it go when
            // they appear closer than 0.55 * `least` to its line.
            return std::abs(along) < 0.99 && glm::length(at - body * along) < 0.55 * least;
        });
    }
    return handles;
}

int paneOfRay(const Ray &ray)
{
    // Asked first, since a ray from the camera may happen to run along an axis too.
    if (glm::length(ray.origin - scene().document->camera.view.eye) < 1e-3)
        return 3;
    const Vec3 along[] = {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}};
    // The cross product vanishes for either sense of the direction, and its limit grows with the
    // ray's length, so the direction need not be a unit vector.
    for (int pane = 0; pane < 3; ++pane)
        if (glm::length(glm::cross(ray.direction, along[pane])) <= 1e-9 * glm::length(ray.direction))
            return pane;
    return 3;
}

// Cuts the ray with the three pairs of faces in the box's own coordinates. The result is 2 * axis,
// plus 1 for the face at the maximum: 0 is -X, 5 is +Z. That is another order than
// `Qmi_GetSelectBoundary` gives.
int boxSide(const Box3 &box, const glm::dmat4 &matrix, const Ray &ray)
{
    if (glm::determinant(matrix) == 0)
        return -1;
    const glm::dmat4 inverse = glm::inverse(matrix);
    const Vec3 origin = transformed(inverse, ray.origin), direction = glm::dmat3(inverse) * ray.direction;
    double enter = -std::numeric_limits<double>::infinity(), leave = -enter;
    int first = -1, last = -1;
    for (int axis = 0; axis < 3; ++axis) {
        // Parallel to this pair of faces: the ray lies between them all the way or misses the box,
        // and nothing may be divided by 0.
        if (direction[axis] == 0) {
            if (origin[axis] < box.min[axis] || origin[axis] > box.max[axis])
                return -1;
            continue;
        }
        const bool forward = direction[axis] > 0;
        const double in = ((forward ? box.min : box.max)[axis] - origin[axis]) / direction[axis];
        const double out = ((forward ? box.max : box.min)[axis] - origin[axis]) / direction[axis];
        if (in > enter) {
            enter = in;
            first = 2 * axis + (forward ? 0 : 1);
        }
        if (out < leave) {
            leave = out;
            last = 2 * axis + (forward ? 1 : 0);
        }
    }
    if (enter > leave || leave < 0)
        return -1;
    // From inside the box the entry lies behind the origin, so the side where the ray leaves
    // counts. From 0 along +X in a box from -1 to 1, `enter` is -1, `leave` 1 and the answer 1.
    return enter >= 0 ? first : last;
}

} // namespace engine
