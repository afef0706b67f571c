#include "main/lights/lightfields.h"

#include "controls/angledial.h"
#include "controls/commandbutton.h"
#include "controls/slider.h"
#include "engine/scene.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/lights/lamps.h"
#include "main/lights/suncourse.h"
#include "main/lights/sundirect.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;
using namespace LIT_MAIN;

namespace
{

constexpr Attenuation AttenuationPresets[] = {{1, 0, 0}, {0.1, 0.0005, 0.0000001}, {0, 0.002, 0}, {0, 0, 0.00005}};
constexpr int Blurs[] = {0, 96, 160, 255};

QColor toColour(const Color3 &c)
{
    const glm::vec3 within = glm::clamp(Vec3(c.r, c.g, c.b), 0.0, 1.0);
    return QColor::fromRgbF(within.r, within.g, within.b);
}

Color3 fromColour(const QColor &c) { return {c.redF(), c.greenF(), c.blueF()}; }

/// A lamp's description keeps 32 bits of each number.
int presetOf(const Attenuation &a)
{
    const auto stored = [](const Attenuation &b) { return glm::vec3(b.constant, b.linear, b.quadratic); };
    const auto found = std::ranges::find(AttenuationPresets, stored(a), stored);
    return int(found - AttenuationPresets) % int(std::size(AttenuationPresets));
}

bool hasAim(LightKind kind) { return kind != LightKind::Point; }
bool hasPlace(LightKind kind) { return kind != LightKind::Parallel; }

/// A new light is a parallel one, which needs no place: it has none but a direction.
bool isNowhere(const LightRecord &light) { return glm::length(light.location) < 2; }

/// Where the user looks, a little before what he sees there, and aimed at that.
void putInSight(LightRecord &light)
{
    constexpr double Before = 1000;
    const PaneView *pane = MainWindow::instance()->panes().pane(PanePerspective);
    const Ray sight = rayAt(PanePerspective, pane->rect().center());
    const Vec3 seen = pointUnder(PanePerspective, pane->rect().center());
    light.location = glm::round(seen - sight.direction * std::min(Before, glm::distance(seen, sight.origin) / 2));
    light.elevation = std::round(glm::degrees(std::asin(std::clamp(-sight.direction.z, -1.0, 1.0))));
    light.azimuth = std::round(glm::degrees(std::atan2(-sight.direction.y, -sight.direction.x)));
}

template <class Layout> Layout *bare()
{
    auto *layout = new Layout(new QWidget);
    layout->setContentsMargins({});
    return layout;
}

} // namespace

Vec3 LIT_MAIN::RGBToHSV(const Color3 &colour)
{
    const QColor c = toColour(colour);
    return {std::max(0.0f, c.hsvHueF()) * 360, c.hsvSaturationF() * 100, c.valueF() * 100};
}

Color3 LIT_MAIN::HSVToRGB(const Vec3 &hsv)
{
    return fromColour(QColor::fromHsvF(float(std::fmod(hsv.x, 360) / 360), float(hsv.y / 100), float(hsv.z / 100)));
}

void LIT_MAIN::lightWasEdited(int light)
{
    StorePartsLightInfo(light);
    emit lightEvents().edited();
    if (const QString name = Qmi_GetLightName(light); light == 0 || name == u"補助光源" || name == u"補助光源2")
        emit lightEvents().sunEdited();
    RX_MAIN::RedrawAllPanes();
}

LightFields::LightFields(QWidget &owner, FieldSet &fields, bool relative)
    : m_owner(owner), m_fields(fields), m_relative(relative)
{
    QObject::connect(&lightEvents(), &LightEvents::edited, &owner, [this] {
        followWithView();
        m_fields.show();
    });
}

void LightFields::setLight(int light)
{
    checkNumbers(&m_owner); // what was typed belongs to the light that is left
    LightRecord exists;
    m_light = Qmi_GetLight(light, exists) < 0 ? -1 : light;
    Qmi_SetCurrentLight(m_light);
    followWithView();
    m_fields.show(true);
    RX_MAIN::RedrawAllPanes();
}

LightRecord LightFields::record() const
{
    LightRecord record;
    Qmi_GetLight(m_light, record);
    if (m_relative) {
        record = relativeRecord(m_light);
        const int lamp = Qmi_GetLightParts(m_light);
        Qmi_TransferPoints({&record.location, 1}, lamp, asLevel(lamp));
    }
    return record;
}

void LightFields::edit(const std::function<void(LightRecord &)> &change)
{
    LightRecord changed = record();
    change(changed);
    if (m_light < 0 || changed == record())
        return;
    UndoRecord step(QME_UNDO_ONE_LIGHT, u"光源パレット(更新)"_s);
    Qmi_SetLight(m_light, changed, Qmi_GetLightName(m_light));
    if (const int lamp = Qmi_GetLightParts(m_light); m_relative) {
        Qmi_SetPartsLightDirection(lamp, changed.elevation, changed.azimuth, changed.direction);
        Qmi_TransferPoints({&changed.location, 1}, asLevel(lamp), lamp);
        Qmi_SetPartsLightLocation(lamp, changed.location);
    }
    lightWasEdited(m_light);
    step.keep();
}

void LightFields::holdStep(bool held)
{
    if (held)
        m_drag.emplace(QME_UNDO_ONE_LIGHT, u"光源パレット(更新)"_s);
    else if (m_drag)
        m_drag->keep();
}

void LightFields::enableWhen(QWidget *control, std::function<bool(LightKind)> applies)
{
    m_fields.onShow([=, this] {
        control->setEnabled(m_light >= 0 && (!needsSwitchOn || Qmi_GetLightSwitch(m_light)) &&
                            (!applies || applies(record().kind)));
    });
}

Vec3 LightFields::hsv()
{
    const Color3 colour = record().diffuse;
    if (toColour(HSVToRGB(m_hsv)).rgb() != toColour(colour).rgb())
        m_hsv = glm::round(RGBToHSV(colour));
    return m_hsv;
}

double LightFields::levelValue(Level level)
{
    const LightRecord now = record();
    if (level < Ambient)
        return hsv()[level];
    return level == Ambient ? now.ambientRatio * 100
                            : Vec3(now.diffuse.r, now.diffuse.g, now.diffuse.b)[level - Red] * 255;
}

void LightFields::setLevel(Level level, double value)
{
    edit([&](LightRecord &light) {
        if (level < Ambient) {
            m_hsv = hsv();
            m_hsv[level] = value;
            light.diffuse = HSVToRGB(m_hsv);
        } else if (level == Ambient) {
            light.ambientRatio = value / 100;
        } else {
            (level == Red ? light.diffuse.r : level == Green ? light.diffuse.g : light.diffuse.b) = value / 255;
        }
    });
}

QWidget *LightFields::level(Level level)
{
    const int most = level == Hue ? 360 : level >= Red ? 255 : 100;
    NumberEdit *edit = m_fields.number(
        new NumberEdit, [=, this] { return levelValue(level); }, [=, this](double value) { setLevel(level, value); });
    edit->setRange(0, most);
    edit->setFixedWidth(48);
    auto *slider = new SliderControl;
    slider->setRange(0, most);
    slider->setPageStep(most / 10);
    slider->setMinimumWidth(80);
    slider->setFocusPolicy(Qt::ClickFocus);
    m_fields.onShow([=, this] { slider->setValue(qRound(levelValue(level))); });
    QObject::connect(slider, &SliderControl::MouseDown, [this] { holdStep(true); });
    QObject::connect(slider, &SliderControl::MouseUp, [this] { holdStep(false); });
    QObject::connect(slider, &SliderControl::Scroll, [=, this] {
        setLevel(level, slider->value());
        m_fields.show(true);
    });
    auto *row = bare<QHBoxLayout>();
    row->addWidget(slider, 1);
    row->addWidget(edit);
    row->parentWidget()->setFocusProxy(edit);
    enableWhen(row->parentWidget());
    return row->parentWidget();
}

QWidget *LightFields::colour(const QString &caption)
{
    auto *button = new QPushButton(caption);
    button->setAutoDefault(false);
    button->setIconSize({40, 14});
    m_fields.onShow([=, this] {
        QPixmap swatch(button->iconSize());
        swatch.fill(toColour(HSVToRGB({hsv().x, hsv().y, 100})));
        QPainter(&swatch).drawRect(swatch.rect().adjusted(0, 0, -1, -1));
        button->setIcon(swatch);
    });
    QObject::connect(button, &QPushButton::clicked, [this] {
        if (const QColor chosen = QColorDialog::getColor(toColour(record().diffuse), &m_owner); chosen.isValid())
            edit([&](LightRecord &light) { light.diffuse = fromColour(chosen); });
    });
    enableWhen(button);
    return button;
}

QComboBox *LightFields::kind()
{
    QComboBox *box = m_fields.list(
        {u"平行光源"_s, u"点光源"_s, u"ｽﾎﾟｯﾄﾗｲﾄ"_s}, [this] { return int(record().kind); },
        [this](int index) {
            edit([=](LightRecord &light) {
                light.kind = LightKind(index);
                if (hasPlace(light.kind) && isNowhere(light))
                    putInSight(light);
            });
        });
    enableWhen(box, [this](LightKind) { return !isProtected(m_light); });
    return box;
}

QComboBox *LightFields::attenuation()
{
    QComboBox *box = m_fields.list(
        {u"なし"_s, u"減衰(弱)"_s, u"減衰(中)"_s, u"減衰(強)"_s},
        [this] { return hasPlace(record().kind) ? presetOf(record().attenuation) : 0; },
        [this](int index) { edit([=](LightRecord &light) { light.attenuation = AttenuationPresets[index]; }); });
    enableWhen(box, hasPlace);
    return box;
}

QComboBox *LightFields::softShadow()
{
    QComboBox *box = m_fields.list(
        {u"なし"_s, u"弱"_s, u"中"_s, u"強"_s},
        [] { return int(std::ranges::lower_bound(Blurs, Qmi_GetDrawOption(ShadowSoftness)) - Blurs) % 4; },
        [](int index) {
            Qmi_SetDrawOption(ShadowSoftness, Blurs[index]);
            RX_MAIN::RedrawPane(PanePerspective);
        });
    enableWhen(box, [this](LightKind kind) { return m_light == 0 && kind == LightKind::Parallel; });
    return box;
}

QWidget *LightFields::dial(double LightRecord::*angle, const QString &caption)
{
    const bool isElevation = angle == &LightRecord::elevation;
    const auto set = [=, this](double degrees) {
        const double turn = std::remainder(degrees, 360);
        degrees = isElevation ? std::clamp(degrees, -90.0, 90.0) : turn == -180 ? 180 : turn;
        edit([=](LightRecord &light) { light.*angle = std::round(degrees * 100) / 100; });
    };
    NumberEdit *field = m_fields.angle([=, this] { return record().*angle; }, set);
    field->setRange(-1e10, 1e10);
    field->setFixedWidth(84);
    auto *dial = new AngleDial(isElevation ? AngleDial::Form::HalfCircle : AngleDial::Form::Circle);
    dial->setFixedSize(64, 64);
    dial->setFocusPolicy(Qt::ClickFocus);
    m_fields.onShow([=, this] { dial->setAngle(record().*angle); });
    QObject::connect(dial, &AngleDial::dragStarted, [this] { holdStep(true); });
    QObject::connect(dial, &AngleDial::dragEnded, [this] { holdStep(false); });
    QObject::connect(dial, &AngleDial::angleEdited, set);
    QGridLayout *grid = fieldGrid();
    addRow(grid, caption, field);
    auto *column = bare<QVBoxLayout>();
    column->addWidget(dial, 0, Qt::AlignRight);
    column->addLayout(grid);
    enableWhen(column->parentWidget(), hasAim);
    return column->parentWidget();
}

NumberEdit *LightFields::spotAngle()
{
    NumberEdit *field =
        m_fields.angle([this] { return record().spotAngle; },
                       [this](double degrees) {
                           edit([=](LightRecord &light) { light.spotAngle = std::clamp(degrees, 0.0, 90.0); });
                       });
    field->setRange(-1e10, 1e10);
    enableWhen(field, [](LightKind kind) { return kind == LightKind::Spot; });
    return field;
}

NumberEdit *LightFields::location(int axis)
{
    NumberEdit *field = m_fields.number(
        new LengthEdit, [=, this] { return record().location[axis]; },
        [=, this](double length) { edit([=](LightRecord &light) { light.location[axis] = length; }); });
    enableWhen(field, hasPlace);
    return field;
}

QPushButton *LightFields::sunDirection()
{
    auto *button = commandButton(u"太陽方向指定(&Q)..."_s, [this] {
        SunAngles sun{};
        if (!Lit_SunDirect::Execute(&m_owner, sun.azimuth, sun.elevation))
            return;
        sun = seenFromPart(sun, m_relative ? Qmi_GetLightParts(m_light) : asLevel(EditSelection.CurrentParts));
        edit([&](LightRecord &light) {
            light.azimuth = sun.azimuth;
            light.elevation = sun.elevation;
        });
    });
    enableWhen(button, [](LightKind kind) { return kind == LightKind::Parallel; });
    return button;
}

QCheckBox *LightFields::viewFromLight(const QString &caption)
{
    auto *box = new QCheckBox(caption);
    m_fields.onShow([=, this] { box->setChecked(m_ownView.has_value()); });
    QObject::connect(box, &QCheckBox::clicked, [this](bool on) {
        if (!on)
            return endViewFromLight();
        m_ownView = cameraOf();
        followWithView();
    });
    enableWhen(box, hasAim);
    return box;
}

void LightFields::followWithView()
{
    if (!m_ownView)
        return;
    setCamera(*m_ownView);
    if (View view = m_ownView->view; Qmi_GetLightView(m_light, view) >= 0) {
        Qmi_SetView(CurrentView, 0, view);
        if (record().kind == LightKind::Parallel) // which comes from no place of the house
            Qmi_ViewWholePerspective(WholeLevel);
    }
    showViewChange();
}

void LightFields::endViewFromLight()
{
    if (const std::optional<Camera> own = std::exchange(m_ownView, {})) {
        setCamera(*own);
        showViewChange();
    }
}

QWidget *LightFields::placePage()
{
    QGridLayout *place = fieldGrid();
    auto *caption = new QLabel(u"位置:"_s);
    enableWhen(caption, [](LightKind kind) { return kind != LightKind::Parallel; });
    place->addWidget(caption, 0, 0, 1, 2);
    for (int axis = 0; axis < 3; ++axis)
        addRow(place, u"&%1:"_s.arg(QChar(u"XYZ"[axis])), location(axis));
    addRow(place, u"角度(&T):"_s, spotAngle());
    auto *page = new QGridLayout(new QWidget);
    page->setHorizontalSpacing(14);
    page->addWidget(dial(&LightRecord::azimuth, u"方向(&I):"_s), 0, 0);
    page->addWidget(dial(&LightRecord::elevation, u"仰角(&J):"_s), 0, 1);
    page->addWidget(sunDirection(), 1, 0, 1, 2, Qt::AlignRight);
    page->addLayout(place, 0, 2, 2, 1);
    page->setRowStretch(2, 1);
    return page->parentWidget();
}

QTabWidget *LightFields::pages(const std::function<void(QGridLayout *)> &more)
{
    auto *tabs = new QTabWidget;
    const auto addPage = [tabs](const QString &title, QLayout *content) {
        auto *page = new QWidget;
        page->setLayout(content);
        tabs->addTab(page, title);
    };
    QGridLayout *colours = fieldGrid(), *other = fieldGrid();
    addRow(colours, u"種類(&K):"_s, kind());
    addRow(colours, u"光の色:"_s, colour(u"ﾊﾟﾚｯﾄ(&C)..."_s));
    addRow(colours, u"色相(&H):"_s, level(Hue));
    addRow(colours, u"彩度(&S):"_s, level(Saturation));
    addRow(colours, u"明るさ(&V):"_s, level(Brightness));
    addRow(colours, u"環境光(&E):"_s, level(Ambient));
    addPage(u"明るさ・色"_s, colours);
    tabs->addTab(placePage(), u"位置・方向"_s);
    addRow(other, u"減衰(&M):"_s, attenuation());
    more(other);
    addPage(u"他"_s, other);
    return tabs;
}
