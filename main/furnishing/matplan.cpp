#include "main/furnishing/matplan.h"

#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>
#include <set>
#include <string>

namespace Furnishing
{
namespace
{
/// Fills the floor row by row, and goes back where it gets stuck.
class MatSearch
{
public:
    MatSearch(const MatGrid &grid, int halves, bool heedsAlcoves)
        : m_grid(grid), m_mats(grid.fields.size(), None), m_halves(halves), m_heedsAlcoves(heedsAlcoves)
    {
    }

    bool fill(int cell = 0)
    {
        for (; cell < int(m_mats.size()) && (!isFloor(cell) || m_mats[cell] != None); ++cell)
            if (isFloor(cell) && fourCornersMeet(cell))
                return false;
        if (cell == int(m_mats.size()))
            return true;
        const std::string state = stateAt(cell);
        if (++m_steps > MostSteps || m_hopeless.contains(state))
            return false;
        for (const Piece piece : {Left, Lower, Half}) {
            const int other = piece == Left ? cell + 1 : cell + m_grid.columns;
            const bool fits = piece == Half   ? m_halves > 0
                              : piece == Left ? other % m_grid.columns != 0 && isFree(other)
                                              : isFree(other);
            if (!fits || (m_heedsAlcoves && piece != Half && pointsAtAlcove(cell, other)))
                continue;
            m_mats[cell] = piece;
            if (piece != Half)
                m_mats[other] = piece == Left ? Right : Upper;
            m_halves -= piece == Half;
            if (!fourCornersMeet(cell) && fill(cell + 1))
                return true;
            m_halves += piece == Half;
            m_mats[cell] = None;
            if (piece != Half)
                m_mats[other] = None;
        }
        m_hopeless.insert(state);
        return false;
    }

    std::vector<QRect> mats() const
    {
        std::vector<QRect> found;
        for (int cell = 0; cell < int(m_mats.size()); ++cell)
            if (const Piece piece = m_mats[cell]; piece == Left || piece == Lower || piece == Half)
                found.emplace_back(cell % m_grid.columns, cell / m_grid.columns, piece == Left ? 2 : 1,
                                   piece == Lower ? 2 : 1);
        return found;
    }
    bool isTired() const { return m_steps > MostSteps; }

private:
    static constexpr int MostSteps = 100'000;
    enum Piece : char { None, Left, Right, Lower, Upper, Half };

    bool isFloor(int cell) const { return m_grid.fields[cell] == MatGrid::Floor; }
    bool isFree(int cell) const { return cell < int(m_mats.size()) && isFloor(cell) && m_mats[cell] == None; }

    /// With one of its ends, which no guest should have to see.
    bool pointsAtAlcove(int cell, int other) const
    {
        const int step = other - cell;
        const auto isAlcove = [&](int next) {
            const bool sameLine = step > 1 || next / m_grid.columns == cell / m_grid.columns;
            return next >= 0 && next < int(m_mats.size()) && sameLine && m_grid.fields[next] == MatGrid::Alcove;
        };
        return isAlcove(cell - step) || isAlcove(other + step);
    }

    /// In the lower left corner of the cell. Beside a wall they may.
    bool fourCornersMeet(int cell) const
    {
        const int below = cell - m_grid.columns;
        if (below < 0 || cell % m_grid.columns == 0 || !isFloor(cell - 1) || !isFloor(below) || !isFloor(below - 1))
            return false;
        return m_mats[cell] != Right && m_mats[cell] != Upper && m_mats[cell - 1] != Upper && m_mats[below] != Right;
    }

    /// All that counts for the cells from this one on.
    std::string stateAt(int cell) const
    {
        std::string state = std::to_string(cell) + ' ' + std::to_string(m_halves) + ' ';
        for (int i = std::max(0, cell - m_grid.columns); i < cell; ++i)
            state += m_mats[i] == Right ? 'r' : '-';
        for (int i = cell; i < std::min(cell + m_grid.columns, int(m_mats.size())); ++i)
            state += m_mats[i] == None ? '-' : 'u';
        return state + (cell > 0 && m_mats[cell - 1] == Upper ? 'u' : '-');
    }

    const MatGrid &m_grid;
    std::vector<Piece> m_mats;
    std::set<std::string> m_hopeless;
    int m_halves, m_steps = 0;
    const bool m_heedsAlcoves;
};

/// Between two walls mats are made to fit; where that would make them odd, the last row is narrower.
void divide(double from, double to, double side, std::vector<double> &lines)
{
    constexpr double Tolerance = 0.12;
    const double length = to - from, count = std::max(1.0, std::round(length / side));
    const bool fits = std::abs(length / count / side - 1) < Tolerance;
    const double step = fits ? length / count : side;
    for (double at = from + step; at < to - side / 100; at += step)
        lines.push_back(at);
    lines.push_back(to);
}

/// Mats begin anew where a wall steps back, but not at a post.
std::vector<double> linesOf(std::vector<double> corners, double side)
{
    std::ranges::sort(corners);
    std::vector<double> lines{corners.front()};
    for (const double corner : corners)
        if (corner - lines.back() > side / 2 && (corners.back() - corner > side / 2 || corner == corners.back()))
            divide(lines.back(), corner, side, lines);
    lines.back() = corners.back();
    return lines;
}
} // namespace

std::vector<QRect> planMats(const MatGrid &grid)
{
    int odd = 0; // a mat covers a black and a white field of a chessboard
    for (int cell = 0; cell < int(grid.fields.size()); ++cell)
        if (grid.fields[cell] == MatGrid::Floor)
            odd += (cell % grid.columns + cell / grid.columns) % 2 * 2 - 1;
    const bool hasAlcove = std::ranges::count(grid.fields, MatGrid::Alcove) > 0;
    for (int halves = std::abs(odd); halves <= std::abs(odd) + 6; halves += 2)
        for (int heeds = hasAlcove; heeds >= 0; --heeds) {
            MatSearch search(grid, halves, heeds);
            if (search.fill())
                return search.mats();
            if (search.isTired())
                return {};
        }
    return {};
}

QImage paintMats(const QImage &sample, double side, const QPolygonF &outline, const QList<QRectF> &alcoves)
{
    const QRectF all = outline.boundingRect();
    std::vector<double> x, y;
    for (const QPointF &corner : outline) {
        x.push_back(corner.x());
        y.push_back(corner.y());
    }
    for (const QRectF &alcove : alcoves) // the line of its front
        if (alcove.width() > alcove.height())
            y.push_back(alcove.center().y() > all.center().y() ? alcove.top() : alcove.bottom());
        else
            x.push_back(alcove.center().x() > all.center().x() ? alcove.left() : alcove.right());
    const std::vector<double> columns = linesOf(x, side), rows = linesOf(y, side);
    QPainterPath room;
    room.addPolygon(outline);
    room.closeSubpath();
    const auto cells = [&](const QRect &mat) {
        return QRectF(QPointF(columns[mat.left()], rows[mat.top()]),
                      QPointF(columns[mat.right() + 1], rows[mat.bottom() + 1]));
    };
    MatGrid grid{int(columns.size()) - 1, int(rows.size()) - 1, {}};
    for (int row = 0; row < grid.rows; ++row)
        for (int column = 0; column < grid.columns; ++column) {
            const QRectF cell = cells({column, row, 1, 1});
            const double edge = std::min(cell.width(), cell.height()) / 5;
            const bool covered =
                std::ranges::any_of(alcoves, [&](auto &alcove) { return alcove.contains(cell.center()); });
            const bool floor = room.intersects(cell.adjusted(edge, edge, -edge, -edge));
            grid.fields.push_back(covered ? MatGrid::Alcove : floor ? MatGrid::Floor : MatGrid::Outside);
        }
    // Along the longer walls they lie lengthwise.
    const bool deep = grid.rows > grid.columns;
    MatGrid plan = grid;
    if (deep) {
        std::swap(plan.columns, plan.rows);
        for (int cell = 0; cell < int(plan.fields.size()); ++cell)
            plan.fields[cell] = grid.fields[cell % plan.columns * grid.columns + cell / plan.columns];
    }
    const std::vector<QRect> mats = planMats(plan);
    if (mats.empty())
        return {};

    constexpr double LongestSide = 2048;
    const double scale =
        std::min(sample.width() / (4 * side), LongestSide / std::max(all.width(), all.height())); // pixels in a mm
    QImage picture((all.size() * scale).toSize(), QImage::Format_RGB32);
    picture.fill(sample.pixel(sample.width() / 2, sample.height() / 8));
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const double half = sample.width() / 4.0;
    for (const QRect &mat : mats) {
        const QRect own = deep ? QRect(mat.y(), mat.x(), mat.height(), mat.width()) : mat;
        const QRectF place = cells(own);
        const QRectF target((place.left() - all.left()) * scale, (all.bottom() - place.bottom()) * scale,
                            place.width() * scale, place.height() * scale);
        const bool other = (own.x() + own.y()) % 4 > 1; // no two neighbours have the same straws
        const QRectF source = own.height() > 1 ? QRectF(other ? 3 * half : 0, half, half, 2 * half)
                                               : QRectF(other ? 2 * half : 0, 0, own.width() * half, half);
        painter.drawImage(target, sample, source);
    }
    return picture;
}

} // namespace Furnishing
