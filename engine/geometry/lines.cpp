/*
 * Evaluates a cubic curve and intersects lines with lines and planes. The intersections give 0 for
 * a hit and NoIntersection for none, and both plane versions only prepare a normal for meetPlane,
 * which adds -1 for a hit behind the line's origin. The tests for parallels scale with the
 * lengths, so directions need not have length 1.
 */
#include "engine/shapes.h"

#include <cmath>

static constexpr int NoIntersection = -1812;
static constexpr double Parallel = 1e-12; // sine of an angle, squared

static bool isFinite(const Vec3 &v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

// The curve runs from b at t = 0 to c at t = 1; a and d only shape its slope there.
Vec3 Qmi_Complete(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d, double t)
{
    return 0.5 * (2.0 * b + t * ((c - a) + t * ((2.0 * a - 5.0 * b + 4.0 * c - d) + t * (3.0 * b - a - 3.0 * c + d))));
}

int Qmi_LineLineIntersect(const Ray &line, const Ray &second, Vec3 &point)
{
    const Vec3 across = glm::cross(line.direction, second.direction);
    const double size = glm::dot(across, across);
    const double lengths = glm::dot(line.direction, line.direction) * glm::dot(second.direction, second.direction);
    // Written as a negation so that NaN and directions without length end here too.
    if (!(size > Parallel * lengths))
        return NoIntersection;
    // For lines that pass each other without meeting, this gives the point of the second that is
    // nearest to the first.
    const double along = glm::dot(glm::cross(second.origin - line.origin, line.direction), across) / size;
    const Vec3 result = second.origin + along * second.direction;
    if (!isFinite(result))
        return NoIntersection;
    point = result;
    return 0;
}

static int meetPlane(const Ray &line, const Vec3 &planePoint, const Vec3 &normal, Vec3 &point)
{
    // Unlike the meeting of two lines, a miss here still overwrites the point, with the line's
    // origin.
    point = line.origin;
    const double towards = glm::dot(line.direction, normal);
    if (!(towards * towards > Parallel * glm::dot(line.direction, line.direction) * glm::dot(normal, normal)))
        return NoIntersection;
    const double along = glm::dot(planePoint - line.origin, normal) / towards;
    const Vec3 result = line.origin + along * line.direction;
    if (!isFinite(result))
        return NoIntersection;
    point = result;
    return along < 0 ? -1 : 0;
}

int Qmi_LinePlaneIntersect(const Ray &line, const Vec3 &planePoint, int normalAxis, Vec3 &point)
{
    Vec3 normal(0);
    // Any other axis leaves a zero normal, which meetPlane answers with NoIntersection.
    if (normalAxis >= 0 && normalAxis < 3)
        normal[normalAxis] = 1;
    return meetPlane(line, planePoint, normal, point);
}

int Qmi_LinePlaneIntersectEx(const Ray &line, const Vec3 &planePoint, const Vec3 &axis1, const Vec3 &axis2, Vec3 &point)
{
    const Vec3 normal = glm::cross(axis1, axis2);
    const bool flat = glm::dot(normal, normal) > Parallel * glm::dot(axis1, axis1) * glm::dot(axis2, axis2);
    return meetPlane(line, planePoint, flat ? normal : Vec3(0), point);
}
