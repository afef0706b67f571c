/*
 * Holds a set of lights, lamp switches and a background, and lays it over the scene. The set comes
 * from a preset file, from the scene itself or from blocks stored in the design, and each of these
 * sources clears the former content first. Laying it on reuses lights of the same name, walks the
 * part tree for the lamps and then sets the background. A preset can also follow another, changing
 * only what still stands as that one left it. North must be set after loading, since clearing
 * resets it, and applying a preset drops the set kept in the design.
 */
#include "main/lights/presets.h"

#include "engine/blocks.h"
#include "engine/packed.h"
#include "engine/scene.h"
#include "engine/sitelights.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/lights/lamps.h"
#include "main/mainwindow/layouts.h"
#include "platform/inifile.h"
#include "platform/library.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;
using namespace LIT_MAIN;

namespace
{

constexpr int FloorPlanId = 0x10000001;
// Kept is the key that marks a set written by keepInDesign(). A stored set without it can be
// fetched but does not count as kept.
const QString Head = u"QLT"_s, Kept = u"Kept"_s;

IniFile keptFile() { return IniFile::fromText(QString::fromUtf8(ReadPartsExtendBlock(0, FormerLightsBlock))); }

std::optional<BackgroundInfo> readBackground(const IniFile &file)
{
    const QString section = u"Background"_s, picture = file.text(section, u"Filename"_s);
    const QStringList colour = file.text(section, u"Color"_s).split(u',');
    // Needs the flag in the head section, and either three colour parts or the name of a picture.
    if (file.number(Head, section) == 0 || (colour.size() != 3 && picture.isEmpty()))
        return {};
    BackgroundInfo background;
    const auto level = [&](int i) {
        // Shares run from 0 to 1, so 0.2 becomes 51. Text that is no number, and values outside
        // that range, give 0; 1.5 is not cut down to 255.
        const double share = colour[i].toDouble();
        return share > 0 && share <= 1 ? int(std::nearbyint(share * 255)) : 0;
    };
    if (colour.size() == 3)
        background.colour = QColor(level(0), level(1), level(2));
    background.path = picture.isEmpty() ? QString() : findFile(libraryFolder() + u'/' + picture);
    // A picture that is not found leaves the path empty, and the background falls back to its
    // colour.
    background.type = background.path.isEmpty() ? BackgroundInfo::Colour : BackgroundInfo::Picture;
    const int mode = file.number(section, u"DisplayMode"_s);
    background.fit = mode == 3                ? BackgroundInfo::KeptInModel
                     : mode == 0 || mode == 2 ? BackgroundInfo::PictureToPane
                                              : BackgroundInfo::Unchanged;
    return background;
}

/// One of the library, which every machine has.
void writeSky(IniFile &file, const BackgroundInfo &sky)
{
    const QString section = u"Background"_s;
    file.set(Head, section, u"1"_s);
    // Written as the shares that readBackground() expects: a level of 128 goes out as about
    // 0.50196 and comes back as 128.
    file.set(section, u"Color"_s,
             u"%1,%2,%3"_s.arg(sky.colour.redF()).arg(sky.colour.greenF()).arg(sky.colour.blueF()));
    // Only the file name is kept, below back/, so the picture is found in whichever folder the
    // library has.
    file.set(section, u"Filename"_s, u"back/"_s + QFileInfo(sky.path).fileName());
}

} // namespace

void ScenePreset::Clear()
{
    // m_capture is left alone, so what "<Aquire>" has kept outlives the loading of other presets.
    m_data.reset();
    m_path.clear();
    m_plSwitch = -1;
    Name.clear();
    North = 0;
}

bool ScenePreset::Load(const QString &path)
{
    const bool keeps = path.contains(u"<Aquire>", Qt::CaseInsensitive);
    if (keeps || path.contains(u"<Apply>", Qt::CaseInsensitive)) {
        // The capture is a second preset, made on first use. "<Apply>" with nothing kept meets an
        // empty one, whose apply() does nothing. This preset's own content stays untouched,
        // because both return before Clear().
        if (!m_capture)
            m_capture = std::make_shared<ScenePreset>();
        keeps ? m_capture->Aquire() : m_capture->apply(false);
        return false;
    }
    Clear();
    m_path = findFile(path);
    const IniFile file(m_path);
    if (file.keys(Head).isEmpty())
        return false;
    Name = file.text(Head, u"Name"_s);
    if (Name.isEmpty())
        Name = QFileInfo(path).completeBaseName();
    const int lamps = file.number(Head, u"Partslight"_s);
    // A number outside 0 to 3 counts as 0, which is AsCaptured and leaves the lamps alone. The
    // switches of single parts stay empty, since a file names no parts.
    m_data = {readLights(file), Lamps(lamps >= 0 && lamps <= 3 ? lamps : 0), {}, readBackground(file)};
    return true;
}

void ScenePreset::keepInDesign() const
{
    // Needs a loaded or captured preset, as m_data is used without a check.
    IniFile file = writeLights(m_data->lights);
    file.set(Head, Kept, u"1"_s);
    if (m_data->background)
        writeSky(file, *m_data->background);
    Qmi_SetPartsExtendBlockDataEx(0, FormerLightsBlock, file.toText().toUtf8());
    // Each switch is stored on its own lamp and not in a list of indices, so fetchKept() still
    // finds it after parts have been renumbered.
    for (const auto &[lamp, on] : m_data->partSwitches)
        Qmi_SetPartsExtendBlockDataEx(lamp, FormerLightsBlock, blockOf<qint32>(on));
}

bool ScenePreset::isKeptInDesign() { return keptFile().number(Head, Kept) != 0; }

void ScenePreset::forgetKept() { Qmi_DeletePartsExtendBlockEx(0, FormerLightsBlock); }

bool ScenePreset::fetchKept()
{
    Clear();
    const IniFile file = keptFile();
    if (file.keys(Head).isEmpty())
        return false;
    // The text has been read into `file` by now; the block itself is no longer needed.
    forgetKept();
    m_data = Data{readLights(file), Lamps::AsCaptured, {}, readBackground(file)};
    for (const int light : allLights())
        if (const int lamp = Qmi_GetLightParts(light); lamp >= 0) {
            // A lamp without this block, such as one added since, gets no entry, and apply() then
            // leaves its switch as it is.
            if (const auto on = numberIn<qint32>(ReadPartsExtendBlock(lamp, FormerLightsBlock)))
                m_data->partSwitches.emplace_back(lamp, *on != 0);
            Qmi_DeletePartsExtendBlockEx(lamp, FormerLightsBlock);
        }
    return true;
}

bool ScenePreset::Aquire(int mask)
{
    Clear();
    // Everything is 0 and has no bit of its own, so it needs a test by itself.
    const auto wanted = [mask](Mask what) { return mask == Everything || mask & what; };
    m_data = Data();
    if (wanted(Background))
        m_data->background = Bak_Image::current();
    for (const int light : allLights()) {
        StoredLight stored{{}, {}, Qmi_GetLightSwitch(light), Qmi_GetShadeModeForRayTrace(light)};
        Qmi_GetSiteLight(light, stored.record, &stored.name);
        // A negative part means a light that stands free in the scene and is stored whole. Of a
        // lamp in a part only the switch is taken.
        const int lamp = Qmi_GetLightParts(light);
        if (lamp < 0 && wanted(Lights))
            m_data->lights.push_back(stored);
        else if (lamp >= 0 && wanted(PartSwitches))
            m_data->partSwitches.emplace_back(lamp, stored.on);
    }
    return true;
}

LightRecord ScenePreset::turned(LightRecord record) const
{
    // Wrapped to -180 to 180: an azimuth of 170 with North at -30 gives 200, which becomes -160.
    record.azimuth = std::remainder(record.azimuth - North, 360);
    return record;
}

void ScenePreset::applyLights(bool replace) const
{
    std::vector<int> unused = allLights();
    std::erase_if(unused, [](int light) { return Qmi_GetLightParts(light) >= 0; });
    for (const int light : unused)
        if (replace || !isAddedByUser(light)) // a candle burns on, by day and by night
            Qmi_SetLightSwitch(light, false);
    // When replacing, one light is spared for the first stored light to take over.
    for (; replace && unused.size() > 1; unused.pop_back())
        Qmi_DelLight(unused.back());
    for (const StoredLight &stored : m_data->lights) {
        // With `replace` the spared light fits whatever its name. Otherwise names must agree,
        // apart from upper and lower case.
        const auto same = std::ranges::find_if(unused, [&](int light) {
            return replace || Qmi_GetLightName(light).compare(stored.name, Qt::CaseInsensitive) == 0;
        });
        const int light = same == unused.end() ? Qmi_CreateLight() : *same;
        // A light is handed out once: if two stored lights share a name, the second cannot
        // overwrite the first and gets another light or a new one.
        std::erase(unused, light);
        Qmi_SetSiteLight(light, turned(stored.record), stored.name);
        Qmi_SetShadeModeForRayTrace(light, stored.shadeMode);
        Qmi_SetLightSwitch(light, stored.on);
    }
}

void ScenePreset::switchLamps(int part, bool on) const
{
    // An id of -1 has all its bits set and would pass both mask tests below, so it is ruled out
    // first.
    int id = -1, flags = 0;
    Qmi_GetWorkPartsID(part, id, flags);
    if (id != -1 && (id & HouseWorkId) == HouseWorkId)
        on = m_data->lamps != Lamps::Off;
    else if (id != -1 && (id & FloorPlanId) == FloorPlanId)
        on = m_plSwitch != -1 ? m_plSwitch != 0 : m_data->lamps == Lamps::On;
    if (const int light = Qmi_GetPartsLightIndex(part); light >= 0)
        SetLightSwitch(light, on);
    // `on` passes down the tree, so a house or floor plan decides for all below it until another
    // such part decides anew.
    for (int i = 0; i < Qmi_GetChildPartsNum(part); ++i)
        switchLamps(Qmi_GetChildPartsIndex(part, i), on);
}

bool ScenePreset::apply(bool replace, int mask) const
{
    if (!m_data)
        return false;
    // The design now gets other lights, so the kept set no longer belongs to it. Whoever wants to
    // keep a set must call keepInDesign() after this.
    forgetKept();
    // A preset without lights leaves those of the scene burning, where applyLights() would switch
    // them off.
    if (!m_data->lights.empty())
        applyLights(replace);
    if (m_data->lamps != Lamps::AsCaptured)
        switchLamps(0, m_data->lamps != Lamps::Off);
    for (const auto &[lamp, on] : m_data->partSwitches)
        SetLightSwitch(Qmi_GetPartsLightIndex(lamp), on);
    if (m_data->background && (mask == Everything || mask & Background))
        Bak_Image::Bak_SetBackData(*m_data->background);
    return true;
}

void ScenePreset::follow(const ScenePreset &former) const
{
    // Presets of the same path have nothing to change between them. Two captured ones both have an
    // empty path and end here too.
    if (!m_data || !former.m_data || m_path == former.m_path)
        return;
    const auto named = [](const std::vector<StoredLight> &lights, const QString &name) {
        return std::ranges::find(lights, name, &StoredLight::name);
    };
    for (const int light : allLights()) {
        LightRecord now;
        QString name;
        Qmi_GetSiteLight(light, now, &name);
        const auto was = named(former.m_data->lights, name), is = named(m_data->lights, name);
        // The light must be free of any part, be named in both presets and still stand as the
        // former one set it, turned by the former one's own north.
        if (was != former.m_data->lights.end() && is != m_data->lights.end() && Qmi_GetLightParts(light) < 0 &&
            isLike(now, former.turned(was->record)))
            Qmi_SetSiteLight(light, turned(is->record), name);
    }
    const auto fileOf = [](const BackgroundInfo &sky) { return QFileInfo(sky.path).fileName(); };
    if (background() && former.background() && fileOf(Bak_Image::current()) == fileOf(*former.background()))
        Bak_Image::Bak_SetBackData(*background());
}

bool isLike(const LightRecord &a, const LightRecord &b)
{
    const auto near = [](double x, double y) { return std::abs(x - y) < 0.001; };
    // Azimuths are compared around the circle, so 180 and -180 count as the same.
    return near(a.elevation, b.elevation) && near(std::remainder(a.azimuth - b.azimuth, 360), 0) &&
           near(a.diffuse.r, b.diffuse.r) && near(a.diffuse.b, b.diffuse.b) && near(a.ambientRatio, b.ambientRatio);
}

bool LIT_MAIN::applyLightPack(const QString &path, int mask)
{
    ScenePreset preset;
    // A failed load shows in exists(), which the other overload checks before it opens a step of
    // undo.
    preset.Load(path);
    preset.North = GetDirection();
    return applyLightPack(preset, mask);
}

bool LIT_MAIN::applyLightPack(const ScenePreset &preset, int mask)
{
    if (!preset.exists())
        return false;
    UndoRecord record(QME_UNDO_LIGHT_AND_BACK, u"昼夕夜設定"_s);
    preset.apply(false, mask);
    record.keep();
    // Sent once the scene is complete, because listeners read it again; the sunlight page gives up
    // its check on sunEdited.
    emit lightEvents().edited();
    emit lightEvents().sunEdited();
    RX_MAIN::RedrawAllPanes();
    return true;
}
