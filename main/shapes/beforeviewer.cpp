/*
 * Looks for a place in the perspective view where a new object can stand, and moves it there.
 * Viewer walks from what the camera looks at back towards the eye; each candidate is a foot, the
 * middle of the object's underside, and is judged by casting rays that leave the object itself
 * out. standBeforeViewer goes from strict searches to loose ones and ends at the target itself if
 * none succeeds. Turning and scaling are written to the object during the search because the tests
 * measure its corners, but its position is set only at the end.
 */
#include "main/shapes/beforeviewer.h"

#include "engine/angles.h"
#include "main/core/camera.h"
#include "main/core/house.h"
#include "main/core/outofwalls.h"
#include "main/core/partqueries.h"
#include "main/core/wallsection.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"

#include <algorithm>
#include <functional>

namespace
{
// Both the stride of the search towards the eye and the tolerance in isPointSeen.
constexpr double Step = 200;
constexpr Vec3 Up(0, 0, 1);

Vec3 footOf(const Box3 &box) { return {(box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, box.min.z}; }

class Viewer
{
public:
    // m_view is declared before m_inside and so is already filled when its eye is read here; the
    // order of the members must stay.
    explicit Viewer(const SceneObject &object) : m_object(object), m_inside(isIndoors(m_view.eye))
    {
        const Vec3 level(m_view.direction.x, m_view.direction.y, 0);
        // A view almost straight up or down has no level part worth normalizing, so the heading
        // gives the direction instead.
        m_ahead = glm::length(level) > 0.01 ? glm::normalize(level) : -unitVector(0, m_view.heading);
    }

    /// Turned away from the camera by so many degrees.
    void face(double aside = 0) const
    {
        // The difference of two converted points leaves a pure direction, without any shift
        // between the two spaces. The angle below turns the object's Y axis along it, away from
        // the camera: a direction of (1, 0) gives -90 degrees before cleaning.
        const Vec3 back = m_object.fromView(m_ahead * 1000.0) - m_object.fromView(Vec3(0));
        Placement placement = m_object.placement();
        placement.rotation.z = cleanAngle(std::round(atan2Degrees(-back.x, back.y) + aside));
        m_object.setPlacement(placement);
    }

    /// What the middle of the pane shows, or the ground there.
    Vec3 target() const
    {
        const QPointF middle = QRectF(m_pane.rect()).center();
        const auto hit = firstSeen(rayAt(PanePerspective, middle));
        return hit ? hit->point : pointUnder(PanePerspective, middle);
    }

    std::optional<Vec3> place() const
    {
        // Each try sweeps all distances before the next, looser one begins, so a spot with 300 of
        // air close to the eye wins over a tight one at the target. The last try accepts furniture
        // in the way, but then the middle of the object must be seen as well.
        constexpr double Air = 300;
        auto found = placeWhere(free(Air), RugHeight);
        found = found ? found : placeWhere(free(0), RugHeight);
        found = found ? found : placeWhere(free(0), OnTables); // a room may be full
        return found ? found : placeWhere(amongFurniture(), OnTables);
    }

    /// For what is wider than the room, seen from here: as little turned as it needs to fit in.
    std::optional<Vec3> placeTurned() const
    {
        constexpr double Least = 15, Most = 60;
        // Tries 15, -15, 30, -30 and so on up to 60 degrees. The object stays turned as it fitted;
        // only after a failure is it set straight again.
        for (double aside = Least; aside <= Most; aside += Least)
            for (const double way : {aside, -aside}) {
                face(way);
                if (const auto found = placeWhere(free(0), OnTables))
                    return found;
            }
        face();
        return {};
    }

    /// For what fits in however it is turned.
    std::optional<Vec3> placeSmaller() const
    {
        constexpr double Less = 0.85, Least = 0.02;
        const Placement placement = m_object.placement();
        // Each factor applies to the scale at the start and not to that of the last try: 0.85,
        // 0.7225, 0.614 and so on, 24 tries at most. The scale that fits stays on the object, and
        // a failure restores the old one.
        for (double size = Less; size > Least; size *= Less) {
            m_object.setPlacement({placement.position, placement.rotation, placement.scale * size});
            if (const auto found = placeWhere(free(0), OnTables))
                return found;
        }
        m_object.setPlacement(placement);
        return {};
    }

    /// For what is larger than the picture; the floor before a near door isn't in the picture at all.
    std::optional<Vec3> placeBeforeWalls() const
    {
        // The first search still wants the middle in the picture; the second asks only that no
        // wall is in the way, and no longer climbs onto tables.
        const auto found =
            placeWhere([this](const Vec3 &foot) { return isMiddleSeen(foot) && !isInWall(foot); }, OnTables);
        return found ? found : placeWhere([this](const Vec3 &foot) { return !isInWall(foot); }, RugHeight);
    }
    bool isInside() const { return m_inside; }

    /// On the floor, or on what is no higher than this above it.
    double groundAt(const Vec3 &place, double highest) const
    {
        // Who looks into a porch means its floor and not its roof.
        const Space atEye = spaceAt({place.x, place.y, m_view.eye.z}, itself());
        // From outdoors, the space at eye height counts only where it has a ceiling; under the
        // open sky workspaceAt decides.
        const Space space = m_inside || std::isfinite(atEye.ceiling) ? atEye : workspaceAt(place, itself());
        return groundHeight(space, place, itself(), highest);
    }

private:
    using Test = std::function<bool(const Vec3 &foot)>;
    static constexpr double OnTables = 1000;

    Test free(double air) const
    {
        return [this, air](const Vec3 &foot) { return isSeen(foot) && isFree(foot, air) && !isInWall(foot); };
    }
    Test amongFurniture() const
    {
        return [this](const Vec3 &foot) { return isSeen(foot) && isMiddleSeen(foot) && !isInWall(foot); };
    }

    std::span<const SceneObject> itself() const { return {&m_object, 1}; }

    std::optional<PickHit> firstSeen(const Ray &ray) const
    {
        // The object is left out, or it would hide its own corners. If the nearest hit is a ghost,
        // nothing counts as seen, and the hits behind it aren't looked at.
        const std::vector<PickHit> hits = shownAlong(PanePerspective, ray, itself());
        return hits.empty() || isGhost(PanePerspective, hits[0]) ? std::nullopt : std::optional(hits[0]);
    }

    /// From the target towards the eye, and then beside that line.
    std::optional<Vec3> placeWhere(const Test &suits, double highest) const
    {
        constexpr double Farthest = 30000, Nearest = 500, Aside = 400, MostAside = 2000;
        // The depth of the target along the level view. A target 1300 away gives 1300, 1100, 900,
        // 700 and 500; one nearer than 500 gives no candidate at all, and the search comes back
        // empty.
        const double far = std::min(glm::dot(target() - m_view.eye, m_ahead), Farthest);
        // The distance runs inside the sideways offset, so the whole middle line is tried before
        // anything 400 beside it. At each offset the right side comes first.
        for (double aside = 0; aside <= MostAside; aside += Aside)
            for (double way = far; way >= Nearest; way -= Step)
                for (const Vec3 &side : {glm::cross(m_ahead, Up), glm::cross(Up, m_ahead)}) {
                    Vec3 foot = m_view.eye + m_ahead * way + side * aside;
                    // The candidate starts at eye height, so its own ground must be found before
                    // it is tested.
                    foot.z = groundAt(foot, highest);
                    if (suits(foot))
                        return foot;
                }
        return {};
    }

    /// The corners that it would have there, the lower four first.
    std::array<Vec3, 8> cornersAt(const Vec3 &foot) const
    {
        // Keeps the underside clear of the floor, which rays along it could otherwise meet.
        constexpr double OverFloor = 5;
        std::array<Vec3, 8> corners = m_object.corners();
        for (Vec3 &corner : corners)
            corner += foot - footOf(m_object.viewBox()) + Up * OverFloor;
        // The callers rely on this order: the first four are the base, and the last minus the
        // first in z is the height.
        std::ranges::sort(corners, {}, &Vec3::z);
        return corners;
    }

    /// Nothing lies there on the floor, and nothing runs through, nor close by.
    bool isFree(const Vec3 &foot, double air) const
    {
        constexpr double Tabletop = 1000; // nor is anything right above
        std::array<Vec3, 8> corners = cornersAt(foot);
        // Widens the outline level and outwards from the foot; with an air of 0 the corners stay
        // where they are.
        for (Vec3 &corner : corners)
            corner += glm::normalize(Vec3(corner.x - foot.x, corner.y - foot.y, 0)) * air;
        const double height = corners[7].z - corners[0].z;
        // A ray falls on each lower corner from the object's height, but from at least 1000. So
        // something hanging 900 up rules the place out even for an object 400 high, while what
        // lies no higher than RugHeight is accepted.
        return std::all_of(corners.begin(), corners.begin() + 4,
                           [&](const Vec3 &corner) {
                               const auto below =
                                   wholeHouseAlong({corner + Up * std::max(height, Tabletop), -Up}, itself());
                               return below.empty() || below[0].point.z <= foot.z + RugHeight;
                           }) &&
               !runsThrough(corners);
    }

    /// Or in a closed door, where rays that begin inside it meet nothing.
    bool isInWall(const Vec3 &foot) const
    {
        const std::array<Vec3, 8> corners = cornersAt(foot);
        Box3 box{corners[0], corners[0]};
        for (const Vec3 &corner : corners)
            box = {glm::min(box.min, corner), glm::max(box.max, corner)};
        // One section for the box of all eight corners serves the foot and the six lines between
        // the lower corners: the four sides and both diagonals.
        const WallSection walls(box, itself());
        bool isFree = !walls.isInWall(foot);
        for (int from = 0; from < 4; ++from)
            for (int to = 0; to < from; ++to)
                isFree = isFree && walls.isFree(corners[from], corners[to]);
        return !isFree;
    }

    bool runsThrough(const std::array<Vec3, 8> &corners) const
    {
        const double height = corners[7].z - corners[0].z;
        // The same six lines are followed at two heights, near the floor and at the top. For flat
        // objects the lower one is at half their height, so that it doesn't pass above them.
        for (int from = 0; from < 4; ++from)
            for (int to = 0; to < from; ++to)
                for (const double over : {std::min(RugHeight, height / 2), height}) {
                    const Vec3 way = corners[to] - corners[from];
                    for (const PickHit &hit :
                         wholeHouseAlong({corners[from] + Up * over, glm::normalize(way)}, itself()))
                        if (hit.distance < glm::length(way))
                            return true;
                }
        return false;
    }

    bool isSeen(const Vec3 &foot) const
    {
        // All eight corners must be seen, so an object that is cut off by the edge of the pane
        // fails.
        return std::ranges::all_of(cornersAt(foot), [this](const Vec3 &point) { return isPointSeen(point); });
    }

    /// For what is too large to be seen whole, or to be free of all furniture.
    bool isMiddleSeen(const Vec3 &foot) const
    {
        const std::array<Vec3, 8> corners = cornersAt(foot);
        // Sixteen points, at 10 and 40 percent of the way from the middle of the body to each
        // corner. What lies farther out may be hidden or outside the picture.
        const Vec3 middle = foot + Up * ((corners[7].z - corners[0].z) / 2);
        return std::ranges::all_of(corners, [&](const Vec3 &corner) {
            return isPointSeen(middle + (corner - middle) * 0.1) && isPointSeen(middle + (corner - middle) * 0.4);
        });
    }

    bool isPointSeen(const Vec3 &point) const
    {
        QPointF pixel;
        if (!Qmi_GetPosInWindow(PanePerspective, point, pixel.rx(), pixel.ry()) ||
            !QRectF(m_pane.rect()).contains(pixel))
            return false;
        const Ray ray = rayAt(PanePerspective, pixel);
        const auto hit = firstSeen(ray);
        // The hit's distance is multiplied by the length of the ray's direction to compare it with
        // a real distance. Whatever is met up to 200 before the point doesn't hide it: for a point
        // 5000 away, a hit at 4850 passes and one at 4700 doesn't.
        return !hit || hit->distance * glm::length(ray.direction) > glm::distance(ray.origin, point) - Step;
    }

    const SceneObject m_object;
    const View m_view = currentView();
    const QWidget &m_pane = *MainWindow::instance()->panes().pane(PanePerspective);
    const bool m_inside;
    Vec3 m_ahead;
};
} // namespace

bool standBeforeViewer(const SceneObject &object, bool facing)
{
    const Viewer viewer(object);
    // Used as it is when the perspective pane isn't visible; then there is no search, and the
    // object isn't turned either.
    Vec3 place = Qmi_GetTheCenter();
    place.z = workspaceAt(place).floor;
    bool isWhole = true;
    if (MainWindow::instance()->panes().pane(PanePerspective)->isVisible()) {
        if (facing)
            viewer.face();
        const Vec3 target = viewer.target();
        auto found = viewer.place();
        // Only an object that may face the camera, in a room, is turned or made smaller. Turning
        // comes first because it keeps the size.
        if (!found && facing && viewer.isInside()) {
            found = viewer.placeTurned();
            // If no smaller size fits either, the old scale is back by now, and the result stays
            // true.
            if (!found && (found = viewer.placeSmaller()))
                isWhole = false;
        }
        found = found ? found : viewer.placeBeforeWalls();
        // The last resort takes the target as it is, without testing for walls or furniture.
        place = found.value_or(Vec3(target.x, target.y, viewer.groundAt(target, RugHeight)));
    }
    // Read again here, since the search may have changed rotation and scale. The position moves by
    // the way from the present foot to the wanted one, which is rounded to whole units.
    Placement placement = object.placement();
    placement.position += object.fromView(glm::round(place)) - object.fromView(footOf(object.viewBox()));
    object.setPlacement(placement);
    // Comes last, because it is worked out from where the object now stands.
    object.shift(wayOutOfWalls(object, glm::dvec2(currentView().eye)));
    return isWhole;
}
