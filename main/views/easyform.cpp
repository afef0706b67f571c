/*
 * Edits the perspective camera as target, angles, distance, angle of view and bank, which m_values
 * holds between the input fields and the engine. Input from a field or dial goes through edited(),
 * which updates m_values, derives what depends on it and writes the fields back; the engine gets
 * nothing before apply(). Camera moves from elsewhere come in through takeCamera(), and
 * m_followed, the camera last taken or applied, tells them from the form's own. closing() puts
 * back the pane views stored at opening, with the new camera only on acceptance.
 */
#include "main/views/easyform.h"

#include "controls/angledial.h"
#include "controls/numberedit.h"
#include "engine/angles.h"
#include "engine/viewmath.h"
#include "main/core/placement.h"
#include "main/core/toolwindowplace.h"
#include "main/core/viewgesture.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/uictl.h"
#include "main/views/cameratool.h"
#include "main/views/displaymodes.h"
#include "main/views/marks.h"
#include "main/views/viewdialogs.h"
#include "main/views/viewlist.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace
{

/// Into -180 (excluded) to 180.
double folded(double degrees)
{
    // The remainder lies between -180 and 180 with both ends possible: 270 gives -90, and 540
    // gives -180, which the next line turns into 180.
    const double turn = std::remainder(degrees, 360);
    // Adding 0.0 turns a negative zero, as -360 leaves it, into a plain one.
    return turn == -180 ? 180 : turn + 0.0;
}

const AreaCommands commands([](Actions &actions, MainWindow &) {
    actions.on("ViewEasySetMenu", [] {
        Viw_EasyForm::editView();
        RX_MAIN::ShowCommandGuide("ViewEasySet");
    });
});

} // namespace

Viw_EasyForm *Viw_EasyForm::editView(int viewpoint)
{
    if (!shown<Viw_EasyForm>())
        ToolWindow::closeEditors();
    auto *form = open<Viw_EasyForm>(-1, -1);
    // Setting the combo's index from code does not emit activated, so the jump to the viewpoint
    // has to be called here.
    if (viewpoint >= 0) {
        form->FillViewNameCombo(viewpoint);
        form->chooseViewpoint();
    }
    return form;
}

Viw_EasyForm *Viw_EasyForm::ShowForm(int lead, int key)
{
    // m_lead and m_key are fixed at construction, so a window that is already open is cancelled
    // rather than reused for another key.
    if (auto *form = shown<Viw_EasyForm>())
        form->reject();
    return open<Viw_EasyForm>(lead, key);
}

Viw_EasyForm::Viw_EasyForm(int lead, int key)
    : ToolWindow({"Viw_EasyForm", u"視点数値設定"_s, ModeViewpointDialog, lead < 0 ? QME_UNDO_VIEW_PERS : QME_UNDO_NONE,
                  u"視点数値設定"_s}),
      m_lead(lead), m_key(key), m_opening(PaneViews::now())
{
    auto *drag = new QCheckBox(u"カメラをドラッグできるようにする"_s);
    drag->setChecked(VIW_MAIN::CameraDragMode);
    connect(drag, &QCheckBox::toggled, this, [](bool on) { VIW_MAIN::CameraDragMode = on; });
    addButton(u"プレビュー(&P)"_s, [this] {
        if (!checkNumbers(this))
            return;
        apply();
        showCameraInPlans();
    });

    auto *column = new QVBoxLayout;
    auto *numbers = new QHBoxLayout; // wide and low: the panes above stay in sight
    addAngles(*numbers);
    addNumbers(*numbers);
    column->addLayout(numbers);
    column->addWidget(makeViewpoints());
    column->addWidget(drag);
    setContent(column, false);
    // Runs after addAngles() and addNumbers(), which between them fill all of m_edits.
    for (int field = 0; field < FieldCount; ++field)
        connect(m_edits[field], &NumberEdit::valueEdited, this,
                [this, field](double value) { edited(Field(field), value); });

    Qmi_SetCameraMode(true);
    FillViewNameCombo();
    takeCamera();
    showCameraInPlans();
    connect(&events(), &ProgramEvents::viewChanged, this, [this] {
        // apply() stores its own result in m_followed, so a preview does not count as a foreign
        // move either.
        if (cameraOf() != m_followed) // scrolling the plan leaves what was typed
            takeCamera();
    });
}

void Viw_EasyForm::addAngles(QBoxLayout &row)
{
    for (const Field field : {Elevation, Direction}) {
        auto *box = new QGroupBox(field == Elevation ? u"仰角"_s : u"方向"_s);
        m_dials[field] = new AngleDial(field == Elevation ? AngleDial::Form::HalfCircle : AngleDial::Form::Circle);
        m_edits[field] = new AngleEdit;
        m_edits[field]->setObjectName(field == Elevation ? u"ElevationText"_s : u"DirectionText"_s);
        // The wide range lets any turn be typed; edited() then clamps the elevation and folds the
        // direction, so 450 becomes 90.
        m_edits[field]->setRange(-1e10, 1e10);
        m_edits[field]->setFixedWidth(96);
        m_dials[field]->setFixedSize(72, 72);
        connect(m_dials[field], &AngleDial::angleEdited, this, [this, field](double angle) { edited(field, angle); });
        auto *inside = new QVBoxLayout(box);
        inside->addWidget(m_dials[field], 0, Qt::AlignHCenter);
        inside->addWidget(m_edits[field]);
        row.addWidget(box);
    }
}

void Viw_EasyForm::addNumbers(QBoxLayout &row)
{
    const QString captions[] = {u"Ｘ"_s, u"Ｙ"_s, u"Ｚ"_s, u"距離"_s, u"画角"_s, u"傾き"_s};
    QFormLayout *form = nullptr;
    for (int field = TargetX; field < FieldCount; ++field) {
        // A new group starts at TargetX and at Distance; as the loop begins with TargetX, form is
        // set before the first addRow().
        if (field == TargetX || field == Distance) {
            auto *box = new QGroupBox(field == TargetX ? u"注視点"_s : u"カメラ"_s);
            form = new QFormLayout(box);
            row.addWidget(box, 1);
        }
        // The target's coordinates and the distance are lengths; the angle of view and the bank
        // are angles.
        m_edits[field] = field < ViewAngle ? static_cast<NumberEdit *>(new LengthEdit) : new AngleEdit;
        m_edits[field]->setObjectName(u"ViewDataText(%1)"_s.arg(field - TargetX));
        form->addRow(captions[field - TargetX], m_edits[field]);
    }
    m_edits[ViewAngle]->setRange(0, 140);
    m_edits[ViewAngle]->setToolTip(u"0 で平行投影になります"_s);
    m_edits[Bank]->setRange(-90, 90);
    for (const Field field : {Elevation, Direction, ViewAngle, Bank})
        m_edits[field]->setDecimals(2);
}

QWidget *Viw_EasyForm::makeViewpoints()
{
    auto *box = new QGroupBox(u"視点ＤＢ"_s);
    m_viewpoints = new QComboBox;
    m_viewpoints->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_delete = new QPushButton(u"削除(&D)"_s);
    auto *add = new QPushButton(u"登録(&A)..."_s);
    auto *row = new QHBoxLayout(box);
    row->addWidget(new QLabel(u"視点名称"_s));
    row->addWidget(m_viewpoints, 1);
    row->addWidget(add);
    row->addWidget(m_delete);
    // activated comes only from the user's choice, so refilling the combo does not move the
    // camera.
    connect(m_viewpoints, &QComboBox::activated, this, &Viw_EasyForm::chooseViewpoint);
    connect(m_delete, &QPushButton::clicked, this, &Viw_EasyForm::deleteViewpoint);
    connect(add, &QPushButton::clicked, this, [this] {
        if (!checkNumbers(this))
            return;
        // Registers the values as they stand in the form, even if they were not previewed. A
        // negative result leaves the list alone.
        if (const int index = Viw_NameForm::Execute(this, camera(), chosenViewpoint()); index >= 0)
            FillViewNameCombo(index);
    });
    return box;
}

void Viw_EasyForm::takeCamera()
{
    // Whatever was typed but not applied is lost here, since all values are read anew from the
    // engine.
    m_followed = cameraOf();
    m_parallel = m_followed.parallel;
    Qmi_GetView2(CurrentView, 0, m_values);
    showValues();
}

void Viw_EasyForm::showValues()
{
    const ViewAngles &v = m_values;
    const double values[FieldCount] = {v.elevation,
                                       folded(v.direction),
                                       v.target.x,
                                       v.target.y,
                                       v.target.z,
                                       v.distance,
                                       m_parallel ? 0 : v.fieldOfView,
                                       v.bank};
    for (int field = 0; field < FieldCount; ++field)
        m_edits[field]->setValue(values[field]);
    for (const Field field : {Elevation, Direction})
        m_dials[field]->setAngle(values[field]);
}

void Viw_EasyForm::edited(Field field, double value)
{
    // Taken before any value changes, because a moved target needs the old eye to work out
    // distance and angles.
    const Vec3 eye = toView(m_values).eye;
    switch (field) {
    case Elevation:
        m_values.elevation = std::clamp(value, -90.0, 90.0);
        break;
    case Direction:
        m_values.direction = folded(value);
        break;
    case Distance:
        // A negative distance puts the eye on the opposite side: with elevation 30 and direction
        // 40, -5 becomes distance 5, elevation -30 and direction -140. Zero changes nothing.
        if (value != 0)
            setEye(m_values.target + unitVector(m_values.elevation, m_values.direction) * value);
        break;
    case ViewAngle:
        m_parallel = value == 0;
        m_values.fieldOfView = m_parallel ? m_values.fieldOfView : value;
        break;
    case Bank:
        m_values.bank = value;
        break;
    default: // the eye stays where it is
        m_values.target[field - TargetX] = value;
        setEye(eye);
    }
    // Also brings back the old distance after a refused zero, before the message box opens.
    showValues();
    if (field == Distance && value == 0)
        QMessageBox::warning(this, u"入力値不正"_s, u"距離を0にすることはできません。"_s);
}

/// An angle that the two points don't tell stays as it was.
void Viw_EasyForm::setEye(const Vec3 &eye)
{
    constexpr double Same = 1e-6;
    const Vec3 way = eye - m_values.target;
    const double across = std::hypot(way.x, way.y);
    // The distance never falls below 0.1, so even an eye on the target leaves a usable view.
    m_values.distance = std::max(glm::length(way), 0.1);
    if (glm::length(way) > Same)
        m_values.elevation = atan2Degrees(way.z, across);
    // With the eye straight above or below the target, across is 0 and the direction is kept. Eye
    // (3,0,4) and target (0,0,0) give distance 5 and direction 0; moving the target to x = 3 gives
    // distance 4, elevation 90 and still direction 0.
    if (across > Same)
        m_values.direction = atan2Degrees(way.y, way.x);
}

Camera Viw_EasyForm::camera() const
{
    Camera result{toView(m_values), m_parallel, m_followed.extent};
    // The width is worked out anew only when the view has just become parallel or its distance has
    // changed; otherwise the followed extent, and with it the user's zoom, stays. It is what the
    // angle of view spans at the target: distance 500 and 90 degrees give 1000.
    if (m_parallel && (!m_followed.parallel || m_followed.view.distance != m_values.distance))
        result.extent = {2 * m_values.distance * std::tan(glm::radians(m_values.fieldOfView / 2)), 0};
    return result;
}

void Viw_EasyForm::apply()
{
    setCamera(camera());
    // Qmi_SetView2 receives the whole structure including its name, so the current view's name is
    // put in first.
    m_values.name = CurrentViewName;
    Qmi_SetView2(CurrentView, 0, m_values); // the angles come back exactly as they were typed
    // Must come last: it records the camera as the engine now holds it, so that viewChanged does
    // not overwrite the typed values.
    m_followed = cameraOf();
}

/// The orthographic panes show the scene and the camera, so that it can be dragged.
void Viw_EasyForm::showCameraInPlans()
{
    constexpr double Margin = 50; // pixels, below the buttons of a pane
    Qmi_ViewWholeOrthogonal(WholeLevel);
    const PaneArea &panes = MainWindow::instance()->panes();
    // Starting at 1, the factor can only widen the view, and the pane that needs most decides for
    // all three. In a pane 400 wide the middle is at 200; an eye at x = 500 is 300 away where 150
    // is allowed, which gives 2. The lower bound Margin keeps the divisor positive in tiny panes.
    double factor = 1;
    for (const int pane : {PaneFront, PaneSide, PaneTop}) {
        const QPointF middle = QRectF(panes.pane(pane)->rect()).center();
        QPointF eye;
        if (panes.isShown(pane) && Qmi_GetPosInWindow(pane, currentView().eye, eye.rx(), eye.ry()))
            factor = std::max({factor, std::abs(eye.x() - middle.x()) / std::max(middle.x() - Margin, Margin),
                               std::abs(eye.y() - middle.y()) / std::max(middle.y() - Margin, Margin)});
    }
    Qmi_SetUnitFactor(Qmi_GetUnitFactor() * factor);
    showViewChange();
}

void Viw_EasyForm::FillViewNameCombo(int chosen)
{
    m_viewpoints->clear();
    // The current view carries -1, which is the default of chosen. A code that is not found also
    // falls back to this entry.
    m_viewpoints->addItem(CurrentViewName, -1);
    for (const ViewEntry &entry : registeredViewEntries())
        m_viewpoints->addItem(entry.name, entry.code);
    m_viewpoints->setCurrentIndex(std::max(0, m_viewpoints->findData(chosen)));
    m_delete->setEnabled(chosenViewpoint() >= 0);
}

int Viw_EasyForm::chosenViewpoint() const { return m_viewpoints->currentData().toInt(); }

void Viw_EasyForm::chooseViewpoint()
{
    m_delete->setEnabled(chosenViewpoint() >= 0);
    // For the current view nothing is moved; the form only reads the camera again.
    if (chosenViewpoint() >= 0) {
        previewView(chosenViewpoint());
        showOwnHouseDisplay();
    }
    takeCamera();
    showCameraInPlans();
}

void Viw_EasyForm::deleteViewpoint()
{
    Qmi_DeleteView(RegisteredViews, chosenViewpoint());
    // The button is enabled only for registered entries, so a previous one exists; for the first
    // registered entry it is the current view with -1. Its code is read before the refill clears
    // the combo.
    FillViewNameCombo(m_viewpoints->itemData(m_viewpoints->currentIndex() - 1).toInt());
    chooseViewpoint();
    VIW_MAIN::FillViewNameList();
}

/// Clear of the camera in the plan, which the user may want to drag.
void Viw_EasyForm::place()
{
    // The base class places the window first, as pos() and size() below start from that.
    ToolWindow::place();
    const PaneView *plan = MainWindow::instance()->panes().pane(PaneTop);
    const auto eye = pixelOf(PaneTop, currentView().eye);
    if (!eye || !plan->isVisible())
        return;
    const QRect symbol = QRect(plan->mapToGlobal(eye->toPoint()), QSize(1, 1)).adjusted(-15, -15, 15, 15);
    move(leastCovering({pos(), size()}, symbol, parentWidget()->geometry()));
}

void Viw_EasyForm::closing(bool accepted)
{
    // An unfinished gesture has to end before the views are read or put back.
    viewGesture().finish();
    // Starts from the views at opening, so the plan changes made by showCameraInPlans() go away on
    // OK, too; only the camera is replaced then.
    PaneViews views = m_opening;
    if (accepted) {
        apply();
        views.camera = cameraOf();
    }
    views.apply();
    Qmi_SetCameraMode(false);
    // The key is read first to keep its own name; if that fails, nothing is written.
    if (View key; accepted && m_lead >= 0 && Qmi_GetView(m_lead, m_key, key) == 0) {
        views.camera.view.name = key.name;
        Qmi_SetView(m_lead, m_key, views.camera.view);
    }
}

void Viw_EasyForm::closed(bool accepted)
{
    // Done on cancel as well as on OK, before the base class finishes and the panes are told.
    VIW_MAIN::FillViewNameList();
    ToolWindow::closed(accepted);
    showViewChange();
}
