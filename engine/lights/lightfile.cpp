// Light settings files. Saving and loading gives exactly the same lights.

#include "engine/lightfile.h"
#include "engine/blocks.h"
#include "engine/core/state.h"
#include "engine/lights/scenelights.h"
#include "platform/inifile.h"

#include <QFileInfo>
#include <algorithm>

using namespace engine;
using namespace Qt::StringLiterals;

namespace
{
const QString Head = u"QLT"_s, Design = u"Design"_s, PartName = u"PartName"_s;

// Numbers are joined by commas, each in the shortest form that reads back as the same double, so
// 0.1 is written as 0.1 and still returns bit for bit. A fixed number of digits would break the
// exact round trip.
QString text(std::initializer_list<double> numbers)
{
    QStringList texts;
    for (double number : numbers)
        texts += QString::number(number, 'g', QLocale::FloatingPointShortest);
    return texts.join(u',');
}
QString text(const Color3 &c) { return text({c.r, c.g, c.b}); }
QString text(const Vec3 &v) { return text({v.x, v.y, v.z}); }

// Reads up to three numbers separated by commas. The default applies when the key is absent. In a
// key that is present, a component that is left out, unreadable or not finite becomes 0, so "5"
// gives (5, 0, 0) and "1,x,3" gives (1, 0, 3); a fourth number is ignored.
Vec3 numbers(const IniFile &file, const QString &section, const QString &key, const Vec3 &missing = Vec3(0))
{
    if (!file.contains(section, key))
        return missing;
    const QStringList texts = file.text(section, key).split(u',');
    Vec3 result(0);
    for (int i = 0; i < std::min<int>(3, int(texts.size())); ++i)
        if (const double number = texts[i].trimmed().toDouble(); std::isfinite(number))
            result[i] = number;
    return result;
}
// A single number is read as the first component of a vector, so it follows the same rules: the
// default stands in for an absent key, while an unreadable value gives 0.
double number(const IniFile &file, const QString &section, const QString &key, double missing = 0)
{
    return numbers(file, section, key, Vec3(missing)).x;
}
Color3 color(const IniFile &file, const QString &section, const QString &key)
{
    const Vec3 c = numbers(file, section, key);
    return {c.x, c.y, c.z};
}

// Writes one light as a section of its own; read() is the counterpart and must know the same keys.
// The keys hold the record as it is stored, which for the light of a part means relative to that
// part.
void write(IniFile &file, const QString &section, const LightData &light)
{
    const LightRecord &r = light.record;
    const Attenuation &a = r.attenuation;
    const std::pair<QString, QString> values[] = {
        {u"Name"_s, light.name},
        {u"Switch"_s, QString::number(light.on)},
        {u"ShadeMode"_s, QString::number(light.shadowMode)},
        {u"type"_s, QString::number(int(r.kind))},
        {u"SpotAngle"_s, text({r.spotAngle})},
        {u"Diffuse"_s, text(r.diffuse)},
        {u"Ambient"_s, text(r.ambient)},
        {u"Location"_s, text(r.location)},
        {u"Direction"_s, text(r.direction)},
        {u"Attenuate"_s, text({a.constant, a.linear, a.quadratic})},
        {u"AmbientRatio"_s, text({r.ambientRatio})},
        {u"Elevation"_s, text({r.elevation})},
        {u"Azimuth"_s, text({r.azimuth})},
        {u"Reserved"_s, text({r.reserved})},
        {u"Part"_s, QString::number(light.part)},
    };
    for (const auto &[key, value] : values)
        file.set(section, key, value);
    // The name goes along with the number so that isForPart() can tell later whether the number
    // still means the same part. Whitespace is simplified here and again before comparing; both
    // sides must do it.
    if (const PartData *part = scene().parts.get(light.part))
        file.set(section, PartName, part->name.simplified());
}

/// What other programs' files say by the ambient colour.
double ratioFromColors(const LightRecord &light)
{
    // The inverse of ambientPart(). Each ambient channel is divided by the channel's share of the
    // strongest diffuse one, and the mean is rounded to hundredths. Diffuse (0.8, 0.4, 0.4) with
    // ambient (0.2, 0.1, 0.1) has the shares 1, 0.5 and 0.5, so the sum is 0.6 and the ratio 0.2.
    const double diffuse[] = {light.diffuse.r, light.diffuse.g, light.diffuse.b};
    const double ambient[] = {light.ambient.r, light.ambient.g, light.ambient.b};
    const double largest = std::max({diffuse[0], diffuse[1], diffuse[2]});
    // A black light has no strongest channel to measure against, and the division below would
    // fail.
    if (largest <= 0.0001)
        return 0;
    double sum = 0;
    for (int i = 0; i < 3; ++i)
        if (const double share = diffuse[i] / largest; share > 0.0001)
            sum += ambient[i] / share;
    return std::round(sum / 3 * 100) / 100;
}

// Builds a light from its section, with a default for each key that may be absent: switched on,
// spot angle 30, constant attenuation 1, no owner. The index serves to make up a name.
LightData read(const IniFile &file, const QString &section, int index)
{
    LightData light;
    LightRecord &r = light.record;
    light.name = file.text(section, u"Name"_s, u"光源"_s + QString::number(index));
    light.on = file.number(section, u"Switch"_s, 1) != 0;
    light.shadowMode = file.number(section, u"ShadeMode"_s);
    light.part = file.number(section, u"Part"_s, -1);
    // Clamped before the cast, so that a number outside the enum cannot get into the record: 7
    // becomes Spot, -1 becomes Parallel.
    r.kind = LightKind(std::clamp(file.number(section, u"type"_s), 0, int(LightKind::Spot)));
    r.spotAngle = number(file, section, u"SpotAngle"_s, 30);
    r.diffuse = color(file, section, u"Diffuse"_s);
    r.ambient = color(file, section, u"Ambient"_s);
    r.location = numbers(file, section, u"Location"_s);
    r.reserved = number(file, section, u"Reserved"_s);
    const Vec3 attenuation = numbers(file, section, u"Attenuate"_s, {1, 0, 0});
    r.attenuation = {attenuation.x, attenuation.y, attenuation.z};
    // The direction goes first because it yields the angles that are the defaults of the next two
    // lines. Stored angles then win over derived ones, which keeps their exact digits.
    setDirection(r, numbers(file, section, u"Direction"_s));
    r.elevation = number(file, section, u"Elevation"_s, r.elevation);
    r.azimuth = number(file, section, u"Azimuth"_s, r.azimuth);
    // The fallback needs both colours, so they must have been read by now.
    r.ambientRatio = number(file, section, u"AmbientRatio"_s, ratioFromColors(r));
    // Without stored angles the direction is worked out again from the derived ones. That gives it
    // unit length, and a direction of zero, which yields the angles 0 and 0, becomes a usable one.
    if (!file.contains(section, u"Elevation"_s))
        r = withDirection(r);
    return light;
}

// In hexadecimal, so that the raw bytes of the block can stand as text in the file.
QString designId() { return QString::fromLatin1(ReadPartsExtendBlock(0, DesignIdBlock).toHex()); }

/// Whether the section was written for the part that has its number here: in another design that may be any part.
bool isForPart(const IniFile &file, const QString &section, const LightData &light)
{
    // A different design id settles the matter. A file without an id goes on to the comparison of
    // names.
    if (file.text(Head, Design) != designId() && !file.text(Head, Design).isEmpty())
        return false;
    // A part that no longer exists cannot match. Where the file gives a part name, that alone
    // decides.
    const PartData *part = scene().parts.get(light.part);
    if (!part || file.contains(section, PartName))
        return part && part->name.simplified() == file.text(section, PartName);
    // Older files only name the light. The program names it after its part, or after room and part; so may the user.
    const LightData *present = scene().lights.get(Qmi_GetPartsLightIndex(light.part));
    // With the part "Lamp", the light names "Lamp" and "Hall Lamp" match. The space keeps
    // "DeskLamp" from matching. The last test accepts a name that the part's present light also
    // bears.
    return light.name == part->name || light.name.endsWith(u' ' + part->name) ||
           (present && present->name == light.name);
}

/// Gives the light to its part, which may have lost its own meanwhile, and brings the description up to date.
void giveToPart(const LightData &light)
{
    PartsLightInfo info;
    // A part without a light description is no lamp; it gets no light.
    if (Qmi_GetExtendLightInfoEx(light.part, info) < 0)
        return;
    int index = Qmi_GetPartsLightIndex(light.part);
    // A light that is still there is overwritten in place and keeps its index, so the part does
    // not end up with two.
    if (index < 0)
        index = create(&SceneData::lights, light);
    else
        edit(&SceneData::lights, index, [&](LightData &present) { present = light; });
    // The effect layer keeps the value just read from the part, since the file does not hold it.
    // Shadow mode 0 means that the light casts shadows.
    info.light = light.record;
    info.on = light.on;
    info.castsShadow = light.shadowMode == 0;
    Qmi_SetExtendLightInfoEx(light.part, info);
}
} // namespace

// Reads the lights for use apart from the scene: the owner's number is dropped and nothing in the
// scene changes.
std::vector<StoredLight> readLights(const IniFile &file)
{
    std::vector<StoredLight> lights;
    // Sections must follow each other without a gap. The first empty one ends the walk, even if
    // the head promises more.
    for (int i = 0; i < file.number(Head, u"number"_s); ++i) {
        const QString section = u"Light"_s + QString::number(i);
        if (file.keys(section).isEmpty())
            break;
        const LightData light = read(file, section, i);
        lights.push_back({light.name, light.record, light.on, light.shadowMode});
    }
    return lights;
}

// Numbers the sections from Light0 upwards without gaps, as readLights() needs them.
IniFile writeLights(const std::vector<StoredLight> &lights)
{
    IniFile file;
    file.set(Head, u"number"_s, QString::number(lights.size()));
    for (int section = 0; const StoredLight &light : lights)
        write(file, u"Light"_s + QString::number(section++), {light.name, light.record, light.on, light.shadeMode});
    return file;
}

// Sections are numbered by position, not by light index: lights 0, 2 and 5 become Light0, Light1
// and Light2. The walk begins at 0, so the sun comes first, and loading relies on that to put it
// back.
int Qmi_SaveLightFile(const QString &path)
{
    const auto &lights = scene().lights;
    IniFile file;
    int count = 0;
    for (int i = lights.next(0); i >= 0; i = lights.next(i + 1))
        ++count;
    file.set(Head, u"Name"_s, QFileInfo(path).completeBaseName());
    file.set(Head, u"number"_s, QString::number(count));
    // Without an id the key is left out, and loading then goes by the names of the parts.
    if (const QString id = designId(); !id.isEmpty())
        file.set(Head, Design, id);
    int section = 0;
    for (int i = lights.next(0); i >= 0; i = lights.next(i + 1))
        write(file, u"Light"_s + QString::number(section++), *lights.get(i));
    return file.save(path) == WriteResult::Done ? 0 : -1;
}

// Works in two stages: first everything is read and sorted into lights of the scene and of parts,
// then the scene is changed. All returns of -1 lie in the first stage.
int Qmi_LoadLightFile(const QString &path)
{
    const IniFile file(path);
    const QStringList sections = file.sections();
    if (!sections.contains(Head, Qt::CaseInsensitive))
        return -1;
    std::vector<LightData> sceneLights, partsLights;
    bool found = false;
    // Each light needs a section, so the number of sections bounds the loop however large a number
    // the head gives.
    const int count = std::min<int>(file.number(Head, u"number"_s), int(sections.size()));
    for (int i = 0; i < count; ++i)
        if (const QString section = u"Light"_s + QString::number(i); sections.contains(section, Qt::CaseInsensitive)) {
            // Set before the owner is checked: a file whose lamps all belong elsewhere still
            // counts as loaded, though it changes nothing.
            found = true;
            LightData light = read(file, section, i);
            if (light.part < 0)
                sceneLights.push_back(std::move(light));
            else if (isForPart(file, section, light))
                partsLights.push_back(std::move(light));
        }
    if (!found)
        return -1;

    // A file that holds just lights of parts leaves the scene's own lights as they are.
    if (!sceneLights.empty()) {
        const auto &lights = scene().lights;
        // Starts at 1 because light 0 must remain; it is overwritten below by the first light of
        // the file. Lights with an owner are passed over here and dealt with by giveToPart().
        for (int i = lights.next(1); i >= 0; i = lights.next(i + 1))
            if (lights.get(i)->part < 0)
                erase(&SceneData::lights, i);
        edit(&SceneData::lights, 0, [&](LightData &first) { first = sceneLights[0]; });
        for (size_t i = 1; i < sceneLights.size(); ++i)
            create(&SceneData::lights, sceneLights[i]);
    }
    for (const LightData &light : partsLights)
        giveToPart(light);
    return 0;
}
