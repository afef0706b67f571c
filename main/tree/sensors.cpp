// The sensors of the current level: their window, and their boxes under the mouse and the keys in the panes.
#include "controls/typedtext.h"
#include "engine/motion.h"
#include "engine/shapes.h"
#include "main/core/camera.h"
#include "main/core/coordinates.h"
#include "main/core/panetool.h"
#include "main/core/placement.h"
#include "main/core/toolwindow.h"
#include "main/foundation/events.h"
#include "main/foundation/grid.h"
#include "main/foundation/product.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/parts/handledrag.h"
#include "main/parts/partslistform.h"
#include "main/tree/listbuttons.h"
#include "main/tree/partdialogs.h"
#include "main/uistate/uictl.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

/// Every edit goes into the scene at once.
/// From the coordinates of a part into those of its level, or back: sizes are typed and dragged in real millimetres.
Sensor transferred(Sensor sensor, int from, int to)
{
    const Placement box = placementIn({sensor.position, Vec3(0), sensor.size}, from, to);
    sensor.position = box.position;
    sensor.size = box.scale;
    return sensor;
}

std::vector<Sensor> sensorsOf(int part)
{
    std::vector<Sensor> sensors(size_t(Qmi_GetSensorNum(part)));
    for (size_t i = 0; i < sensors.size(); ++i)
        Qmi_GetSensor(part, int(i), sensors[i]);
    return sensors;
}

class SensorDefineForm : public ToolWindow
{
public:
    SensorDefineForm();
    int selected() const { return m_selected; }
    const Sensor &sensor() const { return m_sensor; }
    void Sen_SelectList(int index);
    void placeSensor(const Vec3 &position, const Vec3 &size);

private:
    bool holdsWork() const override { return sensorsOf(m_part) != m_atOpening; }
    void closing(bool accepted) override;
    QLayout *makeList();
    QWidget *makeFields();
    QWidget *makeTarget();
    void add();
    void swap(int step);
    void setTarget(int part);
    void writeBack();
    int count() const { return Qmi_GetSensorNum(m_part); }

    const int m_part = EditSelection.CurrentParts;
    const std::vector<Sensor> m_atOpening = sensorsOf(m_part);
    int m_selected = -1;
    Sensor m_sensor;
    bool m_namesTarget = false; // "指定パーツ" is chosen, with or without a part yet
    QListWidget *SensorList = new QListWidget;
};

SensorDefineForm::SensorDefineForm()
    : ToolWindow(
          {"SensorDefineForm", u"センサーの設定"_s, ModeSensorDialog, QME_UNDO_PARTS_PROPERTY, u"センサー設定"_s})
{
    Qmi_SetSensorDefineMode(true);
    auto *page = new QVBoxLayout;
    page->addLayout(makeList());
    page->addWidget(makeFields());
    m_fields.onShow([this] { writeBack(); });
    addButton(u"プレビュー(&P)"_s, [this] { checkNumbers(this); });
    setContent(page, false);
    Sen_SelectList(-1);
    connect(&events(), &ProgramEvents::layerChanged, this, [this] {
        if (EditSelection.CurrentParts != m_part) // the panes show the sensors of another level now
            accept();
    });
}

QLayout *SensorDefineForm::makeList()
{
    const ListButtons sensors(SensorList, {200, 0});
    SensorList->setFixedHeight(124);
    sensors.add(u"追加"_s, [this] { add(); });
    QPushButton *remove = sensors.add(u"削除"_s, [this] {
        Qmi_DelSensor(m_part, m_selected);
        Sen_SelectList(std::min(m_selected, count() - 1));
    });
    QPushButton *up = sensors.add(u"上へ"_s, [this] { swap(-1); }), *down = sensors.add(u"下へ"_s, [this] { swap(1); });
    connect(SensorList, &QListWidget::itemSelectionChanged, this,
            [this] { Sen_SelectList(SensorList->selectionModel()->hasSelection() ? SensorList->currentRow() : -1); });
    m_fields.onShow([=, this] {
        remove->setEnabled(m_selected >= 0);
        up->setEnabled(m_selected > 0);
        down->setEnabled(m_selected >= 0 && m_selected < count() - 1);
    });
    return sensors.layout;
}

QWidget *SensorDefineForm::makeFields()
{
    auto *all = new QWidget;
    auto *column = new QVBoxLayout(all);
    column->setContentsMargins({});
    auto *name = new QLineEdit;
    name->setObjectName(u"SensorNameText"_s);
    connect(name, &QLineEdit::textEdited, this, [this](const QString &text) {
        m_sensor.name = text;
        writeBack();
    });
    auto *named = new QFormLayout;
    named->addRow(u"名前"_s, name);
    column->addLayout(named);

    QGridLayout *position = fieldGrid(), *size = fieldGrid();
    const QStringList axes{u"X"_s, u"Y"_s, u"Z"_s}, sides{u"幅"_s, u"奥行"_s, u"高さ"_s};
    for (int axis = 0; axis < 3; ++axis) {
        addRow(position, axes[axis], m_fields.length(m_sensor.position[axis]));
        addRow(size, sides[axis], m_fields.length(m_sensor.size[axis], smallestLength()));
    }
    auto *box = new QHBoxLayout;
    box->addWidget(framed(u"位置"_s, position));
    box->addWidget(framed(u"サイズ"_s, size));
    column->addLayout(box);

    auto *actions = new QHBoxLayout;
    for (QRadioButton *option : m_fields.options(
             {u"無効"_s, u"動作"_s, u"表示"_s, u"非表示"_s}, [this] { return int(m_sensor.action); },
             [this](int action) { m_sensor.action = SensorAction(action); }))
        actions->addWidget(option);
    column->addWidget(framed(u"イベント"_s, actions));
    column->addWidget(makeTarget());
    m_fields.onShow([=, this] {
        all->setEnabled(m_selected >= 0);
        if (name->text() != m_sensor.name)
            name->setText(m_sensor.name);
    });
    return all;
}

QWidget *SensorDefineForm::makeTarget()
{
    const auto options = m_fields.options(
        {u"現在表示中パーツ"_s, u"指定パーツ"_s}, [this] { return int(m_namesTarget); },
        [this](int named) {
            m_namesTarget = named;
            if (!named)
                m_sensor.target = -1;
        });
    auto *index = new QLineEdit, *name = new QLineEdit;
    index->setFixedWidth(56);
    index->setValidator(new QRegularExpressionValidator(QRegularExpression(u"[0-9]{0,9}"_s), index));
    new TypedText(*index);
    name->setReadOnly(true);
    name->setFocusPolicy(Qt::NoFocus);
    auto *pick = new QToolButton;
    pick->setText(u"..."_s);
    connect(index, &QLineEdit::editingFinished, this, [this, index] {
        const bool typed = index->isModified() && !index->text().isEmpty();
        index->setModified(false); // a warning takes the focus, which ends the editing once more
        if (typed && isVisible())
            setTarget(index->text().toInt());
    });
    connect(pick, &QToolButton::clicked, this, [this] {
        if (const int part = PartsListForm::selectPartsIndex(this); part >= 0)
            setTarget(part);
    });
    m_fields.onShow([=, this] {
        for (QWidget *widget : QList<QWidget *>{index, name, pick})
            widget->setEnabled(m_namesTarget);
        index->setText(m_sensor.target < 0 ? QString() : QString::number(m_sensor.target));
        name->setText(Qmi_GetPartsName(m_sensor.target));
    });
    auto *grid = new QGridLayout;
    grid->addWidget(options[0], 0, 0, 1, 4);
    for (int column = 0; QWidget * widget : QList<QWidget *>{options[1], index, name, pick})
        grid->addWidget(widget, 1, column++);
    return framed(u"対象パーツ"_s, grid);
}

void SensorDefineForm::setTarget(int part)
{
    if (part > Qmi_GetLastPartsIndex()) {
        showRangeWarning(this, 0, Qmi_GetLastPartsIndex());
    } else if (Qmi_CheckPartsIndex(part) != 0) {
        QMessageBox::warning(this, ProductTitle, u"インデックス番号%1に該当するパーツはありません"_s.arg(part));
    } else {
        m_namesTarget = part != m_part;
        m_sensor.target = m_namesTarget ? part : -1;
    }
    m_fields.show();
}

void SensorDefineForm::Sen_SelectList(int index)
{
    m_selected = index;
    m_sensor = {{}, Vec3(0), Vec3(0)};
    Qmi_GetSensor(m_part, index, m_sensor);
    m_sensor = transferred(m_sensor, m_part, asLevel(m_part));
    m_namesTarget = m_sensor.target >= 0;
    Qmi_SetSelectSensor(index);
    Qmi_SetHandleControlSW(7, 0, 7);
    m_fields.show(true);
}

void SensorDefineForm::writeBack()
{
    if (Sensor stored;
        Qmi_GetSensor(m_part, m_selected, stored) >= 0 && transferred(stored, m_part, asLevel(m_part)) != m_sensor)
        Qmi_SetSensor(m_part, m_selected, transferred(m_sensor, asLevel(m_part), m_part));
    const QSignalBlocker quiet(SensorList);
    while (SensorList->count() > count())
        delete SensorList->item(count());
    for (int i = 0; i < count(); ++i) {
        Sensor listed;
        Qmi_GetSensor(m_part, i, listed);
        (i < SensorList->count() ? SensorList->item(i) : new QListWidgetItem(SensorList))->setText(listed.name);
    }
    SensorList->setCurrentRow(m_selected, QItemSelectionModel::ClearAndSelect);
    RX_MAIN::RedrawAllPanes();
}

void SensorDefineForm::placeSensor(const Vec3 &position, const Vec3 &size)
{
    m_sensor.position = position;
    m_sensor.size = glm::clamp(glm::abs(size), smallestLength(), FieldSet::LongestLength);
    m_fields.show(true);
}

void SensorDefineForm::add()
{
    const Box3 box = SceneObject::Part(m_part).ownBox();
    const int index = m_selected >= 0 ? m_selected : count();
    Qmi_AddSensor(m_part, index,
                  {u"新規センサー"_s, (box.min + box.max) / 2.0, glm::max(box.max - box.min, smallestLength())});
    Sen_SelectList(index);
}

void SensorDefineForm::swap(int step)
{
    Qmi_SwapSensor(m_part, m_selected, m_selected + step);
    Sen_SelectList(m_selected + step);
}

void SensorDefineForm::closing(bool accepted)
{
    m_selected = -1;
    if (!accepted) {
        while (count() > 0)
            Qmi_DelSensor(m_part, 0);
        for (const Sensor &sensor : m_atOpening)
            Qmi_AddSensor(m_part, count(), sensor);
    }
    Qmi_SetSelectSensor(-1);
    Qmi_SetSensorDefineMode(false);
    RX_MAIN::SetHandleControl();
}

SensorDefineForm *form() { return ToolWindow::shown<SensorDefineForm>(); }

class SensorDrag : public PaneDrag
{
public:
    SensorDrag(int pane, const Ray &press, HandleHit handle)
        : m_pane(pane), m_press(press), m_handle(handle), m_start(form()->sensor())
    {
    }
    void move(const PaneMouse &mouse) override
    {
        m_begun = m_begun || mouse.hasLeftPress();
        if (m_begun && form())
            m_handle.kind == HandleBody ? slide(rayAt(m_pane, mouse.position)) : pull(rayAt(m_pane, mouse.position));
    }
    void cancel() override
    {
        if (form())
            form()->placeSensor(m_start.position, m_start.size);
    }

private:
    void slide(const Ray &ray) const
    {
        const int fixed = fixedAxis(m_pane);
        Vec3 from, to, level = m_start.position;
        if (Qmi_LinePlaneIntersect(m_press, level, fixed, from) == -1 && m_pane == PanePerspective)
            level[fixed] += std::copysign(m_start.size[fixed] / 2, m_press.direction[fixed]); // the side looked towards
        const int first = Qmi_LinePlaneIntersect(m_press, level, fixed, from);
        const int second = Qmi_LinePlaneIntersect(ray, level, fixed, to);
        if (first == second && first >= -1)
            form()->placeSensor(RX_MAIN::SnapToGrid(m_start.position + (to - from), RX_MAIN::Snap::ButAxis, fixed),
                                m_start.size);
    }
    void pull(const Ray &ray) const
    {
        const int axis = std::abs(m_handle.number) - 1;
        Vec3 direction(0), from, to, position = m_start.position, size = m_start.size;
        direction[axis] = 1;
        if (Qmi_LineLineIntersect(m_press, {position, direction}, from) < 0 ||
            Qmi_LineLineIntersect(ray, {position, direction}, to) < 0)
            return;
        const Vec3 face = position + direction * (size[axis] * (m_handle.number > 0 ? 0.5 : -0.5));
        if (m_handle.kind == HandleResize)
            Qmi_RelocateBySize(m_start.position, m_start.size, direction, {Vec3(-0.5), Vec3(0.5)}, m_handle.number,
                               face + (to - from), snapStep(), position, size);
        else
            position = RX_MAIN::SnapToGrid(position + (to - from), RX_MAIN::Snap::OnlyAxis, axis);
        form()->placeSensor(position, size);
    }

    const int m_pane;
    const Ray m_press;
    const HandleHit m_handle;
    const Sensor m_start;
    bool m_begun = false;
};

class SensorTool : public PaneTool
{
public:
    bool press(PaneView &view, const PaneMouse &mouse) override
    {
        if (!form() || mouse.button != Qt::LeftButton)
            return false;
        const Ray ray = rayAt(view.pane(), mouse.position);
        HandleHit handle;
        if (form()->selected() < 0 || Qmi_SelectHandle(ray, handle) < 0 || handle.kind == HandleBody) {
            handle = {};
            form()->Sen_SelectList(Qmi_SelectSensor(ray));
        }
        if (form()->selected() >= 0)
            view.startDrag(std::make_unique<SensorDrag>(view.pane(), ray, handle));
        return form()->selected() >= 0;
    }

    bool key(PaneView &view, const QKeyEvent &key) override
    {
        if (!form() || view.isDragging())
            return false;
        if (const int count = Qmi_GetSensorNum(EditSelection.CurrentParts); key.key() == Qt::Key_Space && count > 0) {
            form()->Sen_SelectList((form()->selected() + 1) % count);
            return true;
        }
        static const QHash<int, QPointF> arrows{
            {Qt::Key_Left, {-1, 0}}, {Qt::Key_Right, {1, 0}}, {Qt::Key_Up, {0, -1}}, {Qt::Key_Down, {0, 1}}};
        if (form()->selected() < 0 || !arrows.contains(key.key()))
            return false;
        const Sensor sensor = form()->sensor();
        const QPointF arrow = arrows[key.key()];
        const double step = Qmi_GetGridInterval() / (key.modifiers() & Qt::ShiftModifier ? 10 : 2);
        if (key.modifiers() & Qt::AltModifier)
            form()->placeSensor(sensor.position, sensor.size * std::pow(2, -arrow.y()));
        else
            form()->placeSensor(sensor.position + arrowDirection(arrow, view.pane(), sensor.position) * step,
                                sensor.size);
        return true;
    }
};

const AreaCommands commands([](Actions &, MainWindow &window) {
    addPaneTool(window, PaneTool::Input, std::make_unique<SensorTool>());
});

} // namespace

void Tree::editSensors()
{
    ToolWindow::open<SensorDefineForm>();
    RX_MAIN::ShowCommandGuide("SensorDef");
}
