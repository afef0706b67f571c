/*
 * Lets the user edit a sweep path in the orthographic panes and in the fields of a small window. A
 * pane tool passes presses, cursor questions and painting to the one open form, which it finds
 * through a file-wide pointer. The form works on its own copy of the path; each showing of its
 * fields hands that copy to the caller and redraws the panes, so an edit is complete only after a
 * call to m_fields.show(). Path points are in the shape's coordinates and go through those of its
 * part to the level of the current part before they are projected; a drag takes the same way back.
 */
#include "main/shapes/routeeditor.h"

#include "engine/placement.h"
#include "engine/scene.h"
#include "main/core/panetool.h"
#include "main/core/sceneobject.h"
#include "main/core/toolwindowplace.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/shapes/sectiondrawing.h"
#include "main/shapes/shapedraft.h"
#include "main/uistate/uictl.h"

#include <QBoxLayout>
#include <QPainter>
#include <QPointer>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace
{

constexpr double Reach = 5; // pixels
// A click on the path adds no further point once the path has this many.
constexpr size_t MostPoints = 32767;

// Kept outside the form, so the number chosen lasts from one opening to the next. It changes only
// how smoothly the path is drawn and hit, not the path.
int g_RouteDivisions = 1; // straight pieces with which the panes draw a segment
// Becomes null by itself when the form is destroyed, so the tool and a running drag can't reach a
// deleted form.
QPointer<Mdl_RouteForm> openForm;

/// Where several parts share the model, the one that the views show as their level.
int partOf(int model)
{
    const bool current = Qmi_GetPartsModelIndex(EditSelection.CurrentParts) == model;
    return current ? EditSelection.CurrentParts : Qmi_GetModelParentPartsIndex(model, 0);
}

class RouteTool : public PaneTool
{
    bool press(PaneView &view, const PaneMouse &mouse) override
    {
        if (!isWorking(view) || mouse.button != Qt::LeftButton)
            return false;
        openForm->press(view, mouse.position);
        return true;
    }
    // A quick second click counts as a press of its own, so that it too can pick or insert a
    // point.
    bool doubleClick(PaneView &view, const PaneMouse &mouse) override { return press(view, mouse); }
    std::optional<QCursor> cursor(PaneView &view, const PaneMouse &mouse) override
    {
        if (!isWorking(view))
            return {};
        // Where there is nothing to pick, the arrow is set on purpose; an empty result is kept for
        // panes in which the editor isn't at work.
        return QCursor(openForm->cursorAt(view.pane(), mouse.position).value_or(Qt::ArrowCursor));
    }
    void paint(PaneView &view, QPainter &painter) override
    {
        if (isWorking(view))
            openForm->paint(view.pane(), painter);
    }
    static bool isWorking(const PaneView &view) { return openForm && view.pane() != PanePerspective; }
};

const AreaCommands commands([](Actions &, MainWindow &window) {
    addPaneTool(window, PaneTool::Input, std::make_unique<RouteTool>());
});

} // namespace

/// A click alone leaves the point where it is, so that typed coordinates survive being selected.
class Mdl_RouteForm::PointDrag : public PaneDrag
{
public:
    // Needs a selected point, since it reads that point's place at once; press() starts a drag
    // only when there is one.
    PointDrag(Mdl_RouteForm &form, int pane)
        : m_form(&form), m_pane(pane), m_atPress(form.m_path[form.m_selected].point)
    {
    }
    void move(const PaneMouse &mouse) override
    {
        // Once set, this stays set, so a point can also be dragged back to where the press was.
        m_moved = m_moved || mouse.hasLeftPress();
        // The place at the press is passed each time, so the depth is that of the start throughout
        // the drag.
        if (m_moved && m_form)
            put(m_form->movedTo(m_pane, mouse.position, m_atPress));
    }
    // Only the place is put back: a point that the same press has inserted stays in the path.
    void cancel() override { put(m_atPress); }

private:
    void put(const Vec3 &point)
    {
        // The form may have been closed, or the selection lost, while the button was held.
        if (!m_form || m_form->m_selected < 0)
            return;
        m_form->m_path[m_form->m_selected].point = point;
        m_form->m_fields.show(true);
    }

    QPointer<Mdl_RouteForm> m_form;
    int m_pane;
    Vec3 m_atPress;
    bool m_moved = false;
};

// The form keeps a reference to the shape, which must therefore outlive it, and two copies of the
// path: one to edit and one to go back to.
Mdl_RouteForm::Mdl_RouteForm(const EditedShape &shape, const SweepPath &path,
                             std::function<void(const SweepPath &)> take, std::function<void()> preview,
                             QWidget *parent)
    : FieldDialog(parent), m_shape(shape), m_atOpening(path), m_path(path), m_preview(std::move(preview))
{
    setObjectName(u"Mdl_RouteForm"_s);
    setWindowTitle(u"経路編集"_s);
    setAttribute(Qt::WA_DeleteOnClose);
    // From here on the pane tool answers for this form.
    openForm = this;
    Qmi_SetHandleSW(false);
    addButton(u"プレビュー(&P)"_s, [this] {
        if (checkNumbers(this))
            m_preview();
    });
    addButton(u"元に戻す(&U)"_s, [this] { restore(); });
    auto *content = new QVBoxLayout;
    content->addLayout(pointFields());
    // This is how edits reach the body: whoever changes m_path calls m_fields.show(), which leads
    // here.
    m_fields.onShow([this, take] { take(m_path); });
    m_fields.onShow(RX_MAIN::RedrawPanesNoPers);
    setContent(content, false);
    const PaneArea &panes = MainWindow::instance()->panes();
    const QRect room({}, panes.size());
    const QPoint corner(room.width() - sizeHint().width() - 8, 64); // in four panes that one shows no path to edit
    putAt(panes.mapToGlobal(leastCovering({corner, sizeHint()}, bodyOnPanes(), room.adjusted(8, 64, -8, 0))));
    // The coordinates shown are those of the part, so they change with the shape's placement
    // though the path stays the same.
    connect(&events(), &ProgramEvents::placementChanged, this, [this] { m_fields.show(); });
    RX_UICTL::ShowStatusHint(u"三面図で点をドラッグして移動します。経路上をクリックすると点を追加します"_s);
}

QLayout *Mdl_RouteForm::pointFields()
{
    QGridLayout *left = fieldGrid(), *middle = fieldGrid();
    // The field counts from 1 and m_selected from 0: typing 3 selects index 2, and with nothing
    // selected the field gets 0.
    NumberEdit *number = m_fields.number(
        new NumberEdit, [this] { return m_selected + 1; }, [this](double typed) { m_selected = int(typed) - 1; });
    addRow(left, u"点"_s, number);
    addRow(left, u"分割"_s, m_fields.count(g_RouteDivisions, 1, 20));
    for (int axis = 0; axis < 3; ++axis) {
        const auto shown = [this] {
            return m_selected < 0 ? Vec3(0) : transformed(toPart(), m_path[m_selected].point);
        };
        NumberEdit *edit = m_fields.number(
            new LengthEdit, [=] { return shown()[axis]; },
            [=, this](double typed) {
                // In a turned shape, one axis of the part mixes several of its own. So the whole
                // point goes to the part's coordinates, has one of them replaced and goes back
                // through the inverse.
                Vec3 point = shown();
                point[axis] = typed;
                if (m_selected >= 0)
                    m_path[m_selected].point = transformed(glm::inverse(toPart()), point);
            });
        edit->setRange(-FieldSet::LongestLength, 1e6);
        m_fields.onShow([=, this] { edit->setEnabled(m_selected >= 0); });
        addRow(middle, u"ＸＹＺ"_s[axis], edit);
    }

    auto *smooth = new QPushButton(u"スムーズ"_s), *remove = new QPushButton(u"削除(&D)"_s);
    smooth->setCheckable(true);
    // The signal is clicked, not toggled, because setChecked() below would set off toggled at each
    // change of selection. The index needs no test, as the button is disabled while nothing is
    // selected.
    connect(smooth, &QPushButton::clicked, [this](bool on) {
        m_path[m_selected].smooth = on;
        m_fields.show();
    });
    connect(remove, &QPushButton::clicked, [this] {
        // The button is enabled only with a selection and more than two points, so at least one
        // segment is left.
        m_path.erase(m_path.begin() + m_selected);
        // The point before the deleted one is selected next; after the first point, the new first
        // one.
        m_selected = std::max(0, m_selected - 1);
        m_fields.show(true);
    });
    m_fields.onShow([=, this] {
        number->setRange(1, double(m_path.size()));
        number->setUnitText(u"/ %1"_s.arg(m_path.size()));
        smooth->setEnabled(m_selected >= 0);
        smooth->setChecked(m_selected >= 0 && m_path[m_selected].smooth);
        remove->setEnabled(m_selected >= 0 && m_path.size() > 2);
    });
    auto *right = new QVBoxLayout;
    right->setSpacing(6);
    right->addWidget(smooth);
    right->addWidget(remove);
    right->addStretch();
    auto *row = new QHBoxLayout;
    row->setSpacing(16);
    for (QLayout *column : std::array<QLayout *, 3>{left, middle, right})
        row->addLayout(column);
    return row;
}

/// Where the panes show the body.
QRegion Mdl_RouteForm::bodyOnPanes() const
{
    const Box3 box = SceneObject::Shape(m_shape.model, m_shape.shape).viewBox();
    QRegion covered;
    for (int number = 0; number < 4; ++number) {
        const PaneView &pane = *MainWindow::instance()->panes().pane(number);
        QPolygonF corners;
        // The bits of the number choose the corner: 5 is binary 101 and takes the greatest x, the
        // least y and the greatest z.
        for (int corner = 0; corner < 8; ++corner) {
            const Vec3 point(corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                             corner & 4 ? box.max.z : box.min.z);
            QPointF place;
            Qmi_GetPosInWindow(number, point, place.rx(), place.ry());
            corners << place;
        }
        // The rectangle is cut to its pane and then moved into the coordinates of the pane's
        // parent, so that all panes can share one region.
        if (pane.isVisible())
            covered += (corners.boundingRect().toAlignedRect() & pane.rect())
                           .translated(pane.mapTo(pane.parentWidget(), QPoint()));
    }
    return covered;
}

Mdl_RouteForm *Mdl_RouteForm::shown() { return openForm; }

void Mdl_RouteForm::restore()
{
    // The path must be back before the fields are shown, since that hands it to the body, and the
    // body must have it before the preview.
    m_path = m_atOpening;
    m_selected = 0;
    m_fields.show(true);
    m_preview();
}

void Mdl_RouteForm::done(int result)
{
    // A form that is no longer the open one has nothing left to finish. An invalid number keeps
    // the window open on acceptance, but doesn't hinder cancelling.
    if (openForm != this || (result == Accepted && !checkNumbers(this)))
        return;
    // Cleared before the preview or the restoring, so that the redraws these cause no longer paint
    // the path.
    openForm = nullptr;
    disconnect(&events(), nullptr, this, nullptr);
    Qmi_SetHandleSW(true);
    // On acceptance the body has been given the path already by the last showing of the fields, so
    // only the preview is left to do.
    result == Accepted ? m_preview() : restore();
    RX_UICTL::ShowStatusMessage({});
    QDialog::done(result);
}

Vec3 Mdl_RouteForm::inViews(const Vec3 &point) const
{
    Vec3 place = transformed(toPart(), point);
    Qmi_TransferPoints({&place, 1}, asLevel(partOf(m_shape.model)), asLevel(EditSelection.CurrentParts));
    return place;
}

QPointF Mdl_RouteForm::inPane(int pane, const Vec3 &point) const
{
    QPointF place;
    Qmi_GetPosInWindow(pane, inViews(point), place.rx(), place.ry());
    return place;
}

/// The point under the pointer, as deep in the picture as it was.
Vec3 Mdl_RouteForm::movedTo(int pane, QPointF position, const Vec3 &point) const
{
    const int across = paneAxes(pane).across;
    PanePoint pointed;
    Qmi_GetVirtualCoordinates(pane, position.x(), position.y(), pointed);
    // A pane position fixes only two coordinates. The third is taken from the point while both are
    // still in the coordinates of the views, where the pane's depth is a single axis.
    pointed.point[across] = inViews(point)[across];
    Qmi_TransferPoints({&pointed.point, 1}, asLevel(EditSelection.CurrentParts), asLevel(partOf(m_shape.model)));
    return transformed(glm::inverse(toPart()), pointed.point);
}

/// As the body runs: a corner doesn't look beyond itself.
std::vector<Vec3> Mdl_RouteForm::curve(int segment) const
{
    const PathPoint &from = m_path[segment], &to = m_path[segment + 1];
    // The outer points shape the curve at its ends. At a corner or an end of the path, the end
    // point itself stands in for its missing neighbour.
    const Vec3 before = from.smooth && segment > 0 ? m_path[segment - 1].point : from.point;
    const Vec3 after = to.smooth && segment + 2 < int(m_path.size()) ? m_path[segment + 2].point : to.point;
    std::vector<Vec3> line;
    // Both ends are included: 4 divisions give five points, at 0, 0.25, 0.5, 0.75 and 1.
    for (int i = 0; i <= g_RouteDivisions; ++i)
        line.push_back(Qmi_Complete(before, from.point, to.point, after, double(i) / g_RouteDivisions));
    return line;
}

int Mdl_RouteForm::pointAt(int pane, QPointF position) const
{
    const auto isHit = [&](int i) { return QLineF(inPane(pane, m_path[i].point), position).length() <= Reach; };
    if (m_selected >= 0 && isHit(m_selected)) // one that was chosen by its number may lie behind others
        return m_selected;
    for (int i = 0; i < int(m_path.size()); ++i)
        if (isHit(i))
            return i;
    return -1;
}

/// On the line that the pane shows, also in depth.
std::optional<Mdl_RouteForm::PlaceOnPath> Mdl_RouteForm::placeOnPath(int pane, QPointF position) const
{
    std::optional<PlaceOnPath> nearest;
    double reach = Reach;
    for (int segment = 0; segment + 1 < int(m_path.size()); ++segment) {
        const std::vector<Vec3> line = curve(segment);
        for (size_t i = 1; i < line.size(); ++i) {
            const QPointF from = inPane(pane, line[i - 1]), to = inPane(pane, line[i]);
            // The reach shrinks to each hit: of pieces 4, 2 and 3 pixels away, the second wins. At
            // equal distance the later piece does.
            if (const double distance = Shp_DistPLin(position, from, to); distance <= reach) {
                // The share found on the screen is applied to the ends in space, which also gives
                // the new point its depth.
                nearest = {segment, glm::mix(line[i - 1], line[i], shareNearest(position, from, to))};
                reach = distance;
            }
        }
    }
    return nearest;
}

void Mdl_RouteForm::press(PaneView &view, QPointF position)
{
    // An invalid entry belongs to the point selected now, so the selection must not change before
    // it is put right.
    if (!checkNumbers(this))
        return;
    // Points come before the line, or a click on a point would insert another beside it. A miss
    // gives -1 and clears the selection.
    m_selected = pointAt(view.pane(), position);
    if (m_selected < 0 && m_path.size() < MostPoints)
        if (const auto place = placeOnPath(view.pane(), position)) {
            // The new point goes between the ends of the segment hit: on segment 1, from point 1
            // to point 2, it becomes index 2.
            m_selected = place->segment + 1;
            m_path.insert(m_path.begin() + m_selected, {place->point});
        }
    // This covers a point just inserted as well, so one press can add it and pull it into place.
    if (m_selected >= 0)
        view.startDrag(std::make_unique<PointDrag>(*this, view.pane()));
    m_fields.show(true);
}

std::optional<Qt::CursorShape> Mdl_RouteForm::cursorAt(int pane, QPointF position) const
{
    // The same order of tests as in press(), so the cursor tells which of the two a click would
    // find.
    if (pointAt(pane, position) >= 0)
        return Qt::SizeAllCursor;
    return placeOnPath(pane, position) ? std::optional(Qt::CrossCursor) : std::nullopt;
}

void Mdl_RouteForm::paint(int pane, QPainter &painter) const
{
    // The active colour group is named because the form often isn't the active window while one
    // works in the panes.
    const QColor accent = palette().color(QPalette::Active, QPalette::Highlight);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(accent, 1.8));
    const auto drawn = [=, this](const std::vector<Vec3> &points) {
        QPolygonF line;
        for (const Vec3 &point : points)
            line << inPane(pane, point);
        return line;
    };
    for (int segment = 0; segment + 1 < int(m_path.size()); ++segment)
        painter.drawPolyline(drawn(curve(segment)));
    for (const PathPoint &point : m_path)
        paintPointMark(painter, inPane(pane, point.point), point.smooth, accent);
    // Drawn again at the end, so that no neighbouring mark hides the selected point.
    if (m_selected >= 0)
        paintPointMark(painter, inPane(pane, m_path[m_selected].point), m_path[m_selected].smooth, SelectedPointColour);
}
