// The pages of the round kinds, of those with a section, and of the polyhedron.

#include "main/shapes/shapepage.h"

#include "controls/angledial.h"
#include "controls/commandbutton.h"
#include "engine/scene.h"
#include "main/foundation/state.h"
#include "main/shapes/routeeditor.h"
#include "main/shapes/sectiondrawing.h"
#include "main/shapes/sectioneditor.h"
#include "main/shapes/shapesample.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QGroupBox>
#include <QMessageBox>
#include <QPainter>
#include <QPushButton>
#include <cmath>

using namespace Qt::StringLiterals;

namespace
{

/// A range of angles that is built of straight pieces.
struct Arc {
    // References into the page's values: a copy of an Arc kept by a callback still edits the same
    // angles, so the values must outlive the fields and dials.
    double &start, &end;
    int &divisions;
    int fewest, most;
    const bool &closed;
    AngleDial::Closing closing = AngleDial::Closing::ToCentre;
    QString divisionsCaption = u"分割"_s;
    bool latitudes = false;

    // The angle must be this arc's own start or end. Normalizing may change the other one too, or
    // swap the two, so both have to be shown anew.
    void set(double &angle, double degrees) const
    {
        angle = degrees;
        (latitudes ? NormalizeVerticalAngles : NormalizeHorizontalAngles)(start, end);
    }
};

AngleDial *arcDial(FieldSet &fields, const Arc &arc)
{
    auto *dial = new AngleDial(arc.latitudes ? AngleDial::Form::HalfCircle : AngleDial::Form::Circle, 2);
    dial->setFixedSize(96, 96);
    fields.onShow([=] {
        dial->setAngle(arc.start, arc.latitudes); // the dial runs anticlockwise, latitudes downwards
        dial->setAngle(arc.end, !arc.latitudes);
        dial->setPieces(arc.divisions, arc.closed ? arc.closing : AngleDial::Closing::None);
    });
    QObject::connect(dial, &AngleDial::angleEdited, [=, &fields](double degrees, int hand) {
        // On the half circle the hand's number doesn't count; what lies at or below the middle of
        // the arc moves the end. With 90 and -90, a drag to 30 moves the start.
        const bool isEnd = arc.latitudes ? (arc.start + arc.end) / 2 >= degrees : hand == 1;
        arc.set(isEnd ? arc.end : arc.start, degrees);
        fields.show();
    });
    return dial;
}

/// The dial, and beside it a grid to which the caller may add more.
QGridLayout *addArc(ShapePage &page, QBoxLayout *band, const QString &title, const Arc &arc)
{
    const auto angleField = [&](double &angle) {
        // The arc is copied, as the caller's is a temporary; the angle is reached by reference, in
        // the values themselves.
        return page.fields.angle([&] { return angle; }, [&, arc](double degrees) { arc.set(angle, degrees); });
    };
    NumberEdit *end = angleField(arc.end);
    // The end may be typed up to a full turn beyond the start: as far as 450 for a start of 90,
    // and still up to 360 for one of -90.
    page.fields.onShow([=] { end->setRange(-360, arc.latitudes ? 360 : std::max(360.0, arc.start + 360)); });
    QGridLayout *grid = fieldGrid();
    addRow(grid, u"始角"_s, angleField(arc.start));
    addRow(grid, u"終角"_s, end);
    addRow(grid, arc.divisionsCaption, page.fields.count(arc.divisions, arc.fewest, arc.most));
    auto *row = new QHBoxLayout;
    row->setSpacing(12);
    row->addWidget(arcDial(page.fields, arc), 0, Qt::AlignTop);
    row->addLayout(grid, 1);
    band->addWidget(framed(title, row), 1);
    return grid;
}

QGridLayout *addFrame(QBoxLayout *band, const QString &title)
{
    QGridLayout *grid = fieldGrid();
    band->addWidget(framed(title, grid), 1);
    return grid;
}

void addClosedOption(ShapePage &page, QGridLayout *grid, bool &closed)
{
    addRow(grid, u"断面"_s, page.fields.either(u"無し"_s, u"有り"_s, closed));
}

// Keeps references only, so section and flag must outlive it; it repaints when the page's fields
// are shown again.
class SectionPicture : public QWidget
{
public:
    SectionPicture(const Section &section, const bool &closed) : m_section(section), m_closed(closed)
    {
        setFixedSize(128, 128);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        paintSheet(painter, *this);
        // The 1.2 leaves a rim: what lies at sectionReach comes to 53 of the 64 pixels between
        // centre and edge.
        const double half = width() / 2.0, scale = half / (1.2 * sectionReach(m_section));
        painter.translate(half, half);
        painter.setPen(palette().color(QPalette::Midlight));
        painter.drawLines(QList{QLineF(1 - half, 0, half - 1, 0), QLineF(0, 1 - half, 0, half - 1)});
        QPolygonF line;
        for (const SectionPoint &point : m_section)
            line << QPointF(point.point.x, -point.point.y) * scale;
        paintSectionLine(painter, line, m_closed, palette());
    }

private:
    const Section &m_section;
    const bool &m_closed;
};

void editSection(ShapePage &page, Section &section)
{
    // The editor gets the shape's size from the values, so it doesn't open while a number is
    // refused.
    if (!checkNumbers(page.dialog))
        return;
    const Vec3 half = glm::abs(page.values.placement.scale) / 2.0;
    // The section of a revolve spans x and z of the size, that of the other kinds x and y.
    const bool upright = std::holds_alternative<RevolveParameter>(page.values.parameters);
    auto *editor = new Mdl_EditForm(section, Vec2{half.x, upright ? half.z : half.y}, page.preview, page.dialog);
    // show() returns at once; the page catches up when the editor closes, by OK or cancel.
    QObject::connect(editor, &QDialog::finished, page.dialog, [&page] { page.fields.show(); });
    editor->show();
}

QGridLayout *addSection(ShapePage &page, QBoxLayout *band, Section &section, bool &closed)
{
    auto *picture = new SectionPicture(section, closed);
    page.fields.onShow([picture] { picture->update(); });
    QGridLayout *grid = fieldGrid();
    addClosedOption(page, grid, closed);
    addRow(grid, {}, commandButton(u"断面編集"_s, [&] { editSection(page, section); }));
    grid->setColumnStretch(1, 0);
    auto *row = new QHBoxLayout;
    row->setSpacing(12);
    row->addWidget(picture);
    row->addLayout(grid);
    row->addStretch(1);
    band->addWidget(framed(u"断面形状"_s, row), 1);
    return grid;
}

/// In whatever pane the shape was drawn: from its first path on, the height of the section is one in the part.
void standUpright(SweepParameter &sweep, const Placement &placement)
{
    // The defaults of a fresh parameter serve as directions in the part; the rotation of the
    // placement then carries them into the shape's own frame.
    const SweepParameter inPart;
    sweep.right = inPart.right;
    sweep.up = inPart.up;
    for (Vec3 *direction : {&sweep.right, &sweep.up})
        Qmi_GetRotatedVector(placement.rotation, *direction, true);
}

void editRoute(ShapePage &page, SweepParameter &sweep)
{
    if (!checkNumbers(page.dialog))
        return;
    page.preview(); // the panes must show the body where its path is drawn
    // Each call starts from the copy made at opening, so edits don't pile up: if the path first
    // stops following the size and later follows it again, right and up are as before.
    const auto take = [&page, &sweep, atOpening = sweep](const SweepPath &edited) {
        sweep = atOpening;
        // Tested against the old path, hence before the new one is stored: the directions turn
        // only at the step from a path that follows the size to one that doesn't.
        if (sweep.standsUpright() && followsSize(sweep.path) && !followsSize(edited))
            standUpright(sweep, page.values.placement);
        sweep.path = edited;
    };
    // Belongs to the dialog's parent, as the dialog itself is hidden meanwhile; it comes back
    // after OK and cancel alike.
    auto *editor = new Mdl_RouteForm(page.shape, sweep.path, take, page.preview, page.dialog->parentWidget());
    QObject::connect(editor, &QDialog::finished, page.dialog, [&page] {
        page.fields.show();
        page.dialog->show();
    });
    page.dialog->setGeometry(page.dialog->geometry()); // so that it comes back to this place
    page.dialog->hide();
    editor->show();
}

} // namespace

QHBoxLayout *ShapePage::addBand()
{
    auto *band = new QHBoxLayout;
    layout->addLayout(band);
    return band;
}

void ShapePage::addPicture(const QString &title, QGridLayout *grid, QWidget *picture)
{
    auto *row = new QHBoxLayout;
    row->setSpacing(12);
    row->addLayout(grid);
    row->addWidget(picture, 1);
    layout->addWidget(framed(title, row));
}

// fmod keeps the sign, so -400 becomes -40. It also makes 0 of 360, which is why equal angles get
// a turn added: 0 and 360 come out unchanged, and so do 90 and 450. A start of -350 and an end of
// 350 are 700 apart, so the end becomes -10.
void NormalizeHorizontalAngles(double &start, double &end)
{
    start = std::fmod(std::nearbyint(start), 360);
    end = std::fmod(std::nearbyint(end), 360);
    if (end - start > 360)
        end -= 360;
    if (end == start)
        end += 360;
}

// The swap lets the angles be entered in either order: -100 and 30 become 30 and -100, and then 30
// and -90.
void NormalizeVerticalAngles(double &start, double &end)
{
    if (start < end)
        std::swap(start, end);
    start = std::min(start, 90.0);
    end = std::max(end, -90.0);
}

void addFields(ShapePage &page, PolyhedronParameter &polyhedron)
{
    auto *row = new QHBoxLayout;
    row->setSpacing(16);
    row->addWidget(page.fields.check(u"スムーズ化"_s, polyhedron.flags.smooth));
    row->addWidget(page.fields.check(u"裏向き面を表示しない"_s, polyhedron.flags.hideBackFaces));
    row->addStretch();
    if (g_DevMode)
        row->addWidget(commandButton(u"面を反転"_s, [&] {
            // Only a flag among the values; no polygon is touched here.
            page.values.turnedInsideOut = !page.values.turnedInsideOut;
            page.fields.show();
        }));
    page.addBand()->addWidget(framed(u"面"_s, row));
}

void addFields(ShapePage &page, SphereParameter &p)
{
    QBoxLayout *band = page.addBand();
    addArc(page, band, u"縦断面"_s,
           {.start = p.verticalStart,
            .end = p.verticalEnd,
            .divisions = p.verticalDivisions,
            .fewest = 2,
            .most = 50,
            .closed = p.closed,
            .latitudes = true});
    // Both arcs share the one closed flag, so both dials change their closing lines with it.
    addArc(page, band, u"横断面"_s, {p.horizontalStart, p.horizontalEnd, p.horizontalDivisions, 2, 80, p.closed});
    addRow(addFrame(page.addBand(), u"断面"_s), {}, page.fields.either(u"無し"_s, u"有り"_s, p.closed));
}

void addFields(ShapePage &page, CylinderParameter &p)
{
    QBoxLayout *band = page.addBand();
    addArc(page, band, u"回転方向"_s,
           {p.start, p.end, p.divisions, 3, 80, p.closed, AngleDial::Closing::ToCentre, u"分割数"_s});
    QGridLayout *grid = addFrame(band, u"形"_s);
    addRow(grid, u"上面半径比率"_s, page.fields.percent(p.topRatio));
    addClosedOption(page, grid, p.closed);
}

void addFields(ShapePage &page, PoleParameter &p)
{
    QGridLayout *grid = addFrame(page.addBand(), u"形"_s);
    NumberEdit *corners = page.fields.count(p.corners, 3, 100);
    addRow(grid, u"角数"_s, corners);
    addRow(grid, u"上面比率"_s, page.fields.percent(p.topRatio));
    addClosedOption(page, grid, p.closed);
    // Runs before the numbers are taken and therefore reads the field's text: a 2 is stopped here,
    // with a message of its own instead of the general range warning.
    page.acceptsTexts = [corners](bool closing) {
        if (checkedNumber(corners->text(), 0, 0, 100).value >= 3)
            return true;
        // Not modified while the message has the focus, so that the range warning doesn't come on top of it.
        corners->setModified(false);
        QMessageBox::warning(corners->window(), u"確認"_s,
                             closing ? u"角数は３以上を指定して下さい"_s : u"角数は3以上を指定して下さい"_s);
        // Takes back the setModified(false) above, now that the message is gone; with the text
        // selected, the user can type over it.
        corners->setModified(true);
        corners->setFocus();
        corners->selectAll();
        return false;
    };
}

void addFields(ShapePage &page, RingParameter &p)
{
    QBoxLayout *band = page.addBand();
    // In the dials the section closes along the chord between its ends, while the way around shows
    // no closing line, although both obey p.closed.
    addArc(page, band, u"断面方向"_s,
           {p.sectionStart, p.sectionEnd, p.sectionDivisions, 3, 40, p.closed, AngleDial::Closing::Chord});
    addArc(page, band, u"回転方向"_s,
           {p.rotationStart, p.rotationEnd, p.rotationDivisions, 3, 80, p.closed, AngleDial::Closing::None});
    QGridLayout *grid = addFrame(page.addBand(), u"形"_s);
    addRow(grid, u"内径比率"_s, page.fields.percent(p.innerRatio));
    addClosedOption(page, grid, p.closed);
}

void addFields(ShapePage &page, RevolveParameter &p)
{
    QBoxLayout *band = page.addBand();
    addSection(page, band, p.section, p.closed);
    // addArc hands back its grid so that the smoothing switch can stand below the divisions.
    QGridLayout *grid = addArc(page, band, u"回転方向"_s,
                               {p.start, p.end, p.divisions, 2, 80, p.closed, AngleDial::Closing::None, u"分割数"_s});
    addRow(grid, u"ｽﾑｰｼﾞﾝｸﾞﾌﾗｸﾞ"_s, page.fields.either(u"OFF"_s, u"ON"_s, p.smoothTurn));
}

void addFields(ShapePage &page, PullParameter &p) { addSection(page, page.addBand(), p.section, p.closed); }

void addFields(ShapePage &page, SweepParameter &p)
{
    QGridLayout *grid = addSection(page, page.addBand(), p.section, p.closed);
    // The callback outlives this call: page and p refer to what the dialog works on and must last
    // as long as the button.
    addRow(grid, {}, commandButton(u"経路編集"_s, [&] { editRoute(page, p); }));
}
