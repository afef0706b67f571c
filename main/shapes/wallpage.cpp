// The page of a wall: its one opening, typed or dragged in the elevation.

#include "main/shapes/measuredpicture.h"
#include "main/shapes/shapepage.h"

#include <QCheckBox>
#include <QComboBox>
#include <QMessageBox>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace
{

QRectF shareOf(const WallOpening &hole)
{
    // Holes count from the bottom of the wall, the picture from its top: sill 0.3 and head 0.8
    // become 0.7 and 0.2.
    return {QPointF(hole.left, 1 - hole.head), QPointF(hole.right, 1 - hole.sill)};
}

/// The opening stays inside the wall when it grows.
void keepInside(WallParameter &wall)
{
    wall.openingLeft = std::min(wall.openingLeft, 1 - wall.openingWidth);
    if (wall.opening == WindowOpening)
        wall.openingSill = std::min(wall.openingSill, 1 - wall.openingHeight);
}

/// A first opening gets a usual size; between door and window the top stays where it is.
void changeOpening(WallParameter &wall, int opening)
{
    const int former = std::exchange(wall.opening, opening);
    // Without an opening the sizes stay in the wall, so they are there when one is chosen again.
    if (opening == NoOpening)
        return;
    double &height = wall.openingHeight, &sill = wall.openingSill;
    if (wall.openingWidth <= 0 || wall.openingWidth > 1) {
        wall.openingWidth = 0.5;
        wall.openingLeft = 0.25;
    }
    if (height <= 0 || height > 1)
        height = opening == DoorOpening ? 2.0 / 3 : 0.5;
    // A window with sill 0.25 and height 0.5 becomes a door 0.75 high. The sill is kept, so that
    // changing back gives 0.75 - 0.25 = 0.5 again.
    if (opening == DoorOpening && former == WindowOpening && sill + height < 1)
        height += sill;
    // Comes before the height is cut, which needs a usable sill: a first door 2/3 high gets 1/6
    // and becomes a window 1/2 high with the same top.
    if (opening == WindowOpening && (sill + height > 1 || sill == 0))
        sill = (1 - height) / 2;
    if (opening == WindowOpening && former == DoorOpening && height > sill)
        height -= sill;
    keepInside(wall);
}

/// Moves one end of a stretch within 0 to 1, or both.
void dragStretch(double &from, double &length, bool low, bool high, double way)
{
    const double to = from + length;
    // With both ends the stretch moves whole and stops at 1 - length; the lower end alone stops at
    // the upper one. From 0.2 with length 0.3, a way of 0.7 leads to 0.7, or to 0.5 with length 0.
    if (low)
        from = qBound(0.0, from + way, high ? std::max(0.0, 1 - length) : to);
    // When both ends move, the length stays. The max keeps the limits of qBound in order where the
    // stretch starts beyond 1.
    if (low != high)
        length = (high ? qBound(from, to + way, std::max(from, 1.0)) : to) - from;
}

QString faultOf(const WallParameter &wall, const std::vector<WallOpening> &others)
{
    if (wall.opening == NoOpening)
        return {};
    if (wall.openingWidth >= 1 - 1e-6 && wall.openingHeight >= 1 - 1e-6)
        return u"穴の大きさは、壁の大きさと同じにはできません。"_s;
    const WallOpening own = openingOf(wall);
    constexpr double Touch = 1e-6; // doors that had to move closer together
    // Heights are not compared, so a window above a door counts as overlapping too.
    for (const WallOpening &other : others)
        if (own.right > other.left + Touch && other.right > own.left + Touch)
            return u"開口部は、他の開口部と重ねたり、\nその上下に置いたりできません。"_s;
    return {};
}

// Draws the wall's elevation and turns drags into shares in m_wall, the same object that the
// page's fields edit. Both references must outlive it.
class WallPicture : public MeasuredPicture
{
public:
    WallPicture(ShapePage &page, WallParameter &wall) : m_page(page), m_wall(wall) {}

protected:
    QSizeF measures() const override
    {
        const Vec3 size = glm::abs(m_page.values.placement.scale);
        return {size.x, size.z};
    }
    QRectF innerShare() const override { return shareOf(openingOf(m_wall)); }
    Qt::Orientations directions() const override
    {
        return m_wall.opening == NoOpening ? Qt::Orientations() : Qt::Horizontal | Qt::Vertical;
    }
    Qt::Edges edgesAt(QPointF position) const override
    {
        Qt::Edges edges = MeasuredPicture::edgesAt(position);
        if (m_wall.opening == DoorOpening)
            edges.setFlag(Qt::BottomEdge, false);
        // No edge but inside the opening means all edges, which drag() takes as moving it whole.
        return !edges && directions() && inner().contains(position) ? AllEdges : edges;
    }
    void startDrag() override { m_atPress = m_wall; }
    void drag(Qt::Edges edges, QPointF way) override
    {
        // Each step starts again from the state at the press, so `way` counts from there and
        // limits reached in between leave no trace. `wall` refers to m_wall, not to the copy.
        WallParameter &wall = m_wall = m_atPress;
        dragStretch(wall.openingLeft, wall.openingWidth, edges & Qt::LeftEdge, edges & Qt::RightEdge, way.x());
        // The picture's y grows downwards, hence -way.y(). A door has no sill to move, so dragging
        // it whole only shifts it sideways.
        if (wall.opening == WindowOpening)
            dragStretch(wall.openingSill, wall.openingHeight, edges & Qt::BottomEdge, edges & Qt::TopEdge, -way.y());
        else if (edges != AllEdges && edges & Qt::TopEdge)
            wall.openingHeight = qBound(0.0, wall.openingHeight - way.y(), 1.0);
        m_page.fields.show();
    }
    void paintBody(QPainter &painter) override
    {
        painter.fillRect(outer(), palette().window());
        painter.setPen(QPen(palette().text(), 1.2));
        painter.setBrush(QBrush(palette().color(QPalette::Mid), Qt::DiagCrossPattern));
        painter.drawRect(outer());
        painter.setBrush(palette().base());
        const QTransform toPicture(outer().width(), 0, 0, outer().height(), outer().left(), outer().top());
        for (const WallOpening &other : m_page.shape.otherOpenings())
            painter.drawRect(toPicture.mapRect(shareOf(other)));
        if (m_wall.opening == NoOpening)
            return;
        painter.setPen(QPen(palette().highlight(), 1.8, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        painter.drawRect(inner());
    }

private:
    ShapePage &m_page;
    WallParameter &m_wall;
    WallParameter m_atPress;
};

} // namespace

void addFields(ShapePage &page, WallParameter &wall)
{
    const struct {
        QString caption, tip;
        double WallParameter::*share;
        int axis;
        double WallParameter::*taken; // of the wall's side by the opening itself
        int fromOpening;
    } measures[] = {
        {u"W"_s, u"開口部の幅"_s, &WallParameter::openingWidth, 0, nullptr, DoorOpening},
        {u"H"_s, u"開口部の高さ"_s, &WallParameter::openingHeight, 2, nullptr, DoorOpening},
        {u"L"_s, u"壁の左端からの距離"_s, &WallParameter::openingLeft, 0, &WallParameter::openingWidth, DoorOpening},
        {u"D"_s, u"壁の下端からの高さ"_s, &WallParameter::openingSill, 2, &WallParameter::openingHeight, WindowOpening},
    };
    FieldSet &fields = page.fields;
    QGridLayout *grid = fieldGrid();
    // The entries stand in the order of OpeningKind, since their number is stored as the kind.
    addRow(grid, {},
           fields.list(
               {u"開口部なし"_s, u"ドア開口"_s, u"窓開口"_s}, [&] { return wall.opening; },
               [&](int opening) { changeOpening(wall, opening); }));
    for (const auto &measure : measures) {
        // The lambdas outlive this function, so the axis is copied from the local table. The lower
        // limit keeps a flat wall from dividing by zero.
        const auto side = [&, axis = measure.axis] {
            return std::max(1e-3, std::abs(page.values.placement.scale[axis]));
        };
        double &share = wall.*measure.share;
        NumberEdit *edit = fields.number(
            new LengthEdit, [&, side] { return share * side(); },
            [&, side](double length) {
                share = length / side();
                keepInside(wall);
            });
        // With a wall 4000 wide and an opening width of 0.2, the left distance may go up to 3200.
        // Enabling relies on the order of OpeningKind: the sill needs a window.
        fields.onShow([=, &wall] {
            edit->setRange(0, side() * (measure.taken ? std::max(0.0, 1 - wall.*measure.taken) : 1));
            edit->setEnabled(wall.opening >= measure.fromOpening);
        });
        edit->setToolTip(measure.tip);
        addRow(grid, measure.caption, edit);
    }
    addRow(grid, {}, fields.check(u"断面"_s, wall.closed));
    addRow(grid, {}, fields.check(u"内壁のオフセット"_s, wall.innerOffset));

    auto *picture = new WallPicture(page, wall);
    fields.onShow([picture] { picture->update(); });
    page.addPicture(u"開口部"_s, grid, picture);
    page.acceptsValues = [&] {
        const QString fault = faultOf(wall, page.shape.otherOpenings());
        if (!fault.isEmpty())
            QMessageBox::warning(page.dialog, page.dialog->windowTitle(), fault);
        return fault.isEmpty();
    };
}
