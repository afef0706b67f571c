#include "engine/motion/walker.h"

#include "engine/angles.h"
#include "engine/core/state.h"
#include "engine/render/shownscene.h"

namespace engine
{

namespace
{
constexpr double Clearance = 200; // between the eye and every surface
constexpr double Stride = 50;     // obstacles and floors are looked for so often
constexpr int MostStrides = 400;
constexpr double Tolerance = 0.05; // rays are traced in single precision

struct Obstacle {
    Vec3 point;
    Vec3 normal; // towards the ray's origin
};

class Walker
{
public:
    Walker(const Vec3 &eye, WalkManner manner) : m_eye(eye), m_manner(manner) {}

    WalkResult go(Vec3 way)
    {
        if (m_manner.onFloors) {
            way.z = 0;
            // A floor that was noted for another eye tells nothing about this one.
            const bool known = m_settings.floor && std::abs(*m_settings.floor + m_settings.tall - m_eye.z) < 1;
            const double floor = floorBelow(m_eye);
            if (!known)
                m_settings.floor = m_eye.z - m_settings.tall;
            standOn(known || floor < *m_settings.floor ? footingAt(m_eye, {}) : floor);
        }
        const int strides = int(std::min<double>(std::ceil(glm::length(way) / Stride), MostStrides));
        const Vec3 start = m_eye;
        for (int i = 1; i <= strides; ++i) {
            // The last stride ends exactly at the goal.
            Vec3 stride = m_stopped ? way / double(strides) : start + way * (double(i) / strides) - m_eye;
            if (m_manner.onFloors)
                stride.z = 0;
            if (!take(stride) || (m_stopped && !m_manner.sliding))
                break;
        }
        return {m_eye, m_stopped};
    }

private:
    /// False when there is no way on.
    bool take(Vec3 stride)
    {
        const Vec3 wanted = stride;
        for (int attempt = 0; m_settings.collision; ++attempt) {
            const std::optional<std::pair<Vec3, double>> limit = firstLimit(stride);
            if (!limit)
                break;
            m_stopped = true;
            const auto [normal, share] = *limit;
            const Vec3 across = m_manner.onFloors ? Vec3(normal.x, normal.y, 0) : normal;
            if (attempt == 3 || glm::length(across) < 1e-6)
                return stepAside(wanted);
            const Vec3 away = glm::normalize(across);
            stride = m_manner.sliding ? stride - away * glm::dot(stride, away) * (1 - share) : stride * share;
            if (glm::length(stride) < Tolerance)
                return stepAside(wanted);
        }
        if (m_manner.onFloors && m_settings.collision && isTooHigh(m_eye + stride)) {
            m_stopped = true;
            const std::optional<Vec3> past = m_manner.sliding ? wayPast(stride) : std::nullopt;
            if (!past)
                return false;
            stride = *past;
        }
        if (m_manner.onFloors && m_settings.collision && fallsIntoGap(stride)) {
            m_stopped = true;
            return false;
        }
        m_eye += stride;
        if (m_manner.onFloors)
            standOn(footingAt(m_eye, stride));
        return true;
    }

    /// The floor to which he steps up or comes down there. He straddles a narrow gap, and in his way steps over any
    /// that is narrower than a module of 910 mm: on such a grid people draw the opening for their stairs.
    double footingAt(const Vec3 &eye, const Vec3 &way) const
    {
        constexpr double Pace = 10;
        const double lowest = *m_settings.floor - m_settings.threshold, below = floorBelow(atStepHeight(eye));
        if (below >= lowest)
            return below;
        const double narrow = m_settings.threshold, wide = 2.05 * narrow;
        const auto wayToFloor = [&](const Vec3 &direction) {
            double far = Pace;
            while (far < wide && floorBelow(atStepHeight(eye + direction * far)) < lowest)
                far += Pace;
            return far;
        };
        for (int angle = 0; angle < 180; angle += 15) {
            const Vec3 across = unitVector(0, angle);
            const bool isInWay = std::abs(glm::dot(across, way)) >= 0.9 * glm::length(way);
            if (wayToFloor(across) + wayToFloor(-across) - Pace < (isInWay ? wide : narrow))
                return *m_settings.floor;
        }
        return below;
    }

    /// As from the back of a chair down between it and a wall, where nothing would lead out again.
    bool fallsIntoGap(const Vec3 &stride) const
    {
        const Vec3 eye = m_eye + stride + glm::normalize(stride); // clear of the edge itself
        const double floor = footingAt(eye, stride);
        if (floor >= *m_settings.floor - m_settings.threshold)
            return false;
        const Vec3 landed(eye.x, eye.y, floor + m_settings.tall), low(eye.x, eye.y, floor + m_settings.threshold);
        for (int angle = 0; angle < 360; angle += 45)
            if (meet(landed, unitVector(0, angle), Clearance) && meet(low, -unitVector(0, angle), Clearance))
                return true;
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
                if (isTooHigh(start + way) || firstLimit(way))
                    continue;
                m_eye = start + way;
                const bool isOpen = !isTooHigh(m_eye + stride) && !firstLimit(stride);
                m_eye = start;
                if (!isOpen)
                    continue;
                m_eye += way * std::min(glm::length(stride) / aside, 1.0);
                standOn(footingAt(m_eye, stride));
                return true;
            }
        return false;
    }

    /// Whether something stands there that the walker cannot step on.
    bool isTooHigh(const Vec3 &eye) const { return floorBelow(eye, -HUGE_VAL) > atStepHeight(eye).z; }

    /// Along the banister of a flight, or the edge of treads with nothing below: no ray ahead tells how these run.
    std::optional<Vec3> wayPast(const Vec3 &stride) const
    {
        const Vec3 left(-stride.y, stride.x, 0);
        for (const double angle : {5, 10, 20, 30, 45, 60, 75, 85})
            for (const double sense : {1, -1}) {
                const Vec3 way = (stride * cosDegrees(angle) + left * (sense * sinDegrees(angle))) * cosDegrees(angle);
                if (!isTooHigh(m_eye + way) && !firstLimit(way))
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
        const auto keepOff = [&](const Vec3 &from, const Obstacle &obstacle, double clearance) {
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
                const std::optional<Obstacle> met = meet(m_eye, direction, Clearance + length);
                if (!met)
                    continue;
                // The nearest point of a wall lies straight across; beside a doorway there is none.
                const Obstacle nearest = meet(m_eye, -met->normal, Clearance + length).value_or(*met);
                if (spread == 0 || glm::distance(nearest.point, m_eye + stride) < Clearance + length / 2)
                    keepOff(m_eye, nearest, Clearance);
            }
        if (m_manner.onFloors) // furniture and railings that stay below the eye
            if (const std::optional<Obstacle> met = meet(atStepHeight(m_eye), ahead, length + 1))
                keepOff(atStepHeight(m_eye), *met, 1);
        return limit;
    }

    /// The highest point below an eye that the walker can step up to.
    Vec3 atStepHeight(const Vec3 &eye) const
    {
        return {eye.x, eye.y, std::min(*m_settings.floor + m_settings.threshold + 2 * Tolerance, eye.z)};
    }
    double floorBelow(const Vec3 &point, std::optional<double> without = {}) const
    {
        const std::optional<Obstacle> met = meet(point, {0, 0, -1}, HUGE_VAL);
        return met ? std::round(met->point.z * 100) / 100 : without.value_or(m_settings.ground);
    }
    void standOn(double floor)
    {
        m_settings.floor = floor;
        m_eye.z = floor + m_settings.tall;
    }

    std::optional<Obstacle> meet(const Vec3 &from, const Vec3 &direction, double reach) const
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
        RayQuery().intersect(m_rays->tree.get(), ray);
        if (ray.hit.geomID == RTC_INVALID_GEOMETRY_ID)
            return {};
        const glm::vec3 inPart(ray.hit.Ng_x, ray.hit.Ng_y, ray.hit.Ng_z);
        const Vec3 normal = glm::normalize(Vec3(m_rays->parts[ray.hit.instID[0]].normalsToScene * inPart));
        return Obstacle{from + direction * double(ray.ray.tfar), glm::dot(normal, direction) > 0 ? -normal : normal};
    }

    MotionState &m_settings = state().motion;
    const std::shared_ptr<const RayScene> m_rays = walkRays();
    const quint32 m_mask = paneMask(3);
    Vec3 m_eye;
    const WalkManner m_manner;
    bool m_stopped = false;
};
} // namespace

WalkResult walk(const Vec3 &eye, const Vec3 &way, WalkManner manner)
{
    if (!manner.onFloors && !state().motion.collision)
        return {eye + way};
    return Walker(eye, manner).go(way);
}

} // namespace engine
