#include "qmrender/tracer/metering.h"

#include "engine/render/parallel.h"
#include "engine/render/tones.h"

namespace qmrender
{

namespace
{
constexpr int Across = 32, Down = 24, PathsPerSpot = 32;
constexpr float StrongestWindows = 16, StrongestSun = 2, DarkestExposure = 0.25f, StrongestTint = 1.5f;
constexpr float FillShare = 0.25f; // of the panes' light from nowhere, that a dark room gets before its windows grow

/// The mean sample of each spot of a coarse grid.
std::vector<Sample> survey(const Paths &paths, Findings *findings)
{
    std::vector<Sample> spots(Across * Down);
    std::vector<Findings> rows(Down);
    tbb::parallel_for(0, Down, [&](int y) {
        for (int x = 0; x < Across; ++x)
            for (int pass = 0; pass < PathsPerSpot; ++pass) {
                Sampler sampler(y * Across + x, pass);
                const glm::vec2 place = (glm::vec2(x, y) + sampler.pair()) / glm::vec2(Across, Down) * 2.0f - 1.0f;
                const Sample sample = paths.follow(place, 0.02f, sampler, findings ? &rows[y] : nullptr);
                for (const auto part : {&Sample::plain, &Sample::steady, &Sample::windows, &Sample::sheer,
                                        &Sample::fill, &Sample::inPane})
                    if (std::isfinite(brightness(sample.*part)))
                        spots[y * Across + x].*part += sample.*part / float(PathsPerSpot);
            }
    });
    for (const Findings &row : rows) {
        for (const auto &[triangle, light] : row.windows)
            findings->windows[triangle] += light;
        for (const auto &[lamp, light] : row.lamps)
            findings->lamps[lamp] += light;
    }
    return spots;
}

/// The mean colour about as the eye judges it.
glm::vec3 impression(const std::vector<Sample> &spots, auto &&lightOf)
{
    glm::vec3 sum(1e-6f);
    for (const Sample &spot : spots)
        sum += glm::sqrt(engine::exposed(glm::max(spot.plain + lightOf(spot), 0.0f)));
    return sum;
}
} // namespace

Balance meter(Paths &paths)
{
    Findings findings;
    survey(paths, &findings);
    paths.learn(findings);
    const std::vector<Sample> spots = survey(paths, nullptr);

    Balance balance;
    const glm::vec3 wanted = impression(spots, [](const Sample &spot) { return spot.inPane; });
    const auto shown = [&] { return impression(spots, [&](const Sample &spot) { return balance.of(spot); }); };
    // Sets the value within its range for which the picture comes nearest to the wanted brightness.
    const auto adjust = [&](float low, float high, auto &&set) {
        for (int i = 0; i < 12; ++i) {
            const float middle = (low + high) / 2;
            set(middle);
            (brightness(shown()) < brightness(wanted) ? low : high) = middle;
        }
    };
    adjust(0, FillShare, [&](float value) { balance.fill = value; });
    adjust(1, StrongestWindows, [&](float value) { balance.windows = value; });
    adjust(0, 1, [&](float value) { balance.fill = value; });
    paths.sunBehindGlass = std::min(std::sqrt(balance.windows), StrongestSun);

    // Light that has bounced about takes on the colour of floor and walls, which the eye does not notice in the room.
    glm::vec3 tint(1);
    for (int round = 0; round < 2; ++round) { // bright places run into white, so the second corrects the first
        const glm::vec3 lacking = wanted / shown();
        tint *= lacking * lacking;
        tint = glm::clamp(tint / brightness(tint), 1 / StrongestTint, StrongestTint);
        adjust(DarkestExposure, 1.1f, [&](float value) { balance.all = tint * value; });
    }
    return balance;
}

} // namespace qmrender
