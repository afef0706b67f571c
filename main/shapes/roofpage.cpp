// The page of a roof: hip or gable, and its ridge, typed or dragged in the plan.

#include "main/shapes/measuredpicture.h"
#include "main/shapes/shapepage.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace
{

enum RoofType { Hip, Gable };

// A hip roof uses both ridge shares. A gable uses just one, ridgeX with direction set and ridgeY
// without, and innerShare() takes the other as 1, so that the ridge runs the full length there.
bool usesRidgeX(const RoofParameter &roof) { return roof.type != Gable || roof.direction; }
bool usesRidgeY(const RoofParameter &roof) { return roof.type != Gable || !roof.direction; }

/// The share of its side that one plane of a gable roof covers.
double slopeShare(const RoofParameter &roof)
{
    // The flat top takes the ridge's share and the two planes split the rest: a ridge of 0.2
    // leaves 0.4 for each. A share above 1 gives 0, not a negative slope.
    return std::max(0.0, 1 - (roof.direction ? roof.ridgeX : roof.ridgeY)) / 2;
}

/// After a change of type or direction, a thickness that would fill the roof gives way to a plain one.
void resetThickness(RoofParameter &roof)
{
    // With a slope share of 0.4, a thickness of 0.5 becomes 0.2, while 0.4 itself stays.
    if (roof.type == Gable && roof.thickness > slopeShare(roof))
        roof.thickness = slopeShare(roof) / 2;
}

// Used while the ridge is typed or dragged. It cuts down to the whole slope share, not to half of
// it as resetThickness() does, so the value follows the ridge without a jump.
void limitThickness(RoofParameter &roof)
{
    if (roof.type == Gable)
        roof.thickness = std::min(roof.thickness, slopeShare(roof));
}

class RoofPicture : public MeasuredPicture
{
public:
    RoofPicture(ShapePage &page, RoofParameter &roof) : m_page(page), m_roof(roof) {}

protected:
    QSizeF measures() const override
    {
        const Vec3 size = glm::abs(m_page.values.placement.scale);
        return {size.x, size.y};
    }
    // The ridge as a centred rectangle in shares of the outline: a ridgeX of 0.4 starts at 0.3 and
    // is 0.4 wide.
    QRectF innerShare() const override
    {
        const double x = usesRidgeX(m_roof) ? m_roof.ridgeX : 1, y = usesRidgeY(m_roof) ? m_roof.ridgeY : 1;
        return {(1 - x) / 2, (1 - y) / 2, x, y};
    }
    Qt::Orientations directions() const override
    {
        return Qt::Orientations().setFlag(Qt::Horizontal, usesRidgeX(m_roof)).setFlag(Qt::Vertical, usesRidgeY(m_roof));
    }
    void startDrag() override { m_atPress = m_roof; }
    /// The ridge stays in the middle, so the opposite end moves as far the other way.
    void drag(Qt::Edges edges, QPointF way) override
    {
        const auto outwards = [&](Qt::Edge low, Qt::Edge high) { return edges & low ? -2 : edges & high ? 2 : 0; };
        // Each step starts again from the roof at the press, so steps don't add up, and a
        // thickness cut by a shorter ridge comes back when the ridge grows again in the same drag.
        m_roof = m_atPress;
        // The factor is 2 because both ends move: with a ridge of 0.4, the right edge moved by
        // 0.1, or the left by -0.1, gives 0.6.
        m_roof.ridgeX = qBound(0.0, m_roof.ridgeX + outwards(Qt::LeftEdge, Qt::RightEdge) * way.x(), 1.0);
        m_roof.ridgeY = qBound(0.0, m_roof.ridgeY + outwards(Qt::TopEdge, Qt::BottomEdge) * way.y(), 1.0);
        limitThickness(m_roof);
        m_page.fields.show();
    }
    void paintBody(QPainter &painter) override
    {
        const QRectF eaves = outer(), ridge = inner();
        const QPolygonF low(eaves), high(ridge);
        painter.setPen(QPen(palette().text(), 1.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        // A polygon made from a rectangle is closed and has five points, so side + 1 is valid for
        // the last side too.
        for (int side = 0; side < 4; ++side) {
            QColor shade = palette().color(QPalette::Dark);
            shade.setAlpha(std::array{16, 60, 40, 28}[side]);
            painter.setBrush(shade);
            painter.drawPolygon(QPolygonF{low[side], low[side + 1], high[side + 1], high[side]});
        }
        painter.setPen(QPen(palette().highlight(), 2.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(high);
        painter.setBrush(palette().base());
        for (int corner = 0; corner < 4 && m_roof.type != Gable; ++corner)
            painter.drawEllipse(high[corner], 3, 3);
    }

private:
    ShapePage &m_page;
    RoofParameter &m_roof;
    RoofParameter m_atPress;
};

} // namespace

void addFields(ShapePage &page, RoofParameter &roof)
{
    FieldSet &fields = page.fields;
    const auto side = [&](bool alongX) {
        // Lengths are divided by this side, so it is kept above zero, and a mirrored, negative
        // scale counts by its size.
        return std::max(1e-3, std::abs(page.values.placement.scale[alongX ? 0 : 1]));
    };
    // The roof holds shares while the fields show lengths: 0.25 of a side of 8 shows 2, and typing
    // 4 stores 0.5. The side is asked for at each call, so a changed size is taken into account.
    const auto shareField = [&](double &share, std::function<double()> whole) {
        return fields.number(
            new LengthEdit, [&, whole] { return share * whole(); },
            [&, whole](double length) {
                share = length / whole();
                limitThickness(roof);
            });
    };
    const auto thickSide = [&, side] { return side(roof.type == Gable && roof.direction); };
    QComboBox *type = fields.list(
        {u"寄せ棟"_s, u"切り妻"_s}, [&] { return roof.type; },
        [&, side](int chosen) {
            roof.type = chosen;
            roof.ridgeX = std::min(roof.ridgeX, 1.0);
            roof.ridgeY = std::min(roof.ridgeY, 1.0);
            // Lengths are compared, not shares: on a roof of 10 by 4 with both shares 0.5, x is 5
            // and y is 2, so direction becomes false and the ridge runs along x.
            const double x = roof.ridgeX * side(true), y = roof.ridgeY * side(false);
            if (chosen == Gable &&
                x != y) // it runs as that of the hip roof did: the other way it would be a flat strip
                roof.direction = y > x;
            // This has to follow the choice of direction, which decides the ridge share that
            // slopeShare() reads.
            resetThickness(roof);
            if (chosen == Gable && roof.thickness == 0)
                roof.thickness = usualThickness(roof, page.values.placement.scale);
        });
    NumberEdit *width = shareField(roof.ridgeX, [side] { return side(true); });
    NumberEdit *depth = shareField(roof.ridgeY, [side] { return side(false); });
    NumberEdit *thickness = shareField(roof.thickness, thickSide);
    QCheckBox *direction = fields.check(u"屋根方向変更"_s, roof.direction, [&] {
        std::swap(roof.ridgeX, roof.ridgeY); // the whole ridge turns, so a sharp one stays sharp
        resetThickness(roof);
    });
    auto *picture = new RoofPicture(page, roof);
    width->setToolTip(u"幅方向の棟の長さ"_s);
    depth->setToolTip(u"奥行方向の棟の長さ"_s);
    // The limits depend on size, type and direction, so they are set anew at each showing. With a
    // side of 10 and a ridge of 0.2, the thickness may reach 4.
    fields.onShow([=, &roof] {
        width->setRange(0, side(true));
        depth->setRange(0, side(false));
        thickness->setRange(0, slopeShare(roof) * thickSide());
        width->setEnabled(usesRidgeX(roof));
        depth->setEnabled(usesRidgeY(roof));
        thickness->setEnabled(roof.type == Gable);
        direction->setEnabled(roof.type == Gable);
        picture->update();
    });

    QGridLayout *grid = fieldGrid();
    addRow(grid, {}, type);
    addRow(grid, u"W"_s, width);
    addRow(grid, u"H"_s, depth);
    addRow(grid, u"厚み"_s, thickness);
    addRow(grid, {}, direction);
    page.addPicture(u"屋根の形"_s, grid, picture);
}
