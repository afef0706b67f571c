/*
 * Turns entities into runs of points in their own coordinates and measures texts by a fixed pitch.
 * forEachOutline() picks the overload of outline() for the kind of entity, which builds the points
 * and hands them to the callback. These points mostly live in local arrays, so a callback must use
 * or copy them before it returns. Entity matrices aren't applied here; the one matrix passed in
 * serves only for the length shown on a dimension.
 */
#include "HostUtil/cad/outlines.h"

#include <QVarLengthArray>

namespace cad
{
namespace
{

using Take = std::function<void(const Outline &)>;
using Points = QVarLengthArray<CVector, 2 * circleDivisions + 1>;

CVector direction(double degrees)
{
    return {std::cos(CMath::DegToRad(degrees)), std::sin(CMath::DegToRad(degrees)), 0};
}

// Kinds without an overload of their own end up here through their base and have no outline. A new
// kind would do so without an error.
void outline(const CDxfPrimitive &, const Take &) {}

void outline(const CDxfLine &line, const Take &take) { take({std::array{line.m_start, line.m_end}}); }

void outline(const CDxfCircle &circle, const Take &take)
{
    // The sines are computed on the first call only; each circle then scales and moves a copy. The
    // first point isn't repeated at the end, since the outline is closed.
    static const auto unitCircle = [] {
        std::array<CVector, circleDivisions> points;
        for (int i = 0; i < circleDivisions; ++i)
            points[i] = direction(360.0 * i / circleDivisions);
        return points;
    }();
    auto points = unitCircle;
    for (CVector &point : points)
        point = circle.m_center + point * circle.m_radius;
    take({points, true});
}

void outline(const CDxfArc &arc, const Take &take)
{
    double span = arc.m_endAngle - arc.m_startAngle;
    // From 350 to 10 degrees the span is -340; one added turn makes it 20.
    if (span < 0)
        span += 360 * std::ceil(-span / 360);
    // Further turns would show nothing new.
    if (!(span >= 0 && span <= 720))
        span = 360;
    // A quarter turn gets 16 pieces. Tiny arcs would get 0, which the division below can't take,
    // so they get one.
    const int pieces = std::max(1, int(span / 360 * circleDivisions));
    const CVector step = direction(span / pieces);
    CVector along = direction(arc.m_startAngle);
    Points points;
    for (int i = 0; i < pieces; ++i) {
        points.append(arc.m_center + along * arc.m_radius);
        // Turns the direction by one step with multiplications alone, instead of a sine and cosine
        // for each point.
        along = {along.x * step.x - along.y * step.y, along.x * step.y + along.y * step.x, 0};
    }
    // Taken from the end angle itself, so that rounding errors summed up over the steps can't move
    // the end.
    points.append(arc.m_center + direction(arc.m_endAngle) * arc.m_radius);
    take({points});
}

/// The points of the arc between two vertices, without its ends.
void appendBulge(Points &points, const CDxfVertex &from, const CVector &to)
{
    // The bulge is the tangent of a quarter of the arc's angle: 1 is a half circle, and a negative
    // one runs clockwise.
    const double span = CMath::RadToDeg(4 * std::atan(from.m_bulge));
    const int pieces = int(std::ceil(std::abs(span) / 360 * circleDivisions));
    const CVector chord = to - from.m_point;
    // A bulge of 0 gives no pieces and leaves here, before the division by it. Arcs of up to one
    // piece, 5.625 degrees, stay straight.
    if (pieces < 2 || nearlyEqual(chord, CVector(0)))
        return;
    const CVector across(-chord.y, chord.x, 0);
    // From (0, 0) to (2, 0) with bulge 0.5 the factor is (2 - 0.5) / 4 = 0.375, so the centre is
    // (1, 0.75) and the radius 1.25. With bulge 1 the centre is the middle of the chord.
    const CVector centre = from.m_point + chord / 2.0 + across * ((1 / from.m_bulge - from.m_bulge) / 4);
    const CVector radius = from.m_point - centre;
    for (int i = 1; i < pieces; ++i) {
        const CVector turn = direction(span * i / pieces);
        points.append(centre +
                      CVector(radius.x * turn.x - radius.y * turn.y, radius.x * turn.y + radius.y * turn.x, 0));
    }
}

// Faces refer to the other vertices by number, so those are gathered first, in a pass of their
// own.
void polyfaceOutlines(const CDxfPolyline &mesh, const Take &take)
{
    std::vector<CVector> points;
    for (const CDxfVertex &vertex : mesh.m_vertices) {
        if (!vertex.isFace())
            points.push_back(vertex.m_point);
    }
    for (const CDxfVertex &vertex : mesh.m_vertices) {
        if (!vertex.isFace())
            continue;
        QVarLengthArray<CVector, 4> corners;
        int hidden = 0;
        for (const qint64 number : vertex.m_face) {
            // Numbers count from 1. A zero or a number without a point ends the face, which keeps
            // the corners found so far.
            if (number == 0 || std::abs(number) > qint64(points.size()))
                break;
            // A negative number hides the edge that starts at its corner, so the bit is set before
            // the corner is appended. Corners 1, -2, 3, 4 give the bits 0010.
            hidden |= (number < 0) << corners.size();
            corners.append(points[std::abs(number) - 1]);
        }
        if (corners.size() >= 2)
            take({corners, true, hidden});
    }
}

void gridOutlines(const CDxfPolyline &mesh, const Points &points, const Take &take)
{
    const qint64 rows = mesh.m_meshRows, columns = mesh.m_meshColumns;
    // Also keeps at() inside the points, as skipped vertices can leave fewer than the mesh claims.
    if (rows < 2 || columns < 2 || rows * columns > points.size())
        return;
    // Wraps around, so that the last row or column of a closed mesh joins the first. An open mesh
    // of 3 by 4 has 2 * 3 = 6 faces, one closed both ways 12.
    const auto at = [&](qint64 row, qint64 column) { return points[row % rows * columns + column % columns]; };
    for (qint64 row = 0; row < rows - !(mesh.m_flags & CDxfPolyline::Closed); ++row) {
        for (qint64 column = 0; column < columns - !(mesh.m_flags & CDxfPolyline::ClosedAcross); ++column)
            take(
                {std::array{at(row, column), at(row + 1, column), at(row + 1, column + 1), at(row, column + 1)}, true});
    }
}

void outline(const CDxfPolyline &polyline, const Take &take)
{
    if (polyline.m_flags & CDxfPolyline::Polyface)
        return polyfaceOutlines(polyline, take);
    const bool closed = polyline.m_flags & CDxfPolyline::Closed;
    const auto &vertices = polyline.m_vertices;
    Points points;
    for (size_t i = 0; i < vertices.size(); ++i) {
        // These vertices only control a spline and don't lie on the drawn line.
        if (vertices[i].m_flags & CDxfVertex::SplineFrame)
            continue;
        points.append(vertices[i].m_point);
        // The bulge of the last vertex belongs to the piece back to the first one, which only a
        // closed polyline has.
        if (vertices[i].m_bulge != 0 && (closed || i + 1 < vertices.size()))
            appendBulge(points, vertices[i], vertices[(i + 1) % vertices.size()].m_point);
    }
    if (polyline.isMesh())
        gridOutlines(polyline, points, take);
    else if (!points.isEmpty())
        take({points, closed});
}

void outline(const CDxfSolid &solid, const Take &take)
{
    const auto &[a, b, c, d] = solid.m_corners;
    // The last two corners are stored crosswise, so they are swapped to go around the edge. If
    // they coincide, three points suffice.
    const CVector points[] = {a, b, d, c};
    take({std::span(points, nearlyEqual(c, d) ? 3 : 4), true});
}

void outline(const CDxfFace &face, const Take &take)
{
    const int hidden = face.m_hiddenEdges;
    // A triangle repeats its third corner, so the edges of bits 2 and 3 merge into one. It is
    // hidden if either bit is set: 8 becomes 4, and 9 becomes 5.
    if (nearlyEqual(face.m_corners[2], face.m_corners[3]))
        take({std::span(face.m_corners).first(3), true, (hidden & 3) | (hidden & 12 ? 4 : 0)});
    else
        take({face.m_corners, true, hidden});
}

bool fillsBetweenItsPoints(const CDxfText &text)
{
    return text.m_hAlign == CDxfText::Aligned || text.m_hAlign == CDxfText::Fit;
}

} // namespace

void forEachOutline(const CDxfEntity &entity, const Take &take)
{
    std::visit([&take](const auto &kind) { outline(kind, take); }, entity);
}

double textWidth(const CDxfText &text)
{
    const auto isWide = [](QChar character) {
        const char16_t code = character.unicode();
        const bool halfWidthKana = code >= 0xFF61 && code <= 0xFF9F;
        // The two halves of a surrogate pair count one each, which together makes one wide
        // character.
        return code >= 0x80 && !halfWidthKana && !character.isSurrogate();
    };
    // Two narrow characters and one wide one make 3 + 1 = 4 halves, so at height 10 the width is
    // 20.
    return double(text.m_text.size() + std::ranges::count_if(text.m_text, isWide)) * text.m_height / 2;
}

double textShareBeforeAnchor(const CDxfText &text)
{
    if (text.m_hAlign == CDxfText::Right)
        return 1;
    // Relies on the numeric order of the alignments; Right has to be tested before, in case it
    // lies in this range.
    return text.m_hAlign >= CDxfText::Centre && text.m_hAlign <= CDxfText::Fit ? 0.5 : 0;
}

// Aligned and Fit texts are anchored midway between their two points, matching their share of a
// half. Texts that start at their anchor use the insertion point, the others the alignment point.
CVector textAnchor(const CDxfText &text)
{
    if (fillsBetweenItsPoints(text))
        return (text.m_insertion + text.m_alignment) / 2.0;
    return textShareBeforeAnchor(text) > 0 ? text.m_alignment : text.m_insertion;
}

std::array<CVector, 4> textCorners(const CDxfText &text)
{
    // Aligned and Fit texts take the distance between their points as width, whatever their
    // characters would need.
    const double width =
        fillsBetweenItsPoints(text) ? glm::distance(text.m_insertion, text.m_alignment) : textWidth(text);
    const double shareBelow = text.m_vAlign == CDxfText::Top ? 1 : text.m_vAlign == CDxfText::HalfHeight ? 0.5 : 0;
    const CVector along = direction(text.m_rotation);
    const CVector right = along * width, up = CVector(-along.y, along.x, 0) * text.m_height;
    CVector corner = textAnchor(text) - right * textShareBeforeAnchor(text) - up * shareBelow;
    corner.z = 0;
    // Starts at the lower left as the text is read and goes around anticlockwise.
    return {corner, corner + right, corner + right + up, corner + up};
}

std::array<CDxfEntity, 4> dimensionFigure(const CDxfDimension &dimension, const CMatrix &matrix)
{
    const CVector &first = dimension.m_extLine1Point, &second = dimension.m_extLine2Point;
    const CVector &onLine = dimension.m_defPoint;
    auto text = like<CDxfText>(dimension);
    text.m_rotation = dimension.m_angle;
    CVector firstEnd, secondEnd = onLine;
    if (dimension.m_aligned) {
        // Carrying the measured way over to the dimension line makes both extension lines parallel
        // and of equal length.
        firstEnd = first - second + onLine;
        const CVector way = second - first;
        // The added half turn keeps text from standing on its head: a way towards 170 degrees
        // gives 350.
        text.m_rotation += CMath::RadToDeg(std::atan2(way.y, way.x)) + (way.x < 0 ? 180 : 0);
    } else {
        const CVector along = direction(dimension.m_angle);
        // The nearest point on the dimension line, which runs through onLine at the dimension's
        // angle.
        const auto foot = [&](const CVector &origin) { return onLine + along * glm::dot(origin - onLine, along); };
        firstEnd = foot(first);
        if (dimension.m_angle != 0 && dimension.m_angle != 90) {
            secondEnd = foot(second);
            text.m_rotation += 180;
        }
    }
    text.m_height = 20;
    text.m_hAlign = CDxfText::Centre;
    text.m_vAlign = CDxfText::Bottom;
    text.m_insertion = text.m_alignment = dimension.m_textPoint;
    // Measured between the transformed points, so the number includes the scale of the matrix
    // while the figure itself stays in its own coordinates.
    text.m_text = QString::number(glm::distance(transformed(matrix, first), transformed(matrix, second)), 'f', 4);
    // A length of 0.5 is shown as .5000.
    if (text.m_text.startsWith(u'0'))
        text.m_text.remove(0, 1);
    return {CDxfLine{dimension, first, firstEnd}, CDxfLine{dimension, second, secondEnd},
            CDxfLine{dimension, firstEnd, secondEnd}, text};
}

} // namespace cad
