#include "engine/motion/walker.h"

#include "engine/angles.h"
#include "engine/core/state.h"
#include "engine/render/shownscene.h"
#include "engine/render/sight.h"

namespace engine
{

namespace
{
constexpr double Clearance = 200; // between the eye and every surface
constexpr double Stride = 50;     // obstacles and floors are looked for so often
constexpr int MostStrides = 400;
constexpr double Footstep = 20; // so far apart are the places by which he finds back
constexpr int LongestWayIn = 100;
constexpr double Tolerance = 0.05; // rays are traced in single precision
constexpr double DeepestStep = 450;
constexpr double WidestGap = 910, Pace = 10; // on that grid people draw the opening for their stairs
const Vec3 Down(0, 0, -1);

class Walker
{
public:
    Walker(const Vec3 &eye, WalkManner manner) : m_eye(eye), m_manner(manner) {}

    WalkResult go(Vec3 way)
    {
        if (m_manner.onFloors) {
            way.z = 0;
            // A floor that was noted for another eye tells nothing about this one.
            if (!m_settings.floor || std::abs(*m_settings.floor + m_settings.tall - m_eye.z) >= 1)
                m_settings.floor = std::max(m_eye.z - m_settings.tall, floorBelow(m_eye));
            const double floor = floorUnderFeet(m_eye);
            standOn(floor < lowestStep() && isOverGap(m_eye) ? *m_settings.floor : floor);
            m_isFree = !isFurnished(m_eye);
        }
        const int strides = int(std::min<double>(std::ceil(glm::length(way) / Stride), MostStrides));
        const Vec3 start = m_eye;
        std::vector<Vec3> &wayIn = m_settings.wayIn;
        if (wayIn.empty() || glm::distance(wayIn.back(), m_eye) > Footstep) { // he has jumped
            wayIn = {m_eye};
            m_settings.slide = {};
        }
        for (int i = 1; i <= strides; ++i) {
            // The last stride ends exactly at the goal.
            Vec3 stride = m_stopped ? way / double(strides) : start + way * (double(i) / strides) - m_eye;
            if (m_manner.onFloors)
                stride.z = 0;
            const Vec3 before = m_eye;
            bool goesOn = take(stride);
            if (glm::distance(before, m_eye) < glm::length(stride) / 10)
                goesOn = goBack(stride) || goesOn;
            if (!goesOn || (m_stopped && !m_manner.sliding))
                break;
            if (glm::distance(wayIn.back(), m_eye) >= Footstep)
                wayIn.push_back(m_eye);
        }
        if (wayIn.size() > LongestWayIn)
            wayIn.erase(wayIn.begin(), wayIn.end() - LongestWayIn);
        if (m_stopped && m_manner.onFloors && m_manner.sliding && strides > 0)
            keepCalm(start, glm::normalize(way));
        return {m_eye, m_stopped};
    }

private:
    /// False when there is no way on.
    bool take(const Vec3 &wanted)
    {
        Vec3 stride = wanted;
        if (m_settings.collision) {
            const std::optional<Vec3> free = alongWalls(wanted);
            m_stopped = m_stopped || free != wanted;
            if (!free)
                return stepAside(wanted);
            stride = *free;
        }
        if (!m_manner.onFloors) {
            m_eye += stride;
            return true;
        }
        if (m_settings.collision && !canTake(stride) && !stepsOverGap(stride)) {
            m_stopped = true;
            const std::optional<Vec3> past = m_manner.sliding ? wayPast(stride) : std::nullopt;
            if (!past)
                return stepAside(stride);
            stride = *past;
        }
        goTo(m_eye + stride);
        return true;
    }
    /// Between things he would be sent to and fro for ever: who still wants the same way but doesn't get on by it soon
    /// stands still.
    void keepCalm(const Vec3 &start, const Vec3 &wish)
    {
        constexpr double Same = 0.9999;
        constexpr int Most = 10;
        auto &[lastWish, farthest] = m_settings.slide;
        const bool isSame = glm::dot(wish, std::exchange(lastWish, wish)) > Same;
        if (!isSame || glm::dot(m_eye - farthest, wish) > Tolerance) {
            farthest = m_eye;
            m_settings.idleSteps = 0;
        } else if (++m_settings.idleSteps > Most) {
            goTo(start);
        }
    }
    /// What walls leave of a stride; nothing where he doesn't get on.
    std::optional<Vec3> alongWalls(Vec3 stride) const
    {
        constexpr int MostWalls = 8; // frames and handles have many sides
        for (int wall = 0; wall < MostWalls; ++wall) {
            const std::optional<std::pair<Vec3, double>> limit = firstLimit(stride);
            if (!limit)
                return stride;
            const auto [normal, share] = *limit;
            const Vec3 across = m_manner.onFloors ? Vec3(normal.x, normal.y, 0) : normal;
            if (glm::length(across) < 1e-6)
                return {};
            const Vec3 away = glm::normalize(across);
            stride = m_manner.sliding ? stride - away * glm::dot(stride, away) * (1 - share) : stride * share;
            if (glm::length(stride) < Tolerance)
                return {};
        }
        return {};
    }
    void goTo(const Vec3 &eye)
    {
        m_eye = eye;
        const double floor = floorUnderFeet(eye);
        standOn(m_settings.collision && floor < lowestStep() ? *m_settings.floor : floor);
        m_isFree = m_isFree || !isFurnished(m_eye);
    }

    /// Neither furniture is in his way, nor a step that is too high or too deep, nor anything over his head.
    bool canTake(const Vec3 &stride) const
    {
        constexpr double OverHead = 100;
        const Vec3 eye = m_eye + stride;
        const double floor = floorBelow(eye), rise = floor - *m_settings.floor;
        return rise <= m_settings.threshold + 2 * Tolerance && floor >= lowestStep() &&
               (!m_isFree || (!isFurnished(eye) && !crossesThings(stride) && !comesNearerToThings(eye))) &&
               (rise <= Tolerance || !meet(eye, -Down, rise + OverHead));
    }
    /// Whether something stands there that people go round.
    bool isFurnished(const Vec3 &eye) const { return isFurnished(eye, lowestStep()); }
    bool isFurnished(const Vec3 &eye, double above) const
    {
        const std::optional<PickHit> highest = meet(eye, Down, HUGE_VAL);
        return highest && highest->point.z > above && !isFloor(*highest);
    }
    /// However thin they are, and however long his strides. Over what is no higher than a step he goes.
    bool crossesThings(const Vec3 &stride) const
    {
        const int paces = int(std::ceil(glm::length(stride) / Pace));
        for (int i = 1; i < paces; ++i)
            if (isFurnished(m_eye + stride * (double(i) / paces), *m_settings.floor + m_settings.threshold))
                return true;
        return false;
    }
    /// So he never gets between the slats of a bench or the leaves of a plant, and finds out of every corner.
    bool comesNearerToThings(const Vec3 &eye) const
    {
        const int things = thingsAround(eye);
        return things > 0 && things > thingsAround(m_eye);
    }
    /// In how many directions he touches them.
    int thingsAround(const Vec3 &eye) const
    {
        constexpr double Body = 100;
        int things = 0;
        for (int angle = 0; angle < 360; angle += 45)
            things += isFurnished(eye + unitVector(0, angle) * Body);
        return things;
    }
    double lowestStep() const { return *m_settings.floor - std::max(m_settings.threshold, DeepestStep); }

    /// As far as a floor that he can step onto; `most` or a little more where there is none.
    double wayToFloor(const Vec3 &eye, const Vec3 &direction, double most) const
    {
        double way = 0;
        while (way < most && floorBelow(atStepHeight(eye + direction * way)) < lowestStep())
            way += Pace;
        return way;
    }
    /// He steps over a gap that he faces, between two floors. A narrow one is none for his feet.
    bool stepsOverGap(const Vec3 &stride) const
    {
        constexpr double Narrow = 250, Beside = 100, Slant = 85;
        const Vec3 eye = m_eye + stride, ahead = glm::normalize(stride), left(-ahead.y, ahead.x, 0);
        if (floorBelow(eye) >= lowestStep() || isFurnished(eye))
            return false;
        const double way = wayToFloor(eye, ahead, WidestGap);
        if (floorBelow(atStepHeight(m_eye)) < lowestStep()) // he is in the middle of it
            return way < WidestGap && isOverGap(eye);
        const double back = wayToFloor(eye, -ahead, WidestGap);
        const auto isAcross = [&](double side) {
            const Vec3 beside = eye + left * side;
            return std::abs(wayToFloor(beside, ahead, way + 2 * Slant) - way) < Slant &&
                   std::abs(wayToFloor(beside, -ahead, back + 2 * Slant) - back) < Slant;
        };
        return (way + back < WidestGap + Pace && (isAcross(Beside) || isAcross(-Beside))) ||
               wayToFloor(eye, left, Narrow) + wayToFloor(eye, -left, Narrow) < Narrow || way + back < Narrow;
    }
    bool isOverGap(const Vec3 &eye) const
    {
        constexpr double Widest = WidestGap + 2 * Pace;
        for (int angle = 0; angle < 180; angle += 15) {
            const Vec3 across = unitVector(0, angle);
            const double way = wayToFloor(eye, across, Widest);
            if (way < Widest && way + wayToFloor(eye, -across, Widest - way) < Widest)
                return true;
        }
        return false;
    }

    /// Where only a corner is in the way, he makes room for it. False when there is more.
    bool stepAside(const Vec3 &stride)
    {
        constexpr int MostAside = 60, Steps = 10;
        if (!m_manner.onFloors || !m_manner.sliding)
            return false;
        const Vec3 start = m_eye, left = glm::normalize(Vec3(-stride.y, stride.x, 0));
        for (int aside = Steps; aside <= MostAside; aside += Steps)
            for (const double sense : {1, -1}) {
                const Vec3 way = left * (sense * aside);
                if (!canTake(way) || firstLimit(way))
                    continue;
                m_eye = start + way;
                const bool isOpen = canTake(stride) && !firstLimit(stride);
                m_eye = start;
                if (!isOpen)
                    continue;
                goTo(m_eye + way * std::min(glm::length(stride) / aside, 1.0));
                return true;
            }
        return false;
    }

    /// Between things that he touches on all sides he finds the way by which he came.
    bool goBack(const Vec3 &stride)
    {
        constexpr double Aside = 0.1;
        std::vector<Vec3> &wayIn = m_settings.wayIn;
        const Vec3 here = m_eye;
        const auto before = std::find_if(wayIn.rbegin(), wayIn.rend() - 1,
                                         [&](const Vec3 &place) { return glm::distance(place, here) > Stride; });
        const Vec3 back = (*before - here) * Vec3(1, 1, 0);
        if (!m_manner.onFloors || !m_manner.sliding ||
            glm::dot(back, stride) <= Aside * glm::length(back) * glm::length(stride))
            return false;
        while (glm::distance(here, m_eye) < glm::length(stride)) {
            if (wayIn.size() > 1 && glm::distance(wayIn.back(), m_eye) < 1)
                wayIn.pop_back();
            const Vec3 step = (wayIn.back() - m_eye) * Vec3(1, 1, 0);
            const double length = glm::length(step);
            if (length < 1 || meet(m_eye, step / length, length + Clearance / 2))
                break;
            goTo(m_eye + step);
        }
        return m_eye != here;
    }

    /// Along furniture, the banister of a flight and the edge of a floor: no ray ahead tells how these run. In a gap
    /// that is hardly wider than he is, each whole stride ends in one of its sides, and only short ones lead out.
    std::optional<Vec3> wayPast(const Vec3 &stride) const
    {
        const Vec3 left(-stride.y, stride.x, 0);
        for (const double share : {1.0, 0.3, 0.1})
            for (const double angle : {5, 10, 20, 30, 45, 60, 75, 85})
                for (const double sense : {1, -1}) {
                    const std::optional<Vec3> way =
                        alongWalls((stride * cosDegrees(angle) + left * (sense * sinDegrees(angle))) *
                                   (cosDegrees(angle) * share));
                    if (way && glm::dot(*way, stride) > 0 && canTake(*way))
                        return way;
                }
        return {};
    }

    /// The surface that allows the smallest share of the stride, with that share.
    std::optional<std::pair<Vec3, double>> firstLimit(const Vec3 &stride) const
    {
        const double length = glm::length(stride);
        const Vec3 ahead = stride / length;
        std::optional<std::pair<Vec3, double>> limit;
        const auto keepOff = [&](const Vec3 &from, const PickHit &obstacle, double clearance) {
            const double room = glm::dot(from - obstacle.point, obstacle.normal) - clearance;
            const double approach = -glm::dot(stride, obstacle.normal);
            if (approach > Tolerance / 10 && approach > room + Tolerance && (!limit || room / approach < limit->second))
                limit = {obstacle.normal, std::max(room / approach, 0.0)};
        };
        const Vec3 side = glm::normalize(glm::cross(ahead, std::abs(ahead.z) < 0.9 ? Vec3(0, 0, 1) : Vec3(1, 0, 0)));
        const Vec3 up = glm::cross(side, ahead);
        for (const double spread : {0, 30, 60, 85})
            for (int turn = 0; turn < (spread ? 360 : 1); turn += 45) {
                const Vec3 direction =
                    ahead * cosDegrees(spread) + (side * cosDegrees(turn) + up * sinDegrees(turn)) * sinDegrees(spread);
                const std::optional<PickHit> met = meet(m_eye, direction, Clearance + length);
                if (!met)
                    continue;
                const PickHit nearest = nearestOf(*met, Clearance + length);
                if (spread == 0 || glm::distance(nearest.point, m_eye + stride) < Clearance + length / 2)
                    keepOff(m_eye, nearest, Clearance);
            }
        if (m_manner.onFloors && m_isFree) // furniture and railings that stay below the eye
            if (const std::optional<PickHit> met = meet(atStepHeight(m_eye), ahead, length + 1))
                keepOff(atStepHeight(m_eye), *met, 1);
        return limit;
    }

    /// That of a wall lies straight across, also where it stays below the eye. Where there is none, he comes to its
    /// corner first, and goes round that.
    PickHit nearestOf(const PickHit &met, double reach) const
    {
        constexpr double Upright = 0.1, SamePoint = 1;
        constexpr int Halvings = 10;
        const bool isUpright = std::abs(met.normal.z) < Upright;
        const Vec3 from = isUpright ? Vec3(m_eye.x, m_eye.y, met.point.z) : m_eye;
        const std::optional<PickHit> across = meet(from, -met.normal, reach);
        if (across || !isUpright)
            return across.value_or(met);
        PickHit corner = met;
        Vec3 beside = from - met.normal * glm::dot(from - met.point, met.normal);
        for (int i = 0; i < Halvings; ++i) {
            const Vec3 middle = (beside + corner.point) / 2.0;
            const std::optional<PickHit> hit = meet(from, glm::normalize(middle - from), reach);
            (hit && glm::distance(hit->point, middle) < SamePoint ? corner.point : beside) = middle;
        }
        corner.normal = glm::normalize(from - corner.point);
        return corner;
    }

    /// The highest point below an eye that the walker can step up to.
    Vec3 atStepHeight(const Vec3 &eye) const
    {
        return {eye.x, eye.y, std::min(*m_settings.floor + m_settings.threshold + 2 * Tolerance, eye.z)};
    }
    /// The ground, where there is none. Furniture is looked through.
    double floorBelow(Vec3 point) const
    {
        for (std::optional<PickHit> met; (met = meet(point, Down, HUGE_VAL)); point.z = met->point.z - 1)
            if (isFloor(*met))
                return std::round(met->point.z * 100) / 100;
        return m_settings.ground;
    }
    /// They don't sink into a joint, such as that between a porch and its sill.
    double floorUnderFeet(const Vec3 &eye) const
    {
        constexpr double Foot = 120;
        double floor = floorBelow(atStepHeight(eye));
        if (floor < *m_settings.floor - Tolerance)
            for (int angle = 0; angle < 180; angle += 45) {
                const Vec3 across = unitVector(0, angle) * Foot;
                floor = std::max(
                    floor, std::min(floorBelow(atStepHeight(eye + across)), floorBelow(atStepHeight(eye - across))));
            }
        return floor;
    }
    bool isFloor(const PickHit &hit) const { return !m_settings.isFloor || m_settings.isFloor(hit); }
    void standOn(double floor)
    {
        m_settings.floor = floor;
        m_eye.z = floor + m_settings.tall;
    }

    std::optional<PickHit> meet(const Vec3 &from, const Vec3 &direction, double reach) const
    {
        if (!m_rays->tree)
            return {};
        RTCRayHit ray;
        ray.ray = {float(from.x),
                   float(from.y),
                   float(from.z),
                   0,
                   float(direction.x),
                   float(direction.y),
                   float(direction.z),
                   0,
                   float(reach),
                   m_mask,
                   0,
                   0};
        ray.hit.geomID = ray.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
        RayQuery(refuseAlong).intersect(m_rays->tree.get(), ray);
        if (ray.hit.geomID == RTC_INVALID_GEOMETRY_ID)
            return {};
        const glm::vec3 inPart(ray.hit.Ng_x, ray.hit.Ng_y, ray.hit.Ng_z);
        const Vec3 normal = glm::normalize(Vec3(m_rays->parts[ray.hit.instID[0]].normalsToScene * inPart));
        const RayPart &part = m_rays->parts[ray.hit.instID[0]];
        return PickHit{.part = part.part,
                       .model = part.model,
                       .shape = int(ray.hit.geomID),
                       .distance = ray.ray.tfar,
                       .point = from + direction * double(ray.ray.tfar),
                       .normal = glm::dot(normal, direction) > 0 ? -normal : normal};
    }

    MotionState &m_settings = state().motion;
    const std::shared_ptr<const RayScene> m_rays = walkRays();
    const quint32 m_mask = paneMask(3);
    Vec3 m_eye;
    const WalkManner m_manner;
    bool m_stopped = false;
    bool m_isFree = true; // else he has been put onto furniture, and comes off it in any direction
};
} // namespace

WalkResult walk(const Vec3 &eye, const Vec3 &way, WalkManner manner)
{
    if (!manner.onFloors && !state().motion.collision)
        return {eye + way};
    return Walker(eye, manner).go(way);
}

} // namespace engine
