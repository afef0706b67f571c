/*
 * Computes the sun's elevation and azimuth for a place, a half-month and a time, and builds on
 * that the course of a whole day, minute by minute. A course starts from the open sky; for a given
 * point, rays towards the sun then lower the share of each daylight minute. The totals of sunrise,
 * sunset, sunshine and shade are counted from the finished course.
 */
#include "main/lights/suncourse.h"

#include "engine/angles.h"
#include "engine/materials.h"
#include "engine/pickoptions.h"
#include "engine/scene.h"
#include "engine/views.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int MinutesOfDay = 1440;
constexpr double Obliquity = 23.45, ZoneMeridian = 135;

} // namespace

// Half-months 3 to 8 count as summer, 15 to 20 as winter, and the rest as spring and autumn.
int seasonChoice(int season) { return season >= 3 && season <= 8 ? 1 : season >= 15 && season <= 20 ? 2 : 0; }

SunAngles sunAngles(const SunDay &day, double time)
{
    // The sun turns one degree in 240 seconds, positive before noon: 9:00 on the zone meridian
    // gives 45. A place five degrees further east has its noon 20 minutes earlier.
    const double hour = glm::radians((43200 - time) / 240 - (day.place.Longitude - ZoneMeridian));
    const double latitude = glm::radians(day.place.Latitude);
    // Season 6 gives the sine of 90 degrees and so +23.45, season 18 gives -23.45, and 0 gives 0.
    const double declination = glm::radians(Obliquity) * std::sin(glm::radians(day.season * 15.0));
    const double meridian = std::cos(declination) * std::cos(hour), east = std::cos(declination) * std::sin(hour);
    const double up = std::sin(latitude) * std::sin(declination) + std::cos(latitude) * meridian;
    const double south = std::sin(latitude) * meridian - std::cos(latitude) * std::sin(declination);
    // atan2 counts from the south, so with north at 0 a sun due south has azimuth -90.
    return {glm::degrees(std::atan2(up, std::hypot(east, south))),
            std::remainder(glm::degrees(std::atan2(east, south)) - day.north - 90, 360)};
}

SunAngles seenFromPart(const SunAngles &sun, int part)
{
    Vec3 direction = unitVector(sun.elevation, sun.azimuth);
    // Part 0 and level 0 need no turning, and a failed transfer returns the sun unchanged as well.
    if (part == 0 || part == asLevel(0) || Qmi_TransferPointsAndNormals({}, {&direction, 1}, 0, part) < 0)
        return sun;
    return {atan2Degrees(direction.z, std::hypot(direction.x, direction.y)), atan2Degrees(direction.y, direction.x)};
}

SunCourse openCourse(const SunDay &day)
{
    SunCourse course;
    for (int minute = 0; minute < MinutesOfDay; ++minute)
        course.push_back(sunAngles(day, minute * 60).elevation > 0 ? 1 : -1);
    return course;
}

SunCourse RX_MAIN::PickPartsAlongRay(const SunDay &day, const Vec3 &point, const Vec3 &normal)
{
    SunCourse course = openCourse(day);
    for (int minute = 0; minute < MinutesOfDay; ++minute) {
        double &share = course[size_t(minute)];
        if (share < 0)
            continue;
        const SunAngles angles = sunAngles(day, minute * 60);
        const Vec3 sun = unitVector(angles.elevation, angles.azimuth);
        // The cosine of the angle to the surface: a sun 30 degrees above level ground gives 0.5,
        // one behind the surface gives 0.
        share = normal == Vec3(0) ? 1 : std::max(0.0, glm::dot(sun, normal));
        // Each face on the way lets through what its opacity leaves: two of 0.5 pass a quarter of
        // the light.
        for (const PickHit &hit : Qmi_Select(0, {point, sun}, {.wholeDesign = true, .level = 0}))
            share *= 1 - Qmi_GetFaceOpacity(hit.model, hit.shape, hit.face);
    }
    return course;
}

SunHours hoursOf(const SunCourse &course)
{
    const auto isNight = [](double share) { return share < 0; };
    // An empty course gives four zeros. With sunrise at minute 360, sunset at 1080 and 500 sunny
    // minutes, 220 minutes of shade remain, all returned in seconds.
    const auto rise = std::find_if_not(course.begin(), course.end(), isNight);
    const auto set = std::find_if(rise, course.end(), isNight);
    const auto sunny = std::count_if(rise, set, [](double share) { return share > WeakestSunshine; });
    return {int(rise - course.begin()) * 60, int(set - course.begin()) * 60, int(sunny) * 60,
            int(set - rise - sunny) * 60};
}
