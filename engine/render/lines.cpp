#include "engine/render/lines.h"

#include "engine/geometry/wallpieces.h"
#include "engine/render/covering.h"
#include "engine/render/parallel.h"
#include "engine/render/tones.h"
#include "engine/scene/tree.h"

#include <QtEndian>

namespace engine
{

namespace
{
constexpr float Faint = 0.3f;
constexpr int FaintShare = int(Faint * 255);
constexpr float CrownGap = 400; // mm between the leaves of a hedge or a tree
constexpr float Shortest = 3;   // pixels of the pane that an edge must have unless it is a sharp one

/// Where a box appears in a parallel picture, with room for the width of its lines.
QRect areaOf(const glm::dmat4 &matrix, const Box3 &box, float width)
{
    const Box3 shown = transformed(matrix, box);
    const auto pixel = [](double place) { return place > -1e6 ? int(std::min(place, 1e6)) : -1000000; };
    const int room = int(width) + 3;
    return QRect(QPoint(pixel(shown.min.x), pixel(shown.min.y)), QPoint(pixel(shown.max.x), pixel(shown.max.y)))
        .adjusted(-room, -room, room, room);
}

/// Each pixel keeps the strongest line that meets it, so any number of threads may draw in any order.
class EdgePainter
{
public:
    EdgePainter(const RayScene &rays, const LineOrder &order, QImage &cover, const QRect &area)
        : m_order(order), m_bits(cover.bits()), m_stride(cover.bytesPerLine()), m_size(cover.size()), m_area(area),
          m_toPixels(toPixels(order.projection, cover.size())),
          m_near(order.projection.parallel ? order.near : std::max(order.near, 1.0f)),
          m_pixel(float(2 / (order.projection.projection[1][1] * cover.height())) * std::max(order.scale, 1.0f)),
          m_beside(std::max(order.scale, 1.0f) / 2)
    {
        if (!order.covering)
            return;
        std::vector<QRect> areas(rays.parts.size());
        tbb::parallel_for(size_t(0), areas.size(), [&](size_t i) {
            const RayPart &part = rays.parts[i];
            for (const RayShape &shape : part.shapes->shapes)
                if (shape.edges->areLeaves())
                    areas[i] |= areaOf(m_toPixels * part.toScene, shape.box, order.width);
        });
        std::ranges::copy_if(areas, std::back_inserter(m_crowns),
                             [&](const QRect &crown) { return crown.intersects(area); });
    }

    void draw(const RayPart &part) const
    {
        if (!(part.mask() & m_order.mask))
            return;
        const std::vector<RayShape> &shapes = part.shapes->shapes;
        std::vector<Box3> crowns;
        for (const RayShape &shape : shapes)
            if (shape.edges->areLeaves())
                crowns.push_back(shape.box);
        // Leaves tell the form of a crown. What only fills it up among them has no outline.
        const auto fillsCrown = [&](const RayShape &shape) {
            const auto holds = [&](const Box3 &crown) {
                return glm::all(glm::lessThan(crown.min, shape.box.min)) &&
                       glm::all(glm::lessThan(shape.box.max, crown.max));
            };
            return std::ranges::any_of(crowns, holds) && !shape.edges->areLeaves();
        };
        tbb::parallel_for(size_t(0), shapes.size(), [&](size_t i) {
            const RayShape &shape = shapes[i];
            if (!(shape.mask & m_order.mask) || shape.mesh->edges.empty() || fillsCrown(shape))
                return;
            const float strength = m_order.strength * (part.hiddenLevel && m_order.faintHidden ? Faint : 1);
            if (m_order.cuts)
                drawCut(shape, part.toScene * shape.toModel, strength);
            else if (!m_order.projection.parallel ||
                     areaOf(m_toPixels * part.toScene, shape.box, m_order.width).intersects(m_area))
                draw(shape, *part.shapes->data, part.toScene * shape.toModel,
                     bodyOf(part, shape, !crowns.empty(), strength));
        });
    }

    LineInk inkOf(const RayPart &part, const RayShape &shape, const ShownEdge &piece) const
    {
        const glm::vec3 from = transformed(m_toPixels, piece.from), to = transformed(m_toPixels, piece.to);
        const glm::vec3 way = glm::abs(to - from), middle = (from + to) / 2.0f;
        const Body body = bodyOf(part, shape, isPlant(part), 1);
        return isGone(middle, way.x >= way.y ? 1 : 0, body) ? LineInk::None
               : isPale(middle, body)                       ? LineInk::Pale
                                                            : LineInk::Full;
    }

private:
    /// To which an edge belongs.
    struct Body {
        float strength;
        bool isPlant = false;
        bool isWall = false;
        bool isKept = false; // of what is below the floor
    };
    Body bodyOf(const RayPart &part, const RayShape &shape, bool isPlant, float strength) const
    {
        return {strength, isPlant, isWall(*shape.data), part.isKept};
    }

    void drawCut(const RayShape &shape, const glm::dmat4 &toScene, float strength) const
    {
        const DrawMesh &mesh = *shape.mesh;
        const Box3 box = transformed(m_toPixels * toScene, mesh.box);
        if (box.min.z > m_near || box.max.z < m_near)
            return;
        const glm::mat4 matrix(m_toPixels * toScene);
        for (size_t first = 0; first < mesh.triangles.size(); first += 3) {
            glm::vec4 corners[3], ends[2];
            for (int i = 0; i < 3; ++i)
                corners[i] = matrix * glm::vec4(positionOf(mesh.vertices[mesh.triangles[first + i]]), 1);
            int count = 0;
            for (int i = 0; i < 3; ++i)
                if (const glm::vec4 a = corners[i], b = corners[(i + 1) % 3]; (a.z < m_near) != (b.z < m_near)) {
                    ends[count % 2] = glm::mix(a, b, (m_near - a.z) / (b.z - a.z));
                    ends[count++ % 2].z = m_near;
                }
            if (count == 2)
                draw(ends[0], ends[1], MeshEdges::Sharp, {strength});
        }
    }

    void draw(const RayShape &shape, const ModelData &model, const glm::dmat4 &toScene, const Body &body) const
    {
        const Projection &projection = m_order.projection;
        const glm::mat4 matrix(m_toPixels * toScene);
        const glm::dvec4 back(projection.view[0][2], projection.view[1][2], projection.view[2][2], 0);
        const glm::vec4 eye(glm::inverse(toScene) * (projection.parallel ? back : glm::dvec4(projection.eye, 1)));
        const std::vector<MeshEdges::Edge> &edges = shape.edges->list();
        // Most edges of a fine mesh fade away; a parallel picture can tell so by their length in the mesh.
        const glm::mat3 rows = glm::transpose(glm::mat3(matrix));
        const float enlargement = std::max(glm::length(rows[0]), glm::length(rows[1]));
        const float tooShort = projection.parallel ? Shortest * m_order.scale / enlargement : 0;
        const WallJoints joints(model, *shape.data);
        tbb::parallel_for(tbb::blocked_range<size_t>(0, edges.size(), 4096), [&](const auto &range) {
            for (size_t i = range.begin(); i < range.end(); ++i) {
                const MeshEdges::Edge &edge = edges[i];
                if (joints.hide(edge.from, edge.to))
                    continue;
                const MeshEdges::Kind kind = edge.seen(glm::vec3(eye) - edge.from * eye.w);
                if (kind == MeshEdges::Smooth && !m_order.divisions)
                    continue;
                const glm::vec3 way = edge.to - edge.from;
                if (kind == MeshEdges::Sharp || kind == MeshEdges::Loose || glm::dot(way, way) > tooShort * tooShort)
                    draw(matrix * glm::vec4(edge.from, 1), matrix * glm::vec4(edge.to, 1), kind, body);
            }
        });
    }

    void draw(glm::vec4 from, glm::vec4 to, MeshEdges::Kind kind, Body body) const
    {
        if (!cutAtPlane(from, to, from.z - m_near, to.z - m_near) ||
            !cutAtPlane(from, to, m_order.far - from.z, m_order.far - to.z))
            return;
        // In the picture, the depth of a perspective line changes evenly only as its inverse.
        const auto inPicture = [&](const glm::vec4 &p) {
            return m_order.projection.parallel ? glm::vec3(p) : glm::vec3(p.x, p.y, 1) / p.w;
        };
        const glm::vec3 a = inPicture(from), b = inPicture(to);
        const float length = std::max(std::abs(b.x - a.x), std::abs(b.y - a.y)) / m_order.scale;
        if (kind == MeshEdges::Loose) // pale, but never gone: nothing else shows a crown
            body.strength *= std::clamp(length / 30, Faint, 1.0f);
        else if (kind != MeshEdges::Sharp) // a fine mesh would run into a blot
            body.strength *= kind == MeshEdges::Gentle ? std::min((length - Shortest) / 8, 1.0f)
                                                       : Faint * std::min((length - 5) / 20, 1.0f);
        if (body.strength > 0 && std::isfinite(length))
            stroke(a, b, body);
    }

    void stroke(glm::vec3 a, glm::vec3 b, const Body &body) const
    {
        // Steps go along the longer axis `along`; `across` is the other one.
        const int along = std::abs(b.x - a.x) >= std::abs(b.y - a.y) ? 0 : 1, across = 1 - along;
        if (a[along] > b[along])
            std::swap(a, b);
        const float length = b[along] - a[along], half = m_order.width / 2;
        if (length < 0.01f) // seen end on, where the edges that meet it show the corner
            return;
        glm::vec3 shift(0);
        if (length > 2 && std::abs(b[across] - a[across]) < 0.01f) { // upright and level lines are crisp
            const float crisp = std::floor(a[across] - half + 0.51f) + half;
            shift[across] = crisp - a[across];
            a[across] = b[across] = crisp;
        }
        const glm::vec3 slope = (b - a) / length;
        const float steep = 1 / std::sqrt(1 + slope[across] * slope[across]), reach = (half + 0.5f) / steep;
        const float lowest[] = {float(m_area.left()), float(m_area.top())};
        const float highest[] = {float(m_area.right()), float(m_area.bottom())};
        const float start = std::max(a[along], lowest[along]), end = std::min(b[along], highest[along] + 0.99f);
        if (start > end)
            return;
        // What hides a line often ends where it does, so its ends are hidden like the first and last pixel whose middle
        // it passes.
        const float firstMiddle = std::ceil(a[along] - 0.5f) + 0.5f, lastMiddle = std::floor(b[along] - 0.5f) + 0.5f;
        const auto inside = [&](float middle) {
            return firstMiddle <= lastMiddle ? std::clamp(middle, firstMiddle, lastMiddle) : (a[along] + b[along]) / 2;
        };
        for (int step = int(start); step <= int(end); ++step) {
            const glm::vec3 middle = a + slope * (std::clamp(float(step) + 0.5f, a[along], b[along]) - a[along]);
            const float first = std::max(middle[across] - reach + 0.5f, lowest[across]);
            const float last = std::min(middle[across] + reach - 0.5f, highest[across] + 0.99f);
            if (first > last)
                continue;
            const glm::vec3 place = a + slope * (inside(float(step) + 0.5f) - a[along]) - shift;
            if (isGone(place, across, body))
                continue;
            const float shown = body.strength * (isPale(middle - shift, body) ? m_order.coveredStrength : 1);
            for (int side = int(first); side <= int(last); ++side) {
                const float cover = half + 0.5f - std::abs(float(side) + 0.5f - middle[across]) * steep;
                raise(along == 0 ? m_bits[side * m_stride + step] : m_bits[step * m_stride + side],
                      uchar(std::clamp(cover, 0.0f, 1.0f) * shown * 255 + 0.5f));
            }
        }
    }

    static void raise(uchar &pixel, uchar value)
    {
        std::atomic_ref<uchar> shared(pixel);
        for (uchar old = shared.load(std::memory_order_relaxed); old < value;)
            if (shared.compare_exchange_weak(old, value, std::memory_order_relaxed))
                return;
    }

    bool isGone(const glm::vec3 &place, int across, const Body &body) const
    {
        const Covering *walls = m_order.hiding ? m_order.hiding : m_order.covering;
        return (m_order.hiding && isHidden(place, across)) ||
               (walls && isWithinWalls(place, across, *walls, body.isWall));
    }
    bool isPale(const glm::vec3 &place, const Body &body) const
    {
        return (place.z > m_order.coveredFrom - samePlace(std::abs(place.z)) && !body.isKept) || isCovered(place) ||
               (!body.isPlant && isInCrown(place));
    }

    int pixelAt(float place, int count) const { return std::clamp(int(place), 0, count - 1); }

    /// An edge lies on the border of its surface: the pixels beside it may show that or what is behind.
    bool isCovered(const glm::vec3 &place) const
    {
        const Covering *covering = m_order.covering;
        if (!covering && m_order.depth.empty())
            return false;
        const int x = pixelAt(place.x - m_beside, m_size.width()), right = pixelAt(place.x + m_beside, m_size.width());
        const int y = pixelAt(place.y - m_beside, m_size.height()),
                  below = pixelAt(place.y + m_beside, m_size.height());
        const auto at = [&](int i, int j) {
            return covering ? covering->at(i, j) : m_order.depth[size_t(j) * m_size.width() + i];
        };
        return isBehind(place.z, {at(x, y), at(right, y), at(x, below), at(right, below)}, 1.5f);
    }

    /// What shows only in the gaps of a hedge or a tree would be stray dashes.
    bool isInCrown(const glm::vec3 &place) const
    {
        const QPoint pixel(pixelAt(place.x, m_size.width()), pixelAt(place.y, m_size.height()));
        if (std::ranges::none_of(m_crowns, [&](const QRect &crown) { return crown.contains(pixel); }))
            return false;
        const int gap = int(CrownGap * std::max(m_order.scale, 1.0f) / m_pixel), step = std::max(gap / 16, 1);
        const auto endsTowards = [&](int side) {
            for (int way = step; way <= gap; way += step)
                if (const int x = pixel.x() + side * way; x < 0 || x >= m_size.width())
                    return false;
                else if (m_order.covering->kindAt(x, pixel.y()) == Covering::Plant &&
                         m_order.covering->at(x, pixel.y()) < place.z)
                    return true;
            return false;
        };
        return endsTowards(-1) && endsTowards(1);
    }

    /// The pixels on both sides of a line that runs across the axis `across`: those ahead of its end may lie beyond
    /// what hides it, and farther ones beyond a wall that is drawn small.
    std::array<QPoint, 2> beside(const glm::vec3 &place, int across, float next) const
    {
        const auto pixel = [&](float way) {
            glm::vec3 there = place;
            there[across] += way;
            return QPoint(pixelAt(there.x, m_size.width()), pixelAt(there.y, m_size.height()));
        };
        return {pixel(-next), pixel(next)};
    }

    /// However close behind a wall a floor ends, it is hidden.
    bool isHidden(const glm::vec3 &place, int across) const
    {
        const auto [one, other] = beside(place, across, std::min(m_beside, 1.0f));
        return isBehind(place.z, {m_order.hiding->at(one.x(), one.y()), m_order.hiding->at(other.x(), other.y())}, 0);
    }

    /// Where walls meet, overlap or go on in one plane, nobody sees a line, whatever they wear. Where a plan cuts them,
    /// nothing else shows within them either.
    bool isWithinWalls(const glm::vec3 &place, int across, const Covering &walls, bool isWall) const
    {
        constexpr float Next = 0.75; // never the pixel through whose middle the line passes
        const auto [one, other] = beside(place, across, Next);
        const Covering::Kind kinds[] = {walls.kindAt(one.x(), one.y()), walls.kindAt(other.x(), other.y())};
        const auto counts = [&](Covering::Kind kind) {
            return kind == Covering::CutWall || kind == Covering::WallBelowCut || (isWall && kind == Covering::Wall);
        };
        if (one == other || !std::ranges::all_of(kinds, counts))
            return false;
        if (isWall && kinds[0] == Covering::CutWall && kinds[1] == Covering::CutWall)
            return true;
        const float from = walls.at(one.x(), one.y()), to = walls.at(other.x(), other.y());
        const QPoint way = other - one;
        const float first = float(across == 0 ? one.x() : one.y()) + 0.5f, width = float(way.x() + way.y());
        const float plane = std::lerp(from, to, (place[across] - first) / width);
        return place.z > plane - samePlace(std::abs(plane));
    }

    /// What is less than `play` pixels deep isn't behind these depths.
    bool isBehind(float z, std::initializer_list<float> depths, float play) const
    {
        const auto [nearest, farthest] = std::minmax(depths);
        const float depth = m_order.projection.parallel ? z : 1 / z;
        const float span = m_order.projection.parallel ? m_pixel : m_pixel * depth;
        return depth > farthest + std::min(farthest - nearest, 10 * span) + play * span + samePlace(std::abs(depth));
    }

    const LineOrder &m_order;
    uchar *const m_bits;
    const qsizetype m_stride;
    const QSize m_size;
    const QRect m_area;
    const glm::dmat4 m_toPixels;
    const float m_near, m_pixel; // mm; m_pixel of one of the pane, in a perspective at the distance 1
    const float m_beside;        // pixels from a line to what lies beside it
    std::vector<QRect> m_crowns; // of hedges and trees
};

/// For each pixel of a row, how much the whole square around it is filled by lines. Empty where nothing is.
std::vector<uchar> filledAround(const QImage &cover, int y, int reach)
{
    const int width = cover.width(), inner = width - 2 * reach;
    if (y < reach || y + reach >= cover.height() || inner <= 0)
        return {};
    const auto keepLeast = [](uchar *row, const uchar *other, int count) {
        for (int x = 0; x < count; ++x)
            row[x] = std::min(row[x], other[x]);
    };
    std::vector<uchar> columns(width, 255), squares(width);
    for (int line = y - reach; line <= y + reach; ++line)
        keepLeast(columns.data(), cover.constScanLine(line), width);
    if (std::ranges::all_of(columns, [](uchar share) { return share <= FaintShare; }))
        return {};
    std::fill_n(squares.begin() + reach, inner, 255);
    for (int shift = 0; shift <= 2 * reach; ++shift)
        keepLeast(squares.data() + reach, columns.data() + shift, inner);
    return squares;
}
} // namespace

glm::dmat4 toPixels(const Projection &projection, QSizeF size)
{
    const glm::dmat4 clip = glm::transpose(projection.projection * projection.view);
    return glm::transpose(glm::dmat4((clip[0] + clip[3]) * (size.width() / 2),
                                     (clip[3] - clip[1]) * (size.height() / 2), -glm::transpose(projection.view)[2],
                                     clip[3]));
}

std::vector<LineInk> inkOf(const RayScene &rays, const LineOrder &order, QSize size, std::span<const LinePiece> pieces)
{
    QImage cover(size, QImage::Format_Alpha8);
    const EdgePainter painter(rays, order, cover, cover.rect());
    std::vector<LineInk> inks;
    for (const LinePiece &piece : pieces) {
        const RayPart *part = rays.find(piece.part);
        const bool isThere = part && piece.shape >= 0 && piece.shape < int(part->shapes->shapes.size());
        inks.push_back(isThere ? painter.inkOf(*part, part->shapes->shapes[piece.shape], piece.line) : LineInk::None);
    }
    return inks;
}

void drawEdges(const RayScene &rays, const LineOrder &order, QImage &cover, const QRect &area)
{
    if (area.isEmpty() || cover.isNull())
        return;
    const EdgePainter painter(rays, order, cover, area);
    tbb::parallel_for(size_t(0), rays.parts.size(), [&](size_t i) { painter.draw(rays.parts[i]); });
}

QRect changedArea(const RayScene &before, const RayScene &now, const LineOrder &order, QSize size)
{
    const glm::dmat4 matrix = toPixels(order.projection, size);
    QRect area;
    for (const auto &[one, other] : {std::pair(&before, &now), std::pair(&now, &before)})
        for (const RayPart &part : one->parts)
            if (const RayPart *same = other->find(part.part); !same || *same != part)
                for (const RayShape &shape : part.shapes->shapes)
                    area |= areaOf(matrix * part.toScene, shape.box, order.width);
    return area & QRect({0, 0}, size);
}

void paintCover(QImage &picture, const QImage &cover, QRgb colour, float lineWidth)
{
    forEachRow(picture, [&](int y, std::span<QRgb> row) {
        const uchar *shares = cover.constScanLine(y);
        const std::vector<uchar> filled = filledAround(cover, y, int(std::ceil(2 * lineWidth)));
        for (size_t first = 0; first < row.size(); first += 8) { // most of a drawing is empty
            const size_t end = std::min(first + 8, row.size());
            if (end == first + 8 && qFromUnaligned<quint64>(shares + first) == 0)
                continue;
            for (size_t x = first; x < end; ++x) {
                const int share = shares[x] - (filled.empty() ? 0 : std::max(filled[x] - FaintShare, 0));
                row[x] = mixed(row[x], colour | 0xff000000, (share * (qAlpha(colour) + 2) + 128) >> 8);
            }
        }
    });
}

} // namespace engine
