// The palette's page of the sunlight check. Whether a check is on, and for when and where, stands in the design: it
// keeps the lights from before the check, and knows the chosen day.
#include "HostUtil/scenerecords.h"
#include "engine/angles.h"
#include "engine/blocks.h"
#include "engine/data/scenedata.h"
#include "engine/engineaside.h"
#include "engine/lightfile.h"
#include "engine/options.h"
#include "engine/session.h"
#include "engine/sitelights.h"
#include "main/core/changes.h"
#include "main/core/palettepages.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/lights/lamps.h"
#include "main/lights/presets.h"
#include "main/lights/sungraph.h"
#include "main/lights/sunspot.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/mainwindow.h"
#include "main/uistate/modeset.h"
#include "main/uistate/uictl.h"
#include "main/views/axisdisplay.h"
#include "platform/inifile.h"
#include "platform/library.h"
#include "platform/usersettings.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QElapsedTimer>
#include <QLabel>
#include <QPushButton>
#include <QSlider>
#include <QTimer>
#include <map>

using namespace Qt::StringLiterals;

namespace
{

// In seconds: 14400 to 72000 in steps of ten minutes, which makes 96 steps.
constexpr int FirstTime = SunGraph::FirstHour * 3600, LastTime = SunGraph::LastHour * 3600, SliderStep = 600;
const QString StepName = u"日当たりチェック"_s;

constexpr double LowSun = 8, Dark = -5; // degrees

/// Turned to the design's north.
const ScenePreset &packOf(const QString &hour)
{
    // Each pack is read from its file once and then kept; one that failed to load is tried again
    // at the next call. References into a map stay valid when others are added, so callers may
    // hold two packs at a time.
    static std::map<QString, ScenePreset> packs;
    ScenePreset &pack = packs[hour];
    if (!pack.exists())
        pack.Load(libraryFolder() + u"/LightAndBack/標準/%1.ini"_s.arg(hour));
    // Set on each call, because the design may have been turned or replaced since the pack was
    // loaded.
    pack.North = GetDirection();
    return pack;
}
const ScenePreset &dayPack() { return packOf(u"01昼"_s); }
const ScenePreset &packUnder(double elevation)
{
    // Above 8 degrees it is day, above -5 evening, and from there down night. Exactly 8 is already
    // evening.
    return elevation > LowSun ? dayPack() : packOf(elevation > Dark ? u"02夕"_s : u"03夜"_s);
}

QString timeText(int seconds, const QString &hours = u"時"_s)
{
    // 45000 seconds read as 12 hours 30 minutes. Minutes have two digits, and `hours` lets the
    // same format serve for durations.
    return u"%1%2%3分"_s.arg(seconds / 3600 % 24).arg(hours).arg(seconds / 60 % 60, 2, 10, QChar(u'0'));
}

QPushButton *switchButton(const QString &caption)
{
    auto *button = new QPushButton(caption);
    button->setCheckable(true);
    return button;
}

/// The day pack is made for bright rooms, in which a low sun's patch on the floor would hardly show. Here the sky gives
/// less, and the sun the more the lower it stands. What the sky gives fades when the sun has set.
void makeSun(LightRecord &light, const SunAngles &sun)
{
    constexpr double OnTheFloor = 0.45, Sky = 0.27, NightSky = 0.06;
    // At 30 degrees the strength is 0.45 / 0.5 = 0.9. A high sun stops at 0.55 and a low one at 1;
    // the 0.01 prevents a division by zero or by a negative sine.
    const double strength = std::clamp(OnTheFloor / std::max(sinDegrees(sun.elevation), 0.01), 0.55, 1.0);
    // 0 while the sun is up, 1 from -5 degrees down. At -2.5 it is 0.5, so colour and ambient
    // light stand halfway: 0.165 between 0.27 and 0.06.
    const double night = std::clamp(sun.elevation / Dark, 0.0, 1.0);
    const Vec3 hue = strength * glm::mix(Vec3(1, 0.98, 0.94), Vec3(0.46, 0.58, 1), night);
    light.elevation = sun.elevation;
    light.azimuth = sun.azimuth;
    light.diffuse = {hue.x, hue.y, hue.z};
    light.ambientRatio = glm::mix(Sky, NightSky, night);
}

SunAngles sunOf(const SunnyInfo &check)
{
    // The design counts places from 1, the list from 0.
    return sunAngles({LocationDB::at(check.location - 1), check.season, GetDirection()}, check.seconds);
}

/// The check under which the design stands, until its own lights are given back or all are laid anew.
std::optional<SunnyInfo> currentCheck() { return ScenePreset::isKeptInDesign() ? GetExtendSunnyInfo() : std::nullopt; }

void setCheck(const SunnyInfo &check)
{
    // The former sun comes from the record still in the design, which is why the new check is
    // stored last. Without a record both suns are the same and follow() finds nothing to do.
    const SunAngles sun = sunOf(check), former = sunOf(GetExtendSunnyInfo().value_or(check));
    packUnder(sun.elevation).follow(packUnder(former.elevation));
    LightRecord light;
    QString name;
    Qmi_GetSiteLight(0, light, &name);
    // Light 0 is the sun here. This comes after follow(), so that the computed direction and
    // colour win over those of the pack, while the rest of the record and the name stay.
    makeSun(light, sun);
    Qmi_SetSiteLight(0, light, name);
    SetExtendSunnyInfo(check);
}

/// Of the library, unlike a colour or a photograph.
bool isBeforeSky()
{
    const auto document = Qmi_Snapshot()->document;
    return document->background.kind == BackInfo::Picture && document->backPicture && document->backPicture->land();
}

/// What the day pack has laid follows the hour from there.
void beginAtNoon(SunnyInfo check)
{
    // The day pack has just been laid, so the record must say noon: the next setCheck() then takes
    // the day pack as the former one and can move on to evening or night.
    check.seconds = 12 * 3600;
    SetExtendSunnyInfo(check);
}

/// Designs of earlier versions don't tell whether a check is still on, but then the sun stands where the chosen day has
/// it. The night was as bright as the day there, and the sky of the hour was only shown: they get the present check.
void takeOverCheck()
{
    constexpr double Near = 0.01;
    const std::optional<SunnyInfo> check = GetExtendSunnyInfo();
    // Nothing to do without a stored day, or when the design already carries the mark of the
    // present kind.
    if (!check || ScenePreset::isKeptInDesign())
        return;
    const NoChange bookkeeping;
    ScenePreset former;
    // Finds a set without that mark, if there is one, and removes it from the design even when the
    // sun turns out to stand elsewhere.
    const bool isKept = former.fetchKept();
    const SunAngles sun = sunOf(*check);
    LightRecord now;
    Qmi_GetSiteLight(0, now);
    // Both angles have to agree within a hundredth of a degree, the azimuth around the circle. If
    // not, the sun is not that of a check and the lights stay as they are.
    if (std::abs(now.elevation - sun.elevation) > Near ||
        std::abs(std::remainder(now.azimuth - sun.azimuth, 360)) > Near)
        return;
    if (!isKept) {
        // No former lights are known, so the day pack is applied aside and the result is taken for
        // them. Lamp switches are not captured, so restoring will not touch them from this set.
        const EngineAside aside;
        dayPack().apply(false, ScenePreset::Lights);
        former.Aquire(ScenePreset::Lights);
    }
    // The landscape shown becomes the sky to give back, and that of the day pack takes its place,
    // from which setCheck() can go on to the sky of the hour.
    if (!former.background() && isBeforeSky()) {
        former.takeBackground();
        Bak_Image::Bak_SetBackData(*dayPack().background());
    }
    former.keepInDesign();
    // `check` was copied before, so the chosen hour survives this and is set in the next line.
    beginAtNoon(*check);
    setCheck(*check);
}

std::map<int, StoredLight> lightsNow()
{
    std::map<int, StoredLight> lights;
    for (const int light : LIT_MAIN::allLights()) {
        // The map is keyed by light index, which lets putBack() compare the same light in several
        // states.
        StoredLight &now = lights[light] = {{}, {}, Qmi_GetLightSwitch(light), Qmi_GetShadeModeForRayTrace(light)};
        Qmi_GetSiteLight(light, now.record, &now.name);
    }
    return lights;
}

/// Takes back what the check has done to the lights, and nothing that the user has done to them since: what that is
/// shows by doing the check's work once more, aside.
void putBack(const ScenePreset &former)
{
    // First the free lights and the sky that still stand as the pack of the hour left them return
    // to the former ones.
    former.follow(packUnder(sunOf(GetExtendSunnyInfo().value_or(SunnyInfo())).elevation));
    std::map<int, StoredLight> before, checked;
    {
        const EngineAside aside;
        // The same order as in chooseSeason(): the former lights, then the day pack over them.
        // `before` and `checked` thus show what the check alone has changed.
        former.apply(false, ScenePreset::Lights);
        before = lightsNow();
        dayPack().apply(false, ScenePreset::Lights);
        checked = lightsNow();
    }
    for (const auto &[light, now] : lightsNow()) {
        const StoredLight &was = before[light], &then = checked[light];
        // The sun is set anew with each move, so its record goes back without a comparison. Its
        // present name stays.
        if (light == 0)
            Qmi_SetSiteLight(light, was.record, now.name);
        if (Qmi_GetLightParts(light) < 0 && now.shadeMode == then.shadeMode)
            Qmi_SetShadeModeForRayTrace(light, was.shadeMode);
        // A light that was on before and that the pack switched off comes on again if it is still
        // off. If the user has switched it since, it differs from `checked` and is left alone.
        if (now.on == then.on)
            LIT_MAIN::SetLightSwitch(light, was.on);
    }
}

// The design holds the state of the check, and the controls are read from it again after each
// change. During a drag or a playing it is the other way round: m_step is set, the controls lead,
// and the design is not read back until commit() closes the step. m_season says whether a check is
// on, and below zero most controls are disabled and the sun is not moved.
class SunnyPaletteControl : public PalettePage
{
public:
    explicit SunnyPaletteControl(MainWindow &);
    void enter() override;
    void leave() override;

private:
    void layOut();
    bool isActive() const { return m_season >= 0; }
    // Only while a check is on, since m_season is used as an index and is -1 otherwise.
    SunnyInfo chosen(int time) const { return {m_places->currentIndex() + 1, Seasons[m_season], time}; }
    SunDay day() const { return {LocationDB::at(m_places->currentIndex()), Seasons[m_season], GetDirection()}; }
    int time() const { return FirstTime + m_time->value() * SliderStep; }

    void readDesign();
    void storeSettings() const;
    void chooseSeason(int season);
    void restore();
    void rest();
    void moveSun(int time);
    void commit();
    void UpDateData();
    void startPlaying();
    void Play();
    void Abort();

    int m_season = -1;                // of `Seasons`, as the design was last read
    std::optional<UndoRecord> m_step; // of a drag or a playing
    QTimer m_ticks;
    QElapsedTimer m_clock;
    // The axis display as startPlaying() found it; Abort() puts it back.
    bool m_hadAxes = false;

    const QList<QPushButton *> m_seasons{switchButton(u"春・秋"_s), switchButton(u"夏"_s), switchButton(u"冬"_s)};
    QComboBox *m_places = new QComboBox;
    QCheckBox *m_symbols = new QCheckBox(u"光源を表示"_s);
    QPushButton *m_restore = new QPushButton(u"光源を元に戻す"_s), *m_play = switchButton(u"再生"_s),
                *m_repeat = switchButton(u"繰り返し"_s), *m_check = switchButton(u"地点指定"_s);
    QSlider *m_time = new QSlider(Qt::Horizontal);
    SunGraph *m_graph = new SunGraph;
    QLabel *m_daylight = new QLabel, *m_now = new QLabel, *m_hours = new QLabel;
};

SunnyPaletteControl::SunnyPaletteControl(MainWindow &window)
{
    setObjectName(u"SunnyPalette"_s);
    m_places->addItems(LocationDB::Names());
    m_symbols->setChecked(true);
    m_time->setRange(0, (LastTime - FirstTime) / SliderStep);
    // A page step is six slider steps, which is one hour.
    m_time->setPageStep(3600 / SliderStep);
    m_ticks.setInterval(30);
    layOut();

    for (int i = 0; i < m_seasons.size(); ++i)
        connect(m_seasons[i], &QPushButton::clicked, this, [this, i] { chooseSeason(i); });
    connect(m_places, &QComboBox::activated, this, [this] {
        commit();
        UpDateData();
    });
    // A playing that still runs is ended first and closes its own step, so that the drag begins a
    // new one.
    connect(m_time, &QSlider::sliderPressed, this, [this] {
        Abort();
        m_step.emplace(QME_UNDO_LIGHT, StepName);
    });
    // While the handle is held, changes only move the sun within the open step. Keys and the wheel
    // commit at once, each as a step of its own. During a playing commit() returns immediately.
    connect(m_time, &QSlider::valueChanged, this, [this] { m_time->isSliderDown() ? moveSun(time()) : commit(); });
    connect(m_time, &QSlider::sliderReleased, this, &SunnyPaletteControl::commit);
    // clicked comes only from the user, so UpDateData() can set the button's mark without starting
    // or ending a playing.
    connect(m_play, &QPushButton::clicked, this, [this](bool on) { on ? startPlaying() : Abort(); });
    connect(&m_ticks, &QTimer::timeout, this, &SunnyPaletteControl::Play);
    connect(m_restore, &QPushButton::clicked, this, &SunnyPaletteControl::restore);
    connect(m_check, &QPushButton::clicked, &sunSpot(), &SunSpot::SetSunlightCheckMode);
    connect(m_symbols, &QCheckBox::clicked, this, [](bool on) {
        Qmi_SetExtEnv(ItemLightSymbols, on);
        RX_MAIN::RedrawAllPanes();
    });
    connect(&sunSpot(), &SunSpot::changed, this, &SunnyPaletteControl::UpDateData);
    connect(&events(), &ProgramEvents::sceneChanged, this, &SunnyPaletteControl::UpDateData);
    connect(&events(), &ProgramEvents::cancelViewInputModes, this, &SunnyPaletteControl::Abort);
    connect(&events(), &ProgramEvents::closeToolWindows, this, &SunnyPaletteControl::Abort);
    // Whatever the user did meanwhile would become part of the playing's step of undo.
    connect(&window.actions(), &Actions::starting, this, &SunnyPaletteControl::Abort);
    connect(&events(), &ProgramEvents::modeChanged, this, [this] {
        if (!inMode(ModeSunlightCheck))
            Abort();
    });
    connect(&events(), &ProgramEvents::documentReplaced, this, [this] {
        // The place of the new design becomes the usual one, or the first in the list if its
        // number is unknown.
        if (const std::optional<SunnyInfo> info = GetExtendSunnyInfo())
            LocationDB::SunDirPrefecture.set(LocationDB::validIndex(info->location - 1, 0));
        rest();
    });
    // applyLightPack() sends this, also when chooseSeason() calls it, and so resets m_season in
    // the middle of that method.
    connect(&lightEvents(), &LightEvents::sunEdited, this, [this] {
        rest();
        UpDateData();
    });
}

void SunnyPaletteControl::layOut()
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 6, 6, 6);
    row->setSpacing(14);
    auto *choice = new QGridLayout, *course = new QGridLayout;
    choice->setSpacing(4);
    for (int i = 0; i < m_seasons.size(); ++i) {
        m_seasons[i]->setMinimumWidth(60);
        choice->addWidget(m_seasons[i], 0, i);
    }
    choice->addWidget(new QLabel(u"所在地"_s), 1, 0);
    choice->addWidget(m_places, 1, 1, 1, 2);
    choice->addWidget(m_restore, 2, 0, 1, 2);
    choice->addWidget(m_symbols, 2, 2);
    course->setSpacing(2);
    course->addWidget(m_daylight, 0, 0);
    course->addWidget(m_now, 0, 1, Qt::AlignRight);
    course->addWidget(m_time, 1, 0, 1, 2);
    course->addWidget(m_graph, 2, 0, 1, 2);
    row->addLayout(choice);
    row->addLayout(course, 1);
    // Room for the longest text, so that the layout does not jump as the numbers change.
    m_hours->setMinimumWidth(m_hours->fontMetrics().horizontalAdvance(u"日照時間 00時間00分"_s));
    for (const QWidgetList &controls : {QWidgetList{m_play, m_repeat}, QWidgetList{m_check, m_hours}}) {
        auto *column = new QVBoxLayout;
        for (QWidget *control : controls)
            column->addWidget(control);
        column->addStretch();
        row->addLayout(column);
    }
}

void SunnyPaletteControl::enter()
{
    RX_UICTL::ChangeMode(ModeSunlightCheck);
    Qmi_SetExtEnv(ItemLightSymbols, m_symbols->isChecked());
    UpDateData();
    RX_UICTL::ShowStatusHint(u"季節と時刻を選ぶと、そのときの日差しと影がパース図に出ます"_s);
}

void SunnyPaletteControl::leave()
{
    // Ends a playing while this mode still holds, so that its sun is committed and the axis
    // display returns.
    Abort();
    // Only from the two modes of this page; a mode that another tool has begun is left running.
    if (inMode(ModeSunlightSetup, ModeSunlightCheck))
        RX_UICTL::BackToTool();
    Qmi_SetExtEnv(ItemLightSymbols, LightSymbolsHidden);
    RX_UICTL::ShowStatusMessage({});
    RX_MAIN::RedrawAllPanes();
}

void SunnyPaletteControl::readDesign()
{
    const std::optional<SunnyInfo> check = currentCheck();
    m_season = check ? seasonChoice(check->season) : -1;
    const int usual = LocationDB::SunDirPrefecture.peek();
    // The stored day is read even when no check is on, so the slider keeps the last hour. Without
    // one it stands at noon.
    const int seconds = GetExtendSunnyInfo().value_or(SunnyInfo{.seconds = 12 * 3600}).seconds;
    // Without this, setting the slider would call commit() and write into the design what has just
    // been read from it.
    const QSignalBlocker quiet(m_time);
    m_places->setCurrentIndex(LocationDB::validIndex(check ? check->location - 1 : usual, 0));
    // Times outside the bar move to its ends, and others to the nearest ten minutes: noon is
    // (43200 - 14400) / 600 = step 48.
    m_time->setValue(qRound(double(std::clamp(seconds, FirstTime, LastTime) - FirstTime) / SliderStep));
    m_now->setText(timeText(time()));
}

void SunnyPaletteControl::storeSettings() const
{
    const SettingsTogether together;
    LocationDB::SunDirPrefecture.set(m_places->currentIndex());
    // The place is remembered even without a check; season and hour only belong to one.
    if (!isActive())
        return;
    setSetting("Environment", "SunDirSeason", Seasons[m_season]);
    // Whole hours, as the dialog for the sun's direction reads them: 9:40 is saved as 10.
    setSetting("Environment", "SunDirTime", int(std::nearbyint(time() / 3600.0)));
}

void SunnyPaletteControl::chooseSeason(int season)
{
    UndoRecord record(QME_UNDO_LIGHT, StepName);
    if (!isActive()) {
        // What the user sees is the sky of the hour, unless he has no sky there or chooses another one.
        const int sky = isBeforeSky() ? ScenePreset::Background : 0;
        ScenePreset former;
        // Taken before the day pack changes the lights. The sky joins only when it is a landscape
        // of the library, so a colour or a photograph is neither stored nor replaced.
        former.Aquire(ScenePreset::Lights | ScenePreset::PartSwitches | sky);
        LIT_MAIN::applyLightPack(dayPack(), ScenePreset::Lights | sky);
        // Must follow applyLightPack(), whose apply() removes any kept set from the design.
        former.keepInDesign();
        beginAtNoon({m_places->currentIndex() + 1, Seasons[season]});
    }
    // Set only now, because the signal from applyLightPack() has reset it through rest(). commit()
    // needs it to move the sun from noon to the hour of the slider.
    m_season = season;
    commit();
    record.keep();
    UpDateData();
}

void SunnyPaletteControl::restore()
{
    // Ends a playing first, so that its step of undo is closed before the one for restoring
    // begins.
    rest();
    UndoRecord record(QME_UNDO_LIGHT, StepName);
    // Fetching also takes the set out of the design, and from then on currentCheck() finds none.
    if (ScenePreset former; former.fetchKept())
        putBack(former);
    record.keep();
    emit lightEvents().edited();
    UpDateData();
    RX_MAIN::RedrawAllPanes();
}

/// Someone else has set the sun, or is about to: a playing leaves it alone.
void SunnyPaletteControl::rest()
{
    // Before Abort(), whose commit() would otherwise set the sun once more.
    m_season = -1;
    Abort();
    sunSpot().SetSunlightCheckMode(false);
}

void SunnyPaletteControl::moveSun(int time)
{
    if (!isActive())
        return;
    setCheck(chosen(time));
    m_now->setText(timeText(time));
    RX_MAIN::RedrawAllPanes();
}

/// What the controls show goes into the design, as one step with the drag or the playing that led to it.
void SunnyPaletteControl::commit()
{
    // During a playing the slider's changes arrive here too; the sun is moved by Play() then, and
    // the step has to stay open.
    if (m_ticks.isActive())
        return;
    // A drag or a playing has already opened its step. Other changes get one here, and without a
    // check only the settings are saved.
    if (!m_step && isActive())
        m_step.emplace(QME_UNDO_LIGHT, StepName);
    moveSun(time());
    storeSettings();
    if (m_step)
        m_step->keep();
    m_step.reset();
}

void SunnyPaletteControl::UpDateData()
{
    if (!g_SunnyPaletteShown)
        return;
    // An open step means that the controls are ahead of the design and must not be set back.
    if (!m_step)
        readDesign();
    for (int i = 0; i < m_seasons.size(); ++i)
        m_seasons[i]->setChecked(i == m_season);
    for (QWidget *control : QWidgetList{m_time, m_now, m_restore, m_play, m_repeat})
        control->setEnabled(isActive());
    m_play->setChecked(m_ticks.isActive());
    m_check->setEnabled(isActive() && !m_ticks.isActive());
    m_check->setChecked(inMode(ModeSunlightSetup));

    const std::optional<Vec3> &spot = sunSpot().point();
    // With a point chosen, rays are cast for a level surface there, facing up; else the open sky
    // counts. Without a check the course is empty, which makes the graph a grey bar and the hours
    // zero.
    const SunCourse course = !isActive() ? SunCourse()
                             : spot      ? RX_MAIN::PickPartsAlongRay(day(), *spot, {0, 0, 1})
                                         : openCourse(day());
    const SunHours hours = hoursOf(course);
    m_graph->setCourse(course);
    m_daylight->setText(isActive() ? u"日の出 %1　日の入り %2"_s.arg(timeText(hours.sunrise), timeText(hours.sunset))
                                   : u"季節を選んでください"_s);
    m_hours->setText(
        spot ? u"日照時間 %1\n日影時間 %2"_s.arg(timeText(hours.sunshine, u"時間"_s), timeText(hours.shade, u"時間"_s))
             : QString());
}

void SunnyPaletteControl::startPlaying()
{
    // Other view tools end before the step opens, so that what they still write stays out of it.
    emit events().cancelViewInputModes();
    RX_UICTL::ChangeMode(ModeSunlightCheck);
    m_step.emplace(QME_UNDO_LIGHT, StepName);
    m_hadAxes = std::exchange(AxisIndicatorShown, false);
    m_clock.start();
    m_ticks.start();
    UpDateData();
}

void SunnyPaletteControl::Play()
{
    // After 2.5 seconds it is 14400 + 9000, or 6:30. The whole bar takes 16 seconds.
    const int now = FirstTime + int(m_clock.elapsed() * 3600 / 1000); // an hour a second
    // The slider moves in steps of ten minutes, while moveSun() below gets the exact second and
    // runs smoothly between them.
    m_time->setValue(qRound(double(now - FirstTime) / SliderStep));
    if (now <= LastTime)
        moveSun(now);
    else if (m_repeat->isChecked())
        m_clock.start();
    else
        Abort();
}

void SunnyPaletteControl::Abort()
{
    // Many signals lead here, most of them with no playing under way.
    if (!m_ticks.isActive())
        return;
    // The timer has to stop before commit(), which returns at once while it runs and would leave
    // the step open.
    m_ticks.stop();
    AxisIndicatorShown = m_hadAxes;
    commit();
    UpDateData();
}

const AreaPalettePage page(PaletteKind::Sunlight, makePage<SunnyPaletteControl>);
// Connected for the main window and not in the page, so taking over an older check does not depend
// on the page.
const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &window, takeOverCheck);
});

} // namespace
