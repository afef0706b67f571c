#include "engine/render/lines.h"

#include "engine/render/parallel.h"

namespace
{
constexpr int Band = 32; // rows that one task draws

QRgb blended(QRgb below, QRgb above, float cover)
{
    const int share = int(cover * qAlpha(above) + 0.5f);
    const auto mix = [&](int a, int b) { return a + ((b - a) * share + (b >= a ? 127 : -127)) / 255; };
    return qRgb(mix(qRed(below), qRed(above)), mix(qGreen(below), qGreen(above)), mix(qBlue(below), qBlue(above)));
}
} // namespace

/// Cuts off what lies behind the eye. The depth of a parallel picture is not known here: such lines are never hidden.
bool LinePainter::clip(const glm::vec4 &from, const glm::vec4 &to, Line &line) const
{
    constexpr float Nearest = 1; // mm
    glm::vec4 a = from, b = to;
    if (a.w < Nearest && b.w < Nearest)
        return false;
    if (a.w < Nearest)
        a = glm::mix(a, b, (Nearest - a.w) / (b.w - a.w));
    else if (b.w < Nearest)
        b = glm::mix(b, a, (Nearest - b.w) / (a.w - b.w));
    const auto pixel = [&](const glm::vec4 &p) {
        return glm::vec3((p.x / p.w + 1) / 2 * m_image.width(), (1 - p.y / p.w) / 2 * m_image.height(), 1 / p.w);
    };
    line.from = pixel(a);
    line.to = pixel(b);
    const float width = float(m_image.width()) + line.width, height = float(m_image.height()) + line.width;
    return std::isfinite(line.from.x + line.from.y + line.to.x + line.to.y) && std::max(line.from.x, line.to.x) > -line.width &&
           std::min(line.from.x, line.to.x) < width && std::max(line.from.y, line.to.y) > -line.width && std::min(line.from.y, line.to.y) < height;
}

void LinePainter::add(const glm::dmat4 &place, std::span<const float> points, int stride, std::span<const quint32> ends, QRgb colour, float width)
{
    const glm::mat4 matrix(m_matrix * place);
    std::vector<glm::vec4> clipped(points.size() / stride);
    for (size_t i = 0; i < clipped.size(); ++i)
        clipped[i] = matrix * glm::vec4(points[i * stride], points[i * stride + 1], points[i * stride + 2], 1);
    for (size_t i = 0; i + 1 < ends.size(); i += 2) {
        Line line{{}, {}, colour, width};
        if (clip(clipped[ends[i]], clipped[ends[i + 1]], line))
            m_lines.push_back(line);
    }
}

void LinePainter::add(const Vec3 &from, const Vec3 &to, QRgb colour, float width)
{
    Line line{{}, {}, colour, width};
    if (clip(glm::vec4(m_matrix * glm::dvec4(from, 1)), glm::vec4(m_matrix * glm::dvec4(to, 1)), line))
        m_lines.push_back(line);
}

void LinePainter::addFlat(glm::vec2 from, glm::vec2 to, QRgb colour, float width)
{
    m_lines.push_back({glm::vec3(from, 0), glm::vec3(to, 0), colour, width});
}

void LinePainter::paint()
{
    const int bands = (m_image.height() + Band - 1) / Band;
    std::vector<std::vector<quint32>> byBand(bands);
    for (size_t i = 0; i < m_lines.size(); ++i) {
        const Line &line = m_lines[i];
        const float reach = line.width + 1, low = std::min(line.from.y, line.to.y) - reach, high = std::max(line.from.y, line.to.y) + reach;
        const int first = int(std::clamp(low, 0.0f, float(m_image.height())) / Band);
        const int last = std::min(int(std::clamp(high, -1.0f, float(m_image.height())) / Band), bands - 1);
        for (int band = first; band <= last; ++band)
            byBand[band].push_back(quint32(i));
    }
    m_image.detach();
    tbb::parallel_for(0, bands, [&](int band) {
        for (quint32 i : byBand[band])
            paint(m_lines[i], band * Band, std::min((band + 1) * Band, m_image.height()));
    });
    m_lines.clear();
}

void LinePainter::paint(const Line &line, int top, int bottom)
{
    // Steps go along the longer axis `along`; `across` is the other one.
    const bool flat = std::abs(line.to.x - line.from.x) >= std::abs(line.to.y - line.from.y);
    const int along = flat ? 0 : 1, across = 1 - along;
    glm::vec3 a = line.from, b = line.to;
    if (a[along] > b[along])
        std::swap(a, b);
    const float length = b[along] - a[along], slope = length > 0 ? (b[across] - a[across]) / length : 0;
    const float steep = 1 / std::sqrt(1 + slope * slope), half = line.width / 2;
    const int lowest[] = {0, top}, highest[] = {m_image.width(), bottom};
    // A line much shorter than a pixel still shows as much as it covers.
    float start = std::max(a[along], float(lowest[along]) - 1), end = std::min(b[along], float(highest[along]) + 1);
    if (slope != 0) { // only the steps that meet the band
        const float one = a[along] + (lowest[across] - half - 2 - a[across]) / slope, other = a[along] + (highest[across] + half + 2 - a[across]) / slope;
        start = std::max(start, std::min(one, other));
        end = std::min(end, std::max(one, other));
    }
    uchar *bits = const_cast<uchar *>(m_image.constBits());
    const qsizetype stride = m_image.bytesPerLine();
    for (int step = std::max(int(std::floor(start)), lowest[along]); step < highest[along] && float(step) <= end; ++step) {
        const float covered = std::min(b[along], step + 1.0f) - std::max(a[along], float(step));
        if (covered <= 0)
            continue;
        const float at = std::clamp(step + 0.5f, a[along], b[along]), middle = a[across] + (at - a[along]) * slope;
        const float reach = half / steep + 0.5f;
        const int first = std::max(int(std::floor(middle - reach)), lowest[across]), last = std::min(int(std::floor(middle + reach)), highest[across] - 1);
        for (int side = first; side <= last; ++side) {
            const float cover = std::clamp(half + 0.5f - std::abs(side + 0.5f - middle) * steep, 0.0f, std::min(1.0f, line.width)) * covered;
            if (cover <= 0)
                continue;
            const int x = flat ? step : side, y = flat ? side : step;
            const float nearness = a.z + (length > 0 ? (at - a[along]) / length : 0) * (b.z - a.z);
            if (!m_depth.empty() && nearness > 0) {
                // An edge lies on the border of its surface: the pixel beside it may show that or what is behind.
                const int dx = flat ? 0 : 1, dy = flat ? 1 : 0;
                const auto depthAt = [&](int i, int j) { return m_depth[size_t(std::clamp(j, 0, m_image.height() - 1)) * m_image.width() + std::clamp(i, 0, m_image.width() - 1)]; };
                const float seen = std::max({depthAt(x, y), depthAt(x - dx, y - dy), depthAt(x + dx, y + dy)});
                if (1 / nearness > seen * 1.002f + 1)
                    continue;
            }
            QRgb &pixel = reinterpret_cast<QRgb *>(bits + y * stride)[x];
            pixel = blended(pixel, line.colour, cover);
        }
    }
}
