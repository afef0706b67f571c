/*
 * Holds the points of a section while it is edited, with their selection, a current point and one
 * undo copy, and computes the edits on them. Most edits work on the selected points in line order;
 * the first and last of these form the chord, about which the rest are turned, mirrored or
 * arranged. At least two points are kept throughout, so first, last and one segment always exist.
 * The two functions at the end find an arc's centre and the places along it.
 */
#include "main/shapes/sectionmodel.h"

#include "engine/placement.h"
#include "main/shapes/sectiondrawing.h"

namespace
{

// Anticlockwise where y points up: (1,0) about the origin by 90 degrees becomes (0,1).
QPointF turned(QPointF point, QPointF centre, double degrees)
{
    const auto [sine, cosine] = sineAndCosine(degrees);
    const QPointF arm = point - centre;
    return centre + QPointF(arm.x() * cosine - arm.y() * sine, arm.x() * sine + arm.y() * cosine);
}

/// To the left of a line that has a length.
QPointF unitNormal(const QLineF &line) { return QPointF(-line.dy(), line.dx()) / line.length(); }

QPointF mirrored(QPointF point, const QLineF &line)
{
    // Goes twice the distance to the line, against its normal: over the line from (0,0) to (4,0),
    // the point (1,3) becomes (1,-3). The line needs a length, or the normal divides by zero.
    const QPointF normal = unitNormal(line);
    return point - 2 * QPointF::dotProduct(point - line.p1(), normal) * normal;
}

} // namespace

SectionModel::SectionModel(const Section &section)
{
    for (const SectionPoint &point : section)
        m_points.push_back({{point.point.x, point.point.y}, point.smooth});
    // A shorter section is filled up to two points, which front(), back() and the segments rely
    // on.
    m_points.resize(std::max(count(), 2));
}

Section SectionModel::section() const
{
    Section section;
    for (const Point &point : m_points)
        section.push_back({{point.place.x(), point.place.y()}, point.smooth});
    return section;
}

bool SectionModel::isOpen() const { return m_points.front().place != m_points.back().place; }

bool SectionModel::HasDistinctPoints() const
{
    return std::ranges::any_of(m_points, [this](const Point &point) { return point.place != m_points.front().place; });
}

int SectionModel::HitPoint(QPointF place, double reach) const
{
    // The first point within reach in line order wins, even if a later one is nearer.
    for (int i = 0; i < count(); ++i)
        if (QLineF(place, m_points[i].place).length() <= reach)
            return i;
    return -1;
}

int SectionModel::HitSegment(QPointF place, double reach) const
{
    int nearest = -1;
    for (int i = 0; i + 1 < count(); ++i)
        if (const double distance = Shp_DistPLin(place, m_points[i].place, m_points[i + 1].place); distance <= reach) {
            // Reach shrinks to the best distance so far. As an equal distance still counts, the
            // later of two segments wins at their common corner.
            nearest = i;
            reach = distance;
        }
    return nearest;
}

void SectionModel::setCurrent(int index) { m_current = std::clamp(index, 0, count() - 1); }

std::vector<int> SectionModel::selection() const
{
    std::vector<int> indices;
    for (int i = 0; i < count(); ++i)
        if (m_points[i].selected)
            indices.push_back(i);
    return indices;
}

void SectionModel::selectAll(bool selected)
{
    for (Point &point : m_points)
        point.selected = selected;
}

void SectionModel::selectInside(const QRectF &area)
{
    const QRectF box = area.normalized(); // QRectF::contains finds nothing in a box without width
    for (int i = 0; i < count(); ++i) {
        const auto [x, y] = m_points[i].place;
        m_points[i].selected = x >= box.left() && x <= box.right() && y >= box.top() && y <= box.bottom();
        // The last point inside becomes the current one; with none inside, it stays as it was.
        if (m_points[i].selected)
            m_current = i;
    }
}

void SectionModel::extendSelection(int index) { m_points[m_current].selected = m_points[index].selected = true; }

void SectionModel::toggleSelection(int index)
{
    // The current point joins first, so toggling it always deselects it. With current 2 and
    // nothing selected, toggling 4 selects both and makes 4 current; toggling 4 again leaves 2
    // selected and current.
    m_points[m_current].selected = true;
    m_points[index].selected = !m_points[index].selected;
    const std::vector<int> selected = selection();
    m_current = selected.empty() ? 1 : selected.back();
}

std::optional<QLineF> SectionModel::chord() const
{
    const std::vector<int> selected = selection();
    if (selected.size() < 2)
        return {};
    // Runs in line order, whatever the order of selecting was.
    return QLineF(m_points[selected.front()].place, m_points[selected.back()].place);
}

void SectionModel::RestoreUndoCopy()
{
    if (canUndo())
        m_points = std::exchange(m_undo, {});
    // The restored line may be shorter, so the current index is brought back into range.
    setCurrent(m_current);
}

void SectionModel::InsertPoint(int segment, QPointF place)
{
    const QLineF line(m_points[segment].place, m_points[segment + 1].place);
    m_current = segment + 1;
    // The point is put on the segment at the place nearest to the given one, so inserting doesn't
    // bend the line.
    m_points.insert(m_points.begin() + m_current, {line.pointAt(shareNearest(place, line.p1(), line.p2()))});
}

void SectionModel::moveSelection(QPointF place)
{
    // Measured before anything moves, as the current point may itself be selected.
    const QPointF way = place - m_points[m_current].place;
    for (int i : selection())
        m_points[i].place += way;
    moveCurrent(place);
}

// With nothing selected the current point would go, so at least one is counted. Of 4 points, 2 may
// be deleted but not 3.
bool SectionModel::canDelete() const { return count() - std::max(1, int(selection().size())) >= 2; }

void SectionModel::deletePoints()
{
    if (!canDelete())
        return;
    // Without a selection the current point goes and the one before it becomes current; setCurrent
    // turns the -1 after deleting the first into 0.
    if (std::erase_if(m_points, [](const Point &point) { return point.selected; }) == 0)
        m_points.erase(m_points.begin() + m_current--);
    setCurrent(m_current);
}

void SectionModel::setSmooth(bool smooth)
{
    m_points[m_current].smooth = smooth;
    for (int i : selection())
        m_points[i].smooth = smooth;
}

void SectionModel::Shp_Rotate(double degrees)
{
    // The chord is a copy taken before the loop, so its middle stays put while the points move.
    if (const auto line = chord())
        for (int i : selection())
            m_points[i].place = turned(m_points[i].place, line->center(), degrees);
}

void SectionModel::ReflectSelection()
{
    const auto line = chord();
    if (!line || line->isNull())
        return;
    const std::vector<int> selected = selection();
    // The two ends lie on the chord and would not move, so only those between them are mirrored.
    for (size_t i = 1; i + 1 < selected.size(); ++i)
        m_points[selected[i]].place = mirrored(m_points[selected[i]].place, *line);
}

bool SectionModel::mirrorCopy()
{
    if (!isOpen())
        return true;
    // The last point lies on the axis and isn't repeated: 3 points become 5. The first is repeated
    // at the end, which closes the line.
    if (2 * count() - 1 > MostPoints)
        return false;
    const QLineF axis(m_points.front().place, m_points.back().place);
    for (int i = count() - 2; i >= 0; --i)
        m_points.push_back({mirrored(m_points[i].place, axis), m_points[i].smooth});
    return true;
}

/// The selection afterwards. The new points stand before the last but one.
std::vector<int> SectionModel::divide(int divisions)
{
    const std::vector<int> selected = selection();
    // A number of divisions takes one more point than that, ends included: 5 divisions with 2
    // points selected need 4 new ones. The room left up to MostPoints may allow fewer, and a
    // negative result adds none. At least two points must be selected.
    const int missing = std::min(divisions + 1 - int(selected.size()), MostPoints - count());
    if (missing > 0) {
        const int at = selected[selected.size() - 2];
        const Point added{m_points[at].place, false, true};
        // Behind it, where it is the first: that one keeps its place, and so its own smoothness.
        m_points.insert(m_points.begin() + at + (selected.size() == 2), missing, added);
        if (m_current > at)
            m_current += missing;
    }
    return selection();
}

void SectionModel::ArrangeOnLine(int divisions)
{
    const auto line = chord();
    if (!line)
        return;
    const std::vector<int> selected = divide(divisions);
    // The ends stay. With 6 points selected, those between go to shares 0.2, 0.4, 0.6 and 0.8.
    for (size_t i = 1; i + 1 < selected.size(); ++i)
        m_points[selected[i]].place = line->pointAt(double(i) / double(selected.size() - 1));
}

void SectionModel::ArrangeOnArc(QPointF centre, bool anticlockwise, int divisions)
{
    const auto line = chord();
    if (!line)
        return;
    const std::vector<int> selected = divide(divisions);
    for (size_t i = 1; i + 1 < selected.size(); ++i)
        m_points[selected[i]].place = pointOnArc(*line, centre, anticlockwise, double(i) / double(selected.size() - 1));
}

QPointF arcCentreNear(const QLineF &chord, QPointF pointer, std::optional<double> radius)
{
    const QPointF normal = unitNormal(chord);
    double distance = QPointF::dotProduct(pointer - chord.center(), normal);
    // With a given radius the pointer only chooses the side. A chord of 6 and a radius of 5 put
    // the centre 4 from its middle; a radius under 3 is too short, and the centre falls on the
    // middle.
    if (radius)
        distance =
            std::copysign(std::sqrt(std::max(0.0, std::pow(*radius, 2) - std::pow(chord.length() / 2, 2))), distance);
    return chord.center() + normal * distance;
}

QPointF pointOnArc(const QLineF &chord, QPointF centre, bool anticlockwise, double share)
{
    const auto direction = [&](QPointF end) {
        return glm::degrees(std::atan2(end.y() - centre.y(), end.x() - centre.x()));
    };
    // Brought into 0 to 360, whichever direction is larger. From (1,0) to (0,1) about the origin
    // it is 90, so half the way turns by 45 anticlockwise, or by -135 the other way round.
    const double sweep = std::fmod(direction(chord.p2()) - direction(chord.p1()) + 360, 360);
    return turned(chord.p1(), centre, share * (anticlockwise ? sweep : sweep - 360));
}
