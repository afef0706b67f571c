#include "text3d/contours.h"

#include <QLineF>
#include <algorithm>
#include <cmath>
#include <limits>

namespace
{

/// The measures of the polygons are meant for letters of this height and more, and shrink with smaller ones.
constexpr double FullHeight = 500;
constexpr double ShortestStep = 4, LongEdge = 20, Aligned = 0.01;

struct ContourPoint : QPointF {
    bool bridge = false; // an end of one
};

/// A closed figure, without a second copy of its first point.
struct Figure {
    std::vector<ContourPoint> points;
    QRectF box;
    double area = 0; // above 0 anticlockwise

    const ContourPoint &at(int i) const { return points[(i + points.size()) % points.size()]; }
    int size() const { return int(points.size()); }
    QPolygonF polygon() const { return QList<QPointF>(points.begin(), points.end()); }
    void reverse()
    {
        std::ranges::reverse(points);
        area = -area;
    }
};

double distance(QPointF a, QPointF b) { return std::sqrt(QPointF::dotProduct(a - b, a - b)); }

QPointF onCurve(QPointF p0, QPointF p1, QPointF p2, QPointF p3, double t)
{
    const double s = 1 - t;
    return s * s * s * p0 + 3 * t * s * s * p1 + 3 * t * t * s * p2 + t * t * t * p3;
}

/// Each curve becomes four pieces. Points nearer than `step` to the one before are left out, and so are figures
/// that enclose nothing then.
std::vector<Figure> flatten(const QPainterPath &path, double step)
{
    std::vector<Figure> figures;
    const auto keep = [&](QPointF point) {
        std::vector<ContourPoint> &points = figures.back().points;
        if (points.empty() || distance(points.back(), point) >= step)
            points.push_back({point});
    };
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.isMoveTo())
            figures.emplace_back();
        if (element.isCurveTo()) {
            for (const double t : {0.25, 0.5, 0.75, 1.0})
                keep(onCurve(path.elementAt(i - 1), element, path.elementAt(i + 1), path.elementAt(i + 2), t));
            i += 2;
        } else {
            keep(element);
        }
    }
    for (Figure &figure : figures) {
        if (distance(figure.points.front(), figure.points.back()) < step / 100)
            figure.points.pop_back();
        figure.box = figure.polygon().boundingRect();
        for (int i = 1; i + 1 < figure.size(); ++i) {
            const QPointF a = figure.at(i) - figure.at(0), b = figure.at(i + 1) - figure.at(0);
            figure.area += (a.x() * b.y() - a.y() * b.x()) / 2;
        }
    }
    std::erase_if(figures, [&](const Figure &figure) { return std::abs(figure.area) < step * step / 100; });
    return figures;
}

bool ContainsContour(const Figure &outer, const Figure &hole)
{
    // Any point will do: a hole may touch the outline with some of its own.
    return outer.box.contains(hole.box) && std::ranges::any_of(hole.points, [polygon = outer.polygon()](QPointF point) {
               return polygon.containsPoint(point, Qt::OddEvenFill);
           });
}

/// Lower is better: short bridges, between corners of long edges, and best of all in line with those edges.
double BridgeCost(const Figure &outer, int o, const Figure &hole, int q, double unit)
{
    const QPointF from = outer.at(o), to = hole.at(q);
    const QPointF edges[] = {from - outer.at(o - 1), hole.at(q + 1) - to, outer.at(o + 1) - from, to - hole.at(q - 1)};
    double corner = 0;
    for (const QPointF edge : edges)
        corner += 0.01 * (std::max(QPointF::dotProduct(edge, edge) / std::pow(LongEdge * unit, 2), 1.0) - 1);

    double weight = 1;
    for (const auto across : {&QPointF::y, &QPointF::x}) {
        const auto along = [&](QPointF edge) { return std::abs((edge.*across)()) < Aligned * unit; };
        if (along(to - from))
            weight = (along(edges[0]) && along(edges[1])) || (along(edges[2]) && along(edges[3])) ? 1.2 : 1.1;
    }
    return distance(from, to) / (weight * std::min(corner, 1.0) + 1);
}

/// The way in and the way back lie on each other. The engine builds no wall there; a gap would show as a crack.
void mergeHole(Figure &outer, Figure hole, double unit)
{
    int o = 0, q = 0;
    double lowest = std::numeric_limits<double>::max();
    for (int i = 0; i < outer.size(); ++i)
        for (int k = 0; k < hole.size() && !outer.at(i).bridge; ++k) {
            if (distance(outer.at(i), hole.at(k)) > 2.2 * lowest) // no bonus makes up for that
                continue;
            if (const double cost = BridgeCost(outer, i, hole, k, unit); cost < lowest)
                std::tie(lowest, o, q) = std::tuple(cost, i, k);
        }
    outer.points[o].bridge = hole.points[q].bridge = true;
    std::ranges::rotate(hole.points, hole.points.begin() + q);
    hole.points.push_back(hole.at(0));
    hole.points.push_back(outer.at(o));
    outer.points.insert(outer.points.begin() + o + 1, hole.points.begin(), hole.points.end());
}

struct Piece {
    Figure outer;
    std::vector<Figure> holes;
};

std::vector<Piece> piecesOf(std::vector<Figure> figures)
{
    // Fonts differ in the way round that outlines go, and one text may come from several fonts. The largest figure
    // of a character is never a hole.
    const auto largest =
        std::ranges::max_element(figures, {}, [](const Figure &figure) { return std::abs(figure.area); });
    if (largest != figures.end() && largest->area > 0)
        std::ranges::for_each(figures, &Figure::reverse);
    std::ranges::stable_sort(figures, {}, [](const Figure &figure) { return figure.box.width(); });
    const auto holes = std::ranges::stable_partition(figures, [](const Figure &figure) { return figure.area < 0; });

    std::vector<Piece> pieces;
    for (auto outer = figures.begin(); outer != holes.begin(); ++outer)
        pieces.push_back({std::move(*outer), {}});
    for (Figure &hole : holes) {
        const auto around =
            std::ranges::find_if(pieces, [&](const Piece &piece) { return ContainsContour(piece.outer, hole); });
        if (around != pieces.end()) {
            around->holes.push_back(std::move(hole));
        } else { // fonts fill a figure that nothing surrounds, whichever way it goes
            hole.reverse();
            pieces.push_back({std::move(hole), {}});
        }
    }
    return pieces;
}

} // namespace

std::vector<ContourRecord> OutlinesToContours(const std::vector<GlyphRecord> &glyphs, double height)
{
    const double unit = std::min(height / FullHeight, 1.0);
    std::vector<ContourRecord> contours;
    int number = 1;
    for (int glyph = 0; glyph < int(glyphs.size()); ++glyph)
        for (auto &[outer, holes] : piecesOf(flatten(glyphs[glyph].path, ShortestStep * unit))) {
            // From left to right, then downwards; with y up, the bottom of a QRectF is its upper edge.
            std::ranges::sort(holes, {},
                              [](const Figure &hole) { return std::pair(hole.box.left(), -hole.box.bottom()); });
            for (const Figure &hole : holes)
                mergeHole(outer, hole, unit);
            contours.push_back({outer.polygon() << outer.at(0), glyph, number, int(holes.size())});
            number += 1 + int(holes.size());
        }
    return contours;
}
