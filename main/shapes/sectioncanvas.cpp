/*
 * Shows a section outline in a scrollable, zoomable view and turns mouse and keys into edits of
 * the section model. Places are in section units with y upwards; m_middle and m_halfSize define
 * the view, and toPixel() and toPlace() convert with them. The mode says what the mouse does and
 * the drag what a held button moves: a press picks the drag, follow() carries it on and the
 * release ends it. Rotation and arc arrangement take a chord from the model first, show a preview,
 * and change the model only in confirm(). The changed signal repaints the view, so whatever alters
 * the model or the view has to emit it.
 */
#include "main/shapes/sectioncanvas.h"

#include "controls/numberedit.h"
#include "controls/pictures.h"
#include "main/shapes/sectiondrawing.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPainter>
#include <QScrollBar>
#include <cmath>

using namespace Qt::StringLiterals;

namespace
{

constexpr double NarrowestView = 0.0625, WidestView = 64;
constexpr double ReachInPixels = 8;

// In degrees from -180 to 180, anticlockwise from the positive x axis, as y points upwards here.
double direction(QPointF way) { return glm::degrees(std::atan2(way.y(), way.x())); }

} // namespace

SectionCanvas::SectionCanvas(SectionModel &model, const SectionOptions &options) : m_model(model), m_options(options)
{
    setAccessibleName(u"断面"_s);
    // With bars that are always there, the viewport keeps its size, and so its scale, when the
    // ranges change.
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    // Without tracking, no move would arrive while no button is held, and the cursor couldn't show
    // what lies under it.
    viewport()->setMouseTracking(true);
    connect(this, &SectionCanvas::changed, viewport(), qOverload<>(&QWidget::update));
    ShowWholeProfile();
}

double SectionCanvas::pixelsPerUnit() const
{
    // The shorter side of the viewport spans 2 * m_halfSize: 400 pixels and a half size of 2 give
    // 100 pixels per unit. The lower bound of 1 keeps the scale above zero in a collapsed window.
    return std::max(1, std::min(viewport()->width(), viewport()->height())) / (2 * m_halfSize);
}

// The reach stays the same on the screen at any zoom: at 100 pixels per unit it is 0.08.
double SectionCanvas::reach() const { return ReachInPixels / pixelsPerUnit(); }

QPointF SectionCanvas::toPixel(QPointF place) const
{
    const QPointF way = (place - m_middle) * pixelsPerUnit();
    return QRectF(viewport()->rect()).center() + QPointF(way.x(), -way.y());
}

QPointF SectionCanvas::toPlace(QPointF pixel) const
{
    const QPointF way = (pixel - QRectF(viewport()->rect()).center()) / pixelsPerUnit();
    return m_middle + QPointF(way.x(), -way.y());
}

QPointF SectionCanvas::snapped(QPointF place) const
{
    // The edge of the frame is rarely on the grid, and one wants to meet it.
    const auto snap = [step = gridStep()](double value) {
        // With a step of 0.3, 0.95 is less than half a step from the edge and becomes 1, while 0.8
        // goes to the grid at 0.9. The sign is kept, so -0.95 becomes -1.
        return std::abs(std::abs(value) - 1) < step / 2 ? std::copysign(1, value)
                                                        : std::floor(value / step + 0.5) * step;
    };
    return m_options.snap ? QPointF(snap(place.x()), snap(place.y())) : place;
}

QPointF SectionCanvas::shownPlace() const
{
    return m_mode == Mode::ArcCentre ? m_arcCentre : m_model.points()[m_model.current()].place;
}

void SectionCanvas::tell(const QString &text) { QMessageBox::information(this, window()->windowTitle(), text); }

void SectionCanvas::setView(QPointF middle, double halfSize)
{
    // Both values must be set before the scroll bars are updated, as these are computed from them.
    m_middle = middle;
    m_halfSize = halfSize;
    updateScrollBars();
    emit changed();
}

void SectionCanvas::ShowWholeProfile() { setView({}, 1.8 * sectionReach(m_model.section())); }

void SectionCanvas::zoom(QPointF middle, double factor)
{
    // The limit is tested on the present view, not on the one to come: from an extent of 0.07, a
    // halving still goes through to 0.035, and the next one is refused.
    if (factor < 1 && 2 * m_halfSize < NarrowestView)
        tell(u"これ以上拡大できません"_s);
    else if (factor > 1 && 2 * m_halfSize > WidestView)
        tell(u"これ以上縮小できません"_s);
    else
        setView(middle, m_halfSize * factor);
}

/// The bars count grid steps. They reach over the whole section, and always some way beyond the present view.
void SectionCanvas::updateScrollBars()
{
    // Setting range and value makes the bars call scrollContentsBy(), which would move the view
    // again, by whole grid steps. The flag stops that and is reset on leaving.
    const QScopedValueRollback setting(m_settingScroll, true);
    // Bounded before rounding, because a very long section at a fine grid could exceed an int.
    const auto steps = [this](double length) { return qRound(qBound(-1e8, length / gridStep(), 1e8)); };
    const int whole = steps(sectionReach(m_model.section()));
    // The vertical bar counts downwards and y upwards, hence the minus.
    for (const auto &[bar, value] :
         {std::pair(horizontalScrollBar(), steps(m_middle.x())), {verticalScrollBar(), steps(-m_middle.y())}}) {
        // A bar that the user is dragging is left alone, so that its range doesn't change under
        // the hand.
        if (bar->isSliderDown())
            continue;
        // At least 10 steps stay free on either side: with whole at 20 and value at 15, the range
        // is -20 to 25.
        bar->setRange(std::min(-whole, value - 10), std::max(whole, value + 10));
        bar->setPageStep(20);
        bar->setValue(value);
    }
}

void SectionCanvas::scrollContentsBy(int dx, int dy)
{
    if (m_settingScroll)
        return;
    if (m_mode == Mode::Magnify || m_mode == Mode::Reduce)
        setMode(Mode::Edit);
    // Qt passes the old value less the new one: a bar moved 3 steps to the right gives dx = -3 and
    // shifts the middle by +3 steps. Nothing is scrolled as pixels; the view is painted anew.
    setView(m_middle + QPointF(-dx, dy) * gridStep(), m_halfSize);
}

void SectionCanvas::setMode(Mode mode)
{
    if (mode == Mode::Edit && m_mode != mode)
        emit message({});
    m_mode = mode;
    // A change of mode ends any drag, so a later release of the button finds nothing to finish.
    m_drag = Drag::None;
    if (mode == Mode::Magnify || mode == Mode::Reduce)
        viewport()->setCursor(
            QCursor(Pictures::icon(mode == Mode::Magnify ? u"view/zoom-in"_s : u"view/zoom-out"_s).pixmap(24), 10, 10));
    else
        viewport()->setCursor(mode == Mode::Edit ? Qt::ArrowCursor : Qt::CrossCursor);
    emit changed();
}

bool SectionCanvas::takeChord()
{
    // Without a chord, or with one of no length, m_chord ends up null and the callers stop before
    // they change the mode. Only the second case is reported here.
    const auto chord = m_model.chord();
    if (chord && chord->isNull())
        tell(u"始点と終点が同じ座標です"_s);
    m_chord = chord.value_or(QLineF());
    return !m_chord.isNull();
}

void SectionCanvas::beginFreeRotation()
{
    if (!takeChord())
        return;
    m_turn = 0;
    setMode(Mode::FreeRotate);
    emit message(u"回転:移動した位置を軸に回転。ﾀﾞﾌﾞﾙｸﾘｯｸで確定"_s);
}

std::optional<double> SectionCanvas::arcRadius() const
{
    // No value means that the centre can be chosen freely; otherwise the radius is fixed.
    return m_options.arcByCentre ? std::nullopt : std::optional(m_options.radius);
}

void SectionCanvas::BeginArcArrangement()
{
    if (!takeChord())
        return;
    // A circle through both ends needs a radius of at least half the chord: for a length of 2, at
    // least 1. The small allowance lets an exact half circle pass despite rounding.
    if (arcRadius() && *arcRadius() < m_chord.length() / 2 - 1e-9)
        return tell(u"半径の値が不正です"_s);
    // The centre starts on the upper side of the chord. For a vertical chord, a point straight
    // above the middle would lie on the line itself, and the tiny shift to the left puts it on one
    // side.
    m_arcCentre =
        arcRadius() ? arcCentreNear(m_chord, m_chord.center() + QPointF(-1e-6, 1), arcRadius()) : m_chord.center();
    setMode(Mode::ArcCentre);
    emit message(u"円の中心となる点を指定してください。ﾀﾞﾌﾞﾙｸﾘｯｸで確定"_s);
}

bool SectionCanvas::confirm()
{
    // False tells the double click that there was nothing to confirm, and it then counts as a
    // press.
    if (m_mode != Mode::FreeRotate && m_mode != Mode::ArcCentre)
        return false;
    m_model.SaveUndoCopy();
    if (m_mode == Mode::FreeRotate)
        m_model.Shp_Rotate(m_turn);
    else
        m_model.ArrangeOnArc(arcCentreNear(m_chord, m_arcCentre, arcRadius()), m_options.anticlockwise,
                             m_options.wantedDivisions());
    setMode(Mode::Edit);
    return true;
}

void SectionCanvas::deletePoints(bool keepUndo)
{
    if (!m_model.canDelete())
        return tell(u"指定された点は削除出来ません。"_s);
    if (QMessageBox::question(this, u"編集"_s, u"指定された点を削除します。よろしいですか。"_s,
                              QMessageBox::Ok | QMessageBox::Cancel, QMessageBox::Ok) != QMessageBox::Ok)
        return;
    if (keepUndo)
        m_model.SaveUndoCopy();
    m_model.deletePoints();
    emit changed();
}

void SectionCanvas::pressToEdit(QPointF place, Qt::KeyboardModifiers keys)
{
    // Saved before it is known what the press will do, because a drag changes the model step by
    // step and the state before it would be lost.
    m_model.SaveUndoCopy();
    const int point = m_model.HitPoint(place, reach());
    if (point < 0) {
        m_model.selectAll(false);
        const int segment = m_model.HitSegment(place, reach());
        if (segment < 0) {
            m_drag = Drag::Band;
            if (m_options.addMode)
                emit message(u"点を追加するには、断面の線の上をクリックしてください"_s);
        } else if (m_options.addMode && m_model.count() < SectionModel::MostPoints) {
            emit message({});
            // The new point can be dragged by the same press.
            m_model.InsertPoint(segment, place);
            m_drag = Drag::Point;
        }
    } else if (keys & Qt::ShiftModifier) {
        m_model.extendSelection(point);
    } else if (keys & Qt::ControlModifier) {
        m_model.toggleSelection(point);
    } else {
        // A selected point takes the whole selection along; any other drops the selection and
        // moves alone.
        m_drag = m_model.points()[point].selected ? Drag::Selection : Drag::Point;
        if (m_drag == Drag::Point)
            m_model.selectAll(false);
        m_model.setCurrent(point);
    }
    // Read last, when the pressed or inserted point is the current one. A drop outside the view
    // puts the point back here.
    m_dragStart = shownPlace();
}

void SectionCanvas::mousePressEvent(QMouseEvent *event)
{
    const bool picksZoom = m_mode == Mode::Magnify || m_mode == Mode::Reduce;
    if (event->button() != Qt::LeftButton) {
        // Another button calls off a zoom pick or a band.
        if (picksZoom || m_drag == Drag::Band)
            setMode(Mode::Edit);
        return;
    }
    m_press = m_pointer = toPlace(event->position());
    m_moved = false;
    if (picksZoom)
        m_drag = Drag::Band;
    else if (m_mode == Mode::Edit)
        pressToEdit(m_press, event->modifiers());
    else
        follow(event->position());
    emit changed();
}

/// A click that only selects a point must not pull it onto the grid, so a drag begins after a few pixels.
void SectionCanvas::follow(QPointF pixel)
{
    m_pointer = toPlace(pixel);
    // Once the distance is reached the drag goes on, even if the pointer comes back to its start.
    m_moved = m_moved || (pixel - toPixel(m_press)).manhattanLength() >= QApplication::startDragDistance();
    if (m_mode == Mode::ArcCentre) {
        m_arcCentre = arcCentreNear(m_chord, m_pointer, arcRadius());
    } else if (m_mode == Mode::FreeRotate) { // the handle's two ends count alike
        // The remainder lies between -90 and 90, so a handle at 170 degrees to the chord turns it
        // by -10 and not by 170.
        m_turn = std::remainder(direction(m_pointer - m_chord.center()) - direction(m_chord.p2() - m_chord.p1()), 180);
        emit message(u"角度"_s + numberText(m_turn, 1));
    } else if (m_mode != Mode::Edit) { // the band of a zoom is square
        const QPointF way = m_pointer - m_press;
        // The shorter side counts for both, with the directions kept: a way of 0.5 by -0.3 gives a
        // band of 0.3 by -0.3.
        const double side = std::min(std::abs(way.x()), std::abs(way.y()));
        m_pointer = m_press + QPointF(std::copysign(side, way.x()), std::copysign(side, way.y()));
    } else if (m_moved && m_drag == Drag::Point) {
        m_model.moveCurrent(snapped(m_pointer));
    } else if (m_moved && m_drag == Drag::Selection) {
        m_model.moveSelection(snapped(m_pointer));
    }
}

void SectionCanvas::mouseMoveEvent(QMouseEvent *event)
{
    if (m_drag != Drag::None || m_mode == Mode::ArcCentre || m_mode == Mode::FreeRotate) {
        follow(event->position());
        emit changed();
    } else if (m_mode == Mode::Edit) {
        const QPointF place = toPlace(event->position());
        const bool inserts = m_options.addMode && m_model.HitSegment(place, reach()) >= 0;
        viewport()->setCursor(m_model.HitPoint(place, reach()) >= 0 ? Qt::SizeAllCursor
                              : inserts                             ? Qt::CrossCursor
                                                                    : Qt::ArrowCursor);
    }
}

void SectionCanvas::endZoomPick(QPointF place)
{
    // Read before setMode() below, which puts the mode back to Edit.
    const bool reduces = m_mode == Mode::Reduce;
    const double side = std::abs(m_pointer.x() - m_press.x());
    setMode(Mode::Edit);
    // Reducing doubles the extent even after a drag, and a plain click halves it. Only a band
    // drawn to magnify sets the extent: one of 0.4 gives a half size of 0.2.
    if (reduces || !m_moved)
        zoom(place, reduces ? 2 : 0.5);
    else if (side < NarrowestView)
        tell(u"これ以上拡大できません"_s);
    else
        setView((m_press + m_pointer) / 2, side / 2);
}

void SectionCanvas::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || m_drag == Drag::None)
        return;
    follow(event->position());
    // Cleared only after the last follow(), which still needs to know what is being dragged.
    const Drag drag = std::exchange(m_drag, Drag::None);
    if (m_mode != Mode::Edit) {
        endZoomPick(toPlace(event->position()));
    } else if (drag == Drag::Band) {
        m_model.selectInside(QRectF(m_press, m_pointer));
    } else if (drag == Drag::Point && !viewport()->rect().adjusted(1, 1, 0, 0).contains(event->position().toPoint())) {
        // A single point let go outside the viewport returns to its start. The change is signalled
        // before the message, so the point is seen back in place while the box is open.
        m_model.moveCurrent(m_dragStart);
        emit changed();
        tell(u"指定された座標は不正です。"_s);
    }
    // Not done during the drag; the section may now reach further than the bars do.
    updateScrollBars();
    emit changed();
}

void SectionCanvas::mouseDoubleClickEvent(QMouseEvent *event)
{
    // Qt sends this event in place of the second press, so unless it confirms something it has to
    // act as one; otherwise two quick clicks would lose the second.
    if (event->button() != Qt::LeftButton || !confirm())
        mousePressEvent(event);
}

void SectionCanvas::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    // Opposite keys share an axis, with up as positive y. With Shift, right and down give +1 and
    // go to the next point, left and up give -1.
    const QPointF way((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Up) - (key == Qt::Key_Down));
    if (m_mode != Mode::Edit || m_drag != Drag::None)
        return event->ignore();
    if (!way.isNull() && event->modifiers() & Qt::ShiftModifier)
        m_model.setCurrent(m_model.current() + int(way.x() - way.y()));
    else if (!way.isNull())
        m_model.moveCurrent(shownPlace() + way * (event->modifiers() & Qt::ControlModifier ? 0.01 : 0.05));
    else if (key == Qt::Key_Space)
        m_model.ToggleSmooth();
    else if (key == Qt::Key_Delete)
        deletePoints(false);
    else
        return event->ignore();
    emit changed();
}

void SectionCanvas::paintGrid(QPainter &painter) const
{
    const QRect area = viewport()->rect();
    const QPointF origin = toPixel({});
    const double step = gridStep() * pixelsPerUnit();
    const QColor faint = palette().color(QPalette::Window).darker(103), axis = palette().color(QPalette::Mid);
    painter.fillRect(area, palette().base());
    // The remainder places the first line at the view's edge or up to one step before it, in line
    // with the origin. Lines less than 2 pixels apart are left out, as they would fill the ground.
    for (double x = std::fmod(origin.x(), step); step >= 2 && x < area.width(); x += step)
        painter.fillRect(QRectF(std::floor(x), 0, 1, area.height()), faint);
    for (double y = std::fmod(origin.y(), step); step >= 2 && y < area.height(); y += step)
        painter.fillRect(QRectF(0, std::floor(y), area.width(), 1), faint);
    // Cutting with the area leaves nothing to draw when the axis is out of view.
    painter.fillRect(QRectF(std::floor(origin.x()) - 1, 0, 2, area.height()) & area, axis);
    painter.fillRect(QRectF(0, std::floor(origin.y()) - 1, area.width(), 2) & area, axis);
}

/// The band, or what the rotation or the arc would make of the selection.
void SectionCanvas::paintGuides(QPainter &painter) const
{
    const QColor accent = palette().color(QPalette::Active, QPalette::Highlight);
    const auto paintCross = [&](QPointF place, double arm) {
        for (const QPointF way : {QPointF(arm, 0), QPointF(0, arm)})
            painter.drawLine(toPixel(place) - way, toPixel(place) + way);
    };
    painter.setPen(QPen(accent, 1.2));
    painter.setBrush(Qt::NoBrush);
    QPolygonF ghost;
    if (m_drag == Drag::Band && m_moved) {
        painter.setBrush(QColor(accent.red(), accent.green(), accent.blue(), 24));
        painter.drawRect(QRectF(toPixel(m_press), toPixel(m_pointer)));
    } else if (m_mode == Mode::ArcCentre) {
        const QPointF centre = arcCentreNear(m_chord, m_arcCentre, arcRadius());
        for (int i = 0; i <= 96; ++i)
            ghost << toPixel(pointOnArc(m_chord, centre, m_options.anticlockwise, i / 96.0));
        paintCross(centre, 8);
        // With a fixed radius there are two possible centres, mirrored at the middle of the chord;
        // the small cross marks the other one.
        if (arcRadius())
            paintCross(2 * m_chord.center() - centre, 4);
    } else if (m_mode == Mode::FreeRotate) {
        // The turn is tried on a copy, so the model stays untouched until confirm().
        SectionModel turned = m_model;
        turned.Shp_Rotate(m_turn);
        for (int i : turned.selection())
            ghost << toPixel(turned.points()[i].place);
        const QLineF chord = turned.chord().value_or(m_chord);
        // The handle reaches a fifth of the chord beyond either end, which keeps its ring clear of
        // the end point.
        painter.drawEllipse(toPixel(chord.pointAt(1.2)), 5, 5);
        painter.drawLine(toPixel(chord.pointAt(-0.2)), toPixel(chord.pointAt(1.2)));
    }
    painter.setPen(QPen(accent, 1.8));
    painter.drawPolyline(ghost);
}

void SectionCanvas::paintEvent(QPaintEvent *)
{
    QPainter painter(viewport());
    // Painted before antialiasing is switched on, so that the one-pixel grid lines stay sharp.
    paintGrid(painter);
    painter.setRenderHint(QPainter::Antialiasing);
    const auto &points = m_model.points();
    QPolygonF line;
    for (const SectionModel::Point &point : points)
        line << toPixel(point.place);
    paintSectionLine(painter, line, false, palette());
    for (const bool marked : {false, true}) // the marked ones lie on top
        for (int i = 0; i < m_model.count(); ++i)
            if (marked == (points[i].selected || i == m_model.current()))
                paintPointMark(painter, line[i], points[i].smooth,
                               marked ? SelectedPointColour : palette().color(QPalette::Text));
    paintGuides(painter);
}
