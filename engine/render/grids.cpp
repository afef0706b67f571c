/*
 * Paints grid and axes in two unrelated ways. For a parallel picture, whole rows and columns of
 * pixels are filled at even steps from the scene's origin. For the perspective, each pixel without
 * a surface sends its ray to the plane z = 0, and the share that a line covers there is mixed into
 * its colour. Both thin out a grid that would get too dense, the first by wider steps, the second
 * by fading.
 */
#include "engine/render/grids.h"

#include "engine/render/lines.h"
#include "engine/render/parallel.h"
#include "engine/render/tones.h"

#include <QPainter>

namespace engine
{

void drawPaneGrid(QImage &picture, const Projection &projection, const GridOrder &grid, double lineWidth, double scale)
{
    constexpr double Closest = 6; // pixels of the pane
    const int width = qRound(lineWidth);
    const glm::dmat4 matrix = toPixels(projection, picture.size());
    const glm::dvec2 origin(matrix[3]);
    // The picture's height spans 2 in projected units: a factor of 0.001 and 800 pixels give 0.4
    // pixels per mm.
    const double perMillimetre = projection.projection[1][1] * picture.height() / 2;
    QPainter painter(&picture);
    const auto line = [&](int axis, double place, QRgb colour) {
        // Clamped before the conversion, since a far origin would overflow an int. The extra 0.01
        // keeps a place just below a whole pixel from slipping back: with width 1, both 9.995 and
        // 10 start at 10.
        const int first = int(std::clamp(std::floor(place - width / 2.0 + 0.51), -100.0, 1e6));
        painter.fillRect(axis == 0 ? QRect(first, 0, width, picture.height()) : QRect(0, first, picture.width(), width),
                         QColor(colour));
    };
    if (double step = grid.interval * perMillimetre; step > 0 && std::isfinite(step)) {
        while (step < Closest * scale)
            step *= 5;
        // The remainder keeps the lines in step with the origin: at 130 with steps of 25 they
        // start at 5 and meet 130 again.
        for (int axis = 0; axis < 2; ++axis)
            for (double place = std::fmod(origin[axis], step); place < (axis == 0 ? picture.width() : picture.height());
                 place += step)
                line(axis, place, grid.colour);
    }
    // Last, so that the axes cover grid lines in the same place.
    for (int axis = 0; axis < 2; ++axis)
        line(axis, origin[axis], grid.axisColour);
}

namespace
{
/// How much of a pixel a line covers whose middle is `distance` mm away, where a pixel spans `pixel` mm.
float coverOf(float distance, float pixel, float width)
{
    // With width 1 this gives 1 at the middle, 0.5 half a pixel away and 0 a whole pixel away. A
    // line of width 0.5 never covers more than 0.5.
    return std::clamp(width / 2 + 0.5f - std::abs(distance) / pixel, 0.0f, std::min(width, 1.0f));
}

/// Lines fade away where they would crowd.
float gridCover(glm::vec2 point, glm::vec2 pixel, float interval, float width)
{
    // Counts how many line widths fit into a cell: none are drawn at 2, half strength comes at 14,
    // full strength from 26 on.
    const float fade = std::min((interval / (std::max(pixel.x, pixel.y) * width) - 2) / 24, 1.0f);
    // Also catches an interval of 0, before anything is divided by it, and NaN.
    if (!(fade > 0))
        return 0;
    const auto cover = [&](int axis) {
        // Shifted by half a cell to measure from the nearest line: at 1900 mm with an interval of
        // 1000, 2.4 leaves -0.1, so 100 mm.
        const float cells = std::abs(point[axis]) / interval + 0.5f;
        return coverOf((cells - float(qint64(cells)) - 0.5f) * interval, pixel[axis], width);
    };
    return fade * std::max(cover(0), cover(1));
}
} // namespace

void drawGroundGrid(QImage &picture, const TraceOrder &order, std::span<const float> depth, const GridOrder &grid,
                    float width)
{
    const PixelRays rays(order.projection, picture.size());
    const float interval = grid.interval > 0 ? float(grid.interval) : 0, reach = interval > 0 ? 30 * interval : 30000;
    forEachRow(picture, [&](int y, std::span<QRgb> row) {
        for (size_t x = 0; x < row.size(); ++x) {
            if (depth[y * row.size() + x] < Infinite)
                continue;
            const glm::vec3 from = rays.originAt(float(x) + 0.5f, float(y) + 0.5f);
            const glm::vec3 direction = rays.directionAt(float(x) + 0.5f, float(y) + 0.5f);
            const float distance = -from.z / direction.z;
            // A ray level with the ground gives an infinite distance or NaN, and both fail here.
            if (!(distance > order.near && distance < order.far))
                continue;
            // A step to the next pixel leaves the plane, so it is slid back along the ray until
            // its z is 0.
            const auto onGround = [&](const glm::vec3 &step) {
                return glm::vec2(step - direction * (step.z / direction.z));
            };
            const glm::vec2 right = onGround(rays.originX + rays.directionX * distance);
            const glm::vec2 down = onGround(rays.originY + rays.directionY * distance);
            const glm::vec2 point(from + direction * distance), pixel = glm::sqrt(right * right + down * down);
            if (const float cover = gridCover(point, pixel, interval, width); cover > 0)
                row[x] = mixed(row[x], grid.colour | 0xff000000, quint32(cover * float(qAlpha(grid.colour))));
            // Each axis runs where the other coordinate is near 0, and fades evenly to nothing at
            // `reach`.
            for (int axis = 0; axis < 2; ++axis)
                if (std::abs(point[1 - axis]) < pixel[1 - axis] * (width + 1) && std::abs(point[axis]) < reach) {
                    const float cover =
                        coverOf(point[1 - axis], pixel[1 - axis], 1.2f * width) * (1 - std::abs(point[axis]) / reach);
                    row[x] = mixed(row[x], AxisColours[axis], quint32(cover * 150));
                }
        }
    });
}

} // namespace engine
